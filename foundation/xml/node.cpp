/*
 * Reads and edits a parsed document through small handles, each an element number and a pointer to
 * the document. Many calls first make their element the document's current one through select()
 * and then ask for something at that position, so a call on one node moves the position under all
 * others. Values come back through a fixed buffer that cuts long ones. The parser class owns the
 * document and hands out the first handle. The XMLWrapper functions put null and validity checks
 * in front of the writer class and the nodes, and the last part holds texts and buffers for
 * callers.
 */
#include "foundation/xml/node.h"

#include <memory>

#include "foundation/wide_string.h"
#include "platform/log.h"
#include "platform/text.h"

namespace {

// Callers copy what they read into buffers of 260 units.
constexpr int32_t kValueUnits = 256;
// GetSubDoc keeps a buffer of this many units on the stack, 20,480 bytes.
constexpr int32_t kMarkupUnits = 10240;

// What a getter of the document answers for a buffer and its size. A longer text is cut between two characters.
class Value {
public:
    // Tries the fixed buffer first, and only a text that is too long costs an allocation and a
    // second call. The getter is therefore run up to twice and must answer the same both times.
    template <class Getter>
    explicit Value(Getter getter) {
        // Goes in as the room in the buffer and comes back, when that was too small, as the room
        // needed.
        int32_t size = kValueUnits;
        // The buffer starts uninitialised, so for any other answer the text is exactly what the
        // getter left there, terminator included.
        if (getter(m_text, &size) != kXmlBufferTooSmall) return;
        std::u16string whole(size, u'\0');
        getter(whole.data(), &size);
        // Units DC00 to DFFF are the second half of a surrogate pair. If the first unit that
        // doesn't fit is one, its first half is dropped too: of 300 units 255 are kept, or 254
        // when the unit at index 255 is such a half.
        const bool isSplit = (whole[kValueUnits - 1] & 0xFC00) == 0xDC00;
        // copy() returns how many units it wrote, which is just where the terminator belongs.
        m_text[whole.copy(m_text, kValueUnits - 1 - isSplit)] = 0;
    }
    const char16_t* text() const { return m_text; }

private:
    char16_t m_text[kValueUnits];
};

Value valueOf(const CXmlDocument& document, const CXmlDocument::AttribPos& attribute) {
    return Value([&](char16_t* buffer, int32_t* size) { return document.GetAttrib(attribute, buffer, size); });
}

uint32_t toNumber(const char16_t* text) { return quv_wcstoul(text, nullptr, 10); }

}  // namespace

// The document with this element as its current one, or null.
CXmlDocument* CPubXmlNode::select() const {
    // Const holds for the node only: the document behind the pointer does change its position.
    if (m_document) m_document->ex_SetPos(m_element);
    return m_document;
}

CPubXmlNode CPubXmlNode::GetChild() const {
    CPubXmlNode child;
    // The answer can be ignored, because without a hit the child is reset to an invalid node.
    GetFirstChildByName(nullptr, child);
    return child;
}

CPubXmlNode CPubXmlNode::NextSibling() const {
    // Takes the element's number and needs no select(). 0 can mean "no sibling" because record 0
    // is the holder above the root and nobody's sibling.
    const int32_t next = m_document ? m_document->ex_GetNextPos(m_element) : 0;
    return next ? CPubXmlNode(next, m_document) : CPubXmlNode();
}

bool CPubXmlNode::GetFirstChildByName(const char16_t* name, CPubXmlNode& child) const {
    CXmlDocument* document = select();
    // Position 0 stands for no element, so no search for children starts there.
    const bool found = document && document->ex_GetPos() && document->FindChildElem(name);
    // The child may be this very node, as in a walk downwards: the document is held in a local and
    // the new handle is complete before the assignment.
    child = found ? CPubXmlNode(document->ex_GetChildPos(), document) : CPubXmlNode();
    return found;
}

CQuvStringW CPubXmlNode::GetName() const {
    CXmlDocument* document = select();
    if (!document) return {};
    // The parser lets through names of up to 255 units, which fit the buffer with their
    // terminator, so a parsed name is not cut here.
    return Value([&](char16_t* buffer, int32_t* size) { return document->GetTagName(buffer, size); }).text();
}

// Compares the whole tag, unlike GetFirstChildByName: a node "a:item" is found there as "item" but
// is not equal to "item" here.
bool CPubXmlNode::CompareNodeName(const char16_t* name) const { return GetName() == name; }

