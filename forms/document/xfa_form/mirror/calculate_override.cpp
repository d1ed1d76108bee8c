/*
 * Decides whether a value may take the place of one that the form calculates. The cases that need
 * no question are settled first: no calculation, one already overridden, or a mode that gives the
 * answer by itself. What remains leads to an alert, which either asks or just refuses. Its wording
 * and buttons depend on the form's scripting version and on whether the author wrote a message.
 */
#include "forms/document/xfa_form/document_context.h"
#include "forms/document/xfa_form/loading/form_loading.h"
#include "forms/document/xfa_form/mirror/field_mirror.h"
#include "forms/host/resources/ui_strings.h"
#include "forms/util/screen/error_reports.h"
#include "forms/util/strings/engine_strings.h"
#include "forms/xfa/dom/queries/node_paths.h"
#include "forms/xfa/form/model/form_model.h"
#include "forms/xfa/template/model/template_model.h"

namespace {

// For an exclusion group the mark is looked for on its first field. A group without fields, or a
// field without a value element, isn't overridden.
bool isOverridden(const XFANode& node)
{
    XFANode field = node;
    if (IsXFAKindOf(node, classFormExclGroup))
        field = node->getChildByTag(XFATag::field, 0);
    XFANodeImpl* value = field ? field->peekElement(XFATag::value) : nullptr;
    return value && value->getFlag(XFATag::override);
}

// As the form's author wrote it.
xqString authorsMessage(XFANodeImpl& calculate)
{
    xqString text;
    if (XFANodeImpl* message = calculate.peekElement(XFATag::message))
        for (std::size_t i = 0; XFANodeImpl* part = message->getChildByTag(XFATag::text, i); ++i)
            if (part->getName() == "override"_xa)
                text.append(PeekXFAText(part));
    return text;
}

// Builds one alert and shows it once, by refuse or by permits. The alert record holds just handles
// to the texts, so the texts are members here and last until the alert has closed.
class Question {
public:
    Question(piDocumentContext& form, const XFANode& node, const xqString& message)
        : name_(NewASTextFromXQString(XFAFormModelImpl::getAccessibleName(node.get())))
        , view_(PeluView.findViewDoc(form.getDocument()))
        , text_(NewASTextFromXQString(message))
        , isLegacy_(form.hasTemplateFlag(XFACompatibilityFlag::v27Scripting))
        , hasMessage_(!message.isEmpty())
    {
    }

    // A legacy form gets the author's message with a standard sentence after it. Elsewhere the
    // author's message stands alone, and a standard one naming the field is used when there is
    // none.
    void refuse()
    {
        if (isLegacy_)
            addLegacy(IDS_XFA_CALCULATE_OVERRIDE_NOTALLOWED);
        else if (!hasMessage_)
            text_ = named(IDS_XFA_CALCULATE_OVERRIDE_MESSAGE);
        show(1, AlertRecord::ok);
    }

    // True lets the new value in. The same button number has opposite meanings: in the legacy
    // alert 2 is the answer that refuses, while below the second button is the one that ignores
    // the calculation. So one branch tests for != 2 and the other for == 2.
    bool permits()
    {
        if (isLegacy_) {
            addLegacy(IDS_XFA_CALCULATE_OVERRIDE_AREYOUSURE);
            return show(2, AlertRecord::yesNo) != 2;
        }
        if (!hasMessage_)
            text_ = CAS::Text::concat(CAS::Text::concat(named(IDS_XFA_CALCULATE_OVERRIDE_MESSAGE),
                                          CAS::Text::fromChar('\n')),
                named(IDS_XFA_CALCULATE_OVERRIDE_SUGGESTION));
        // These two must live until show returns, as the buttons hold just their handles.
        const CAS::Text keep = MakeUIStringText(IDS_OK_BUTTON);
        const CAS::Text ignore = MakeUIStringText(IDS_IGNORE_BUTTON);
        alert_.buttons[0] = {1, keep.handle()};
        alert_.buttons[1] = {1, ignore.handle()};
        return show(2, AlertRecord::yesNo) == 2;
    }

private:
    CAS::Text named(std::int32_t code) const
    {
        CAS::Text text = MakeUIStringText(code);
        // The standard messages have %0 where the field's name belongs.
        text.replaceCString("%0", name_);
        return text;
    }
    void addLegacy(std::int32_t code)
    {
        title_ = MakeUIStringText(IDS_XFA_CALCULATE_OVERRIDE_TITLE);
        alert_.title = title_.handle();
        // Two line ends leave an empty line between the author's message and the standard
        // sentence.
        for (int i = 0; i < 2; ++i)
            text_ = CAS::Text::concat(text_, CAS::Text::fromChar('\r'));
        text_ = CAS::Text::concat(text_, MakeUIStringText(code));
    }
    int show(std::int32_t icon, AlertRecord::ButtonSet buttons)
    {
        alert_.owner = view_;
        alert_.icon = icon;
        alert_.message = text_.handle();
        alert_.buttonSet = buttons;
        return PeluView.showAlert(&alert_);
    }

    CAS::Text name_;
    ViewDoc view_;
    CAS::Text text_, title_;
    bool isLegacy_, hasMessage_;
    AlertRecord alert_;
};

// The order matters: a field that is already overridden is let through before its mode is looked
// at, so the user isn't asked again at each change.
bool mayOverride(piDocumentContext& form, const XFANode& node)
{
    XFANodeImpl* calculate = node->peekElement(XFATag::calculate);
    if (!calculate || isOverridden(node))
        return true;
    const auto mode = calculate->getEnum<XFAOverride>(XFATag::override);
    if (mode == XFAOverride::disabled)
        return true;
    if (mode == XFAOverride::ignore) {
        if (!form.loading().isImporting)
            PeluView.beep(0); // as with any key that a field doesn't take
        return false;
    }
    // In a template whose original version is 25 or less, a calculation with an empty script
    // doesn't protect the value.
    XFATemplateModelImpl* design = form.getTemplateModel();
    if (design && design->getOriginalVersion() <= 25
        && PeekXFAText(calculate, {XFATag::script}).isEmpty())
        return true;
    if (mode == XFAOverride::error && form.loading().isImporting)
        return false; // the import names it, and goes on
    Question question(form, node, authorsMessage(*calculate));
    // A warning leaves the choice to the user, during an import as well. Any mode that gets past
    // this line is refused with an alert.
    if (mode == XFAOverride::warning)
        return question.permits();
    question.refuse();
    return false;
}

}

bool XFAFieldMirror::confirmCalculateOverride(const XFANode& node)
{
    // Stays true if the check raises an error: the error is reported and the override goes ahead.
    bool isConfirmed = true;
    ReportingEngineErrors([&] { isConfirmed = mayOverride(form_, node); });
    return isConfirmed;
}
