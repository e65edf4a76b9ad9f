#include "imagelib/text/bidi.h"

#include <algorithm>
#include <new>
#include <string_view>

#include "imagelib/text/mirrored.h"
#include "imagelib/text/text.h"
#include "platform/platform.h"
#include "platform/result.h"

// The Unicode Bidirectional Algorithm (UAX #9) without isolates and pairs of brackets. A text is one paragraph.

struct MUBIDIRecord {
    MMemContext memory;
    char16_t* text;
    int32_t length;
    int32_t* classes;
    int32_t* levels;
    int32_t baseLevel;
};

namespace {

constexpr int kDeepestLevel = 61;

int directionOf(int level) { return level & 1 ? R : L; }

// What a state machine does with one unit. First the run that waits just before it gets a class, then the unit itself
// gets one, or joins the run.
constexpr int kNothing = -1;
constexpr int kEmbedding = -2;  // the direction of the level
struct Cell {
    int next = 0;
    int run = kNothing;
    int unit = kNothing;
    bool joins = false;
};

constexpr int readClass(std::string_view& text) {
    struct Name {
        std::string_view text;
        int number;
    };
    for (const Name& name :
         {Name{"ON", ON}, Name{"AN", AN}, Name{"EN", EN}, Name{"L", L}, Name{"R", R}, Name{"E", kEmbedding}})
        if (text.starts_with(name.text)) {
            text.remove_prefix(name.text.size());
            return name.number;
        }
    return kNothing;
}

// Cells as "next action", with "." for nothing, "X>" for the run, "=X" for the unit and "+" for one that joins.
template <size_t Count>
constexpr std::array<Cell, Count> row(std::string_view text) {
    std::array<Cell, Count> cells;
    for (Cell& cell : cells) {
        for (; text[0] >= '0' && text[0] <= '9'; text.remove_prefix(1)) cell.next = 10 * cell.next + (text[0] - '0');
        text.remove_prefix(1);
        cell.run = readClass(text);
        if (text.starts_with('>')) text.remove_prefix(1);
        if (text.starts_with('=')) {
            text.remove_prefix(1);
            cell.unit = readClass(text);
        }
        cell.joins = text.starts_with('+');
        text.remove_prefix(std::min(text.find_first_of("0123456789"), text.size()));
    }
    return cells;
}

// W1 to W7. Columns: ON, L, R, AN, EN, AL, NSM, CS, ES, ET.
constexpr std::array<Cell, 10> kWeak[] = {
    // 0: after AL
    row<10>("3 . | 2 . | 1 . | 8 . | 8 =AN | 0 =R | 0 =R | 3 =ON | 3 =ON | 3 =ON"),
    // 1: after R
    row<10>("4 . | 2 . | 1 . | 9 . | 10 =EN | 0 =R | 1 =R | 4 =ON | 4 =ON | 6 +"),
    // 2: after L
    row<10>("5 . | 2 . | 1 . | 11 . | 12 =L | 0 =R | 2 =L | 5 =ON | 5 =ON | 7 +"),
    // 3: AL, then neutral
    row<10>("3 . | 2 . | 1 . | 8 . | 8 =AN | 0 =R | 3 =ON | 3 =ON | 3 =ON | 3 =ON"),
    // 4: R, then neutral
    row<10>("4 . | 2 . | 1 . | 9 . | 10 =EN | 0 =R | 4 =ON | 4 =ON | 4 =ON | 6 +"),
    // 5: L, then neutral
    row<10>("5 . | 2 . | 1 . | 11 . | 12 =L | 0 =R | 5 =ON | 5 =ON | 5 =ON | 7 +"),
    // 6: ET after R
    row<10>("4 ON> | 2 ON> | 1 ON> | 9 ON> | 10 EN>=EN | 0 ON>=R | 6 + | 4 ON>=ON | 4 ON>=ON | 6 +"),
    // 7: ET after L
    row<10>("5 ON> | 2 ON> | 1 ON> | 11 ON> | 12 L>=L | 0 ON>=R | 7 + | 5 ON>=ON | 5 ON>=ON | 7 +"),
    // 8: number after AL
    row<10>("3 . | 2 . | 1 . | 8 . | 8 =AN | 0 =R | 8 =AN | 13 + | 3 =ON | 3 =ON"),
    // 9: AN after R
    row<10>("4 . | 2 . | 1 . | 9 . | 10 =EN | 0 =R | 9 =AN | 14 + | 4 =ON | 6 +"),
    // 10: EN after R
    row<10>("4 . | 2 . | 1 . | 9 . | 10 =EN | 0 =R | 10 =EN | 15 + | 15 + | 18 =EN"),
    // 11: AN after L
    row<10>("5 . | 2 . | 1 . | 11 . | 12 =L | 0 =R | 11 =AN | 16 + | 5 =ON | 7 +"),
    // 12: EN after L
    row<10>("5 . | 2 . | 1 . | 11 . | 12 =L | 0 =R | 12 =L | 17 + | 17 + | 19 =L"),
    // 13: CS after number after AL
    row<10>("3 ON> | 2 ON> | 1 ON> | 8 AN> | 8 AN>=AN | 0 ON>=R | 3 ON>=ON | 3 ON>=ON | 3 ON>=ON | 3 ON>=ON"),
    // 14: CS after AN after R
    row<10>("4 ON> | 2 ON> | 1 ON> | 9 AN> | 10 ON>=EN | 0 ON>=R | 4 ON>=ON | 4 ON>=ON | 4 ON>=ON | 6 ON>+"),
    // 15: CS or ES after EN after R
    row<10>("4 ON> | 2 ON> | 1 ON> | 9 ON> | 10 EN>=EN | 0 ON>=R | 4 ON>=ON | 4 ON>=ON | 4 ON>=ON | 6 ON>+"),
    // 16: CS after AN after L
    row<10>("5 ON> | 2 ON> | 1 ON> | 11 AN> | 12 ON>=L | 0 ON>=R | 5 ON>=ON | 5 ON>=ON | 5 ON>=ON | 7 ON>+"),
    // 17: CS or ES after EN after L
    row<10>("5 ON> | 2 ON> | 1 ON> | 11 ON> | 12 L>=L | 0 ON>=R | 5 ON>=ON | 5 ON>=ON | 5 ON>=ON | 7 ON>+"),
    // 18: ET after EN after R
    row<10>("4 . | 2 . | 1 . | 9 . | 10 =EN | 0 =R | 18 =EN | 4 =ON | 4 =ON | 18 =EN"),
    // 19: ET after EN after L
    row<10>("5 . | 2 . | 1 . | 11 . | 12 =L | 0 =R | 19 =L | 5 =ON | 5 =ON | 19 =L"),
};

// N1 and N2. Columns: ON, L, R, AN, EN.
constexpr std::array<Cell, 5> kNeutral[] = {
    // 0: after R, or AN or EN in states 0 and 2
    row<5>("2 + | 1 . | 0 . | 0 . | 0 ."),
    // 1: after L, or EN in states 1, 3, 4 and 5
    row<5>("3 + | 1 . | 0 . | 4 . | 1 =L"),
    // 2: neutrals after state 0
    row<5>("2 + | 1 E> | 0 R> | 0 R> | 0 R>"),
    // 3: neutrals after state 1
    row<5>("3 + | 1 L> | 0 E> | 4 E> | 1 L>=L"),
    // 4: AN after L
    row<5>("5 + | 1 . | 0 . | 4 . | 1 =L"),
    // 5: neutrals after state 4
    row<5>("5 + | 1 E> | 0 R> | 4 R> | 1 E>"),
};

class Resolver {
public:
    explicit Resolver(MUBIDIRecord& record)
        : m_classes(record.classes), m_levels(record.levels), m_length(record.length), m_baseLevel(record.baseLevel) {}

