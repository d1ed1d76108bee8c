/*
 * Builds the words a widget offers to people and to assistive technology: the tool tip, and the
 * name, value or action that GetWidgetInfoText picks by kind. An annotation leads to its field and
 * widget, and the type of the field then decides where the text comes from. Asking for a value may
 * run the field's format script, so a guard tells whether the widget outlived it before its states
 * go to the accessible object. The focus report asks for the same name and value and raises its
 * event after they are set.
 */
#include "forms/document/pageview/widget_texts.h"

#include "forms/document/pageview/drawing/missing_appearances.h"
#include "forms/document/xfa_form/accessibility/accessible_tree.h"
#include "forms/document/xfa_form/mirror/date_texts.h"
#include "forms/fields/above/accessible_form.h"
#include "forms/fields/above/workflow.h"
#include "forms/fields/above/xfa_form.h"
#include "forms/fields/access/edit_rights.h"
#include "forms/fields/access/form_permissions.h"
#include "forms/fields/access/widget_access.h"
#include "forms/fields/base/field.h"
#include "forms/fields/base/field_edit_handler.h"
#include "forms/fields/kinds/check_box/check_box_base.h"
#include "forms/fields/kinds/choice/choice_field.h"
#include "forms/fields/kinds/combo_box/combo_drop_down.h"
#include "forms/fields/kinds/text/text_field.h"
#include "forms/fields/support/accessibility.h"
#include "forms/fields/textedit/services/interactive_context.h"
#include "forms/fields/textedit/text_edit.h"
#include "forms/fields/tree/field_tree.h"
#include "forms/host/resources/ui_string_ids.h"
#include "forms/host/tables/host_calls.h"
#include "forms/util/pdf/pdf_objects.h"
#include "forms/util/strings/engine_strings.h"
#include "forms/xfa/dom/queries/node_paths.h"
#include "forms/xfa/template/fields/field.h"
#include "forms/xfa/template/queries/captions.h"
#include "pellumo/api/as_extra.h"
#include "pellumo/api/dig_sig.h"
#include "pellumo/api/dig_sig_priv.h"
#include "pellumo/api/pd_model.h"
#include "pellumo/api/pelu_view_user_interface.h"

#include <optional>
#include <utility>

