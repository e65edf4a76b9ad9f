#pragma once

// Each kind of node states its keys once, in writing order, as a function with one row for each key:
//
//   keys.flag(ZUI_KEY_VISIBLE_W, values.visible, kNew.visible);
//   keys.number(ZUI_KEY_FILTER_W, values.filter, values.filter > 0);
//
// A save passes through it once, and every row whose condition holds is written. A load passes through it for each key
// that it meets, and the first row with that key reads the content. So the two directions cannot drift apart.

#include <optional>

#include "document/file/reader.h"
#include "document/file/writer.h"
#include "document/records.h"

namespace ProjectEngine {

inline constexpr bool kAlways = true;
inline constexpr bool kNever = false;

class KeyPass {
public:
    // Writes the keys of a node whose nearest page has this mode.
    KeyPass(CZuiSave& saver, ScalMode pageMode) : m_saver(&saver), m_pageMode(pageMode) {}

    // Reads the content of one key by its row among `rows(KeyPass&)`, or skips it.
    template <class Rows>
    static bool readKey(CPrjParser& parser, Key key, Rows&& rows) {
        KeyPass pass(parser, key);
        rows(pass);
        return pass.m_wasRead ? *pass.m_wasRead : parser.SkipContent();
    }
    // All keys up to the closing brace.
    template <class Rows>
    static bool readKeys(CPrjParser& parser, Rows&& rows) {
        return parser.readItems([&](Key key) { return readKey(parser, key, rows); });
    }

    // Null while reading. What costs time or has effects is done only behind this test.
    CZuiSave* saver() const { return m_saver; }
    // For a key that also says something by being there.
    bool isReading(Key key) const { return m_parser && key == m_key; }
    // Only the conditions for writing may ask.
    ScalMode pageMode() const { return m_pageMode; }

    // Any row: `write(CZuiSave&)` writes the whole item, `read(CPrjParser&)` its content.
    template <class Write, class Read>
    void row(Key key, bool written, Write write, Read read) {
        if (m_saver && written) write(*m_saver);
        this->read(key, read);
    }
    // A row that is only read.
    template <class Read>
    void read(Key key, Read read) {
        if (isReading(key) && !m_wasRead) m_wasRead = read(*m_parser);
    }

    // An integer that stands for something else; `take(int32_t)` gets one that was read.
    template <class Take>
    void code(Key key, int32_t value, bool written, Take take) {
        const auto read = [&](CPrjParser& parser) {
            int32_t stored = 0;
            if (!parser.GetLong(stored)) return false;
            take(stored);
            return true;
        };
        row(
            key, written, [&](CZuiSave& saver) { saver.integer(key, value); }, read);
    }

    // Of any integer or enumeration; a narrow one takes the low bits.
    template <class Number>
    void number(Key key, Number& value, bool written) {
        code(key, static_cast<int32_t>(value), written, [&](int32_t stored) { value = static_cast<Number>(stored); });
    }
    void flag(Key key, bool& value, bool usual) { number(key, value, value != usual); }

    void colour(Key key, uint32_t& value, bool written) {
        if (m_saver && written) m_saver->colour(key, value);
        number(key, value, kNever);
    }

    void real(Key key, double& value, bool written) {
        const auto read = [&](CPrjParser& parser) {
            std::optional<double> stored;
            if (!parser.GetDouble(stored)) return false;
            value = stored.value_or(value);
            return true;
        };
        row(
            key, written, [&](CZuiSave& saver) { saver.real(key, value); }, read);
    }

    void text(Key key, CQuvStringW& value, bool written) {
        row(
            key, written, [&](CZuiSave& saver) { saver.integer(key, saver.AddText(value)); },
            [&](CPrjParser& parser) { return parser.readText(value); });
    }

    // An item with keys of its own. `rows` runs only when the item is written or read.
    template <class Rows>
    void nested(Key key, bool written, Rows rows) {
        const auto write = [&](CZuiSave& saver) {
            const auto item = saver.item(key);
            rows(*this);
        };
        row(key, written, write, [&](CPrjParser& parser) { return readKeys(parser, rows); });
    }

private:
    KeyPass(CPrjParser& parser, Key key) : m_parser(&parser), m_key(key) {}

    CZuiSave* m_saver = nullptr;
    ScalMode m_pageMode = kScaleFixed;

    CPrjParser* m_parser = nullptr;
    Key m_key = 0;
    std::optional<bool> m_wasRead;  // nothing until a row takes the key
};

}  // namespace ProjectEngine
