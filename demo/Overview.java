package demo;

import java.awt.image.BufferedImage;
import java.io.IOException;
import java.nio.file.Files;
import java.nio.file.Path;
import java.util.List;
import javax.imageio.IIOImage;
import javax.imageio.ImageIO;
import javax.imageio.ImageWriteParam;
import javax.imageio.ImageWriter;
import javax.imageio.stream.ImageOutputStream;

/**
 * The whole book in one picture: two screenshots, and below them the cover and all spreads. Drawn by hand, since a
 * virtual machine that watches native calls takes minutes for Java's own drawing.
 */
final class Overview {
    private static final int WIDTH = 2400;
    private static final int MARGIN = 60;
    private static final int GAP = 48;
    private static final int BEHIND_THE_BOOK = 0x646464;
    private static final int GROUND_ABOVE = 0xF4F1EB;
    private static final int GROUND_BELOW = 0xDDD8CE;

    private final int height;
    private final int[] pixels;

    private Overview(int height) {
        this.height = height;
        pixels = new int[WIDTH * height];
        for (int i = 0; i < pixels.length; ++i) pixels[i] = groundAt(i / WIDTH);
    }

    private int groundAt(int y) {
        return mixed(GROUND_ABOVE, GROUND_BELOW, y / (double) height);
    }

    /** The first page is the front, the last one the back. On its screen a cover stands alone, on the right. */
    static void write(Path cover, boolean standsAlone, Path turn, List<Path> pages, Path target) throws IOException {
        int spreads = pages.size() / 2;
        int columns = columnsFor(spreads);
        int rows = (spreads + columns - 1) / columns;
        int side = ((WIDTH - 2 * MARGIN - (columns - 1) * GAP) / columns) / 2;
        int coverLeft = standsAlone ? Screenshots.WIDTH / 2 : 0;
        int left = standsAlone ? MARGIN : 0;
        double scale = (WIDTH - left) / (2.0 * Screenshots.WIDTH - coverLeft);
        int screenHeight = (int) (Screenshots.HEIGHT * scale);
        Overview overview = new Overview(screenHeight + GAP + rows * (side + GAP) + MARGIN);
        int turnLeft = overview.drawScreen(cover, coverLeft, left, screenHeight);
        overview.drawScreen(turn, 0, turnLeft, screenHeight);
        for (int spread = 0; spread < spreads; ++spread) {
            int inRow = Math.min(columns, spreads - spread / columns * columns);
            int x = (WIDTH - inRow * (2 * side + GAP) + GAP) / 2 + spread % columns * (2 * side + GAP);
            int y = screenHeight + GAP + spread / columns * (side + GAP);
            overview.shade(x, y, 2 * side, side);
            // The cover lies open: its back is on the left.
            overview.draw(pages.get(spread == 0 ? pages.size() - 1 : 2 * spread - 1), x, y, side, side);
            overview.draw(pages.get(2 * spread), x + side, y, side, side);
            overview.fold(x + side, y, side);
        }
        overview.save(target);
    }

    /** As wide as high, about, and with the fewest gaps in the last row. */
    private static int columnsFor(int spreads) {
        int columns = Math.max(3, (int) Math.round(Math.sqrt(1.4 * spreads)));
        int gaps = (columns - spreads % columns) % columns;
        int gapsWithMore = (columns + 1 - spreads % (columns + 1)) % (columns + 1);
        return gapsWithMore < gaps ? columns + 1 : columns;
    }

    private void draw(Path file, int left, int top, int width, int height) throws IOException {
        BufferedImage picture = ImageIO.read(file.toFile());
        int[] from = picture.getRGB(0, 0, picture.getWidth(), picture.getHeight(), null, 0, picture.getWidth());
        draw(from, picture.getWidth(), left, top, width, height);
    }

    /** From a column on, and without what is seen behind the book there. Answers where the next one begins. */
    private int drawScreen(Path file, int firstColumn, int left, int height) throws IOException {
        BufferedImage picture = ImageIO.read(file.toFile());
        int columns = picture.getWidth() - firstColumn;
        int[] from = picture.getRGB(firstColumn, 0, columns, picture.getHeight(), null, 0, columns);
        for (int i = 0; i < from.length; ++i)
            if ((from[i] & 0xFFFFFF) == BEHIND_THE_BOOK)
                from[i] = groundAt(i / columns * height / picture.getHeight());
        int width = columns * height / picture.getHeight();
        draw(from, columns, left, 0, width, height);
        return left + width;
    }

    /** Shrunk: each pixel is the mean of those that it stands for. */
    private void draw(int[] from, int pitch, int left, int top, int width, int height) {
        int rows = from.length / pitch;
        for (int y = 0; y < height; ++y)
            for (int x = 0; x < width; ++x)
                pixels[(top + y) * WIDTH + left + x] = mean(from, pitch, x * pitch / width, y * rows / height,
                        (x + 1) * pitch / width, (y + 1) * rows / height);
    }

    private static int mean(int[] from, int pitch, int left, int top, int right, int bottom) {
        int red = 0;
        int green = 0;
        int blue = 0;
        for (int y = top; y < bottom; ++y)
            for (int x = left; x < right; ++x) {
                int pixel = from[y * pitch + x];
                red += pixel >> 16 & 255;
                green += pixel >> 8 & 255;
                blue += pixel & 255;
            }
        int count = (right - left) * (bottom - top);
        return red / count << 16 | green / count << 8 | blue / count;
    }

    private void shade(int left, int top, int width, int height) {
        final int reach = 14;
        for (int y = top - reach; y < top + height + reach; ++y)
            for (int x = left - reach; x < left + width + reach; ++x) {
                int across = Math.max(Math.max(left - x, x - left - width), 0);
                int down = Math.max(Math.max(top + 4 - y, y - top - height), 0);
                double near = Math.max(0, 1 - Math.hypot(across, down) / reach);
                darken(x, y, 0.4 * near * near);
            }
    }

    private void fold(int middle, int top, int height) {
        int reach = height / 12;
        for (int y = top; y < top + height; ++y)
            for (int x = middle - reach; x < middle + reach; ++x)
                darken(x, y, 0.16 * (1 - Math.abs(x + 0.5 - middle) / reach));
    }

    private void darken(int x, int y, double part) {
        pixels[y * WIDTH + x] = mixed(pixels[y * WIDTH + x], 0, part);
    }

    private static int mixed(int from, int to, double part) {
        int color = 0;
        for (int shift = 0; shift < 24; shift += 8)
            color |= (int) ((from >> shift & 255) * (1 - part) + (to >> shift & 255) * part + 0.5) << shift;
        return color;
    }

    private void save(Path target) throws IOException {
        BufferedImage picture = new BufferedImage(WIDTH, height, BufferedImage.TYPE_INT_RGB);
        picture.setRGB(0, 0, WIDTH, height, pixels, 0, WIDTH);
        ImageWriter writer = ImageIO.getImageWritersByFormatName("jpeg").next();
        ImageWriteParam how = writer.getDefaultWriteParam();
        how.setCompressionMode(ImageWriteParam.MODE_EXPLICIT);
        how.setCompressionQuality(0.9f);
        // Else the end of a longer one would stay.
        Files.deleteIfExists(target);
        try (ImageOutputStream output = ImageIO.createImageOutputStream(target.toFile())) {
            writer.setOutput(output);
            writer.write(null, new IIOImage(picture, null, null), how);
        } finally {
            writer.dispose();
        }
    }
}
