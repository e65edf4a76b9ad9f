package album;

import host.AlbumScreen;
import java.awt.image.BufferedImage;
import java.io.IOException;
import java.nio.file.Path;
import java.util.stream.IntStream;
import javax.imageio.ImageIO;
import testing.Check;

/**
 * The book of the tests. Each photo has a colour of its own and a white mark in its top left quarter, and fills a page:
 * the first one the front cover, the others pages 2 to 21 of 24. On a screen of 1280 x 800, pages take 640 x 640.
 */
final class Book {
    static final int PAGES = 24;
    /** Behind the book. */
    static final int GROUND = 0x646464;
    static final int WHITE = 0xFFFFFF;

    final Path folder;
    final String template;
    final String[] photos;

    Book(String folder) {
        this.folder = Path.of(folder);
        template = this.folder.resolve("Themes/Theme1.prj").toString();
        photos = IntStream.range(0, 21).mapToObj(each -> photoFolder().resolve(each + ".jpg").toString())
                .toArray(String[]::new);
    }

    Path photoFolder() {
        return folder.resolve("Photos");
    }

    int colorOf(int photo) throws IOException {
        return middleOf(Path.of(photos[photo]));
    }

    int colorOfBackCover() throws IOException {
        return middleOf(folder.resolve("paper.jpg"));
    }

    private static int middleOf(Path file) throws IOException {
        BufferedImage picture = ImageIO.read(file.toFile());
        return picture.getRGB(picture.getWidth() / 2, picture.getHeight() / 2);
    }

    /** Waits until both pages show these colours, the right way round. */
    static BufferedImage expect(AlbumScreen open, int left, int right, String what) throws Exception {
        BufferedImage picture = open.await(each -> showsPage(each, 0, left) && showsPage(each, 640, right));
        if (showsPage(picture, 0, left) && showsPage(picture, 640, right)) return picture;
        Path file = Path.of(System.getProperty("java.io.tmpdir"), "album.png");
        ImageIO.write(picture, "png", file.toFile());
        throw new AssertionError(what + ": see " + file);
    }

    /** A photo has its mark on the left only; a plain page has none. */
    private static boolean showsPage(BufferedImage screen, int x, int color) {
        int mark = screen.getRGB(x + 150, 80 + 170);
        return near(screen.getRGB(x + 320, 80 + 400), color) && near(screen.getRGB(x + 490, 80 + 170), color)
                && (near(mark, WHITE) || near(mark, color));
    }

    static boolean near(int color, int wanted) {
        for (int shift = 0; shift < 24; shift += 8)
            if (Math.abs((color >> shift & 255) - (wanted >> shift & 255)) > 4) return false;
        return true;
    }

    static void withoutError(AlbumScreen open) {
        Check.equal(0, open.screen.glError(), "GL error");
    }
}
