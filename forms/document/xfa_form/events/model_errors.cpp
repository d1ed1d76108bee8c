/*
 * Turns the errors that the model has gathered into alerts and leads the person to the field at
 * fault. reportModelErrors copies and empties the list, drops repeats and what is told in another
 * way, joins the rest into one alert and grades it as note, warning or error. Missing values that
 * stop an action get an alert of their own from reportMissingValue. toldFailures_ lasts between
 * calls, so an error can be treated differently when it comes again.
 */
#include "forms/document/xfa_form/above/focus.h"
#include "forms/document/xfa_form/document_context.h"
#include "forms/document/xfa_form/events/check_messages.h"
#include "forms/document/xfa_form/events/event_dispatch.h"
#include "forms/document/xfa_form/loading/form_loading.h"
#include "forms/engine/base/messages.h"
#include "forms/fields/above/workflow.h"
#include "forms/host/resources/ui_strings.h"
#include "forms/util/files/file_names.h"
#include "forms/util/screen/alerts.h"
#include "forms/util/screen/error_reports.h"
#include "forms/util/strings/engine_strings.h"
#include "forms/xfa/dom/model/app_model.h"
#include "forms/xfa/dom/names/errors.h"
#include "forms/xfa/dom/names/xfa_error_ids.h"
#include "forms/xfa/dom/queries/node_paths.h"
#include "forms/xfa/form/calculation/script_dispatchers.h"
#include "forms/xfa/form/model/form_model.h"
#include "forms/xfa/template/containers/container.h"
#include "forms/xfa/template/properties/event.h"
#include "forms/xfa/template/queries/display_state.h"

#include <set>
#include <span>

