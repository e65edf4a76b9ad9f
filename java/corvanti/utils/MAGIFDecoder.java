package corvanti.utils;

/** Has no function: the natives answer 0 or null. */
public class MAGIFDecoder {
    private MAGIFDecoder() {}

    public static native int native_AGIFDecoderCreate(int stream, Object param);
    public static native int native_AGIFDecoderGetWidth(int decoder);
    public static native int native_AGIFDecoderGetHeight(int decoder);
    public static native int native_AGIFDecoderGetLoopNum(int decoder);
    public static native int native_AGIFDecoderGetDelayTime(int decoder);
    public static native Object native_AGIFDecoderGetFrameData(int decoder, int frame, int width, int height);
    public static native int native_AGIFDecoderReSet(int decoder);
    public static native int native_AGIFDecoderGetFrameCount(int decoder);
    public static native int native_AGIFDecoderDestory(int decoder);
}
