package com.zelvora.vornaly.localengine;

import java.lang.ref.WeakReference;

/**
 * A photo book on the screen: made from a template and photos, leafed through, and changed with the fingers.
 *
 * <p>In this order: {@link #nativeInit} once, {@link #nativeSetup}, {@link #nativeSetContentPath},
 * {@link #nativeLoadTemplate}, {@link #nativeSetFiles}, {@link #nativeCreateBook}; and {@link #nativeRelease} at the
 * end. The four surface natives belong on the thread of the GL context, all others on any thread.
 *
 * <p>View pages count from the front cover, 0. Pages 1 and count - 2 are the white insides of the covers. At an even
 * position p, pages p - 1 and p are open; 0 shows the front cover alone, and the count itself the back cover. A lay-flat
 * book has no such covers, and its positions are odd.
 *
 * <p>No native throws. Without an album, or for a null or a text that is too long, they do nothing and answer 0, false
 * or null, unless a line says otherwise.
 */
public class Dodiv {
    // What a Listener hears, with its two numbers. After each of these the screen needs a frame: a turn at the end of the
    // book asks for it with EVENT_TURN_PROGRESS alone, and a new GL context with EVENT_FIRST_PAGES_READY.

    /** The picture changed: draw a frame. During a turn the first number is the position. */
    public static final int EVENT_REDRAW = 0x1000;
    /** The position, and how far the page has turned, in degrees: only where the book ends. */
    public static final int EVENT_TURN_PROGRESS = 0x2001;
    /** Another page is shown: its number, and 1 at the end of the book. */
    public static final int EVENT_PAGE_SHOWN = 0x2002;
    /** The first pages are drawn. Again after the GL context was lost. */
    public static final int EVENT_FIRST_PAGES_READY = 0x3000;
    /** Pages changed their content or their order. */
    public static final int EVENT_PAGES_CHANGED = 0x3001;
    /** Pages written to the share file, and all of them. */
    public static final int EVENT_SHARE_PROGRESS = 0x3002;
    public static final int EVENT_GRID_ENTERED = 0x4000;
    public static final int EVENT_GRID_LEFT = 0x4001;
    public static final int EVENT_GRID_LEAVING = 0x4002;
    /** A page was dragged and fell back into its place. */
    public static final int EVENT_DRAG_WITHOUT_MOVE = 0x4003;
    /** A text was clicked in edit mode: one of the TEXT numbers, and the text. Answer with {@link #setText}. */
    public static final int EVENT_TEXT_CLICKED = 0x5000;
    /** After {@link #doExitGL}: all textures are gone. Now the GL context may go too. */
    public static final int EVENT_CLOSED = 0x6000;
    public static final int EVENT_EDIT_LEFT = 0x6001;

    public static final int TEXT_COVER_TITLE = 1;
    public static final int TEXT_COVER = 2;
    public static final int TEXT_PAGE = 3;

    // Gestures. onDrag takes a phase, onScroll a kind and a phase together.

    public static final int GESTURE_START = 0;
    public static final int GESTURE_MOVE = 1;
    public static final int GESTURE_END = 2;
    /** Scrolls the grid. */
    public static final int SCROLL_GRID = 0x000;
    /** Moves the photo under the finger inside its frame, in edit mode. */
    public static final int SCROLL_OBJECT = 0x100;

    // What getState answers.

    public static final int STATE_PAGES = 1;
    public static final int STATE_GRID = 2;

    /** Hears all events, on whichever thread they happen. It may call every native, also {@link #nativeRelease}. */
    public interface Listener {
        void onEvent(int what, int first, int second, String text);
    }

    /** Finds faces in the application's way. */
    public interface FaceDetector {
        /**
         * Four numbers for each face, in pixels of the stored photo: left, right, top, bottom. With null the engine
         * searches by itself.
         *
         * <p>The book is locked meanwhile: a native that reads or writes it, called on another thread, waits for this
         * answer, so do not wait for such a thread. On this thread, books and pages can't be created, reloaded,
         * inserted, removed or shared.
         */
        int[] detectFaces(String photo);
    }

