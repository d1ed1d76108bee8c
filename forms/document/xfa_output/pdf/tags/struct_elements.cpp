/*
 * Structure elements are made, typed and given attributes through the host's calls, and what the
 * form states of role, layout and language is read for them. Texts pass ToPDFText() on their way
 * into the document, so an ID and a cell's reference to it get the same bytes. make() and
 * setStructElementId() turn a failure of the host into an error of the engine, while the other
 * writers leave it to their callers. Attributes of a table, list or cell go into a new attribute
 * object that is then added to the element.
 */
#include "forms/document/xfa_output/pdf/tags/struct_elements.h"

#include "forms/document/xfa_output/base/output_error_ids.h"
#include "forms/document/xfa_output/pdf/pdf_driver.h"
#include "forms/engine/base/messages.h"
#include "forms/host/tables/host_calls.h"
#include "forms/util/pdf/pdf_objects.h"
#include "forms/util/strings/engine_strings.h"
#include "forms/xfa/dom/queries/node_paths.h"

#include <unicode/locid.h>

namespace {

// Hands a text to one of the host's entries that take it as bytes.
template <class Entry> void setText(const Entry& entry, CosObj element, const xqString& text)
{
    if (text.isEmpty())
        return;
    // Kept in a variable because the bytes are only a view of it and must last through the call.
    const FormString converted = ToPDFText(text);
    const std::string_view bytes = converted.bytes();
    entry(element, reinterpret_cast<const std::uint8_t*>(bytes.data()),
        static_cast<std::int32_t>(bytes.size()));
}

}

FormString ToPDFText(const xqString& text)
{
    return NewFormStringFromXQString(text).as(FormString::pdfText);
}

xqString ToLanguageTag(const xqString& locale)
{
    if (locale.isEmpty() || locale == "ambient"_xq)
        return {};
    // Norwegian gets the code of its written form Bokmål instead of the general one.
    if (locale == "no_NO"_xq)
        return "nb-NO"_xq;
    UErrorCode status = U_ZERO_ERROR;
    const auto tag = icu::Locale(locale.c_str()).toLanguageTag<std::string>(status);
    // A locale that ICU can't turn into a tag gives an empty text, which setText() doesn't write.
    return U_SUCCESS(status) ? xqString(tag) : xqString();
}

std::optional<xqString> GetXFAAssistRole(XFANodeImpl& formNode)
{
    XFANodeImpl* assist = PeekXFAPath(&formNode, {XFATag::assist});
    if (!assist)
        return std::nullopt;
    const XFAAttribute role = assist->peekAttribute(XFATag::role);
    // An assist without a role gives an empty text, so callers can tell it from a missing assist.
    return role ? role->toString() : xqString::getEmpty();
}

std::optional<XFALayoutStrategy> GetStatedXFALayout(XFANodeImpl& formNode)
{
    // Validity is asked first, as a node may have no such attribute. A layout that is merely the
    // default gives nothing, so comparing the result with a strategy is false.
    return formNode.isValidAttribute(XFATag::layout) && formNode.isSpecified(XFATag::layout)
        ? std::optional(formNode.getEnum<XFALayoutStrategy>(XFATag::layout))
        : std::nullopt;
}

bool IsXFARowGroup(XFALayoutNodeImpl& node)
{
    const auto isTable = [](XFALayoutNodeImpl& each) {
        return GetStatedXFALayout(*each.getFormNode()) == XFALayoutStrategy::table;
    };
    // Goes up through groups in groups until it meets a table. A tb container counts only if its
    // first child is a row. A table right in a row is no group, as that row is neither a table nor
    // a group.
    XFALayoutNodeImpl* const around = node.getParent();
    if (!around || !(isTable(*around) || IsXFARowGroup(*around)))
        return false;
    XFALayoutNodeImpl* const first = node.getFirstChild();
    return isTable(node)
        || (GetStatedXFALayout(*node.getFormNode()) == XFALayoutStrategy::tb && first
            && IsXFARow(*first->getFormNode()));
}

CosObj PDFStructElements::make(Atom type) const
{
    CosObj element = nullptr;
    // Both steps are tried together, so a failure to set the type is raised as well.
    if (tryHost([&] {
            element = PDSWrite.newStructElement(driver_.getPdfDocument());
            setType(element, type);
        }))
        driver_.raise(xqMessage(OutputError::cannotChangeStructure));
    return element;
}

