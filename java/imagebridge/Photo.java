package imagebridge;

import java.awt.color.ColorSpace;
import java.awt.color.ICC_Profile;
import java.awt.image.BufferedImage;
import java.io.IOException;
import java.nio.charset.StandardCharsets;
import java.nio.file.Files;
import java.nio.file.Path;
import java.util.ArrayList;
import java.util.Arrays;
import java.util.List;
import java.util.Random;
import javax.imageio.IIOImage;
import javax.imageio.ImageIO;
import javax.imageio.ImageWriteParam;
import javax.imageio.ImageWriter;
import javax.imageio.stream.ImageOutputStream;
import testing.Check;

/** Photos made on the spot, and what public programs say about them. */
final class Photo {
    private Photo() {}

    /** Circles on a sky. Drawn by hand, since a virtual machine that watches native calls takes minutes for it. */
    static BufferedImage draw(int width, int height, long seed) {
        int[] pixels = new int[width * height];
        for (int y = 0; y < height; ++y)
            Arrays.fill(pixels, y * width, (y + 1) * width, mixed(0x4682C8, 0xE6BE8C, y / (double) height));
        Random random = new Random(seed);
        for (int i = 0; i < 40; ++i) {
            double radius = width * (0.015 + 0.06 * random.nextDouble());
            double centreX = width * random.nextDouble();
            double centreY = height * random.nextDouble();
            int color = random.nextInt(0x1000000);
            for (int y = (int) Math.max(centreY - radius, 0); y < Math.min(centreY + radius, height); ++y)
                for (int x = (int) Math.max(centreX - radius, 0); x < Math.min(centreX + radius, width); ++x) {
                    double inside = radius - Math.hypot(x - centreX, y - centreY);
                    int at = y * width + x;
                    pixels[at] = mixed(pixels[at], color, 0.6 * Math.max(0, Math.min(inside, 1)));
                }
        }
        // An upper left corner that no turn can hide.
        for (int y = 0; y < height / 10; ++y) Arrays.fill(pixels, y * width, y * width + width / 5, 0xFF0000);
        BufferedImage image = new BufferedImage(width, height, BufferedImage.TYPE_INT_RGB);
        image.setRGB(0, 0, width, height, pixels, 0, width);
        return image;
    }

    private static int mixed(int from, int to, double part) {
        int color = 0;
        for (int shift = 0; shift < 24; shift += 8)
            color |= (int) ((from >> shift & 255) * (1 - part) + (to >> shift & 255) * part) << shift;
        return color;
    }

    static void write(BufferedImage image, Path path) throws IOException {
        ImageWriter writer = ImageIO.getImageWritersByFormatName("jpeg").next();
        ImageWriteParam param = writer.getDefaultWriteParam();
        param.setCompressionMode(ImageWriteParam.MODE_EXPLICIT);
        param.setCompressionQuality(0.92f);
        try (ImageOutputStream output = ImageIO.createImageOutputStream(Files.newOutputStream(path))) {
            writer.setOutput(output);
            writer.write(null, new IIOImage(image, null, null), param);
        }
        writer.dispose();
    }

    /** As a camera and an editor leave it. */
    static Path withDetails(Path folder, int width, int height) throws IOException, InterruptedException {
        Path photo = folder.resolve("photo.jpg");
        Path thumbnail = folder.resolve("thumbnail.jpg");
        Path profile = folder.resolve("srgb.icc");
        write(draw(width, height, 1), photo);
        write(draw(160, 120, 1), thumbnail);
        Files.write(profile, ICC_Profile.getInstance(ColorSpace.CS_sRGB).getData());
        run("exiftool", "-q", "-overwrite_original", "-Orientation#=1", "-Make=Camera & Sons", "-Software=Darkroom 3",
                "-LensModel=Fifty 1.4", "-SubSecTime=123", "-GPSLatitude=47.5", "-GPSLatitudeRef=N",
                "-GPSDateStamp=2024:05:01", "-ThumbnailImage<=" + thumbnail, "-icc_profile<=" + profile,
                "-XMP:Title=The lake", photo.toString());
        return photo;
    }

    /** What a program writes. */
    static byte[] run(String... command) throws IOException, InterruptedException {
        ProcessBuilder builder = new ProcessBuilder(command).redirectError(ProcessBuilder.Redirect.INHERIT);
        builder.environment().remove("LD_PRELOAD");
        Process process = builder.start();
        byte[] output = process.getInputStream().readAllBytes();
        Check.equal(0, process.waitFor(), Arrays.toString(command));
        return output;
    }

    /** Every tag with its whole value, thumbnail and colour profile too, except some names. */
    static List<String> tags(Path photo, String... except) throws IOException, InterruptedException {
        List<String> command = new ArrayList<>(List.of("exiftool", "-X", "-b", "-a", "-n", "-u", "--System:all",
                "--ExifTool:all", "--Composite:all", "--ThumbnailOffset"));
        for (String name : except) command.add("--" + name);
        command.add(photo.toString());
        String output = new String(run(command.toArray(new String[0])), StandardCharsets.UTF_8);
        return output.lines().filter(line -> !line.contains("rdf:about")).toList();
    }

    /** The average difference of a colour component. Pixels are 0xRRGGBB, with anything above. */
    static double difference(int[] a, int[] b) {
        Check.equal(a.length, b.length, "pixels");
        long sum = 0;
        for (int i = 0; i < a.length; ++i)
            for (int shift = 0; shift < 24; shift += 8)
                sum += Math.abs((a[i] >> shift & 255) - (b[i] >> shift & 255));
        return sum / (3.0 * a.length);
    }

    static int[] pixels(BufferedImage image) {
        return image.getRGB(0, 0, image.getWidth(), image.getHeight(), null, 0, image.getWidth());
    }
}
