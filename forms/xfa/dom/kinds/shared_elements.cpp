/*
 * Gives the grammar rows that packets share. Most elements are made straight from their class, but
 * signature data goes through a function that can refuse an element. The rows are static, so the
 * span stays valid.
 */
#include "forms/xfa/dom/kinds/shared_elements.h"

#include "forms/xfa/dom/kinds/multi_select_node.h"
#include "forms/xfa/dom/kinds/rich_text_node.h"
#include "forms/xfa/dom/kinds/signature_data.h"
#include "forms/xfa/dom/storage/packet.h"

std::span<const XFAGrammar::Row> GetXFASharedElements()
{
    using namespace XFAGrammar;
    static constexpr Row rows[] = {
        element<XFATextNodeImpl>(XFATag::hashText),
        element<XFARichTextNodeImpl>(XFATag::hashXHTML),
        element<XFAXMLMultiSelectNodeImpl>(XFATag::hashXML),
        element<XFAPacketImpl>(XFATag::packet),
        element(XFATag::dSigData, CreateXFADSigData, XFADSigDataImpl::classId),
        attribute(XFATag::id, {0, 63}),
    };
    return rows;
}
