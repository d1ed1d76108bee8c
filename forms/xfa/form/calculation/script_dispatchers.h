#pragma once

#include "forms/xfa/dom/events/dispatcher.h"
#include "forms/xfa/form/calculation/queues.h"

class XFAFormModelImpl;

struct XFAScriptRecord {
    xqString text;
    xqString contentType;
    XFARunAt runAt = XFARunAt::client;
};
// Nothing for null, for what is no script, and for one that is empty or meant for another program.
std::optional<XFAScriptRecord> GetScriptInfo(XFANodeImpl* script);
// "nullTest" and the like; false for a null element.
bool IsTestEnabled(XFANodeImpl* validate, XFATag test);

// Of fields and exclusion groups: whether somebody has put a value in the place of the result...
bool IsXFAResultOverridden(XFANodeImpl& node);
// ... that is neither empty nor the result itself. The calculation runs for this, and stores
// nothing.
bool CorrectsXFAResult(XFANodeImpl& node);
// What a field calculates, whatever stands there; nothing where that can't be said now.
std::optional<XFAScriptValue> FindXFAResult(XFANodeImpl& node);
void OverrideXFAResult(XFANodeImpl& field); // with what stands there, or will
void ResumeXFACalculation(XFANodeImpl& node); // the next time that it is due

// A calculation or a validation. It makes its node due again when anything changes that its last
// run has read, when the node's own value does, and when the node's presence does.
class XFADependentDispatcher : public XFAScriptDispatcher {
public:
    void peerNotify(xqPeerImpl& source, std::uint32_t event, const xqString& argument,
        xqObjImpl* object) override;

protected:
    XFADependentDispatcher(XFANodeImpl& owner, XFAEventId event, const XFAScriptRecord& script,
        const xqString& property);
    class Tracker;

    const XFARunAt runAt_;

private:
    std::shared_ptr<XFAFormQueues::Reading> reading_;
};

class CalculateDispatcher final : public XFADependentDispatcher {
public:
    XFA_CLASS_ID(21515, XFAScriptDispatcher)

    // Without a property, of the node's value.
    CalculateDispatcher(XFANodeImpl& owner, XFAEventId event, const XFAScriptRecord& script,
        const xqString& property = {})
        : XFADependentDispatcher(owner, event, script, property)
    {
    }
    // XFAError::notAllowed where the value would change in what is closed to scripts.
    void dispatch() override;

private:
    XFAScriptValue calculate(XFANodeImpl& node);
};

// What XFAContainerImpl::validationState says.
enum class XFAValidationState : std::uint32_t { valid, barcode, null, script, format };

class ValidateDispatcher final : public XFADependentDispatcher {
public:
    XFA_CLASS_ID(21516, XFAScriptDispatcher)

    // Null for a node that has nothing to test. It listens to nothing until it is added.
    static xqRef<ValidateDispatcher> create(XFANodeImpl& node);
    ValidateDispatcher(XFANodeImpl& owner, XFAEventId event, const XFAScriptRecord& script,
        const xqString& barcodeType);

    // False when the script test fails, or the handler ends the tests after another.
    bool validate();
    void dispatch() override;
    xqString getActivityName() const override { return "validate"_xq; }

private:
    bool runTests(XFAFormModelImpl& form, XFANodeImpl& node);
    XFAScriptValue runScript(XFANodeImpl& node);

    xqString barcodeType_;
};
