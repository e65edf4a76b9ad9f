package imagebridge;

import android.graphics.Bitmap;
import corvanti.utils.MBitmap;
import corvanti.utils.MBitmapFactory;
import corvanti.utils.MPoint;
import corvanti.utils.MRect;
import corvanti.utils.MStream;
import java.nio.file.Files;
import java.nio.file.Path;
import java.util.Arrays;
import java.util.Random;
import testing.Check;

/** Who owns which memory: Java moves and forgets its arrays, and failures leave nothing half done. */
public final class Ownership {
    private Ownership() {}

    public static void main(String[] arguments) throws Exception {
        System.loadLibrary("zeldravimgutils");
        Path folder = Path.of(arguments[0]);
        streamsKeepTheirBytes();
        streamsStayInsideArrays();
        fillsReachJavaArrays();
        arraysMustHoldTheirPlanes();
        semiPlanarPicturesHaveTwoArrays();
        semiPlanarPicturesMayHaveThree();
        androidBitmapsAreSharedOrCopied();
        copiesMindPitches();
        failedLoadsLeaveNothing(folder);
        filesHaveAnyName(folder);
    }

    private static void streamsKeepTheirBytes() {
        byte[] bytes = new byte[300_000];
        new Random(1).nextBytes(bytes);
        byte[] before = bytes.clone();
        int stream = MStream.native_StreamOpenFromMemoryBlock(bytes, bytes.length);
        Arrays.fill(bytes, (byte) 0);
        bytes = null;
        System.gc();
        byte[] read = new byte[before.length];
        Check.equal(before.length, MStream.native_StreamRead(stream, read, read.length), "bytes read");
        Check.that(Arrays.equals(before, read), "the bytes as they were");
        Bitmaps.close(stream);
    }

    private static void streamsStayInsideArrays() {
        byte[] four = {1, 2, 3, 4};
        int stream = MStream.native_StreamOpenFromMemoryBlock(four, 1000);
        Check.equal(4, MStream.native_StreamGetSize(stream), "no more than the array has");
        byte[] two = new byte[2];
        Check.equal(2, MStream.native_StreamRead(stream, two, 1000), "a count above the array's length");
        Check.equal(0, MStream.native_StreamRead(stream, two, -1), "a count below 0");
        Check.equal(new byte[] {1, 2}, two, "bytes read");
        Check.equal(2, MStream.native_StreamWrite(stream, two, 1000), "written");
        Check.equal(0, MStream.native_StreamSeek(stream, 1, -2), "origin 1 is the end");
        Check.equal(2, MStream.native_StreamTell(stream), "position");
        Check.equal(0, MStream.native_StreamSeek(stream, 0x10002, -1), "origins have 16 bits; 2 is the position");
        Check.equal(1, MStream.native_StreamTell(stream), "position");
        Check.equal(1, MStream.native_StreamSeek(stream, -1, 0), "no such origin");
        Bitmaps.close(stream);

        int empty = MStream.native_StreamOpenFromMemoryBlock(null, 4096);
        Check.equal(4, MStream.native_StreamWrite(empty, four, 4), "a stream that grows");
        Check.equal(4, MStream.native_StreamGetSize(empty), "size");
        Bitmaps.close(empty);
    }

    private static void fillsReachJavaArrays() {
        byte[] plane = new byte[10 * 32];
        MBitmap bitmap = new MBitmap(0, true, true);
        int result = MBitmapFactory.native_BitmapInit(bitmap, Bitmaps.RGB, 8, 10, new int[] {32}, new byte[][] {plane});
        Check.equal(0, result, "bitmap over an array");
        System.gc();
        int record = bitmap.mNativeBitmap;
        Check.equal(0, MBitmap.native_BitmapFillColor(record, 0xFF0000, new MRect(1, 1, 3, 2), 0, 100), "fill");
        byte[] wanted = new byte[plane.length];
        // The colour's lowest byte is red.
        wanted[32 + 5] = wanted[32 + 8] = (byte) 255;
        Check.equal(wanted, plane, "the array after the fill");
        plane[0] = 7;
        Check.equal(7, MBitmap.native_GetBitmapRowBytes(record)[0], "what Java changed since");
        Bitmaps.free(bitmap);
    }

