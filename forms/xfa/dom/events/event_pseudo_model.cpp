/*
 * Implements the event object that scripts read, change and fire again, along with the state that
 * holds back other events while an action is cancelled. The script class at the end maps property
 * names onto the fields of one XFAEventInfo, mostly through templates that make a getter and a
 * setter from a member pointer. The cancellation is kept outside that info, so resetting or
 * restoring the info does not end it. The table of actions ties an action to its "pre" and "post"
 * events, and so decides which event may start a cancellation and which one still gets through.
 */
#include "forms/xfa/dom/events/event_pseudo_model.h"

#include "forms/xfa/dom/events/event_manager.h"
#include "forms/xfa/dom/model/app_model.h"
#include "forms/xfa/dom/script/script_class.h"
#include "forms/xfa/dom/script/script_handler.h"

namespace {

using Event = XFAEventPseudoModelImpl;

struct Action {
    std::string_view name, before, after;
};
constexpr Action actions[] = {
    {"execute", "preExecute", "postExecute"},
    {"open", "preOpen", "postOpen"},
    {"print", "prePrint", "postPrint"},
    {"sign", "preSign", "postSign"},
    {"submit", "preSubmit", "postSubmit"},
};

// Searches the one column that the member pointer selects: by Action::before, "preSubmit" finds
// the submit row, while "submit" finds none and gives null.
const Action* findAction(std::string_view Action::*which, xqAtom name)
{
    const Action* found = std::ranges::find(actions, name.view(), which);
    return found != std::end(actions) ? found : nullptr;
}

template <auto member>
using TypeOf = std::remove_reference_t<decltype(std::declval<XFAEventInfo&>().*member)>;
template <auto member> TypeOf<member> getField(Event& event)
{
    return event.getEventInfo().*member;
}
template <auto member> void setField(Event& event, TypeOf<member> value)
{
    event.getEventInfo().*member = std::move(value);
}
// Both accessors are generated from the member pointer, so a plain field needs no more than its
// line in the script class.
template <auto member> XFAScriptPropertyRecord field(const char* name)
{
    return XFAScript::property<getField<member>, setField<member>>(name, {21});
}

// The info keeps a code while scripts see a name, so reading and writing convert in opposite
// directions.
xqString getName(Event& event)
{
    return XFAScriptHandler::getActivityName(event.getEventInfo().name);
}
void setName(Event& event, const xqString& name)
{
    event.getEventInfo().name = XFAScriptHandler::getActivityCode(name);
}
void setTarget(Event& event, XFAObjectImpl& target)
{
    event.getEventInfo().target = &target;
}
void setCancelAction(Event& event, bool cancels)
{
    event.setCancelAction(cancels);
}

}

XFAEventPseudoModelImpl::XFAEventPseudoModelImpl(XFAAppModelImpl& owner)
    : XFAPseudoModelImpl("eventPseudoModel"_xa)
    , owner_(owner.getLink())
{
}

void XFAEventPseudoModelImpl::emit()
{
    // Without a model or an event manager nothing is fired.
    if (XFAEventManager* events = owner_->model ? owner_->model->getEventManager() : nullptr)
        events->dispatchEvent(events->getEventId(getName(*this)), info_.target.get());
}

bool XFAEventPseudoModelImpl::isPreAction(xqAtom activity)
{
    return findAction(&Action::before, activity);
}

bool XFAEventPseudoModelImpl::isPostAction(xqAtom activity)
{
    return findAction(&Action::after, activity);
}

void XFAEventPseudoModelImpl::setCancelAction(bool cancels, xqAtom activity)
{
    if (XFAEventManager* events
        = !activity && owner_->model ? owner_->model->getEventManager() : nullptr)
        activity = events->getCurrentEvent();
    // The first cancellation stands, and a later "pre" event cannot replace it. After "preSubmit"
    // has cancelled, it can be lifted for "preSubmit" itself or for "postSubmit", the one activity
    // for which isCancelled is false; "postPrint" changes nothing.
    if (cancels && !cancelledBy_ && isPreAction(activity))
        cancelledBy_ = activity;
    else if (!cancels && cancelledBy_ && (activity == cancelledBy_ || !isCancelled(activity)))
        cancelledBy_ = {};
}

bool XFAEventPseudoModelImpl::isCancelled(xqAtom activity) const
{
    // cancelledBy_ is only ever set to a name that isPreAction has accepted, so the lookup finds
    // its row. With "preSubmit" the answer is true for "click" and "submit" and false for
    // "postSubmit".
    return cancelledBy_ && findAction(&Action::before, cancelledBy_)->after != activity.view();
}

bool XFAEventPseudoModelImpl::checkActionCancelled(xqAtom action)
{
    // An event such as "click" is held back too, but only a bare action name from the table is
    // noted. The note stays after the cancellation has ended.
    if (isCancelled(action) && findAction(&Action::name, action))
        suppressedAction_ = action;
    return isCancelled(action);
}

XFAVersionVerdict XFAEventPseudoModelImpl::judgeVersion(const XFASince& since, XFAReport report)
{
    return owner_->model ? owner_->model->judgeVersion(since, report) : XFAVersionVerdict::allowed;
}

void XFAEventPseudoModelImpl::logError(const xqExFull& error)
{
    if (owner_->model)
        owner_->model->addError(error);
}

const XFAScriptClass& XFAEventPseudoModelImpl::scriptClass()
{
    using namespace XFAScript;
    // Built once, on the first call. The leading :: on setCancelAction selects the free function
    // above; unqualified, the name would find the member, which takes an activity as well. The
    // free function leaves that out, so a script acts for the event being dispatched.
    static const XFAScriptClass eventClass{"eventPseudoModel", &XFAObjectImpl::scriptClass(),
        {
            field<&XFAEventInfo::prevText>("prevText"),
            field<&XFAEventInfo::prevContentType>("prevContentType"),
            field<&XFAEventInfo::change>("change"),
            field<&XFAEventInfo::newText>("newText"),
            field<&XFAEventInfo::newContentType>("newContentType"),
            field<&XFAEventInfo::fullText>("fullText"),
            field<&XFAEventInfo::soapFaultCode>("soapFaultCode"),
            field<&XFAEventInfo::soapFaultString>("soapFaultString"),
            field<&XFAEventInfo::commitKey>("commitKey"),
            field<&XFAEventInfo::selEnd>("selEnd"),
            field<&XFAEventInfo::selStart>("selStart"),
            field<&XFAEventInfo::keyDown>("keyDown"),
            field<&XFAEventInfo::modifier>("modifier"),
            field<&XFAEventInfo::shift>("shift"),
            field<&XFAEventInfo::reenter>("reenter"),
            property<getName, setName>("name", {21}),
            property<getField<&XFAEventInfo::target>, setTarget>("target", {21}),
            property<&Event::getCancelAction, ::setCancelAction>("cancelAction", {28}),
        },
        {method<&Event::emit>("emit", {21}), method<&Event::reset>("reset", {21})}};
    return eventClass;
}
