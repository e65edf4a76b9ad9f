/*
 * Answers requests for rectangles of a scaled, turned and colour-converted picture, whose source
 * is a decoder or a caller's bitmap. Attaching sets the source, beginning turns the wanted
 * rectangle, rotation and output size into one Request in the context, and each read then adds its
 * bitmap's colour and hands bands of the output to deliver(). Decoded pixels stay in a PixelCache
 * over VMM blocks, which outlives a request and is dropped on detaching, so later requests can
 * build on it. Without a source or an active request, beginning and reading answer kOk and do
 * nothing.
 */
#include "imagelib/codec/reader.h"

#include <algorithm>
#include <utility>

#include "imagelib/codec/reader/delivery.h"
#include "imagelib/components/block.h"
#include "imagelib/components/manager.h"
#include "imagelib/components/properties.h"

namespace {

// Output lines per band, or columns where the turn swaps the axes. At priority 0 an output of 40
// lines is delivered as 16, 16 and 8.
constexpr int32_t kBand = 16;

// Every step back in a progressive photo decodes it from its start, and in others needs an index that a first pass has
// to make. So what is read upwards is decoded at once, up to this size.
constexpr int64_t kMostAtOnce = 64 << 20;

// Kept pixels count against the editor's memory budget, and can be swapped out.
class VmmStore : public PixelStore {
public:
    // The handle is borrowed: whoever made the VMM destroys it, and must do so after the last
    // block has been freed.
    explicit VmmStore(VMMHandle vmm) : m_vmm(vmm) {}
    Result allocate(int64_t bytes, void** block) override {
        // VMM_Alloc takes a 32-bit size. Without this test the cast would cut the number, and a
        // request for 4294967306 bytes would get a block of 10.
        if (bytes > UINT32_MAX) return kNoMemory;
        VMMBlockHandle made = nullptr;
        const Result result = VMM_Alloc(m_vmm, static_cast<uint32_t>(bytes), 2, &made);
        *block = made;
        return result;
    }
    Result lock(void* block, uint8_t** address) override {
        // After a failed lock the address is null, which is also how the cache marks memory that
        // isn't locked.
        void* memory = nullptr;
        const Result result = VMM_Lock(m_vmm, static_cast<VMMBlockHandle>(block), &memory);
        *address = result == kOk ? static_cast<uint8_t*>(memory) : nullptr;
        return result;
    }
    void unlock(void* block) override { VMM_Unlock(m_vmm, static_cast<VMMBlockHandle>(block), 1); }
    void free(void* block) override { VMM_Free(m_vmm, static_cast<VMMBlockHandle>(block)); }

private:
    VMMHandle m_vmm;
};

// Hands out the bitmap's own planes without copying. The wanted rectangle is ignored, because the
// planes already address the whole bitmap. It holds a reference, so the bitmap must outlive it;
// getData makes a new one for each read.
class BitmapSource : public PixelSource {
public:
    explicit BitmapSource(const MBITMAP& bitmap) : m_bitmap(bitmap) {}
    Result fetch(const __tag_rect&, Planes* origin) override {
        *origin = planesOf(m_bitmap);
        return kOk;
    }
    __tag_rect bounds() const override { return {0, 0, m_bitmap.width, m_bitmap.height}; }

private:
    const MBITMAP& m_bitmap;
};

// What a picture has to be decoded, or read, for.
struct Request {
    bool active = false;
    Look look;  // its colour is the caller's, known with each bitmap
    // Divisor of the picture that is decoded. It stays 1 for a bitmap.
    int32_t reduction = 1;
    bool isExact = false;  // the output is the reduced picture itself
    // The part of the output that reads may write, in output pixels. It is the whole output unless
    // there is a canvas, and all zero while no request is active.
    __tag_rect dataRegion = {};
};

// The remainder keeps its sign in C++, so 360 is added before the second one: -270 becomes 90, and
// 450 becomes 90 too.
int32_t reducedRotation(int32_t degrees) { return (degrees % 360 + 360) % 360; }

// A rectangle of the source as it lies in the turned source.
__tag_rect turned(const __tag_rect& rect, __tag_size size, uint32_t turn) {
    // The axes are swapped first, along with the size, and the mirrors then work in the turned
    // picture. In a picture of 100 by 50, {10, 0, 30, 20} swaps to {0, 10, 20, 30} in 50 by 100,
    // and bit 2 then makes it {30, 10, 50, 30}.
    __tag_rect result = rect;
    if (swapsAxes(turn)) {
        result = {rect.top, rect.left, rect.bottom, rect.right};
        size = {size.cy, size.cx};
    }
    if (turn & 2) result = {size.cx - result.right, result.top, size.cx - result.left, result.bottom};
    if (turn & 4) result = {result.left, size.cy - result.bottom, result.right, size.cy - result.top};
    return result;
}

// Whether the output's bands, in their order, lie one above the other in the source.
bool readsUpwards(uint32_t turn) { return turn & (swapsAxes(turn) ? 2 : 4); }

// An empty rectangle is refused as well, so callers can divide by the width and height of what
// passes.
bool isInside(const __tag_rect& rect, __tag_size size) {
    return !isEmpty(rect) && contains({0, 0, size.cx, size.cy}, rect);
}

}  // namespace