    void resolve() {
        resolveExplicit(0, m_baseLevel, kNothing, 0);
        resolveWeak();
        resolveNeutral();
        for (int i = 0; i < m_length; ++i) m_levels[i] += raiseOf(m_classes[i], m_levels[i]);
    }

private:
    // X1 to X9, from `i` on, until the control that ends this level. Answers where the level around it goes on.
    int resolveExplicit(int i, int level, int override, int nesting) {
        const int nestingAtStart = nesting;
        while (i < m_length) {
            const int kind = m_classes[i];
            m_levels[i] = level;
            if (kind == LRE || kind == LRO || kind == RLE || kind == RLO) {
                m_classes[i] = BN;
                const bool toRight = kind == LRE || kind == LRO;
                const int inner = toRight ? (level + 2) & ~1 : (level + 1) | 1;
                if (inner > kDeepestLevel) {
                    ++nesting;
                    ++i;
                    continue;
                }
                m_levels[i] = inner;
                const int innerOverride = kind == LRO ? int{L} : kind == RLO ? int{R} : kNothing;
                i = resolveExplicit(i + 1, inner, innerOverride, nesting + 1);
                continue;
            }
            ++i;
            if (kind == PDF) {
                m_classes[i - 1] = BN;
                if (nesting == 0) continue;
                if (nesting == nestingAtStart) return i;
                --nesting;
            } else if (kind != BN && override != kNothing) {
                m_classes[i - 1] = override;
            }
        }
        return i;
    }