    private int mNativeContext; // the album; only natives touch it
    private volatile Listener mListener;
    private volatile FaceDetector mFaceDetector;

    public void setListener(Listener listener) {
        mListener = listener;
    }

    public void setFaceDetector(FaceDetector detector) {
        mFaceDetector = detector;
    }

    /** Called by the engine with what {@link #nativeSetup} was given. */
    private static void postEventFromNative(Object reference, int what, int first, int second, Object text) {
        Dodiv album = (Dodiv) ((WeakReference<?>) reference).get();
        Listener listener = album == null ? null : album.mListener;
        if (listener != null) listener.onEvent(what, first, second, (String) text);
    }

    /** Called by the engine. */
    private static Object DetectFaces(Object reference, String photo) {
        Dodiv album = (Dodiv) ((WeakReference<?>) reference).get();
        FaceDetector detector = album == null ? null : album.mFaceDetector;
        return detector == null ? null : detector.detectFaces(photo);
    }

    // The album

    /** Once, before all others. */
    public static native void nativeInit();
    /**
     * Makes the album, and ends an earlier one. The reference is a {@code WeakReference} to this object. The files are
     * the catalogue, the module, the project with the material, and that with the contents.
     */
    public native void nativeSetup(Object reference, String catalog, String module, String material, String contents,
            boolean detectFaces);
    /** Ends the album, also from inside an event. */
    public native void nativeRelease();
    /** The same. */
    public native void nativeFinalize();
    /** Closes the view. The next surface, display area or book opens another, which knows no settings of this one. */
    public native void nativeReset();

    // The surface, on the thread of its GL context

    /** Whenever there is a new GL context. */
    public native void nativeSurfaceCreated();
    public native void nativeSurfaceChanged(int width, int height);
    public native void nativeSurfaceDestroy();
    public native void nativeDrawFrame();
    /**
     * How much room the open book has, and at which height; without this, most of the surface. From left to right the
     * book always lies in the middle of the surface. A hard cover stands out over that room on all sides, as far as the
     * screen goes. A place with a negative edge is not taken.
     */
    public native void nativeSetDisplayArea(int x, int y, int width, int height);
    /** Whether textures survive a pause of the surface. */
    public native void setPreserveEGLContextOnPause(boolean preserve);
    /**
     * Lets the next frames free all textures; then comes {@link #EVENT_CLOSED}. Where the GL context lives on, this
     * comes before {@link #nativeRelease}: afterwards nobody knows them any more.
     */
    public native void doExitGL();

    // Making a book

    /** The folder that templates and materials are found in. */
    public native void nativeSetContentPath(String folder);
    /** The file with the products and their templates. */
    public native void nativeLoadTemplate(String productsFile);
    /** The photos for the next book. Null entries and paths of 260 characters or more are left out. */
    public native void nativeSetFiles(String[] photos);
    /** Answers the number of view pages. The front cover is written to the cover file unless that exists. */
    public native int nativeCreateBook(String template, String coverFile);
    /** The same with a book that {@link #nativeSaveAs} wrote. */
    public native int nativeReloadBook(String template, String projectFile, String coverFile);
    /**
     * Sample texts in place of the template's, for books that are made after {@code nativeSetChineseVersion(true)}.
     * Like those they are only shown on the screen, until somebody writes there.
     */
    public native void nativeSetDodivTitle(String title);
    public native void nativeSetDodivText(String text);
    /** Kept, and never shown. */
    public native void nativeSetLogo(String logo, String secondLogo);
    public native void nativeSetChineseVersion(boolean chinese);

    // The open book

