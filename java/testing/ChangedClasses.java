package testing;

import java.io.IOException;
import java.io.InputStream;
import java.nio.charset.StandardCharsets;

/** Sees the same classes anew, without one of them, or with names exchanged for others of their length. */
public final class ChangedClasses extends ClassLoader {
    private final String missingClass;
    private final String[] missingNames;

    public ChangedClasses(String missingClass, String... missingNames) {
        super(ClassLoader.getPlatformClassLoader());
        this.missingClass = missingClass;
        this.missingNames = missingNames;
    }

    @Override
    protected Class<?> findClass(String name) throws ClassNotFoundException {
        if (name.equals(missingClass)) throw new ClassNotFoundException(name);
        try (InputStream file = ChangedClasses.class.getResourceAsStream("/" + name.replace('.', '/') + ".class")) {
            if (file == null) throw new ClassNotFoundException(name);
            byte[] bytes = file.readAllBytes();
            String text = new String(bytes, StandardCharsets.ISO_8859_1);
            for (String missing : missingNames) text = text.replace(missing, "x".repeat(missing.length()));
            bytes = text.getBytes(StandardCharsets.ISO_8859_1);
            return defineClass(name, bytes, 0, bytes.length);
        } catch (IOException error) {
            throw new ClassNotFoundException(name, error);
        }
    }
}
