package com.zelvora.vornaly;

import java.lang.ref.WeakReference;

/** The native side of the preview screen. It only keeps a way back to Java, and has nothing to tell yet. */
public class PreviewActivity {
    private int mNativeContext; // only natives touch it

    /** Called by the engine with what {@link #nativeSetup} was given. */
    private static void postEventFromNative(Object reference, int what, int first, int second, Object text) {}

    public void create() {
        nativeSetup(new WeakReference<>(this));
    }

    public void destroy() {
        nativeDestroy();
    }

    /** The reference is a {@code WeakReference} to this object. */
    private native void nativeSetup(Object reference);
    private native void nativeDestroy();
}
