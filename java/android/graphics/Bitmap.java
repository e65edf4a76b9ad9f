package android.graphics;

import java.nio.ByteBuffer;

/**
 * Stands in for Android's bitmap on other hosts: what the native side asks of one, and no more. Native code reaches
 * the pixels through platform/android/bitmap.h.
 */
public final class Bitmap {
    public enum Config {
        ALPHA_8(8, 1),
        RGB_565(4, 2),
        ARGB_8888(1, 4);

        final int format;
        final int pixelBytes;

        Config(int format, int pixelBytes) {
            this.format = format;
            this.pixelBytes = pixelBytes;
        }
    }

    private final int width;
    private final int height;
    private final int stride;
    private final int format;
    private ByteBuffer pixels;
    private int locks;
    private boolean recycled;

    private Bitmap(int width, int height, Config config) {
        this.width = width;
        this.height = height;
        // Whole words, as on a device: code that takes the width for the stride is found out.
        stride = Math.addExact(Math.multiplyExact(width, config.pixelBytes), 3) & ~3;
        format = config.format;
        pixels = ByteBuffer.allocateDirect(Math.multiplyExact(stride, height));
    }

    public static Bitmap createBitmap(int width, int height, Config config) {
        if (width <= 0 || height <= 0) throw new IllegalArgumentException("width and height must be > 0");
        return new Bitmap(width, height, config);
    }

    /** Gives the pixels back, at once or when native code unlocks them. */
    public synchronized void recycle() {
        recycled = true;
        if (locks == 0) pixels = null;
    }

    private synchronized ByteBuffer lockPixels() {
        if (recycled) return null;
        ++locks;
        return pixels;
    }

    private synchronized boolean unlockPixels() {
        if (locks == 0) return false;
        if (--locks == 0 && recycled) pixels = null;
        return true;
    }
}
