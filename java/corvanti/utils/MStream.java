package corvanti.utils;

/** A native stream over a file or over memory. */
public class MStream {
    /** 0 for none. */
    public int mNativeStream;

    public MStream(int nativeStream) {
        mNativeStream = nativeStream;
    }

    public static native int native_StreamOpen(String path, int mode);
    public static native int native_StreamOpenFromMemoryBlock(byte[] bytes, int size);
    public static native boolean native_StreamClose(int stream);
    public static native int native_StreamCreate(String path);
    public static native boolean native_StreamFileDelete(String path);
    public static native boolean native_StreamFileRename(String from, String to);
    public static native boolean native_StreamFileCopy(String from, String to, boolean failIfExists);
    public static native boolean native_StreamFileExists(String path);
    public static native int native_StreamFileGetSize(String path);
    public static native boolean native_StreamFileMove(String from, String to);
    public static native int native_StreamGetSize(int stream);
    public static native int native_StreamSetSize(int stream, int size);
    public static native int native_StreamRead(int stream, byte[] bytes, int count);
    public static native int native_StreamWrite(int stream, byte[] bytes, int count);
    public static native boolean native_StreamFlush(int stream);
    public static native int native_StreamSeek(int stream, int origin, int offset);
    public static native int native_StreamTell(int stream);
}
