/*
 * Checks CPrjProperty against whole book files. The tests store a file at the fixture's path,
 * change properties through the class, and mostly compare the saved file byte for byte with one
 * built from the expected properties. That way a change outside the properties fails a test just
 * as a wrong value does.
 */
#include "document/file/stored_properties.h"

#include "document/file/test_files.h"

namespace ProjectEngine {
namespace {

class StoredProperties : public StoredBook {
protected:
    // A bare project with a single blob given as raw bytes, for text that the source form would
    // not produce exactly.
    static std::string withBlob(const std::string& blob) {
        return fileOf({{"lyot", layoutSection("proj{}")}, {"data", blobSection(1, 1, blob)}});
    }
    // The example project with its property line exchanged; an empty string takes the line out.
    // The old line must occur in kExampleProject, or replace throws.
    static std::string example(const std::string& properties) {
        std::string source(kExampleProject);
        const std::string old = R"(@props("EnableFrame=0"))";
        return built(source.replace(source.find(old), old.size(), properties));
    }
    // The first call only counts. As the count includes the terminator, c_str() is what keeps it
    // out of the result.
    static std::string linesOf(const CPrjProperty& properties) {
        std::u16string lines(properties.GetPropertySection(nullptr, 0), 0);
        properties.GetPropertySection(lines.data(), static_cast<int32_t>(lines.size()));
        return toUtf8(lines.c_str());
    }
};

TEST_F(StoredProperties, CountsWithTheTerminator) {
    store(example(R"(@props("name=Book", "date=2014"))"));
    const CPrjProperty properties(m_widePath.c_str());
    char16_t buffer[8] = u"old";
    // An unknown and an empty key both answer 0 and must leave the buffer alone, which still holds
    // "old".
    EXPECT_EQ(properties.GetPropertyString(u"other", buffer, 8), 0);
    EXPECT_EQ(properties.GetPropertyString(u"", buffer, 8), 0);
    EXPECT_EQ(std::u16string(buffer), u"old");
    // Four letters and the terminator.
    EXPECT_EQ(properties.GetPropertyString(u"name", nullptr, 0), 5);
    EXPECT_EQ(properties.GetPropertyString(u"NAME", buffer, 8), 5);
    EXPECT_EQ(std::u16string(buffer), u"Book");
    // In a buffer of 3 the answer is what was written, "Bo" and its terminator, and not the 5 that
    // would be needed.
    EXPECT_EQ(properties.GetPropertyString(u"name", buffer, 3), 3);
    EXPECT_EQ(std::u16string(buffer), u"Bo");
}

TEST_F(StoredProperties, KeepsLinesAsTheyCameAndChangesTheFirstOfAKey) {
    store(withBlob(utf16Bytes(u"[ProjectEngine]\na=1\nbare\nA=2\nb=[3]\nlast=4")));
    CPrjProperty properties(m_widePath.c_str());
    EXPECT_EQ(linesOf(properties), "a=1\r\nbare=\r\nA=2\r\nb=[3]\r\nlast=4\r\n");
    // Finds "a", the first key equal but for case. It keeps its spelling, the later "A=2" stays,
    // and the two line break characters come back as two spaces, so the value cannot start a line
    // "[y".
    EXPECT_TRUE(properties.SetPropertyString(u"A", u"x\r\n[y"));
    EXPECT_TRUE(properties.SetPropertyString(u"b", u""));
    EXPECT_TRUE(properties.SetPropertyString(u"new", u"5"));
    // A space in front does not hide the '[' that makes a key invalid.
    EXPECT_FALSE(properties.SetPropertyString(u" [new", u"5"));
    EXPECT_TRUE(properties.Save());
    EXPECT_EQ(linesOf(CPrjProperty(m_widePath.c_str())), "a=x  [y\r\nbare=\r\nA=2\r\nlast=4\r\nnew=5\r\n");

    // The indented head still ends the section, so d=2 is not taken in.
    properties.SetPropertySection(u"c=1\n [Other]\nd=2");
    EXPECT_EQ(linesOf(properties), "c=1\r\n");
    properties.SetPropertySection(u"[Other]\nd=2");
    EXPECT_EQ(linesOf(properties), "");
}

TEST_F(StoredProperties, KeepsWhatStandsAroundTheSection) {
    // Three bytes, so the text behind them starts at an odd offset and cannot be treated as
    // aligned UTF-16.
    const std::string odd("\1\0\0", 3), other = utf16Bytes(u"[Other]\r\nb=2");
    const std::string section = utf16Bytes(u"[ProjectEngine]\r\na=new\r\n");
    const struct {
        const char* why;
        std::string before, after;
    } cases[] = {
        {"prefix and suffix", odd + utf16Bytes(u"[ProjectEngine]\r\na=1\r\n  ") + other, odd + section + other},
        {"no section yet", odd, odd + section}};
    for (const auto& c : cases) {
        store(withBlob(c.before));
        CPrjProperty properties(m_widePath.c_str());
        properties.SetPropertyString(u"a", u"new");
        // The second Save reads what the first one wrote and must arrive at the same bytes; a
        // prefix or head added twice would show here.
        EXPECT_TRUE(properties.Save() && properties.Save()) << c.why;
        EXPECT_EQ(stored(), withBlob(c.after)) << c.why;
    }
}

TEST_F(StoredProperties, EveryOtherSectionKeepsItsBytesInAnyOrder) {
    // Moves the second section to the end and puts an unknown one in third place. Both sides of
    // the comparison go through it, so they differ in the property value alone.
    const auto shuffled = [](const std::string& file) {
        TestSections sections = sectionsOf(file);
        std::swap(sections[1], sections.back());
        sections.insert(sections.begin() + 2, {"ptch", "unknown"});
        return fileOf(sections, true);
    };
    store(shuffled(example(R"(@props("A=1"))")));
    CPrjProperty properties(m_widePath.c_str());
    properties.SetPropertyString(u"A", u"much longer");
    EXPECT_TRUE(properties.Save());
    EXPECT_EQ(stored(), shuffled(example(R"(@props("A=much longer"))")));
}

TEST_F(StoredProperties, AFileGainsAndLosesItsDataSection) {
    store(example(""));
    CPrjProperty properties(m_widePath.c_str());
    // The first value makes the section, the second makes it grow, and removing the only key below
    // must take the section away again.
    for (const char* value : {"1", "22"}) {
        properties.SetPropertyString(u"A", toUtf16(value).c_str());
        EXPECT_TRUE(properties.Save());
        EXPECT_EQ(stored(), example("@props(\"A=" + std::string(value) + "\")"));
    }
    properties.SetPropertyString(u"A", nullptr);
    EXPECT_TRUE(properties.Save());
    EXPECT_EQ(stored(), example(""));
}

TEST_F(StoredProperties, SavesIntoTheFileAsItIsNow) {
    store(example(R"(@props("PrjName=Our summer"))"));
    CPrjProperty properties(m_widePath.c_str());
    // Save writes the whole list of pairs, not only the changed one, so PrjName from the first
    // file also goes into the longer book.
    properties.SetPropertyString(u"EnableFrame", u"1");
    std::string longer = modelBookSource(2);
    store(built(longer));
    EXPECT_TRUE(properties.Save());
    EXPECT_EQ(stored(), built(longer.replace(longer.find("EnableFrame=0"), 13, "EnableFrame=1")));
}

TEST_F(StoredProperties, AFailedSaveLeavesTheFileWhole) {
    store(example(R"(@props("A=1"))"));
    CPrjProperty properties(m_widePath.c_str());
    properties.SetPropertyString(u"A", u"2");
    expectSavesWholeOrNotAtAll([&] { return properties.Save(); }, example(R"(@props("A=2"))"));

    // With the folder gone the file cannot be read anew, and Save gives up before writing.
    std::filesystem::remove_all(m_folder.path());
    EXPECT_FALSE(properties.Save());
}

TEST_F(StoredProperties, RefusesToSaveWhatItWouldDamage) {
    const std::string good = example(R"(@props("A=1"))");
    const std::string layout = layoutSection("proj{}"), blobs = blobSection(1, 1, "ab");
    const struct {
        const char* why;
        std::string file;
    } cases[] = {
        {"no project file", "some text that is long enough to hold a header"},
        {"cut", good.substr(0, good.size() - 1)},
        {"cut before a section of somebody else's", fileHead(2) + "lyot" + words({0}) + "ptch" + words({99}) + layout},
        {"the layout reaches into the blobs",
         fileOf({{"lyot", "lyot" + words({layout.size() + blobs.size()}) + layout.substr(8)}, {"data", blobs}})},
        {"1,000 blobs over the same megabyte",
         fileOf({{"lyot", layout}, {"data", blobSection(300, 1000, std::string(1 << 20, 'x'))}})},
    };
    // Setting a value works in memory in each case; only Save refuses. The last file is about a
    // megabyte, but written out with separate bytes for each entry its blobs would take a
    // thousand.
    for (const auto& c : cases) {
        store(c.file);
        CPrjProperty properties(m_widePath.c_str());
        EXPECT_EQ(linesOf(properties), "") << c.why;
        properties.SetPropertyString(u"A", u"2");
        EXPECT_FALSE(properties.Save()) << c.why;
        // EXPECT_EQ would print both files on a failure, a megabyte in the last case.
        EXPECT_TRUE(stored() == c.file) << c.why;
    }
    EXPECT_FALSE(CPrjProperty(nullptr).Save());
}

}  // namespace
}  // namespace ProjectEngine
