/*
 * Carries out what an event's element asks for when the event fires: a script that runs here or on
 * the server, a submission, or a call to the execute service. Submissions and executions share a
 * frame in which dispatch() calls run() and turns an error into a message on the form. Scripts and
 * validations on the way may merge the form anew or detach nodes, so the code holds owner and form
 * by reference and asks for the model again after such steps.
 */
#include "forms/xfa/form/events/action_dispatchers.h"

#include "forms/engine/base/at_end.h"
#include "forms/engine/base/engine_error_ids.h"
#include "forms/xfa/dom/events/event_manager.h"
#include "forms/xfa/dom/names/errors.h"
#include "forms/xfa/dom/names/xfa_error_ids.h"
#include "forms/xfa/dom/queries/node_paths.h"
#include "forms/xfa/dom/script/script_handler.h"
#include "forms/xfa/form/events/form_events.h"
#include "forms/xfa/form/events/security_dispatchers.h"
#include "forms/xfa/template/model/template_model.h"
#include "pellumo/api/ascii.h"

namespace {

// An action that fails costs itself alone, as a script does, and not the form that is being opened.
template <class Action> void runReportingTo(const XFAFormModel& form, const Action& action)
{
    try {
        action();
    } catch (const xqExFull& error) {
        // Internal errors are rethrown, and so are errors for which no form was found before the
        // action began. The rest end here, and one without messages leaves no trace.
        if (!form || error.getFirstMessageId() == EngineError::internal)
            throw;
        if (error.getMessageCount() > 0)
            form->addError(error);
    }
}

}

void ScriptRunAtDispatcher::dispatch()
{
    const XFANode node = getOwnerNode();
    const XFAFormModel form = XFAFormModelImpl::of(node.get());
    if (!form || !form->getAppModel() || form->isInactive(*node))
        return;
    const xqString activity = getEventManager()->getEventName(getEventId());
    // A script that runsHere() turns down goes to the server when runScripts is client, and is
    // dropped otherwise.
    if (form->runsHere(runAt_))
        node->evaluateScript(
            getScriptText(), getContentType(), XFAScriptHandler::getActivityCode(activity));
    else if (form->settings.runScripts == XFARunScripts::client)
        runReportingTo(form, [&] { form->events().runEventOnServer(*node, activity); });
}

XFAFormModel XFAActionDispatcher::getForm() const
{
    return element_->getAppModel() ? XFAFormModelImpl::of(getOwnerNode()) : nullptr;
}

void XFAActionDispatcher::dispatch()
{
    runReportingTo(getForm(), [this] { run(); });
}

bool XFAActionDispatcher::passesValidation(XFAFormModelImpl& form, std::uint16_t messageId) const
{
    if (!validatesFirst_ || form.recalculateAndValidate())
        return true;
    form.addError(xqExFull(messageId, xfaWarning));
    return false;
}

xqString SubmitDispatcher::getParameter(std::size_t index) const
{
    return index == 0 && getForm() ? element_->getText(XFATag::target) : xqString::getEmpty();
}

XFASubmitRequest SubmitDispatcher::makeRequest(XFANodeImpl& owner) const
{
    const bool hasExecEvent = !getForm()->settings.serverTarget.isEmpty();
    XFASubmitRequest request{.target = element_->getText(XFATag::target),
        .format = element_->getEnum<XFASubmitFormat>(XFATag::format),
        .textEncoding = element_->getText(XFATag::textEncoding),
        .embedsPDF = element_->getFlag(XFATag::embedPDF),
        .certificate = PeekXFAText(element_, {XFATag::encrypt, XFATag::certificate})};
    if (const std::string_view encoding = request.textEncoding.view(); encoding.starts_with("UTF"))
        request.textEncoding = xqString(toASCIILower(encoding));

    xqString packets = element_->getText(XFATag::xdpContent);
    if (packets.isEmpty())
        packets = "datasets pdf xfdf"_xq;
    // A server target asks for execEvent and embedPDF for pdf, added where missing: "datasets"
    // with both becomes "datasets execEvent pdf", while the default list lacks execEvent at most.
    for (const auto& [isWanted, name] :
        {std::pair{hasExecEvent, "execEvent"}, {request.embedsPDF, "pdf"}})
        if (isWanted && packets.view().find(name) == std::string_view::npos)
            packets.appendChar(' ').append(name);
    while (const auto name = packets.takeWord())
        request.packetNames.push_back(*name);

    for (XFANodeImpl* child : element_->children())
        if (const auto dispatcher = CreateSecurityDispatcher(owner, "$"_xq, getEventId(), *child))
            request.securityDispatchers.push_back(dispatcher);
    return request;
}

