package album;

import com.zelvora.vornaly.localengine.Dodiv;
import host.AlbumScreen;
import java.nio.file.Path;
import testing.ChangedClasses;

/** An application that listens to nothing still sees its book. */
public final class WithoutCallbacks {
    private WithoutCallbacks() {}

    public static void main(String[] arguments) throws Exception {
        new ChangedClasses(null, "postEventFromNative", "DetectFaces").loadClass("album.WithoutCallbacks")
                .getMethod("show", String.class).invoke(null, arguments[0]);
    }

    /** Runs with the changed classes. */
    public static void show(String folder) throws Exception {
        Book book = new Book(folder);
        AlbumScreen open = new AlbumScreen(1280, 800);
        open.setUp(Path.of(folder), true);
        open.screen.show();
        Dodiv album = open.album;
        album.nativeSetDisplayArea(0, 0, 1280, 800);
        album.nativeSetFiles(book.photos);
        album.nativeCreateBook(book.template, null);
        Book.expect(open, Book.GROUND, book.colorOf(0), "a book that tells nothing");
        album.nativeRelease();
    }
}