namespace {

constexpr std::int32_t focusEvent = 32773;

// Shared by all page views: the host is asked to hide a tool tip only after one with text was
// shown.
bool isTooltipShown = false;

CAS::Text uiText(UIStringId id)
{
    CAS::Text text;
    text.setFromScriptCode(id);
    return text;
}

// The name is the widget's own tool tip, or else a stock text; the comment says how things stand
// with the signature or what a click does. The template joins them only when both are there, and
// otherwise the one that isn't empty is the whole tip.
CAS::Text signatureTip(CPDField* field, CWidget* widget, const CAS::Text& tip)
{
    CAS::Text name = tip;
    CAS::Text comment;
    if (!DigSigPrivHFT)
        comment = uiText(IDS_TOOLTIP_SIG_NODIGSIG);
    else if (const HostText text
        = DigSigPrivHFT.getSigFieldComment(field->getDocument(), widget->getAnnot()))
        comment = CAS::Text::own(text);
    // Only an unsigned field gets stock texts for both halves. A signed one without a tool tip
    // gets a stock name just where DigSigHFT is absent, and may otherwise be told by its comment
    // alone.
    if (!IsFieldSigned(*field)) {
        if (comment.isEmpty())
            comment = uiText(IDS_TOOLTIP_SIG_CLICKTOSIGN);
        if (name.isEmpty())
            name = uiText(IDS_TOOLTIP_SIG_UNSIGNEDFIELD);
    } else if (name.isEmpty() && !DigSigHFT) {
        name = uiText(IDS_TOOLTIP_SIG_SIGFIELD);
    }
    if (name.isEmpty() || comment.isEmpty())
        return name.isEmpty() ? comment : name;
    CAS::Text both = uiText(IDS_TOOLTIP_SIG_TEMPLATE_COMMENT);
    both.replaceCString("%sTOOLTIP%", name);
    both.replaceCString("%sCOMMENT%", comment);
    return both;
}

CAS::Text captionOf(CWidget* widget)
{
    auto* button = dynamic_cast<CButtonBasedWidget*>(widget);
    return button ? button->getMKString("CA"_atom, FormString::pdfText).toText() : CAS::Text();
}

// In a workflow form, a submit button tells its purpose. A purpose that was filled in counts even
// if the call answered false. Other buttons fall back to their caption.
CAS::Text buttonTip(CPDField* field, CWidget* widget)
{
    const FormInWorkflow* form = GetFormInWorkflow(field->getDocument());
    if (CAS::Text purpose;
        form && (form->describeSubmitButton(field, purpose) || !purpose.isEmpty())) {
        CAS::Text tip = uiText(IDS_FWF_SUBMIT_BUTTON_TIP);
        tip.replaceCString("%s", purpose);
        return tip;
    }
    return captionOf(widget);
}

bool isOn(CWidget* widget)
{
    auto* button = dynamic_cast<CChkBxBasedWidget*>(widget);
    return button && IsWidgetStateCurrentValue(*button);
}

CAS::Text signatureInfo(CPDField* field, PDAnnot annotation, WidgetInfo kind)
{
    CAS::Text text;
    if (DigSigPrivHFT)
        DigSigPrivHFT.getSigFieldInfoText(
            field->getDocument(), annotation, static_cast<std::int32_t>(kind), text.handle());
    return text;
}

// Where the widget is being edited; null while it isn't.
ViewDoc viewOfEdit(CPDField* field, CWidget* widget)
{
    const ViewDoc view = PeluView.findViewDoc(field->getDocument());
    return view && IsAnnotInActiveEdit(view, widget->getAnnot()) ? view : nullptr;
}

// No value means that the widget isn't being edited; an empty text means that somebody has emptied
// it. Callers must keep the two apart, or a cleared field would be told with its old value.
std::optional<CAS::Text> editedText(CPDField* field, CWidget* widget)
{
    const ViewDoc view = viewOfEdit(field, widget);
    PLTSInteractiveContext* edit = view ? FindActiveTextContext(view) : nullptr;
    return edit ? std::optional(edit->getText()) : std::nullopt;
}

// Of a list box, all that is selected, also while people go through it.
CAS::Text selectedItems(CChoiceBasedField& field, CWidget* widget)
{
    ChoiceListContent content = field.getListContent();
    if (auto edited = FindListBoxEditSelection(widget->getAnnot()))
        content.selected = std::move(*edited);
    return content.getSelectedText();
}

// As the page shows it, which other viewers leave to the field's format script. That may say
// something else by now than the page, which stays as it was signed.
CAS::Text shownText(CPDField& field, CWidget& widget)
{
    const bool isRich = field.getFlags() & flagRichText;
    // Neither case asks for the display value: rich text is told without its formatting, and a
    // field in a document with an XFA form by its stored value.
    if (isRich || HasXFAForm(field.getDocument()))
        return (isRich ? GetPlainValueText(field, FormString::pdfText)
                       : field.getValueKey(FormString::pdfText))
            .toText();
    // Has to stand before getDisplayValue, whose format script may delete the widget. The guard is
    // then asked first, as IsAsSigned needs a living widget.
    const WidgetGuard isStillThere{widget};
    const FormString shown = field.getDisplayValue({});
    if (!isStillThere || !IsAsSigned(widget))
        return shown.toText();
    // For a widget that is still as signed, the formatted text is told only if it is confirmed
    // against the annotation's dictionary; if not, the stored value is.
    return DigSigPrivHFT.saysWords(widget.getAnnotDict(), shown.toText().handle())
        ? shown.toText()
        : field.getValueKey(FormString::pdfText).toText();
}

CAS::Text valueText(CPDField* field, CWidget* widget)
{
    const Atom type = field->getType();
    // Text in an active edit goes before the stored value, whatever the type of the field. It
    // passes through HidePassword just as the stored text does at the end, so typing doesn't
    // reveal a password.
    if (const auto edited = editedText(field, widget))
        return HidePassword(*field, *edited);
    if (type == "RadioButton"_atom || type == "CheckBox"_atom)
        return uiText(isOn(widget) ? IDS_CHECKED : IDS_UNCHECKED);
    // A list box tells its whole selection, any other choice field the display text of its value:
    // with the option [(de) (Germany)] and the value (de), that is Germany.
    if (auto* choice = dynamic_cast<CChoiceBasedField*>(field); choice && type == "ListBox"_atom)
        return selectedItems(*choice, widget);
    else if (choice)
        return choice->getDisplayText(FormString::pdfText).toText();
    if (type == "Sig"_atom)
        return signatureInfo(field, widget->getAnnot(), WidgetInfo::value);
    // A button has no value of its own, but one that is a field in the XFA form tells what its
    // image shows. The type and the kind of the node are tested before it is dereferenced.
    if (const XFANode node = field->getXFANode(true);
        type == "Button"_atom && IsXFAKindOf(node, classField))
        return NewASTextFromXQString(DescribeXFAImage(*node));
    return type == "Tx"_atom ? HidePassword(*field, shownText(*field, *widget)) : CAS::Text();
}

// What is typed isn't drawn until its field is left, and what was there is forgotten.
bool isShownInPart(CPDField* field, CWidget* widget)
{
    const Atom type = field->getType();
    // Lets through text fields without the password flag, and combo boxes.
    if ((type != "Tx"_atom || field->getFlags() & flagPassword) && type != "ComboBox"_atom)
        return false;
    const auto edited = editedText(field, widget);
    // While the typed text differs from the stored value, the answer is no, as isTextCut can't
    // speak for text that isn't drawn yet.
    return (!edited || edited->compare(field->getValueString(FormString::utf16).toText()) == 0)
        && widget->isTextCut();
}

std::uint32_t statesOf(CPDField* field, CWidget* widget)
{
    using Desc = AccessibleObjectDesc;
    std::uint32_t states = Desc::noState;
    const std::uint32_t flags = field->getFlags();
    const Atom type = field->getType();
    // Buttons and signatures aren't filled in, so a document that forbids filling in doesn't make
    // them read-only by that alone.
    const bool isFilledIn = type != "Button"_atom && type != "Sig"_atom;
    if (IsReadOnlyWidget(field, widget->getAnnot())
        || (isFilledIn && !CanFillInForm(field->getDocument(), nullptr)))
        states |= Desc::readOnly;
    if (IsRequiredField(field))
        states |= Desc::required;
    if (type == "Tx"_atom && flags & flagPassword)
        states |= Desc::protectedText;
    // The field's flag is copied bit for bit, here and for edit and multi-select below, so these
    // flags must keep the same values as the matching states.
    if (type == "Tx"_atom)
        states |= flags & flagMultiline; // which no other state has, nor the next ones
    if (type == "Tx"_atom && flags & flagFileSelect)
        states |= Desc::namesFile;
    if (type == "ComboBox"_atom)
        states |= flags & flagEdit;
    if (type == "ListBox"_atom)
        states |= flags & flagMultiSelect;
    // The place of a drop-down is asked of the page view, not of the widget. Only the widget in
    // the active edit gets a view here, so a list opened elsewhere doesn't make this combo box
    // expanded.
    if (const ViewDoc view = type == "ComboBox"_atom ? viewOfEdit(field, widget) : nullptr;
        view && FindDropDownPlace(PeluView.getPageView(view)))
        states |= Desc::expanded;
    if (auto* button = dynamic_cast<CChkBxBasedWidget*>(widget)) {
        using TriState = CChkBxBasedWidget::TriState;
        const TriState state = button->getTriState();
        states |= state == TriState::neutral ? Desc::mixed
            : state == TriState::on          ? Desc::checked
                                             : Desc::noState;
    }
    return states;
}

void tellStates(CPDField* field, CWidget* widget)
{
    using Desc = AccessibleObjectDesc;
    const AccessibleObject object = field->getAccessibleObject();
    const WidgetGuard isStillThere{*widget};
    // Comes before anything is filled in, with the guard already set: the widget may be gone after
    // it, and then nothing is told.
    const bool isCutOff = object && isShownInPart(field, widget);
    if (!object || !isStillThere)
        return;
    Desc description;
    description.mask = Desc::stateField;
    // An object of the accessible form already has its states, so they are read back and only
    // cutOff is decided anew. It is cleared first, or it would stay on after the text fits again.
    // Any other object gets all its states from statesOf.
    if (FindAccessibleFormObject(*field)) { // which knows the others
        Access.getObjectProperties(object, &description);
        description.state &= ~std::uint32_t{Desc::cutOff};
    } else {
        description.state = statesOf(field, widget);
        if (auto* formField = AsXFAField(field->getXFANode(true));
            formField && field->getType() == "Tx"_atom && HoldsXFADate(*formField)) {
            // The role joins the mask only for a date, so other fields keep the role they have.
            description.mask |= Desc::roleField;
            description.role = Desc::dateEditor;
        }
    }
    if (isCutOff)
        description.state |= Desc::cutOff;
    Access.setObjectProperties(object, &description);
}

// Whether it is a check box that can also be neither on nor off.
bool isNeutralCheckBox(CPDField* field)
{
    const XFANode button = PeekXFAChoice(field->getXFANode(true), XFATag::ui);
    return GetXFATag(button) == XFATag::checkButton && button->getFlag(XFATag::allowNeutral);
}

CAS::Text actionText(CPDField* field, CWidget* widget)
{
    const Atom type = field->getType();
    if (type == "Button"_atom || type == "ComboBox"_atom)
        return uiText(IDS_PRESS);
    if (type == "RadioButton"_atom)
        return uiText(IDS_CHECK);
    // A box with a third state only promises to toggle, as its next state needn't be on or off.
    // One with two states names the opposite of what it is: when on, Uncheck.
    if (type == "CheckBox"_atom)
        return uiText(isNeutralCheckBox(field) ? IDS_TOGGLE
                : isOn(widget)                 ? IDS_UNCHECK
                                               : IDS_CHECK);
    return type == "Sig"_atom ? signatureInfo(field, widget->getAnnot(), WidgetInfo::action)
                              : CAS::Text();
}

}