bool CPubXmlNode::GetPropValue(const char16_t* name, CQuvStringW& value) const {
    CXmlDocument* document = select();
    if (!document) return false;
    value = Value([&](char16_t* buffer, int32_t* size) { return document->GetAttrib(buffer, size, name); }).text();
    return true;
}

bool CPubXmlNode::GetPropValue(const char16_t* name, uint32_t& value) const {
    CQuvStringW text;
    // Fails for an invalid node only. A missing attribute gives an empty text and so 0, the same
    // as a written "0"; HasAttribute tells the two apart.
    if (!GetPropValue(name, text)) return false;
    value = toNumber(text);
    return true;
}

bool CPubXmlNode::GetContentValue(CQuvStringW& value) const {
    CXmlDocument* document = select();
    if (!document) return false;
    value = Value([&](char16_t* buffer, int32_t* size) { return document->GetData(buffer, size, false); }).text();
    return true;
}

bool CPubXmlNode::GetContentValue(uint32_t& value) const {
    CQuvStringW text;
    if (!GetContentValue(text)) return false;
    value = toNumber(text);
    return true;
}

bool CPubXmlNode::HasAttribute(const char16_t* name) const {
    return m_document && m_document->HasAttrib(m_element, name);
}

bool CPubXmlNode::GetSubDoc(CQuvStringW& markup) const {
    if (!m_document) return false;
    // GetName also selects this element, and GetElemSet is given no element of its own, so this
    // call has to stay in front of it.
    const CQuvStringW name = GetName();
    char16_t buffer[kMarkupUnits];
    int32_t size = kMarkupUnits;
    m_document->GetElemSet(name, buffer, &size);
    markup = buffer;
    return true;
}

bool CPubXmlNode::SetPropValue(const char16_t* name, const char16_t* value) {
    return !m_document || m_document->x_SetAttrib(m_element, name, value);
}

bool CPubXmlNode::SetPropValue(const char16_t* name, uint32_t value) {
    return SetPropValue(name, MWFormat(u"%u", value));
}

bool CPubXmlNode::SetContentValue(const char16_t* value) {
    return !m_document || m_document->x_SetData(m_element, value);
}

bool CPubXmlNode::SetContentValue(uint32_t value) { return SetContentValue(MWFormat(u"%u", value)); }

CPubXmlNode CPubXmlNode::AddChild(const char16_t* name) {
    CXmlDocument* document = select();
    if (!document || !document->x_AddElem(name, nullptr, false, true)) return {};
    // x_AddElem leaves the new element as the child position, from where its number is taken.
    // Another call on the document in between could move it.
    return CPubXmlNode(document->ex_GetChildPos(), document);
}

XmlAttributes::XmlAttributes(const CPubXmlNode& node) : m_document(node.m_document) {
    // For an invalid node the list stays empty. find() then has no hit, and neither text() nor
    // number() gets to the null document.
    if (m_document) m_attributes = m_document->FindAttribs(node.m_element);
}

// The first entry wins when a name occurs twice. The result points into m_attributes and lives no
// longer than this object.
const CXmlDocument::AttribPos* XmlAttributes::find(const char16_t* name) const {
    const auto asked = ViewOf(name);
    for (const auto& attribute : m_attributes)
        if (attribute.name == asked) return &attribute;
    return nullptr;
}

CQuvStringW XmlAttributes::text(const char16_t* name) const {
    const auto* attribute = find(name);
    return attribute ? CQuvStringW(valueOf(*m_document, *attribute).text()) : CQuvStringW();
}

uint32_t XmlAttributes::number(const char16_t* name) const {
    const auto* attribute = find(name);
    return attribute ? toNumber(valueOf(*m_document, *attribute).text()) : 0;
}

bool CPubXmlParser::Open(const char16_t* path) {
    ZEL_LOG(LogPriority::Information, "PARSER", "CPubXmlParser::Open %s", toUtf8(ViewOf(path)).c_str());
    return m_document.Open(path);
}

// The length is not used: the text is read up to its terminator.
bool CPubXmlParser::Open(const char16_t* text, uint32_t) { return m_document.SetDoc(text); }

bool CPubXmlParser::Open(const char* text, int32_t length) {
    // A negative length would turn into a huge size_t. It counts as 0, and an empty text fails to
    // parse, which leaves the document empty.
    return m_document.SetDoc(text, length > 0 ? static_cast<size_t>(length) : 0);
}

