package corvanti.utils;

/** Has no function: the natives answer 0 or null. */
public class MMPOToJpg {
    private MMPOToJpg() {}

    public static native int native_MPOToJPGCreate(int stream);
    public static native int native_MPOGetJpgCount(int mpo);
    public static native int native_MPOGetJpgFromMPO(int mpo, int index, int stream);
    public static native int native_MPOToJPGDestroy(int mpo);
}
