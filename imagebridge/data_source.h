#pragma once

#include <jni.h>

#include "imagelib/pixels/mbitmap.h"
#include "platform/result.h"
#include "platform/types.h"

// One Java argument, made ready for a call of the image library.

enum DataSourceKind : int32_t {
    kSourceBytes = 0,
    kSourcePath = 1,
    kSourceStream = 2,
    kSourceBitmap = 3,
    kSourceInts = 5,
    kSourceInteger = 6,
    kSourceBoolean = 7,
};

// Loads and saves are told by Java what they work on: 1, 2 and 3 are the kinds of the same number, all else is bytes.
constexpr int32_t kindOfSourceType(int32_t sourceType) {
    return sourceType >= kSourcePath && sourceType <= kSourceBitmap ? sourceType : int32_t{kSourceBytes};
}

struct _tagDataSource {
    int32_t kind;
    int32_t intValue;
    jarray array;
    jint* intElements;
    int32_t length;  // of the array, in elements
    jstring string;
    char* utfChars;
    MBITMAP* bitmap;
    int32_t boolValue;
    jbyte* byteElements;
    void* data;  // what the image library gets
};

// The record is all zero before; a failure leaves it so. 1 when Java lacks the class, 2 for any other object.
Result GetDataSourceNew(JNIEnv* java, int32_t kind, jobject object, _tagDataSource* source);
// Java's arrays stay as they were.
Result ReleaseDataSource(JNIEnv* java, _tagDataSource* source);

// Bytes as a byte[] (kSourceBytes) or an int[] (kSourceInts), else null.
jobject SetDataSourceNew(JNIEnv* java, int32_t kind, const void* bytes, int32_t length);

// All 0 for null, and for anything else that is none.
void GetMPoint(JNIEnv* java, jobject point, __tag_point* out);
void GetMRect(JNIEnv* java, jobject rect, __tag_rect* out);

class DataSource : public _tagDataSource {
public:
    DataSource(JNIEnv* java, int32_t wanted, jobject object)
        : _tagDataSource{}, m_java(java), m_result(GetDataSourceNew(java, wanted, object, this)) {}
    ~DataSource() { ReleaseDataSource(m_java, this); }
    DataSource(const DataSource&) = delete;
    DataSource& operator=(const DataSource&) = delete;

    Result result() const { return m_result; }
    template <class Handle>
    Handle as() const {
        return static_cast<Handle>(data);
    }

private:
    JNIEnv* const m_java;
    const Result m_result;
};
