/*
 * Numbers events by name and brings each one to its dispatchers. A new dispatcher goes into its
 * target's map, or waits in pending until its expression finds something. dispatchEvent stops at a
 * cancelled event, retries those waiting, collects dispatchers from the target and its ancestors,
 * fills in `$event` and runs them. State that is changed for a run is put back by AtEnd guards, so
 * it is also put back when a script raises.
 */
#include "forms/xfa/dom/events/event_manager.h"

#include "forms/engine/base/at_end.h"
#include "forms/xfa/dom/events/event_pseudo_model.h"
#include "forms/xfa/dom/model/app_model.h"
#include "forms/xfa/dom/script/script_handler.h"

namespace {

constexpr std::size_t longestTrace = 32;

}

XFAEventManager::XFAEventManager(XFAAppModelImpl& owner)
    : owner_(owner)
{
}

XFAEventId XFAEventManager::getEventId(const xqString& text)
{
    // The number is the index in activities_, whose entries are never removed. As a deque it keeps
    // references valid when a name is added at the end, which dispatchEvent needs while scripts
    // run.
    const xqAtom name = InternAtom(text);
    const auto event = static_cast<XFAEventId>(
        std::ranges::find(activities_, name, &Activity::name) - activities_.begin());
    if (event == activities_.size())
        activities_.push_back({name});
    return event;
}

XFAEventPseudoModelImpl* XFAEventManager::getEventPseudoModel() const
{
    return dynamic_cast<XFAEventPseudoModelImpl*>(owner_.getPseudoModel("$event"_xa));
}

bool XFAEventManager::isActionCancelled(xqAtom action)
{
    XFAEventPseudoModelImpl* state = getEventPseudoModel();
    return state && state->checkActionCancelled(action);
}

bool XFAEventManager::attach(Dispatcher& dispatcher)
{
    if (!dispatcher.findTarget())
        return false;
    dispatcher.target_->getDispatcherMap(true)->add(dispatcher);
    return true;
}

void XFAEventManager::addDispatcher(const xqRef<Dispatcher>& dispatcher)
{
    // The number must come from getEventId, as at() throws for others. The flags are set even if
    // no target is found, or dispatchEvent would return before retrying.
    Activity& activity = activities_.at(dispatcher->getEventId());
    activity.hasDispatchers = true;
    activity.hasDescendantListeners |= dispatcher->listensToDescendants;
    if (!attach(*dispatcher))
        activity.pending.push_back(dispatcher);
}

void XFAEventManager::retryPending(Activity& activity)
{
    // A search that failed is repeated only after the tree's change count has moved.
    if (activity.pending.empty() || activity.triedAt == XFATreeImpl::getChangeCount())
        return;
    // Finding a target may run scripts, and raise.
    std::vector<xqRef<Dispatcher>> waiting = std::exchange(activity.pending, {});
    // Dispatchers that are added during the search land in the emptied list. Those still waiting
    // go back in front of them, which keeps the order; those attached or detached are dropped.
    const AtEnd keepRest([&] {
        std::erase_if(waiting,
            [](const auto& dispatcher) { return dispatcher->target_ || !dispatcher->owner_; });
        activity.pending.insert(activity.pending.begin(), waiting.begin(), waiting.end());
    });
    for (const auto& dispatcher : waiting)
        attach(*dispatcher);
    // Read after the search, so changes made by the search itself cause no further try. If it
    // raises, the old count stays and the next event may try again.
    activity.triedAt = XFATreeImpl::getChangeCount();
}

void XFAEventManager::trace(xqAtom name, XFAObjectImpl& target)
{
    const XFATag tag = target.getTag();
    auto* tree = castObject<XFATreeImpl>(&target);
    if (!isTracing_ || !tree
        || (tag != XFATag::field && tag != XFATag::subform && tag != XFATag::exclGroup))
        return;
    // At most 32 entries are kept: the 33rd pushes out the first.
    if (trace_.size() == longestTrace)
        trace_.pop_front();
    trace_.push_back(xqString(name).append(": ").append(tree->getSOMExpression()));
}

