package imagebridge;

import corvanti.utils.MExif;
import java.nio.charset.StandardCharsets;
import java.nio.file.Files;
import java.nio.file.Path;
import java.nio.file.StandardCopyOption;
import java.util.Arrays;
import java.util.List;
import testing.Check;

/** Changes what a photo tells about itself. Public programs see the changes, and nothing else changed. */
public final class ExifEdits {
    private static final int LATITUDE = 2;
    private static final int ORIENTATION = 274;
    private static final int SOFTWARE = 305;
    private static final int[] CHANGED_PLACE = {48, 1, 51, 1, 3012, 100};

    private ExifEdits() {}

    public static void main(String[] arguments) throws Exception {
        System.loadLibrary("zeldravimgutils");
        Path folder = Path.of(arguments[0]);
        Path photo = Photo.withDetails(folder, 1600, 1200);
        Path edited = folder.resolve("edited.jpg");
        for (String software : new String[] {"A much longer name of some software, 2024 edition", "Mini"}) {
            Files.copy(photo, edited, StandardCopyOption.REPLACE_EXISTING);
            edit(edited, software);
            compare(photo, edited, software);
        }
        failFirst(photo, edited);
    }

    private static int changes(int stream, String software) {
        int exif = MExif.native_ExifCreate(stream);
        Check.that(exif != 0, "EXIF handle");
        Check.equal(new byte[] {1, 0}, MExif.native_ExifGetFieldData(exif, ORIENTATION), "orientation");
        Check.equal(new int[] {47, 1, 30, 1, 0, 1}, MExif.native_ExifGetFieldData(exif, LATITUDE), "latitude");
        Check.equal(0, MExif.native_ExifSetFieldData(exif, ORIENTATION, 6), "set the orientation");
        Check.equal(0, MExif.native_ExifSetFieldData(exif, LATITUDE, CHANGED_PLACE), "set the latitude");
        // Java's bytes end without a zero.
        byte[] text = software.getBytes(StandardCharsets.UTF_8);
        Check.equal(0, MExif.native_ExifSetFieldData(exif, SOFTWARE, text), "set the software");
        return exif;
    }

    private static void edit(Path photo, String software) {
        int stream = Bitmaps.open(photo.toString(), 3);
        int exif = changes(stream, software);
        Check.equal(0, new MExif(stream).native_ExifApply(exif), "apply");
        Check.equal(2, new MExif(stream).native_ExifApply(exif), "the handle has ended");
        Bitmaps.close(stream);
    }

    private static void compare(Path photo, Path edited, String software) throws Exception {
        byte[] output = Photo.run("exiftool", "-n", "-s3", "-Orientation", "-Software", "-GPSLatitude",
                edited.toString());
        String[] values = new String(output, StandardCharsets.UTF_8).split("\n");
        Check.equal("6", values[0], "orientation");
        Check.equal(software, values[1], "software");
        Check.that(Math.abs(Double.parseDouble(values[2]) - (48 + 51 / 60.0 + 30.12 / 3600)) < 1e-6, "latitude");

        String[] changed = {"Orientation", "Software", "GPSLatitude"};
        List<String> before = Photo.tags(photo, changed);
        for (String name : new String[] {"LensModel", "SubSecTime", "GPSDateStamp", "ThumbnailImage", "RedTRC",
                "Title"})
            Check.that(before.stream().anyMatch(line -> line.matches(" <[\\w-]+:" + name + "\\b.*")),
                    name + " is there");
        Check.equal(before, Photo.tags(edited, changed), "all other tags");
        Check.that(Arrays.equals(Photo.run("djpeg", photo.toString()), Photo.run("djpeg", edited.toString())),
                "the picture stays");
    }

    /** The edits survive a stream that cannot be written, and the photo behind it too. */
    private static void failFirst(Path photo, Path edited) throws Exception {
        byte[] before = Files.readAllBytes(photo);
        int readOnly = Bitmaps.open(photo.toString(), 1);
        int exif = changes(readOnly, "Second try");
        Check.that(new MExif(readOnly).native_ExifApply(exif) != 0, "a stream that only reads");
        Check.that(new MExif(0).native_ExifApply(exif) != 0, "no stream");
        Bitmaps.close(readOnly);
        Check.that(Arrays.equals(before, Files.readAllBytes(photo)), "the photo is unchanged");

        Files.copy(photo, edited, StandardCopyOption.REPLACE_EXISTING);
        int stream = Bitmaps.open(edited.toString(), 3);
        Check.equal(0, new MExif(stream).native_ExifApply(exif), "apply to a good stream");
        Bitmaps.close(stream);
        compare(photo, edited, "Second try");
    }
}
