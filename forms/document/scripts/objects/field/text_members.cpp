/*
 * Lets scripts read and change what belongs to text fields: flags, length limit, rich text,
 * default style and the choice of a file to submit. textField and richTextField look up the field
 * and refuse one of the wrong kind, and the flag templates take textField as a parameter. Rich
 * values and styles pass through CAgg on their way between script objects and the field. Most
 * setters end in RedrawField so that the page shows the change.
 */
#include "forms/document/datafiles/data_file_dialogs.h"
#include "forms/document/scripts/events/calculations.h"
#include "forms/document/scripts/objects/field/field_call.h"
#include "forms/document/scripts/objects/script_aggregates.h"
#include "forms/fields/kinds/text/text_field.h"
#include "forms/host/tables/atoms.h"

// What only text fields have.

namespace {

CPDField& textField(const ScriptCall& call)
{
    return FieldOfType(call, {"Tx"_atom});
}

CTextField& richTextField(const ScriptCall& call)
{
    if (!(textField(call).getFlags() & flagRichText))
        call.fail();
    return FieldOf<CTextField>(call);
}

// ResetField goes along with the flag, so a value from before doesn't stay behind as the file to
// submit.
void setFileSelect(ScriptCall& call)
{
    call.requireBatchOrConsole();
    SetFieldFlag<textField, flagFileSelect, ResetField>(call);
}

void stopScrolling(const ScriptCall& call)
{
    // Changing the comb flag may have taken the field away. addFlags leaves the field's other
    // flags as they are.
    if (call.isAlive())
        FieldOf(call).setFlags(CPDField::addFlags, flagDoNotScroll);
}

void setComb(ScriptCall& call)
{
    RequireChangeAllowed(call);
    // PDF gives comb a meaning only when these three flags are clear.
    if (textField(call).getFlags() & (flagMultiline | flagPassword | flagFileSelect))
        call.fail();
    SetFieldFlag<textField, flagComb, stopScrolling, RedrawField>(call);
}

void getCharLimit(ScriptCall& call)
{
    call.answer(static_cast<std::int32_t>(FieldOf<CTextField>(call).getMaxLen()));
}

void setCharLimit(ScriptCall& call)
{
    RequireChangeAllowed(call);
    const std::int32_t limit = call.toInt();
    CTextField& field = FieldOf<CTextField>(call);
    // Zero is refused too, though getCharLimit answers it for a field without a limit.
    if (limit <= 0)
        FailScriptCall(ScriptError::outOfRange);
    field.setMaxLen(limit);
    RedrawField(call);
}

void setRichText(ScriptCall& call)
{
    RequireChangeAllowed(call);
    // richTextField can't be used here: it would refuse the field until the flag is on.
    FieldOf<CTextField>(call).setRichText(call.toBool());
    RedrawField(call);
}

// Spans, or the one span of a style. Streams in them would run scripts later, inside the field's
// code.
CAgg newSpans(const ScriptCall& call)
{
    // Called for its check alone, so a plain text field fails before the script's value is
    // converted.
    richTextField(call);
    if (!MaySetValueNow(call) || call.type() != ScriptType::object)
        call.fail();
    CAgg spans;
    ScriptValueToCAgg(spans, call.value());
    spans.makeSelfContained();
    return spans;
}

void getRichValue(ScriptCall& call)
{
    CAgg spans;
    NoteAskedField(richTextField(call));
    richTextField(call).getRichValueSpans(spans);
    CAggToScriptValue(call.value(), spans);
}

void setRichValue(ScriptCall& call)
{
    if (!FindFieldOf(call))
        return;
    // A rich value is filled in like any other, while setDefaultStyle below changes the form
    // itself and asks for RequireChangeAllowed.
    RequireFillingIn(call);
    const CAgg spans = newSpans(call);
    richTextField(call).setRichValueFromSpans(spans);
    RedrawField(call);
}

void getDefaultStyle(ScriptCall& call)
{
    CTextField& field = richTextField(call);
    if (!FindWidgetOf(call))
        return;
    CAgg style;
    style.setFromCab(field.getDefaultStyle().handle());
    CAggToScriptValue(call.value(), style);
}

void setDefaultStyle(ScriptCall& call)
{
    if (!FindFieldOf(call))
        return;
    RequireChangeAllowed(call);
    const CAS::Cab style = newSpans(call).toCab();
    richTextField(call).setDefaultStyleFromCab(style);
    RedrawField(call);
}

void browseForFileToSubmit(ScriptCall& call)
{
    if (!(FieldOf<CTextField>(call).getFlags() & flagFileSelect))
        call.fail();
    const CAS::Path path = ChooseAnyFile(call.view());
    if (!path.hasPath())
        return;
    // Looked up anew, so no reference is held while the dialog is open. Cancelling has already
    // returned and left the value alone.
    CTextField& field = FieldOf<CTextField>(call);
    const CTextField::AcceptFile chosenByThePerson{field};
    field.setValueText(FormString::fromText(path.getNameAsText(CAS::PathName::text).handle()));
    RedrawField(call);
}

constexpr ScriptMember textMembers[] = {
    FlagProperty<textField, flagMultiline, RedrawField>("multiline"),
    FlagProperty<textField, flagPassword, RedrawField>("password"),
    FlagProperty<textField, flagDoNotScroll>("doNotScroll"),
    FlagProperty<FieldOf<>, flagDoNotSpellCheck>("doNotSpellCheck"),
    Property<GetFieldFlag<textField, flagFileSelect>, setFileSelect>("fileSelect"),
    Property<GetFieldFlag<textField, flagComb>, setComb>("comb"),
    Property<getCharLimit, setCharLimit>("charLimit"),
    Property<GetFieldFlag<textField, flagRichText>, setRichText>("richText"),
    Property<getRichValue, setRichValue>("richValue"),
    Property<getDefaultStyle, setDefaultStyle>("defaultStyle"),
    Method<browseForFileToSubmit>("browseForFileToSubmit"),
};

}

std::span<const ScriptMember> TextFieldMembers()
{
    return textMembers;
}
