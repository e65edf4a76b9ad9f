#pragma once

// XML files for the engine: a parser owns the document, nodes are handles on its elements.
//
// All nodes of one parser share its position in the document: one thread, one operation at a time. They die with
// the parser. Getters read values of up to 255 units, and cut longer ones.

#include <cstdint>
#include <memory>

#include "foundation/quv_string.h"
#include "foundation/xml/document.h"

class CPubXmlNode {
public:
    CPubXmlNode() = default;
    CPubXmlNode(int32_t element, CXmlDocument* document) : m_element(element), m_document(document) {}
    virtual ~CPubXmlNode() = default;
    CPubXmlNode(const CPubXmlNode&) = default;
    CPubXmlNode& operator=(const CPubXmlNode&) = default;

    bool IsValid() const { return m_document != nullptr; }

    // Elements of any name; an invalid node when there is none.
    CPubXmlNode GetChild() const;
    CPubXmlNode NextSibling() const;
    // Prefixes are ignored. Without a hit the out node becomes invalid.
    bool GetFirstChildByName(const char16_t* name, CPubXmlNode& child) const;

    // The whole tag, prefix included.
    CQuvStringW GetName() const;
    bool CompareNodeName(const char16_t* name) const;

    // False, and the output stays, on an invalid node only: a missing attribute is empty, or 0.
    bool GetPropValue(const char16_t* name, CQuvStringW& value) const;
    bool GetPropValue(const char16_t* name, uint32_t& value) const;
    bool GetContentValue(CQuvStringW& value) const;
    bool GetContentValue(uint32_t& value) const;
    // Also for an attribute that is empty.
    bool HasAttribute(const char16_t* name) const;
    // The markup of this element and of the siblings right behind it that have the same name, up to 10,239 units.
    bool GetSubDoc(CQuvStringW& markup) const;

    // False when the document stays as it was: no memory, or a tag with a raw '>' in a value. An invalid node takes
    // everything, with no effect.
    bool SetPropValue(const char16_t* name, const char16_t* value);
    bool SetPropValue(const char16_t* name, uint32_t value);
    // Replaces the text of an element without children.
    bool SetContentValue(const char16_t* value);
    bool SetContentValue(uint32_t value);
    // A new, empty last child.
    CPubXmlNode AddChild(const char16_t* name);

private:
    friend class XmlAttributes;

    CXmlDocument* select() const;

    int32_t m_element = -1;
    CXmlDocument* m_document = nullptr;
};

// The attributes of one element, for those of which many are read: a single walk through the tag finds them all. They
// read as GetPropValue does, missing ones as empty or 0, and are valid until the document changes.
class XmlAttributes {
public:
    explicit XmlAttributes(const CPubXmlNode& node);

    bool has(const char16_t* name) const { return find(name) != nullptr; }
    CQuvStringW text(const char16_t* name) const;
    uint32_t number(const char16_t* name) const;

private:
    const CXmlDocument::AttribPos* find(const char16_t* name) const;

    const CXmlDocument* m_document;
    std::vector<CXmlDocument::AttribPos> m_attributes;
};

class CPubXmlParser {
public:
    CPubXmlParser() = default;
    virtual ~CPubXmlParser() = default;
    CPubXmlParser(const CPubXmlParser&) = delete;
    CPubXmlParser& operator=(const CPubXmlParser&) = delete;

    // All answer whether the document is well formed; else it is empty.
    bool Open(const char16_t* path);
    bool Open(const char16_t* text, uint32_t length);
    bool Open(const char* text, int32_t length);
    // Writes UTF-8, or the 8-bit text that the file had, and replaces the file at once. False, and no file is touched,
    // for an empty document.
    bool Save(const char16_t* path);
    CPubXmlNode GetRootNode();
    void Close() {}

private:
    CXmlDocument m_document;
};

// The writer for new documents makes none: its nodes are invalid, and nothing is written.
class CPubXmlSave {
public:
    bool Create() { return true; }
    CPubXmlNode CreateRootNode(const char16_t*) { return {}; }
    CPubXmlNode CreateRootNode(const char16_t*, const char16_t*, const char16_t*) { return {}; }
    CPubXmlNode GetRootNode() { return {}; }
    bool Save(const char16_t*) { return true; }
    bool SaveToMemeory(char** text, int32_t* length);
    void Close() {}
};

CPubXmlSave* XMLWrapper_CreateDocument();
void XMLWrapper_FreeDocument(CPubXmlSave* document);
CPubXmlNode XMLWrapper_GetRootNode(CPubXmlSave* document);
CPubXmlNode XMLWrapper_CreateRootNode(CPubXmlSave* document, const char16_t* name);
CPubXmlNode XMLWrapper_AddChildNode(CPubXmlNode& parent, const char16_t* name);
bool XMLWrapper_SetPropValue(CPubXmlNode& node, const char16_t* name, const char16_t* value);
bool XMLWrapper_SetContentValue(CPubXmlNode& node, const char16_t* value);
bool XMLWrapper_Save(CPubXmlSave* document, const char16_t* path);
bool XMLWrapper_DumpToMemory(CPubXmlSave* document, char** text, int32_t* length, const char* encoding);
void XMLWrapper_FreeMemory(void* buffer);

// A text in two encodings.
class CPubXMLStringHelper {
public:
    explicit CPubXMLStringHelper(const char16_t* text) { assign(text); }
    explicit CPubXMLStringHelper(const char* utf8) { assign(utf8); }

    CPubXMLStringHelper& operator=(const char16_t* text);
    CPubXMLStringHelper& operator=(const char* utf8);
    void assign(const char16_t* text);
    void assign(const char* utf8);
    void release();

    // The length + 1 of the text that was assigned, in its own units.
    int32_t GetCount() const { return m_count; }
    const char16_t* GetString() const { return m_text; }
    // 0: UTF-16, null when there is none. 1 or 2: UTF-8, valid until the next call. Anything else: null.
    const void* GetString(int32_t kind);

private:
    int32_t m_count = 0;
    bool m_hasText = false;
    CQuvStringW m_text;
    CQuvStringA m_utf8;
};

// Owns a buffer of the platform's allocator.
class CPubAutoReleaseXMLChar {
public:
    explicit CPubAutoReleaseXMLChar(char16_t* buffer = nullptr) : m_buffer(buffer) {}
    virtual ~CPubAutoReleaseXMLChar() { XMLWrapper_FreeMemory(m_buffer); }
    CPubAutoReleaseXMLChar(const CPubAutoReleaseXMLChar&) = delete;
    CPubAutoReleaseXMLChar& operator=(const CPubAutoReleaseXMLChar&) = delete;
    CPubAutoReleaseXMLChar& operator=(char16_t* buffer);

    operator char16_t*() const { return m_buffer; }
    // True while a buffer is held.
    bool operator!() const { return m_buffer != nullptr; }

private:
    char16_t* m_buffer;
};