std::vector<xqRef<XFADispatcher>> XFAEventManager::collect(XFAEventId event, XFAObjectImpl& target)
{
    std::vector<xqRef<Dispatcher>> all;
    // Each object's dispatchers go in front as a block. With F1 and F2 on a field, S on its
    // subform and R on the form above, the order is R, S, F1, F2.
    const auto prepend = [&](XFAObjectImpl& object) {
        if (XFADispatcherMap* map = object.getDispatcherMap(false)) {
            const auto found = map->take(event, &object != &target);
            all.insert(all.begin(), found.begin(), found.end());
        }
    };
    prepend(target);
    // The walk up is skipped unless some dispatcher of this event has asked for descendants.
    if (const auto* tree = castObject<XFATreeImpl>(&target);
        tree && activities_[event].hasDescendantListeners)
        for (XFATreeImpl* ancestor = tree->getParent(); ancestor; ancestor = ancestor->getParent())
            prepend(*ancestor);
    return all;
}

// The event that follows an action ends its cancellation, whether anybody listens or not.
void XFAEventManager::run(const std::vector<xqRef<Dispatcher>>& dispatchers, xqAtom name)
{
    const bool isPost = XFAEventPseudoModelImpl::isPostAction(name);
    // A script may dispatch another event from within this one, so the outer name is kept and put
    // back.
    const xqAtom outer = currentEvent_;
    if (isPost || XFAEventPseudoModelImpl::isPreAction(name))
        currentEvent_ = name;
    const AtEnd finish([&] {
        if (XFAEventPseudoModelImpl* state = isPost ? getEventPseudoModel() : nullptr)
            state->setCancelAction(false, name);
        currentEvent_ = outer;
    });
    for (const auto& dispatcher : dispatchers) {
        if (!dispatcher->owner_)
            continue; // an earlier one has ended its node
        // A count and not a flag, since a dispatcher may be started again while it runs: back from
        // 2 to 1, it is still running.
        ++dispatcher->runs_;
        const AtEnd stop([&] { --dispatcher->runs_; });
        dispatcher->dispatch();
    }
}

bool XFAEventManager::dispatchEvent(XFAEventId event, XFAObjectImpl* target)
{
    if (!target)
        return false;
    // Scripts may drop the last other reference to the target or the app model, so both are held
    // until the end.
    const XFAObject held[] = {target, &owner_};
    Activity& activity = activities_.at(event);
    const xqRef state(getEventPseudoModel());
    // Returns before anything is taken from a map, so dispatchers that run once remain for a later
    // event.
    if (state && state->isCancelled(activity.name))
        return false;
    if (!activity.hasDispatchers) {
        run({}, activity.name);
        return false;
    }
    trace(activity.name, *target);
    // Comes before collecting, so a dispatcher that finds its target now already hears this event.
    retryPending(activity);
    const auto dispatchers = collect(event, *target);

    bool lendsTarget = false;
    if (state && !owner_.isCompatibilityFlagSet(XFACompatibilityFlag::v32Scripting)) {
        XFAEventInfo& info = state->getEventInfo();
        // A target or name that is already set is kept. One filled in here is taken back
        // afterwards only if it is the form; another stays in `$event`.
        if (!info.target) {
            info.target = target;
            lendsTarget = target->getTag() == XFATag::form;
        }
        if (info.name == XFAActivityCode::none)
            info.name = XFAScriptHandler::getActivityCode(activity.name);
    }
    const AtEnd takeBack([&] {
        if (lendsTarget)
            state->getEventInfo().target = nullptr;
    });
    run(dispatchers, activity.name);
    return !dispatchers.empty();
}

void XFAEventManager::reset()
{
    // Only those still waiting are detached here. The activities stay, so numbers given out remain
    // valid.
    for (Activity& activity : activities_)
        for (const auto& dispatcher : std::exchange(activity.pending, {}))
            dispatcher->detach();
    owner_.releasePseudoModelDispatchers();
}
