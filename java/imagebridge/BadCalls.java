package imagebridge;

import corvanti.utils.MAGIFDecoder;
import corvanti.utils.MBitmap;
import corvanti.utils.MBitmapFactory;
import corvanti.utils.MExif;
import corvanti.utils.MImgFileInfo;
import corvanti.utils.MJpsDecoder;
import corvanti.utils.MJpsEncoder;
import corvanti.utils.MMPO;
import corvanti.utils.MMPOToJpg;
import corvanti.utils.MRect;
import corvanti.utils.MStream;
import java.lang.reflect.Method;
import java.lang.reflect.Modifier;
import java.nio.file.Files;
import java.nio.file.Path;
import java.util.Arrays;
import java.util.Map;
import java.util.Random;
import testing.Check;

/** Whatever Java passes, natives answer, and the virtual machine lives on. */
public final class BadCalls {
    private static final Class<?>[] CLASSES = {MStream.class, MImgFileInfo.class, MBitmap.class, MBitmapFactory.class,
        MExif.class, MMPO.class, MMPOToJpg.class, MJpsDecoder.class, MJpsEncoder.class, MAGIFDecoder.class};

    /** Without an entry: 0, false or null. */
    private static final Map<String, Object> ANSWERS = Map.ofEntries(
            Map.entry("native_StreamClose", true), Map.entry("native_StreamSeek", 1),
            Map.entry("native_StreamTell", -1), Map.entry("native_GetImgFileInfo", 2),
            Map.entry("native_GetBitmapWidth", 2), Map.entry("native_GetBitmapHeight", 2),
            Map.entry("native_GetBitmapColorSpace", 2), Map.entry("native_BitmapSave", 2),
            Map.entry("native_BitmapMerge", 2), Map.entry("native_BitmapFillColor", 2),
            Map.entry("native_BitmapInit", 2), Map.entry("native_BitmapInitEx", 2),
            Map.entry("native_BitmapAlloc", 4), Map.entry("native_BitmapLoad", 2),
            Map.entry("native_BitmapLoadFast", 2), Map.entry("native_GetMBitmapFromMBitmap", 2),
            Map.entry("native_ExifSetFieldData", 2), Map.entry("native_ExifApply", 2));

    private BadCalls() {}

    public static void main(String[] arguments) throws Exception {
        System.loadLibrary("zeldravimgutils");
        Path folder = Path.of(arguments[0]);
        Path photo = Photo.withDetails(folder, 320, 240);
        Check.equal(67, callAll(0), "natives");
        for (int number : closedNumbers(photo.toString())) callAll(number);
        wrongObjects(photo.toString());
        damagedPhotos(Files.readAllBytes(photo), folder.resolve("damaged.jpg"), Integer.parseInt(arguments[1]));
    }

    /** With this number for the native object, and nothing else. */
    private static int callAll(int number) throws ReflectiveOperationException {
        int natives = 0;
        for (Class<?> type : CLASSES)
            for (Method method : type.getDeclaredMethods()) {
                if (!Modifier.isNative(method.getModifiers())) continue;
                ++natives;
                Class<?>[] types = method.getParameterTypes();
                Object[] values = new Object[types.length];
                for (int i = 0; i < types.length; ++i)
                    values[i] = types[i] == boolean.class ? false : types[i] == int.class ? i == 0 ? number : 0 : null;
                Object caller = type == MExif.class ? new MExif(number)
                        : type == MImgFileInfo.class ? new MImgFileInfo() : null;
                Object answer = method.invoke(caller, values);
                if (method.getName().equals("native_StreamOpenFromMemoryBlock")) {
                    Check.that(!answer.equals(0), "an empty stream");
                    Bitmaps.close((int) answer);
                    continue;
                }
                Class<?> result = method.getReturnType();
                Object nothing = result == int.class ? (Object) 0 : result == boolean.class ? (Object) false : null;
                Check.equal(ANSWERS.getOrDefault(method.getName(), nothing), answer, method.getName());
            }
        return natives;
    }

    private static int[] closedNumbers(String photo) {
        int stream = Bitmaps.open(photo, 1);
        Bitmaps.close(stream);
        MBitmap bitmap = Bitmaps.blank(Bitmaps.RGBA, 4, 4);
        int record = bitmap.mNativeBitmap;
        Bitmaps.free(bitmap);
        return new int[] {stream, record, Integer.MAX_VALUE, 1};
    }

