package imagebridge;

import java.util.Objects;

/** What the programs of this package expect. The first thing that is different ends a program with a failure. */
final class Check {
    private Check() {}

    static void that(boolean isSo, String what) {
        if (!isSo) throw new AssertionError(what);
    }

    static void equal(Object expected, Object actual, String what) {
        that(Objects.deepEquals(expected, actual), what + ": " + actual + " instead of " + expected);
    }
}
