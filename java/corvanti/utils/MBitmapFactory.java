package corvanti.utils;

import android.graphics.Bitmap;

/** Where bitmaps come from. */
public class MBitmapFactory {
    private MBitmapFactory() {}

    public static native int native_BitmapInit(Object bitmap, int colorId, int width, int height, int[] pitches,
            byte[][] planes);
    public static native int native_BitmapInitEx(Object bitmap, Bitmap source, boolean share);
    public static native int native_BitmapAlloc(Object bitmap, int colorId, int width, int height);
    public static native int native_BitmapLoad(Object bitmap, int sourceType, int width, int height, int colorId,
            Object source);
    public static native int native_BitmapLoadFast(Object bitmap, int sourceType, int width, int height, int colorId,
            Object source);
    public static native Object native_GetBitmapFromMBitmap(Object bitmap, boolean wrap);
    public static native int native_GetMBitmapFromMBitmap(Object destination, Object source, boolean onlyEmpty);
}
