/*
 * Converts dictionaries in the XML form of PDF objects to XFDF. ConvertPDFDict chooses by the
 * attributes and key of a dictionary whether it becomes a field, an annotation or another element,
 * or only passes its children through. Fields and annotations recurse inside the nesting object of
 * the shared state. Appearances are merely recorded in that state here, to be filled later.
 */
#include "forms/document/datafiles/xfdf/ex_data.h"
#include "forms/document/datafiles/xfdf/export/converters.h"
#include "forms/document/datafiles/xfdf/values.h"

namespace {

bool isEntry(const xqElementImpl& element, xqAtom kind, xqAtom key)
{
    return element.getLocalName() == kind && GetPDFKey(element) == key;
}

// The entry under the key. Of several, the last one counts.
xqElementImpl* findEntry(const xqElementImpl& dict, xqAtom kind, xqAtom key)
{
    // Walking backwards makes the first match the last entry in the document.
    for (xqNodeImpl* child = dict.getLastChild(); child; child = child->getPreviousSibling()) {
        if (child->isElement() && isEntry(*asElement(child), kind, key))
            return asElement(child);
    }
    return nullptr;
}

bool isElementName(xqAtom name)
{
    // A colon is refused within each part, so a name can have one prefix at most. Names that begin
    // with "xml" are reserved by XML.
    const auto isPlain = [](xqAtom part) {
        return GetPlainXMLName(part)->isValid && part.view().find(':') == std::string_view::npos;
    };
    const XMLName& parts = *GetXMLName(GetXFDFNamespace(), name);
    return isPlain(parts.localName) && !name.view().starts_with("xml")
        && (!parts.isPrefixed() || isPlain(parts.prefix));
}

void convertAnnotation(XFDFExportState& state, const xqElementImpl& dict, xqNodeImpl& target)
{
    const xqElementImpl* subtype = findEntry(dict, "NAME"_xa, "Subtype"_xa);
    if (!subtype)
        return;
    // The subtype names the element: "FreeText" becomes `freetext`. Without a subtype, or with one
    // that can't be an element's name, the annotation is left out whole.
    const xqAtom name = InternAtom(GetXFDFAttribute(*subtype, "VAL"_xa).toLowerRange());
    if (!isElementName(name))
        return;
    xqElementImpl& annotation = AppendXFDFElement(target, name);

    xqElementImpl* rich = findEntry(dict, "STRING"_xa, "RC"_xa);
    xqElementImpl* plain = findEntry(dict, "STRING"_xa, "Contents"_xa);
    if (rich)
        ConvertPDFElement(state, *rich, annotation);
    // The plain contents are only a fallback, for when there is no rich text or its conversion
    // added no child.
    if (plain && !annotation.hasChildNodes())
        ConvertPDFElement(state, *plain, annotation);
    // The three entries dealt with above are skipped here, so plain contents that lost to rich
    // text are not exported at all.
    for (const xqElement& entry : GetChildElements(&dict)) {
        if (entry.get() != subtype && entry.get() != rich && entry.get() != plain)
            ConvertPDFElement(state, *entry, annotation);
    }
}

void convertBorderStyle(XFDFExportState& state, const xqElementImpl& dict, xqNodeImpl& target)
{
    // The width may be stored as an integer or as a fixed-point number; the second kind is looked
    // up only when the first is missing.
    const xqElementImpl* width = FindPDFChild(&dict, "INT"_xa, "W"_xa);
    if (width || (width = FindPDFChild(&dict, "FIXED"_xa, "W"_xa)))
        SetXFDFAttribute(target, "width", GetXFDFAttribute(*width, "VAL"_xa));
    ConvertPDFChildren(state, dict, target);
}

void convertFDF(XFDFExportState& state, const xqElementImpl& dict, xqNodeImpl& target)
{
    xqElementImpl& root = DeclareOwnNamespace(AppendXFDFElement(target, "xfdf"_xa));
    // Tells readers of the XML to keep blanks, which may be part of a field's value.
    root.setAttributeNS("http://www.w3.org/XML/1998/namespace"_xa, "xml:space"_xa, "preserve"_xa);
    ConvertPDFChildren(state, dict, root);
}

void convertFieldContent(XFDFExportState& state, const xqElementImpl& dict, xqElementImpl& field)
{
    const auto appendValue
        = [&](const xqString& text) { AppendText(AppendXFDFElement(field, "value"_xa), text); };
    // The first case that fits decides alone. A field with `Kids` exports these and no value of
    // its own. An array under `V` gives one `value` element per string, so a list with two choices
    // gets two. Rich text is taken ahead of the plain string, but an empty `RV` falls through to
    // `V`.
    if (const xqElementImpl* kids = findEntry(dict, "ARRAY"_xa, "Kids"_xa)) {
        for (const xqElement& kid : GetChildElements(kids, "DICT"_xa))
            ConvertPDFField(state, *kid, field);
    } else if (const xqElementImpl* values = findEntry(dict, "ARRAY"_xa, "V"_xa)) {
        for (const xqElement& value : GetChildElements(values, "STRING"_xa))
            appendValue(GetPDFStringText(*value));
    } else if (const xqElementImpl* rich = findEntry(dict, "STRING"_xa, "RV"_xa);
               rich && rich->hasChildNodes()) {
        ConvertPDFRichText(state, *rich, field, "value-richtext"_xa);
    } else if (const xqElementImpl* text = findEntry(dict, "STRING"_xa, "V"_xa)) {
        appendValue(GetPDFStringText(*text));
    } else if (const xqElementImpl* name = findEntry(dict, "NAME"_xa, "V"_xa)) {
        // A value that is a name, as check boxes have, is written as text.
        appendValue(GetXFDFAttribute(*name, "VAL"_xa));
    }
}

}

