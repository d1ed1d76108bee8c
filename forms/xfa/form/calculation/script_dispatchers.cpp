/*
 * Runs the calculate and validate scripts of form nodes and acts on what they return. A
 * calculation goes from dispatch() through calculate() to the node's value or property; a
 * validation is built by create() where there is something to test, and its script's result is
 * judged after the other tests. While a script runs, a tracker records what it reads with the
 * form's queues, which make the node due again when that changes. Scripts and handlers can take
 * the node out of the form, so nodes are held and their model is looked at again after such calls.
 */
#include "forms/xfa/form/calculation/script_dispatchers.h"

#include "forms/engine/locale/clock_reads.h"
#include "forms/xfa/dom/names/errors.h"
#include "forms/xfa/dom/names/xfa_error_ids.h"
#include "forms/xfa/dom/queries/node_paths.h"
#include "forms/xfa/form/calculation/queues.h"
#include "forms/xfa/form/calculation/replaced_values.h"
#include "forms/xfa/form/events/form_events.h"
#include "forms/xfa/form/merge/property_bindings.h"
#include "forms/xfa/form/model/scoped.h"
#include "forms/xfa/form/nodes/instance_manager.h"
#include "forms/xfa/template/containers/excl_group.h"
#include "forms/xfa/template/content/numbers.h"
#include "forms/xfa/template/content/value.h"
#include "forms/xfa/template/fields/field.h"
#include "forms/xfa/template/fields/results.h"
#include "forms/xfa/template/properties/event.h"
#include "system/clock.h"

#include <optional>
#include <string>

namespace {

// Does nothing where the text is the same already, so an unchanged result neither notes a replaced
// value nor throws for a closed node.
void storeResult(XFANodeImpl& node, const xqString& text)
{
    const xqString old = GetXFARawValueText(node);
    const bool isField = node.getTag() == XFATag::field;
    if (isField ? IsSameXFAText(old, text) : old.view() == text.view())
        return;
    // A signature keeps what it locks, whatever the rest adds up to. It makes that read-only, too.
    if (node.isAccessDenied() && node.getEnum<XFAAccess>(XFATag::access) != XFAAccess::open) {
        if (const auto& tell = XFAFormModelImpl::require(node).queues().lockedResult; tell)
            tell(node, text);
        return;
    }
    // A closed field is given the result first and asked what it made of it. If it rounds 2.004 to
    // the 2.00 it already has, nothing has changed and no error is due; otherwise the old text is
    // put back before the error is thrown. Other closed nodes fail without being touched.
    const bool isClosed = !node.checkAncestorPerms();
    if (isField)
        XFAReplacedValues::note(node, old);
    // Only the field knows whether it rounds the text to what it has.
    if (isField || !isClosed)
        SetXFAResult(node, isField || !text.isNull() ? text : xqString::getEmpty());
    if (!isClosed || (isField && IsSameXFAText(old, GetXFARawValueText(node))))
        return;
    if (isField)
        SetXFARawValue(node, old);
    ThrowXFAError(XFAError::notAllowed, {"calculate"});
}

xqString textOfMessage(std::uint16_t id, std::initializer_list<std::string_view> parameters = {})
{
    return MakeXFAError(id, parameters).getMessage(0).text;
}

}

std::optional<XFAScriptRecord> GetScriptInfo(XFANodeImpl* script)
{
    // A script without text of its own counts as none, and so does one whose binding names
    // something other than XFA.
    if (GetXFATag(script) != XFATag::script || !script->peekElement(XFATag::hashText))
        return std::nullopt;
    if (const xqString binding = script->getText(XFATag::binding);
        !binding.isEmpty() && binding != "XFA")
        return std::nullopt;
    return XFAScriptRecord{PeekXFAText(script), script->getText(XFATag::contentType),
        script->getEnum<XFARunAt>(XFATag::runAt)};
}

bool IsTestEnabled(XFANodeImpl* validate, XFATag test)
{
    return validate && validate->getEnum<XFATestLevel>(test) != XFATestLevel::disabled;
}

// One overridden member is enough to stop the calculation of the whole group. For a field the
// legacy flag cancels the effect of the override.
bool IsXFAResultOverridden(XFANodeImpl& node)
{
    if (auto* group = castObject<XFAExclGroupImpl>(&node))
        return std::ranges::any_of(group->getMembers(),
            [](const XFAField& member) { return IsXFAResultOverridden(*member); });
    XFANodeImpl* value = node.getTag() == XFATag::field ? node.peekElement(XFATag::value) : nullptr;
    return value && value->getFlag(XFATag::override)
        && !node.hasCompatibilityFlag(XFACompatibilityFlag::legacyCalcOverride);
}

