/*
 * Turns single PDF entries, given in their XML form, into XFDF attributes and elements on a target
 * node. ConvertPDFElement picks the converter by the kind of object, and the converter then goes
 * by the entry's key: keys with a treatment of their own are tested first, and the rest are looked
 * up in the tables of xfdfWords. A key that neither knows leaves nothing in the output. Entries
 * arrive one at a time and several may write the same attribute, so some converters first look at
 * what the target already holds.
 */
#include "forms/document/datafiles/xfdf/export/converters.h"
#include "forms/document/datafiles/xfdf/values.h"
#include "forms/document/datafiles/xfdf/words.h"
#include "forms/engine/base/exceptions.h"
#include "forms/xfa/dom/names/namespaces.h"

namespace {

std::string_view valueOf(const xqElementImpl& element)
{
    return GetXFDFAttributeAtom(element, "VAL"_xa).view();
}

// PDF's names of these values are told apart by their first letter.
void setByFirstLetter(
    xqNodeImpl& target, std::string_view attribute, XFDFWords words, std::string_view name)
{
    // The loop goes on after a match, so of two words with the same first letter the later one
    // stays. An empty name matches just the words whose PDF name is empty too.
    for (const XFDFWord& word : words) {
        if (word.pdf.substr(0, 1) == name.substr(0, 1))
            SetXFDFAttribute(target, attribute, word.xfdf);
    }
}

// Border and border effect share the attribute, and clouds are what is seen.
bool isCloudy(xqNodeImpl& target)
{
    // Reads what earlier entries have left on the target. Once the style is cloudy, later plain
    // styles are turned away, while a cloudy one that comes later still replaces a plain one.
    return target.isElement()
        && GetXFDFAttributeAtom(*asElement(&target), "style"_xa) == "cloudy"_xa;
}

// The file of the document that the data belong to.
void convertSourceFile(xqAtom key, const xqString& name, xqNodeImpl& target)
{
    // "UF" wins in either order: after "F" it overwrites the href, and an "F" that comes after it
    // finds the element there and changes nothing.
    xqElementImpl* file = FirstChildElementNamed(&target, "f"_xa);
    if (!file || key == "UF"_xa)
        SetXFDFAttribute(file ? *file : AppendXFDFElement(target, "f"_xa), "href", name);
}

// Joins the half-open range from start to end and stops at the last number there is, so a start
// beyond the end of the list gives an empty string. With 0,0,2,3,4 the range 2 to 3 gives "2", and
// 3 to 5 gives "3,4".
xqString joined(const std::vector<xqAtom>& numbers, std::size_t start, std::size_t end)
{
    xqString list;
    for (std::size_t i = start; i < std::min(end, numbers.size()); ++i)
        list.append(i == start ? "" : ",").append(numbers[i].view());
    return list;
}

// The first string with digits becomes "original" and what follows becomes "modified", told apart
// by whether the element has an attribute yet. Empty strings are passed over, so the two empty
// placeholders that the import writes for a missing ID give an "ids" without attributes.
void convertIdentifiers(const xqElementImpl& array, xqNodeImpl& target)
{
    xqElementImpl& ids = AppendXFDFElement(target, "ids"_xa);
    for (const xqElement& string : GetChildElements(&array, "STRING"_xa)) {
        if (const xqString digits = GetXFDFElementText(*string); !digits.isEmpty())
            SetXFDFAttribute(ids, ids.getAttributes().empty() ? "original" : "modified", digits);
    }
}

// Both attributes are set even when names are missing. A single name is the head alone; without
// the size test it would be taken for the tail as well, since front and back are then the same.
void convertLineEndings(const xqElementImpl& array, xqNodeImpl& target)
{
    const std::vector<xqElement> names = GetChildElements(&array, "NAME"_xa);
    SetXFDFAttribute(target, "head", names.empty() ? "" : valueOf(*names.front()));
    SetXFDFAttribute(target, "tail", names.size() < 2 ? "" : valueOf(*names.back()));
}

void convertBorder(const xqElementImpl& array, xqNodeImpl& target)
{
    // The "BS" dictionary beside the array describes the same border and is converted as an entry
    // of its own, so the array counts just where there is none.
    if (FindPDFChild(array.getParentNode(), "DICT"_xa, "BS"_xa))
        return;
    // The third number is the width, and dashes are either a nested array or whatever follows the
    // width. From 0,0,2,3,4 come width "2", dashes "3,4" and the style "dash"; from 0,0,2 come
    // width "2" and "solid".
    const std::vector<xqAtom> numbers = GetPDFNumbers(array);
    const xqElementImpl* nested = FirstChildElementNamed(&array, "ARRAY"_xa);
    const xqString dashes = nested ? JoinPDFNumbers(*nested) : joined(numbers, 3, numbers.size());
    SetXFDFAttribute(target, "width", joined(numbers, 2, 3));
    // A cloudy style from the border effect must survive this, but width and dashes are set all
    // the same.
    if (!isCloudy(target))
        SetXFDFAttribute(target, "style", dashes.isEmpty() ? "solid" : "dash");
    if (!dashes.isEmpty())
        SetXFDFAttribute(target, "dashes", dashes);
}

// Numbers are joined with two separators, comma and semicolon; the import splits such lists at
// both.
void appendPoints(const xqElementImpl& array, xqNodeImpl& target, xqAtom name)
{
    AppendText(AppendXFDFElement(target, name), JoinPDFNumbers(array, ',', ';'));
}

}

