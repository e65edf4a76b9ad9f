package corvanti.utils;

/** Has no function: the natives answer 0 or null. */
public class MJpsDecoder {
    private MJpsDecoder() {}

    public static native int native_JpsDecoderCreate(int stream, Object param);
    public static native int native_JpsDecoderDoStep(int decoder);
    public static native int native_JpsDecoderGetStream(int decoder, int index, int stream);
    public static native int native_JpsDecoderDestroy(int decoder);
}