// Evaluates the calculation without storing its result, and without a tracker, so what the node
// depends on stays as its last real run left it. Nothing comes back where the script may not run
// here, the node must wait, the value is exData, or the script fails or removes the node.
std::optional<XFAScriptValue> FindXFAResult(XFANodeImpl& node)
{
    const XFAFormModel form = XFAFormModelImpl::of(&node);
    const auto script = GetScriptInfo(PeekXFAPath(&node, {XFATag::calculate, XFATag::script}));
    if (!form || !script || !form->runsHere(script->runAt) || form->queues().mustWait(node)
        || GetXFATag(PeekXFAValueContent(node)) == XFATag::exData)
        return std::nullopt;
    const XFANode held(&node);
    XFAScriptValue result
        = node.evaluateScript(script->text, script->contentType, XFAActivityCode::calculate);
    if (result.isEmpty() || result.isError() || !node.getModel())
        return std::nullopt;
    return result;
}

// Tells whether the entered value differs from what the calculation would give. Without a result
// to compare with it counts as a correction; an empty entry doesn't.
bool CorrectsXFAResult(XFANodeImpl& node)
{
    const XFANode held(&node);
    const std::optional<XFAScriptValue> result = FindXFAResult(node);
    if (!result)
        return true;
    const xqString entered = GetXFARawValueText(node);
    if (entered.isEmpty())
        return false;
    if (auto* const content = castObject<XFAContentImpl>(PeekXFAValueContent(node));
        content && RefusesXFANumber(*content, entered))
        return true; // words, which the field would not take back
    // Only the field knows how it rounds and shows the result.
    auto* const field = castObject<XFAFieldImpl>(&node);
    const auto read = [&] { return field ? field->getFormattedValue() : GetXFARawValueText(node); };
    // Both are compared as the field shows them: where 3.14159 is shown as 3.14, an entered 3.14
    // corrects nothing. For that the result is put into the field for a moment and the entered
    // text restored, with the node's notifications muted so that nobody acts on the passing value.
    const xqString shown = read();
    const PeerNotificationMute mute(node);
    SetXFAResult(node, result->isNull() ? xqString::getEmpty() : result->toString());
    const xqString calculated = read();
    SetXFARawValue(node, entered);
    return calculated != shown;
}

void OverrideXFAResult(XFANodeImpl& field)
{
    field.getElement(XFATag::value)->setEnum(XFAFlag::on, XFATag::override);
}

void ResumeXFACalculation(XFANodeImpl& node)
{
    // The override is kept by the members and not by the group, which matches how it is tested.
    if (auto* group = castObject<XFAExclGroupImpl>(&node)) {
        for (const XFAField& member : group->getMembers())
            ResumeXFACalculation(*member);
    } else if (XFANodeImpl* const value = node.peekElement(XFATag::value))
        value->setEnum(XFAFlag::off, XFATag::override);
}

// While it lives, what scripts read is what the dispatcher depends on, in place of all before.
class XFADependentDispatcher::Tracker final : public XFADependencyTracker {
public:
    // Replacing the dispatcher's reading here is what makes the last run count. The tracker is
    // made current by the last member, so it is the first to be undone, while the form and
    // application model that it needs are still held.
    Tracker(XFADependentDispatcher& dispatcher, XFANodeImpl& node, bool dependsOnItself)
        : form_(&XFAFormModelImpl::require(node))
        , appModel_(form_->getAppModel())
        , node_(node)
        , dispatcher_(&dispatcher)
        , reading_(dispatcher.reading_
              = std::make_shared<XFAFormQueues::Reading>(form_->queues(), dispatcher))
        , dependsOnItself_(dependsOnItself)
        , current_(appModel_->dependencyTracker, this)
    {
    }

    void hasRead(XFAObjectImpl& object) override
    {
        // A field's calculation replaces the field's own value; if reading that counted, each
        // result would make the calculation due again. Property scripts and validations do depend
        // on their node.
        if (&object == &node_ && !dependsOnItself_)
            return;
        // The node itself joins with the first thing that counts as read, so a script that reads
        // nothing else leaves no trace.
        if (!std::exchange(hasReadAnything_, true))
            reading_->add(node_);
        reading_->add(object);
    }

