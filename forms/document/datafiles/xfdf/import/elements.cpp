/*
 * Walks an XFDF document and builds the matching tree of PDF objects. ConvertXFDFToFDF makes the
 * state that is shared by the whole walk, and ConvertXFDFElement takes every element through the
 * nesting guard to convertElement, which chooses by local name. Converters for containers make
 * their dictionary or array first and pass it down as the target of their children, so the target
 * tells a converter where it stands. Lists of annotations and fields are remembered in the state,
 * so that a second list can join the first.
 */
#include "forms/document/datafiles/xfdf/ex_data.h"
#include "forms/document/datafiles/xfdf/import/converters.h"
#include "forms/document/datafiles/xfdf/words.h"
#include "forms/engine/base/base64.h"
#include "forms/engine/base/exceptions.h"

#include <algorithm>

namespace {

// Element names are in lower case and do not show capitals within a word, so these spellings
// cannot be worked out from them: "freetext" has to become "FreeText".
constexpr std::string_view subtypes[] = {"Caret", "Circle", "FileAttachment", "FreeText",
    "Highlight", "Ink", "Line", "Polygon", "PolyLine", "Popup", "Projection", "Redact", "Sound",
    "Square", "Stamp", "StrikeOut", "Text", "Underline"};

xqString subtypeOf(const xqElementImpl& annotation)
{
    for (const std::string_view subtype : subtypes) {
        if (xqString::borrow(subtype).toLowerRange() == annotation.getLocalName().view())
            return xqString::borrow(subtype);
    }
    // Names beyond the list get a capital first letter, so "link" becomes "Link".
    return xqString{annotation.getNodeName()}.toUpperRange(0, 1);
}

// AddXFDFEntry returns the entry it has made, so nested calls build from the outside in. The
// catalog takes object 1 at once, and annotations and streams are numbered from 2 on.
void convertRoot(XFDFImportState& state, const xqElementImpl& element, xqNodeImpl& target)
{
    xqElementImpl& pdf = AddXFDFEntry("PDF"_xa, "", target);
    xqElementImpl& catalog = AddXFDFEntry("DICT"_xa, "", AddXFDFEntry("CATALOG"_xa, "", pdf));
    AddXFDFEntry("NULL"_xa, "", AddXFDFEntry("INFO"_xa, "", pdf));
    catalog.setAttribute("DEFINE"_xa, "1/0"_xa);
    xqElementImpl& fdf = AddXFDFEntry("DICT"_xa, "FDF", catalog);
    ConvertXFDFChildren(state, element, fdf);
    // The lists are a processing instruction, which the walk over child elements does not see, so
    // they are fetched separately.
    if (const xqString lists = FindListsInXFDF(element); !lists.isEmpty())
        AddXFDFTextEntry("ZRVK_Lists", lists, fdf);
}

// A second entry of the same key would take the first one's place.
void joinLists(xqElement& first, xqElementImpl& list)
{
    // The first list is just remembered and then caught by the test for itself below. Lists under
    // different parents do not share a key and stay where they are.
    if (!first)
        first = &list;
    if (first.get() == &list || first->getParentNode() != list.getParentNode())
        return;
    // Appending a node moves it out of its old parent, so taking the first child again and again
    // empties the list and ends the loop.
    while (list.hasChildNodes())
        first->appendChild(list.getFirstChild());
    list.getParentNode()->removeChild(&list);
}

// Each becomes an object, which takes hundreds of times what it takes here.
std::size_t countNumbers(const xqElementImpl& annotation)
{
    // Counts separators, which is one less than the numbers in a text: "1,2;3,4" gives 3. That is
    // close enough for a limit and needs no parsing.
    const auto countIn = [](const xqString& text) {
        return static_cast<std::size_t>(
            std::ranges::count_if(text.view(), [](char c) { return c == ',' || c == ';'; }));
    };
    std::size_t count = 0;
    // All attributes are counted, whatever their names, so commas in ordinary text add to the sum
    // as well.
    for (const xqAttr& attribute : annotation.getAttributes())
        count += countIn(attribute->getValueAtom());
    for (const xqElement& part : GetChildElements(&annotation))
        if (part->getLocalName() == "vertices"_xa)
            count += countIn(GetXFDFElementText(*part));
        else if (part->getLocalName() == "inklist"_xa)
            for (const xqElement& gesture : GetChildElements(part.get()))
                count += countIn(GetXFDFElementText(*gesture));
    return count;
}

void requireFewNumbers(const xqElementImpl& annotations)
{
    constexpr std::size_t most = 1'000'000; // a signature drawn by hand has some hundreds
    std::size_t count = 0;
    // The sum runs over all annotations of the list, so many small drawings reach the limit as one
    // large one does. Exactly 1,000,000 still passes.
    for (const xqElement& annotation : GetChildElements(&annotations))
        if (count += countNumbers(*annotation); count > most)
            ThrowEngineText("The drawings in the comments have too many points.");
}

void convertAnnotations(XFDFImportState& state, const xqElementImpl& element, xqNodeImpl& target)
{
    // Must come before the conversion, since the limit is there to keep the objects from being
    // made at all.
    requireFewNumbers(element);
    xqElementImpl& list = AddXFDFEntry("ARRAY"_xa, "Annots", target);
    ConvertXFDFChildren(state, element, list);
    // References are resolved while the list holds just its own annotations. After joining, those
    // of an earlier list would be gone through a second time.
    ResolveXFDFAnnotRefs(state, list);
    joinLists(state.annots, list);
}

// Nothing but fields may stand among fields.
xqElementImpl& addFieldList(XFDFImportState& state, const std::vector<xqElement>& fields,
    std::string_view key, xqNodeImpl& target)
{
    xqElementImpl& list = AddXFDFEntry("ARRAY"_xa, key, target);
    // Goes through ConvertXFDFElement and not straight to convertField, so that each level of
    // fields is seen by the nesting guard.
    for (const xqElement& field : fields)
        ConvertXFDFElement(state, *field, list);
    return list;
}

void convertField(XFDFImportState& state, const xqElementImpl& element, xqNodeImpl& target)
{
    xqElementImpl& dict = AddXFDFEntry("DICT"_xa, "", target);
    AddXFDFTextEntry("T", GetXFDFAttribute(element, "name"_xa), dict);
    const std::vector<xqElement> values = GetChildElements(&element, "value"_xa);
    // Several values share one array under "V", while a single one becomes the entry itself. The
    // values "a" and "b" give an array of two strings, "a" alone gives a string, and no value
    // gives no "V".
    xqElementImpl& valueHolder = values.size() > 1 ? AddXFDFEntry("ARRAY"_xa, "V", dict) : dict;
    for (const xqElement& value : values)
        ConvertXFDFElement(state, *value, valueHolder);
    for (const xqElement& value : GetChildElements(&element, "value-richtext"_xa))
        ConvertXFDFElement(state, *value, dict);
    // "Kids" is left out when there are none, so a field at the end of a branch has no empty
    // array.
    if (const auto kids = GetChildElements(&element, "field"_xa); !kids.empty())
        addFieldList(state, kids, "Kids", dict);
}

void convertFile(const xqElementImpl& element, xqNodeImpl& target)
{
    AddXFDFTextEntry("F", GetXFDFAttribute(element, "href"_xa), target);
    // An "ids" element beside this one writes the "ID" entry itself. Without it two empty strings
    // take its place, which the export passes over again.
    if (FirstChildElementNamed(element.getParentNode(), "ids"_xa))
        return;
    xqElementImpl& placeholder = AddXFDFEntry("ARRAY"_xa, "ID", target);
    AddXFDFEntry("STRING"_xa, "", placeholder);
    AddXFDFEntry("STRING"_xa, "", placeholder);
}

// The two identifiers have no keys and are told apart by their order, so the original must come
// first.
void convertIdentifiers(const xqElementImpl& element, xqNodeImpl& target)
{
    xqElementImpl& array = AddXFDFEntry("ARRAY"_xa, "ID", target);
    for (const xqAtom name : {"original"_xa, "modified"_xa})
        AddXFDFHexEntry("", GetXFDFAttribute(element, name), array);
}

// Each gesture becomes an array of its own, which keeps separate strokes from running into one
// line.
void convertInkList(const xqElementImpl& element, xqNodeImpl& target)
{
    xqElementImpl& list = AddXFDFEntry("ARRAY"_xa, "InkList", target);
    for (const xqElement& gesture : GetChildElements(&element, "gesture"_xa))
        AddXFDFNumberArrayEntry("", GetXFDFElementText(*gesture), list);
}

// Writes the width twice, as the third number of the array and as "W" of the style dictionary, so
// readers of either form find it: width 2 gives 0,0,2.
void convertBorder(const xqElementImpl& element, xqNodeImpl& target)
{
    const xqString width = GetXFDFAttribute(element, "width"_xa);
    AddXFDFNumberArrayEntry("Border", ConcatStrings("0,0,"_xq, width), target);
    AddXFDFNumberEntry("W", width, AddXFDFEntry("DICT"_xa, "BS", target));
}

// Of the targets, only the dictionaries of annotations are indirect.
bool isAnnotation(const xqNodeImpl& target)
{
    return target.isElement() && asElement(&target)->hasAttributeNS(""_xa, "DEFINE"_xa);
}

// The packet names its own key and could be any entry: an action, or the scripts of the FDF.
void convertAppearance(XFDFImportState& state, const xqElementImpl& element, xqNodeImpl& target)
{
    // The dictionaries of fields and of the FDF itself have no DEFINE, so an appearance found
    // there is dropped before it is decoded.
    if (!isAnnotation(target))
        return;
    const std::string packet = DecodeBase64(GetXFDFElementText(element));
    // Text that decodes to nothing but white space holds no dictionary and would not parse.
    if (packet.find_first_not_of(" \t\r\n") == packet.npos)
        return;
    const xqElement dict = ParseXFDFElement(*state.document, packet);
    // KEYHEX is turned down whatever its value, and KEY unless it is "AP". Going by local names,
    // this also catches such an attribute with a prefix, next to a plain KEY that would pass
    // alone.
    const auto isOtherKey = [](const xqAttr& attribute) {
        const xqAtom name = attribute->getLocalName();
        return name == "KEYHEX"_xa || (name == "KEY"_xa && attribute->getValueAtom() != "AP"_xa);
    };
    // The packet is added just when it is a dictionary, its key is "AP" and no attribute gives it
    // another. Otherwise it is dropped without an error and the annotation goes without its
    // appearance.
    if (dict->getNodeName() == "DICT"_xa && GetPDFKey(*dict) == "AP"_xa
        && std::ranges::none_of(dict->getAttributes(), isOtherKey))
        target.appendChild(dict);
}

// These read all of their parent, and the last one's entry replaces those before it. Converting
// each would cost the square of their number.
bool isReplacedLater(const xqElementImpl& element)
{
    // Of three "f" elements in a row, the first two find a later one and are skipped, and the
    // third is converted.
    const xqAtom name = element.getLocalName();
    return (name == "f"_xa || name == "data"_xa || name == "ex_data"_xa)
        && NextSiblingElementNamed(element, name);
}

// Fixed names and the word table come first, because the last branch takes whatever is left for an
// annotation. A new element of XFDF therefore needs its own branch above it, or it turns into a
// dictionary with its name as the subtype.
void convertElement(XFDFImportState& state, xqElementImpl& element, xqNodeImpl& target)
{
    const xqAtom name = element.getLocalName();
    if (name == "xfdf"_xa) {
        convertRoot(state, element, target);
    } else if (name == "annots"_xa) {
        convertAnnotations(state, element, target);
    } else if (name == "fields"_xa) {
        // Without fields to convert, the whole element is skipped, and "Fields" is not even
        // written as an empty array.
        if (state.convertFields)
            joinLists(state.fields,
                addFieldList(state, GetChildElements(&element, "field"_xa), "Fields", target));
    } else if (name == "field"_xa) {
        state.nesting.enterFieldOrAnnotation([&] { convertField(state, element, target); });
    } else if (name == "value"_xa) {
        // The target shows which form convertField has chosen: in an array the value is an item
        // without a key, in a dictionary it is the entry "V".
        AddXFDFTextEntry(
            target.getLocalName() == "ARRAY"_xa ? "" : "V", GetXFDFElementText(element), target);
    } else if (name == "value-richtext"_xa) {
        AddXFDFTextEntry("RV", SerializeXFDFRichText(element), target);
    } else if (name == "contents-richtext"_xa) {
        AddXFDFTextEntry("RC", SerializeXFDFRichText(element), target);
    } else if (const auto key = FindPDFWord(xfdfWords::textElements, name.view())) {
        AddXFDFTextEntry(*key, GetXFDFElementText(element), target);
    } else if (name == "f"_xa) {
        convertFile(element, target);
    } else if (name == "ids"_xa) {
        convertIdentifiers(element, target);
    } else if (name == "vertices"_xa) {
        AddXFDFNumberArrayEntry("Vertices", GetXFDFElementText(element), target);
    } else if (name == "inklist"_xa) {
        convertInkList(element, target);
    } else if (name == "border"_xa) {
        convertBorder(element, target);
    } else if (name == "appearance"_xa) {
        convertAppearance(state, element, target);
    } else if (name == "ex_data"_xa) {
        ConvertXFDFToExData(element, target);
    } else if (name == "data"_xa || name == "resource"_xa) {
        ConvertXFDFEmbeddedStream(state, element, target);
    } else {
        ConvertXFDFAnnotation(state, element, subtypeOf(element), target);
    }
}

}