    // The units from `end - m_waiting` on.
    void closeRun(int run, int end, int level) {
        if (run == kNothing) return;
        std::fill(m_classes + end - m_waiting, m_classes + end, run == kEmbedding ? directionOf(level) : run);
        m_waiting = 0;
    }
    void apply(const Cell& cell, int i, int level) {
        closeRun(cell.run, i, level);
        if (cell.unit != kNothing) m_classes[i] = cell.unit;
        if (cell.joins) ++m_waiting;
    }

    void resolveWeak() {
        int state = m_baseLevel & 1 ? 1 : 2;
        int level = m_baseLevel;
        m_waiting = 0;
        for (int i = 0; i < m_length; ++i) {
            if (m_classes[i] == BN) {
                // Controls only show where levels meet: there the last one stands for the end of the run.
                m_levels[i] = level;
                if (i + 1 == m_length && level != m_baseLevel) {
                    m_classes[i] = directionOf(level);
                } else if (i + 1 < m_length && m_classes[i + 1] != BN && m_levels[i + 1] != level) {
                    m_levels[i] = std::max(level, m_levels[i + 1]);
                    m_classes[i] = directionOf(m_levels[i]);
                    level = m_levels[i + 1];
                } else {
                    if (m_waiting) ++m_waiting;
                    continue;
                }
            }
            const Cell& cell = kWeak[state][m_classes[i]];
            apply(cell, i, level);
            state = cell.next;
        }
        closeRun(kWeak[state][directionOf(level)].run, m_length, level);
    }

    void resolveNeutral() {
        int state = m_baseLevel & 1 ? 0 : 1;
        int level = m_baseLevel;
        m_waiting = 0;
        for (int i = 0; i < m_length; ++i) {
            if (m_classes[i] == BN) {
                if (m_waiting) ++m_waiting;
                continue;
            }
            const Cell& cell = kNeutral[state][m_classes[i]];
            apply(cell, i, level);
            state = cell.next;
            level = m_levels[i];
        }
        closeRun(kNeutral[state][directionOf(level)].run, m_length, level);
    }

    // I1 and I2.
    static int raiseOf(int kind, int level) {
        if (kind == BN) return 0;
        if (level & 1) return kind == R ? 0 : 1;
        return kind == L ? 0 : kind == R ? 1 : 2;
    }

