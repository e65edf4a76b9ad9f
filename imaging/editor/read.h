#pragma once

#include "imaging/editor/editor_internal.h"

// How reads are cut into pieces that need little memory.

inline constexpr int32_t kLines = 16;  // blocks are multiples of this

// A rectangle in blocks of about 15360 pixels: of lines, or of columns when the photo lies on its side.
struct Blocks {
    __tag_rect rect = {};
    bool byColumns = false;
    int32_t size = kLines;
    int32_t count = 0;

    static Blocks of(const __tag_rect& rect, bool byColumns);
    static Blocks single(const __tag_rect& rect);
    __tag_rect at(int32_t index) const;
};

struct Read {
    __tag_size zoom;
    __tag_rect rect;
    bool fast = false;
    bool splitsAtBackup = false;
    bool prepares = false;
    int32_t lines = kLines;  // what may be read at once
};

// A stepwise read: the plan, and how far it has come.
struct StepRead {
    MBITMAP output = {};
    PixelFormat format;
    bool useBackup = false, updateBackup = false;
    __tag_size zoom = {};
    __tag_rect rect = {};
    Blocks parts[5];  // the first one is what the screen-size copies have, and is one step
    int32_t steps = 0;
    int32_t next = 0;
    __tag_rect prepared = {};  // what the copies were last prepared for
};

// The photo alone, in blocks when it is taller than `linesAtOnce`.
Result readPhoto(MBImgDO& photo, const Read& read, MBITMAP& output, int32_t linesAtOnce);
// Under the handle's mask, or with its opacity, over what the output holds.
Result drawUnderMask(MIMGSession& session, const Read& read, MBITMAP& output);
