#pragma once

// The layout text holds the whole tree as items `key{content}`. A content is more items, or one value:
//
//   #960        an integer, or the id of a text, path, font or blob
//   #ff8000     a colour
//   ~f03f       a double: its bytes, lowest first, without leading zeros
//   Page01      a name
//
// Files written by hand may have white space anywhere, and quotes around a name that is to keep it.

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

#include "document/file/keys.h"

namespace ProjectEngine {

// Reads. Whatever is malformed answers false, and there is no way on from there.
class CZUILayoutParser {
public:
    // The text must outlive this object.
    explicit CZUILayoutParser(std::string_view text);
    CZUILayoutParser(const CZUILayoutParser&) = delete;
    CZUILayoutParser& operator=(const CZUILayoutParser&) = delete;

    // A key with its opening brace.
    bool GetKey(Key& key);
    // Takes a closing brace if one comes next.
    bool IsEndBracket() { return take('}'); }

    // These read a content with its closing brace.
    bool GetLong(int32_t& value);
    // One that is not finite counts as absent.
    bool GetDouble(std::optional<double>& value);
    bool GetID(std::string& name, size_t longest);
    bool SkipContent();
    // `readContent(key)` reads the content of each item.
    template <class ReadContent>
    bool readItems(ReadContent readContent) {
        for (Key key; !IsEndBracket();)
            if (!GetKey(key) || !readContent(key)) return false;
        return true;
    }

    using Position = std::string_view;
    Position position() const { return m_rest; }
    void goBackTo(Position earlier) { m_rest = earlier; }

private:
    bool take(char wanted) {
        if (m_rest.empty() || m_rest.front() != wanted) return false;
        m_rest.remove_prefix(1);
        return true;
    }
    std::optional<uint64_t> readDigits(char mark, size_t most);

    std::string m_filtered;
    std::string_view m_rest;
};

constexpr uint32_t storedColour(uint32_t colour) { return colour & 0xFFFFFF; }

// Writes.
class LayoutPrinter {
public:
    // An item that holds more items. Its brace closes when this goes.
    class [[nodiscard]] Item {
    public:
        Item(LayoutPrinter& printer, Key key) : m_printer(printer) { printer.open(key); }
        ~Item() { m_printer.m_text += '}'; }
        Item(const Item&) = delete;
        Item& operator=(const Item&) = delete;

    private:
        LayoutPrinter& m_printer;
    };

    Item item(Key key) { return Item(*this, key); }
    void integer(Key key, int32_t value);
    void colour(Key key, uint32_t value);
    // One that is not finite is left out.
    void real(Key key, double value);
    void name(Key key, std::string_view value);

    const std::string& layoutText() const { return m_text; }

private:
    void open(Key key);
    void digits(Key key, char mark, uint64_t value, int fewest);

    std::string m_text;
};

}  // namespace ProjectEngine