void PDFStructElements::setType(CosObj element, Atom type) const
{
    PDSWrite.setStructElementType(element, type);
    // PDF leaves this entry of a structure element optional; it is written out here for PDF/A
    // alone.
    if (driver_.isPDFA())
        Cos.putDictEntry(
            element, "Type"_atom, Cos.newName(driver_.getCosDocument(), false, "StructElem"_atom));
}

void PDFStructElements::setStructLang(CosObj element, XFANodeImpl& formNode) const
{
    const XFAAttribute locale = formNode.peekAttribute(XFATag::locale);
    if (locale)
        setText(PDSWrite.setStructElementLang, element, ToLanguageTag(locale->toString()));
}

void PDFStructElements::setStructAlt(CosObj element, const xqString& text) const
{
    setText(PDSWrite.setStructElementAlt, element, text);
}

void PDFStructElements::setStructExpansion(CosObj element, const xqString& text) const
{
    if (!text.isEmpty())
        PutTextEntry(element, "E"_atom, ToPDFText(text));
}

void PDFStructElements::setStructElementId(CosObj element, const xqString& id) const
{
    // Takes the same arguments as a host entry, so that setText() can call it with the converted
    // bytes. An ID must be unique in the tree, so its former owner loses it before this element
    // gets it.
    const auto move = [&](CosObj, const std::uint8_t* bytes, std::int32_t length) {
        CosObj root = nullptr;
        if (PDSRead.getStructTreeRoot(driver_.getPdfDocument(), &root))
            if (const CosObj owner = PDSRead.findElementById(root, bytes, length); !IsNull(owner))
                PDSWrite.removeStructElementId(owner);
        PDSWrite.setStructElementId(element, bytes, length);
    };
    if (tryHost([&] { setText(move, element, id); }) == 0)
        return;
    const xqMessage message(OutputError::cannotChangeStructure);
    driver_.log(message, 3);
    ThrowEngineMessage(message);
}

void PDFStructElements::addTableSummary(CosObj table, const xqString& text) const
{
    if (text.isEmpty())
        return;
    const CosObj attributes = PDSWrite.createAttrObject(driver_.getPdfDocument(), "Table"_atom);
    PutTextEntry(attributes, "Summary"_atom, ToPDFText(text));
    PDSWrite.addStructAttrObject(table, attributes);
}

void PDFStructElements::addListAttributes(CosObj list, Atom numbering) const
{
    const CosObj attributes = PDSWrite.createAttrObject(driver_.getPdfDocument(), "List"_atom);
    Cos.putDictEntry(
        attributes, "ListNumbering"_atom, Cos.newName(driver_.getCosDocument(), false, numbering));
    PDSWrite.addStructAttrObject(list, attributes);
}

void PDFStructElements::addCellAttributes(
    CosObj cell, Atom scope, std::size_t span, const std::vector<xqString>& headerIds) const
{
    // A plain cell gets no attribute object, as a span of 1 is the default.
    if (scope == Atom::none && span == 1 && headerIds.empty())
        return;
    const CosDoc document = driver_.getCosDocument();
    const CosObj attributes = PDSWrite.createAttrObject(driver_.getPdfDocument(), "Table"_atom);
    // Only what differs from a plain cell is written: Column with a span of 3 and no IDs gives
    // Scope and ColSpan, but no Headers.
    if (scope != Atom::none)
        Cos.putDictEntry(attributes, "Scope"_atom, Cos.newName(document, false, scope));
    if (span > 1)
        Cos.putDictEntry(attributes, "ColSpan"_atom,
            Cos.newInteger(document, false, static_cast<std::int32_t>(span)));
    if (!headerIds.empty()) {
        const CosObj headers
            = Cos.newArray(document, false, static_cast<std::int32_t>(headerIds.size()));
        for (std::int32_t place = 0; const xqString& id : headerIds)
            Cos.putArrayItem(headers, place++, NewStringObject(document, ToPDFText(id).bytes()));
        Cos.putDictEntry(attributes, "Headers"_atom, headers);
    }
    PDSWrite.addStructAttrObject(cell, attributes);
}
