#pragma once

#include "forms/util/strings/form_string.h"
#include "forms/util/values/color_spec.h"
#include "pellumo/api/types.h"

#include <functional>
#include <optional>
#include <span>
#include <vector>

// Texts, arrays, colours and dates on their way to scripts and back. The values and objects that
// are made here are temporary ones. Reading a script's value runs scripts; when one throws, its
// exception is pending and a host error is raised.

FormString ScriptValueToText(ScriptValue value); // UTF-16
void SetScriptText(ScriptValue result, const FormString& text);
ScriptValue NewScriptText(ScriptContext context, const FormString& text);

// A script can claim any length for an array. Beyond this one errOutOfMemory is raised.
inline constexpr std::int32_t maxScriptItems = 1 << 17;

ScriptObject NewScriptArray(ScriptContext context, std::span<const ScriptValue> values);
ScriptValue GetScriptElement(ScriptObject array, std::int32_t index);
void ForEachScriptElement(ScriptObject array, const std::function<void(ScriptValue)>& visit);
std::vector<FormString> ScriptArrayToTexts(ScriptObject array); // as PDF texts
// [left, top, right, bottom]; nothing for another number of elements.
std::optional<FixedRect> ScriptArrayToRect(ScriptObject array);

// Colours are ["T"], ["G", gray], ["RGB", r, g, b] or ["CMYK", c, m, y, k].
ScriptValue ColorSpecToScriptColor(
    ScriptContext context, const ColorSpec& color); // null for others
// Nothing for what is no array. Components are brought between 0 and 1.
std::optional<ColorSpec> ScriptColorToColorSpec(ScriptValue value);
ColorSpec::Space ColorSpaceFromName(std::string_view name); // transparent for unknown ones

enum class ValueTextKind { text = 0, integer = 1, number = 2, date = 3, boolean = 4 };
ValueTextKind ClassifyValueText(std::u16string_view text);
// The value of a field as what it looks like; undefined for a date that is none.
ScriptValue NewScriptValueFromText(ScriptContext context, const FormString& text);
// Whether a text that reads as a number is a code, as "01067" and "+49351" are: the number would
// lose digits that people see.
bool IsCodeText(std::u16string_view text);

// The milliseconds of a date travel in the record's `reserved`.
void TimeRecToScriptDate(ScriptValue result, const HostTimeRec& time);
// A date without a zone is a local one. False, and no change, when it is malformed.
bool PDFDateToScriptDate(ScriptValue result, const std::string& date);
// In local time. False, and no change, for what is no Date.
bool ScriptDateToTimeRec(ScriptValue value, HostTimeRec& time);

// Calls it in an event of the plug-in's own; false when it throws. The arguments may be null.
bool CallMethodInExecEvent(
    ScriptObject object, const char* name, ScriptObject arguments, ScriptValue result);

// Whether the host vouches for the string, which no script can make it do.
bool IsSafeString(ScriptValue value);