    private static void arraysMustHoldTheirPlanes() {
        MBitmap bitmap = new MBitmap(0, true, true);
        Object[][] cases = {
            {"one byte short", Bitmaps.RGB, 10, new int[] {32}, new byte[][] {new byte[319]}},
            {"a pitch shorter than the line", Bitmaps.RGB, 10, new int[] {23}, new byte[][] {new byte[1000]}},
            {"a negative pitch", Bitmaps.RGB, 10, new int[] {-32}, new byte[][] {new byte[1000]}},
            {"more than 32 bits", Bitmaps.RGB, 1 << 30, new int[] {1 << 30}, new byte[][] {new byte[1000]}},
            {"short chroma", Bitmaps.PLANAR, 10, new int[] {8, 4, 4},
                new byte[][] {new byte[80], new byte[20], new byte[19]}},
            {"no pitch", Bitmaps.RGB, 10, new int[0], new byte[][] {new byte[320]}},
            {"no plane", Bitmaps.RGB, 10, new int[] {32}, new byte[0][]},
            {"an unknown colour id", 0x50000777, 10, new int[] {32}, new byte[][] {new byte[320]}},
        };
        for (Object[] each : cases) {
            int result = MBitmapFactory.native_BitmapInit(bitmap, (int) each[1], 8, (int) each[2], (int[]) each[3],
                    (byte[][]) each[4]);
            Check.equal(2, result, (String) each[0]);
            Check.equal(0, bitmap.mNativeBitmap, (String) each[0]);
        }

        // A missing plane is allowed, but nothing can be done with such a picture.
        int result = MBitmapFactory.native_BitmapInit(bitmap, Bitmaps.PLANAR, 8, 10, new int[] {8, 4, 4},
                new byte[][] {new byte[80], null, new byte[20]});
        Check.equal(0, result, "a missing plane");
        int record = bitmap.mNativeBitmap;
        Check.that(MBitmap.native_BitmapFillColor(record, 1, new MRect(0, 0, 8, 8), 0, 100) != 0, "fill");
        Check.equal(null, MBitmap.native_BitmapCrop(record, new MRect(0, 0, 8, 8)), "crop");
        Check.equal(null, MBitmap.native_BitmapColorConvert(record, Bitmaps.RGBA), "convert");
        Check.that(MBitmap.native_BitmapSave(record, Bitmaps.PATH, 2, "/dev/null", 90) != 0, "save");
        Check.equal(2, MBitmapFactory.native_GetMBitmapFromMBitmap(Bitmaps.none(), bitmap, false), "copy");
        Bitmaps.free(bitmap);
    }

    private static void semiPlanarPicturesHaveTwoArrays() {
        byte[] luma = new byte[16 * 16];
        byte[] pairs = new byte[16 * 8];
        Arrays.fill(luma, (byte) 76);
        for (int i = 0; i < pairs.length; ++i) pairs[i] = (byte) (i % 2 == 0 ? 255 : 85);
        MBitmap red = new MBitmap(0, true, true);
        int result = MBitmapFactory.native_BitmapInit(red, Bitmaps.NV21, 16, 16, new int[] {16, 16},
                new byte[][] {luma, pairs});
        Check.equal(0, result, "a camera's picture");
        MBitmap converted =
                Bitmaps.made(MBitmap.native_BitmapColorConvert(red.mNativeBitmap, Bitmaps.RGBA), 16, 16);
        int[] wanted = new int[256];
        Arrays.fill(wanted, 0xFF0000);
        Check.that(Photo.difference(wanted, Bitmaps.pixels(converted)) <= 2, "is red");
        Bitmaps.free(red);
        Bitmaps.free(converted);
    }