    private static void wrongObjects(String photo) {
        MBitmap bitmap = Bitmaps.blank(Bitmaps.RGBA, 4, 4);
        int record = bitmap.mNativeBitmap;
        Object[] others = {photo, 7, new int[1], new MRect(0, 0, 1, 1), new MStream(0), new byte[9]};
        for (Object other : others) {
            Check.equal(0, MBitmap.native_BitmapFree(other), "free");
            Check.equal(4, MBitmapFactory.native_BitmapAlloc(other, Bitmaps.RGBA, 4, 4), "alloc");
            Check.equal(2, MBitmapFactory.native_BitmapLoad(other, Bitmaps.PATH, 0, 0, Bitmaps.RGBA, photo), "load");
            Check.equal(2, MBitmapFactory.native_BitmapLoad(bitmap, Bitmaps.STREAM, 0, 0, Bitmaps.RGBA, other),
                    "a stream");
            Check.equal(2, MBitmap.native_BitmapSave(record, Bitmaps.STREAM, 8, other, 0), "save");
            Check.equal(2, MBitmapFactory.native_GetMBitmapFromMBitmap(bitmap, other, false), "copy");
            Check.equal(null, MBitmapFactory.native_GetBitmapFromMBitmap(other, false), "Android bitmap");
            if (!(other instanceof MRect)) Check.equal(null, MBitmap.native_BitmapCrop(record, other), "no rectangle");
        }
        MRect[] rects = {new MRect(0, 0, 5, 4), new MRect(3, 0, 1, 4), new MRect(-1, 0, 2, 2),
            new MRect(Integer.MIN_VALUE, 0, Integer.MAX_VALUE, 4)};
        for (MRect rect : rects) Check.equal(null, MBitmap.native_BitmapCrop(record, rect), "crop outside");
        Check.equal(null, MBitmap.native_BitmapRotate(record, 45), "turn by 45 degrees");
        Check.equal(null, MBitmap.native_BitmapResample(record, 0, 7, 0), "no width");
        Check.equal(4, MBitmapFactory.native_BitmapAlloc(Bitmaps.none(), 0x50000813, 4, 4), "no such pixels");

        int stream = Bitmaps.open(photo, 1);
        int exif = MExif.native_ExifCreate(stream);
        byte[] software = (byte[]) MExif.native_ExifGetFieldData(exif, 305);
        Object[][] values = {{305, "text"}, {305, 5}, {274, new byte[2]}, {2, new byte[24]}, {2, new int[5]},
            {2, null}};
        for (Object[] each : values)
            Check.equal(2, MExif.native_ExifSetFieldData(exif, (int) each[0], each[1]), "field " + each[0]);
        Check.equal(software, MExif.native_ExifGetFieldData(exif, 305), "the text is still there");
        Bitmaps.close(stream);
        // Leaves the handle behind: only a photo ends it.
        Bitmaps.free(bitmap);
    }

    private static void damagedPhotos(byte[] photo, Path damaged, int count) throws Exception {
        int loaded = 0;
        for (int seed = 0; seed < count; ++seed) {
            Random random = new Random(seed);
            byte[] bytes = random.nextInt(8) == 0 ? Arrays.copyOf(photo, random.nextInt(photo.length)) : photo.clone();
            // Headers are short and matter most.
            int range = random.nextBoolean() ? Math.min(600, bytes.length) : bytes.length;
            for (int i = random.nextInt(6); i >= 0 && range > 0; --i)
                bytes[random.nextInt(range)] = (byte) (random.nextInt(3) == 0 ? 255 : random.nextInt());

            int stream = MStream.native_StreamOpenFromMemoryBlock(bytes, bytes.length);
            new MImgFileInfo().native_GetImgFileInfo(stream);
            MBitmap bitmap = Bitmaps.none();
            MStream source = new MStream(stream);
            if (MBitmapFactory.native_BitmapLoad(bitmap, Bitmaps.STREAM, 80, 60, Bitmaps.RGBA, source) == 0) ++loaded;
            int result = MBitmapFactory.native_BitmapLoadFast(bitmap, Bitmaps.STREAM, 40, 30, Bitmaps.RGB, source);
            Check.equal(result == 0, bitmap.mNativeBitmap != 0, "seed " + seed);
            Bitmaps.free(bitmap);

            int exif = MExif.native_ExifCreate(stream);
            for (int field : new int[] {2, 4, 271, 274, 305, 0xFFFF00F4, 0xFFFF00F7, random.nextInt(0x10000)})
                MExif.native_ExifGetFieldData(exif, field);
            if (exif != 0 && MExif.native_ExifSetFieldData(exif, 274, 3) == 0) new MExif(stream).native_ExifApply(exif);
            Bitmaps.close(stream);
        }
        System.out.println(loaded + " of " + count + " damaged photos still load");
    }
}
