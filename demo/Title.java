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

    /** False when the theme has no texts for them. */
    boolean write(String title, String text) {
        boolean layFlat = open.album.nativeGetButterflyFlag();
        open.album.nativeEntryEdit();
        boolean written = replace(!layFlat, layFlat ? 3.7 : 6.45, title.strip())
                & replace(!layFlat, layFlat ? 4.6 : 7.2, text.strip());
        open.album.nativeExitEdit();
        open.events.await(Dodiv.EVENT_EDIT_LEFT);
        return written;
    }

    private boolean replace(boolean onCover, double line, String words) {
        open.events.take();
        open.album.onClick(screen.x(onCover, 0.5), screen.y(line / 8));
        // The event comes before the call returns. Without a cover, a page with words of its own may lie there.
        if (open.events.take().stream().noneMatch(event -> event.what() == Dodiv.EVENT_TEXT_CLICKED
                && (event.first() == Dodiv.TEXT_PAGE) != onCover)) return false;
        open.album.setText(words);
        return true;
    }
}
