/*
 * Makes the dispatchers that listen on a form's nodes and carries events through the tree to them.
 * createDispatchers() reads a node's scripts and actions, registers dispatchers with the event
 * manager and queues new calculations and validations. An event for a node of this form goes
 * through processFromOutside() to processEvent(), which passes it to related nodes, then
 * dispatches it on the node, then does what must follow, such as validating a group that was left.
 * Scripts may remove nodes at any of these steps, so nodes are held and their model is asked for
 * again. The focus must be set before a field's enter event is sent.
 */
#include "forms/xfa/form/events/form_events.h"

#include "forms/engine/base/at_end.h"
#include "forms/engine/base/engine_error_ids.h"
#include "forms/xfa/dom/events/event_manager.h"
#include "forms/xfa/dom/events/event_pseudo_model.h"
#include "forms/xfa/dom/queries/node_paths.h"
#include "forms/xfa/dom/script/script_handler.h"
#include "forms/xfa/form/calculation/queues.h"
#include "forms/xfa/form/events/action_dispatchers.h"
#include "forms/xfa/form/events/security_dispatchers.h"
#include "forms/xfa/form/merge/form_merge.h"
#include "forms/xfa/form/nodes/form_field.h"
#include "forms/xfa/form/state/form_state.h"
#include "forms/xfa/template/model/template_scripts.h"

namespace {

using Activity = XFAActivityCode;

bool isGroup(const XFANodeImpl& node)
{
    return node.getTag() == XFATag::subform || node.getTag() == XFATag::exclGroup;
}

// The nearest first.
std::vector<XFANode> groupsAround(const XFANodeImpl* node)
{
    std::vector<XFANode> groups;
    // Starts at the parent, so a group is not in its own list, and null gives an empty one. A
    // field in exclusion group g in subform s gives g, s.
    while (node && (node = node->getParent()))
        if (isGroup(*node))
            groups.emplace_back(const_cast<XFANodeImpl*>(node));
    return groups;
}

}

XFAFormEvents::XFAFormEvents(XFAFormModelImpl& form)
    : form_(form)
{
}

XFAFormEvents::~XFAFormEvents() = default;

XFAEventId XFAFormEvents::getEventId(Activity activity)
{
    std::optional<XFAEventId>& id = ids_.at(static_cast<std::size_t>(activity));
    // Tested before the cached id is used, so without a manager this throws even for a known
    // activity; isHeard() and dispatch() therefore ask for the manager first.
    if (!form_.getEventManager())
        ThrowEngineError(EngineError::internal);
    if (!id)
        id = form_.getEventManager()->getEventId(XFAScriptHandler::getActivityName(activity));
    return *id;
}

bool XFAFormEvents::isHeard(Activity activity)
{
    return form_.getEventManager() && form_.getEventManager()->hasDispatchers(getEventId(activity));
}

bool XFAFormEvents::dispatch(Activity activity, XFANodeImpl& node)
{
    return form_.getEventManager()
        && form_.getEventManager()->dispatchEvent(getEventId(activity), &node);
}

void XFAFormEvents::createDispatchers(XFANodeImpl& node)
{
    const XFATag tag = node.getTag();
    XFAEventManager* manager = createsDispatchers ? form_.getEventManager() : nullptr;
    if (manager && tag == XFATag::event)
        return createEventDispatcher(node);
    if (!manager || (!isGroup(node) && tag != XFATag::field && tag != XFATag::draw))
        return;

    const auto addCalculation = [&](XFANodeImpl* element, const xqString& property) {
        if (const auto script = GetScriptInfo(element)) {
            manager->addDispatcher(makeRef<CalculateDispatcher>(
                node, getEventId(Activity::calculate), *script, property));
            form_.queues().addNewCalculation(node);
        }
    };
    if (tag != XFATag::draw) {
        addCalculation(PeekXFAPath(&node, {XFATag::calculate, XFATag::script}), {});
        createValidateDispatcher(node);
    }
    for (std::size_t i = 0;
         XFANodeImpl* property = GetTemplateProperty(node, XFATag::calcProperty, i); ++i) {
        const xqAttrImpl* target = property->getXMLAttributeNode("target"_xa);
        // An empty property would mean the calculation of the node's own value, so a missing or
        // empty target becomes "$".
        addCalculation(property->getChildByTag(XFATag::script, 0),
            target && !target->getNodeValue().isEmpty() ? target->getNodeValue() : "$"_xq);
    }
    // Groups and draws are not descended into here, so the nodes in them need calls of their own.
    if (tag == XFATag::field)
        for (const XFANode& child : node.children().snapshot())
            createDispatchers(*child);
}

void XFAFormEvents::createValidateDispatcher(XFANodeImpl& node)
{
    if (!createsDispatchers || !form_.getEventManager())
        return;
    // A node that already has a ValidateDispatcher gets no second one and is not queued again.
    if (XFADispatcherMap* map = node.getDispatcherMap(false))
        for (const auto& dispatcher : map->take(getEventId(Activity::validate), false))
            if (dispatcher->isKindOf(ValidateDispatcher::classId))
                return;
    if (const auto dispatcher = ValidateDispatcher::create(node)) {
        form_.getEventManager()->addDispatcher(dispatcher);
        form_.queues().addNewValidation(node);
    }
}