struct MIDRContext {
    MMemContext context = nullptr;
    ZMCMHandle manager = nullptr;
    VMMHandle vmm = nullptr;
    // Set by MIDR_Create, which makes the VMM itself. With MIDR_CreateEx it stays the caller's.
    bool ownsVmm = false;
    // 0 or 1. At 1 a read is delivered in one piece and takes the memory for it; at 0 it goes in
    // bands of kBand unless everything was decoded beforehand.
    uint32_t priority = 0;
    uint32_t evenSizes = 1;

    // The source: a decoder or a bitmap. A bitmap's planes may come and go between two reads.
    bool decodes = false;
    // Borrowed, not copied. The structure must stay alive while it is attached, since each read
    // looks up its planes anew.
    const MBITMAP* bitmap = nullptr;
    RegionDecoder decoder;
    bool progressive = false;
    PlaneLayout layout;
    __tag_size image = {};
    bool hasCanvas = false;
    // In pixels of the picture, so left and top are zero or negative: {-16, 0, 1040, 768} leaves
    // 16 columns on both sides of a picture 1024 wide.
    __tag_rect canvas = {};

    Request request;
    // Must be declared before the cache. Members are destroyed in reverse order, and the cache's
    // destructor still gives its block back through this store.
    VmmStore store;
    PixelCache cache{store};

    explicit MIDRContext(VMMHandle blocks) : vmm(blocks), store(blocks) {}

    bool isAttached() const { return decodes || bitmap; }
    // The canvas is what callers take for the picture.
    __tag_rect effective() const { return hasCanvas ? canvas : __tag_rect{0, 0, image.cx, image.cy}; }
};

