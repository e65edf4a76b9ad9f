package demo;

import com.zelvora.vornaly.localengine.Dodiv;
import host.AlbumScreen;
import java.awt.Font;
import java.awt.font.FontRenderContext;

/** The words on the cover, or on the left of a lay-flat book's first pages. */
final class Title {
    /** As the theme has them: inches on a page of 8 x 8, and a width in points. */
    private static final double LINE_WIDTH = 7 * 72;
    private static final int TITLE_POINTS = 54;
    private static final int TEXT_POINTS = 20;

    private final AlbumScreen open;
    private final Screenshots screen;

    Title(AlbumScreen open, Screenshots screen) {
        this.open = open;
        this.screen = screen;
    }

    void write(String title, String text) throws InterruptedException {
        boolean layFlat = open.album.nativeGetButterflyFlag();
        open.album.nativeEntryEdit();
        replace(!layFlat, layFlat ? 3.7 : 6.45, cut(title, TITLE_POINTS));
        replace(!layFlat, layFlat ? 4.6 : 7.2, cut(text, TEXT_POINTS));
        open.album.nativeExitEdit();
        open.events.await(Dodiv.EVENT_EDIT_LEFT);
    }

    private void replace(boolean rightPage, double line, String words) throws InterruptedException {
        open.album.onClick(screen.x(rightPage, 0.5), screen.y(line / 8));
        open.events.await(Dodiv.EVENT_TEXT_CLICKED);
        open.album.setText(words);
    }

    /** A text neither shrinks nor wraps well, so one that is too long for its line ends with an ellipsis. */
    static String cut(String words, int points) {
        String line = words.strip();
        for (int end = line.length(); widthOf(line, points) > LINE_WIDTH;) {
            end = words.strip().offsetByCodePoints(end, -1);
            line = words.strip().substring(0, end).replaceAll("[\\s\\p{Punct}]+$", "") + "…";
        }
        return line;
    }

    /** Characters that another typeface has to lend take a whole square each. */
    private static double widthOf(String line, int points) {
        Font font = new Font("EB Garamond 12", Font.ITALIC, points);
        FontRenderContext context = new FontRenderContext(null, true, true);
        return line.codePoints().mapToDouble(character -> !font.canDisplay(character) ? points
                : font.getStringBounds(Character.toString(character), context).getWidth()).sum();
    }
}
