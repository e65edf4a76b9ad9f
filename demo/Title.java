package demo;

import com.zelvora.vornaly.localengine.Dodiv;
import host.AlbumScreen;

/** The words on the cover, or on the left of a lay-flat book's first pages. */
final class Title {
    private final AlbumScreen open;
    private final Screenshots screen;

    Title(AlbumScreen open, Screenshots screen) {
        this.open = open;
        this.screen = screen;
    }

    void write(String title, String text) throws InterruptedException {
        boolean layFlat = open.album.nativeGetButterflyFlag();
        open.album.nativeEntryEdit();
        replace(!layFlat, layFlat ? 3.7 : 6.45, title.strip());
        replace(!layFlat, layFlat ? 4.6 : 7.2, text.strip());
        open.album.nativeExitEdit();
        open.events.await(Dodiv.EVENT_EDIT_LEFT);
    }

    private void replace(boolean rightPage, double line, String words) throws InterruptedException {
        open.album.onClick(screen.x(rightPage, 0.5), screen.y(line / 8));
        open.events.await(Dodiv.EVENT_TEXT_CLICKED);
        open.album.setText(words);
    }
}