    // Who asks for rows depends on how many there are, even while there are none.
    void aboutToRead(XFAObjectImpl& object, const xqString& name) override
    {
        if (object.getTag() != XFATag::subform && object.getTag() != XFATag::subformSet)
            return;
        auto& parent = static_cast<XFANodeImpl&>(object);
        // Subforms of another model, such as the template, have no rows that could come or go in
        // this form.
        if (parent.getModel() != form_.get())
            return;
        // The number of a row changes with those above it.
        if (const XFAInstance* row = XFAInstance::of(&parent);
            row && row->getManager() && name == "index")
            hasRead(*row->getManager());
        // These names can match any child, so every instance manager among the children counts as
        // read.
        if (name.view().starts_with('#') || name.view() == "*") {
            for (XFATreeImpl* child : parent.children())
                readManager(child);
            return;
        }
        // The manager of rows called Item is named _Item, so asking for Item looks for _Item; a
        // manager named just "_" is taken as well, as its rows may be meant. The lookup may find
        // no such atom, hence the tests for null.
        const xqAtom named = FindAtom(std::string("_").append(name.view()));
        for (const xqAtom wanted : {named, "_"_xa})
            for (std::size_t i = 0;
                 XFANodeImpl* child = wanted ? parent.getChildByName(wanted, i) : nullptr; ++i)
                readManager(child);
        if (named) // it may stand in a subform without a name
            readManager(parent.findDescendant(named, XFABy::name));
    }

private:
    void readManager(XFATreeImpl* child)
    {
        if (child && child->getTag() == XFATag::instanceManager)
            hasRead(*child);
    }

    XFAFormModel form_;
    XFAAppModel appModel_;
    XFANodeImpl& node_;
    const xqRef<XFADependentDispatcher> dispatcher_; // or its script might end it
    const std::shared_ptr<XFAFormQueues::Reading> reading_;
    bool dependsOnItself_;
    bool hasReadAnything_ = false;
    Scoped<XFADependencyTracker*> current_;
};

XFADependentDispatcher::XFADependentDispatcher(
    XFANodeImpl& owner, XFAEventId event, const XFAScriptRecord& script, const xqString& property)
    : XFAScriptDispatcher(owner, "$"_xq, event, script.text, script.contentType, property)
    , runAt_(script.runAt)
{
}

// Only a change of the node's own presence matters here: its scripts may have been waiting until
// it became active.
void XFADependentDispatcher::peerNotify(
    xqPeerImpl& source, std::uint32_t event, const xqString& argument, xqObjImpl*)
{
    XFAFormModelImpl* const form = XFAFormModelImpl::of(getOwnerNode());
    if (form && event == XFANotification::attributeChanged && &source == getOwnerNode()
        && argument == "presence")
        form->queues().wake(*getOwnerNode());
}

XFAScriptValue CalculateDispatcher::calculate(XFANodeImpl& node)
{
    // An override protects the node's value, not its properties, so property scripts run all the
    // same.
    const bool isProperty = !getProperty().isEmpty();
    if (!isProperty && IsXFAResultOverridden(node))
        return {};
    const Tracker tracker(*this, node, isProperty);
    // A count that differs after the run tells that the script has asked for the present date or
    // time.
    const std::int32_t clockReads = xfaClockReads;
    // Also used for a second run at another time. The clock stands still during each run, ahead by
    // the offset in force at that moment, and goes on when the run ends; with an offset of 0 it
    // isn't touched.
    const auto evaluate = [&] {
        std::optional<os::FrozenClock> clock;
        if (calculationClockAhead != 0)
            clock.emplace(os::now() + calculationClockAhead);
        return node.evaluateScript(getScriptText(), getContentType(),
            isProperty ? XFAActivityCode::calcProperty : XFAActivityCode::calculate);
    };
    XFAScriptValue result = evaluate();
    // An empty result leaves the value as it is, unlike null, which clears it. The model is looked
    // at since the script may have removed the node.
    if (result.isEmpty() || result.isError() || !node.getModel())
        return result;
    if (isProperty)
        SetPropertyByPath(
            node, getProperty(), result.isNull() ? xqString::getEmpty() : result.toString());
    else if (node.getTag() != XFATag::subform) {
        // An error becomes a null text here because the second run, at another time, may fail
        // although the first did not.
        const auto textOf = [](const XFAScriptValue& value) {
            return value.isNull() || value.isError() ? xqString() : value.toString();
        };
        const xqString text = textOf(result);
        const auto& keeps = XFAFormModelImpl::require(node).queues().keepsFromToday;
        // The listener is asked only if the clock was read, and can have the script run again for
        // comparison. If it answers true, the result isn't stored. The tracker is still alive
        // then, so what the second run reads counts too.
        if (xfaClockReads == clockReads || !keeps
            || !keeps(node, text, [&] { return std::string(textOf(evaluate()).view()); }))
            storeResult(node, text);
    }
    return result;
}

