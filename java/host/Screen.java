package host;

import java.awt.image.BufferedImage;
import java.util.concurrent.Callable;
import java.util.concurrent.ExecutionException;
import java.util.concurrent.ExecutorService;
import java.util.concurrent.Executors;
import java.util.concurrent.RejectedExecutionException;
import java.util.concurrent.atomic.AtomicBoolean;

/** Stands in for the phone's screen: a surface without a window, and the thread that draws on it. */
public final class Screen implements AutoCloseable {
    /** Called on the screen's thread, with its GL context. */
    public interface Renderer {
        void surfaceCreated();

        void surfaceChanged(int width, int height);

        void drawFrame();
    }

    static {
        System.loadLibrary("zelscreen");
    }

    private final int width;
    private final int height;
    private final Renderer renderer;
    private final ExecutorService thread = Executors.newSingleThreadExecutor(work -> {
        Thread made = new Thread(work, "GL");
        made.setDaemon(true); // a program that fails should end
        return made;
    });
    private final AtomicBoolean frameAsked = new AtomicBoolean();
    private long surface;

    public Screen(int width, int height, Renderer renderer) {
        this.width = width;
        this.height = height;
        this.renderer = renderer;
        run(() -> surface = open(width, height));
        if (surface != 0) return;
        thread.shutdown();
        throw new IllegalStateException("no OpenGL ES 2");
    }

    /** Gives the renderer its surface. */
    public void show() {
        run(() -> {
            renderer.surfaceCreated();
            renderer.surfaceChanged(width, height);
        });
        requestFrame();
    }

    /** As after a long pause: the GL context is lost with all that was in it. */
    public void loseContext() {
        run(() -> renewContext(surface));
        show();
    }

    /** Draws soon. Several requests before that give one frame. Any thread may ask, and a closed screen ignores it. */
    public void requestFrame() {
        if (frameAsked.getAndSet(true)) return;
        try {
            thread.execute(() -> {
                frameAsked.set(false);
                renderer.drawFrame();
            });
        } catch (RejectedExecutionException closed) {
            frameAsked.set(false);
        }
    }

    /** Draws a frame now, and answers what it shows. */
    public BufferedImage screenshot() {
        int[] pixels = call(() -> {
            renderer.drawFrame();
            return pixels(surface);
        });
        BufferedImage image = new BufferedImage(width, height, BufferedImage.TYPE_INT_RGB);
        image.setRGB(0, 0, width, height, pixels, 0, width);
        return image;
    }

    /** The first GL error since the last question, 0 for none. */
    public int glError() {
        return call(Screen::error);
    }

    /** How many textures there are. */
    public int textures() {
        return call(() -> textures(10_000));
    }

    /** Runs something on the screen's thread, and waits for it. */
    public void run(Runnable work) {
        call(Executors.callable(work));
    }

    private <T> T call(Callable<T> work) {
        try {
            return thread.submit(work).get();
        } catch (ExecutionException error) {
            throw new IllegalStateException(error.getCause());
        } catch (InterruptedException error) {
            throw new IllegalStateException(error);
        }
    }

    @Override
    public void close() {
        run(() -> close(surface));
        thread.shutdown();
    }

    private static native long open(int width, int height);

    private static native void close(long surface);

    private static native void renewContext(long surface);

    private static native int[] pixels(long surface);

    private static native int error();

    private static native int textures(int names);
}