bool CPubXmlParser::Save(const char16_t* path) { return m_document.Save(path); }

CPubXmlNode CPubXmlParser::GetRootNode() {
    // Starts in front of the root, so that the result doesn't depend on where earlier nodes left
    // the position.
    m_document.ex_SetPos(0);
    if (!m_document.FindElem(nullptr)) return {};
    return CPubXmlNode(m_document.ex_GetPos(), &m_document);
}

// --- The writer's functions

bool CPubXmlSave::SaveToMemeory(char** text, int32_t* length) {
    if (text) *text = nullptr;
    if (length) *length = 0;
    return true;
}

CPubXmlSave* XMLWrapper_CreateDocument() {
    auto* document = new CPubXmlSave;
    document->Create();
    return document;
}

void XMLWrapper_FreeDocument(CPubXmlSave* document) { delete document; }

CPubXmlNode XMLWrapper_GetRootNode(CPubXmlSave* document) { return document ? document->GetRootNode() : CPubXmlNode(); }

CPubXmlNode XMLWrapper_CreateRootNode(CPubXmlSave* document, const char16_t* name) {
    return document && name ? document->CreateRootNode(name) : CPubXmlNode();
}

CPubXmlNode XMLWrapper_AddChildNode(CPubXmlNode& parent, const char16_t* name) {
    return parent.IsValid() ? parent.AddChild(name) : parent;
}

// False for an invalid node, where the node's own method answers true. All nodes of a CPubXmlSave
// are invalid, so setting a value on them fails here.
bool XMLWrapper_SetPropValue(CPubXmlNode& node, const char16_t* name, const char16_t* value) {
    return name && value && node.IsValid() && node.SetPropValue(name, value);
}

bool XMLWrapper_SetContentValue(CPubXmlNode& node, const char16_t* value) {
    return node.IsValid() && node.SetContentValue(value);
}

bool XMLWrapper_Save(CPubXmlSave* document, const char16_t* path) { return document && path && document->Save(path); }

bool XMLWrapper_DumpToMemory(CPubXmlSave* document, char** text, int32_t* length, const char*) {
    return document && length && document->SaveToMemeory(text, length);
}

void XMLWrapper_FreeMemory(void* buffer) { MMemFree(nullptr, buffer); }

// --- Text holders

void CPubXMLStringHelper::assign(const char16_t* text) {
    // A null text changes nothing: the old text and its count stay. The assignment operators
    // differ, as they release first.
    if (!text) return;
    m_text = text;
    m_count = m_text.GetLength() + 1;
    m_hasText = true;
}

void CPubXMLStringHelper::assign(const char* utf8) {
    if (!utf8) return;
    m_text = toUtf16(utf8).c_str();
    // Counts the UTF-8 bytes, not the units stored in m_text: "é" gives 2 + 1 = 3, although m_text
    // then holds a single unit.
    m_count = static_cast<int32_t>(MSCsLen(utf8)) + 1;
    m_hasText = true;
}

CPubXMLStringHelper& CPubXMLStringHelper::operator=(const char16_t* text) {
    const CQuvStringW keep(text);  // it may be our own
    release();
    if (text) assign(keep);
    return *this;
}

CPubXMLStringHelper& CPubXMLStringHelper::operator=(const char* utf8) {
    // Copied before release(), since the argument may point into m_utf8, as a result of
    // GetString(1) does.
    const std::string keep(utf8 ? utf8 : "");
    release();
    if (utf8) assign(keep.c_str());
    return *this;
}

void CPubXMLStringHelper::release() {
    m_text.Release();
    m_utf8.Release();
    m_hasText = false;
}

const void* CPubXMLStringHelper::GetString(int32_t kind) {
    // The flag tells an assigned empty text from none at all, which m_text alone could not.
    if (kind == 0) return m_hasText ? static_cast<const char16_t*>(m_text) : nullptr;
    if (kind != 1 && kind != 2) return nullptr;
    m_utf8 = m_text;
    return static_cast<const char*>(m_utf8);
}

CPubAutoReleaseXMLChar& CPubAutoReleaseXMLChar::operator=(char16_t* buffer) {
    // Assigning the buffer already held must not free it, or m_buffer would be left pointing at
    // released memory.
    if (buffer != m_buffer) XMLWrapper_FreeMemory(m_buffer);
    m_buffer = buffer;
    return *this;
}
