package host;

import com.zelvora.vornaly.localengine.Dodiv;
import java.util.ArrayList;
import java.util.List;
import java.util.concurrent.LinkedBlockingQueue;
import java.util.concurrent.TimeUnit;

/** Keeps an album's events in their order, for a thread that waits for them. */
public final class Events implements Dodiv.Listener {
    /** One event. */
    public record Event(int what, int first, int second, String text) {
        @Override
        public String toString() {
            return "0x" + Integer.toHexString(what) + " (" + first + ", " + second + (text == null ? "" : ", " + text)
                    + ")";
        }
    }

    private final LinkedBlockingQueue<Event> queue = new LinkedBlockingQueue<>();
    private final Runnable redraw;

    /** Asks for a frame whenever the picture changed. Redraws are not kept. */
    public Events(Runnable redraw) {
        this.redraw = redraw;
    }

    @Override
    public void onEvent(int what, int first, int second, String text) {
        if (what != Dodiv.EVENT_REDRAW) queue.add(new Event(what, first, second, text));
        redraw.run();
    }

    /** The next event of a kind. Those before it are forgotten. */
    public Event await(int what) {
        List<Event> passed = new ArrayList<>();
        try {
            for (Event event; (event = queue.poll(2, TimeUnit.MINUTES)) != null; passed.add(event))
                if (event.what() == what) return event;
        } catch (InterruptedException error) {
            Thread.currentThread().interrupt();
        }
        throw new AssertionError("no event 0x" + Integer.toHexString(what) + ", but " + passed);
    }

    /** All that came since the last question. */
    public List<Event> take() {
        List<Event> events = new ArrayList<>();
        queue.drainTo(events);
        return events;
    }
}