void CalculateDispatcher::dispatch()
{
    const XFANode node = getOwnerNode();
    const XFAFormModel form = XFAFormModelImpl::of(node.get());
    if (!form || !form->getAppModel() || form->queues().mustWait(*node) || !form->runsHere(runAt_)
        || !form->areCalculationsEnabled())
        return;
    XFAFormQueues& queues = form->queues();
    // The errors of this run are those beyond this count. With 2 before and 3 after a failure that
    // will be tried again, the loop below removes one and leaves the earlier two; when the retries
    // are used up, the new one stays.
    const std::size_t errorsBefore = form->getErrorCount();
    queues.isCalculatingProperty = !getProperty().isEmpty();
    const XFAScriptValue result = calculate(*node);
    // What the person has cancelled isn't tried again.
    if (result.isError() && result.getError().getFirstMessageId() != XFAError::cancelled
        && form->getErrorCount() > errorsBefore && queues.retryCalculation(*node))
        while (form->getErrorCount() > errorsBefore)
            form->removeLastError();
}

// Returns null where there is nothing to test, so that such nodes never enter the queues.
xqRef<ValidateDispatcher> ValidateDispatcher::create(XFANodeImpl& node)
{
    XFAFormModelImpl* form = XFAFormModelImpl::of(&node);
    if (!form || !form->getEventManager())
        return nullptr;
    const XFAEventId event = form->events().getEventId(XFAActivityCode::validate);
    XFANodeImpl* validate = node.peekElement(XFATag::validate);
    // A barcode field is tested against its type even without a validate element; it then gets an
    // empty script record.
    if (!validate) {
        XFANodeImpl* widget = node.getTag() == XFATag::field ? PeekXFAWidget(node) : nullptr;
        const xqString type
            = GetXFATag(widget) == XFATag::barcode ? widget->getText(XFATag::type) : xqString();
        return type.isEmpty() ? nullptr
                              : makeRef<ValidateDispatcher>(node, event, XFAScriptRecord(), type);
    }
    const auto script = GetScriptInfo(validate->peekElement(XFATag::script));
    // A format test needs a picture to test against, so without one it is no reason for a
    // dispatcher.
    if (!script && !IsTestEnabled(validate, XFATag::nullTest)
        && !(IsTestEnabled(validate, XFATag::formatTest) && validate->peekElement(XFATag::picture)))
        return nullptr;
    // Without a script nothing limits where the tests may run, so they run on both sides.
    return makeRef<ValidateDispatcher>(
        node, event, script.value_or(XFAScriptRecord{.runAt = XFARunAt::both}), xqString());
}

ValidateDispatcher::ValidateDispatcher(XFANodeImpl& owner, XFAEventId event,
    const XFAScriptRecord& script, const xqString& barcodeType)
    : XFADependentDispatcher(owner, event, script, {})
    , barcodeType_(barcodeType)
{
}

void ValidateDispatcher::dispatch()
{
    if (XFAFormModelImpl* form = XFAFormModelImpl::of(getOwnerNode());
        form && !form->queues().mustWait(*getOwnerNode()))
        validate();
}

// False means that a test has failed or the form is gone; validations that are switched off or
// belong elsewhere pass. The old state and error text are cleared first, since the tests write
// them only on failure.
bool ValidateDispatcher::validate()
{
    const XFAContainer node = castObject<XFAContainerImpl>(getOwnerNode());
    const XFAFormModel form = XFAFormModelImpl::of(node.get());
    if (!form || !form->getAppModel())
        return false;
    if (!form->areValidationsEnabled() || !form->runsHere(runAt_))
        return true;
    // The script or a handler's dialog might otherwise end this dispatcher while its tests run.
    const xqRef held(this);
    const std::uint32_t before = std::exchange(node->validationState, 0);
    node->errorText = xqString::getEmpty();
    const bool passes = runTests(*form, *node);
    // Compared over the whole run: a node that fails the same test again is not announced, though
    // its state was 0 in between.
    if (node->validationState != before)
        form->queues().addValidationStateChange(*node);
    return passes;
}

