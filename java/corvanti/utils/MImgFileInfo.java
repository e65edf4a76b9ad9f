package corvanti.utils;

/** What kind of picture a stream holds. */
public class MImgFileInfo {
    public int mFileFormat;
    public int mFileSubformat;
    public int mWidth;
    public int mHeight;
    public int mBitCounts;

    /** Fills the fields of this object. */
    public native int native_GetImgFileInfo(int stream);
}
