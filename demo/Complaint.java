package demo;

/** Why there is no book, in a sentence for whoever asked for one. */
final class Complaint extends Exception {
    private static final long serialVersionUID = 1;

    Complaint(String sentence) {
        super(sentence);
    }
}
