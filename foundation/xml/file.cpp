// A document from a file, and back.

#include <string>

#include "foundation/xml/document.h"
#include "platform/log.h"
#include "platform/new_file.h"
#include "platform/platform.h"
#include "platform/text.h"
#include "platform/windows_1252.h"

namespace {

void logStep(const char* step) { ZEL_LOG(LogPriority::Information, "MARKUP", "CXmlDocument::Open %s", step); }

// Frees the buffer on every way out of Open. The constructor reports nothing: after a failed
// allocation data is null, which Open checks before it reads.
struct Block {
    explicit Block(size_t bytes) : data(static_cast<char*>(MMemAlloc(nullptr, bytes))) {}
    ~Block() { MMemFree(nullptr, data); }
    Block(const Block&) = delete;
    Block& operator=(const Block&) = delete;
    char* data;
};

// Empty when the code page lacks a character.
std::string asWindows1252(std::u16string_view text) {
    std::string bytes;
    bytes.reserve(text.size());
    for (const char16_t unit : text) {
        const auto byte = toWindows1252(unit);
        // One unit without a byte gives up the whole text, and Save then writes UTF-8.
        if (!byte) return {};
        bytes += static_cast<char>(*byte);
    }
    return bytes;
}

}  // namespace

bool CXmlDocument::Open(const char16_t* path) {
    logStep("1");
    // Emptied before the file is opened: when the path can't be opened, SetDoc is not reached and
    // the previous document would remain.
    clear();
    logStep("2");
    bool isGood = false;
    if (const MStreamHandle stream = MStreamOpenFromFileW(path, kOpenToRead)) {
        const uint32_t size = MStreamGetSize(stream);
        logStep("3");
        const Block bytes(size);
        // A short read counts as a failure, so half a document is never parsed.
        const bool isRead = bytes.data && MStreamRead(stream, bytes.data, size) == size;
        logStep("4");
        isGood = isRead && SetDoc(bytes.data, size);
        logStep("5");
        logStep("6");
        MStreamClose(stream);
        logStep("7");
    }
    logStep("end");
    return isGood;
}

bool CXmlDocument::Save(const char16_t* path) const {
    if (m_text.length() == 0) return false;
    const std::u16string_view text(m_text.text(), m_text.length());
    // "é" becomes the byte E9, which is no UTF-8 and can stay. "Ã©" would become C3 A9, which Open
    // would read as "é", so that text is written as UTF-8 instead.
    std::string bytes = m_isWindows1252 ? asWindows1252(text) : std::string();
    // Open takes what looks like UTF-8 for UTF-8.
    if (bytes.empty() || isUtf8(bytes)) bytes = toUtf8(text);

    NewFile file(toUtf8(ViewOf(path)));
    const auto size = static_cast<uint32_t>(bytes.size());
    // The order matters: commit runs only after every byte was taken.
    return MStreamWrite(file.stream(), bytes.data(), size) == size && file.commit();
}