namespace {

// Takes one canvas per attachment; MIDR_Detach makes room for another. The reader is changed after
// the last test, so a refused canvas leaves it as it was.
Result setCanvas(MIDRContext& reader, const __tag_rect& canvas) {
    if (reader.hasCanvas) return kUnsupported;
    if (isEmpty(canvas) || !contains(canvas, {0, 0, reader.image.cx, reader.image.cy})) return kBadArgument;
    // Each edge fits 32 bits, but their distance may not: from -2000000000 to 2000000000 it is
    // 4000000000. Hence the 64-bit subtraction.
    if (int64_t{canvas.right} - canvas.left > INT32_MAX || int64_t{canvas.bottom} - canvas.top > INT32_MAX)
        return kBadArgument;
    // Reduced pictures must still begin and end at whole pixels of the reduced canvas.
    const auto fits = [](int64_t before, int64_t size, int64_t after) {
        // The far edge of the picture matters only if canvas follows it. With 16 before it, a
        // width of 1024 ends at 1040, which is 65 times 16 and passes; a width of 1000 ends at
        // 1016 and doesn't.
        return before % 16 == 0 && (after == 0 || (before + size) % 16 == 0);
    };
    const bool across = fits(-int64_t{canvas.left}, reader.image.cx, int64_t{canvas.right} - reader.image.cx);
    const bool down = fits(-int64_t{canvas.top}, reader.image.cy, int64_t{canvas.bottom} - reader.image.cy);
    if (!across || !down) return kUnsupported;
    reader.canvas = canvas;
    reader.hasCanvas = true;
    return kOk;
}

// The part of the output that shows the picture, and not the canvas around it.
Result findDataRegion(const MIDRContext& reader, Request& request) {
    const Look& look = request.look;
    // The size of the reduced source, canvas included, before it is turned.
    const __tag_size decoded = {widthOf(look.source), heightOf(look.source)};
    const __tag_rect picture = {0, 0, reader.image.cx / request.reduction, reader.image.cy / request.reduction};
    const __tag_rect placed = turned(moved(picture, -look.source.left, -look.source.top), decoded, look.turn);
    // Output pixels per decoded pixel. After a quarter turn the output's width comes from the
    // source's height, so the divisors change places.
    const double scaleX = double(look.size.cx) / (swapsAxes(look.turn) ? decoded.cy : decoded.cx);
    const double scaleY = double(look.size.cy) / (swapsAxes(look.turn) ? decoded.cx : decoded.cy);
    // A first guess that the loop below corrects. Left and top begin one pixel further in: at
    // scale 1 a picture from 16 to 1040 gives 17 to 1040.
    __tag_rect region = {toI32(placed.left * scaleX + 1.0), toI32(placed.top * scaleY + 1.0),
                         toI32(placed.right * scaleX), toI32(placed.bottom * scaleY)};
    Conversion conversion;
    // No bitmap is known yet, so the plan is made with the source's own colour on both sides.
    ZEL_TRY(conversion.plan(reader.manager, look));
    // Samplers look at neighbours, so the outermost pixels may still read the canvas.
    for (; isInside(region, look.size);
         region = {region.left + 1, region.top + 1, region.right - 1, region.bottom - 1}) {
        __tag_rect source;
        ZEL_TRY(conversion.sourceOf(look, region, &source));
        if (!contains(picture, source)) continue;
        request.dataRegion = region;
        return kOk;
    }
    // No output pixel can be made from the picture alone. The request still succeeds, but its
    // empty region makes the reads write nothing.
    request.dataRegion = {};
    return kOk;
}

// Builds the request in a local and stores it at the very end. The caller has already ended the
// previous one, so a failure on the way leaves none active.
Result begin(MIDRContext& reader, const __tag_rect* wanted, int32_t rotation, int32_t flip, int32_t resample,
             __tag_size output) {
    const __tag_rect effective = reader.effective();
    const __tag_size size = {widthOf(effective), heightOf(effective)};
    const __tag_rect source = wanted ? *wanted : __tag_rect{0, 0, size.cx, size.cy};
    // With a canvas the whole of it has to be asked for; parts are refused.
    if (reader.hasCanvas && source != __tag_rect{0, 0, size.cx, size.cy}) return kUnsupported;
    if (!isInside(source, size)) return kBadArgument;

    Request request;
    Look& look = request.look;
    look.from = look.to = reader.layout;
    look.size = output;
    look.turn = turnOf(rotation, flip);
    look.resample = resample;
    look.hostRange = true;

    if (reader.decodes) {
        const double across = widthOf(source), down = heightOf(source);
        // The side that is reduced less decides, so that neither is decoded much too small. From
        // 1000 to 280 the ratio is 0.28: a reduction of 4 passes with a limit of 0.3, one of 8
        // fails with 0.15.
        const double ratio = swapsAxes(look.turn) ? std::max(output.cy / across, output.cx / down)
                                                  : std::max(output.cx / across, output.cy / down);
        // Enlarging the reduced picture a little can't be seen, and saves half the work.
        request.reduction = reader.decoder.reductionFor([&](int32_t reduction) { return ratio <= 1.2 / reduction; });
        // A decoder that refuses the reduction makes the beginning fail, not the first read.
        // getData sets it again before it reads.
        ZEL_TRY(reader.decoder.reduce(request.reduction));
    }
    const int32_t reduction = request.reduction;
    // In pixels of the picture, which lies at the canvas' (0, 0).
    const __tag_rect inPicture = moved(source, effective.left, effective.top);
    // Left and top round down, right and bottom up, so no wanted pixel is lost: at a reduction of
    // 4, columns 10 to 101 become 2 to 26. Division rounds negative numbers towards zero instead,
    // but a canvas begins at multiples of 16, where nothing is left to round for a reduction that
    // divides 16.
    look.source = {inPicture.left / reduction, inPicture.top / reduction,
                   static_cast<int32_t>(ceilDiv(inPicture.right, reduction)),
                   static_cast<int32_t>(ceilDiv(inPicture.bottom, reduction))};
    if (reader.decodes && !reader.hasCanvas) {
        // One pixel can't be seen, and saves a conversion. Wider chroma samples would move the picture further.
        const bool movesLeft = reader.layout.horizontal == 2 && look.source.left % 2,
                   movesUp = reader.layout.vertical == 2 && look.source.top % 2;
        // The rectangle moves and keeps its size: with chroma samples two pixels wide, columns 5
        // to 105 become 4 to 104. Such a start can pass the test for a plain copy in lookFor. A
        // bitmap keeps its exact start.
        look.source = moved(look.source, -int32_t{movesLeft}, -int32_t{movesUp});
    }
    // Both sides have to match to the pixel: 640 at a reduction of 4 is exact for 160, while 641
    // isn't. The product is made in 64 bits because a large output times the reduction may not fit
    // 32.
    request.isExact = !look.turn && widthOf(source) == int64_t{reduction} * output.cx &&
                      heightOf(source) == int64_t{reduction} * output.cy;
    request.dataRegion = {0, 0, output.cx, output.cy};
    if (reader.hasCanvas) ZEL_TRY(findDataRegion(reader, request));
    request.active = true;
    reader.request = request;
    return kOk;
}

// The request with the colour of a bitmap to fill.
Result lookFor(const MIDRContext& reader, uint32_t colorId, Look* look) {
    *look = reader.request.look;
    ZEL_TRY(PlaneLayout::of(colorId, &look->to));
    const __tag_rect& source = look->source;
    // A plane can't be addressed in the middle of a chroma sample. With a column step of 2, a
    // source that begins at column 3 has to go through the conversion even if nothing else
    // changes.
    const bool isAddressable = source.left % look->from.columnStep() == 0 && source.top % look->from.rowStep() == 0;
    // The colour numbers are compared whole, range bits included, so the same layout with another
    // YUV range is converted and not copied.
    look->isCopy = reader.request.isExact && isAddressable && colorId == look->from.colorId;
    return kOk;
}

// Says whether the complete source is worth decoding before the bands are delivered. A progressive
// source qualifies with any part, others when the whole output is read at once. In 4:2:0, 4000 by
// 3000 takes 18000000 bytes and fits under the limit of 67108864; 8000 by 6000 takes 72000000 and
// doesn't.
bool decodesAtOnce(const MIDRContext& reader, const __tag_rect& output) {
    const Look& look = reader.request.look;
    const bool whole = output == __tag_rect{0, 0, look.size.cx, look.size.cy};
    if (!readsUpwards(look.turn) || !(reader.progressive || whole)) return false;
    const __tag_rect& source = look.source;
    int64_t bytes = 0;
    for (int i = 0; i < reader.layout.planes; ++i)
        bytes += reader.layout.lineBytes(i, widthOf(source)) * reader.layout.lines(i, heightOf(source));
    return bytes <= kMostAtOnce;
}

// What has to be decoded for a part of the output.
Result decodedFor(const MIDRContext& reader, const Look& look, const __tag_rect& part, __tag_rect* source) {
    // The same test as in getData, so that the memory cost is reckoned for the complete source
    // where a read would fetch it.
    if (decodesAtOnce(reader, part)) {
        *source = intersect(look.source, reader.decoder.bounds());
        return kOk;
    }
    *source = moved(part, look.source.left, look.source.top);
    // In a copy one output pixel is one source pixel, and moving the part is enough. Otherwise the
    // conversion has to tell what its sampler reads, neighbours included.
    if (!look.isCopy) {
        Conversion conversion;
        ZEL_TRY(conversion.plan(reader.manager, look));
        ZEL_TRY(conversion.sourceOf(look, part, source));
    }
    *source = intersect(*source, reader.decoder.bounds());
    return kOk;
}

// Fills the bitmap from its pixel (0, 0) on with the given part of the output. The colour is
// settled in each call, so one request can fill bitmaps of different colours.
Result getData(MIDRContext& reader, const __tag_rect& output, const MBITMAP& bitmap) {
    Look look;
    ZEL_TRY(lookFor(reader, bitmap.colorId, &look));
    if (!bitmap.plane[0] || (reader.bitmap && !reader.bitmap->plane[0])) return kBadArgument;
    Conversion conversion;
    if (!look.isCopy) ZEL_TRY(conversion.plan(reader.manager, look));

    const Planes target = planesOf(bitmap);
    const auto deliverTo = [&](PixelSource& source, const __tag_rect& band) {
        const __tag_rect part = intersect(band, reader.request.dataRegion);
        if (isEmpty(part)) return kOk;
        const Planes planes = target.at(look.to, part.left - output.left, part.top - output.top);
        return deliver(look, conversion, source, part, planes);
    };
    // Nothing is decoded here, so bands would save no memory.
    if (reader.bitmap) {
        BitmapSource source(*reader.bitmap);
        return deliverTo(source, output);
    }

    // Somebody else may have used the decoder since.
    ZEL_TRY(reader.decoder.reduce(reader.request.reduction));
    DecodedSource source(reader.decoder, reader.cache);
    bool atOnce = reader.priority > 0;
    // The planes of this fetch aren't used. It fills the cache, and the source finds the pixels
    // there when the delivery asks for them.
    if (decodesAtOnce(reader, output)) {
        Planes planes;
        const Result result =
            reader.cache.fetch(reader.decoder, intersect(look.source, reader.decoder.bounds()), &planes);
        reader.cache.unlock();
        // Too little memory for everything is no failure: the bands below need less and are tried
        // next. Other errors end the read.
        if (result != kOk && result != kNoMemory) return result;
        atOnce = atOnce || result == kOk;
    }
    if (atOnce) return deliverTo(source, output);
    // Each part ends where the rest of the band begins, and the loop stops when nothing is left.
    // If one part fails, those before it are already written.
    for (__tag_rect band = output; !isEmpty(band);) {
        __tag_rect part = band;
        // Bands follow the source's lines.
        if (swapsAxes(look.turn))
            part.right = band.left = std::min(band.left + kBand, output.right);
        else
            part.bottom = band.top = std::min(band.top + kBand, output.bottom);
        ZEL_TRY(deliverTo(source, part));
    }
    return kOk;
}

}  // namespace