// Looks at the direct children of the root and takes the first match. An empty result makes
// convertRoot leave the entry out.
xqString FindListsInXFDF(const xqElementImpl& xfdf)
{
    for (const xqNodeImpl* node = xfdf.getFirstChild(); node; node = node->getNextSibling())
        if (node->getNodeType() == XMLNodeType::processingInstruction
            && node->getNodeName() == "ZRVK_Lists"_xa)
            return node->getNodeValue();
    return {};
}

void ConvertXFDFToFDF(xqNodeImpl& source, xqNodeImpl& target, bool skipsFields)
{
    // A fresh state for each call, so object numbers start again and no list of an earlier
    // document is joined.
    XFDFImportState state{GetDocumentOf(target), !skipsFields};
    if (xqElementImpl* element = asElement(&source))
        ConvertXFDFElement(state, *element, target);
}

// The one way into convertElement, so no element escapes the count of nesting levels.
void ConvertXFDFElement(XFDFImportState& state, xqElementImpl& element, xqNodeImpl& target)
{
    state.nesting.enterElement([&] { convertElement(state, element, target); });
}

void ConvertXFDFChildren(XFDFImportState& state, const xqElementImpl& element, xqNodeImpl& target)
{
    for (const xqElement& child : GetChildElements(&element)) {
        // A "resource" is reached through the "data" beside it.
        if (child->getLocalName() != "resource"_xa && !isReplacedLater(*child))
            ConvertXFDFElement(state, *child, target);
    }
}

// Elements after the first are not written. Clearing the namespace of XFDF keeps its declaration
// out of the stored text, but it changes the source tree itself; content in another namespace,
// such as XHTML, keeps its own.
xqString SerializeXFDFRichText(const xqElementImpl& element)
{
    const std::vector<xqElement> children = GetChildElements(&element);
    if (children.empty())
        return GetXFDFElementText(element);
    if (children[0]->getNamespaceURI() == GetXFDFNamespace())
        SetNamespaceURI(*children[0], ""_xa, {.deep = true});
    return SerializeXFDFNode(children[0].get());
}
