package album;

import com.zelvora.vornaly.PreviewActivity;
import com.zelvora.vornaly.localengine.Dodiv;
import host.AlbumScreen;
import host.Events.Event;
import java.awt.image.BufferedImage;
import java.lang.ref.WeakReference;
import java.lang.reflect.Method;
import java.nio.file.Files;
import java.nio.file.Path;
import java.util.ArrayList;
import java.util.Arrays;
import java.util.List;
import java.util.Set;
import testing.Check;

/** A book from its creation to the end of its album, through every native. */
public final class Tour {
    private Tour() {}

    private static Book book;
    private static AlbumScreen open;
    private static Calls album;

    public static void main(String[] arguments) throws Exception {
        book = new Book(arguments[0]);
        open = new AlbumScreen(1280, 800);
        album = new Calls(open.album);

        answersNeutrally("before the set-up");
        setUp();
        create();
        leaf();
        changeContext();
        keepDetails();
        saveAndReload();
        export();
        edit();
        arrange();
        replaceBook();
        Book.withoutError(open);
        end();
        answersNeutrally("after the end");

        Calls preview = new Calls(new PreviewActivity());
        preview.call("nativeSetup", new WeakReference<>(open));
        preview.call("nativeDestroy");
        Check.equal(Set.of(), preview.left(), "natives of the preview that were not called");
        Check.equal(Set.of(), album.left(), "natives of the album that were not called");
    }

    private static void answersNeutrally(String when) {
        for (Method method : Calls.natives(Dodiv.class)) {
            if (method.getName().equals("nativeSetup")) continue;
            for (String text : new String[] {null, "text"}) {
                Object answer = Calls.call(open.album, method, Calls.arguments(method, 1, 1, text));
                Object neutral = null;
                if (method.getReturnType() == boolean.class) neutral = false;
                if (method.getReturnType() == int.class) neutral = 0;
                if (method.getName().equals("nativeCreateShareFile")) neutral = text == null ? 2 : 5;
                Check.equal(neutral, answer, method.getName() + " " + when);
            }
        }
    }

    private static void setUp() {
        album.call("nativeInit");
        album.call("nativeSetup", new WeakReference<>(open.album), book.folder.resolve("catalog.xml").toString(),
                book.folder.resolve("module.xml").toString(), book.folder.resolve("material.prj").toString(), "", true);
        album.call("nativeSetContentPath", book.folder.toString());
        album.call("nativeLoadTemplate", book.folder.resolve("products.xml").toString());
        album.call("nativeSetChineseVersion", false);
        album.call("nativeSetDodivTitle", "Our summer");
        album.call("nativeSetDodivText", "By the sea");
        album.call("nativeSetLogo", "", "");
        album.call("setPreserveEGLContextOnPause", false);
        album.call("nativeSetTurnPageTime", 1500);
        surface();
    }

    private static void surface() {
        open.screen.run(() -> {
            album.call("nativeSurfaceCreated");
            album.call("nativeSurfaceChanged", 1280, 800);
        });
        album.call("nativeSetDisplayArea", 0, 0, 1280, 800);
    }

    private static void create() throws Exception {
        Path cover = book.folder.resolve("cover.jpg");
        album.call("nativeSetFiles", (Object) book.photos);
        Check.equal(Book.PAGES, album.call("nativeCreateBook", book.template, cover.toString()), "pages");
        open.events.await(Dodiv.EVENT_FIRST_PAGES_READY);
        Book.expect(open, Book.GROUND, book.colorOf(0), "the front cover");
        Check.that(Files.size(cover) > 0, "the cover's file");
        Check.equal(Book.PAGES, album.call("nativeGetPageNum"), "pages");
        Check.equal(21, album.call("getUserPhotoCount"), "photos");
        Check.equal(false, album.call("nativeGetButterflyFlag"), "lay-flat");
        Check.equal(1, album.call("nativeGetProductId"), "product");
    }