Result MIDR_CreateEx(MMemContext context, VMMHandle vmm, ZMCMHandle manager, uint32_t, MIDRHandle* reader) {
    if (!manager || !reader) return kBadArgument;
    *reader = nullptr;
    // The memory comes from the caller's context, so the object is built in place, and
    // MIDR_Destroy has to return it to the same context.
    void* const memory = MMemAlloc(context, sizeof(MIDRContext));
    if (!memory) return kNoMemory;
    *reader = new (memory) MIDRContext(vmm);
    (*reader)->context = context;
    (*reader)->manager = manager;
    return kOk;
}

Result MIDR_Create(MMemContext context, ZMCMHandle manager, uint32_t reserved, MIDRHandle* reader) {
    if (!manager || !reader) return kBadArgument;
    *reader = nullptr;
    VMMHandle vmm = nullptr;
    ZEL_TRY(VMM_Create(context, &vmm));
    // Any result but kOk is an error. No reader exists then to take over the new VMM, so it is
    // destroyed here.
    if (const Result result = MIDR_CreateEx(context, vmm, manager, reserved, reader)) {
        VMM_Destroy(vmm);
        return result;
    }
    (*reader)->ownsVmm = true;
    return kOk;
}

Result MIDR_Destroy(MIDRHandle reader) {
    if (!reader) return kBadArgument;
    // Read before the context is destroyed. The VMM itself must go last, as the cache gives its
    // block back while the context is being destroyed.
    const VMMHandle vmm = reader->ownsVmm ? reader->vmm : nullptr;
    destroyIn(reader->context, reader);
    if (vmm) VMM_Destroy(vmm);
    return kOk;
}