void SubmitDispatcher::submit(XFAFormModelImpl& form, XFANodeImpl& owner, XFASubmitRequest request)
{
    const auto service = form.getSubmitService();
    std::optional<XFAExecEventPacket> packet;
    // Locals are destroyed in reverse order: the service first gives up its pointer to the packet,
    // then the packet goes. This holds for early returns and exceptions too.
    const AtEnd withdraw([&] { service->setExecEventPacket(nullptr); });
    if (!form.settings.serverTarget.isEmpty()) {
        XFATemplateModelImpl* design = form.getTemplateModel();
        // Under a template of version 29 the packet names the owner by its SOM expression relative
        // to the form; from 30 on, or without a template, it is "$form".
        packet.emplace(*form.getAppModel(),
            design && design->getVersion() < 30 ? owner.getSOMExpression(&form) : "$form"_xq,
            "preSubmit"_xq);
        service->setExecEventPacket(packet->get());
    }
    if (!passesValidation(form, XFAError::notSubmitted) || !form.getAppModel())
        return;
    // A script may have merged anew since the event. What the element said is still meant.
    if (getForm())
        request = makeRequest(owner);
    else if (!request.securityDispatchers.empty())
        // They could neither sign nor encrypt any more.
        ThrowXFAError(XFAError::notAllowed, {"submit"});
    service->submit(request);
}

void SubmitDispatcher::run()
{
    const XFANode owner = getOwnerNode();
    const XFAFormModel form = getForm();
    if (!form || !form->getSubmitService())
        return;
    // Built before preSubmit as a fallback, for its scripts may detach the element; submit() reads
    // the element again if it is still in place.
    XFASubmitRequest request = makeRequest(*owner);
    form->executeEvent("preSubmit"_xq, form.get());
    if (form->getAppModel() && !form->getEventManager()->isActionCancelled("submit"_xa))
        submit(*form, *owner, std::move(request));
    // Also reached after a cancelled submission or a failed validation, but not when submit()
    // throws.
    form->executePostSubmit();
}

void ExecuteDispatcher::run()
{
    const XFANode owner = getOwnerNode();
    const XFAFormModel form = getForm();
    if (!form || form->isInactive(*owner))
        return;
    // Read before the validation, whose scripts may detach the element.
    const auto runAt = element_->getEnum<XFARunAt>(XFATag::runAt);
    const auto type = element_->getEnum<XFAExecuteType>(XFATag::executeType);
    const xqString connection = element_->getText(XFATag::connection);
    if (!passesValidation(*form, XFAError::notExecuted))
        return;
    // A runAt that is neither client nor server passes both tests, so the server and the local
    // service can each get the action. With server, the local service is called under v32Scripting
    // only.
    if (runAt != XFARunAt::client && form->settings.runScripts == XFARunScripts::client
        && owner->getModel())
        form->events().runEventOnServer(*owner, "click"_xq);
    if (const auto service = form->getExecuteService(); service
        && (runAt != XFARunAt::server
            || form->hasCompatibilityFlag(XFACompatibilityFlag::v32Scripting)))
        service->execute(connection, runAt, type);
}