    private static void leaf() throws Exception {
        open.events.take();
        Check.equal(0, album.call("nativeSeekTo", 3), "seek");
        Check.equal("0x2002 (4, 0)", open.events.await(Dodiv.EVENT_PAGE_SHOWN).toString(), "seek");
        Book.expect(open, book.colorOf(2), book.colorOf(3), "pages 3 and 4");
        album.call("nativeSeekTo", -1);
        Check.equal("0x2002 (24, 1)", open.events.await(Dodiv.EVENT_PAGE_SHOWN).toString(), "seek to the end");
        Book.expect(open, book.colorOfBackCover(), Book.GROUND, "the back cover");

        album.call("nativeSeekTo", 4);
        open.events.take();
        long start = System.nanoTime();
        Check.equal(0, album.call("nativeSeekToNext"), "turn");
        Check.equal(5, album.call("nativeSeekToNext"), "turn while turning");
        Check.equal(true, album.call("isAnimation"), "turning");
        Check.equal("0x2002 (6, 0)", open.events.await(Dodiv.EVENT_PAGE_SHOWN).toString(), "turn");
        Check.that(System.nanoTime() - start >= 700_000_000L, "a turn takes its time");
        Book.expect(open, book.colorOf(4), book.colorOf(5), "pages 5 and 6");
        Check.equal(0, album.call("nativeSeekToPrevious"), "turn back");
        Check.equal("0x2002 (4, 0)", open.events.await(Dodiv.EVENT_PAGE_SHOWN).toString(), "turn back");
        Check.equal(List.of(), open.events.take(), "further events");
        Check.equal(4, album.call("nativeGetPos"), "position");
    }

    /** The pictures are kept, so nobody needs the photos again. */
    private static void changeContext() throws Exception {
        BufferedImage before = Book.expect(open, book.colorOf(2), book.colorOf(3), "pages 3 and 4");
        int left = book.colorOf(2);
        int right = book.colorOf(3);
        Path away = book.folder.resolve("away");
        Files.move(book.photoFolder(), away);
        album.call("nativeSurfaceDestroy");
        open.screen.loseContext();
        BufferedImage after = Book.expect(open, left, right, "a new context");
        for (int y = 0; y < 800; y += 7)
            for (int x = 0; x < 1280; x += 7)
                Check.that(Book.near(after.getRGB(x, y), before.getRGB(x, y)), "the same picture at " + x + ", " + y);
        Files.move(away, book.photoFolder());
    }

    private static void keepDetails() {
        album.call("nativeSetName", "夏天 😀");
        Check.equal("夏天 😀", album.call("nativeGetName"), "name");
        for (String pair : new String[] {"Author", "ContactInfo", "CreateDate"}) {
            album.call("nativeSet" + pair, "text");
            Check.equal(null, album.call("nativeGet" + pair), pair);
        }
        Check.that(album.<Integer>call("getUserTextCount") >= 0, "texts");
    }

    private static void saveAndReload() throws Exception {
        String saved = book.folder.resolve("saved.qrv").toString();
        album.call("nativeSaveAs", saved);
        album.call("nativeReset");
        open.screen.loseContext();
        album.call("nativeSetDisplayArea", 0, 0, 1280, 800);
        Check.equal(Book.PAGES, album.call("nativeReloadBook", book.template, saved, null), "pages, reloaded");
        Book.expect(open, Book.GROUND, book.colorOf(0), "the front cover, reloaded");
        album.call("nativeSeekTo", 20);
        Book.expect(open, book.colorOf(18), book.colorOf(19), "pages 19 and 20, reloaded");
    }

    private static void export() throws Exception {
        Path thumbnail = book.folder.resolve("thumbnail.jpg");
        album.call("nativeSaveThumbnail", thumbnail.toString());
        Check.that(Files.size(thumbnail) > 0, "the thumbnail");

        Path target = Files.copy(thumbnail, book.folder.resolve("share.jpg"));
        Path work = Files.createDirectory(book.folder.resolve("share"));
        Path sound = Files.write(book.folder.resolve("page.mp3"), new byte[1000]);
        long before = Files.size(target);
        open.events.take();
        int result = album.call("nativeCreateShareFile", target.toString(), work.toString(), 80, 2, null, null, null,
                null, new String[] {sound.toString()}, new int[] {2}, new int[] {5});
        Check.equal(0, result, "share");
        List<Event> wanted = new ArrayList<>();
        for (int page = 1; page <= Book.PAGES; ++page)
            wanted.add(new Event(Dodiv.EVENT_SHARE_PROGRESS, page, Book.PAGES, null));
        List<Event> heard = open.events.take();
        heard.removeIf(event -> event.what() == Dodiv.EVENT_FIRST_PAGES_READY); // they are drawn meanwhile
        Check.equal(wanted, heard, "progress");
        Check.that(Files.size(target) > before, "the share file");
    }