    int32_t* const m_classes;
    int32_t* const m_levels;
    const int m_length;
    const int m_baseLevel;
    int m_waiting = 0;
};

int findBaseLevel(const int32_t* classes, int length) {
    for (int i = 0; i < length; ++i) {
        if (classes[i] == L) return 0;
        if (classes[i] == R || classes[i] == AL) return 1;
    }
    return 0;
}

// L1: blanks at the end of a line, or before a tab, lie in the direction of the text.
void levelBlanks(MUBIDIRecord& record, int start, int end) {
    int waiting = 0, previous = record.baseLevel;
    const auto settle = [&](int behind) {
        std::fill(record.levels + behind - waiting, record.levels + behind, record.baseLevel);
        waiting = 0;
    };
    for (int i = start; i < end; ++i) {
        switch (record.classes[i]) {
            case S:
            case B:
                ++waiting;
                settle(i + 1);
                previous = record.baseLevel;
                break;
            case BN:
            case LRE:
            case RLE:
            case LRO:
            case RLO:
            case PDF:
                record.levels[i] = previous;
                ++waiting;
                break;
            case WS:
                ++waiting;
                previous = record.levels[i];
                break;
            default:
                waiting = 0;
                previous = record.levels[i];
        }
    }
    settle(end);
}

// L2, for the units from `start` on that lie at this level or above. Answers where they end.
int reverseFrom(MUBIDIRecord& record, int start, int end, int level, bool reverses) {
    reverses = reverses || level & 1;
    int i = start;
    while (i < end && record.levels[i] >= level)
        i = record.levels[i] > level ? reverseFrom(record, i, end, level + 1, reverses) : i + 1;
    if (reverses) std::reverse(record.text + start, record.text + i);
    return i;
}

void release(MUBIDIRecord& record) {
    MMemFree(record.memory, record.text);
    MMemFree(record.memory, record.classes);
    MMemFree(record.memory, record.levels);
    record = {record.memory, nullptr, 0, nullptr, nullptr, 0};
}

constexpr int kFromText = -1;

Result setText(MUBIDIRecord* record, const char16_t* text, int baseLevel) {
    if (!record) return kBadArgument;
    release(*record);
    const size_t length = text ? std::u16string_view(text).size() : 0;
    if (length == 0 || length > 0x7FFFFFFF / sizeof(int32_t)) return kBadArgument;
    record->text = static_cast<char16_t*>(MMemAlloc(record->memory, (length + 1) * sizeof(char16_t)));
    record->classes = static_cast<int32_t*>(MMemAlloc(record->memory, length * sizeof(int32_t)));
    record->levels = static_cast<int32_t*>(MMemAlloc(record->memory, length * sizeof(int32_t)));
    if (!record->text || !record->classes || !record->levels) {
        release(*record);
        return kNoMemory;
    }
    std::copy_n(text, length + 1, record->text);
    record->length = static_cast<int32_t>(length);
    std::transform(text, text + length, record->classes, [](char16_t unit) {
        const int kind = bidiClassOf(unit);
        return kind == S || kind == WS ? int{ON} : kind == B ? int{BN} : kind;
    });
    record->baseLevel = baseLevel == kFromText ? findBaseLevel(record->classes, record->length) : baseLevel;
    Resolver(*record).resolve();
    std::transform(text, text + length, record->classes, bidiClassOf);
    return kOk;
}

}  // namespace

// L4.
void mirrorBrackets(MUBIDIRecord& record) {
    for (int i = 0; i < record.length; ++i)
        if (directionOf(record.levels[i]) == R) record.text[i] = mirrored(record.text[i]);
}

extern "C" {

uint32_t MUBIDI_Create(MMemContext memory, MUBIDIHandle* handle) {
    if (!handle) return kBadArgument;
    void* block = MMemAlloc(memory, sizeof(MUBIDIRecord));
    if (!block) return kNoMemory;
    *handle = new (block) MUBIDIRecord{memory, nullptr, 0, nullptr, nullptr, 0};
    return kOk;
}

uint32_t MUBIDI_SetText(MUBIDIHandle handle, const MWChar* text) { return setText(handle, text, kFromText); }

uint32_t MUBIDI_SetTextEx(MUBIDIHandle handle, const MWChar* text, uint32_t baseLevel) {
    if (baseLevel > 1) {
        if (handle) release(*handle);
        return kBadArgument;
    }
    return setText(handle, text, static_cast<int>(baseLevel));
}

uint32_t MUBIDI_GetReorderText(MUBIDIHandle handle, MWChar** text) {
    if (!handle || !text) return kBadArgument;
    constexpr char16_t kLineEnd = 0x15;
    for (int start = 0; start < handle->length;) {
        int end = start;
        while (end < handle->length && handle->text[end] != kLineEnd) ++end;
        end = std::min(end + 1, handle->length);
        levelBlanks(*handle, start, end);
        reverseFrom(*handle, start, end, handle->baseLevel, false);
        start = end;
    }
    *text = handle->text;
    return kOk;
}

void MUBIDI_Destroy(MUBIDIHandle handle) {
    if (!handle) return;
    release(*handle);
    MMemFree(handle->memory, handle);
}
}
