package corvanti.utils;

/** A native bitmap. Its memory goes with native_BitmapFree only. */
public class MBitmap {
    /** 0 for none. */
    public int mNativeBitmap;
    /** The pixels belong to somebody else. */
    public boolean mShared;
    /** native_BitmapFree frees the record too. */
    public boolean mNeedFree;

    public MBitmap(int nativeBitmap, boolean needFree, boolean shared) {
        mNativeBitmap = nativeBitmap;
        mNeedFree = needFree;
        mShared = shared;
    }

    public static native int native_GetBitmapWidth(int bitmap);
    public static native int native_GetBitmapHeight(int bitmap);
    public static native int[] native_GetBitmapLineBytes(int bitmap);
    public static native int native_GetBitmapColorSpace(int bitmap);
    public static native int[] native_GetBitmapRowBytes(int bitmap);
    public static native int native_BitmapFree(Object bitmap);
    public static native int native_BitmapSave(int bitmap, int sourceType, int fileFormat, Object target, int quality);
    public static native int native_BitmapMerge(int bitmap, int picture, Object position, int mask,
            Object maskPosition, int opacity);
    public static native int native_BitmapFillColor(int bitmap, int color, Object rect, int mask, int opacity);
    public static native Object native_BitmapResample(int bitmap, int width, int height, int unused);
    public static native Object native_BitmapCrop(int bitmap, Object rect);
    public static native Object native_BitmapRotate(int bitmap, int degrees);
    public static native Object native_BitmapFlip(int bitmap, int flip);
    public static native Object native_BitmapColorConvert(int bitmap, int colorId);
    public static native Object native_BitmapCropRotFlipResample(int bitmap, Object rect, int width, int height,
            int degrees, int flip);
}