CAS::Text BuildWidgetToolTip(CPDField* field, CWidget* widget, bool withGroup)
{
    CAS::Text tip;
    // The tip is assigned step by step, so if the signature or button part breaks off, the
    // widget's own tool tip remains.
    tryHost([&] {
        tip = widget->getTooltip(FormString::pdfText, withGroup).toText();
        if (field->getType() == "Sig"_atom)
            tip = signatureTip(field, widget, tip);
        else if (field->getType() == "Button"_atom && tip.isEmpty())
            tip = buttonTip(field, widget);
    });
    return tip;
}

// For who can't see, the caption in an XFA form belongs to its tool tip, or will do without one.
static CAS::Text spokenName(CPDField* field, CWidget* widget)
{
    // Only a button without a tool tip starts with its caption; with one, the tool tip goes first.
    CAS::Text name = field->getType() == "Button"_atom
            && widget->getTooltip(FormString::pdfText, true).isEmpty()
        ? captionOf(widget) // and not where it submits to
        : CAS::Text();
    if (name.isEmpty())
        name = BuildWidgetToolTip(field, widget, true);
    const XFANode node = field->getXFANode(true);
    // A name that is empty or merely repeats the node's speak text gives way to
    // GetSpokenFieldName, which may be empty, too.
    const bool isPlain = name.isEmpty() || name.utf8() == GetSpeakText(node).view();
    return isPlain ? NewASTextFromXQString(GetSpokenFieldName(node)) : name;
}