// Forgets the source, its request, its canvas and its decoded pixels. Priority and the VMM stay,
// so the reader can be attached again.
Result MIDR_Detach(MIDRHandle reader) {
    if (!reader) return kBadArgument;
    reader->cache.drop();
    reader->request = {};
    reader->decodes = reader->hasCanvas = reader->progressive = false;
    reader->bitmap = nullptr;
    reader->decoder = {};
    reader->image = {};
    return kOk;
}

Result MIDR_AttachDecoder(MIDRHandle reader, MComponentHandle decoder) {
    if (!reader || !decoder) return kBadArgument;
    MIDR_Detach(reader);
    ZEL_TRY(reader->decoder.open(decoder));
    uint32_t progressive = 0;
    // The value starts at 0, so a decoder that doesn't write it counts as not progressive.
    decoderTable(decoder).GetProp(decoder, kPropProgressive, &progressive, sizeof progressive);
    reader->progressive = progressive != 0;
    reader->layout = reader->decoder.layout();
    // Some chroma layouts have no number that would say so, but all JPEG samples use the full range.
    if (colorFamily(reader->layout.colorId) == kFamilyYuv)
        reader->layout.colorId = withYuvRange(reader->layout.colorId, kYuvBt601Full);
    reader->image = reader->decoder.imageSize();
    // Set last: if the decoder can't be opened, the reader stays without a source.
    reader->decodes = true;
    return kOk;
}