// Rich text and the checksum are dealt with before the text is decoded: the one decodes for
// itself, and the other is passed on as the element's own digits.
void ConvertPDFString(XFDFExportState& state, xqElementImpl& string, xqNodeImpl& target)
{
    const xqAtom key = GetPDFKey(string);
    const xqElementImpl* holder = asElement(string.getParentNode());
    if (key == "RC"_xa)
        return ConvertPDFRichText(state, string, target, "contents-richtext"_xa);
    if (key == "CheckSum"_xa)
        return SetXFDFAttribute(target, "checksum", GetXFDFElementText(string));

    const xqString text = GetPDFStringText(string);
    // The lists travel as a processing instruction named after the key, which FindListsInXFDF
    // looks for among the children of the root on the way back.
    if (key == "ZRVK_Lists"_xa) {
        target.appendChild(state.document->createProcessingInstruction(key, text));
        return;
    }
    // The same key can mean different things in different places, so these tests also look at what
    // holds the string. "F" and "UF" name the source file just inside the "FDF" dictionary, and a
    // date belongs to a file just inside a stream; elsewhere these keys go on to the tables below.
    const auto fileDate = FindXFDFWord(xfdfWords::fileDates, key.view());
    if ((key == "F"_xa || key == "UF"_xa) && holder && GetPDFKey(*holder) == "FDF"_xa)
        convertSourceFile(key, text, target);
    else if (fileDate && HasPDFAncestor(string, "STREAM"_xa))
        SetXFDFAttribute(target, *fileDate, text);
    else if (const auto element = FindXFDFWord(xfdfWords::textElements, key.view()))
        AppendText(AppendXFDFElement(target, InternAtom(*element)), text);
    else if (const auto attribute = FindXFDFWord(xfdfWords::texts, key.view()))
        SetXFDFAttribute(target, *attribute, text);
}

// The number's text is passed on as it stands, except for flags, which become words, and "Q",
// which is looked up by its value. A "Q" without a word for its value sets nothing.
void ConvertPDFNumber(const xqElementImpl& number, xqNodeImpl& target)
{
    const xqAtom key = GetPDFKey(number);
    const std::string_view text = valueOf(number);
    if (key == "F"_xa) {
        SetXFDFAttribute(target, "flags", FormatXFDFFlags(xqString{text}));
    } else if (key == "Q"_xa) {
        if (const auto word = FindXFDFWord(xfdfWords::justifications, text))
            SetXFDFAttribute(target, "justification", *word);
    } else if (const auto attribute = FindXFDFWord(xfdfWords::numbers, key.view())) {
        SetXFDFAttribute(target, *attribute, text);
    }
}

// "LE" comes here when it is a single name and so has a head but no tail; a pair comes as an array
// through convertLineEndings. The order of the tests matters for "Subtype", which is a MIME type
// within a stream and is left to the table elsewhere.
void ConvertPDFName(const xqElementImpl& name, xqNodeImpl& target)
{
    const xqAtom key = GetPDFKey(name);
    const std::string_view value = valueOf(name);
    if (key == "E"_xa)
        SetXFDFAttribute(target, "encoding", xqString{value}.toLowerRange());
    else if (key == "LE"_xa)
        SetXFDFAttribute(target, "head", value);
    else if (key == "RT"_xa)
        setByFirstLetter(target, "replyType", xfdfWords::replyTypes, value);
    else if (key == "S"_xa && !isCloudy(target))
        setByFirstLetter(target, "style", xfdfWords::styles, value);
    else if (key == "Sy"_xa)
        setByFirstLetter(target, "symbol", xfdfWords::symbols, value == "None" ? "" : value);
    else if (key == "Subtype"_xa && HasPDFAncestor(name, "STREAM"_xa))
        SetXFDFAttribute(target, "mimetype", value);
    else if (const auto attribute = FindXFDFWord(xfdfWords::names, key.view()))
        SetXFDFAttribute(target, *attribute, value);
}

