/*
 * Gives access to a project's properties through one of two stores and packs a chosen set of them
 * into a binary block. CKv4PrjFileInfoImp decides on its store once, from the path's extension,
 * and its getters and setters for text and numbers follow that choice. CPePrjProp2JpegHeader works
 * apart from it: it reads the file itself, collects the listed properties in an INI store in
 * memory and writes that text behind a short binary head.
 */
#include "Kv4Prj/book/project/file_info.h"

#include <optional>

#include "Kv4Prj/book/inside.h"
#include "foundation/text_ini.h"
#include "platform/bytes.h"

namespace {

// The store in memory needs a section for each key, while the file's wrapper takes none. The
// block's INI text uses this section too.
constexpr char16_t kSection[] = u"a";

class CKv4PrjFileInfoImp final : public KvObject<IKv4PrjFileInfo> {
public:
    explicit CKv4PrjFileInfoImp(const char16_t* path) : m_path(path) {
        // m_file stays empty for any other extension, which sends text and numbers to m_memory.
        if (CKV4StrTool::EqualI(PathFindExtension(m_path), u".qrv")) m_file.emplace(m_path);
    }

    int32_t IsValid() override { return 1; }
    int32_t GetModuleID() override { return GetPropInt(u"ModuleID", 0); }
    int32_t GetModuleName(CQuvStringW& name) override { return readText(u"ModuleName", name); }
    int32_t GetTemplatePathFile(CQuvStringW& path) override { return readText(u"TemplatePath", path); }
    int32_t GetLocked() override { return GetPropInt(u"PrjLocked", 0); }
    int32_t SetLocked(int32_t locked) override { return SetPropInt(u"PrjLocked", locked); }
    int32_t GetGuid(char16_t* buffer, int32_t units) override { return GetPropString(u"Guid", u"", buffer, units); }
    int32_t SetPrjName(const char16_t* name) override { return name ? -1 : 0; }
    // The name comes from the path and not from a property, so it keeps the extension: "b.qrv" for
    // a path that ends in "/b.qrv".
    int32_t GetPrjName(CQuvStringW& name) override {
        name = PathFindFileName(m_path);
        return 1;
    }

    int32_t SetPropString(const char16_t* key, const char16_t* value) override {
        return m_file ? m_file->SetPropertyString(key, value) : m_memory.SetPropertyString(kSection, key, value);
    }
    int32_t GetPropString(const char16_t* key, const char16_t* defaultText, char16_t* buffer, int32_t units) override {
        return m_file ? m_file->GetPropertyString(key, buffer, defaultText, units)
                      : m_memory.GetPropertyString(kSection, key, defaultText, buffer, units);
    }
    int32_t SetPropInt(const char16_t* key, int32_t value) override {
        return m_file ? m_file->SetPropertyInt(key, value) : m_memory.SetPropertyInt(kSection, key, value);
    }
    int32_t GetPropInt(const char16_t* key, int32_t defaultValue) override {
        return m_file ? m_file->GetPropertyInt(key, defaultValue)
                      : m_memory.GetPropertyInt(kSection, key, defaultValue);
    }
    // Goes to memory even when there is a file, so a record lasts only as long as this object.
    int32_t SetPropStruct(const char16_t* key, const void* record, uint32_t size) override {
        return m_memory.SetPropertyStruct(kSection, key, record, size);
    }
    int32_t GetPropStruct(const char16_t* key, void* record, uint32_t size) override {
        return m_memory.GetPropertyStruct(kSection, key, record, size);
    }
    // Without a file there is nothing to write, and the result is 0.
    int32_t Save() override { return m_file && m_file->Save(); }

private:
    int32_t readText(const char16_t* key, CQuvStringW& text) {
        char16_t first[1];
        // The first call has room for one unit and is made for its result, which sizes the real
        // buffer: a text of 5 units gets 6. An absent key gives 0, so the buffer holds just the
        // closing zero and the text becomes empty.
        std::u16string whole(GetPropString(key, u"", first, 1) + 1, u'\0');
        GetPropString(key, u"", whole.data(), static_cast<int32_t>(whole.size()));
        text = whole.c_str();
        return 1;
    }

    CQuvStringW m_path;
    CTextIniTool m_memory;
    std::optional<CPEPropertyWrapper2> m_file;
};

enum Kind { kText, kNumber };
// Only properties listed here enter the block. The kind selects the getter and setter, and a
// number missing from the file is written as 0.
constexpr struct {
    const char16_t* key;
    Kind kind;
} kHeaderProperties[] = {
    {u"ModuleID", kNumber},
    {u"PrjLocked", kNumber},
    {u"ModuleName", kText},
    {u"TemplatePath", kText},
    {u"papername", kText},
    {u"Guid", kText},
    {u"Type", kNumber},
    {u"kv4FileVersion", kNumber},
    {u"version", kText},
    {u"PEDLLVERSION", kText},
    {u"orderprintprodid", kNumber},
    {u"orderprintpaperid", kNumber},
    {u"orderprintInnerPages", kNumber},
    {u"ContentsID", kText},
    {u"themeid", kText},
    {u"BK_FRID", kText},
    {u"BK_BKGID", kText},
    {u"BK_SPLID", kText},
    {u"ContentsMapID", kText},
    {u"CoopBookPrjState", kNumber},
    {u"UpdateExpireDate", kText},
    {u"OrderExpireDate", kText},
    {u"Email", kText},
    {u"isoldversion", kText},
    {u"CoopBookType", kText},
    {u"SignNum", kText},
    {u"CoopBookProdID", kNumber},
    {u"UserEditTime", kText},
    {u"BookType", kNumber},
    {u"luxurybooktype", kText},
    {u"PPType", kText},
    {u"PPNUM", kText},
    {u"PPPICNUM", kNumber},
    {u"PP2BOOK_PPGUID", kText},
    {u"PP2BOOK_BOOKGUID", kText},
    {u"PPAllPrice", kText},
    {u"PPFinish", kText},
    {u"ProdShare", kNumber},
};

}  // namespace

IKv4PrjFileInfo* NewProjectFileInfo(const char16_t* path) { return new CKv4PrjFileInfoImp(path); }

CPePrjProp2JpegHeader::CPePrjProp2JpegHeader(const char16_t* path) {
    constexpr size_t kTextOffset = 1704;
    constexpr uint32_t kVersion = 1;
    CPEPropertyWrapper2 file(path);
    CTextIniTool chosen;
    for (const auto& [key, kind] : kHeaderProperties) {
        if (kind == kNumber)
            chosen.SetPropertyInt(kSection, key, file.GetPropertyInt(key, 0));
        else
            chosen.SetPropertyString(kSection, key, file.GetPropertyText(key));
    }
    // Called without a buffer for the size, then again to fill one of exactly that size.
    std::vector<char16_t> text(chosen.GetIniStrData(nullptr, 0));
    chosen.GetIniStrData(text.data(), countOf(text));

    // resize fills with zeros, which makes the gap between the head and the text. It must come
    // before the size is stored: 100 units of text give 1704 + 200 = 1904 bytes. GetHeader returns
    // no length, so a reader has to take it from these first four bytes.
    m_block.resize(kTextOffset + 2 * text.size());
    storeLittle32(&m_block[0], static_cast<uint32_t>(m_block.size()));
    storeLittle32(&m_block[4], kVersion);
    // Writes unit by unit, so the byte order does not depend on the machine.
    for (size_t i = 0; i < text.size(); ++i) storeLittle16(&m_block[kTextOffset + 2 * i], text[i]);
}
