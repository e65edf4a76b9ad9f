package testing;

import java.util.Objects;

/** What test programs expect. The first thing that is different ends a program with a failure. */
public final class Check {
    private Check() {}

    public static void that(boolean isSo, String what) {
        if (!isSo) throw new AssertionError(what);
    }

    public static void equal(Object expected, Object actual, String what) {
        that(Objects.deepEquals(expected, actual), what + ": " + actual + " instead of " + expected);
    }
}
