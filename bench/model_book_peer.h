/*
 * Writes the tree of a project file as XML, and reads such a file back with libxml2. The writer
 * has to run first, as the reader takes the path that it wrote. It goes through the layout text
 * once, character by character, with a stack of the keys that are still open, and replaces ids by
 * what the sections hold for them.
 */
#pragma once

// The peer of the document's measurements: libxml2 on the same tree as a project file's.

#include <libxml/parser.h>

#include <fstream>
#include <string>
#include <utility>
#include <vector>

#include "document/file/blob_section.h"
#include "document/file/string_section.h"
#include "platform/text.h"

// Each key becomes an element, with texts, paths and blobs inside as characters.
inline void writeAsXml(const std::string& xmlPath, const std::string& projectPath) {
    using namespace ProjectEngine;
    const CZUIFile file = CZUIFile::open(toUtf16(projectPath).c_str()).value();
    CStringRes texts(file.section(SectionTag::Texts)), paths(file.section(SectionTag::Paths));
    const CDataRes blobs(file.section(SectionTag::Blobs));
    const auto content = [&](const std::string& key, const std::string& value) {
        // Skips the first character and reads the rest as hexadecimal: 1f after it gives 31.
        const auto id = [&] { return std::stoi(value.substr(1), nullptr, 16); };
        if (key == "text") return toUtf8(texts.text(id()));
        if (key == "file") return toUtf8(paths.text(id()));
        // A blob becomes as many letters as it has bytes, which keeps the size and needs no
        // escaping.
        return key == "usdt" ? std::string(blobs.blob(id()).size(), 'a') : value;
    };

    std::ofstream xml(xmlPath);
    std::vector<std::string> open;
    std::string word;
    for (const char c : file.layoutText()) {
        // The word gathered so far is a key before an opening brace and a value before a closing
        // one, and is emptied both times. So a{b{5}} becomes <a><b>5</b></a>, where the outer
        // element closes with an empty value.
        if (c == '{') {
            xml << '<' << open.emplace_back(std::exchange(word, "")) << '>';
        } else if (c == '}') {
            xml << content(open.back(), std::exchange(word, "")) << "</" << open.back() << '>';
            open.pop_back();
        } else {
            word += c;
        }
    }
}

inline void readAndFreeXml(const std::string& path) { xmlFreeDoc(xmlReadFile(path.c_str(), nullptr, 0)); }
