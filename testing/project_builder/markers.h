#pragma once

#include "testing/project_builder/contents.h"

namespace builder {

using Arguments = std::vector<std::string>;

// What the built-in markers stand for, and the resources that they gather on the way.
class Markers {
public:
    static bool knows(std::string_view name);

    // The marker's piece of layout text. After a fault `error` is set, and the piece is of no use.
    std::string expand(std::string_view name, const Arguments& arguments);

    Contents contents;
    std::string error;

private:
    struct Kind;
    static const Kind* find(std::string_view name);

    std::string integer(const Arguments&);
    std::string real(const Arguments&);
    std::string point(const Arguments&);
    std::string matrix(const Arguments&);
    std::string text(const Arguments&);
    std::string path(const Arguments&);
    std::string rawPath(const Arguments&);
    std::string font(const Arguments&);
    std::string blob(const Arguments&);
    std::string properties(const Arguments&);

    int64_t toInteger(std::string_view argument);
    double toNumber(std::string_view argument);
    std::u16string toString(std::string_view argument);
    void fail(std::string reason);

    std::map<std::u16string, uint32_t> m_textIds, m_pathIds;
    std::map<Font, uint32_t> m_fontIds;
    uint32_t m_nextBlob = kFirstNodeBlob;
};

}  // namespace builder