namespace {

using Errors = std::vector<xqExFull>;

bool isRefusal(const xqExFull& error)
{
    const std::uint16_t id = error.getFirstMessageId();
    return id == XFACheckMessage::notSubmitted || id == XFACheckMessage::notPrinted
        || id == XFACheckMessage::notSaved || id == XFACheckMessage::notExecuted;
}

// What is odd in the form's file. It works all the same.
bool isFaultOfForm(const xqExFull& error)
{
    // A malformed value counts only together with atLine, and something not applicable only as a
    // warning.
    return error.getFirstMessageId() == XFAError::valueNotInBarcode
        || (error.hasMessageId(XFAError::malformedValue) && error.hasMessageId(XFAError::atLine))
        || (error.getFirstMessageId() == XFAError::notApplicable && error.severity == xfaWarning);
}

// Tells of a script that a person has set off and that could not change the rows of the form.
bool isRowRefusal(const xqExFull& error)
{
    // The first message says that a script failed; the second, at index 1, says why.
    return error.getFirstMessageId() == XFAError::scriptFailed
        && IsXFARowRefusal(error.getMessageId(1));
}

bool isLostPicture(const xqExFull& error)
{
    return error.getFirstMessageId() == XFAError::cannotLoadImage;
}

bool isMissingValue(const xqExFull& error)
{
    return error.getFirstMessageId() == XFACheckMessage::valueMissing;
}

// Ties the state a container keeps after its tests to the test whose level tells how grave that
// is.
struct FailedTest {
    XFAValidationState state;
    XFATag test;
};
constexpr FailedTest missing[] = {{XFAValidationState::null, XFATag::nullTest}};
constexpr FailedTest notValid[] = {{XFAValidationState::script, XFATag::scriptTest},
    {XFAValidationState::format, XFATag::formatTest}};

// The first field or group whose value fails one of these tests, where that is an error.
XFANode findFailure(XFANodeImpl& parent, std::span<const FailedTest> tests)
{
    // Goes depth first, so the first failure in the order of the form is found. Only containers
    // are entered, and only fields and exclusion groups can be the answer. A failure whose level
    // is a warning is passed over, but what lies beneath is still searched.
    for (XFANodeImpl* const child : parent.children()) {
        const auto* const container = castObject<XFAContainerImpl>(child);
        if (!container)
            continue;
        XFANodeImpl* const levels = child->peekElement(XFATag::validate);
        const bool isValue
            = child->getTag() == XFATag::field || child->getTag() == XFATag::exclGroup;
        if (levels && isValue && std::ranges::any_of(tests, [&](const FailedTest& failed) {
                return XFAValidationState{container->validationState} == failed.state
                    && levels->getEnum<XFATestLevel>(failed.test) == XFATestLevel::error;
            }))
            return XFANode(child);
        if (const XFANode found = findFailure(*child, tests))
            return found;
    }
    return nullptr;
}

XFANode findFailure(piDocumentContext& form, std::span<const FailedTest> tests)
{
    const XFAFormModel model = GetXFAFormModel(form.getAppModel());
    return model ? findFailure(*model, tests) : nullptr;
}

void leadTo(piDocumentContext& form, const XFANode& field)
{
    // The field was found before an alert was shown, and may have left the model since.
    if (field && IsNodeInModel(field.get()) && form.getDocument())
        ShowXFAField(form, field);
}

void reportMissingValue(piDocumentContext& form, ViewDoc view)
{
    const XFANode field = findFailure(form, missing);
    CAS::Text message = MakeUIStringText(IDS_ERROR_REQD_FLD_ALERT);
    // Without a field the placeholder is replaced by nothing. An author's own message for the
    // empty field is added on a new line, not put in place of this one.
    message.replaceCString("%s",
        field ? NewASTextFromXQString(XFAFormModelImpl::getAccessibleName(field.get()))
              : CAS::Text());
    const xqString ofAuthor
        = field ? GetMessageText(field->peekElement(XFATag::validate), "nullTest"_xa) : xqString();
    if (!ofAuthor.isEmpty())
        message = NewASTextFromXQString(xqString(message.utf8()).append("\n").append(ofAuthor));
    ShowAlertText(view, message);
    leadTo(form, field);
}

// The message of its test may be the author's, and needn't name it.
xqString nameNotValid(const XFANode& field)
{
    CAS::Text text = MakeUIStringTextByKey("$$$/Dialogs/Submit/FirstNotValid");
    text.replaceCString(
        "%1", NewASTextFromXQString(XFAFormModelImpl::getAccessibleName(field.get())));
    return xqString(text.utf8());
}

xqString textOf(const xqExFull& error)
{
    // The texts have to be resolved before they are read. Of a row refusal only the reason is
    // told, not that a script failed.
    error.resolveMessageTexts();
    return isRowRefusal(error) ? error.getMessage(1).text : error.getMessageText();
}

// As many as an alert has room for, and how many there are beside them.
xqString joinTexts(const Errors& errors)
{
    // Nine short errors give seven texts and a message that 2 are left. A text whose line breaks
    // would bring the sum above 29 is left out with all after it: after 20 breaks, a text with 10
    // is dropped.
    constexpr std::size_t mostErrors = 7;
    constexpr std::ptrdiff_t mostLines = 29;
    xqString joined;
    std::size_t shown = 0;
    std::ptrdiff_t lines = 0;
    for (; shown < errors.size() && shown < mostErrors; ++shown) {
        const xqString text = textOf(errors[shown]);
        lines += std::ranges::count(text.view(), '\n');
        if (lines > mostLines)
            break;
        joined.append(text);
    }
    if (shown < errors.size())
        joined.append("\n").append(xqMessage(
            XFACheckMessage::moreMessages, xqString(std::to_string(errors.size() - shown)))
                                       .getText());
    return joined.trimTrailingSpace();
}

}

