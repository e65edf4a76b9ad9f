package corvanti.utils;

/** Has no function: the natives answer 0 or null. */
public class MJpsEncoder {
    private MJpsEncoder() {}

    public static native int native_JpsEncoderCreate(int stream, Object left, Object right, Object param);
    public static native int native_JpsEncoderDoStep(int encoder);
    public static native int native_JpsEncoderDestroy(int encoder);
}
