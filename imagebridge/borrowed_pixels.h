#pragma once

#include <jni.h>

#include "imagelib/pixels/mbitmap.h"
#include "platform/result.h"

// Records that show pixels which belong to Java. What they show stays referenced until they give it back.

// Over Java arrays, one for each plane; the pitches stand in the record already. Java moves its arrays as it likes, so
// the record gets planes of its own: natives bring them up to date before they read, and hand over what they changed.
Result borrowArrays(JNIEnv* java, MBITMAP* record, jobjectArray arrays);
void updateFromArrays(JNIEnv* java, const MBITMAP* record);
void updateArrays(JNIEnv* java, const MBITMAP* record);

// Over a locked Android bitmap, which stays locked.
void borrowLockedBitmap(JNIEnv* java, MBITMAP* record, jobject androidBitmap);

// The record has no planes any more. Does nothing to records of other kinds.
void giveBack(JNIEnv* java, MBITMAP* record);
