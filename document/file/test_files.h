/*
 * Builds project files byte by byte, takes them apart again, and checks that a save replaces a
 * stored file wholly or leaves it alone. fileOf joins sections behind a head and a table, and
 * sectionsOf reads that layout back, so a test can change one section through sectionIn and join
 * them again. StoredBook keeps such a file in a folder and uses sectionsOf to choose where a save
 * is cut short.
 */
#pragma once

// Project files taken apart and put together by hand, and saves that are made to fail.

#include <gtest/gtest.h>
#include <sys/wait.h>
#include <unistd.h>

#include <functional>
#include <map>
#include <string>
#include <vector>

#include "platform/bytes.h"
#include "platform/text.h"
#include "testing/folder.h"
#include "testing/full_disk.h"
#include "testing/model_book.h"

inline std::string built(std::string_view source) {
    const BuiltProject project = buildProject(source);
    EXPECT_EQ(project.error, "");
    return {project.bytes.begin(), project.bytes.end()};
}

inline std::string readable(const std::string& file) {
    return showProject({reinterpret_cast<const uint8_t*>(file.data()), file.size()});
}

// Each number becomes four bytes, highest first: 258 gives 0, 0, 1, 2. Bits above the low 32 are
// lost.
inline std::string words(std::initializer_list<size_t> numbers) {
    std::string bytes;
    for (const size_t number : numbers)
        for (int shift = 24; shift >= 0; shift -= 8) bytes += static_cast<char>(number >> shift);
    return bytes;
}

inline std::string utf16Bytes(std::u16string_view text, ByteOrder order = ByteOrder::Little) {
    std::string bytes(2 * text.size(), 0);
    for (size_t i = 0; i < text.size(); ++i) storeNumber<uint16_t>(&bytes[2 * i], text[i], order);
    return bytes;
}

struct TestSection {
    std::string tag, bytes;
    friend bool operator==(const TestSection&, const TestSection&) = default;
};
using TestSections = std::vector<TestSection>;

inline std::string fileHead(size_t entries) {
    // The explicit length keeps the zeros inside the literal; the count follows at offset 28 and
    // the table at 32.
    return std::string("ZUI\0\0\1\0\0Zelvora UI file\0TABL", 28) + words({entries});
}

// The table may list them in the opposite order of their places.
inline std::string fileOf(const TestSections& sections, bool tableBackwards = false) {
    std::string table, body;
    for (const TestSection& section : sections) {
        // Places count from the end of the table: sections of 8 and 4 bytes get 0 and 8, whichever
        // way the table runs.
        table.insert(tableBackwards ? 0 : table.size(), section.tag + words({body.size()}));
        body += section.bytes;
    }
    return fileHead(sections.size()) + table + body;
}

// In the order of their places.
inline TestSections sectionsOf(const std::string& file) {
    const size_t count = loadBig32(&file[28]);
    std::map<size_t, std::string> tags;
    // With two entries the bodies begin at 32 + 16 = 48, so a place of 8 means offset 56. The
    // table holds no lengths; the sorted map lets each section end where the next begins.
    for (size_t i = 0; i < count; ++i) tags[32 + 8 * count + loadBig32(&file[36 + 8 * i])] = file.substr(32 + 8 * i, 4);
    TestSections sections;
    for (auto at = tags.begin(); at != tags.end(); ++at) {
        const size_t end = std::next(at) == tags.end() ? file.size() : std::next(at)->first;
        sections.push_back({at->second, file.substr(at->first, end - at->first)});
    }
    return sections;
}

// The reference goes stale when the list grows, which a later call for an absent tag can cause.
inline std::string& sectionIn(TestSections& sections, const std::string& tag) {
    for (TestSection& section : sections)
        if (section.tag == tag) return section.bytes;
    return sections.emplace_back(TestSection{tag, ""}).bytes;
}

inline std::string layoutSection(const std::string& text) {
    // Unsigned negation gives the distance to the next multiple of four: 5 bytes get 3 zeros, 8
    // get none.
    const std::string padded = text + std::string(-text.size() % 4, 0);
    return "lyot" + words({8 + padded.size()}) + padded;
}

// So many ids from `firstId` on, all for the same bytes.
inline std::string blobSection(size_t firstId, size_t count, std::string blob) {
    std::string entries;
    // Entries take the size before the padding. Two ids for 5 bytes fill 24 bytes, the blob grows
    // to 8, and the total written is 48, the length of the whole section.
    for (size_t i = 0; i < count; ++i) entries += words({firstId + i, 0, blob.size()});
    blob.append(-blob.size() % 4, 0);
    return words({16}) + "data" + words({16 + entries.size() + blob.size(), count}) + entries + blob;
}

// A folder with a project file in it.
class StoredBook : public testing::Test {
protected:
    void store(const std::string& file) const { writeFile(m_path, file); }
    std::string stored() const { return readFile(m_path); }

    // `save` must leave the stored file as it is wherever the disk is full or the process dies, and then make
    // `expected` of it.
    void expectSavesWholeOrNotAtAll(const std::function<bool()>& save, const std::string& expected) const {
        const std::string old = stored();
        ASSERT_NE(old, expected);
        // The cuts are at nothing, one byte short, and in the middle of each section. A last
        // section of 40 bytes in a file of 200 gives 180, and the walk goes on from 160.
        std::vector<size_t> limits = {0, expected.size() - 1};
        size_t end = expected.size();
        for (TestSections left = sectionsOf(expected); !left.empty(); left.pop_back()) {
            limits.push_back(end - left.back().bytes.size() / 2);
            end -= left.back().bytes.size();
        }

        for (const size_t limit : limits) {
            // The temporary lives until the whole expression ends, so it is there during the save
            // and gone before the checks.
            const bool saved = (FullDisk(limit), save());
            EXPECT_FALSE(saved) << limit;
            EXPECT_EQ(stored(), old) << limit;
            EXPECT_EQ(m_folder.entries(), 1u) << limit;
        }
        for (const size_t limit : limits) {
            // A killed process cannot tidy up, so the number of entries is not checked here.
            EXPECT_EQ(signalThatEnds(save, limit), SIGXFSZ) << limit;
            EXPECT_EQ(stored(), old) << limit;
        }
        EXPECT_TRUE(save());
        EXPECT_EQ(stored(), expected);
    }

    TestFolder m_folder;
    const std::string m_path = m_folder / "book.zui";
    const std::u16string m_widePath = toUtf16(m_path);

private:
    static int signalThatEnds(const std::function<bool()>& save, size_t fileSizeLimit) {
        const pid_t child = fork();
        if (child == 0) {
            const rlimit noCore = {0, 0};
            setrlimit(RLIMIT_CORE, &noCore);
            const FullDisk disk(fileSizeLimit);
            // Comes after FullDisk so that the signal ends the process, whatever handling was set
            // before.
            signal(SIGXFSZ, SIG_DFL);
            // _exit runs no destructors, so the child does not clear the folder that the parent
            // still uses.
            _exit(save());
        }
        int status = 0;
        waitpid(child, &status, 0);
        return WIFSIGNALED(status) ? WTERMSIG(status) : 0;
    }
};
