package demo;

import com.zelvora.vornaly.localengine.Dodiv;
import host.AlbumScreen;
import java.io.IOException;
import java.net.URISyntaxException;
import java.nio.file.Path;

/**
 * Makes a photo book as an application on a phone does: with the natives, and nothing else. The arguments are PRINTED
 * or FLAT, a title, a folder of photos, and one for the book. No title stands for the folder's name, no folder for
 * samples.
 */
public final class Main {
    private static final int FEWEST_PHOTOS = 3;
    private static final int NO_BOOK = 1;
    private static final int SOME_LEFT_OUT = 3;

    private final Progress progress = new Progress();

    private Main() {}

    public static void main(String[] arguments) throws InterruptedException, URISyntaxException {
        System.loadLibrary("zeldravimgutils");
        Main main = new Main();
        int result = NO_BOOK;
        try {
            result = main.make(arguments[0].equals("FLAT"), arguments[1], arguments[2], Path.of(arguments[3]));
        } catch (Complaint complaint) {
            main.progress.say(complaint.getMessage());
        } catch (IOException failure) {
            main.progress.say("The book cannot be written to " + arguments[3] + " (" + failure.getMessage()
                    + "). Is there room, and may you write there?");
        } catch (AssertionError late) {
            main.progress.say("The engine did not answer in time: " + late.getMessage());
        }
        System.exit(result);
    }

    private int make(boolean layFlat, String wantedTitle, String folder, Path out)
            throws Complaint, IOException, InterruptedException, URISyntaxException {
        Photos photos = folder.isEmpty() ? Photos.samples(layFlat) : Photos.in(Path.of(folder).toAbsolutePath());
        int count = photos.usable.size();
        if (count < FEWEST_PHOTOS)
            throw new Complaint(photos.report() + "A book needs at least " + FEWEST_PHOTOS + " photos.");
        progress.done("looked at " + Photos.count(count, "photo"));

        Output output = new Output(out.toAbsolutePath().normalize(), theme());
        String template = output.at(layFlat ? "content/layflat/layflat.prj" : "content/printed/printed.prj").toString();
        String title = !wantedTitle.isEmpty() ? wantedTitle : folder.isEmpty() ? "A Year Outdoors"
                : Path.of(folder).toAbsolutePath().normalize().getFileName().toString();
        int pages;
        int placed;
        try (AlbumScreen open = new AlbumScreen(Screenshots.WIDTH, Screenshots.HEIGHT)) {
            Screenshots screen = new Screenshots(open, output.at("screens"));
            open.setUp(output.at("content"), true);
            screen.show();
            open.album.nativeSetFiles(photos.usable.stream().map(Path::toString).toArray(String[]::new));
            pages = open.album.nativeCreateBook(template, null);
            if (pages == 0) throw new Complaint("The engine made no book. The last lines of " + output.at("log.txt")
                    + " tell why.");
            open.events.await(Dodiv.EVENT_FIRST_PAGES_READY);
            placed = open.album.getUserPhotoCount();
            photos.leaveOutBehind(placed);
            if (!new Title(open, screen).write(title, Photos.count(placed, "photograph")))
                photos.leftOut.add("the title, since the theme has no text in its place. If a file is missing there, "
                        + output.at("log.txt") + " names it");
            progress.say(photos.report());
            progress.done("made a book of " + Photos.count(pages, "page"));

            screen.leafThrough();
            progress.done("leafed through it");
            output.save(open.album);
        }
        try (AlbumScreen open = new AlbumScreen(Screenshots.WIDTH, Screenshots.HEIGHT)) {
            Screenshots screen = new Screenshots(open, output.at("screens"));
            open.setUp(output.at("content"), true);
            screen.show();
            // Saving answers nothing, so this is the proof.
            int reloaded = open.album.nativeReloadBook(template, output.at("book.prj").toString(), null);
            if (reloaded != pages || open.album.getUserPhotoCount() != placed)
                throw new Complaint("The book cannot be saved in " + output.folder + ". Is the disk full?");
            open.events.await(Dodiv.EVENT_FIRST_PAGES_READY);
            progress.done("saved it, and opened it again");

            output.share(open, progress);
            progress.done("wrote its pages");
            screen.enlargePhoto();
        }
        Overview.write(output.at("screens/cover.png"), !layFlat, output.at("screens/turn.png"), output.pages(),
                output.at("overview.jpg"));
        progress.done("drew " + output.at("overview.jpg"));
        return photos.leftOut.isEmpty() ? 0 : SOME_LEFT_OUT;
    }

    /** It lies beside these classes, unless somebody names another one. */
    private static Path theme() throws URISyntaxException {
        String other = System.getProperty("demo.theme");
        if (other != null) return Path.of(other);
        return Path.of(Main.class.getProtectionDomain().getCodeSource().getLocation().toURI()).resolveSibling("theme");
    }
}