    /** One that begins at the first U, and one at the first V; the other bytes in them are somebody else's. */
    private static void semiPlanarPicturesMayHaveThree() {
        byte[] luma = new byte[16 * 16];
        byte[] u = new byte[16 * 8 - 1];
        byte[] v = new byte[16 * 8 - 1];
        Arrays.fill(luma, (byte) 100);
        for (int i = 0; i < u.length; i += 2) {
            u[i] = (byte) 128;
            v[i] = (byte) 200;
        }
        MBitmap picture = new MBitmap(0, true, true);
        int result = MBitmapFactory.native_BitmapInit(picture, Bitmaps.NV21, 16, 16, new int[] {16, 16, 16},
                new byte[][] {luma, u, v});
        Check.equal(0, result, "three arrays");
        int record = picture.mNativeBitmap;
        MBitmap converted = Bitmaps.made(MBitmap.native_BitmapColorConvert(record, Bitmaps.RGBA), 16, 16);
        int[] wanted = new int[256];
        Arrays.fill(wanted, 201 << 16 | 49 << 8 | 100);
        Check.that(Photo.difference(wanted, Bitmaps.pixels(converted)) <= 2, "U and V in their places");
        Bitmaps.free(picture);

        int colorId = Bitmaps.NV21 & ~0x1000;  // pictures are only merged in the narrow range
        result = MBitmapFactory.native_BitmapInit(picture, colorId, 16, 16, new int[] {16, 16, 16},
                new byte[][] {luma, u, v});
        Check.equal(0, result, "three arrays");
        MBitmap blank = Bitmaps.blank(colorId, 16, 16);
        result = MBitmap.native_BitmapMerge(picture.mNativeBitmap, blank.mNativeBitmap, new MPoint(0, 0), 0, null, 50);
        Check.equal(0, result, "merge");
        Check.that(Math.abs((u[126] & 255) - 64) < 2 && Math.abs((v[126] & 255) - 100) < 2, "both arrays change");
        Check.that(u[1] == 0 && v[1] == 0, "but only their own samples");
        Bitmaps.free(blank);
        Bitmaps.free(picture);
        Bitmaps.free(converted);

        result = MBitmapFactory.native_BitmapInit(picture, Bitmaps.NV21, 16, 16, new int[] {16, 16, 16},
                new byte[][] {luma, null, v});
        Check.equal(0, result, "the last array alone");
        Check.equal(null, MBitmap.native_BitmapColorConvert(picture.mNativeBitmap, Bitmaps.RGBA), "is no picture");
        Bitmaps.free(picture);
    }

    private static void androidBitmapsAreSharedOrCopied() {
        Bitmap android = Bitmap.createBitmap(5, 3, Bitmap.Config.RGB_565);
        MBitmap shared = Bitmaps.none();
        MBitmap copy = Bitmaps.none();
        Check.equal(0, MBitmapFactory.native_BitmapInitEx(shared, android, true), "shared");
        Check.equal(0, MBitmapFactory.native_BitmapInitEx(copy, android, false), "copied");
        Check.equal(new int[] {12, 0, 0}, MBitmap.native_GetBitmapLineBytes(copy.mNativeBitmap), "pitches");
        android.recycle();
        MRect all = new MRect(0, 0, 5, 3);
        Check.equal(0, MBitmap.native_BitmapFillColor(shared.mNativeBitmap, 0xFFFFFF, all, 0, 100), "fill");
        Check.equal(-1, MBitmap.native_GetBitmapRowBytes(shared.mNativeBitmap)[0], "shared pixels stay in place");
        Check.equal(0, MBitmap.native_GetBitmapRowBytes(copy.mNativeBitmap)[0], "the copy is its own");
        Check.equal(2, MBitmapFactory.native_BitmapInitEx(Bitmaps.none(), android, true), "recycled");

        // Asked for a wrapper or for a copy: the pixels are the same, on lines of another length.
        for (boolean wrap : new boolean[] {false, true}) {
            Object made = MBitmapFactory.native_GetBitmapFromMBitmap(shared, wrap);
            MBitmap back = Bitmaps.none();
            Check.equal(0, MBitmapFactory.native_BitmapInitEx(back, (Bitmap) made, false), "back again");
            int[] white = MBitmap.native_GetBitmapRowBytes(back.mNativeBitmap);
            Check.equal(new int[] {-1, -1, 0xFFFF, -1, -1, 0xFFFF, -1, -1, 0xFFFF}, white, "white pixels");
            Bitmaps.free(back);
        }
        MBitmap other = Bitmaps.blank(Bitmaps.BGR, 3, 2);
        Check.equal(6, MBitmap.native_GetBitmapRowBytes(other.mNativeBitmap).length, "two lines of 12 bytes");
        Check.equal(null, MBitmapFactory.native_GetBitmapFromMBitmap(other, false), "no such Android bitmap");
        Bitmaps.free(other);
        Bitmaps.free(shared);
        Bitmaps.free(copy);
    }

