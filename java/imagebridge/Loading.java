package imagebridge;

import java.lang.reflect.InvocationTargetException;
import testing.ChangedClasses;
import testing.Check;

/** Loads the library into class loaders of its own: complete, incomplete, and again after it was unloaded. */
public final class Loading {
    private Loading() {}

    /** Loads for the class loader that it comes from. */
    public static final class Entry {
        private Entry() {}

        public static void load() {
            System.loadLibrary("zeldravimgutils");
        }
    }

    public static void main(String[] arguments) throws Exception {
        failure(new ChangedClasses("corvanti.utils.MJpsEncoder"), NoClassDefFoundError.class, "MJpsEncoder");
        String method = "native_AGIFDecoderDestory";
        failure(new ChangedClasses(null, method), NoSuchMethodError.class, method);
        // What only some natives look for doesn't keep the others from working.
        works(new ChangedClasses("corvanti.utils.MPoint"));
        // Works only when the loader before, its classes and the library could all be collected.
        works(new ChangedClasses(null));
    }

    private static void load(ChangedClasses loader) throws Throwable {
        try {
            loader.loadClass("imagebridge.Loading$Entry").getMethod("load").invoke(null);
        } catch (InvocationTargetException error) {
            throw error.getCause();
        }
    }

    private static void failure(ChangedClasses loader, Class<?> type, String name) {
        try {
            load(loader);
        } catch (Throwable error) {
            Check.that(type.isInstance(error) && error.getMessage().contains(name), "the reason: " + error);
            return;
        }
        throw new AssertionError("loads without " + name);
    }

    private static void works(ChangedClasses loader) throws Exception {
        Throwable last = null;
        for (int attempt = 0; attempt < 100; ++attempt) {
            try {
                load(loader);
                Object answer = loader.loadClass("corvanti.utils.MStream").getMethod("native_StreamTell", int.class)
                        .invoke(null, 0);
                Check.equal(-1, answer, "a native");
                return;
            } catch (Throwable error) {
                last = error;
            }
            System.gc();
            Thread.sleep(20);
        }
        throw new AssertionError("the library never loads again", last);
    }
}
