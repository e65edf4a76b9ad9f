package demo;

import java.io.FileNotFoundException;
import java.io.FileOutputStream;
import java.io.OutputStream;
import java.io.PrintStream;
import java.nio.charset.StandardCharsets;

/** What whoever started this sees: a line for each step with its time, and a counter where one takes long. */
final class Progress {
    private final PrintStream out = new PrintStream(output(), true, StandardCharsets.UTF_8);
    private final boolean counts = Boolean.getBoolean("demo.counts");
    private long since = System.nanoTime();

    /** The libraries print as well, so demo.sh gives them a file instead, and names the terminal here. */
    private static OutputStream output() {
        String terminal = System.getProperty("demo.terminal");
        try {
            return terminal == null ? System.out : new FileOutputStream(terminal, true);
        } catch (FileNotFoundException gone) {
            return System.out;
        }
    }

    void done(String step) {
        long now = System.nanoTime();
        out.printf("%s%6.1f s  %s%n", counts ? "\r" : "", (now - since) / 1e9, step);
        since = now;
    }

    void count(int done, int total) {
        if (counts) out.printf("\r          page %d of %d", done, total);
    }

    void say(String lines) {
        if (!lines.isEmpty()) out.println(lines.stripTrailing());
    }
}
