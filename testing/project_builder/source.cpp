// From a source to the layout text: comments, white space, macros.

#include <algorithm>

#include "testing/project_builder.h"
#include "testing/project_builder/markers.h"

namespace builder {
namespace {

bool isBlank(char c) { return c == ' ' || c == '\t' || c == '\r' || c == '\n'; }
// Setting bit 32 folds capitals onto small letters: 'A' is 65, and 65 | 32 is 97, 'a'. The
// neighbours '@' and '[' become 96 and 123, just outside the range.
bool isLetter(char c) { return (c | 32) >= 'a' && (c | 32) <= 'z'; }
bool isWordCharacter(char c) { return isLetter(c) || (c >= '0' && c <= '9') || c == '_'; }

// Takes a text from its front, in pieces that belong together.
struct Scanner {
    std::string_view rest;
    bool openString = false;

    // substr() cuts the count to what is left, so npos from a find() without a match takes the
    // whole rest.
    std::string_view take(size_t count) {
        const std::string_view taken = rest.substr(0, count);
        rest.remove_prefix(taken.size());
        return taken;
    }
    std::string_view word() { return take(std::ranges::find_if_not(rest, isWordCharacter) - rest.begin()); }

    // A string with its quotes, a backslash with what it protects, or one character. Blanks and comments give " ".
    std::string_view piece() {
        if (rest.starts_with('"')) return string();
        // The line break itself stays and comes out as the next blank piece.
        if (rest.starts_with("//")) return take(rest.find('\n')), " ";
        if (isBlank(rest[0])) return take(1), " ";
        // A pair such as \} comes out as one piece, so that nobody who compares pieces with "}"
        // counts it as a brace. A backslash before @ stays alone, and the marker behind it still
        // works.
        return take(rest[0] == '\\' && rest.size() > 1 && !isBlank(rest[1]) && rest[1] != '@' ? 2 : 1);
    }
    std::string_view string() {
        size_t end = 1;
        while (end < rest.size() && rest[end] != '"') end += rest[end] == '\\' ? 2 : 1;
        // The mark stays set once an end of text is reached inside a string. take() gives what
        // there is, even when a last backslash has moved the end beyond the text.
        openString |= end >= rest.size();
        return take(end + 1);
    }

    // Splits at the commas outside inner brackets and strings: (x{1,2}, "b,)") gives two
    // arguments. Nothing comes back when there is no bracket at the front or the text ends before
    // the closing one.
    std::optional<Arguments> arguments() {
        if (take(1) != "(") return std::nullopt;
        Arguments found(1);
        for (int depth = 0; !rest.empty();) {
            const std::string_view next = piece();
            std::string& last = found.back();
            if (depth > 0 || (next != "," && next != ")")) {
                depth += (next == "(" || next == "{") - (next == ")" || next == "}");
                // A stray } would lead to -1, and the next opening bracket would then count as
                // depth 0 and let its commas split.
                depth = std::max(depth, 0);
                if (next != " " || !last.empty()) last += next;
                continue;
            }
            last.erase(last.find_last_not_of(' ') + 1);
            // () and ( ) mean no arguments, not one empty argument. (a,) still gives two, the
            // second one empty.
            if (next == ")") return found.size() == 1 && last.empty() ? Arguments() : found;
            found.emplace_back();
        }
        return std::nullopt;
    }
};

struct Macro {
    Arguments parameters;
    std::string body;

    // Needs as many arguments as there are parameters, which marker() checks first. What is put in
    // is not searched for further $ signs, and a $ before an unknown name stays: with the
    // parameter a, $ab remains $ab.
    std::string with(const Arguments& arguments) const {
        std::string text;
        for (Scanner in{body}; !in.rest.empty();) {
            text += in.take(in.rest.find('$'));
            const std::string_view dollar = in.take(1), name = in.word();
            const auto parameter = std::ranges::find(parameters, name);
            if (parameter != parameters.end())
                text += arguments[parameter - parameters.begin()];
            else
                text.append(dollar).append(name);
        }
        return text;
    }
};

class Expander {
public:
    // All the work is done here; the other public methods only report it. The source has to
    // outlive the object, which keeps just a view of it.
    explicit Expander(std::string_view source) : m_source(source) { read(source, 0); }

    std::string error() const { return m_markers.error.empty() ? "" : at(m_position, m_markers.error); }
    std::string braceError() const {
        if (m_strayBrace) return at(*m_strayBrace, "this } closes nothing");
        return m_openBraces.empty() ? "" : at(m_openBraces.back(), "this { is never closed");
    }
    const Contents& contents() const { return m_markers.contents; }

private:
    // Bodies name earlier macros only, but an argument can smuggle a name in.
    static constexpr int kDeepest = 64;

