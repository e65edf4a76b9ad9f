#pragma once

// The engine's string: one pointer to NUL-terminated UTF-16 units in a counted block that copies share.
// Whoever writes to a shared block copies it first. Copies may live in different threads; one string object
// belongs to one thread at a time.

#include <atomic>
#include <concepts>
#include <cstdint>
#include <string_view>

// Stands right before the text.
struct QuvHead {
    std::atomic<int32_t> count;  // strings that share the block; negative: locked, its text is copied instead
    int32_t length;
    int32_t capacity;
};
static_assert(sizeof(QuvHead) == 12);

// Null counts as the empty text.
inline std::u16string_view ViewOf(const char16_t* text) {
    return text ? std::u16string_view(text) : std::u16string_view();
}

// What empty strings point to. Constant-initialised, since other files' static strings use it while loading.
extern QuvHead* const _quvtmpDataNilW;
extern char16_t* const _quvtmpPchNilW;
extern QuvHead* const _quvtmpDataNilA;
extern char* const _quvtmpPchNilA;

// The rules of the block, for both widths.
template <class Unit>
class QuvText {
public:
    QuvText() : m_text(nil()) {}
    QuvText(const QuvText& other) : m_text(other.m_text) {
        if (head()->count.load(std::memory_order_relaxed) < 0)
            copyLocked(other);
        else
            head()->count.fetch_add(1, std::memory_order_relaxed);
    }
    QuvText(QuvText&& other) noexcept : m_text(other.m_text) { other.m_text = nil(); }
    ~QuvText() { drop(m_text); }

    int32_t GetLength() const { return head()->length; }
    bool IsEmpty() const { return GetLength() == 0; }
    // Valid until this string changes.
    operator const Unit*() const { return m_text; }
    operator std::basic_string_view<Unit>() const { return View(); }
    std::basic_string_view<Unit> View() const { return {m_text, static_cast<size_t>(GetLength())}; }

    // A fresh block of n units for the caller to fill, in place of the text.
    bool AllocBuffer(int32_t n);
    void AssignCopy(int32_t n, const Unit* source);
    void ConcatInPlace(int32_t n, const Unit* source);
    // Leaves the string empty.
    void Release() {
        drop(m_text);
        m_text = nil();
    }
    // The text for writing in place, of unchanged length; a shared block is copied first.
    Unit* Writable();
    // The same with room for at least n units. ReleaseBuffer then sets the length; -1 takes it from the terminator.
    Unit* GetBuffer(int32_t n);
    void ReleaseBuffer(int32_t n = -1);
    void Empty() { Release(); }

    const Unit* c_str() const { return m_text; }
    const QuvHead* GetData() const { return head(); }
    // The index lies below the length.
    Unit GetAt(int32_t index) const { return m_text[index]; }
    void SetAt(int32_t index, Unit unit) { Writable()[index] = unit; }

protected:
    QuvText& operator=(const QuvText& other) {
        if (m_text == other.m_text) return *this;
        QuvText copy(other);
        return *this = static_cast<QuvText&&>(copy);
    }
    QuvText& operator=(QuvText&& other) noexcept {
        Unit* old = m_text;
        m_text = other.m_text;
        other.m_text = old;
        return *this;
    }

private:
    static Unit* nil();
    static QuvHead* headOf(Unit* text) { return reinterpret_cast<QuvHead*>(text) - 1; }
    static Unit* newBlock(int32_t n);
    static void deleteBlock(Unit* text);
    static void drop(Unit* text) {
        if (text != nil() && headOf(text)->count.fetch_sub(1, std::memory_order_acq_rel) <= 1) deleteBlock(text);
    }
    QuvHead* head() const { return headOf(m_text); }
    // Acquire, so that this thread's writes come after the last reads of whoever shared the block.
    bool isShared() const { return head()->count.load(std::memory_order_acquire) >= 2; }
    void copyLocked(const QuvText& other);

    Unit* m_text;
};

template <>
inline char16_t* QuvText<char16_t>::nil() {
    return _quvtmpPchNilW;
}
template <>
inline char* QuvText<char>::nil() {
    return _quvtmpPchNilA;
}
extern template class QuvText<char16_t>;
extern template class QuvText<char>;

