#pragma once

#include "forms/document/datafiles/xfdf/nodes.h"
#include "forms/document/datafiles/xfdf/xfdf.h"

#include <unordered_map>
#include <vector>

// From the XML form of PDF objects to XFDF. Each converter puts what its element becomes below the
// target, or among the target's attributes; an entry whose key it doesn't know becomes nothing.

class XFDFExportState {
public:
    explicit XFDFExportState(xqDocumentImpl& document)
        : document(&document)
    {
    }

    void run(xqElementImpl& source, xqNodeImpl& target);

    const xqDocument document;
    XFDFNesting nesting;
    // The elements stay empty until all dictionaries are known, since these share objects.
    std::vector<xqElement> appearanceElements;
    std::vector<xqElement> appearanceDicts;

private:
    void numberReferences(xqElementImpl& appearance);
    void markDefinitions(xqElementImpl& appearance);

    std::unordered_map<xqAtom, std::size_t> referenceIds_;
};

void ConvertPDFElement(XFDFExportState& state, xqElementImpl& element, xqNodeImpl& target);
void ConvertPDFChildren(XFDFExportState& state, const xqNodeImpl& node, xqNodeImpl& target);

void ConvertPDFString(XFDFExportState& state, xqElementImpl& string, xqNodeImpl& target);
void ConvertPDFNumber(const xqElementImpl& number, xqNodeImpl& target);
void ConvertPDFName(const xqElementImpl& name, xqNodeImpl& target);
void ConvertPDFBool(const xqElementImpl& boolean, xqNodeImpl& target);
void ConvertPDFArray(XFDFExportState& state, xqElementImpl& array, xqNodeImpl& target);
// What is no XML stands in the new element as text.
void ConvertPDFRichText(
    XFDFExportState& state, const xqElementImpl& string, xqNodeImpl& target, xqAtom elementName);
void ConvertPDFDict(XFDFExportState& state, xqElementImpl& dict, xqNodeImpl& target);
void ConvertPDFStream(XFDFExportState& state, xqElementImpl& stream, xqNodeImpl& target);
void ConvertPDFField(XFDFExportState& state, const xqElementImpl& dict, xqNodeImpl& target);

inline xqElementImpl& AppendXFDFElement(xqNodeImpl& parent, xqAtom name)
{
    return AppendElement(parent, GetXFDFNamespace(), name);
}
// Nothing unless the target is an element.
void SetXFDFAttribute(xqNodeImpl& target, std::string_view name, std::string_view value);
