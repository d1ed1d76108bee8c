#pragma once

#include "forms/util/strings/form_string.h"
#include "forms/xfa/layout/nodes/layout_node.h"
#include "pellumo/api/pds_write.h"

class PDFRDriverBase;

// Where kids go.
inline constexpr std::int32_t firstKid = -1, lastKid = 0x7FFFFFFE;

// The elements of a document's tree of tags, and what they say of themselves. Each is its
// dictionary. Empty texts aren't written.
class PDFStructElements {
public:
    explicit PDFStructElements(PDFRDriverBase& driver)
        : driver_(driver)
    {
    }

    // A new element of that type, which stands nowhere in the tree. Raises
    // OutputError::cannotChangeStructure where the document takes none.
    CosObj make(Atom type) const;
    void setType(CosObj element, Atom type) const;

    // The locale that the object states; what it inherits says an element above.
    void setStructLang(CosObj element, XFANodeImpl& formNode) const;
    void setStructAlt(CosObj element, const xqString& text) const;
    void setStructExpansion(CosObj element, const xqString& text) const;
    // Takes the ID away from the element that has it. Raises OutputError::cannotChangeStructure.
    void setStructElementId(CosObj element, const xqString& id) const;
    void addTableSummary(CosObj table, const xqString& text) const;
    void addListAttributes(CosObj list, Atom numbering) const;
    // What it is the heading of: "Row", "Column", or Atom::none for other cells.
    void addCellAttributes(
        CosObj cell, Atom scope, std::size_t span, const std::vector<xqString>& headerIds) const;

private:
    PDFRDriverBase& driver_;
};

FormString ToPDFText(const xqString& text); // the bytes of a PDF text string
// "en-GB" for "en_GB"; empty for "ambient", the language of the machine.
xqString ToLanguageTag(const xqString& locale);

// What the object says of its part in the text, such as "TH" or "H1"; nothing without an `assist`.
std::optional<xqString> GetXFAAssistRole(XFANodeImpl& formNode);
// Only where it is stated.
std::optional<XFALayoutStrategy> GetStatedXFALayout(XFANodeImpl& formNode);
// A table, or rows below each other, that stand among the rows of a table.
bool IsXFARowGroup(XFALayoutNodeImpl& node);
