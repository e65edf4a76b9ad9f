package host;

import com.zelvora.vornaly.localengine.Dodiv;
import java.awt.image.BufferedImage;
import java.lang.ref.WeakReference;
import java.nio.file.Path;
import java.util.function.Predicate;

/** An album on a screen, joined as an activity with a GL surface joins them. */
public final class AlbumScreen implements AutoCloseable {
    static {
        System.loadLibrary("vornaly");
        Dodiv.nativeInit();
    }

    public final Dodiv album = new Dodiv();
    public final Screen screen;
    public final Events events;

    public AlbumScreen(int width, int height) {
        screen = new Screen(width, height, new Screen.Renderer() {
            @Override
            public void surfaceCreated() {
                album.nativeSurfaceCreated();
            }

            @Override
            public void surfaceChanged(int newWidth, int newHeight) {
                album.nativeSurfaceChanged(newWidth, newHeight);
            }

            @Override
            public void drawFrame() {
                album.nativeDrawFrame();
            }
        });
        events = new Events(screen::requestFrame);
        album.setListener(events);
    }

    /** An album on the application's files: catalog.xml, module.xml, material.prj and products.xml in one folder. */
    public void setUp(Path folder, boolean detectFaces) {
        album.nativeSetup(new WeakReference<>(album), folder.resolve("catalog.xml").toString(),
                folder.resolve("module.xml").toString(), folder.resolve("material.prj").toString(), "", detectFaces);
        album.nativeSetContentPath(folder.toString());
        album.nativeLoadTemplate(folder.resolve("products.xml").toString());
    }

    /** The first picture that is as wanted; after 30 seconds, the last one that was not. */
    public BufferedImage await(Predicate<BufferedImage> wanted) throws InterruptedException {
        for (long end = System.nanoTime() + 30_000_000_000L;;) {
            BufferedImage picture = screen.screenshot();
            if (wanted.test(picture) || System.nanoTime() > end) return picture;
            Thread.sleep(20);
        }
    }

    /** Ends the album as an activity should: all textures go before it does. */
    @Override
    public void close() {
        album.doExitGL();
        events.await(Dodiv.EVENT_CLOSED);
        album.nativeRelease();
        screen.close();
    }
}
