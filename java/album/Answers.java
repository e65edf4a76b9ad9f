package album;

/** Callbacks for the engine's own tests of them: what they do depends on what they are given. */
public final class Answers {
    public Answers() {}

    public static String heard = "";

    static void postEventFromNative(Object reference, int what, int first, int second, Object text) {
        heard += reference + " " + what + " " + first + " " + second + " " + text + "\n";
        if (first < 0) throw new IllegalStateException("a handler");
    }

    /** A photo is named after its answer. */
    static Object DetectFaces(Object reference, String photo) {
        heard += photo + "\n";
        return switch (photo) {
            case "two 😀" -> new int[] {10, 50, 20, 80, 1, 2, 3, 4, 5};
            case "none" -> new int[3];
            case "throws" -> throw new IllegalStateException("a detector");
            case "text" -> "no numbers";
            default -> null;
        };
    }
}
