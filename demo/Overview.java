package demo;

import java.awt.Color;
import java.awt.GradientPaint;
import java.awt.Graphics2D;
import java.awt.Image;
import java.awt.image.BufferedImage;
import java.io.IOException;
import java.nio.file.Path;
import java.util.List;
import javax.imageio.IIOImage;
import javax.imageio.ImageIO;
import javax.imageio.ImageWriteParam;
import javax.imageio.ImageWriter;
import javax.imageio.stream.ImageOutputStream;

/** The whole book in one picture: two screenshots, and below them the cover and all spreads. */
final class Overview {
    private static final int WIDTH = 2400;
    private static final int MARGIN = 60;
    private static final int GAP = 48;

    private Overview() {}

    /** The first page is the front, the last one the back. */
    static void write(List<Path> screens, List<Path> pages, Path target) throws IOException {
        int spreads = pages.size() / 2;
        int columns = columnsFor(spreads);
        int rows = (spreads + columns - 1) / columns;
        int side = ((WIDTH - 2 * MARGIN - (columns - 1) * GAP) / columns) / 2;
        int screenWidth = (WIDTH - 2 * MARGIN - GAP) / 2;
        BufferedImage first = ImageIO.read(screens.get(0).toFile());
        int screenHeight = screenWidth * first.getHeight() / first.getWidth();
        int height = MARGIN + screenHeight + rows * (side + GAP) + MARGIN;

        BufferedImage overview = new BufferedImage(WIDTH, height, BufferedImage.TYPE_INT_RGB);
        Graphics2D graphics = overview.createGraphics();
        graphics.setPaint(new GradientPaint(0, 0, new Color(0xF4F1EB), 0, height, new Color(0xDDD8CE)));
        graphics.fillRect(0, 0, WIDTH, height);
        for (int i = 0; i < screens.size(); ++i)
            draw(graphics, screens.get(i), MARGIN + i * (screenWidth + GAP), MARGIN, screenWidth, screenHeight);
        for (int spread = 0; spread < spreads; ++spread) {
            int inRow = Math.min(columns, spreads - spread / columns * columns);
            int x = (WIDTH - inRow * (2 * side + GAP) + GAP) / 2 + spread % columns * (2 * side + GAP);
            int y = MARGIN + screenHeight + GAP + spread / columns * (side + GAP);
            shade(graphics, x, y, 2 * side, side);
            // The cover lies open: its back is on the left.
            draw(graphics, pages.get(spread == 0 ? pages.size() - 1 : 2 * spread - 1), x, y, side, side);
            draw(graphics, pages.get(2 * spread), x + side, y, side, side);
            fold(graphics, x + side, y, side);
        }
        graphics.dispose();
        save(overview, target);
    }

    /** As wide as high, about, and with the fewest gaps in the last row. */
    private static int columnsFor(int spreads) {
        int columns = Math.max(3, (int) Math.round(Math.sqrt(1.4 * spreads)));
        int gaps = (columns - spreads % columns) % columns;
        int gapsWithMore = (columns + 1 - spreads % (columns + 1)) % (columns + 1);
        return gapsWithMore < gaps ? columns + 1 : columns;
    }

    private static void draw(Graphics2D graphics, Path picture, int x, int y, int width, int height)
            throws IOException {
        Image scaled = ImageIO.read(picture.toFile()).getScaledInstance(width, height, Image.SCALE_AREA_AVERAGING);
        graphics.drawImage(scaled, x, y, null);
    }

    private static void shade(Graphics2D graphics, int x, int y, int width, int height) {
        graphics.setColor(new Color(0, 0, 0, 10));
        for (int spread = 0; spread < 9; ++spread)
            graphics.fillRoundRect(x - spread, y + 4 - spread, width + 2 * spread, height + 2 * spread, 2 * spread,
                    2 * spread);
    }

    private static void fold(Graphics2D graphics, int x, int y, int height) {
        int width = height / 12;
        Color dark = new Color(0, 0, 0, 40);
        Color clear = new Color(0, 0, 0, 0);
        graphics.setPaint(new GradientPaint(x - width, 0, clear, x, 0, dark));
        graphics.fillRect(x - width, y, width, height);
        graphics.setPaint(new GradientPaint(x, 0, dark, x + width, 0, clear));
        graphics.fillRect(x, y, width, height);
    }

    private static void save(BufferedImage picture, Path target) throws IOException {
        ImageWriter writer = ImageIO.getImageWritersByFormatName("jpeg").next();
        ImageWriteParam how = writer.getDefaultWriteParam();
        how.setCompressionMode(ImageWriteParam.MODE_EXPLICIT);
        how.setCompressionQuality(0.9f);
        try (ImageOutputStream output = ImageIO.createImageOutputStream(target.toFile())) {
            writer.setOutput(output);
            writer.write(null, new IIOImage(picture, null, null), how);
        } finally {
            writer.dispose();
        }
    }
}