// Runs before any test and even without a handler, so that what the script reads is known in any
// case. Nodes other than fields and exclusion groups are evaluated without a tracker and don't
// become due through what they read.
XFAScriptValue ValidateDispatcher::runScript(XFANodeImpl& node)
{
    const auto run = [&] {
        return getScriptText().isEmpty()
            ? XFAScriptValue()
            : node.evaluateScript(getScriptText(), getContentType(), XFAActivityCode::validate);
    };
    if (node.getTag() != XFATag::field && node.getTag() != XFATag::exclGroup)
        return run();
    Tracker tracker(*this, node, true);
    // Recorded by hand, as the null and format tests depend on the node's value even if no script
    // reads it or the script test is disabled.
    tracker.hasRead(node);
    return IsTestEnabled(node.peekElement(XFATag::validate), XFATag::scriptTest) ? run()
                                                                                 : XFAScriptValue();
}

// What people see as empty need not be null: data may hold an empty text.
static bool isEmpty(XFANodeImpl& node)
{
    if (auto* field = castObject<XFAFieldImpl>(&node))
        return field->getRawValueText().isEmpty();
    auto* group = castObject<XFAExclGroupImpl>(&node);
    return group && !group->getSelectedMember();
}

// The order is barcode, null, format, script. After one of the first three has failed, the
// handler's answer decides whether the next is reached; a failed script test ends the run with
// false whatever the handler says. If several fail, the last one leaves its state and text.
bool ValidateDispatcher::runTests(XFAFormModelImpl& form, XFANodeImpl& node)
{
    const XFAScriptValue result = runScript(node);
    const std::shared_ptr<XFAValidateService> handler = form.queues().getHandler();
    if (!handler || !node.getModel())
        return true;
    const XFANode element = node.peekElement(XFATag::validate);
    auto* field = castObject<XFAFieldImpl>(&node);
    const bool isNull = node.isNull();
    const auto noteFailure = [&](XFAValidationState state, const xqString& message) {
        auto& container = static_cast<XFAContainerImpl&>(node);
        container.validationState = static_cast<std::uint32_t>(state);
        container.errorText = message.isEmpty() ? textOfMessage(XFAError::testFailed) : message;
    };
    // The handler may show a dialog, during which anything can happen to the node.
    const auto fail = [&](XFAValidationState state, xqAtom test, const auto& report) {
        // The message and the old flag are read before the handler is called, and the flag is
        // written only if the handler has newly set it and the node is still in the form.
        const xqString message = GetMessageText(element.get(), test);
        const bool wasDisabled = element->getFlag(XFATag::disableAll);
        bool disablesAll = wasDisabled;
        const bool goesOn = report(message, disablesAll);
        if (disablesAll && !wasDisabled && node.getModel())
            node.getElement(XFATag::validate)->setEnum(XFAFlag::on, XFATag::disableAll);
        // Set after the report, so the handler still sees the state cleared by validate().
        noteFailure(state, message);
        return goesOn && node.getModel();
    };

    if (!barcodeType_.isEmpty() && !isNull && handler->isBarcodeTestEnabled()) {
        const xqString value = GetXFARawValueText(node);
        if (!handler->testBarcode(node, barcodeType_, value)) {
            const xqString message = value.isEmpty()
                ? textOfMessage(XFAError::barcodeNeedsValue, {barcodeType_})
                : textOfMessage(XFAError::valueNotInBarcode, {value, barcodeType_});
            noteFailure(XFAValidationState::barcode, message);
            if (!handler->barcodeTestFailed(node, message) || !node.getModel())
                return false;
        }
    }
    // A field holding an empty text isn't null but fails here just the same, as does a group
    // without a selected member.
    if (IsTestEnabled(element.get(), XFATag::nullTest) && handler->isNullTestEnabled()
        && (isNull || isEmpty(node))
        && !fail(XFAValidationState::null, "nullTest"_xa, [&](const xqString& message, bool& off) {
               return handler->nullTestFailed(node, message, off);
           }))
        return false;
    // Without a value there is nothing whose format or script result could be judged. An empty
    // text that isn't null goes on.
    if (isNull)
        return true;
    if (field && IsTestEnabled(element.get(), XFATag::formatTest) && handler->isFormatTestEnabled()
        && !field->passesValidatePicture()
        && !fail(
            XFAValidationState::format, "formatTest"_xa, [&](const xqString& message, bool& off) {
                return handler->formatTestFailed(node, message, off);
            }))
        return false;
    // A script that returns nothing or null passes like one that returns true; any other result,
    // such as false, fails.
    if (!IsTestEnabled(element.get(), XFATag::scriptTest) || !handler->isScriptTestEnabled()
        || result.isEmpty() || result.isNull() || result.isTrue())
        return true;
    fail(XFAValidationState::script, "scriptTest"_xa, [&](const xqString& message, bool& off) {
        return handler->scriptTestFailed(node, getScriptText(), getContentType(), message, off);
    });
    return false;
}
