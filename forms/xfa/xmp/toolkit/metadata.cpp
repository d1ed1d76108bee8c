/*
 * Keeps XMP properties as trees of nodes in properties_, sorted by namespace and name, where a
 * name may occur more than once. Paths such as "date[2]" are taken apart by parsePath(); find()
 * follows them for reading, and ensure() finds or makes the node for writing. The setters end in
 * assign(), which gives a node its value and kind. Bad paths, unregistered namespaces and
 * unsuitable nodes raise XMP_Error, while an absent property reads as null.
 */
#include "forms/xfa/xmp/toolkit/metadata.h"

#include "forms/xfa/xmp/toolkit/namespaces.h"

#include <charconv>
#include <cmath>

namespace {

// A node with one of these bits holds children instead of a value of its own.
constexpr std::uint32_t compositeBits = xmpStruct | xmpArray | xmpOrdered | xmpAlternative;

// The name is a view into the parsed text, which must outlive this.
struct PropertyPath {
    std::string_view name;
    std::vector<std::int32_t> indexes;
};

// "date[2]" gives the name "date" and the index 2; further brackets lead into nested arrays.
// Indexes count from 1.
PropertyPath parsePath(std::string_view ns, std::string_view text)
{
    if (ns.empty())
        throw XMP_Error{XMP_Error::badSchema, "Empty schema namespace URI"};
    PropertyPath path{text.substr(0, text.find('[')), {}};
    if (!IsXMPName(path.name))
        throw XMP_Error{XMP_Error::badPath, "Invalid property name"};
    for (text.remove_prefix(path.name.size()); !text.empty();) {
        const std::size_t end = text.find(']');
        if (text[0] != '[' || end == text.npos)
            throw XMP_Error{XMP_Error::badPath, "Invalid path"};
        std::int32_t index = XMPMetadata::lastItem;
        // The number must reach up to the bracket, so "[2x]" is refused just like "[0]".
        if (!text.starts_with("[last()]")
            && (std::from_chars(&text[1], &text[end], index).ptr != &text[end] || index < 1))
            throw XMP_Error{XMP_Error::badIndex, "Invalid array index"};
        path.indexes.push_back(index);
        text.remove_prefix(end + 1);
    }
    return path;
}

// The path of the array that an item stands in.
std::string_view arrayOf(std::string_view itemPath)
{
    // Cuts at the last bracket: "a[1][2]" gives "a[1]".
    return itemPath.substr(0, itemPath.rfind('['));
}

// The prefix comes from the registry, so a node can't be made in a namespace that has none.
const XMLName* registeredName(std::string_view ns, std::string_view name)
{
    const xqAtom prefix = FindXMPPrefix(InternAtom(ns));
    if (!prefix)
        throw XMP_Error{XMP_Error::badSchema, "Unregistered schema namespace URI"};
    if (!IsXMPName(name))
        throw XMP_Error{XMP_Error::badPath, "Invalid property name"};
    return GetXMLName(
        InternAtom(ns), InternAtom(std::string{prefix.view()} + ':' + std::string{name}));
}

// Replaces the value, the kind and the children, but leaves the name and the qualifiers.
void assign(XMPNode& node, const xqString& value, std::uint32_t options)
{
    // Alternative implies ordered, and ordered implies array. The tests must keep this order for
    // one bit to bring in the others.
    if (options & xmpAlternative)
        options |= xmpOrdered;
    if (options & xmpOrdered)
        options |= xmpArray;
    node.options = options;
    node.value = options & compositeBits ? xqString::getEmpty() : value;
    node.children.clear();
    node.foreign = nullptr;
}

// The reference holds only until the array grows or is rearranged.
XMPNode& appendItem(XMPNode& array)
{
    if (!(array.options & xmpArray))
        throw XMP_Error{XMP_Error::badPath, "The named property is not an array"};
    return array.children.emplace_back(XMPNode{registeredName(XMPNamespace::rdf, "li")});
}

// Overwrites the member of that name or adds it, so a list gets no second one through here.
void setMember(std::vector<XMPNode>& members, std::string_view ns, std::string_view name,
    const xqString& value)
{
    auto* member = const_cast<XMPNode*>(FindXMPNode(members, ns, name));
    assign(member ? *member : members.emplace_back(XMPNode{registeredName(ns, name)}), value, 0);
}

bool isInLanguage(const XMPNode& item, std::string_view language)
{
    const XMPNode* own = FindXMPNode(item.qualifiers, XMPNamespace::xml, "lang");
    // Language tags don't distinguish case, so "X-Default" matches too.
    return own && own->value.compareNoCase(language) == 0;
}

}