    public native int nativeGetPageNum();
    public native boolean nativeGetButterflyFlag();
    public native int nativeGetProductId();
    public native int getUserPhotoCount();
    public native int getUserTextCount();
    public native String nativeGetName();
    /** Kept while the book is open; it is not saved with it. */
    public native void nativeSetName(String name);
    /** When it fails, an older file of that name is whole. */
    public native void nativeSaveAs(String projectFile);
    /** A JPEG of 320 x 320 pixels. */
    public native void nativeSaveThumbnail(String file);
    /**
     * Packs pictures of all pages into a JPEG, with sounds and a description. The sizes are 0 (1024 pixels), 1 (640)
     * and 2 (320). Sounds, music and the extra file are deleted afterwards.
     *
     * <p>Answers 0 when it is done, 1 when a file is missing or cannot be written, and 2 without a target or folder. 5
     * means that there is no book, that another share runs, that none of the photos can be read, or that a lay-flat
     * book was given no {@code lastCover}, the picture of its back.
     */
    public native int nativeCreateShareFile(String target, String workFolder, int quality, int size, String introSound,
            String music, String extraFile, String lastCover, String[] pageSounds, int[] soundPages,
            int[] soundDurations);
    /** These three pairs are not kept. */
    public native String nativeGetAuthor();
    public native void nativeSetAuthor(String author);
    public native String nativeGetContactInfo();
    public native void nativeSetContactInfo(String contact);
    public native String nativeGetCreateDate();
    public native void nativeSetCreateDate(String date);

    // Turning pages

    /** Kept, but a turn always takes 700 ms. */
    public native void nativeSetTurnPageTime(int milliseconds);
    /** -1 is the back cover. Answers 0, and 1 without a view. */
    public native int nativeSeekTo(int page);
    /** Starts a turn. Answers 0, 5 while another one runs or the grid is open, and 1 without a view. */
    public native int nativeSeekToNext();
    /** Also answers 5 at the front cover. */
    public native int nativeSeekToPrevious();
    public native int nativeGetPos();
    public native int getState();
    public native boolean isAnimation();

    // The grid of all pages

    public native boolean enterMultiPage();
    /** Leaves it at the pressed page. */
    public native boolean exitMultiPage();
    /** A blank page behind this one; a negative number means the pressed page. */
    public native boolean insertBlankPage(int page);
    public native boolean removePage(int page);
    /** Spreads in a row, and rows on the screen. */
    public native void setCellX(int spreads);
    public native void setCellY(int rows);
    public native void setPadding(int left, int top, int right, int bottom);
    public native void setSpacing(int x, int y);

    // Changing pages

    public native void nativeEntryEdit();
    /** Ends with {@link #EVENT_EDIT_LEFT}, when the changed pages are drawn. */
    public native void nativeExitEdit();
    /** The new text for the one that was clicked. */
    public native void setText(String text);
    /** A photo dropped on a frame takes its place, unless it cannot be shown. */
    public native void onDragDrop(String photo, int x, int y);
    /** 0 where it may be dropped, 5 while something moves. */
    public native int onDragOver(int x, int y);

    // Gestures, in pixels of the surface

    public native boolean onShowPress(float x, float y);
    public native boolean onClick(float x, float y);
    public native boolean onDoubleClick(float x, float y);
    /** The distance is the last place less this one, as Android's gesture detector gives it. */
    public native boolean onScroll(int action, float x1, float y1, float x2, float y2, float distanceX,
            float distanceY);
    public native boolean onFling(float velocityX, float velocityY);
    /** Takes a page of the grid to another place. */
    public native boolean onDrag(int phase, float x, float y);
    /** Two fingers zoom and turn the photo between them: by a factor, and in degrees, since the last call. */
    public native boolean onMultiTouchBegin(int x1, int y1, int x2, int y2);
    public native boolean onMultiTouchMove(int x1, int y1, int x2, int y2, float scale, double angle);
    public native void onMultiTouchEnd(int x1, int y1, int x2, int y2, float scale, double angle);
}
