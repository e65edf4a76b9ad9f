#pragma once

#include "platform/export.h"
#include "platform/types.h"

// The platform library: memory, streams, files, text, locks and time for all other libraries.
//
// Truth values are int32_t: non-zero is yes or done, 0 is no or failed, unless a line says otherwise.
// A null handle, path or buffer answers the failure value and touches nothing.
// "...S" takes an 8-bit path in UTF-8, "...W" a UTF-16 path. Paths have no length limit here.

extern "C" {

// --- Memory. A null context is the default heap, usable from any thread.

// A block aligned to 16 bytes, not cleared; null when there is none. 0 bytes give a block too.
ZEL_EXPORT void* MMemAlloc(MMemContext context, size_t bytes);
// With the context that gave the block. A null block does nothing.
ZEL_EXPORT void MMemFree(MMemContext context, void* block);
// The resized block with its contents; null leaves the old block whole. A null block: as MMemAlloc.
ZEL_EXPORT void* MMemRealloc(MMemContext context, void* block, size_t bytes);
// Cleared memory. Large blocks cost nothing to clear: fresh pages come cleared from the system.
ZEL_EXPORT void* MMemAllocZero(MMemContext context, size_t bytes);
// These three answer their first argument. MMemCpy: no overlap, but equal pointers are fine.
ZEL_EXPORT void* MMemSet(void* block, int32_t byte, size_t bytes);
ZEL_EXPORT void* MMemCpy(void* destination, const void* source, size_t bytes);
ZEL_EXPORT void* MMemMove(void* destination, const void* source, size_t bytes);
// 0 when equal, else the sign of the first difference of unsigned bytes.
ZEL_EXPORT int32_t MMemCmp(const void* a, const void* b, size_t bytes);

// A context that lives wholly inside the caller's block, or null. When it is full, MMemAlloc answers null.
// One thread at a time.
ZEL_EXPORT MMemContext MMemMgrCreate(void* block, size_t bytes);
// Ends it with all that still lives in it; the block stays the caller's.
ZEL_EXPORT void MMemMgrDestroy(MMemContext context);

// --- Executable memory, for code made at run time. On processors other than ARM it is plain memory.

// Null: no memory, or the system refuses executable memory.
ZEL_EXPORT MCodeHandle MCodeAlloc(size_t bytes);
// The writable address, bit 0 clear, or null.
ZEL_EXPORT void* MCodeLock(MCodeHandle code, size_t bytes);
// From now on the block is read-only and executable at the same address.
ZEL_EXPORT int32_t MCodeUnlock(MCodeHandle code, size_t bytes);
ZEL_EXPORT void MCodeFree(MCodeHandle code);

// --- Streams. One thread at a time.

// All but the first can read and write.
inline constexpr uint32_t kOpenToRead = 1;
inline constexpr uint32_t kOpenEmpty = 2;     // creates or empties the file; so does 5
inline constexpr uint32_t kOpenToChange = 3;  // creates it when it is missing, and keeps the content

// Not in the order of the C library.
inline constexpr uint32_t kFromStart = 0;
inline constexpr uint32_t kFromEnd = 1;
inline constexpr uint32_t kFromHere = 2;

// The position is 0. Any other mode, a folder, or a file of 2 GB or more: null.
ZEL_EXPORT MStreamHandle MStreamOpenFromFileS(const char* path, uint32_t mode);
ZEL_EXPORT MStreamHandle MStreamOpenFromFileW(const MWChar* path, uint32_t mode);
// As mode 2: they answer the open stream, not a flag.
ZEL_EXPORT MStreamHandle MStreamFileCreateS(const char* path);
ZEL_EXPORT MStreamHandle MStreamFileCreateW(const MWChar* path);
// With a block: a stream over the caller's own bytes, in place, never longer than they are. With null: an empty stream
// that grows; the size is only a hint.
ZEL_EXPORT MStreamHandle MStreamOpenFromMemoryBlock(void* block, uint32_t bytes);
// Bytes moved; fewer means end, full or failed. Writing past the end extends, and a gap reads as 0.
ZEL_EXPORT uint32_t MStreamRead(MStreamHandle stream, void* buffer, uint32_t bytes);
ZEL_EXPORT uint32_t MStreamWrite(MStreamHandle stream, const void* buffer, uint32_t bytes);
// 0 on success, else 1 and the position stays.
ZEL_EXPORT int32_t MStreamSeek(MStreamHandle stream, uint32_t origin, int32_t offset);
// 0xFFFFFFFF when unknown.
ZEL_EXPORT uint32_t MStreamTell(MStreamHandle stream);
ZEL_EXPORT uint32_t MStreamGetSize(MStreamHandle stream);
// 0 on success. A position beyond the new end moves to it.
ZEL_EXPORT int32_t MStreamSetSize(MStreamHandle stream, uint32_t bytes);
// Bytes copied from position to position; both advance.
ZEL_EXPORT uint32_t MStreamCopy(MStreamHandle source, MStreamHandle destination, uint32_t bytes);
// Non-zero when all buffered bytes were taken by the system.
ZEL_EXPORT int32_t MStreamFlush(MStreamHandle stream);
// The same answer: 0 means that bytes were lost. The stream is gone in any case.
ZEL_EXPORT int32_t MStreamClose(MStreamHandle stream);

// --- Files

// Yes for a file, no for a folder.
ZEL_EXPORT int32_t MStreamFileExistsS(const char* path);
ZEL_EXPORT int32_t MStreamFileExistsW(const MWChar* path);
// 0 when missing.
ZEL_EXPORT uint32_t MStreamFileGetSizeS(const char* path);
// Yes when the file is gone now and was there before.
ZEL_EXPORT int32_t MStreamFileDeleteS(const char* path);
// The DESTINATION comes first. With the flag set an existing destination stays, and the answer is 0.
ZEL_EXPORT int32_t MStreamFileCopyS(const char* destination, const char* source, int32_t failIfExists);
// The SOURCE comes first. An existing `to` is replaced. Moving also works between file systems.
ZEL_EXPORT int32_t MStreamFileMoveS(const char* from, const char* to);
ZEL_EXPORT int32_t MStreamFileRenameS(const char* from, const char* to);

struct MFileInfo {
    uint32_t kind;  // 0 file, 1 folder
    uint32_t size;
    uint32_t changed;  // status change, seconds since 1970
    uint32_t reserved1;
    uint32_t modified;  // seconds since 1970; photos are sorted by it
    uint32_t reserved2;
};
static_assert(sizeof(MFileInfo) == 24);
ZEL_EXPORT int32_t MGetFileInfoS(MFileInfo* info, const char* path);

// --- Folders

// Makes one folder; yes when it is there afterwards. A closing '/' does not matter.
ZEL_EXPORT int32_t MDirectoryCreateS(const char* path);
// Removes an empty folder only.
ZEL_EXPORT int32_t MDirectoryRemoveS(const char* path);
ZEL_EXPORT int32_t MIsDirectoryS(const char* path);

// Kind 0 finds files (links to folders among them), 1 folders ("." and ".." first). Only what follows the last
// separator is a wildcard; "*.*" matches every name. Null when the folder cannot be read.
ZEL_EXPORT MDirHandle MDirStartFindS(const char* pattern, uint32_t kind);
// Yes with each entry, in byte order of the names. The entry is a full path: the pattern's folder part, then the name.
// A path that does not fit is passed over, never cut.
ZEL_EXPORT int32_t MDirFindNextS(MDirHandle search, char* path, uint32_t pathBytes, uint32_t* kind);
ZEL_EXPORT void MDirEndFind(MDirHandle search);

// --- 8-bit text

ZEL_EXPORT uint32_t MSCsLen(const char* text);
ZEL_EXPORT char* MSCsCpy(char* destination, const char* source);
ZEL_EXPORT char* MSCsCat(char* destination, const char* source);
// As C's strncpy: no terminator when the source fills n.
ZEL_EXPORT char* MSCsNCpy(char* destination, const char* source, uint32_t n);
// 0 when equal, else the difference of the first unequal bytes. "I" folds ASCII letters.
ZEL_EXPORT int32_t MSCsCmp(const char* a, const char* b);
ZEL_EXPORT int32_t MSCsNCmp(const char* a, const char* b, uint32_t n);
ZEL_EXPORT int32_t MSCsICmp(const char* a, const char* b);
ZEL_EXPORT int32_t MSCsNICmp(const char* a, const char* b, uint32_t n);
// First, last, first occurrence; null when absent.
ZEL_EXPORT char* MSCsChr(const char* text, int32_t character);
ZEL_EXPORT char* MSCsRChr(const char* text, int32_t character);
ZEL_EXPORT char* MSCsStr(const char* text, const char* part);
// Stops at the first non-digit; too large gives 0xFFFFFFFF. The end may be null.
ZEL_EXPORT uint32_t MSCsToUL(const char* text, char** end, int32_t base);
// The decimal number at the start, limited to 32 bits; 0 without one.
ZEL_EXPORT int32_t MStoi(const char* text);
// Into an unbounded buffer; answers the length. A decimal point in every locale. One 'l' means 32 bits, "ll" 64.
ZEL_EXPORT int32_t MSSprintf(char* buffer, const char* format, ...);

// --- UTF-16 text

ZEL_EXPORT uint32_t MWCsLen(const MWChar* text);
ZEL_EXPORT MWChar* MWCsCpy(MWChar* destination, const MWChar* source);
ZEL_EXPORT MWChar* MWCsCat(MWChar* destination, const MWChar* source);
ZEL_EXPORT MWChar* MWCsStr(const MWChar* text, const MWChar* part);
// In place, A to Z only.
ZEL_EXPORT MWChar* MWCsMakeLower(MWChar* text);

// --- Conversion. Each ends within the destination's size, terminator included, and never inside a character; it
// answers what was written without the terminator.

ZEL_EXPORT int32_t MUnicodeToUTF8(const MWChar* text, char* destination, int32_t bytes);
ZEL_EXPORT int32_t MUTF8ToUnicode(const char* text, MWChar* destination, int32_t units);
// Every code page is UTF-8. A length of -1 means up to the terminator.
ZEL_EXPORT int32_t MWideCharToMultiByte(uint32_t codePage, const MWChar* text, int32_t length, char* destination,
                                        int32_t bytes);
ZEL_EXPORT int32_t MMultiByteToWideChar(uint32_t codePage, const char* text, int32_t length, MWChar* destination,
                                        int32_t units);
// Widens each byte to one unit; narrows each unit to one byte, '?' above 255.
ZEL_EXPORT int32_t MCharToWChar(const char* text, MWChar* destination, int32_t units);
ZEL_EXPORT int32_t MWCharToChar(const MWChar* text, char* destination, int32_t bytes);

// --- INI writing

struct MIniEntry {
    const char* section;
    const char* key;
    const char* value;
    uint32_t type;    // 2: text
    uint32_t length;  // of the value, in bytes
};
static_assert(sizeof(MIniEntry) == (sizeof(void*) == 8 ? 32 : 20));
ZEL_EXPORT MIniHandle MIniStartS(const char* path);
ZEL_EXPORT int32_t MIniWriteS(MIniHandle ini, const MIniEntry* entry);
// Yes when the file stands complete.
ZEL_EXPORT int32_t MIniEndS(MIniHandle ini);

// --- Locks. Recursive. Locking a null handle does nothing.

ZEL_EXPORT MMutexHandle MMutexCreate();
ZEL_EXPORT int32_t MMutexLock(MMutexHandle mutex);
ZEL_EXPORT int32_t MMutexUnlock(MMutexHandle mutex);
ZEL_EXPORT void MMutexDestroy(MMutexHandle mutex);

// --- Time. Milliseconds of a clock that never jumps, never 0. Only differences mean anything.

ZEL_EXPORT uint32_t MGetCurTimeStamp();

}  // extern "C"