const XMPNode* FindXMPNode(
    const std::vector<XMPNode>& nodes, std::string_view ns, std::string_view name)
{
    for (const XMPNode& node : nodes) {
        if (node.name->namespaceURI.view() == ns && node.name->localName.view() == name)
            return &node;
    }
    return nullptr;
}

// The partition is stable, so the other languages keep their order. Items change places, and
// references to them may then mean another item.
void PutDefaultLanguageFirst(XMPNode& array)
{
    std::stable_partition(array.children.begin(), array.children.end(),
        [](const XMPNode& item) { return isInLanguage(item, "x-default"); });
}

XMPNode* XMPMetadata::find(std::string_view ns, std::string_view text)
{
    const PropertyPath path = parsePath(ns, text);
    const auto [first, end] = properties_.equal_range({ns, path.name});
    // Of several properties with the same name, the first one counts.
    XMPNode* node = first == end ? nullptr : &first->second;
    for (const std::int32_t index : path.indexes) {
        // With a count of 0 for an absent node or one that is no array, any index yields null
        // instead of an error. "[last()]" of an empty array gives position 0 and thus null as
        // well.
        const std::size_t count = node && node->options & xmpArray ? node->children.size() : 0;
        const std::size_t position = index == lastItem ? count : static_cast<std::size_t>(index);
        node = position >= 1 && position <= count ? &node->children[position - 1] : nullptr;
    }
    return node;
}

XMPNode& XMPMetadata::require(std::string_view ns, std::string_view path)
{
    XMPNode* node = find(ns, path);
    if (!node)
        throw XMP_Error{XMP_Error::badPath, "The named property does not exist"};
    return *node;
}

// Without an index the property is made if need be. With one, the array must already exist, and
// the item may be at most one past its end.
XMPNode& XMPMetadata::ensure(std::string_view ns, std::string_view text)
{
    const PropertyPath path = parsePath(ns, text);
    if (path.indexes.empty()) {
        // What was stated twice would keep its old value.
        if (const auto [first, end] = properties_.equal_range({ns, path.name}); first != end) {
            properties_.erase(std::next(first), end);
            return first->second;
        }
        const XMLName* name = registeredName(ns, path.name);
        // The key views the text of the registered name, not that of the caller, which may be gone
        // before the entry is.
        const Key key{name->namespaceURI.view(), name->localName.view()};
        return properties_.emplace(key, XMPNode{name})->second;
    }
    if (XMPNode* item = find(ns, text))
        return *item;
    XMPNode& array = require(ns, arrayOf(text));
    // An array of two items takes [3] as a new one, but [4] would leave a gap.
    if (static_cast<std::size_t>(path.indexes.back()) != array.children.size() + 1)
        throw XMP_Error{XMP_Error::badIndex, "Array index out of bounds"};
    return appendItem(array);
}

const XMPNode* XMPMetadata::getProperty(std::string_view ns, std::string_view path) const
{
    // find() changes nothing, so the const_cast only lets both kinds of callers share it.
    return const_cast<XMPMetadata*>(this)->find(ns, path);
}

// A plain property counts as its own first item, so a date that isn't in an array can still be
// read at index 1.
const XMPNode* XMPMetadata::getArrayItem(
    std::string_view ns, std::string_view array, std::int32_t index) const
{
    const XMPNode* node = getProperty(ns, array);
    if (node && !(node->options & compositeBits) && index == 1)
        return node;
    return getProperty(ns, composeArrayItemPath(array, index));
}

const XMPNode* XMPMetadata::getQualifier(std::string_view ns, std::string_view path,
    std::string_view qualifierNS, std::string_view qualifier) const
{
    const XMPNode* node = getProperty(ns, path);
    return node ? FindXMPNode(node->qualifiers, qualifierNS, qualifier) : nullptr;
}

std::vector<xqAtom> XMPMetadata::listProperties(std::string_view ns) const
{
    std::vector<xqAtom> names;
    // The empty name sorts before all others and leads to the first entry of the namespace.
    // upper_bound() then skips repeated names, so each is listed once.
    for (auto entry = properties_.lower_bound({ns, ""});
         entry != properties_.end() && entry->first.first == ns;
         entry = properties_.upper_bound(entry->first))
        names.push_back(entry->second.name->localName);
    return names;
}

void XMPMetadata::setProperty(
    std::string_view ns, std::string_view path, const xqString& value, std::uint32_t options)
{
    assign(ensure(ns, path), value, options);
}

