package demo;

import corvanti.utils.MBitmap;
import corvanti.utils.MBitmapFactory;
import corvanti.utils.MExif;
import corvanti.utils.MImgFileInfo;
import corvanti.utils.MStream;
import java.io.BufferedInputStream;
import java.io.DataInputStream;
import java.io.EOFException;
import java.io.IOException;
import java.nio.charset.StandardCharsets;
import java.nio.file.DirectoryStream;
import java.nio.file.Files;
import java.nio.file.Path;
import java.util.ArrayList;
import java.util.Collections;
import java.util.Comparator;
import java.util.List;
import java.util.Locale;
import java.util.Set;

/**
 * The photos for a book, in the order in which they were taken. The engine leaves the place of a photo that it cannot
 * show blank, and tells nobody. So whoever gives it photos tries them first.
 */
final class Photos {
    /** The engine passes over longer paths. */
    static final int LONGEST_PATH = 259;

    private static final Set<String> READ = Set.of("jpg", "jpeg", "png");
    private static final Set<String> NOT_READ = Set.of("heic", "heif", "webp", "avif", "gif", "bmp", "tif", "tiff",
            "dng", "raw", "cr2", "cr3", "crw", "nef", "nrw", "arw", "srf", "sr2", "orf", "rw2", "raf", "pef", "srw");
    private static final Set<String> VIDEOS = Set.of("mp4", "mov", "avi", "mkv", "3gp", "m4v", "mpg", "mpeg", "mts",
            "webm", "wmv");

    private static final String WALLPAPERS = "/usr/share/backgrounds/";
    private static final String PUZZLES = "/usr/share/palapeli/collection/";
    /** Upright ones stand where the printed book has upright cells. */
    private static final List<String> SAMPLES = List.of(WALLPAPERS + "picosdeeuropa_by_Aitzol_Berasategi.jpg",
            WALLPAPERS + "sunset_by_Aitzol_Berasategi.jpg", WALLPAPERS + "life_by_Aitzol_Berasategi.jpg",
            WALLPAPERS + "aitzgorri_by_Aitzol_Berasategi.jpg", WALLPAPERS + "Bridge_by_Sander_Klootwijk.jpg",
            WALLPAPERS + "friends_by_Aitzol_Berasategi.jpg", WALLPAPERS + "Picture_0B_by_freespace.jpg",
            PUZZLES + "european-honey-bee.jpg", PUZZLES + "castle-maintenon.jpg",
            WALLPAPERS + "Picture_1A_by_freespace.jpg", PUZZLES + "cincinnati-bridge.jpg",
            WALLPAPERS + "Wine_by_Jakkub_Mede.jpg", PUZZLES + "citrus-fruits.jpg",
            PUZZLES + "panther-chameleon-female.jpg", WALLPAPERS + "greentock_by_Peter_Nerlich.jpg",
            WALLPAPERS + "free_by_Peter_Nerlich.jpg", WALLPAPERS + "seeding_by_Clements_Engelhardt.jpg",
            WALLPAPERS + "Dragonfly_by_Bolly.jpg");

    final List<Path> usable = new ArrayList<>();
    /** What the book lacks, and why. */
    final List<String> leftOut = new ArrayList<>();
    private int videos;
    private int folders;

    private Photos() {}

    static Photos samples(boolean layFlat) throws IOException {
        List<String> samples = new ArrayList<>(SAMPLES);
        if (layFlat) {
            // The same for its cells.
            Collections.swap(samples, 3, 5);
            Collections.swap(samples, 11, 16);
            Collections.swap(samples, 14, 16);
        }
        Photos photos = new Photos();
        for (String sample : samples) photos.take(Path.of(sample));
        return photos;
    }

    static Photos in(Path folder) throws IOException, Complaint {
        if (!Files.isDirectory(folder)) throw new Complaint("There is no folder " + folder + ".");
        if (!Files.isReadable(folder) || !Files.isExecutable(folder))
            throw new Complaint("You may not read the folder " + folder + ".");
        List<Path> files = new ArrayList<>();
        Photos photos = new Photos();
        int notRead = 0;
        try (DirectoryStream<Path> entries = Files.newDirectoryStream(folder)) {
            for (Path entry : entries) {
                String ending = ending(entry);
                if (Files.isHidden(entry)) continue;
                if (Files.isDirectory(entry)) ++photos.folders;
                // A link may lead to a disk that is not there.
                if (!Files.isRegularFile(entry) && Files.exists(entry)) continue;
                if (READ.contains(ending)) files.add(entry);
                if (NOT_READ.contains(ending)) ++notRead;
                if (VIDEOS.contains(ending)) ++photos.videos;
            }
        }
        files.sort(Comparator.comparing(file -> file.getFileName().toString()));
        for (Path file : files) photos.take(file);
        photos.sortByTime();
        if (notRead > 0)
            photos.leftOut.add(count(notRead, "photo") + " of a kind that the engine does not read (HEIC, WebP, raw "
                    + "and the like): save them as JPEG");
        return photos;
    }