void ConvertPDFDict(XFDFExportState& state, xqElementImpl& dict, xqNodeImpl& target)
{
    const xqAtom key = GetPDFKey(dict);
    const xqAtom definition = GetXFDFAttributeAtom(dict, "DEFINE"_xa);
    // Dictionaries without attributes have neither key nor definition, so this test comes first;
    // the later ones would drop them.
    if (dict.getAttributes().empty()) {
        ConvertPDFField(state, dict, target);
    } else if (definition == "1/0"_xa || key == "BE"_xa || key == "EF"_xa || key == "FS"_xa
        || key == "Params"_xa) {
        ConvertPDFChildren(state, dict, target);
    } else if (key == "AP"_xa) {
        // The element is appended now to hold its place among its siblings. Both vectors grow
        // together, so that equal indexes pair an element with its dictionary.
        state.appearanceElements.emplace_back(&AppendXFDFElement(target, "appearance"_xa));
        state.appearanceDicts.emplace_back(&dict);
    } else if (key == "BS"_xa) {
        convertBorderStyle(state, dict, target);
    } else if (key == "ExData"_xa) {
        ConvertExDataToXFDF(dict, target);
    } else if (key == "FDF"_xa) {
        // The tests by key come before the one for a definition, so that a defined dictionary
        // under a known key isn't taken for an annotation.
        convertFDF(state, dict, target);
    } else if (!definition.isEmpty()) {
        state.nesting.enterFieldOrAnnotation([&] { convertAnnotation(state, dict, target); });
    }
}

void ConvertPDFField(XFDFExportState& state, const xqElementImpl& dict, xqNodeImpl& target)
{
    const xqElementImpl* name = findEntry(dict, "STRING"_xa, "T"_xa);
    // A field without a name is dropped together with its kids.
    if (!name)
        return;
    xqElementImpl& field = AppendXFDFElement(target, "field"_xa);
    // Only the field's own part of the name is written, and the nesting gives the rest: "city"
    // below "address" becomes a `field` inside a `field`.
    SetXFDFAttribute(field, "name", GetPDFStringText(*name));
    state.nesting.enterFieldOrAnnotation([&] { convertFieldContent(state, dict, field); });
}
