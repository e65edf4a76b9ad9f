#pragma once

// One XML document as text, with a table of where its elements are. Nothing is rebuilt: an edit changes the text in
// place and moves the offsets behind it. One thread at a time.
//
// Names are compared without their prefix: 'ns:item' is found as 'item'. A start tag ends at its first '>', also
// within quotes. The five named entities and the numbers of characters are translated, others stay as they are.

#include <cstdint>
#include <vector>

#include "foundation/quv_string.h"
#include "foundation/xml/text.h"

// Getters take a buffer with its size in units and always leave a terminated text in it.
enum XmlResult : int32_t {
    kXmlOk = 0,
    kXmlNotFound = 3,
    kXmlBufferTooSmall = 4,  // the size is now what is needed: set it anew before the next call
    kXmlNoElementSet = 5,
    kXmlNoAttribute = 6,
};

struct XmlAttribute {
    CQuvStringW name;
    CQuvStringW value;
};

// Elements have numbers, 0 is none. Calls without a number work on three positions: a parent, the current element
// in it and a child of that one.
class CXmlDocument {
public:
    CXmlDocument() = default;
    CXmlDocument(const CXmlDocument&) = delete;
    // Copies the document and the positions, not the error text.
    CXmlDocument& operator=(const CXmlDocument& other);
    virtual ~CXmlDocument();

    // These replace the document and answer whether it is well formed. If not, it is empty.
    bool SetDoc(const char16_t* text);
    bool SetDoc(const char* bytes, size_t length);
    bool Open(const char16_t* path);
    // Replaces the file at once, or leaves it as it was. An empty document is not written.
    bool Save(const char16_t* path) const;
    bool IsWellFormed() const { return m_used > 0 && m_elements[0].firstChild; }
    const char16_t* GetDoc() const { return m_text.text(); }
    const char16_t* GetError() const { return m_error; }

    // Find goes on behind the current position. A null or empty name is any element.
    bool FindElem(const char16_t* name);
    bool FindChildElem(const char16_t* name);
    // Any of the names; the one that was found is copied to found, which may be null.
    bool FindMultiElem(char16_t* found, const char16_t* const* names, int32_t count);
    bool IntoElem();
    bool OutOfElem();

    XmlResult GetTagName(char16_t* buffer, int32_t* size) const;
    XmlResult GetChildTagName(char16_t* buffer, int32_t* size) const;
    // The element's text: a CDATA section as it stands, or what comes before the first child. With whole set,
    // everything between the tags.
    XmlResult GetData(char16_t* buffer, int32_t* size, bool whole) const;
    XmlResult GetChildData(char16_t* buffer, int32_t* size) const;
    XmlResult GetAttrib(char16_t* buffer, int32_t* size, const char16_t* name) const;
    XmlResult GetChildAttrib(char16_t* buffer, int32_t* size, const char16_t* name) const;
    // The markup of the current element and of the siblings right behind it that have its name.
    XmlResult GetElemSet(const char16_t* name, char16_t* buffer, int32_t* size) const;
    // Without those that have no value.
    std::vector<XmlAttribute> GetAllAttrib() const;
    bool HasAttrib(int32_t element, const char16_t* name) const;
    // Where an attribute's name, without its prefix, and its value stand in the text.
    struct AttribPos {
        std::u16string_view name;
        int32_t left;
        int32_t right;
    };
    // All of them in one walk through the tag. The positions are valid until the document changes.
    std::vector<AttribPos> FindAttribs(int32_t element) const;
    XmlResult GetAttrib(const AttribPos& attribute, char16_t* buffer, int32_t* size) const;

    // False, and nothing has changed, when the start tag cannot be edited safely or memory runs out.
    bool x_SetAttrib(int32_t element, const char16_t* name, const char16_t* value);
    // Adds an element behind the current one, or before it with insert set; as a child, behind the child position or
    // as the last one. The positions move to the new element.
    bool x_AddElem(const char16_t* name, const char16_t* value, bool insert, bool asChild);
    // Only for an element without children.
    bool x_SetData(int32_t element, const char16_t* value);

    void ex_SetPos(int32_t element);
    int32_t ex_GetPos() const { return m_current; }
    int32_t ex_GetChildPos() const { return m_child; }
    int32_t ex_GetNextPos(int32_t element) const { return isElement(element) ? m_elements[element].next : 0; }

private:
    friend class XmlOffsets;  // lets tests compare the table with that of a fresh parse

    // Offsets into the text. An empty element, '<name/>', has its '/' as the end tag's begin and one '>' for both.
    struct Element {
        int32_t startBegin;
        int32_t startEnd;
        int32_t endBegin;
        int32_t endEnd;
        int32_t parent;
        int32_t firstChild;
        int32_t next;

        bool isEmpty() const { return startEnd == endBegin + 1; }
    };
    struct TokenPos {
        int32_t next;  // where the search for the next token starts
        int32_t left = 0;
        int32_t right = 0;
        bool isString = false;  // left and right are inside the quotes
    };
    enum class Find { kNone, kName, kValue };

    bool isElement(int32_t element) const { return element > 0 && element < m_used; }
    char16_t unit(int32_t at) const { return m_text.text()[at]; }
    std::u16string_view part(int32_t left, int32_t right) const;
    int32_t findUnit(int32_t from, char16_t unit) const;
    int32_t skipBlanks(int32_t from) const;
    bool x_FindToken(TokenPos& token) const;
    TokenPos tagName(int32_t element) const;
    bool isToken(const TokenPos& token, char16_t unit) const;
    bool matches(int32_t element, const char16_t* name) const;
    Find x_FindAttrib(TokenPos& token, int32_t element, const char16_t* name) const;

    XmlResult x_TextFromDoc(int32_t left, int32_t right, char16_t* buffer, int32_t* size) const;
    XmlResult x_GetTagName(int32_t element, char16_t* buffer, int32_t* size) const;
    XmlResult x_GetData(int32_t element, char16_t* buffer, int32_t* size, bool whole) const;
    XmlResult x_GetAttrib(int32_t element, char16_t* buffer, int32_t* size, const char16_t* name) const;

    void clear();
    bool parse(CMStr text);
    int32_t newElement();
    int32_t endOfTag(const TokenPos& name) const;
    int32_t x_ParseElem(int32_t parent, int32_t depth);
    bool x_ParseEndTag(int32_t element, std::u16string_view name);
    int32_t fail(const char16_t* message, std::u16string_view name = {});
    int32_t firstOf(int32_t parent, const char16_t* const* names, int32_t count, int32_t after, int32_t* which) const;
    bool x_DocChange(int32_t at, int32_t count, std::u16string_view text);

    CMStr m_text;
    CQuvStringW m_error;
    Element* m_elements = nullptr;
    int32_t m_used = 0;
    int32_t m_allocated = 0;
    int32_t m_parent = 0;
    int32_t m_current = 0;
    int32_t m_child = 0;
    // The file was no UTF-8, and is written as it was.
    bool m_isWindows1252 = false;
};