void XMPMetadata::setReal(std::string_view ns, std::string_view path, double value)
{
    // Infinities and NaN have no fixed notation.
    if (!std::isfinite(value))
        throw XMP_Error{XMP_Error::badValue, "Not a finite number"};
    // Large enough for the fixed form of any double, whose largest values have 309 digits and
    // whose smallest run to well over 300 places. 1e3 becomes "1000".
    char digits[400];
    const char* end = std::to_chars(digits, std::end(digits), value, std::chars_format::fixed).ptr;
    setProperty(
        ns, path, xqString{std::string_view{digits, static_cast<std::size_t>(end - digits)}});
}

void XMPMetadata::setInteger(std::string_view ns, std::string_view path, std::int32_t value)
{
    setProperty(ns, path, xqString().assignLong(value));
}

void XMPMetadata::setBoolean(std::string_view ns, std::string_view path, bool value)
{
    setProperty(ns, path, value ? "True" : "False");
}

void XMPMetadata::setDate(std::string_view ns, std::string_view path, const XMPDateTime& value)
{
    setProperty(ns, path, xqString{value.format()});
}

void XMPMetadata::setArrayItem(std::string_view ns, std::string_view array, std::int32_t index,
    const xqString& value, std::uint32_t options)
{
    setProperty(ns, composeArrayItemPath(array, index), value, options);
}

// The array options matter only when the array is made here; an existing one keeps its kind, and a
// property that is no array is refused by appendItem().
void XMPMetadata::appendArrayItem(std::string_view ns, std::string_view array,
    std::uint32_t arrayOptions, const xqString& value, std::uint32_t options)
{
    if (!find(ns, array))
        setProperty(ns, array, {}, arrayOptions | xmpArray);
    assign(appendItem(require(ns, array)), value, options);
}

void XMPMetadata::setLocalizedText(
    std::string_view ns, std::string_view path, std::string_view language, const xqString& value)
{
    XMPNode& array = ensure(ns, path);
    // A property of another kind becomes an empty alternative, which drops the value or items it
    // had.
    if (!(array.options & xmpAlternative))
        assign(array, {}, xmpAlternative);
    const auto found = std::ranges::find_if(
        array.children, [&](const XMPNode& item) { return isInLanguage(item, language); });
    XMPNode& item = found == array.children.end() ? appendItem(array) : *found;
    assign(item, value, 0);
    // Needed for a new item, which has no language yet; an existing one gets the spelling of the
    // caller.
    setMember(item.qualifiers, XMPNamespace::xml, "lang", xqString{language});
    // Must come last, as the reference to the item may mean another one afterwards.
    PutDefaultLanguageFirst(array);
}

// The structure must have been made before, for instance by setProperty() with xmpStruct.
void XMPMetadata::setStructField(std::string_view ns, std::string_view path,
    std::string_view fieldNS, std::string_view field, const xqString& value)
{
    XMPNode& structure = require(ns, path);
    if (!(structure.options & xmpStruct))
        throw XMP_Error{XMP_Error::badPath, "The named property is not a structure"};
    setMember(structure.children, fieldNS, field, value);
}

// Throws when the property doesn't exist, so its value has to be set first.
void XMPMetadata::setQualifier(std::string_view ns, std::string_view path,
    std::string_view qualifierNS, std::string_view qualifier, const xqString& value)
{
    XMPNode& node = require(ns, path);
    setMember(node.qualifiers, qualifierNS, qualifier, value);
    node.foreign = nullptr;
}

// A plain name removes every property of that name, and an absent one is no error. When an item is
// removed, the later ones move up: after "date[1]" is deleted, the old "date[2]" is the first.
void XMPMetadata::deleteProperty(std::string_view ns, std::string_view text)
{
    if (const PropertyPath path = parsePath(ns, text); path.indexes.empty()) {
        properties_.erase({ns, path.name});
    } else if (const XMPNode* item = find(ns, text)) {
        std::vector<XMPNode>& items = require(ns, arrayOf(text)).children;
        // The distance from the start of the vector gives the position, which also works for
        // "[last()]".
        items.erase(items.begin() + (item - items.data()));
    }
}

// The counterpart of parsePath(): "date" and 2 give "date[2]".
std::string XMPMetadata::composeArrayItemPath(std::string_view array, std::int32_t index)
{
    return std::string{array} + '[' + (index == lastItem ? "last()" : std::to_string(index)) + ']';
}
