#pragma once

#include "forms/xfa/dom/events/event_info.h"
#include "forms/xfa/dom/names/codes.h"
#include "forms/xfa/dom/names/enums.h"
#include "forms/xfa/dom/node/node_ref.h"

#include <set>
#include <string>

class XFAValidateService;
class piDocumentContext;

// Runs the scripts of a form's events, and what they make necessary.
class XFAEventDispatch {
public:
    explicit XFAEventDispatch(piDocumentContext& form)
        : form_(form)
    {
    }

    // The event as its scripts left it.
    XFAEventInfo fireEvent(
        XFAActivity activity, const XFAObject& target, const XFAEventInfo& event);
    // "docReady", "preSave" and the like.
    void fireDocumentEvent(XFAActivity activity);
    // mouseEnter and mouseExit, which come in pairs for each node however the pointer is reported.
    XFAEventInfo firePointerEvent(
        XFAActivity activity, const XFANode& target, const XFAEventInfo& event);
    void updatePointerAfterRender();
    bool fireEnterEvent(const XFANode& target, bool unlessLegacy); // false when it was not fired
    void fireExitEvent(const XFANode& target);

    XFAEventInfo getCurrentEventInfo() const;
    XFAActivityCode getCurrentActivity() const { return currentActivity_; } // of fireEvent
    // Whether a script has called "print", "sign" or the like off, which the person is told.
    bool isActionCancelled(xqAtom action) const;

    // What is due. During an event or another such run it waits for the end of that. Without a
    // service, failed tests are told as the form wants.
    void recalculate(XFAValidateService* validation = nullptr);
    void recalculateWithScriptTests();
    // Keeps calculations waiting.
    class Hold {
    public:
        explicit Hold(XFAEventDispatch& events)
            : events_(events)
            , wasHeld_(std::exchange(events.isRecalculating_, true))
        {
        }
        ~Hold() { events_.isRecalculating_ = wasHeld_; }
        Hold(const Hold&) = delete;

    private:
        XFAEventDispatch& events_;
        bool wasHeld_;
    };

    void reportModelErrors(); // to the person, and forgets them

private:
    piDocumentContext& form_;
    bool isRecalculating_ = false;
    bool isRecalculationPending_ = false;
    XFAActivityCode currentActivity_ = XFAActivityCode::none;
    // What the pointer did last.
    XFAActivity lastPointerActivity_ = XFAActivity::mouseExit;
    xqString enteredNode_;
    std::set<std::string> toldFailures_; // of scripts and pictures
};
