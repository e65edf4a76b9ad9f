package imagebridge;

import corvanti.utils.MBitmap;
import corvanti.utils.MBitmapFactory;
import corvanti.utils.MStream;
import testing.Check;

/** Native bitmaps with a little less to write. */
final class Bitmaps {
    static final int RGBA = 0x37001777;
    static final int RGB = 0x16001777;
    static final int BGR = 0x16000777;
    static final int RGB565 = 0x15000454;
    static final int GRAY = 0x64000000;
    static final int PLANAR = 0x50001811;
    static final int NV21 = 0x70001002;

    static final int PATH = 1;
    static final int STREAM = 2;

    private Bitmaps() {}

    static MBitmap none() {
        return new MBitmap(0, true, false);
    }

    static MBitmap blank(int colorId, int width, int height) {
        MBitmap bitmap = none();
        Check.equal(0, MBitmapFactory.native_BitmapAlloc(bitmap, colorId, width, height), "alloc");
        return bitmap;
    }

    static MBitmap load(String path, int colorId, int width, int height) {
        MBitmap bitmap = none();
        Check.equal(0, MBitmapFactory.native_BitmapLoad(bitmap, PATH, width, height, colorId, path), "load " + path);
        return bitmap;
    }

    /** What an edit gave. */
    static MBitmap made(Object bitmap, int width, int height) {
        Check.that(bitmap != null, "the edit gives a bitmap");
        int number = ((MBitmap) bitmap).mNativeBitmap;
        Check.equal(width, MBitmap.native_GetBitmapWidth(number), "width");
        Check.equal(height, MBitmap.native_GetBitmapHeight(number), "height");
        return (MBitmap) bitmap;
    }

    static void free(MBitmap bitmap) {
        Check.equal(0, MBitmap.native_BitmapFree(bitmap), "free");
        bitmap.mNativeBitmap = 0;
    }

    /** The pixels of an RGBA bitmap as Java's 0xAARRGGBB. */
    static int[] pixels(MBitmap bitmap) {
        int[] pixels = MBitmap.native_GetBitmapRowBytes(bitmap.mNativeBitmap);
        for (int i = 0; i < pixels.length; ++i) {
            int pixel = pixels[i];
            pixels[i] = pixel & 0xFF00FF00 | (pixel & 255) << 16 | pixel >> 16 & 255;
        }
        return pixels;
    }

    static int open(String path, int mode) {
        int stream = MStream.native_StreamOpen(path, mode);
        Check.that(stream != 0, path + " opens");
        return stream;
    }

    static void close(int stream) {
        Check.that(MStream.native_StreamClose(stream), "close");
    }
}
