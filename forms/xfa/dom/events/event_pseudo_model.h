#pragma once

#include "forms/xfa/dom/events/event_info.h"
#include "forms/xfa/dom/node/node.h"

// `$event`. A script of "preSubmit", "prePrint" and the like may cancel that action: from then on
// no event is dispatched but the "post..." one of the same action, which ends the cancellation.
class XFAEventPseudoModelImpl : public XFAPseudoModelImpl {
public:
    explicit XFAEventPseudoModelImpl(XFAAppModelImpl& owner);

    XFAEventInfo& getEventInfo() { return info_; }
    void setEventInfo(const XFAEventInfo& info) { info_ = info; }
    void reset() { info_ = {}; }
    void emit(); // its event, at its target

    static bool isPreAction(xqAtom activity);
    static bool isPostAction(xqAtom activity);
    // Without an activity, for the one that is being dispatched.
    void setCancelAction(bool cancels, xqAtom activity = {});
    bool getCancelAction() const { return static_cast<bool>(cancelledBy_); }
    bool isCancelled(xqAtom activity) const;
    // Whether the action is cancelled; then "submit", "print" and the like are noted as suppressed.
    virtual bool checkActionCancelled(xqAtom action);
    xqAtom getSuppressedAction() const { return suppressedAction_; }

    // An event that is fired by a script leaves that script's `$event` as it was.
    class SavedEvent {
    public:
        explicit SavedEvent(XFAEventPseudoModelImpl& event)
            : event_(&event)
            , info_(event.info_)
        {
        }
        ~SavedEvent() { event_->info_ = info_; }
        SavedEvent(const SavedEvent&) = delete;

    private:
        xqRef<XFAEventPseudoModelImpl> event_;
        XFAEventInfo info_;
    };

    XFAVersionVerdict judgeVersion(const XFASince& since, XFAReport report) override;
    void logError(const xqExFull& error) override;
    static const XFAScriptClass& scriptClass();
    const XFAScriptClass& getScriptClass() const override { return scriptClass(); }

private:
    xqRef<XFAModelLink> owner_;
    XFAEventInfo info_;
    xqAtom cancelledBy_;
    xqAtom suppressedAction_;
};
