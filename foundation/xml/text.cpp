/*
 * Keeps a growing UTF-16 text in the platform's allocator and reports a failed allocation instead
 * of throwing. Assigning and appending a text both end in replace(), which makes room through
 * reserve() before it touches a unit, so a failure leaves the old text whole. An object without a
 * buffer points at one shared terminator, and a capacity of 0 is the mark for that. The text is
 * terminated after every change.
 */
#include "foundation/xml/text.h"

#include <algorithm>
#include <cstring>

#include "platform/platform.h"

char16_t CMStr::s_empty[1] = {};

CMStr::~CMStr() {
    // With a capacity of 0 the pointer is the shared s_empty, which was never allocated.
    if (m_capacity) MMemFree(nullptr, m_text);
}

bool CMStr::reserve(int32_t length) {
    if (length < m_capacity) return true;
    // The shared empty text must not reach the allocator, so null goes in its place and asks for a
    // new block.
    void* block = MMemRealloc(nullptr, m_capacity ? m_text : nullptr, (size_t(length) + 1) * sizeof(char16_t));
    if (!block) return false;
    m_text = static_cast<char16_t*>(block);
    m_capacity = length + 1;
    // A new block has no terminator yet.
    m_text[m_length] = 0;
    return true;
}

CMStr& CMStr::operator=(const CMStr& other) {
    // replace() must not be given a part of its own text, hence the test for self-assignment.
    if (this != &other) SetString({other.m_text, size_t(other.m_length)});
    return *this;
}

CMStr& CMStr::operator=(CMStr&& other) noexcept {
    // The old buffer goes to the other object, whose destructor frees it.
    std::swap(m_text, other.m_text);
    std::swap(m_length, other.m_length);
    std::swap(m_capacity, other.m_capacity);
    return *this;
}

CMStr& CMStr::operator=(const char16_t* text) {
    SetString(text);
    return *this;
}

CMStr& CMStr::operator+=(const char16_t* text) {
    replace(m_length, 0, ViewOf(text));
    return *this;
}

bool CMStr::SetString(std::u16string_view text) { return replace(0, m_length, text); }

bool CMStr::replace(int32_t at, int32_t count, std::u16string_view text) {
    at = std::clamp(at, 0, m_length);
    count = std::clamp(count, 0, m_length - at);
    // 64 bits, so that the sum can't overflow before it is compared with kLongest. A text that
    // already has a buffer gets a sixteenth more: 1,600 units reserve room for 1,700.
    const int64_t length = int64_t{m_length} - count + static_cast<int64_t>(text.size());
    // Otherwise 0 >= 0 below would allocate a buffer for nothing.
    if (length == 0 && m_capacity == 0) return true;
    // Room for a few more edits, so that not each of them moves the whole document twice.
    if (length >= m_capacity && !(length < kLongest && reserve(int32_t(length + (m_capacity ? length / 16 : 0)))))
        return false;
    const auto inserted = static_cast<int32_t>(text.size());
    // The tail moves before the new text overwrites its place, and the ranges may overlap.
    // Replacing 2 units at 1 of "abcdef" by 4 moves "def" from 3 to 5, for a length of 8.
    std::memmove(m_text + at + inserted, m_text + at + count, (m_length - at - count) * sizeof(char16_t));
    if (inserted) std::memcpy(m_text + at, text.data(), inserted * sizeof(char16_t));
    m_length = static_cast<int32_t>(length);
    m_text[m_length] = 0;
    return true;
}

bool CMStr::resize(int32_t n) {
    if (n < 0 || !reserve(n)) return false;
    // Starts at the old terminator, up to the new one.
    if (n > m_length) std::fill(m_text + m_length, m_text + n, u'\0');
    m_text[n] = 0;
    m_length = n;
    return true;
}

int32_t CMStr::find(char16_t unit, int32_t start) const {
    if (start < 0 || start >= m_length) return -1;
    // npos turns into -1 in the cast.
    return static_cast<int32_t>(std::u16string_view(m_text, m_length).find(unit, start));
}

int32_t CMStr::find(const char16_t* text, int32_t start) const {
    if (start < 0 || start >= m_length) return -1;
    return static_cast<int32_t>(std::u16string_view(m_text, m_length).find(ViewOf(text), start));
}

bool CMStr::substr(int32_t start, int32_t count, char16_t* buffer, int32_t size) const {
    if (!buffer || size < 1) return false;
    // Done first, so that every later refusal leaves an empty text.
    buffer[0] = 0;
    if (start < 0 || start >= m_length || count < 1) return false;
    const int32_t n = std::min(count, m_length - start);
    // A part that just fills the buffer leaves no room for the terminator and is refused, not cut.
    if (n >= size) return false;
    std::copy_n(m_text + start, n, buffer);
    buffer[n] = 0;
    return true;
}

uint32_t CMStr::operator[](const CMStr&) const {
    uint32_t key = 0;
    // The argument plays no part. "ab" gives 0x61 + (0x62 << 8) = 0x6261; units above 0xFF run
    // into the next one's bits, so different texts can share a key.
    for (int32_t i = 0; i < std::min(m_length, 4); ++i) key += uint32_t{m_text[i]} << (8 * i);
    return key;
}
