/*
 * Fills five tables of native methods that do no work: each entry answers 0, except the one that
 * returns an object, which answers null. No handle is made and no state is kept, so the calls need
 * no order and can come from different threads. The names and signatures still matter, since JNI
 * binds by them, and a bound method gives Java an answer where an unbound one would throw
 * UnsatisfiedLinkError.
 */
#include "imagebridge/natives.h"

namespace {

// One serves all signatures: the arguments behind these two are never looked at, and Java clears them away itself.
jint answerZero(JNIEnv*, jobject) { return 0; }
jobject answerNull(JNIEnv*, jobject) { return nullptr; }

}  // namespace

const JNINativeMethod gMPOMethods[] = {
    native("native_MPOCreate", "(I)I", answerZero),
    native("native_MPOAdd", "(II)I", answerZero),
    native("native_MPODestroy", "(I)I", answerZero),
};

const JNINativeMethod gMPOToJpgMethods[] = {
    native("native_MPOToJPGCreate", "(I)I", answerZero),
    native("native_MPOGetJpgCount", "(I)I", answerZero),
    native("native_MPOGetJpgFromMPO", "(III)I", answerZero),
    native("native_MPOToJPGDestroy", "(I)I", answerZero),
};

const JNINativeMethod gJPSDecoderMethods[] = {
    native("native_JpsDecoderCreate", "(ILjava/lang/Object;)I", answerZero),
    native("native_JpsDecoderDoStep", "(I)I", answerZero),
    native("native_JpsDecoderGetStream", "(III)I", answerZero),
    native("native_JpsDecoderDestroy", "(I)I", answerZero),
};

const JNINativeMethod gJPSEncoderMethods[] = {
    native("native_JpsEncoderCreate", "(ILjava/lang/Object;Ljava/lang/Object;Ljava/lang/Object;)I", answerZero),
    native("native_JpsEncoderDoStep", "(I)I", answerZero),
    native("native_JpsEncoderDestroy", "(I)I", answerZero),
};

// GetFrameData returns an object and so needs answerNull: a jint need not fill a whole reference
// on 64-bit processors. A method added here has to be paired by its return type in the same way.
const JNINativeMethod gMAGIFDecodeMethods[] = {
    native("native_AGIFDecoderCreate", "(ILjava/lang/Object;)I", answerZero),
    native("native_AGIFDecoderGetWidth", "(I)I", answerZero),
    native("native_AGIFDecoderGetHeight", "(I)I", answerZero),
    native("native_AGIFDecoderGetLoopNum", "(I)I", answerZero),
    native("native_AGIFDecoderGetDelayTime", "(I)I", answerZero),
    native("native_AGIFDecoderGetFrameData", "(IIII)Ljava/lang/Object;", answerNull),
    native("native_AGIFDecoderReSet", "(I)I", answerZero),
    native("native_AGIFDecoderGetFrameCount", "(I)I", answerZero),
    native("native_AGIFDecoderDestory", "(I)I", answerZero),  // the name as Java has it
};