    private static void edit() throws Exception {
        album.call("nativeSeekTo", 4);
        album.call("nativeEntryEdit");
        // Half a page to the left: the photo slides in its frame as far as it may.
        album.call("onScroll", Dodiv.SCROLL_OBJECT | Dodiv.GESTURE_START, 960f, 400f, 960f, 400f, 0f, 0f);
        album.call("onScroll", Dodiv.SCROLL_OBJECT | Dodiv.GESTURE_MOVE, 960f, 400f, 940f, 400f, 20f, 0f);
        album.call("onScroll", Dodiv.SCROLL_OBJECT | Dodiv.GESTURE_END, 960f, 400f, 940f, 400f, 0f, 0f);
        album.call("onMultiTouchBegin", 900, 400, 1000, 400);
        album.call("onMultiTouchMove", 890, 400, 1010, 400, 1.2f, 0.0);
        album.call("onMultiTouchEnd", 890, 400, 1010, 400, 1.2f, 0.0);
        Check.equal(0, album.call("onDragOver", 320, 400), "drop");
        album.call("onDragDrop", book.photos[10], 320, 400);
        album.call("onClick", 320f, 400f);
        album.call("setText", (Object) null);
        album.call("onDoubleClick", 320f, 400f);
        album.call("nativeExitEdit");
        open.events.await(Dodiv.EVENT_EDIT_LEFT);
        Book.expect(open, book.colorOf(10), book.colorOf(3), "a dropped photo");
    }

    private static void arrange() {
        album.call("setCellX", 3);
        album.call("setCellY", 3);
        album.call("setPadding", 30, 100, 30, 60);
        album.call("setSpacing", 30, 30);
        Check.equal(true, album.call("enterMultiPage"), "to the grid");
        open.events.await(Dodiv.EVENT_GRID_ENTERED);
        Check.equal(Dodiv.STATE_GRID, album.call("getState"), "state");
        album.call("onShowPress", 543f, 443f);
        album.call("onDrag", Dodiv.GESTURE_START, 543f, 443f);
        album.call("onDrag", Dodiv.GESTURE_END, 543f, 443f);
        open.events.await(Dodiv.EVENT_DRAG_WITHOUT_MOVE);
        album.call("onFling", 0f, 0f);
        Check.equal(true, album.call("insertBlankPage", 4), "insert");
        Check.equal(Book.PAGES + 1, album.call("nativeGetPageNum"), "pages with a blank one");
        Check.equal(true, album.call("removePage", 5), "remove");
        Check.equal(Book.PAGES, album.call("nativeGetPageNum"), "pages without it");
        Check.equal(true, album.call("exitMultiPage"), "from the grid");
        open.events.await(Dodiv.EVENT_GRID_LEFT);
    }

    private static void replaceBook() throws Exception {
        String[] others = Arrays.copyOfRange(book.photos, 10, 21);
        album.call("nativeSetFiles", (Object) others);
        Check.equal(14, album.call("nativeCreateBook", book.template, null), "pages of another book");
        Book.expect(open, Book.GROUND, book.colorOf(10), "another cover");
        album.call("nativeSeekTo", 4);
        Book.expect(open, book.colorOf(12), book.colorOf(13), "another book");
        Check.equal(0, album.call("nativeCreateBook", "/no/such.prj", null), "a book without a template");
        Book.expect(open, Book.GROUND, Book.GROUND, "no book");
    }

    /** From inside the event that says that all textures are gone. */
    private static void end() throws Exception {
        open.album.setListener((what, first, second, text) -> {
            if (what == Dodiv.EVENT_CLOSED) album.call("nativeRelease");
            open.events.onEvent(what, first, second, text);
        });
        album.call("doExitGL");
        open.screen.run(() -> album.call("nativeDrawFrame"));
        open.events.await(Dodiv.EVENT_CLOSED);
        Check.equal(0, open.screen.textures(), "textures that are left");
        album.call("nativeFinalize");
        open.screen.close();
    }
}
