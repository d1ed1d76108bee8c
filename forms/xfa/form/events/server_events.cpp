/*
 * Passes events of form nodes to a server and takes over what it answers. The data and a temporary
 * "execEvent" packet are written as one XDP and exchanged for an answer, which is loaded into a
 * model of its own; its data and "formState" then replace those of the form before the server is
 * told to refresh. In the other direction, an "execEvent" packet found in the model is taken out,
 * and its event is run on the node that it names.
 */
#include "forms/engine/base/engine_error_ids.h"
#include "forms/engine/base/io/memory_stream.h"
#include "forms/xfa/data/description/description.h"
#include "forms/xfa/data/model/data_model.h"
#include "forms/xfa/data/nodes/data_xml.h"
#include "forms/xfa/dom/names/errors.h"
#include "forms/xfa/dom/names/xfa_error_ids.h"
#include "forms/xfa/dom/script/script_handler.h"
#include "forms/xfa/dom/storage/xml_storage.h"
#include "forms/xfa/form/events/form_events.h"
#include "forms/xfa/form/model/scoped.h"
#include "forms/xfa/form/nodes/data_binding.h"

namespace {

bool goesToServer(const XFANodeImpl& node, XFAActivityCode code)
{
    if (code == XFAActivityCode::enter || code == XFAActivityCode::exit)
        return node.getTag() == XFATag::field;
    // Relies on the order in which the codes are declared: of those up to exit, only the two above
    // can go to the server.
    return code > XFAActivityCode::exit && code != XFAActivityCode::full;
}

bool isKnownDescription(XFADataModelImpl& data, const xqNodeImpl& xml)
{
    const xqAtom name = GetDescriptionAttribute(&xml, "name"_xa);
    const XFANodeImpl* known = IsDescriptionElement(&xml, "dataDescription"_xa)
        ? data.findDataDescription(name)
        : nullptr;
    return known && GetDescriptionAttribute(known->getXMLNode(), "name"_xa) == name;
}

void replaceData(XFADataModelImpl& data, const xqNodeImpl& answered)
{
    // A deep copy in the data's own document, since the answer's model is gone once it has been
    // applied.
    const xqNode packet = data.documentFor(data.getXMLNode()).importNode(answered, true);
    bool hasData = false;
    for (xqNode next = packet->getFirstChild(); next;) {
        const xqNode child = std::exchange(next, next->getNextSibling());
        hasData |= IsDataElement(*child, "data"_xa);
        if (isKnownDescription(data, *child))
            packet->removeChild(child.get());
    }
    // An answer without a data element empties the data. This has to come before the merge, which
    // brings in the rest of the packet.
    if (!hasData)
        data.clearData();
    data.mergePacket(*asElement(packet.get()), {});
}

}

XFAExecEventPacket::XFAExecEventPacket(
    XFAAppModelImpl& appModel, const xqString& context, const xqString& activity)
    : packet_(static_cast<XFAPacketImpl*>(
        appModel.createNode(XFATag::packet, &appModel, "execEvent"_xa, ""_xa, false).get()))
{
    packet_->setAttributeText(context, "context"_xq);
    packet_->setAttributeText(activity, "activity"_xq);
}

XFAExecEventPacket::~XFAExecEventPacket()
{
    // Happens also when the exchange throws, so that the packet doesn't stay behind in the model.
    if (packet_->getParent())
        packet_->remove();
}

void XFAFormEvents::runEventOnServer(XFANodeImpl& node, const xqString& activity)
{
    const XFAModel held[] = {&form_, form_.getAppModel()};
    const auto server = form_.getServerHandler();
    const XFADataModel data = form_.getDataModel();
    if (!server || !data || !goesToServer(node, XFAScriptHandler::getActivityCode(activity)))
        return;
    // The flag is set while the server refreshes after an answer; an event for the server that is
    // raised in there must not start a second exchange.
    if (isApplyingAnswer_)
        ThrowEngineError(EngineError::internal);
    if (server->isBlocked())
        return;

    xqString answer;
    {
        // The block ends the packet's life before the answer is applied to the same model.
        const XFAExecEventPacket packet(
            *form_.getAppModel(), node.getSOMExpression(&form_), activity);
        xqMemoryStreamFile request;
        XFAXMLStorage().saveXDP({}, request, std::array<XFANode, 2>{data, packet.get()});
        answer = server->exchange(request.getText());
    }
    applyAnswer(answer, *server);
}

void XFAFormEvents::applyAnswer(const xqString& text, XFAServerExchange& server)
{
    // Without any factory, its packets stay plain XML.
    const auto answer = makeRef<XFAAppModelImpl>();
    xqFixedMemoryStreamFile stream(text.view());
    XFAXMLStorage().loadStream(*answer, stream);
    const XFANodeImpl* datasets = answer->getChildByName("datasets"_xa);
    const XFADataModel data = form_.getDataModel();
    if (!datasets || !data)
        return;
    replaceData(*data, *datasets->getXMLNode());
    if (const XFANodeImpl* state = answer->getChildByName("formState"_xa)) {
        XFAAppModelImpl& appModel = *form_.getAppModel();
        // Old states go first, or the new one would stand beside them.
        while (XFANodeImpl* old = appModel.getChildByName("formState"_xa))
            old->remove();
        CreatePacketNode(appModel, *state->getXMLElement());
    }
    data->getDataWindow().reset();
    const Scoped applying(isApplyingAnswer_, true);
    server.refresh();
}

void XFAFormEvents::replayExecEvent()
{
    XFAAppModelImpl* appModel = form_.getAppModel();
    const XFAPacket packet
        = castObject<XFAPacketImpl>(appModel ? appModel->getChildByName("execEvent"_xa) : nullptr);
    if (!packet)
        return;
    // Taken out before it runs, so that it is replayed once; the reference keeps its attributes
    // readable.
    packet->remove();
    xqString context = packet->getAttributeText("context"_xq);
    const xqString activity = packet->getAttributeText("activity"_xq);
    constexpr std::string_view top = "xfa[0].form[";
    // Makes the path relative to the form: "xfa[0].form[0].sub[0].f[0]" has its bracket closed at
    // 13, and what follows gives "$.sub[0].f[0]".
    if (const std::size_t end = context.view().find(']', top.size());
        context.view().starts_with(top) && end != std::string_view::npos)
        context = xqString("$").append(context.view().substr(end + 1));

    const XFANode node
        = context.isEmpty() ? nullptr : castObject<XFANodeImpl>(form_.resolveNode(context).get());
    if (!node) {
        const xqExFull error = MakeXFAError(XFAError::eventTargetMissing, {context}, xfaWarning);
        // Thrown for "preSubmit", so that the caller learns of it and can stop; for other
        // activities it's only noted with the form.
        if (activity.compareNoCase("preSubmit") == 0)
            throw error;
        return form_.addError(error);
    }
    if (node == &form_ || XFADataBinding::of(node.get()))
        withEventState(XFAScriptHandler::getActivityCode(activity), *node,
            [&] { return executeEvent(activity, node.get()); });
}