void XFAEventDispatch::reportModelErrors()
{
    XFAAppModelImpl* appModel = form_.getAppModel();
    if (!appModel)
        return;
    Errors errors = appModel->getErrorList(), refusals;
    // Where values are missing, the fields show that themselves.
    const bool isRefused = std::ranges::any_of(errors, isRefusal);
    // After a refusal only missing values of severity 0 stay, so that the others don't set
    // lacksValues.
    if (isRefused)
        std::erase_if(
            errors, [](const xqExFull& error) { return isMissingValue(error) && error.severity; });
    const bool lacksValues = isRefused && std::ranges::any_of(errors, isMissingValue);
    // reportMissingValue tells of these later, so the missing values and the refusal leave the
    // list. A refused print is kept aside and gets its own alert at the end, if no other error was
    // left to show.
    if (lacksValues)
        std::erase_if(errors, [&](const xqExFull& error) {
            if (error.getFirstMessageId() == XFACheckMessage::notPrinted)
                refusals.push_back(error);
            return isRefusal(error) || isMissingValue(error);
        });
    std::erase_if(errors,
        [](const xqExFull& error) { return isMissingValue(error) && textOf(error).length() < 2; });
    // Emptied before any alert, so that another report while one is open doesn't tell the same
    // again; `errors` is a copy.
    appModel->clearErrorList();
    // Each instance of a container has the same faults, and each calculation the same result.
    std::set<std::string> faults;
    // emplace gives false for a text that is there already. This set lives for one call only, so
    // the same fault may be told again next time.
    std::erase_if(errors, [&](const xqExFull& error) {
        return (isFaultOfForm(error) || error.hasMessageId(XFAError::invalidNumber))
            && !faults.emplace(textOf(error).view()).second;
    });

    // It is drawn again and again.
    std::erase_if(errors, [&](const xqExFull& error) {
        // toldFailures_ outlives the call, so a picture is told of once in the life of this
        // object.
        return isLostPicture(error) && !toldFailures_.emplace(textOf(error).view()).second;
    });

    // A script that fails each time isn't to blame on what was done last.
    bool isNote = true;
    // One error that isn't fit for a note makes the whole alert graver. A failing script does so
    // the first time, and from the second on, when emplace finds its text, it doesn't. `&=` always
    // evaluates its right side, so a script is remembered even when an earlier error has settled
    // the matter.
    for (const xqExFull& error : errors)
        isNote &= error.getFirstMessageId() == XFACheckMessage::notSaved
            || error.getFirstMessageId() == XFAError::usualCentury || isFaultOfForm(error)
            || isLostPicture(error)
            || (error.hasMessageId(XFAError::scriptFailed) && !isRowRefusal(error)
                && !toldFailures_.emplace(textOf(error).view()).second);
    const bool isNotSubmitted = std::ranges::any_of(errors, [](const xqExFull& error) {
        return error.getFirstMessageId() == XFACheckMessage::notSubmitted;
    });
    // With values missing, the notSubmitted error is gone from the list by now, and
    // reportMissingValue leads to the field instead.
    const XFANode refused = isNotSubmitted ? findFailure(form_, notValid) : nullptr;
    if (!errors.empty()) {
        xqString text = joinTexts(errors);
        if (refused)
            text.append("\n").append(nameNotValid(refused));
        // Many may be read in a row, and none of them is on the screen.
        if (form_.loading().keepsAnswers && form_.getDocument())
            text
                = xqString{NameInMessage(GetFileName(GetPathOfDocument(form_.getDocument()))).utf8()
                    + ": " + std::string{text.view()}};
        // What the form says of other data doesn't undo their import.
        ShowEngineAlert(text,
            isNote                            ? EngineAlert::note
                : form_.loading().isImporting ? EngineAlert::warning
                                              : EngineAlert::error);
        leadTo(form_, refused);
    }
    const ViewDoc view = form_.getDocument() ? PeluView.findViewDoc(form_.getDocument()) : nullptr;
    if (FormInWorkflow* state = view && isRefused ? GetFormInWorkflow(view) : nullptr) {
        // A refusal for other reasons turns the highlight off again.
        state->colours.setRequiredHighlight(lacksValues);
        if (lacksValues)
            reportMissingValue(form_, view);
    }
    if (errors.empty() && !refusals.empty())
        ShowEngineAlert(joinTexts(refusals), EngineAlert::error);
}