    private static void copiesMindPitches() {
        byte[] plane = new byte[3 * 20];
        for (int i = 0; i < plane.length; ++i) plane[i] = (byte) i;
        MBitmap wide = new MBitmap(0, true, true);
        MBitmapFactory.native_BitmapInit(wide, Bitmaps.RGBA, 2, 3, new int[] {20}, new byte[][] {plane});
        MBitmap copy = new MBitmap(0, true, true);
        Check.equal(0, MBitmapFactory.native_GetMBitmapFromMBitmap(copy, wide, false), "copy");
        Check.that(!copy.mShared, "the copy owns its pixels");
        int[] wanted = {0x03020100, 0x07060504, 0x17161514, 0x1B1A1918, 0x2B2A2928, 0x2F2E2D2C};
        Check.equal(wanted, MBitmap.native_GetBitmapRowBytes(copy.mNativeBitmap), "pixels");
        Check.equal(0, MBitmapFactory.native_GetMBitmapFromMBitmap(copy, copy, false), "copy onto itself");
        Check.equal(wanted, MBitmap.native_GetBitmapRowBytes(copy.mNativeBitmap), "pixels");
        Check.equal(0, MBitmapFactory.native_GetMBitmapFromMBitmap(copy, wide, true), "only emptied");
        Check.equal(0, MBitmap.native_GetBitmapWidth(copy.mNativeBitmap), "width");
        Bitmaps.free(wide);
        Bitmaps.free(copy);
    }

    private static void failedLoadsLeaveNothing(Path folder) throws Exception {
        Path photo = folder.resolve("small.jpg");
        Photo.write(Photo.draw(160, 120, 3), photo);
        Path broken = folder.resolve("broken.jpg");
        Files.write(broken, Arrays.copyOf(Files.readAllBytes(photo), 300));

        MBitmap bitmap = Bitmaps.load(photo.toString(), Bitmaps.RGBA, 0, 0);
        int first = bitmap.mNativeBitmap;
        int result = MBitmapFactory.native_BitmapLoad(bitmap, Bitmaps.PATH, 80, 60, Bitmaps.RGBA, photo.toString());
        Check.equal(0, result, "load into a filled bitmap");
        Check.equal(80, MBitmap.native_GetBitmapWidth(bitmap.mNativeBitmap), "width");
        result = MBitmapFactory.native_BitmapLoad(bitmap, 3, 80, 60, Bitmaps.RGBA, bitmap);
        Check.equal(2, result, "a bitmap is no source");
        Check.equal(first, bitmap.mNativeBitmap, "and costs nothing");
        result = MBitmapFactory.native_BitmapLoad(bitmap, Bitmaps.PATH, 0, 0, Bitmaps.RGBA, broken.toString());
        Check.that(result != 0, "a photo without a picture");
        Check.equal(0, bitmap.mNativeBitmap, "bitmap after a failure");
        Bitmaps.free(bitmap);
        Check.equal(2, MBitmap.native_GetBitmapWidth(first), "the old number is unknown");
    }

    private static void filesHaveAnyName(Path folder) throws Exception {
        Path photo = folder.resolve("Zoë 🎂.jpg");
        Path copy = folder.resolve("Kopie 🎂.jpg");
        Path moved = folder.resolve("weiter ☂.jpg");
        Photo.write(Photo.draw(160, 120, 4), photo);
        byte[] before = Files.readAllBytes(photo);
        Bitmaps.close(Bitmaps.open(photo.toString(), 1));
        Bitmaps.free(Bitmaps.load(photo.toString(), Bitmaps.RGBA, 0, 0));

        Check.that(MStream.native_StreamFileCopy(photo.toString(), copy.toString(), true), "copy");
        Files.write(copy, new byte[] {1});
        Check.that(!MStream.native_StreamFileCopy(photo.toString(), copy.toString(), true), "there is one already");
        Check.that(MStream.native_StreamFileCopy(photo.toString(), copy.toString(), false), "copy over it");
        Check.that(Arrays.equals(before, Files.readAllBytes(photo)), "the original stays as it was");
        Check.that(Arrays.equals(before, Files.readAllBytes(copy)), "the copy is the same");
        Check.that(MStream.native_StreamFileMove(copy.toString(), moved.toString()), "move");
        Check.that(MStream.native_StreamFileExists(moved.toString()) && !Files.exists(copy), "it is there now");
        Check.equal(before.length, MStream.native_StreamFileGetSize(moved.toString()), "size");
        Check.that(!MStream.native_StreamFileDelete(moved + "\0.jpg"), "a name with a zero is nobody's");
        Check.that(MStream.native_StreamFileDelete(moved.toString()) && !Files.exists(moved), "deleted");
        int created = MStream.native_StreamCreate(moved.toString());
        Check.equal(3, MStream.native_StreamWrite(created, before, 3), "write");
        Bitmaps.close(created);
        Check.equal(3L, Files.size(moved), "size");
    }
}