    // Reads the source at depth 0 and each expanded body one level deeper, until the text ends or
    // an error is set. Blank pieces are dropped, so white space survives only inside strings.
    void read(std::string_view text, int depth) {
        if (depth > kDeepest) return fail("macros call each other without end");
        for (Scanner in{text}; !in.rest.empty() && m_markers.error.empty();) {
            // Set at depth 0 only: a fault or a brace inside an expansion is reported at the
            // marker in the source that led to it.
            if (depth == 0) m_position = text.size() - in.rest.size();
            const std::string_view piece = in.piece();
            if (piece == "@")
                marker(in, depth);
            else if (piece != " ")
                copy(piece);
            // Comes after marker() on purpose. For @t("open) the string swallows the closing
            // bracket and marker() complains about missing brackets; this replaces that with the
            // real cause.
            if (in.openString) m_markers.error = "a string is not closed";
        }
    }

    // Only a piece that is exactly one brace counts, so braces in strings or behind a backslash
    // don't. Of several stray ones the first is kept.
    void copy(std::string_view piece) {
        m_markers.contents.layout += piece;
        if (piece == "{") m_openBraces.push_back(m_position);
        if (piece != "}") return;
        if (!m_openBraces.empty())
            m_openBraces.pop_back();
        else if (!m_strayBrace)
            m_strayBrace = m_position;
    }

    void marker(Scanner& in, int depth) {
        const std::string name(in.word());
        if (name == "def") return define(in);
        if (!knows(name)) return fail("unknown marker @" + name);
        const auto macro = m_macros.find(name);
        // A macro may be used without brackets and then has no arguments; if it has parameters,
        // the count below doesn't match and fails. Built-in markers must have brackets.
        const bool bare = macro != m_macros.end() && !in.rest.starts_with('(');
        const std::optional<Arguments> arguments = bare ? Arguments() : in.arguments();
        if (!arguments) return fail("@" + name + " needs its arguments in round brackets");
        if (macro == m_macros.end())
            m_markers.contents.layout += m_markers.expand(name, *arguments);
        else if (arguments->size() != macro->second.parameters.size())
            fail("@" + name + " takes " + std::to_string(macro->second.parameters.size()) + " arguments");
        else
            read(macro->second.with(*arguments), depth + 1);
    }

    // Stores the body unexpanded, with comments and blanks reduced to single spaces and strings
    // kept whole, so an @end inside a string doesn't end it.
    void define(Scanner& in) {
        while (!in.rest.empty() && isBlank(in.rest[0])) in.take(1);
        const std::string name(in.word());
        if (name == "def" || name == "end" || knows(name)) return fail("the name @" + name + " is taken");
        const std::optional<Arguments> parameters = in.rest.starts_with('(') ? in.arguments() : Arguments();
        if (name.empty() || !parameters) return fail("@def needs a name, and its parameters in round brackets");
        Macro macro{*parameters, {}};
        while (!in.rest.empty()) {
            const std::string_view piece = in.piece(), used = piece == "@" ? in.word() : "";
            // The name becomes known only here, after its body has been checked, so a body can't
            // name its own macro.
            if (used == "end") return void(m_macros.emplace(name, std::move(macro)));
            if (!used.empty() && !knows(std::string(used))) return fail("unknown marker @" + std::string(used));
            macro.body.append(piece).append(used);
        }
        fail("@def " + name + " has no @end");
    }

    bool knows(const std::string& name) const { return Markers::knows(name) || m_macros.contains(name); }
    void fail(std::string reason) { m_markers.error = std::move(reason); }
    std::string at(size_t position, const std::string& reason) const {
        return "line " + std::to_string(std::ranges::count(m_source.substr(0, position), '\n') + 1) + ": " + reason;
    }

    std::string_view m_source;
    size_t m_position = 0;  // of the piece of the source that is being read or expanded
    Markers m_markers;
    std::map<std::string, Macro> m_macros;
    // A stack: each } removes the latest entry, and what remains at the end was never closed.
    std::vector<size_t> m_openBraces;
    std::optional<size_t> m_strayBrace;
};

}  // namespace
}  // namespace builder

BuiltProject buildProject(std::string_view source) {
    // The result holds either bytes or an error. Unbalanced braces are no error here;
    // checkBraces() tells of them.
    const builder::Expander expander(source);
    if (std::string error = expander.error(); !error.empty()) return {{}, error};
    return {builder::pack(expander.contents()), {}};
}

// After an error the reading has stopped, so a brace opened before it may be reported as never
// closed.
std::string checkBraces(std::string_view source) { return builder::Expander(source).braceError(); }