void ConvertPDFBool(const xqElementImpl& boolean, xqNodeImpl& target)
{
    // Anything but "true" counts as "no", a missing value included.
    if (const auto attribute = FindXFDFWord(xfdfWords::booleans, GetPDFKey(boolean).view()))
        SetXFDFAttribute(target, *attribute, valueOf(boolean) == "true" ? "yes" : "no");
}

// Arrays that become elements make their container first and then fill it, so an empty one still
// leaves an empty "annots", "fields" or "inklist". The other arrays become attributes of the
// target, apart from the identifiers and the vertices.
void ConvertPDFArray(XFDFExportState& state, xqElementImpl& array, xqNodeImpl& target)
{
    const xqAtom key = GetPDFKey(array);
    if (key == "Annots"_xa) {
        xqElementImpl& annots = AppendXFDFElement(target, "annots"_xa);
        for (const xqElement& item : GetChildElements(&array)) {
            // Annotations are indirect objects, and DEFINE marks where one is written out. An item
            // without it is not converted.
            if (item->hasAttributeNS(""_xa, "DEFINE"_xa))
                ConvertPDFElement(state, *item, annots);
        }
    } else if (key == "Fields"_xa) {
        ConvertPDFChildren(state, array, AppendXFDFElement(target, "fields"_xa));
    } else if (key == "ID"_xa) {
        convertIdentifiers(array, target);
    } else if (key == "InkList"_xa) {
        xqElementImpl& list = AppendXFDFElement(target, "inklist"_xa);
        for (const xqElement& stroke : GetChildElements(&array, "ARRAY"_xa))
            appendPoints(*stroke, list, "gesture"_xa);
    } else if (key == "Vertices"_xa || key == "vertices"_xa) {
        appendPoints(array, target, "vertices"_xa);
    } else if (key == "L"_xa) {
        // Two numbers make the start and the rest the end: 10,20,30,40 gives start "10,20" and end
        // "30,40".
        const std::vector<xqAtom> numbers = GetPDFNumbers(array);
        SetXFDFAttribute(target, "start", joined(numbers, 0, 2));
        SetXFDFAttribute(target, "end", joined(numbers, 2, numbers.size()));
    } else if (key == "LE"_xa) {
        convertLineEndings(array, target);
    } else if (key == "CO"_xa) {
        // The offsets are told apart by position, and a short array sets just what it has.
        const std::vector<xqAtom> offsets = GetPDFNumbers(array);
        if (!offsets.empty())
            SetXFDFAttribute(target, "caption-offset-h", offsets[0].view());
        if (offsets.size() > 1)
            SetXFDFAttribute(target, "caption-offset-v", offsets[1].view());
    } else if (key == "Border"_xa) {
        convertBorder(array, target);
    } else if (const auto attribute = FindXFDFWord(xfdfWords::colors, key.view())) {
        // A color without components is formatted as a bare "#", which stands for no color, so no
        // attribute is set.
        if (const xqString color = FormatXFDFColor(array); color != "#")
            SetXFDFAttribute(target, *attribute, color);
    } else if (const auto list = FindXFDFWord(xfdfWords::numberLists, key.view())) {
        SetXFDFAttribute(target, *list, JoinPDFNumbers(array).view());
    }
}

// Tries the text as XML and falls back to a plain text node when parsing throws, so broken markup
// is kept as readable text instead of ending the export. An empty text adds no element.
void ConvertPDFRichText(
    XFDFExportState& state, const xqElementImpl& string, xqNodeImpl& target, xqAtom elementName)
{
    const xqString text = GetPDFStringText(string);
    if (text.isEmpty())
        return;
    xqNode content;
    try {
        content = ParseXFDFElement(*state.document, SkipXMLDeclaration(text));
        // Content outside the XHTML namespace takes that of XFDF all the way down, so that it fits
        // the document around it. SerializeXFDFRichText clears this namespace again on import.
        if (content->getNamespaceURI().view() != XFANamespace::xhtml)
            SetNamespaceURI(*content, GetXFDFNamespace(), {.deep = true});
    } catch (const xqExFull&) {
        content = state.document->createTextNode(text);
    }
    AppendXFDFElement(target, elementName).appendChild(content);
}
