/*
 * Turns failed validation tests into alerts for the person at the form and into the count of
 * failures. A failed test takes its text from the form's own message or from a built-in one and
 * its level from the node's validate element. It then goes through asks(), which may put a
 * question, or through report(), which shows, gathers or drops it. clearMessages() comes before a
 * run, as it empties the state that these steps share and reads the messaging mode;
 * reportMessages() comes after it and shows what was gathered. NewXFAValidation() decides which
 * tests are switched on.
 */
#include "forms/document/xfa_form/events/validation_messages.h"

#include "forms/document/xfa_form/document_context.h"
#include "forms/document/xfa_form/events/check_messages.h"
#include "forms/document/xfa_form/loading/form_loading.h"
#include "forms/engine/base/messages.h"
#include "forms/host/resources/ui_strings.h"
#include "forms/util/screen/error_reports.h"
#include "forms/util/strings/engine_strings.h"
#include "forms/xfa/config/device/device_barcodes.h"
#include "forms/xfa/config/settings/configuration_model.h"
#include "forms/xfa/config/settings/viewer_settings.h"
#include "forms/xfa/dom/names/errors.h"
#include "forms/xfa/dom/queries/node_paths.h"
#include "forms/xfa/form/model/form_model.h"
#include "forms/xfa/template/barcodes/barcode_attributes.h"
#include "forms/xfa/template/content/value.h"
#include "pellumo/api/alert_marks.h"
#include "pellumo/api/dig_sig_priv.h"

#include <map>
#include <set>
#include <string>

namespace {

// How much of the gathered messages fits into one alert.
constexpr std::size_t mostGathered = 5;
constexpr std::size_t mostLines = 29;

// Counts line breaks, so a text of one line gives 0 and "a\nb" gives 1.
std::size_t linesIn(const xqString& text)
{
    return static_cast<std::size_t>(std::ranges::count(text.view(), '\n'));
}

xqString checkMessage(XFACheckMessage::Id message)
{
    const xqExFull error(message);
    error.resolveMessageTexts();
    return error.getMessageText().trimTrailingSpace();
}

// Each search resumes behind the name just put in. A name that itself contains "%0" is therefore
// left as it is and can't make the loop run forever. "%0 is invalid" with "Total" becomes "Total
// is invalid".
xqString withName(const xqString& text, const xqString& name)
{
    std::string result(text.view());
    for (auto place = result.find("%0"); place != result.npos;
         place = result.find("%0", place + name.length()))
        result.replace(place, 2, name.view());
    return xqString(result);
}

// A node without a validate element counts as disabled, which neither asks a question nor adds to
// failureCount.
XFATestLevel levelOf(XFANodeImpl& node, XFATag test)
{
    XFANodeImpl* validate = node.peekElement(XFATag::validate);
    return validate ? validate->getEnum<XFATestLevel>(test) : XFATestLevel::disabled;
}

class piValidate final : public XFAValidateService {
public:
    explicit piValidate(piDocumentContext& form)
        : form_(&form)
    {
    }

    // The new run takes over the four test switches and nothing else. Its mode is the default
    // until clearMessages() reads the setting, and it knows none of the answers or messages of
    // this one.
    std::unique_ptr<XFAValidateService> createRun() const override
    {
        auto run = std::make_unique<piValidate>(*form_);
        run->scriptTestEnabled = scriptTestEnabled;
        run->nullTestEnabled = nullTestEnabled;
        run->formatTestEnabled = formatTestEnabled;
        run->barcodeTestEnabled = barcodeTestEnabled;
        return run;
    }

    bool scriptTestFailed(XFANodeImpl& node, const xqString&, const xqString&,
        const xqString& message, bool& disablesAll) override
    {
        fail(node, XFATag::scriptTest, message, disablesAll);
        return true;
    }
    bool formatTestFailed(XFANodeImpl& node, const xqString& message, bool& disablesAll) override
    {
        fail(node, XFATag::formatTest, message, disablesAll);
        return false;
    }
    bool nullTestFailed(XFANodeImpl& node, const xqString& message, bool& disablesAll) override;
    // Goes straight to report(): a barcode that fails leads to no question and leaves failureCount
    // as it was.
    bool barcodeTestFailed(XFANodeImpl&, const xqString& message) override
    {
        report(message, XFATestLevel::disabled);
        return false;
    }
    bool testBarcode(XFANodeImpl& node, const xqString& type, const xqString& value) override;

    void clearMessages() override;
    void reportMessages() override;

private:
    bool isLegacy() const { return form_->hasTemplateFlag(XFACompatibilityFlag::v27Scripting); }
    // Whether the person was asked, or has chosen before to hear no more of the node.
    bool asks(XFANodeImpl& node, XFATestLevel level, const xqString& text, bool hasOwnMessage,
        bool& disablesAll);
    void fail(XFANodeImpl& node, XFATag test, const xqString& message, bool& disablesAll);
    void report(const xqString& message, XFATestLevel level);
    void show(const xqString& message, EngineAlert kind) const;
    void gather(const xqString& message);