    /** A line for everything that will not be in the book. */
    String report() {
        StringBuilder lines = new StringBuilder();
        for (String reason : leftOut) lines.append("Left out: ").append(reason).append(".\n");
        if (videos > 0) lines.append("Passed over: ").append(count(videos, "video")).append(".\n");
        if (folders > 0)
            lines.append("Passed over: ").append(count(folders, "folder")).append(", and what is inside.\n");
        return lines.toString();
    }

    /** What a full book has no room for. */
    void leaveOutBehind(int placed) {
        if (placed >= usable.size()) return;
        leftOut.add(count(usable.size() - placed, "photo") + " for which the book has no room, from "
                + usable.get(placed).getFileName() + " on");
    }

    static String count(int number, String thing) {
        return number + " " + thing + (number == 1 ? "" : "s");
    }

    private static String ending(Path file) {
        String name = file.getFileName().toString();
        return name.substring(name.lastIndexOf('.') + 1).toLowerCase(Locale.ROOT);
    }

    private void take(Path file) throws IOException {
        String fault = fault(file);
        if (fault == null)
            usable.add(file);
        else
            leftOut.add(file.getFileName() + " " + fault);
    }

    /** Null for a photo that pages can show. */
    private static String fault(Path file) throws IOException {
        if (file.toString().length() > LONGEST_PATH) return "has too long a path: move it to a shorter one";
        if (!Files.exists(file)) return "is missing";
        // The engine gets names as text, and not every name is one.
        if (!Files.exists(Path.of(file.toString()))) return "has a name that is not in UTF-8: rename it";
        if (!Files.isReadable(file)) return "may not be read: look at its permissions";
        if (!isPicture(file)) return "is no picture: look whether it opens elsewhere";
        if (inksOf(file) == 4) return "is a CMYK photo: save it as RGB";
        return loads(file) ? null : "cannot be read: save it anew as JPEG";
    }

    private static boolean isPicture(Path file) {
        int stream = MStream.native_StreamOpen(file.toString(), 1);
        if (stream == 0) return false;
        boolean known = new MImgFileInfo().native_GetImgFileInfo(stream) == 0;
        MStream.native_StreamClose(stream);
        return known;
    }

    private static boolean loads(Path file) {
        final int path = 1;
        final int rgb = 0x16001777;
        MBitmap bitmap = new MBitmap(0, true, false);
        boolean loaded = MBitmapFactory.native_BitmapLoad(bitmap, path, 64, 64, rgb, file.toString()) == 0;
        if (bitmap.mNativeBitmap != 0) MBitmap.native_BitmapFree(bitmap);
        return loaded;
    }

    /** How many colours a JPEG file stores for each pixel, as the frame header has it. 0 for other files. */
    private static int inksOf(Path file) throws IOException {
        try (DataInputStream input = new DataInputStream(new BufferedInputStream(Files.newInputStream(file)))) {
            if (input.readUnsignedShort() != 0xFFD8) return 0;
            while (true) {
                int marker = input.readUnsignedByte();
                while (marker == 0xFF) marker = input.readUnsignedByte();
                if (marker == 0) continue;
                int length = input.readUnsignedShort() - 2;
                boolean frame = marker >= 0xC0 && marker <= 0xCF && marker != 0xC4 && marker != 0xC8 && marker != 0xCC;
                input.skipNBytes(frame ? 5 : length);
                if (frame) return input.readUnsignedByte();
            }
        } catch (EOFException cut) {
            return 0;
        }
    }

    /** Those without a time stay behind, by name. */
    private void sortByTime() {
        record Taken(Path photo, String time) {}
        List<Taken> photos = new ArrayList<>();
        for (Path photo : usable) photos.add(new Taken(photo, timeOf(photo)));
        photos.sort(Comparator.comparing(Taken::time));
        usable.clear();
        for (Taken each : photos) usable.add(each.photo());
    }

    /** "2024:05:01 12:30:00", or something behind all times. */
    private static String timeOf(Path photo) {
        final int timeTaken = 0x9003;
        int stream = MStream.native_StreamOpen(photo.toString(), 1);
        int exif = MExif.native_ExifCreate(stream);
        Object time = exif == 0 ? null : MExif.native_ExifGetFieldData(exif, timeTaken);
        MStream.native_StreamClose(stream);
        return time instanceof byte[] text && text.length > 4 && text[0] > '0'
                ? new String(text, StandardCharsets.US_ASCII) : "none";
    }
}