void XFAFormEvents::createEventDispatcher(XFANodeImpl& event)
{
    XFAEventManager& manager = *form_.getEventManager();
    XFANodeImpl* action = event.peekOneOfChild();
    if (!action || !event.getParent())
        return;
    XFANodeImpl& owner = *event.getParent();
    const xqString reference = event.getText(XFATag::ref);
    const XFAEventId id = manager.getEventId(event.getText(XFATag::activity));

    // An action is read when it runs, from the form's own element, which scripts may change.
    xqRef<XFADispatcher> dispatcher;
    const XFATag tag = action->getTag();
    // An empty script, or one for another program, yields nothing here, matches none of the tags
    // below and so gets no dispatcher.
    if (const auto script = GetScriptInfo(action))
        dispatcher = makeRef<ScriptRunAtDispatcher>(owner, reference, id, *script);
    else if (tag == XFATag::submit)
        dispatcher = makeRef<SubmitDispatcher>(
            owner, reference, id, *event.getOneOfChild(), form_.settings.validatesBeforeSubmit);
    else if (tag == XFATag::execute)
        dispatcher = makeRef<ExecuteDispatcher>(
            owner, reference, id, *event.getOneOfChild(), form_.settings.validatesBeforeExecute);
    else if (tag == XFATag::signData || tag == XFATag::encryptData)
        dispatcher = CreateSecurityDispatcher(owner, reference, id, *event.getOneOfChild());
    else
        return;
    dispatcher->listensToDescendants
        = event.getEnum<XFAListen>(XFATag::listen) == XFAListen::refAndDescendents;
    manager.addDispatcher(dispatcher);
}

bool XFAFormEvents::executeEvent(const xqString& activity, XFAObjectImpl* target)
{
    XFAEventManager* manager = form_.getEventManager();
    if (!manager)
        return false;
    const Event event{manager->getEventId(activity), XFAScriptHandler::getActivityCode(activity)};
    // Other targets go straight to the event manager, without propagation or the finishing step.
    if (auto* node = castObject<XFANodeImpl>(target); node && node->getModel() == &form_)
        return processFromOutside(event, *node);
    const XFAModel held(&form_);
    const Nesting nesting(*this);
    return manager->dispatchEvent(event.id, target);
}

bool XFAFormEvents::processFromOutside(const Event& event, XFANodeImpl& node)
{
    const XFAModel held[] = {&form_, form_.getAppModel()};
    const Nesting nesting(*this);
    const XFAFormMerge::Operation operation(form_.merge());
    const bool initializes = event.code == Activity::initialize;
    initializations_ += initializes;
    // Initializations nest: a script may add a row, whose own initialize raises the count from 1
    // to 2 and back. The rows are kept until the count is 0, so that the outer walk can still skip
    // them; an exception lowers the count as well.
    const AtEnd end([&] {
        if (initializes && --initializations_ == 0 && !initializedRows_.empty())
            initializedRows_ = decltype(initializedRows_)();
    });
    return processEvent(event, node, From::outside);
}

bool XFAFormEvents::initialize(XFANodeImpl& node)
{
    if (!form_.getEventManager())
        return false;
    const XFANode held[] = {&form_, &node};
    bool hasRun
        = processFromOutside({getEventId(Activity::initialize), Activity::initialize}, node);
    // An indexChange usually stops at a subform. The third value makes it reach nested subforms
    // too. The walk is spared when nobody listens.
    if (isHeard(Activity::indexChange))
        hasRun |= processFromOutside(
            {getEventId(Activity::indexChange), Activity::indexChange, true}, node);
    return hasRun;
}

void XFAFormEvents::initializeRow(XFANodeImpl& row)
{
    // Noted before its event runs, so that an initialization already under way does not run it a
    // second time when it comes to this row.
    if (initializations_ > 0)
        initializedRows_.emplace(&row, &row);
    executeEvent("initialize"_xq, &row);
    form_.state().noteFirstUse(row);
}

bool XFAFormEvents::processEvent(const Event& event, XFANodeImpl& node, From from)
{
    const XFANode held(&node);
    const Level level(*this);
    // Each of these may run a script that takes the node out of the form.
    bool hasRun = node.getModel() && propagateEvent(event, node, from);
    // The right side of |= is evaluated even when hasRun is true, so a step is skipped for a
    // detached node but not because an earlier one ran something.
    hasRun |= node.getModel() && dispatchEventOnNode(event, node);
    hasRun |= node.getModel() && finishEvent(event, node);
    return hasRun;
}