    piDocumentContext* form_; // which owns the models that keep this
    // Holds the default until clearMessages() has read the configuration.
    XFAValidationMessaging mode_ = XFAValidationMessaging::allMessagesIndividually;
    xqString gathered_;
    // Line breaks in gathered_, kept beside it so that the limit can be checked before a message
    // is added.
    std::size_t gatheredLines_ = 0;
    std::size_t gatheredCount_ = 0;
    // Counts questions as well as distinct messages, shown or not. In firstMessageOnly a question
    // therefore uses up the one message, and reportMessages() subtracts gatheredCount_ from this
    // to tell how many were left out.
    std::size_t reported_ = 0;
    // Stays set until clearMessages(), so that no later, shorter message slips in behind one that
    // was left out.
    bool isCut_ = false;
    // Many rows may fail the same test, which is told once.
    std::set<std::string> told_;
    std::map<std::string, bool> ignored_; // whether the person wants to hear no more of it
};

// True means that the failure is dealt with, and the caller must neither count nor report it.
// False sends the caller on to its own counting and report(). Questions are for warnings in a
// watched form without the legacy flag, and in firstMessageOnly just while nothing has been
// reported.
bool piValidate::asks(XFANodeImpl& node, XFATestLevel level, const xqString& text,
    bool hasOwnMessage, bool& disablesAll)
{
    using enum XFAValidationMessaging;
    if (level != XFATestLevel::warning || isLegacy() || !form_->loading().isWatched
        || !(mode_ == allMessagesIndividually || (mode_ == firstMessageOnly && reported_ == 0)))
        return false;
    // The person has already chosen to ignore this, so it is neither asked again nor counted.
    if (disablesAll)
        return true;
    // The key is the text before the suggestion is added. Nodes with the same text share one
    // answer: if ten rows fail with the same message, the person is asked once, and each row whose
    // failure isn't ignored still adds 1 to failureCount.
    const std::string own{text.view()};
    if (const auto answered = ignored_.find(own); answered != ignored_.end()) {
        disablesAll = answered->second;
        failureCount += !disablesAll;
        return true;
    }
    ++reported_;
    const xqString name = XFAFormModelImpl::getAccessibleName(&node);
    xqString question = text;
    // A message of the form's own is shown as it is; the suggestion with the node's name follows
    // built-in texts alone.
    if (!hasOwnMessage)
        question.append("\n").append(withName(
            XQStringFromFormString(FormString::fromResource(IDS_VUV_VALIDATE_WARNING_SUGGESTION)),
            name));
    const CAS::Text message = NewASTextFromXQString(question);
    const CAS::Text change = MakeUIStringText(IDS_OK_BUTTON);
    const CAS::Text ignore = MakeUIStringText(IDS_IGNORE_BUTTON);
    AlertRecord alert;
    alert.icon = 2;
    alert.message = message.handle();
    alert.buttons[0] = {1, change.handle()};
    alert.buttons[1] = {1, ignore.handle()};
    alert.buttonSet = AlertRecord::yesNo;
    alert.reserved = alertOfForm;
    // 2 is the second button, the one for ignoring. The answer goes to the caller through
    // disablesAll and into ignored_ for the next node with this text.
    disablesAll = ignored_[own] = PeluView.showAlert(&alert) == 2;
    failureCount += !disablesAll;
    return true;
}

// Counting comes before report() and doesn't depend on it. Three rows that fail at the error level
// with the same text add 3 to failureCount, though report() tells the text once.
void piValidate::fail(XFANodeImpl& node, XFATag test, const xqString& message, bool& disablesAll)
{
    xqString text = message;
    // Without a message of its own, a legacy form gets the node's name put before the built-in
    // text; other forms get the accessible name in place of "%0".
    if (message.isEmpty())
        text = isLegacy()
            ? xqString(node.getName()).append(checkMessage(XFACheckMessage::testFailed))
            : withName(checkMessage(XFACheckMessage::notValid),
                XFAFormModelImpl::getAccessibleName(&node));
    const XFATestLevel level = levelOf(node, test);
    if (asks(node, level, text, !message.isEmpty(), disablesAll))
        return;
    failureCount += level == XFATestLevel::error;
    report(text, level);
}

bool piValidate::nullTestFailed(XFANodeImpl& node, const xqString& message, bool& disablesAll)
{
    // Other nodes are passed over without a count or a message.
    if (node.getTag() != XFATag::field && node.getTag() != XFATag::exclGroup)
        return false;
    xqString text = message;
    if (message.isEmpty() && !isLegacy())
        text = withName(
            checkMessage(XFACheckMessage::needsValue), XFAFormModelImpl::getAccessibleName(&node));
    const XFATestLevel level = levelOf(node, XFATag::nullTest);
    if (asks(node, level, text, !message.isEmpty(), disablesAll))
        return false;
    // In allMessagesIndividually, a missing value is added to the errors of the node's model, with
    // 0 for an error and 1 for a lower level. That path goes round report(), so neither told_ nor
    // reported_ changes. The other modes use report().
    const bool isError = level == XFATestLevel::error;
    failureCount += isError;
    // All that are missing are told together, after the run.
    if (mode_ == XFAValidationMessaging::allMessagesIndividually)
        node.getModel()->addError(
            MakeXFAError(XFACheckMessage::valueMissing, {text.view()}, isError ? 0 : 1));
    else
        report(text, level);
    return false;
}

// Two checks in turn: whether the barcode widget of the node can hold the value, then whether the
// value suits the definition that the device configuration has for the type. Without a device
// model or a definition the second check has nothing to test against, and the value passes.
bool piValidate::testBarcode(XFANodeImpl& node, const xqString& type, const xqString& value)
{
    XFANodeImpl* barcode = PeekXFAWidget(node);
    if (GetXFATag(barcode) == XFATag::barcode && !CanXFABarcodeHold(*barcode, value))
        return false;
    XFAAppModelImpl* appModel = form_->getAppModel();
    XDCModelImpl* device = appModel ? GetXDCModel(*appModel) : nullptr;
    const XDCBarcode definition
        = device ? NewXDCBarcodeResolver(*device)->findDefinition(type) : XDCBarcode();
    return !definition || definition.isDataValid(value);
}

void piValidate::report(const xqString& message, XFATestLevel level)
{
    using enum XFAValidationMessaging;
    // Nobody has opened an answer that is only read.
    if (!form_->loading().isWatched || !told_.emplace(message.view()).second)
        return;
    // Counts even when the mode shows nothing, since the number of messages left out and the test
    // for the first one both rest on it.
    const bool isFirst = reported_++ == 0;
    if (mode_ == allMessagesTogether)
        gather(message);
    else if (mode_ == allMessagesIndividually || (mode_ == firstMessageOnly && isFirst))
        show(message, EngineAlert{static_cast<std::uint32_t>(level)});
}

// What the form says of other data, or of its own as it opens, doesn't undo that.
void piValidate::show(const xqString& message, EngineAlert kind) const
{
    const bool isWarning
        = kind == EngineAlert::error && (form_->loading().isImporting || form_->isLoading);
    ShowEngineAlert(message, isWarning ? EngineAlert::warning : kind, alertOfForm);
}

// Adds whole messages, never a part of one. A message that doesn't fit sets isCut_, and from then
// on nothing more is added.
void piValidate::gather(const xqString& message)
{
    // report() has already counted this message, so the sixth one is the first to be left out.
    isCut_ |= reported_ > mostGathered;
    if (isCut_)
        return;
    if (!gathered_.isEmpty() && gathered_.view().back() != '\n') {
        gathered_.append("\n");
        ++gatheredLines_;
    }
    // With 20 line breaks gathered, a message with 9 more still fits, as 29 is the limit; one with
    // 10 makes 30 and is left out.
    isCut_ = gatheredLines_ + linesIn(message) > mostLines;
    if (isCut_)
        return;
    gathered_.append(message);
    gatheredLines_ += linesIn(message);
    ++gatheredCount_;
}

// Starts a run afresh. Answers are forgotten too, so a warning that was ignored in the last run is
// asked about again.
void piValidate::clearMessages()
{
    using enum XFAValidationMessaging;
    gathered_ = xqString::getEmpty();
    gatheredLines_ = gatheredCount_ = reported_ = 0;
    isCut_ = false;
    told_.clear();
    ignored_.clear();
    mode_ = allMessagesIndividually;
    XFAConfigurationModelImpl* configuration
        = form_->getAppModel() ? GetXFAConfigurationModel(*form_->getAppModel()) : nullptr;
    const xqString wanted = configuration
        ? ReadViewerSetting(*configuration->getXMLElement(), {"common", "validationMessaging"})
              .value_or(xqString())
        : xqString();
    // A missing or unknown setting matches none of these and leaves allMessagesIndividually in
    // place.
    for (const auto mode : {noMessages, firstMessageOnly, allMessagesTogether})
        if (XFAEnumImpl::of(mode)->toString() == wanted)
            mode_ = mode;
}

void piValidate::reportMessages()
{
    // With 8 messages reported and 5 gathered, the last line tells of 3 more.
    if (isCut_)
        gathered_.append("\n").append(xqMessage(
            XFACheckMessage::moreMessages, xqString(std::to_string(reported_ - gatheredCount_)))
                                          .getText());
    if (!gathered_.isEmpty())
        show(std::exchange(gathered_, xqString::getEmpty()), EngineAlert::error);
}

}

// Returns an object even when every test is off, so callers see the suppression in the four
// switches and not in a null pointer. With XFATests::scriptsAlone the script test alone is on,
// unless dynamic content is suppressed.
std::unique_ptr<XFAValidateService> NewXFAValidation(piDocumentContext& form, XFATests tests)
{
    auto validation = std::make_unique<piValidate>(form);
    // The function table may be absent; it is tested first, and without it nothing counts as
    // suppressed.
    const bool isSuppressed
        = DigSigPrivHFT && DigSigPrivHFT.isDynamicContentSuppressed(form.getDocument());
    validation->scriptTestEnabled = !isSuppressed;
    validation->nullTestEnabled = validation->formatTestEnabled = validation->barcodeTestEnabled
        = !isSuppressed && tests == XFATests::all;
    return validation;
}
