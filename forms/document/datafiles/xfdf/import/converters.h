#pragma once

#include "forms/document/datafiles/xfdf/nodes.h"
#include "forms/document/datafiles/xfdf/xfdf.h"

// From XFDF to the XML form of PDF objects. Each converter appends what its element or attribute
// becomes to the target. Elements are known by their local names, and no value is an error.

struct XFDFImportState {
    const xqDocument document;
    const bool convertFields;

    XFDFNesting nesting;
    std::uint64_t nextObjectNumber = 2; // the catalog has 1
    // The first of each; a second list joins it.
    xqElement fields;
    xqElement annots;
};

void ConvertXFDFElement(XFDFImportState& state, xqElementImpl& element, xqNodeImpl& target);
void ConvertXFDFChildren(XFDFImportState& state, const xqElementImpl& element, xqNodeImpl& target);
void ConvertXFDFAnnotation(XFDFImportState& state, const xqElementImpl& element,
    const xqString& subtype, xqNodeImpl& target);
// A "data" or "resource" of a file attachment or a sound; nothing of others.
void ConvertXFDFEmbeddedStream(
    XFDFImportState& state, const xqElementImpl& element, xqNodeImpl& target);
// The rich text's first element as XML, or else its text.
xqString SerializeXFDFRichText(const xqElementImpl& element);

// Numbers the objects that the array defines, lists pop-ups behind their holders and lets the
// references of appearances name those numbers.
void ResolveXFDFAnnotRefs(XFDFImportState& state, xqElementImpl& annots);

// Entries. Without a key they are items of an array.

xqElementImpl& AddXFDFEntry(xqAtom kind, std::string_view key, xqNodeImpl& parent);
// Some keys have no entry for an empty text, and "F" becomes "UF" beyond ASCII.
void AddXFDFTextEntry(std::string_view key, const xqString& text, xqNodeImpl& parent);
void AddXFDFHexEntry(std::string_view key, const xqString& digits, xqNodeImpl& parent);
// 0 for what is no number.
void AddXFDFNumberEntry(std::string_view key, const xqString& text, xqNodeImpl& parent);
void AddXFDFNameEntry(std::string_view key, std::string_view name, xqNodeImpl& parent);
void AddXFDFBoolEntry(std::string_view key, xqAtom value, xqNodeImpl& parent);
// Commas and semicolons part the numbers.
void AddXFDFNumberArrayEntry(std::string_view key, const xqString& text, xqNodeImpl& parent);
void AddXFDFColorComponent(std::uint8_t component, xqNodeImpl& parent);

// Nothing of a null attribute, or of one that stands for no entry.
void ConvertXFDFAttribute(const xqAttrImpl* attribute, xqNodeImpl& target);
// Converts the attributes of these names that the element has, in this order.
void ConvertXFDFAttributes(
    const xqElementImpl& element, std::initializer_list<xqAtom> names, xqNodeImpl& target);
