#pragma once

// The engine's string: one pointer to NUL-terminated UTF-16 units in a counted block that copies share.
// Whoever writes to a shared block copies it first. Copies may live in different threads; one string object
// belongs to one thread at a time.

#include <atomic>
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

// All texts that it takes are NUL-terminated; null counts as empty.
class CQuvStringW : public QuvText<char16_t> {
public:
    CQuvStringW() = default;
    CQuvStringW(const char16_t* text);
    explicit CQuvStringW(std::u16string_view text);
    CQuvStringW(const CQuvStringW&) = default;
    CQuvStringW(CQuvStringW&&) = default;

    CQuvStringW& operator=(const CQuvStringW&) = default;
    CQuvStringW& operator=(CQuvStringW&&) = default;
    CQuvStringW& operator=(const char16_t* text);
    CQuvStringW& operator+=(const char16_t* text);
    CQuvStringW& operator+=(const CQuvStringW& other);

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
};

// The same in 8 bits. It holds UTF-8, for interfaces that want it: `CQuvStringA(path)`.
class CQuvStringA : public QuvText<char> {
public:
    CQuvStringA() = default;
    explicit CQuvStringA(const char16_t* text) { *this = text; }
    CQuvStringA& operator=(const char16_t* text);
};
