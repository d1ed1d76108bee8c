#pragma once

#include "forms/engine/base/engine_error_ids.h"
#include "forms/xfa/form/model/form_model.h"

#include <array>
#include <unordered_map>

// Gives a form's nodes their dispatchers, and brings events to them: down to the children where the
// event is such, from a radio button to its group, and around a field that gets the focus.
class XFAFormEvents {
public:
    explicit XFAFormEvents(XFAFormModelImpl& form);
    ~XFAFormEvents();

    // Events may cause each other for ever: these raise EngineError::internal when there are too
    // many inside each other, or too many levels of the form in all of them.
    template <std::size_t XFAFormEvents::*count, std::size_t limit> class Limit {
    public:
        explicit Limit(XFAFormEvents& events)
            : count_(events.*count)
        {
            if (count_ >= limit)
                ThrowEngineError(EngineError::internal);
            ++count_;
        }
        ~Limit() { --count_; }
        Limit(const Limit&) = delete;

    private:
        std::size_t& count_;
    };

private:
    std::size_t nesting_ = 0, levels_ = 0;

public:
    using Nesting = Limit<&XFAFormEvents::nesting_, 100>;
    using Level = Limit<&XFAFormEvents::levels_, 2 * maxXFADepth>;

    // For a node that was just made: a container, or an event in one.
    void createDispatchers(XFANodeImpl& node);
    void createValidateDispatcher(XFANodeImpl& node); // unless it has one
    bool createsDispatchers = true;

    // Each is true when anything has run.
    bool executeEvent(const xqString& activity, XFAObjectImpl* target);
    bool initialize(XFANodeImpl& node); // "initialize", then "indexChange", in all of it
    void initializeRow(XFANodeImpl& row); // which a walk that is on its way there then passes over
    bool fireValidationState(XFANodeImpl& node);
    bool dispatch(XFAActivityCode activity, XFANodeImpl& node); // to that node alone, by no rule
    bool isHeard(XFAActivityCode activity); // by anybody at all
    XFAEventId getEventId(XFAActivityCode activity);

    void setFocusField(XFAFormFieldImpl* field);
    void clearFocusField();
    XFAFormFieldImpl* getFocusField() const { return focus_.get(); }
    void forget(const XFANodeImpl& node);
    void forgetFocus();

    // Sends the data with the event, and takes the answer's in its place. Only what a person does
    // is sent. EngineError::internal while an answer is applied.
    void runEventOnServer(XFANodeImpl& node, const xqString& activity);
    bool isApplyingAnswer() const { return isApplyingAnswer_; }
    // On the server's side, runs the event that an "execEvent" packet names, once.
    void replayExecEvent();

private:
    struct Event {
        XFAEventId id;
        XFAActivityCode code;
        bool reachesAll = false;
    };
    enum class From : bool { outside, parent };
    bool processEvent(const Event& event, XFANodeImpl& node, From from);
    bool propagateEvent(const Event& event, XFANodeImpl& node, From from);
    bool runFocusChain(const Event& enter, XFANodeImpl& node);
    bool dispatchEventOnNode(const Event& event, XFANodeImpl& node);
    bool finishEvent(const Event& event, XFANodeImpl& node);
    bool processFromOutside(const Event& event, XFANodeImpl& node);
    // With a `$event` of its own.
    bool withEventState(XFAActivityCode code, XFANodeImpl& node, const std::function<bool()>& run);
    void createEventDispatcher(XFANodeImpl& event);
    void applyAnswer(const xqString& answer, XFAServerExchange& server);

    XFAFormModelImpl& form_;
    std::array<std::optional<XFAEventId>, 33> ids_; // by activity
    xqRef<XFAFormFieldImpl> focus_, lastFocus_;
    std::size_t initializations_ = 0; // that are running
    std::unordered_map<const XFANodeImpl*, XFANode> initializedRows_; // meanwhile
    bool isApplyingAnswer_ = false;
};

// Stands among the packets as long as this lives.
class XFAExecEventPacket {
public:
    XFAExecEventPacket(
        XFAAppModelImpl& appModel, const xqString& context, const xqString& activity);
    ~XFAExecEventPacket();
    XFAExecEventPacket(const XFAExecEventPacket&) = delete;

    XFAPacketImpl* get() const { return packet_.get(); }

private:
    XFAPacket packet_;
};
