package imagebridge;

import java.io.IOException;
import java.io.InputStream;
import java.lang.reflect.InvocationTargetException;
import java.nio.charset.StandardCharsets;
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

    /** Sees the same classes anew, without one of them or with one name exchanged for another of its length. */
    private static final class Loader extends ClassLoader {
        private final String missingClass;
        private final String missingNative;

        Loader(String missingClass, String missingNative) {
            super(ClassLoader.getPlatformClassLoader());
            this.missingClass = missingClass;
            this.missingNative = missingNative;
        }

        @Override
        protected Class<?> findClass(String name) throws ClassNotFoundException {
            if (name.equals(missingClass)) throw new ClassNotFoundException(name);
            try (InputStream file = Loading.class.getResourceAsStream("/" + name.replace('.', '/') + ".class")) {
                if (file == null) throw new ClassNotFoundException(name);
                byte[] bytes = file.readAllBytes();
                if (missingNative != null) {
                    String text = new String(bytes, StandardCharsets.ISO_8859_1);
                    text = text.replace(missingNative, "x".repeat(missingNative.length()));
                    bytes = text.getBytes(StandardCharsets.ISO_8859_1);
                }
                return defineClass(name, bytes, 0, bytes.length);
            } catch (IOException error) {
                throw new ClassNotFoundException(name, error);
            }
        }
    }

    public static void main(String[] arguments) throws Exception {
        failure(new Loader("corvanti.utils.MJpsEncoder", null), NoClassDefFoundError.class, "MJpsEncoder");
        failure(new Loader(null, "native_AGIFDecoderDestory"), NoSuchMethodError.class, "native_AGIFDecoderDestory");
        // What only some natives look for doesn't keep the others from working.
        works(new Loader("corvanti.utils.MPoint", null));
        // Works only when the loader before, its classes and the library could all be collected.
        works(new Loader(null, null));
    }

    private static void load(Loader loader) throws Throwable {
        try {
            loader.loadClass("imagebridge.Loading$Entry").getMethod("load").invoke(null);
        } catch (InvocationTargetException error) {
            throw error.getCause();
        }
    }

    private static void failure(Loader loader, Class<?> type, String name) {
        try {
            load(loader);
        } catch (Throwable error) {
            Check.that(type.isInstance(error) && error.getMessage().contains(name), "the reason: " + error);
            return;
        }
        throw new AssertionError("loads without " + name);
    }

    private static void works(Loader loader) throws Exception {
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
