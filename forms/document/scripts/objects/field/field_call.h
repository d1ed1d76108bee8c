#pragma once

#include "forms/document/scripts/objects/script_call.h"
#include "forms/fields/base/field.h"

#include <functional>
#include <span>

// What the members of Field objects share. Whatever finds a field or widget here fails when the
// object has died meanwhile.

CPDField* FindFieldOf(const ScriptCall& call); // null when the object is no Field
CWidget* FindOwnWidgetOf(const ScriptCall& call); // null when it stands for a whole field
CWidget* FindWidgetOf(const ScriptCall& call); // its own, else the field's first, else null

// These fail with the member's usual error when there is none of that class.
template <class Field = CPDField> Field& FieldOf(const ScriptCall& call)
{
    auto* field = dynamic_cast<Field*>(FindFieldOf(call));
    if (!field)
        call.fail();
    return *field;
}
template <class Widget = CWidget> Widget& WidgetOf(const ScriptCall& call)
{
    auto* widget = dynamic_cast<Widget*>(FindWidgetOf(call));
    if (!widget)
        call.fail();
    return *widget;
}
// A barcode field is a CTextField, but not of the type "Tx".
CPDField& FieldOfType(const ScriptCall& call, std::initializer_list<Atom> types);

// Whether the script of a certified form makes it ready as it opens, and the field is still empty.
bool PreparesEmptyField(const ScriptCall& call);
void RequireChangeAllowed(const ScriptCall& call);
void RequireFillingIn(const ScriptCall& call);
bool MaySetValueNow(const ScriptCall& call);

// Changes the object's widget, or all at and below its field, and draws them anew.
void ChangeWidgets(const ScriptCall& call, const std::function<void(CWidget&)>& change);
// These do nothing when a change before them ran a script that deleted the field.
void RedrawField(const ScriptCall& call);
void ResetField(const ScriptCall& call);

// The property for one of a field's flags; `fieldOf` says which fields have it.
using FieldFinder = CPDField& (*)(const ScriptCall& call);
template <FieldFinder fieldOf, std::uint32_t flag> void GetFieldFlag(ScriptCall& call)
{
    call.answer((fieldOf(call).getFlags() & flag) != 0);
}
template <FieldFinder fieldOf, std::uint32_t flag, auto... afterwards>
void SetFieldFlag(ScriptCall& call)
{
    RequireChangeAllowed(call);
    fieldOf(call).setFlags(call.toBool() ? CPDField::addFlags : CPDField::clearFlags, flag);
    (afterwards(call), ...);
}
template <FieldFinder fieldOf, std::uint32_t flag, auto... afterwards>
constexpr ScriptMember FlagProperty(const char* name)
{
    return Property<GetFieldFlag<fieldOf, flag>, SetFieldFlag<fieldOf, flag, afterwards...>>(name);
}

// The place of a word among those that a member takes; it fails for any other.
std::uint32_t IndexOfWord(
    const ScriptCall& call, std::span<const char* const> words, std::string_view word);

std::span<const ScriptMember> FieldValueMembers();
std::span<const ScriptMember> FieldAppearanceMembers();
std::span<const ScriptMember> FieldActionMembers();
std::span<const ScriptMember> TextFieldMembers();
std::span<const ScriptMember> ChoiceFieldMembers();
std::span<const ScriptMember> CheckBoxMembers();
std::span<const ScriptMember> PushButtonMembers();
