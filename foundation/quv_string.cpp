#include "foundation/quv_string.h"

#include <algorithm>
#include <cstring>
#include <new>

#include "foundation/wide_string.h"
#include "platform/text.h"

namespace {

template <class Unit>
struct EmptyBlock {
    QuvHead head;
    Unit text[4 / sizeof(Unit)];
};
constinit EmptyBlock<char16_t> rgQuvInitDataW{{-1, 0, 0}, {}};
constinit EmptyBlock<char> rgQuvInitDataA{{-1, 0, 0}, {}};
static_assert(sizeof rgQuvInitDataW == 16 && sizeof rgQuvInitDataA == 16);

}  // namespace

constinit QuvHead* const _quvtmpDataNilW = &rgQuvInitDataW.head;
constinit char16_t* const _quvtmpPchNilW = rgQuvInitDataW.text;
constinit QuvHead* const _quvtmpDataNilA = &rgQuvInitDataA.head;
constinit char* const _quvtmpPchNilA = rgQuvInitDataA.text;

template <class Unit>
Unit* QuvText<Unit>::newBlock(int32_t n) {
    if (n <= 0) return nil();
    char* block = new char[sizeof(QuvHead) + (static_cast<size_t>(n) + 1) * sizeof(Unit)];
    Unit* text = reinterpret_cast<Unit*>(new (block) QuvHead{1, n, n} + 1);
    text[n] = 0;
    return text;
}

template <class Unit>
void QuvText<Unit>::deleteBlock(Unit* text) {
    delete[] reinterpret_cast<char*>(headOf(text));
}

template <class Unit>
void QuvText<Unit>::copyLocked(const QuvText& other) {
    m_text = nil();
    AssignCopy(other.GetLength(), other.m_text);
}

template <class Unit>
bool QuvText<Unit>::AllocBuffer(int32_t n) {
    Unit* old = m_text;
    m_text = newBlock(n);
    drop(old);
    return true;
}

template <class Unit>
void QuvText<Unit>::AssignCopy(int32_t n, const Unit* source) {
    if (!isShared() && n <= head()->capacity) {
        if (m_text == nil()) return;
        if (n <= 0) n = 0, source = m_text;
        // The source may be a part of this very text.
        std::memmove(m_text, source, n * sizeof(Unit));
        m_text[n] = 0;
        head()->length = n;
        return;
    }
    Unit* text = newBlock(n);
    if (n > 0) std::memcpy(text, source, n * sizeof(Unit));
    drop(m_text);
    m_text = text;
}

template <class Unit>
void QuvText<Unit>::ConcatInPlace(int32_t n, const Unit* source) {
    if (n <= 0) return;
    const int32_t length = GetLength();
    const int32_t total = length + n;
    if (!isShared() && total <= head()->capacity) {
        std::memmove(m_text + length, source, n * sizeof(Unit));
        m_text[total] = 0;
        head()->length = total;
        return;
    }
    Unit* text = newBlock(total);
    std::memcpy(text, m_text, length * sizeof(Unit));
    std::memcpy(text + length, source, n * sizeof(Unit));
    // Only now: the source may lie in the old block.
    drop(m_text);
    m_text = text;
}

template <class Unit>
Unit* QuvText<Unit>::Writable() {
    if (isShared()) {
        const QuvText keep(*this);
        AssignCopy(keep.GetLength(), keep.m_text);
    }
    return m_text;
}

template <class Unit>
Unit* QuvText<Unit>::GetBuffer(int32_t n) {
    if (!isShared() && n <= head()->capacity) return m_text;
    const int32_t length = GetLength();
    Unit* text = newBlock(std::max(n, length));
    if (text != nil()) {
        std::copy_n(m_text, length + 1, text);
        headOf(text)->length = length;
    }
    drop(m_text);
    return m_text = text;
}

template <class Unit>
void QuvText<Unit>::ReleaseBuffer(int32_t n) {
    Unit* text = Writable();
    if (text == nil()) return;
    Unit* const end = text + head()->capacity;
    Unit* const last = n < 0 ? std::find(text, end, Unit{}) : text + std::min(n, head()->capacity);
    *last = 0;
    head()->length = static_cast<int32_t>(last - text);
}

template class QuvText<char16_t>;
template class QuvText<char>;

CQuvStringW::CQuvStringW(const char16_t* text) : CQuvStringW(ViewOf(text)) {}

CQuvStringW::CQuvStringW(std::u16string_view text) { AssignCopy(static_cast<int32_t>(text.size()), text.data()); }

CQuvStringW::CQuvStringW(char16_t unit, int32_t count) {
    AllocBuffer(count);
    std::fill_n(Writable(), GetLength(), unit);
}

CQuvStringW& CQuvStringW::assignUtf8(const char* utf8) { return *this = toUtf16(utf8 ? utf8 : "").c_str(); }

CQuvStringW& CQuvStringW::operator=(const char16_t* text) {
    AssignCopy(quv_wcslen(text), text);
    return *this;
}

CQuvStringW& CQuvStringW::operator+=(const char16_t* text) {
    ConcatInPlace(quv_wcslen(text), text);
    return *this;
}

CQuvStringW& CQuvStringW::operator+=(const CQuvStringW& other) {
    ConcatInPlace(other.GetLength(), other);
    return *this;
}

CQuvStringW CQuvStringW::Mid(int32_t start, int32_t count) const {
    return CQuvStringW(View().substr(std::clamp(start, 0, GetLength()), std::max(count, 0)));
}

int32_t CQuvStringW::Compare(const char16_t* text) const { return MWCsCmp(*this, text ? text : u""); }
int32_t CQuvStringW::CompareNoCase(const char16_t* text) const { return MWCsICmp(*this, text ? text : u""); }

int32_t CQuvStringW::Find(const char16_t* needle) const {
    const size_t at = View().find(ViewOf(needle));
    return at == std::u16string_view::npos ? -1 : static_cast<int32_t>(at);
}

int32_t CQuvStringW::GetCString(char* buffer, int32_t size) const { return MUnicodeToUTF8(*this, buffer, size); }

CQuvStringA& CQuvStringA::operator=(const char16_t* text) {
    const std::string utf8 = toUtf8(ViewOf(text));
    AssignCopy(static_cast<int32_t>(utf8.size()), utf8.data());
    return *this;
}