// One unit. A char stands for the unit of the same number.
template <class Unit>
concept QuvUnit = std::same_as<Unit, char16_t> || std::same_as<Unit, char>;

// All texts that it takes are NUL-terminated; null counts as empty.
class CQuvStringW : public QuvText<char16_t> {
public:
    CQuvStringW() = default;
    CQuvStringW(const char16_t* text);
    explicit CQuvStringW(std::u16string_view text);
    // Exactly so many units, zeros among them.
    CQuvStringW(const char16_t* text, int32_t length) { AssignCopy(length, text); }
    CQuvStringW(char16_t unit, int32_t count);
    // The 8-bit forms are templates, so that a plain null is not ambiguous.
    template <std::same_as<char> Byte>
    explicit CQuvStringW(const Byte* utf8) {
        assignUtf8(utf8);
    }
    CQuvStringW(const CQuvStringW&) = default;
    CQuvStringW(CQuvStringW&&) = default;

    CQuvStringW& operator=(const CQuvStringW&) = default;
    CQuvStringW& operator=(CQuvStringW&&) = default;
    CQuvStringW& operator=(const char16_t* text);
    template <std::same_as<char> Byte>
    CQuvStringW& operator=(const Byte* utf8) {
        return assignUtf8(utf8);
    }
    template <QuvUnit Unit>
    CQuvStringW& operator=(Unit unit) {
        return *this = CQuvStringW(widen(unit), 1);
    }
    template <QuvUnit Unit>
    CQuvStringW& operator+=(Unit unit) {
        const char16_t wide = widen(unit);
        ConcatInPlace(1, &wide);
        return *this;
    }
    CQuvStringW& operator+=(const char16_t* text);
    CQuvStringW& operator+=(const CQuvStringW& other);

    friend CQuvStringW operator+(CQuvStringW a, const CQuvStringW& b) { return a += b; }
    friend CQuvStringW operator+(CQuvStringW a, const char16_t* b) { return a += b; }
    friend CQuvStringW operator+(const char16_t* a, const CQuvStringW& b) { return CQuvStringW(a) += b; }
    template <QuvUnit Unit>
    friend CQuvStringW operator+(CQuvStringW a, Unit b) {
        return a += b;
    }
    template <QuvUnit Unit>
    friend CQuvStringW operator+(Unit a, const CQuvStringW& b) {
        return CQuvStringW(widen(a), 1) += b;
    }

    // Starts and counts are cut to the text.
    CQuvStringW Mid(int32_t start, int32_t count = INT32_MAX) const;
    CQuvStringW Left(int32_t count) const { return Mid(0, count); }
    CQuvStringW Right(int32_t count) const { return count < 1 ? CQuvStringW() : Mid(GetLength() - count); }
    // Below, at or above 0. The second one folds a to z.
    int32_t Compare(const char16_t* text) const;
    int32_t CompareNoCase(const char16_t* text) const;

    // Index of the first occurrence, or -1. An empty needle is found at 0.
    int32_t Find(const char16_t* needle) const;
    // UTF-8 into a buffer of size bytes, terminated and cut at a whole character. Answers the bytes of text.
    int32_t GetCString(char* buffer, int32_t size) const;

    // Unit by unit, without regard to language.
    friend bool operator==(const CQuvStringW& a, const CQuvStringW& b) { return a.View() == b.View(); }
    friend bool operator==(const CQuvStringW& a, const char16_t* b) { return a.View() == ViewOf(b); }
    friend bool operator<(const CQuvStringW& a, const CQuvStringW& b) { return a.View() < b.View(); }
    friend bool operator<(const CQuvStringW& a, const char16_t* b) { return a.View() < ViewOf(b); }
    friend bool operator<(const char16_t* a, const CQuvStringW& b) { return ViewOf(a) < b.View(); }

private:
    static char16_t widen(char16_t unit) { return unit; }
    static char16_t widen(char unit) { return static_cast<unsigned char>(unit); }
    CQuvStringW& assignUtf8(const char* utf8);
};

// The same in 8 bits. It holds UTF-8, for interfaces that want it: `CQuvStringA(path)`.
class CQuvStringA : public QuvText<char> {
public:
    CQuvStringA() = default;
    explicit CQuvStringA(const char16_t* text) { *this = text; }
    CQuvStringA& operator=(const char16_t* text);
};
