package corvanti.utils;

/** Has no function: the natives answer 0 or null. */
public class MMPO {
    private MMPO() {}

    public static native int native_MPOCreate(int stream);
    public static native int native_MPOAdd(int mpo, int stream);
    public static native int native_MPODestroy(int mpo);
}
