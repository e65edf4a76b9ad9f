package imagebridge;

import corvanti.utils.MBitmap;
import corvanti.utils.MBitmapFactory;
import corvanti.utils.MImgFileInfo;
import corvanti.utils.MPoint;
import corvanti.utils.MRect;
import java.awt.image.BufferedImage;
import java.io.IOException;
import java.nio.file.Path;
import java.util.Arrays;
import javax.imageio.ImageIO;
import testing.Check;

/** One photo all the way: opened, loaded, edited, merged, saved and loaded again. Java's own codecs look over it. */
public final class Tour {
    private Tour() {}

    public static void main(String[] arguments) throws Exception {
        System.loadLibrary("zeldravimgutils");
        Path folder = Path.of(arguments[0]);
        Path photo = Photo.withDetails(folder, 1600, 1200);
        checkLoad(photo);
        take(photo, folder, "");
    }

    private static void checkLoad(Path photo) throws IOException {
        int stream = Bitmaps.open(photo.toString(), 1);
        MImgFileInfo info = new MImgFileInfo();
        Check.equal(0, info.native_GetImgFileInfo(stream), "information");
        Bitmaps.close(stream);
        int[] found = {info.mFileFormat, info.mFileSubformat, info.mWidth, info.mHeight, info.mBitCounts};
        Check.equal("[2, 4, 1600, 1200, 24]", Arrays.toString(found), "information");

        MBitmap half = Bitmaps.load(photo.toString(), Bitmaps.RGBA, 800, 600);
        double difference = Photo.difference(halved(ImageIO.read(photo.toFile())), Bitmaps.pixels(half));
        System.out.println("loaded at half size: " + difference + " levels from Java's picture");
        Check.that(difference <= 3, "half the size");
        Bitmaps.free(half);
    }

    /** Leaves merged.png and merged.jpg, and answers the pixels. */
    static int[] take(Path photo, Path folder, String prefix) throws IOException {
        MBitmap loaded = Bitmaps.load(photo.toString(), Bitmaps.RGBA, 800, 600);
        int[] upright = Bitmaps.pixels(loaded);
        MBitmap turned = Bitmaps.made(MBitmap.native_BitmapRotate(loaded.mNativeBitmap, 90), 600, 800);
        int[] pixels = Bitmaps.pixels(turned);
        for (int y = 0; y < 800; ++y)
            for (int x = 0; x < 600; ++x)
                Check.that(pixels[y * 600 + x] == upright[(599 - x) * 800 + y], "turned clockwise");
        Bitmaps.free(loaded);

        MRect middle = new MRect(100, 200, 500, 600);
        MBitmap cropped = Bitmaps.made(MBitmap.native_BitmapCrop(turned.mNativeBitmap, middle), 400, 400);
        MBitmap flipped = Bitmaps.made(MBitmap.native_BitmapFlip(cropped.mNativeBitmap, 1), 400, 400);
        int[] mirror = Bitmaps.pixels(flipped);
        for (int y = 0; y < 400; ++y)
            for (int x = 0; x < 400; ++x)
                Check.that(mirror[y * 400 + x] == pixels[(y + 200) * 600 + 499 - x], "mirrored");
        MBitmap small = Bitmaps.made(MBitmap.native_BitmapResample(flipped.mNativeBitmap, 200, 200, 0), 200, 200);
        MBitmap packed = Bitmaps.made(MBitmap.native_BitmapColorConvert(small.mNativeBitmap, Bitmaps.RGB565), 200, 200);
        MBitmap second = Bitmaps.made(MBitmap.native_BitmapColorConvert(packed.mNativeBitmap, Bitmaps.RGBA), 200, 200);
        Check.that(Photo.difference(Bitmaps.pixels(small), Bitmaps.pixels(second)) < 6, "16 bits keep the picture");

        // The mask protects the left half of the place.
        MBitmap mask = maskWithLeftHalf();
        int result = MBitmap.native_BitmapMerge(turned.mNativeBitmap, second.mNativeBitmap, new MPoint(300, 500),
                mask.mNativeBitmap, new MPoint(300, 500), 50);
        Check.equal(0, result, "merge");
        int[] merged = Bitmaps.pixels(turned);
        int[] added = Bitmaps.pixels(second);
        for (int y = 0; y < 800; ++y)
            for (int x = 0; x < 600; ++x) {
                boolean changes = x >= 400 && x < 500 && y >= 500 && y < 700;
                int before = pixels[y * 600 + x] & 255;
                int wanted = changes ? (before + (added[(y - 500) * 200 + x - 300] & 255)) / 2 : before;
                int got = merged[y * 600 + x] & 255;
                Check.that(Math.abs(got - wanted) <= (changes ? 3 : 0), "merged at " + x + ", " + y);
            }

        String png = folder.resolve(prefix + "merged.png").toString();
        Check.equal(0, MBitmap.native_BitmapSave(turned.mNativeBitmap, Bitmaps.PATH, 8, png, 0), "save PNG");
        BufferedImage exact = ImageIO.read(Path.of(png).toFile());
        Check.that(Arrays.equals(Photo.pixels(exact), merged), "the PNG has the same pixels");

        String jpeg = folder.resolve(prefix + "merged.jpg").toString();
        Check.equal(0, MBitmap.native_BitmapSave(turned.mNativeBitmap, Bitmaps.PATH, 2, jpeg, 90), "save JPEG");
        BufferedImage near = ImageIO.read(Path.of(jpeg).toFile());
        Check.equal("600 x 800", near.getWidth() + " x " + near.getHeight(), "size of the JPEG");
        Check.that(Photo.difference(Photo.pixels(near), merged) <= 3, "the JPEG looks the same");
        MBitmap again = Bitmaps.made(Bitmaps.load(jpeg, Bitmaps.RGBA, 0, 0), 600, 800);
        Check.that(Photo.difference(Bitmaps.pixels(again), merged) <= 3, "and does so loaded again");

        for (MBitmap each : new MBitmap[] {turned, cropped, flipped, small, packed, second, mask, again})
            Bitmaps.free(each);
        return merged;
    }

    private static MBitmap maskWithLeftHalf() {
        byte[] bytes = new byte[200 * 200];
        for (int i = 0; i < bytes.length; ++i) bytes[i] = (byte) (i % 200 < 100 ? 255 : 0);
        MBitmap mask = new MBitmap(0, true, true);
        int result = MBitmapFactory.native_BitmapInit(mask, Bitmaps.GRAY, 200, 200, new int[] {200},
                new byte[][] {bytes});
        Check.equal(0, result, "bitmap over an array");
        return mask;
    }

    private static int[] halved(BufferedImage image) {
        int width = image.getWidth() / 2;
        int[] from = Photo.pixels(image);
        int[] to = new int[width * (image.getHeight() / 2)];
        for (int i = 0; i < to.length; ++i) {
            int at = i / width * 2 * image.getWidth() + i % width * 2;
            for (int shift = 0; shift < 24; shift += 8) {
                int sum = 2;
                for (int near : new int[] {0, 1, image.getWidth(), image.getWidth() + 1})
                    sum += from[at + near] >> shift & 255;
                to[i] |= sum / 4 << shift;
            }
        }
        return to;
    }
}
