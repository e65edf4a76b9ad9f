#pragma once

#include "imaging/editor/bitmaps.h"

// A stepwise read: the plan, and how far it has come.
struct StepRead {
    // A part of the request, cut into blocks of lines, or of columns when the photo lies on its side.
    struct Segment {
        __tag_rect rect = {};
        int32_t steps = 0;
        int32_t block = 16;
        bool byColumns = false;
    };

    MBITMAP output = {};
    PixelFormat format;
    bool useBackup = false, updateBackup = false;
    __tag_size zoom = {};
    __tag_rect rect = {};
    Segment segments[5];  // the first one is what the screen-size copies have, and is one step
    int32_t steps = 0;
    int32_t next = 0;
    __tag_rect prepared = {};  // what the copies were last prepared for
};