Result MIDR_AttachBitmap(MIDRHandle reader, const MBITMAP* bitmap) {
    if (!reader || !bitmap) return kBadArgument;
    MIDR_Detach(reader);
    // A colour without a known layout leaves the reader detached. The planes aren't examined yet
    // and may still be null; getData checks them.
    ZEL_TRY(PlaneLayout::of(bitmap->colorId, &reader->layout));
    reader->image = {bitmap->width, bitmap->height};
    reader->bitmap = bitmap;
    return kOk;
}

Result MIDR_SetPriority(MIDRHandle reader, uint32_t priority) {
    if (!reader || priority > 1) return kBadArgument;
    // Takes effect with the next read, even in the middle of a request.
    reader->priority = priority;
    return kOk;
}

Result MIDR_GetPriority(MIDRHandle reader, uint32_t* priority) {
    if (!reader || !priority) return kBadArgument;
    *priority = reader->priority;
    return kOk;
}

Result MIDR_SetProp(MIDRHandle reader, uint32_t id, const void* value, int32_t size) {
    if (!reader || !value) return kBadArgument;
    // The size has to be exactly that of the property's type, otherwise the value isn't touched.
    if (id == kReaderEvenSizes && size == sizeof(uint32_t)) {
        reader->evenSizes = *static_cast<const uint32_t*>(value);
        return kOk;
    }
    if (id == kReaderCanvas && size == sizeof(__tag_rect))
        return setCanvas(*reader, *static_cast<const __tag_rect*>(value));
    return kBadArgument;
}

