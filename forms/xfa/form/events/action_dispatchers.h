#pragma once

#include "forms/xfa/form/calculation/script_dispatchers.h"

struct XFASubmitRequest;

// An event's script, which runs here, on the server or not at all.
class ScriptRunAtDispatcher final : public XFAScriptDispatcher {
public:
    ScriptRunAtDispatcher(XFANodeImpl& owner, const xqString& reference, XFAEventId event,
        const XFAScriptRecord& script)
        : XFAScriptDispatcher(owner, reference, event, script.text, script.contentType)
        , runAt_(script.runAt)
    {
    }
    void dispatch() override;

private:
    XFARunAt runAt_;
};

// What an element of an event says is done.
class XFAActionDispatcher : public XFADispatcher {
public:
    XFAActionDispatcher(XFANodeImpl& owner, const xqString& reference, XFAEventId event,
        XFANodeImpl& element, bool validatesFirst = false)
        : XFADispatcher(owner, reference, event)
        , element_(&element)
        , validatesFirst_(validatesFirst)
    {
    }
    xqString getActivityName() const override { return element_->getClassName(); }
    void dispatch() final; // the form gets the message of what fails

protected:
    virtual void run() = 0;
    // Null once the node or the element has left the form, or the form its document.
    xqRef<XFAFormModelImpl> getForm() const;
    // Logs the message where the form was to be valid and is not.
    bool passesValidation(XFAFormModelImpl& form, std::uint16_t messageId) const;

    const XFANode element_;

private:
    bool validatesFirst_;
};

// Between "preSubmit", whose scripts may cancel it, and "postSubmit".
class SubmitDispatcher final : public XFAActionDispatcher {
public:
    using XFAActionDispatcher::XFAActionDispatcher;

    xqString getParameter(std::size_t index) const override; // the target

private:
    void run() override;
    void submit(XFAFormModelImpl& form, XFANodeImpl& owner, XFASubmitRequest request);
    XFASubmitRequest makeRequest(XFANodeImpl& owner) const;
};

class ExecuteDispatcher final : public XFAActionDispatcher {
public:
    using XFAActionDispatcher::XFAActionDispatcher;

private:
    void run() override;
};