bool GetWidgetInfoText(PDAnnot annotation, WidgetInfo kind, HostText text)
{
    CPDField* field = GetFieldFromAnnot(annotation);
    CWidget* widget = field ? field->findWidget(annotation) : nullptr;
    if (!widget) {
        // Overwrites what the caller's text held, so a false answer doesn't leave an old text
        // behind.
        ASExtra.copyText(text, CAS::Text().handle());
        return false;
    }
    const WidgetGuard isStillThere{*widget}; // the script of its format runs
    const CAS::Text info = kind == WidgetInfo::name ? spokenName(field, widget)
        : kind == WidgetInfo::value                 ? valueText(field, widget)
                                                    : actionText(field, widget);
    // The states follow the value because its script may change or delete the widget. The text is
    // handed over even if the widget is gone by then.
    if (kind == WidgetInfo::value && isStillThere)
        tellStates(field, widget);
    ASExtra.copyText(text, info.handle());
    return true;
}

void UpdateWidgetTooltip(PageView pageView, PDAnnot annotation, bool show)
{
    if (!show) {
        // The exchange clears the flag, so a second hide in a row does nothing.
        if (std::exchange(isTooltipShown, false))
            PeluViewUserInterface.hideTooltip(pageView, 0, true);
        return;
    }
    CPDField* field = GetFieldFromAnnot(annotation);
    CWidget* widget = field ? field->findWidget(annotation) : nullptr;
    if (!widget)
        return;
    if (const CAS::Text tip = BuildWidgetToolTip(field, widget); !tip.isEmpty()) {
        isTooltipShown = true;
        PeluViewUserInterface.showTooltip(pageView, tip.handle(), 0);
    }
}

void ReportWidgetAccessibleChange(CPDField* field, PDAnnot annotation)
{
    const AccessibleObject own = FindAccessibleFormObject(annotation);
    const AccessibleObject object = own ? own : field->getAccessibleObject();
    if (!object)
        return;
    CAS::Text name, value;
    // Asking for the value also updates the states of the field's accessible object, so they are
    // set before the event is raised.
    GetWidgetInfoText(annotation, WidgetInfo::name, name.handle());
    GetWidgetInfoText(annotation, WidgetInfo::value, value.handle());
    // The description holds bare pointers into these strings, which must therefore live until
    // setObjectProperties has returned.
    const std::string nameBytes = name.utf8();
    const std::string valueBytes = value.utf8();
    AccessibleObjectDesc description;
    // An empty text stays out of the mask, so it doesn't replace a name or value the object has.
    // With both empty nothing is set, but the event is still raised.
    if (!nameBytes.empty())
        description.mask |= AccessibleObjectDesc::nameField;
    if (!valueBytes.empty())
        description.mask |= AccessibleObjectDesc::valueField;
    description.name = nameBytes.c_str();
    description.value = valueBytes.c_str();
    if (description.mask)
        Access.setObjectProperties(object, &description);
    Access.raiseAccessibilityEvent(focusEvent, object);
}
