package corvanti.utils;

/** The EXIF data of a JPEG file. */
public class MExif {
    /** The photo that native_ExifApply writes into. */
    public int mNativeStream;

    public MExif(int nativeStream) {
        mNativeStream = nativeStream;
    }

    public static native int native_ExifCreate(int stream);
    public static native Object native_ExifGetFieldData(int exif, int field);
    public static native int native_ExifSetFieldData(int exif, int field, Object value);
    public native int native_ExifApply(int exif);
}
