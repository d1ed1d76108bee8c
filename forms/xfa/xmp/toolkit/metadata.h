#pragma once

#include "forms/engine/xml/document.h"
#include "forms/xfa/xmp/toolkit/date_time.h"
#include "forms/xfa/xmp/toolkit/error.h"

#include <map>
#include <optional>
#include <vector>

// The bits that tell the form of a value. Each kind of array implies those above it.
enum XMPOptions : std::uint32_t {
    xmpURI = 0x2,
    xmpStruct = 0x100,
    xmpArray = 0x200,
    xmpOrdered = 0x400,
    xmpAlternative = 0x800,
};

// A property, a field of a structure, an item of an array or a qualifier.
struct XMPNode {
    const XMLName* name = nullptr; // its prefix is only a suggestion
    std::uint32_t options = 0;
    xqString value;
    std::vector<XMPNode> children; // fields or items
    std::vector<XMPNode> qualifiers; // xml:lang among them
    // RDF beyond the data model of XMP: it is written back as it is, unless the node is changed.
    xqElement foreign;
};

// The properties of one packet. They are named by a namespace and a path: "title", "date[1]" or
// "Thumbnails[last()]"; items count from 1. What fails throws XMP_Error and changes nothing; new
// names must be in registered namespaces.
class XMPMetadata {
public:
    static constexpr std::int32_t lastItem = -1;

    // In place of what it had; with or without the wrapper and the "xmpmeta" element. Nothing that
    // the packet refers to is read.
    void parse(std::string_view packet);
    // Without the wrapper.
    xqString serialize() const;

    // Null when it isn't there; good until the next change.
    const XMPNode* getProperty(std::string_view ns, std::string_view path) const;
    // A simple value is the first item too: not every producer writes the arrays of Dublin Core.
    const XMPNode* getArrayItem(
        std::string_view ns, std::string_view array, std::int32_t index) const;
    const XMPNode* getQualifier(std::string_view ns, std::string_view path,
        std::string_view qualifierNS, std::string_view qualifier) const;
    // The names of the properties: a list of its own, which changes don't touch.
    std::vector<xqAtom> listProperties(std::string_view ns) const;

    // Structures and arrays are made empty; qualifiers stay. The item one past an array's end is
    // appended.
    void setProperty(std::string_view ns, std::string_view path, const xqString& value,
        std::uint32_t options = 0);
    void setReal(std::string_view ns, std::string_view path, double value);
    void setInteger(std::string_view ns, std::string_view path, std::int32_t value);
    void setBoolean(std::string_view ns, std::string_view path, bool value);
    void setDate(std::string_view ns, std::string_view path, const XMPDateTime& value);
    void setArrayItem(std::string_view ns, std::string_view array, std::int32_t index,
        const xqString& value, std::uint32_t options = 0);
    // A missing array is made in the form of `arrayOptions`.
    void appendArrayItem(std::string_view ns, std::string_view array, std::uint32_t arrayOptions,
        const xqString& value, std::uint32_t options = 0);
    void setLocalizedText(std::string_view ns, std::string_view path, std::string_view language,
        const xqString& value);
    void setStructField(std::string_view ns, std::string_view path, std::string_view fieldNS,
        std::string_view field, const xqString& value);
    void setQualifier(std::string_view ns, std::string_view path, std::string_view qualifierNS,
        std::string_view qualifier, const xqString& value);
    void deleteProperty(std::string_view ns, std::string_view path); // it needn't be there

    static std::string composeArrayItemPath(std::string_view array, std::int32_t index);

private:
    using Key = std::pair<std::string_view, std::string_view>; // of atoms: namespace and name

    XMPNode* find(std::string_view ns, std::string_view path);
    XMPNode& require(std::string_view ns, std::string_view path);
    XMPNode& ensure(std::string_view ns, std::string_view path);
    void readDescription(xqElementImpl& description);

    std::multimap<Key, XMPNode> properties_; // a packet may state one twice
    xqAtom about_ = ""_xa;
    std::vector<xqElement> others_; // what the RDF says of other things
};

const XMPNode* FindXMPNode(
    const std::vector<XMPNode>& nodes, std::string_view ns, std::string_view name);
void PutDefaultLanguageFirst(XMPNode& array);
