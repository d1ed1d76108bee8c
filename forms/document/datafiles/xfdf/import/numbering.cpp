/*
 * Gives the indirect objects below the annotations their final numbers and makes the references
 * agree with them. ResolveXFDFAnnotRefs walks the tree once to number whatever has a DEFINE, to
 * link popups and to gather the REFs that hold a mere index, and a second time to find the objects
 * that those indexes mean. One walk would not do, since a reference may stand before its object.
 * The counter belongs to the import state, so numbers go on from one call to the next.
 */
#include "forms/document/datafiles/xfdf/import/converters.h"

#include <string>
#include <unordered_map>

namespace {

struct XFDFObjectNumbering {
    std::uint64_t& nextObjectNumber;
    xqDocumentImpl& document;
    // The references of appearances, by the index that they hold.
    std::unordered_map<std::string_view, std::vector<xqAttr>> pendingRefs;
};

xqElement makeReference(xqDocumentImpl& document, const xqElementImpl& object)
{
    const xqElement reference = document.createElementNS(""_xa, "DICT"_xa);
    // Takes the DEFINE as it is now, so the object must have been numbered before.
    reference->setAttribute("REF"_xa, GetXFDFAttributeAtom(object, "DEFINE"_xa));
    return reference;
}

void linkPopup(xqDocumentImpl& document, xqElementImpl& popup, xqElementImpl& annots)
{
    xqElementImpl& holder = *asElement(popup.getParentNode());
    // An appearance may have anything under that key.
    if (holder.getParentNode() != &annots)
        return;
    // With a holder 12/0 and a popup 13/0, annots gets a reference to 13/0 right after the holder,
    // and the popup gets a Parent that refers to 12/0. The walk reaches a holder before its popup,
    // so both numbers are final here.
    annots.insertBefore(makeReference(document, popup), holder.getNextSibling());
    const xqElement parent = makeReference(document, holder);
    parent->setAttribute("KEY"_xa, "Parent"_xa);
    popup.appendChild(parent);
}

void NumberXFDFIndirectObjects(XFDFObjectNumbering& numbering, xqElementImpl& annots)
{
    for (xqNodeImpl* node = &annots; (node = node->getNextInTree(&annots));) {
        xqElementImpl* element = asElement(node);
        if (!element)
            continue;
        if (xqAttrImpl* definition = element->getAttributeNodeNS(""_xa, "DEFINE"_xa)) {
            definition->setValueAtom(
                InternAtom(std::to_string(numbering.nextObjectNumber++) + "/0"));
            if (GetPDFKey(*element) == "Popup"_xa)
                linkPopup(numbering.document, *element, annots);
        } else if (xqAttrImpl* reference = element->getAttributeNodeNS(""_xa, "REF"_xa)) {
            const std::string_view index = reference->getValueAtom().view();
            // A slash means that the number is final, as in the references that linkPopup has
            // added and that the walk still comes across.
            if (index.find('/') == index.npos)
                numbering.pendingRefs[index].emplace_back(reference);
        }
    }
}

xqAttrImpl* findMark(const xqElementImpl& element)
{
    for (const xqAttr& attribute : element.getAttributes()) {
        if (attribute->getLocalName().view().starts_with(indirectObjectMark))
            return attribute.get();
    }
    return nullptr;
}

void ResolveXFDFAppearanceRefs(XFDFObjectNumbering& numbering, xqElementImpl& annots)
{
    for (xqNodeImpl* node = &annots; (node = node->getNextInTree(&annots));) {
        xqElementImpl* element = asElement(node);
        xqAttrImpl* mark = element ? findMark(*element) : nullptr;
        if (!mark)
            continue;
        // The index follows the mark and one more character: XFDFINDIRECTREF_7 gives 7.
        const xqString index
            = xqString{mark->getLocalName()}.substring(indirectObjectMark.size() + 1);
        // The list is taken out of the map, so the first object with an index gets its references
        // and a later one with the same index changes nothing.
        if (const auto references = numbering.pendingRefs.extract(index.view())) {
            for (const xqAttr& reference : references.mapped())
                reference->setValueAtom(GetXFDFAttributeAtom(*element, "DEFINE"_xa));
        }
        element->removeAttributeNode(mark);
    }
}

}

void ResolveXFDFAnnotRefs(XFDFImportState& state, xqElementImpl& annots)
{
    XFDFObjectNumbering numbering{state.nextObjectNumber, *state.document, {}};
    NumberXFDFIndirectObjects(numbering, annots);
    if (!numbering.pendingRefs.empty())
        ResolveXFDFAppearanceRefs(numbering, annots);
}