Result MIDR_GetProp(MIDRHandle reader, uint32_t id, void* value, int32_t size) {
    if (!reader || !value) return kBadArgument;
    if (id == kReaderEvenSizes && size == sizeof(uint32_t)) {
        *static_cast<uint32_t*>(value) = reader->evenSizes;
        return kOk;
    }
    if (id == kReaderDataRegion && size == sizeof(__tag_rect)) {
        *static_cast<__tag_rect*>(value) = reader->request.dataRegion;
        return kOk;
    }
    return kBadArgument;
}

Result MIDR_SetITURMask(MIDRHandle reader, uint32_t rangeBits) {
    if (!reader) return kBadArgument;
    if (rangeBits & ~kYuvRangeMask) return kUnsupported;
    const uint32_t on = 1;
    // This goes to the manager, so it holds for everyone who shares it and not just this reader.
    // The flag follows once the value has been stored.
    ZEL_TRY(ZMCM_SetGlobalData(reader->manager, kSharedYuvRange, &rangeBits, sizeof rangeBits));
    return ZMCM_SetGlobalData(reader->manager, kSharedYuvRangeSet, &on, sizeof on);
}

Result MIDR_BeginGetData(MIDRHandle reader, const __tag_rect* source, int32_t rotation, int32_t flip, int32_t resample,
                         int32_t outputWidth, int32_t outputHeight) {
    if (!reader || outputWidth < 1 || outputHeight < 1) return kBadArgument;
    // From here on the old request is gone, whether or not the new one can be made.
    MIDR_EndGetData(reader);
    if (flip < kFlipNone || flip > kFlipVertical) return kBadArgument;
    if (!reader->isAttached()) return kOk;
    return begin(*reader, source, reducedRotation(rotation), flip, resample, {outputWidth, outputHeight});
}

Result MIDR_GetData(MIDRHandle reader, const __tag_rect* output, const MBITMAP* bitmap) {
    if (!reader || !bitmap) return kBadArgument;
    const __tag_size size = reader->request.look.size;
    const __tag_rect part = output ? *output : __tag_rect{0, 0, size.cx, size.cy};
    // Comes before the part is checked, because there is no output size to check it against.
    if (!reader->request.active) return kOk;
    if (!isInside(part, size) || bitmap->width < widthOf(part) || bitmap->height < heightOf(part)) return kBadArgument;
    return getData(*reader, part, *bitmap);
}

Result MIDR_GetMemCost(MIDRHandle reader, const __tag_rect* output, uint32_t colorId, uint32_t* bytes) {
    if (!reader || !output || !bytes) return kBadArgument;
    *bytes = 0;
    // Memory is reported for a decoder at priority 1; in other cases the answer is 0 with kOk.
    if (!reader->request.active || !reader->decodes || reader->priority == 0) return kOk;
    Look look;
    ZEL_TRY(lookFor(*reader, colorId, &look));
    ZEL_TRY(reader->decoder.reduce(reader->request.reduction));
    __tag_rect source;
    ZEL_TRY(decodedFor(*reader, look, *output, &source));
    int64_t cost = 0;
    // Reckoned in 64 bits and then capped, so a very large cost is reported as 4294967295 and
    // doesn't wrap around to a small one.
    ZEL_TRY(reader->cache.cost(reader->decoder, source, &cost));
    *bytes = static_cast<uint32_t>(std::min<int64_t>(cost, UINT32_MAX));
    return kOk;
}

Result MIDR_EndGetDataEx(MIDRHandle reader, uint32_t) {
    if (!reader) return kBadArgument;
    // The cache is left alone: who pans ends one request and begins the next, and would otherwise
    // decode the overlap again.
    reader->request = {};
    return kOk;
}

Result MIDR_EndGetData(MIDRHandle reader) { return MIDR_EndGetDataEx(reader, 1); }
