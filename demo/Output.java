package demo;

import com.zelvora.vornaly.localengine.Dodiv;
import host.AlbumScreen;
import java.io.IOException;
import java.nio.file.DirectoryStream;
import java.nio.file.Files;
import java.nio.file.Path;
import java.nio.file.StandardCopyOption;
import java.nio.file.attribute.BasicFileAttributes;
import java.util.List;
import java.util.stream.Stream;

/** The folder that the book goes to. Nothing in it is touched but what an earlier run has put there. */
final class Output {
    /** Written first, so that a run that was cut short is known as well. */
    private static final String MARK = ".photo-book";
    /** What stands behind the folder's own name in the longest path below it. */
    private static final int DEEPEST = 40;

    final Path folder;

    Output(Path folder, Path theme) throws IOException, Complaint {
        this.folder = folder;
        if (folder.toString().length() + DEEPEST > Photos.LONGEST_PATH)
            throw new Complaint("The path of " + folder + " is too long: choose a shorter one for the book.");
        if (Files.exists(folder) && !Files.isDirectory(folder))
            throw new Complaint(folder + " is a file: choose a folder for the book.");
        Files.createDirectories(folder);
        if (!Files.exists(at(MARK))) {
            if (!isEmpty()) throw new Complaint(folder + " holds other files: choose a new folder for the book.");
            Files.createFile(at(MARK));
        }
        for (String inside : List.of("pages", "screens", "content")) Files.createDirectories(at(inside));
        try (Stream<Path> files = Files.walk(theme)) {
            for (Path file : (Iterable<Path>) files::iterator)
                copy(file, at("content").resolve(theme.relativize(file)));
        }
    }

    Path at(String name) {
        return folder.resolve(name);
    }

    /** The page images, from the front cover to the back. */
    List<Path> pages() throws IOException {
        try (Stream<Path> files = Files.list(at("pages"))) {
            return files.filter(file -> file.getFileName().toString().startsWith("ScrapBook_")).sorted().toList();
        }
    }

    /** An earlier book of the same size must not pass for this one. */
    void save(Dodiv album) throws IOException, Complaint {
        Path project = at("book.prj");
        Object before = Files.exists(project) ? identityOf(project) : null;
        album.nativeSaveAs(project.toString());
        if (!Files.exists(project) || identityOf(project).equals(before))
            throw new Complaint("The book cannot be saved in " + folder + ". Is the disk full?");
    }

    /** Everything for others: a thumbnail, the pages, and a picture that carries them. */
    void share(AlbumScreen open, Progress progress) throws IOException, Complaint {
        Dodiv album = open.album;
        Path share = at("share.jpg");
        album.nativeSaveThumbnail(at("thumbnail.jpg").toString());
        // It must exist, and an older one would keep its older pages.
        Files.copy(at("thumbnail.jpg"), share, StandardCopyOption.REPLACE_EXISTING);
        album.setListener((what, done, total, text) -> {
            if (what == Dodiv.EVENT_SHARE_PROGRESS) progress.count(done, total);
            open.events.onEvent(what, done, total, text);
        });
        int failure = album.nativeCreateShareFile(share.toString(), at("pages").toString(), 90, 0, null, null, null,
                at("content/layflat/back.jpg").toString(), null, null, null);
        if (failure != 0) throw new Complaint("The pages cannot be written to " + folder + ". Is the disk full?");
    }

    private static Object identityOf(Path file) throws IOException {
        return Files.readAttributes(file, BasicFileAttributes.class).fileKey();
    }

    private boolean isEmpty() throws IOException {
        try (DirectoryStream<Path> entries = Files.newDirectoryStream(folder)) {
            return !entries.iterator().hasNext();
        }
    }

    /** A saved book of an earlier run needs these files: as long as they are the same, they stay. */
    private static void copy(Path from, Path to) throws IOException {
        if (Files.isDirectory(from))
            Files.createDirectories(to);
        else if (!Files.exists(to) || Files.mismatch(from, to) >= 0)
            Files.copy(from, to, StandardCopyOption.REPLACE_EXISTING);
    }
}
