/*
 * Tells scripts what a field is called, what kind it is and what it holds, and lets them move the
 * focus to it. Values pass through answerTyped, which decides between a number and a string. A
 * group of radio buttons is read through its first member with a value, while the check box
 * methods address one member by number. Where the node is missing, most getters return without an
 * answer, which the script sees as undefined.
 */
#include "forms/document/scripts/xfafield/xfa_field.h"
#include "forms/document/xfa_form/document_context.h"
#include "forms/document/xfa_form/editors/client_manager.h"
#include "forms/document/xfa_form/rendering/form_rendering.h"
#include "forms/fields/access/active_tools.h"
#include "forms/host/script_engine/script_values.h"
#include "forms/util/strings/engine_strings.h"
#include "forms/xfa/dom/queries/node_paths.h"
#include "forms/xfa/form/model/form_model.h"
#include "forms/xfa/layout/layout_queries.h"
#include "forms/xfa/template/content/items.h"
#include "forms/xfa/template/queries/captions.h"

namespace {

using enum AESXFAField::Lookup;

// A numericEdit is always converted from its text. Elsewhere, text that IsCodeText recognises
// stays a string: "007" in a password field comes back as "007", while 4.5 in a text field can be
// added to 1 and gives 5.5.
void answerTyped(const ScriptCall& call, XFAFieldImpl& field, const xqString& text)
{
    const FormString value = NewFormStringFromXQString(text);
    const bool holdsNumber
        = GetXFATag(GetXFAChoice(XFANode{&field}, XFATag::ui)) == XFATag::numericEdit;
    call.answer(holdsNumber || !IsCodeText(value.units())
            ? NewScriptValueFromText(call.context(), value)
            : NewScriptText(call.context(), value));
}

// Reads the field's first item list. For a check button, the callers take item 0 as the value when
// on and item 1 as the value when off.
std::optional<xqString> itemOf(XFAFieldImpl& field, std::size_t index)
{
    auto* items = castObject<XFAItemsImpl>(field.peekElement(XFATag::items));
    return items ? items->getItemText(index) : std::nullopt;
}

void getName(ScriptCall& call)
{
    if (const AESXFAField* record = XFAFieldRecordOf(call))
        AnswerEngineText(call, record->getWidgetName());
}

void getUserName(ScriptCall& call)
{
    const XFAFieldParts parts(call);
    // A field that has no place in the current layout gets no answer, even if it has a text to be
    // spoken.
    const piDocumentContext* form = GetXFAFieldDocContext(call.document());
    if (!parts.field || !form || !FindLayoutNode(form->getLayout(), parts.field))
        return;
    if (const xqString spoken = GetSpeakText(parts.field); !spoken.isEmpty())
        AnswerEngineText(call, spoken);
}

void getDoc(ScriptCall& call)
{
    if (const AESXFAField* record = XFAFieldRecordOf(call))
        call.answer(ESHFT.getDocObject(record->document));
}

void getType(ScriptCall& call)
{
    // This must come before XFAFieldParts, which raises an error for a closed document. With it,
    // type is simply undefined then, while name fails.
    if (!ESHFT.getObjectDoc(call.object()))
        return;
    const XFAFieldParts parts(call, valuedMember);
    if (parts.takesText())
        call.answer("text");
    else if (parts.is(XFATag::checkButton))
        call.answer(parts.getGroup() ? "radiobutton" : "checkbox");
    else if (parts.is(XFATag::choiceList))
        call.answer(parts.isListBox() ? "listbox" : "combobox");
    else if (parts)
        call.answer(parts.is(XFATag::button) ? "button" : "");
}

// Reads the template's field, not the form's: n answers 7 although the form now holds 8. Text
// entries, choice lists and radio buttons answer the empty text. A check box answers its off item,
// or nothing if it has no second item.
void getDefaultValue(ScriptCall& call)
{
    const XFAFieldParts parts(call);
    XFAFieldImpl* design = parts ? AsXFAField(GetXFATemplateNode(*parts.field)) : nullptr;
    if (!design)
        return;
    if (parts.is(XFATag::textEdit) || parts.is(XFATag::choiceList) || parts.getGroup())
        answerTyped(call, *design, xqString::getEmpty());
    else if (!parts.is(XFATag::checkButton))
        answerTyped(call, *design, design->getRawValueText());
    else if (const auto off = itemOf(*parts.field, 1))
        answerTyped(call, *design, *off);
}

void getValue(ScriptCall& call)
{
    AESXFAField* record = XFAFieldRecordOf(call);
    const XFANode node = record ? record->findNode(valuedMember, {}, 0) : nullptr;
    if (IsXFAKindOf(node, classFormField))
        answerTyped(call, *AsXFAField(node), AsXFAField(node)->getRawValueText());
}

void setFocus(ScriptCall& call)
{
    AESXFAField* record = XFAFieldRecordOf(call);
    // Arguments are refused before any lookup, so setFocus(1) fails even if the field is gone.
    if (ESHFT.getArrayLength(call.arguments()) > 0)
        FailScriptCall(ScriptError::refusedArgument);
    call.view();
    const XFANode node = record ? record->findNode(valuedMember, {}, 0) : nullptr;
    if (!node || !IsSelectOrHandToolActive())
        return;
    // If another document's view is in front, this one's window is selected before the focus is
    // requested.
    if (const ViewDoc front = PeluView.getActiveViewDoc(); front && front != call.view())
        if (const Window window = PeluView.getViewDocWindow(call.view()))
            PeluView.selectWindow(window);
    piDocumentContext* form = GetXFAFieldDocContext(call.document());
    if (XFAClientManager* client = form ? form->rendering().getClientManager() : nullptr)
        client->requestFocus(node, false);
}

XFAFieldParts requireCheckButton(const ScriptCall& call)
{
    const AESXFAField* record = XFAFieldRecordOf(call);
    if (!record)
        call.fail();
    std::int32_t index = -1;
    call.parse(
        {{"nWidget", index, record->widgetIndex ? Parameter::optional : Parameter::required}});
    // The number is passed on as a default, so one in the name wins: g.1 asked about widget 0
    // still means widget 1. A number that no member has falls back to member 0, and a field
    // outside a group ignores it.
    XFAFieldParts parts(call, direct,
        index == -1 ? std::nullopt : AESXFAField::Index(static_cast<std::uint32_t>(index)));
    if (!parts.is(XFATag::checkButton))
        call.fail();
    return parts;
}

void isDefaultChecked(ScriptCall& call)
{
    // Called for its checks alone: a text field fails here instead of getting the answer 0.
    requireCheckButton(call);
    call.answer(0);
}

void isBoxChecked(ScriptCall& call)
{
    const XFAFieldParts parts = requireCheckButton(call);
    const xqString value = parts.field->getRawValueText();
    std::optional<xqString> on = itemOf(*parts.field, 0);
    // A radio button without items of its own is compared with getOne() instead; a check box
    // without items counts as not checked.
    if (!on && parts.getGroup())
        on = xqString::getOne();
    // Case is ignored in the comparison, and a null value is never checked, whatever the on item
    // says.
    call.answer(on && !value.isNull() && value.compareNoCase(*on) == 0 ? 1 : 0);
}

constexpr ScriptMember valueMembers[] = {
    ReadOnly<getDefaultValue>("defaultValue"),
    ReadOnly<getDoc>("doc"),
    ReadOnly<getName>("name"),
    ReadOnly<getUserName>("userName"),
    ReadOnly<getType>("type"),
    ReadOnly<getValue>("value"),
    ReadOnly<getValue>("valueAsString"),
    Method<setFocus>("setFocus"),
    Method<isDefaultChecked>("isDefaultChecked"),
    Method<isBoxChecked>("isBoxChecked"),
};

}

std::span<const ScriptMember> XFAFieldValueMembers()
{
    return valueMembers;
}
