package imagebridge;

import corvanti.utils.MBitmap;
import java.awt.image.BufferedImage;
import java.io.File;
import java.io.IOException;
import java.nio.file.Files;
import java.nio.file.Path;
import java.util.Arrays;
import javax.imageio.ImageIO;
import javax.imageio.ImageReadParam;
import javax.imageio.ImageReader;
import javax.imageio.stream.ImageInputStream;
import testing.Check;

/** Times how a large photo becomes a small bitmap, beside Java's own way. */
public final class LoadTimes {
    private interface Load {
        void run() throws IOException;
    }

    private LoadTimes() {}

    public static void main(String[] arguments) throws IOException {
        System.loadLibrary("zeldravimgutils");
        Path photo = Files.createTempFile("photo", ".jpg");
        try {
            Photo.write(Photo.draw(4000, 3000, 5), photo);
            Load[] ways = {() -> loadNatively(photo.toString()), () -> loadWithJava(photo.toFile())};
            double[][] times = new double[2][21];
            // In turns, so that both meet the same machine.
            for (int run = -5; run < 21; ++run)
                for (int way = 0; way < 2; ++way) {
                    long start = System.nanoTime();
                    ways[way].run();
                    if (run >= 0) times[way][run] = (System.nanoTime() - start) / 1e6;
                }
            for (double[] each : times) Arrays.sort(each);
            System.out.printf("4000 x 3000 JPEG to 1000 x 750, median of 21 (fastest)%n");
            System.out.printf("  native_BitmapLoad              %6.1f ms (%.1f)%n", times[0][10], times[0][0]);
            System.out.printf("  ImageIO.read, subsampling 4    %6.1f ms (%.1f)%n", times[1][10], times[1][0]);
        } finally {
            Files.delete(photo);
        }
    }

    private static void loadNatively(String photo) {
        MBitmap bitmap = Bitmaps.load(photo, Bitmaps.RGBA, 1000, 750);
        Bitmaps.free(bitmap);
    }

    private static void loadWithJava(File photo) throws IOException {
        ImageReader reader = ImageIO.getImageReadersByFormatName("jpeg").next();
        try (ImageInputStream input = ImageIO.createImageInputStream(photo)) {
            reader.setInput(input);
            ImageReadParam param = reader.getDefaultReadParam();
            param.setSourceSubsampling(4, 4, 0, 0);
            BufferedImage image = reader.read(0, param);
            Check.equal(1000, image.getWidth(), "width");
        } finally {
            reader.dispose();
        }
    }
}
