package album;

import com.zelvora.vornaly.localengine.Dodiv;
import host.AlbumScreen;
import java.lang.reflect.Method;
import java.nio.file.Files;
import java.nio.file.Path;
import java.util.Arrays;
import java.util.List;
import java.util.Set;
import java.util.concurrent.ConcurrentHashMap;
import testing.Check;

/** What a careless application does to an album. Nothing ends it, and the next good call works. */
public final class BadCalls {
    private BadCalls() {}

    /** They take the book away when they are called well. */
    private static final Set<String> REPLACING = Set.of("nativeSetup", "nativeRelease", "nativeFinalize", "nativeReset",
            "nativeSetContentPath", "nativeCreateBook", "nativeReloadBook", "nativeSetFiles");

    private static Book book;
    private static AlbumScreen open;

    public static void main(String[] arguments) throws Exception {
        book = new Book(arguments[0]);
        open = new AlbumScreen(1280, 800);
        open.setUp(book.folder, true);
        open.screen.run(open.album::nativeDrawFrame); // before there is a surface
        show();
        throwingCallbacks();
        missingThings();
        extremeNumbers();
        longTexts();
        unequalArrays();
        foreignTexts();
        Book.withoutError(open);
        open.close();
    }

    private static void show() {
        open.screen.show();
        open.album.nativeSetDisplayArea(0, 0, 1280, 800);
    }

    private static void create() {
        open.album.nativeSetFiles(book.photos);
        Check.equal(Book.PAGES, open.album.nativeCreateBook(book.template, null), "a book");
    }

    private static void throwingCallbacks() throws Exception {
        open.album.setListener((what, first, second, text) -> {
            open.events.onEvent(what, first, second, text);
            throw new IllegalStateException("a listener");
        });
        open.album.setFaceDetector(photo -> {
            throw new IllegalStateException("a detector");
        });
        create();
        open.events.await(Dodiv.EVENT_FIRST_PAGES_READY);
        Book.expect(open, Book.GROUND, book.colorOf(0), "callbacks that throw");
        open.album.setListener(open.events);
        open.album.setFaceDetector(null);
        open.album.nativeExitEdit(); // without having entered
        open.events.await(Dodiv.EVENT_EDIT_LEFT);
    }

    private static void stillWorks(String after) {
        Check.equal(0, open.album.nativeSeekTo(2), "a seek after " + after);
        Check.equal(2, open.album.nativeGetPos(), "the position after " + after);
        Check.equal(Book.PAGES, open.album.nativeGetPageNum(), "the pages after " + after);
    }

    private static void missingThings() {
        for (Method method : Calls.natives(Dodiv.class)) {
            if (Arrays.stream(method.getParameterTypes()).allMatch(Class::isPrimitive)) continue;
            Object answer = Calls.call(open.album, method, Calls.arguments(method, 0, 0, null));
            if (method.getName().equals("nativeCreateShareFile")) Check.equal(2, answer, "a share file without a path");
            else if (method.getReturnType() == int.class) Check.equal(0, answer, method.getName() + " with null");
            stillWorks(method.getName() + " with null");
        }
    }

    private static void extremeNumbers() throws Exception {
        int[] numbers = {-1, 0, 1, Integer.MIN_VALUE, Integer.MAX_VALUE};
        double[] fractions = {Double.NaN, Double.POSITIVE_INFINITY, Double.NEGATIVE_INFINITY, 1e300, -1e30, 0};
        for (boolean grid : new boolean[] {false, true}) {
            for (Method method : Calls.natives(Dodiv.class)) {
                String name = method.getName();
                if (REPLACING.contains(name) || name.equals("doExitGL") || name.startsWith("nativeSurface")) continue;
                if (name.equals("insertBlankPage") || name.equals("removePage")) continue;
                if (grid) open.album.enterMultiPage();
                for (int number : numbers)
                    for (double fraction : fractions)
                        Calls.call(open.album, method, Calls.arguments(method, number, fraction, null));
                stillWorks(name + " with extreme numbers");
            }
        }
        for (int page : new int[] {0, 1, 22, 23, 24, Integer.MAX_VALUE}) {
            Check.equal(false, open.album.removePage(page), "removing page " + page);
            if (page != 22) Check.equal(false, open.album.insertBlankPage(page), "inserting behind page " + page);
        }
        // A new view has none of the settings.
        open.album.nativeReset();
        show();
        create();
        Book.expect(open, Book.GROUND, book.colorOf(0), "a book after extreme numbers");
    }

    private static void longTexts() {
        Dodiv album = open.album;
        String tooLong = "x".repeat(512);
        for (String bad : new String[] {tooLong, "a\0b"}) {
            album.nativeSetDodivTitle(bad);
            album.nativeSetLogo(bad, bad);
            album.nativeSaveAs(bad);
            album.nativeSaveThumbnail(bad);
            album.onDragDrop(bad, 320, 400);
            Check.equal(0, album.nativeCreateBook(bad, null), "a bad template");
            Check.equal(0, album.nativeReloadBook(book.template, bad, null), "a bad project file");
            stillWorks("a bad text");
        }
        album.nativeSaveThumbnail("");
        // The longest name is taken, and then the old book is gone.
        Check.equal(0, album.nativeCreateBook("x".repeat(511), null), "a template that is not there");
        Check.equal(0, album.nativeGetPageNum(), "pages without a book");
        album.nativeSetFiles(new String[] {null, "x".repeat(260), book.photos[0]});
        Check.that(album.nativeCreateBook(book.template, "x".repeat(5000)) > 0, "a book of one photo");
        Check.equal(1, album.getUserPhotoCount(), "photos that are not there");
        create();
    }

    private static void unequalArrays() throws Exception {
        Path target = Files.copy(Path.of(book.photos[0]), book.folder.resolve("shared.jpg"));
        Path work = Files.createDirectory(book.folder.resolve("work"));
        Path sound = Files.write(book.folder.resolve("one.mp3"), new byte[100]);
        Check.equal(0, open.album.nativeCreateShareFile(target.toString(), work.toString(), 80, 2, null, null, null,
                null, new String[] {null, sound.toString()}, new int[] {2, 3, 4}, new int[] {5}), "unequal arrays");
    }

    private static void foreignTexts() throws Exception {
        Path folder = Files.createDirectory(book.folder.resolve("照片 😀"));
        Path photo = Files.copy(Path.of(book.photos[5]), folder.resolve("夏天 🌊.jpg"));
        Path cover = folder.resolve("封面 😀.jpg");
        Path saved = folder.resolve("书 😀.qrv");
        Set<String> asked = ConcurrentHashMap.newKeySet();
        open.album.setFaceDetector(file -> {
            asked.add(file);
            return null;
        });
        open.album.nativeSetFiles(new String[] {photo.toString()});
        Check.that(open.album.nativeCreateBook(book.template, cover.toString()) > 0, "a book of a foreign photo");
        Book.expect(open, Book.GROUND, book.colorOf(5), "a foreign photo");
        Check.that(asked.contains(photo.toString()), "asked for the faces in " + asked);
        open.album.nativeSetName("夏天 😀");
        Check.equal("夏天 😀", open.album.nativeGetName(), "a foreign name");
        open.album.nativeSaveAs(saved.toString());
        for (Path file : List.of(cover, saved)) Check.that(Files.exists(file), "there is " + file);
    }
}