bool XFAFormEvents::propagateEvent(const Event& event, XFANodeImpl& node, From from)
{
    if (!node.isContainer())
        return false;
    const Activity code = event.code;
    // An indexChange goes down through other containers until it meets a subform, which handles it
    // and passes it no further unless reachesAll is set.
    const bool passesDown = event.reachesAll || code == Activity::calculate
        || code == Activity::validate || code == Activity::initialize
        || (code == Activity::indexChange && node.getTag() != XFATag::subform);
    bool hasRun = false;
    if (passesDown && HasMergedChildren(node))
        for (const XFANode& child : node.children().snapshot())
            if (child->isContainer()
                && !(code == Activity::initialize && initializedRows_.contains(child.get())))
                hasRun |= processEvent(event, *child, From::parent);

    // The exclusion group gets its member's event before the member does, as propagation comes
    // before dispatchEventOnNode().
    if (from == From::outside && GetXFATag(node.getParent()) == XFATag::exclGroup
        && (code == Activity::change || code == Activity::click || code == Activity::full))
        hasRun |= processEvent(event, *node.getParent(), From::outside);
    if (code == Activity::enter)
        hasRun |= runFocusChain(event, node);
    return hasRun;
}

bool XFAFormEvents::runFocusChain(const Event& enter, XFANodeImpl& node)
{
    const bool isField = node.getTag() == XFATag::field;
    if (isField && &node != focus_.get())
        return false;
    // Taking lastFocus_ away also ends the recursion: the enter fired on a group below comes back
    // here, finds both lists empty and fires nothing more.
    std::vector<XFANode> left = groupsAround(std::exchange(lastFocus_, nullptr).get());
    std::vector<XFANode> entered = groupsAround(isField ? &node : nullptr);
    // Groups around both fields are neither left nor entered. From a field in a to one in b, both
    // within r, the lists a, r and b, r shrink to a and b.
    while (!left.empty() && !entered.empty() && left.back() == entered.back()) {
        left.pop_back();
        entered.pop_back();
    }
    // Exits run from the inside out, enters from the outside in; the field's own enter follows
    // after this method.
    std::ranges::reverse(entered);

    bool hasRun = false;
    const auto fire = [&](const Event& event, const std::vector<XFANode>& groups) {
        for (const XFANode& group : groups)
            hasRun |= withEventState(
                event.code, *group, [&] { return processEvent(event, *group, From::outside); });
    };
    fire({getEventId(Activity::exit), Activity::exit}, left);
    fire(enter, entered);
    return hasRun;
}

bool XFAFormEvents::dispatchEventOnNode(const Event& event, XFANodeImpl& node)
{
    if (event.code == Activity::indexChange && node.getTag() != XFATag::subform)
        return false;
    // The comparison relies on the order of the enumerators: moving one across enter changes
    // whether protected nodes get its event.
    if (event.code >= Activity::enter && node.isValidAttribute(XFATag::access)
        && GetXFAEffectiveAccess(node) == XFAAccess::protected_
        && !form_.hasCompatibilityFlag(XFACompatibilityFlag::v27EventModel))
        return false;
    XFAEventManager* manager = form_.getEventManager();
    return manager && !(manager->hasDispatchers(event.id) && form_.isInactive(node))
        && manager->dispatchEvent(event.id, &node);
}

bool XFAFormEvents::finishEvent(const Event& event, XFANodeImpl& node)
{
    if (event.code == Activity::exit && isGroup(node)) {
        const auto service = form_.getValidateService();
        if (!service)
            return true;
        // &= can switch the null test off but not on, so a run created without it stays without
        // it.
        const auto run = service->createRun();
        // Whoever tabs past a group may come back to it, as to any other required field.
        run->nullTestEnabled &= node.getTag() != XFATag::exclGroup
            || form_.hasCompatibilityFlag(XFACompatibilityFlag::v32Scripting);
        return form_.runValidations(run.get(), &node, XFADepth::shallow);
    }
    return event.code == Activity::initialize && (isGroup(node) || node.getTag() == XFATag::field)
        && fireValidationState(node);
}

bool XFAFormEvents::withEventState(
    Activity code, XFANodeImpl& node, const std::function<bool()>& run)
{
    XFAEventPseudoModelImpl* state = form_.getEventState();
    if (!state)
        return run();
    const XFAEventPseudoModelImpl::SavedEvent saved(*state);
    state->setEventInfo({.name = code, .target = &node});
    return run();
}

bool XFAFormEvents::fireValidationState(XFANodeImpl& node)
{
    return node.getModel() && isHeard(Activity::validationState)
        && withEventState(Activity::validationState, node,
            [&] { return dispatch(Activity::validationState, node); });
}

void XFAFormEvents::setFocusField(XFAFormFieldImpl* field)
{
    // With no focus, lastFocus_ must stay as it is: after a was cleared and b is set, entering b
    // still fires the exits around a. Another clearFocusField() would overwrite a with null.
    if (focus_)
        clearFocusField();
    focus_ = field;
}

void XFAFormEvents::clearFocusField()
{
    lastFocus_ = std::exchange(focus_, nullptr);
}

void XFAFormEvents::forget(const XFANodeImpl& node)
{
    // Unlike clearFocusField(), this leaves nothing in lastFocus_, so the next enter fires no
    // exits for the groups around a forgotten field.
    for (XFAFormField* field : {&focus_, &lastFocus_})
        if (field->get() == &node)
            *field = nullptr;
}

void XFAFormEvents::forgetFocus()
{
    focus_ = lastFocus_ = nullptr;
}
