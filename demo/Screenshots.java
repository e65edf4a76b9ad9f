package demo;

import com.zelvora.vornaly.localengine.Dodiv;
import host.AlbumScreen;
import java.awt.image.BufferedImage;
import java.io.IOException;
import java.nio.file.Path;
import java.util.concurrent.TimeUnit;
import javax.imageio.ImageIO;

/** Pictures of the album on its screen. Places on a page are in parts of its side, from its top left corner. */
final class Screenshots {
    static final int WIDTH = 1840;
    static final int HEIGHT = 1360;
    private static final int SIDE = 860;
    private static final int LEFT = WIDTH / 2 - SIDE;
    /** A turning page rises by up to half its height. */
    private static final int TOP = 440;
    private static final int WHITE = 0xFFFFFF;

    private final AlbumScreen open;
    private final Dodiv album;
    private final Path folder;
    private long patience = TimeUnit.SECONDS.toNanos(2);

    Screenshots(AlbumScreen open, Path folder) {
        this.open = open;
        this.album = open.album;
        this.folder = folder;
    }

    void show() {
        open.screen.show();
        album.nativeSetDisplayArea(LEFT, TOP, 2 * SIDE, SIDE);
    }

    /** The cover, a turn, every spread, and the grid. Faces are looked for on the pages that are shown. */
    void leafThrough() throws IOException, InterruptedException {
        write(awaitPages(), "cover.png");
        for (int position = 2; position < album.nativeGetPageNum(); position += 2) seek(position);
        write(turnBack(Math.min(4, bestPosition())), "turn.png");
        write(seek(bestPosition()), "spread.png");
        album.enterMultiPage();
        open.events.await(Dodiv.EVENT_GRID_ENTERED);
        write(awaitStillness(), "grid.png");
        album.exitMultiPage();
        open.events.await(Dodiv.EVENT_GRID_LEFT);
    }

    /** With two fingers, on the left page of the spread that was photographed. */
    void enlargePhoto() throws IOException, InterruptedException {
        seek(bestPosition());
        album.nativeEntryEdit();
        int x = x(false, 0.3);
        int y = y(0.5);
        album.onMultiTouchBegin(x - 50, y, x + 50, y);
        album.onMultiTouchMove(x - 80, y, x + 80, y, 1.6f, 0);
        album.onMultiTouchEnd(x - 80, y, x + 80, y, 1, 0);
        write(awaitStillness(), "edit.png");
        album.nativeExitEdit();
        open.events.await(Dodiv.EVENT_EDIT_LEFT);
    }

    int x(boolean rightPage, double part) {
        return (int) (LEFT + (rightPage ? SIDE : 0) + part * SIDE);
    }

    int y(double part) {
        return (int) (TOP + part * SIDE);
    }

    /** Small books have fewer spreads. */
    private int bestPosition() {
        return Math.min(6, album.nativeGetPageNum() - 4);
    }

    private BufferedImage seek(int position) throws InterruptedException {
        album.nativeSeekTo(position);
        return awaitPages();
    }

    /** The moment at which the turning page stands at 46 degrees. A busy machine needs more than one try. */
    private BufferedImage turnBack(int from) throws InterruptedException {
        final long wanted = TimeUnit.MILLISECONDS.toNanos(250);
        final long near = TimeUnit.MILLISECONDS.toNanos(10);
        BufferedImage best = null;
        long nearest = Long.MAX_VALUE;
        long delay = 0;
        for (int tries = 0; tries < 10 && nearest > near; ++tries) {
            seek(from);
            // Nobody asks for frames, so that the one that counts comes in time.
            album.setListener(null);
            open.screen.screenshot();
            album.nativeSeekToPrevious();
            long start = timeBefore(album::nativeDrawFrame);
            TimeUnit.NANOSECONDS.sleep(start + wanted - delay - System.nanoTime());
            long late = timeBefore(() -> { }) - start - wanted;
            BufferedImage frame = open.screen.screenshot();
            album.setListener(open.events);
            while (album.isAnimation()) open.screen.screenshot();
            delay += late;
            if (Math.abs(late) >= nearest) continue;
            best = frame;
            nearest = Math.abs(late);
        }
        return best;
    }

    /** Does something on the screen's thread, and tells when that began. */
    private long timeBefore(Runnable work) {
        long[] time = new long[1];
        open.screen.run(() -> {
            time[0] = System.nanoTime();
            work.run();
        });
        return time[0];
    }

    /** A page that stays white may be so by design. After a new GL context, an event tells when all are drawn. */
    private BufferedImage awaitPages() throws InterruptedException {
        long end = System.nanoTime() + patience;
        BufferedImage frame = open.await(next -> isDrawn(next) || System.nanoTime() > end);
        if (isDrawn(frame)) return frame;
        open.events.take();
        open.screen.loseContext();
        open.events.await(Dodiv.EVENT_FIRST_PAGES_READY);
        frame = open.screen.screenshot();
        if (isDrawn(frame)) patience *= 2; // it was only slow
        return frame;
    }

    private boolean isDrawn(BufferedImage frame) {
        return isDrawn(frame, false) && isDrawn(frame, true);
    }

    /** A page that is not drawn yet is white, and so are the insides of the cover. */
    private boolean isDrawn(BufferedImage frame, boolean rightPage) {
        int page = album.nativeGetPos() - (rightPage ? 0 : 1);
        if (!album.nativeGetButterflyFlag() && (page == 1 || page == album.nativeGetPageNum() - 2)) return true;
        for (double part = 0.05; part < 1; part += 0.1)
            if ((frame.getRGB(x(rightPage, part), y(part)) & WHITE) != WHITE) return true;
        return false;
    }

    /** Small pictures come one by one, and no event says which is the last. */
    private BufferedImage awaitStillness() throws InterruptedException {
        BufferedImage[] before = {open.screen.screenshot()};
        int[] same = {0};
        return open.await(frame -> {
            same[0] = isSame(before[0], frame) ? same[0] + 1 : 0;
            before[0] = frame;
            return same[0] == 10;
        });
    }

    private static boolean isSame(BufferedImage one, BufferedImage other) {
        for (int y = 0; y < HEIGHT; y += 5)
            for (int x = 0; x < WIDTH; x += 5)
                if (one.getRGB(x, y) != other.getRGB(x, y)) return false;
        return true;
    }

    private void write(BufferedImage frame, String name) throws IOException {
        if (!ImageIO.write(frame, "png", folder.resolve(name).toFile())) throw new IOException("no PNG writer");
    }
}
