package imagebridge;

import corvanti.utils.MBitmap;
import corvanti.utils.MBitmapFactory;
import corvanti.utils.MStream;
import java.io.IOException;
import java.nio.file.Files;
import java.nio.file.Path;
import java.util.ArrayList;
import java.util.Arrays;
import java.util.List;
import java.util.concurrent.ExecutorService;
import java.util.concurrent.Executors;
import java.util.concurrent.Future;
import testing.Check;

/** Hours of use in short: memory doesn't grow, and threads don't disturb each other. */
public final class LongRun {
    private LongRun() {}

    public static void main(String[] arguments) throws Exception {
        System.loadLibrary("zeldravimgutils");
        Path folder = Path.of(arguments[0]);
        int rounds = Integer.parseInt(arguments[1]);
        Path photo = Photo.withDetails(folder, 1600, 1200);
        work(photo.toString(), rounds);
        fourAtOnce(photo, folder);
    }

    private static void work(String photo, int rounds) throws IOException {
        long early = 0;
        for (int round = 1; round <= rounds; ++round) {
            int stream = Bitmaps.open(photo, 1);
            MBitmap loaded = Bitmaps.none();
            int result = MBitmapFactory.native_BitmapLoad(loaded, Bitmaps.STREAM, 800, 600, Bitmaps.RGBA,
                    new MStream(stream));
            Check.equal(0, result, "load");
            Bitmaps.close(stream);
            MBitmap turned = Bitmaps.made(MBitmap.native_BitmapRotate(loaded.mNativeBitmap, 270), 600, 800);
            MStream saved = new MStream(MStream.native_StreamOpenFromMemoryBlock(null, 0));
            Check.equal(0, MBitmap.native_BitmapSave(turned.mNativeBitmap, Bitmaps.STREAM, 2, saved, 90), "save");
            Bitmaps.close(saved.mNativeStream);
            Bitmaps.free(loaded);
            Bitmaps.free(turned);
            if (round == 100) early = residentKilobytes();
        }
        if (rounds <= 100) return;
        long late = residentKilobytes();
        System.out.println("resident after 100 rounds " + early + " kB, after " + rounds + " rounds " + late + " kB");
        Check.that(late - early <= 10_000, "memory doesn't grow");
    }

    private static long residentKilobytes() throws IOException {
        System.gc();
        String line = Files.readAllLines(Path.of("/proc/self/status")).stream()
                .filter(each -> each.startsWith("VmRSS:")).findFirst().orElseThrow();
        return Long.parseLong(line.replaceAll("\\D", ""));
    }

    private static void fourAtOnce(Path photo, Path folder) throws Exception {
        int[] alone = Tour.take(photo, folder, "");
        ExecutorService threads = Executors.newFixedThreadPool(4);
        List<Future<int[]>> pictures = new ArrayList<>();
        for (int i = 0; i < 4; ++i) {
            String prefix = "thread" + i;
            pictures.add(threads.submit(() -> {
                for (int again = 0; again < 2; ++again) Tour.take(photo, folder, prefix);
                return Tour.take(photo, folder, prefix);
            }));
        }
        for (Future<int[]> picture : pictures) Check.that(Arrays.equals(alone, picture.get()), "the same picture");
        threads.shutdown();
    }
}
