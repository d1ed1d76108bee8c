#pragma once

#include "forms/host/values/text.h"

#include <optional>

class CPDField;
struct FieldScripts;

// The built-in formats keep their settings as the arguments of one script call. Here those calls
// are written and taken apart again; what a script doesn't say keeps its default. Texts go into a
// call as they are, so that their authors can use escapes.

enum class ScriptKind { none = 0, builtIn = 1, custom = 2 };
ScriptKind ClassifySimpleCalculateScript(const FieldScripts& scripts);
ScriptKind ClassifyRangeValidateScript(const FieldScripts& scripts);

bool HasNumericFormat(
    const FieldScripts& scripts); // its category is that of numbers or percentages
bool IsTrueArgument(const CAS::Text& argument); // true or 1

enum class TextFormatKind { general = 1, number = 3, date = 4, time = 5 };
TextFormatKind GetTextFieldFormatKind(CPDField& field);

struct NumberFormatSettings {
    enum Position : std::int32_t { spacedBefore = 0, before = 1, spacedAfter = 2, after = 3 };

    std::int16_t decimals = 2;
    std::int32_t negativeStyle = 0; // 1 red, 2 in parentheses, 3 both
    std::int32_t separatorStyle = 0; // 0 1,234.56; 1 1234.56; 2 1.234,56; 3 1234,56; 4 1'234.56
    CAS::Text currency;
    std::int32_t currencyPosition = spacedBefore;

    bool isRed() const { return negativeStyle == 1 || negativeStyle == 3; }
};
NumberFormatSettings ParseNumberFormatScript(const FieldScripts& scripts);
void BuildNumberFormatScripts(const NumberFormatSettings& settings, FieldScripts& scripts);

struct PercentFormatSettings {
    std::int16_t decimals = 2;
    std::int32_t separatorStyle = 0;
    bool percentFirst = false;
};
PercentFormatSettings ParsePercentFormatScript(const FieldScripts& scripts);
void BuildPercentFormatScripts(const PercentFormatSettings& settings, FieldScripts& scripts);

struct SpecialFormatSettings {
    static constexpr std::int32_t arbitraryMask = 4;

    std::int32_t kind = 0; // 0 to 3 as AFSpecial_Format counts them
    CAS::Text mask;
};
SpecialFormatSettings ParseSpecialFormatScript(const FieldScripts& scripts);
void BuildSpecialFormatScripts(std::int32_t kind, FieldScripts& scripts);
void BuildSpecialMaskScripts(const CAS::Text& mask, FieldScripts& scripts);

// Nothing when the script is no call of a date format; empty for a number that stands for no
// picture.
std::optional<CAS::Text> ParseDatePicture(const CAS::Text& formatScript);
CAS::Text GetDatePictureOrDefault(const FieldScripts& scripts);
void BuildDateFormatScripts(const CAS::Text& picture, FieldScripts& scripts);

CAS::Text GetTimePictureOrDefault(const FieldScripts& scripts);
void BuildTimeFormatScripts(const CAS::Text& picture, FieldScripts& scripts);

// Shows all but the ends of a value as one character. This script brings its own function.
struct SecureMaskSettings {
    CAS::Text maskCharacter = CAS::Text::fromChar('*');
    std::int32_t clearAtStart = 0;
    std::int32_t clearAtEnd = 4;
};
SecureMaskSettings ParseSecureMaskedFormatScript(const FieldScripts& scripts);
void BuildSecureMaskedFormatScript(const SecureMaskSettings& settings, FieldScripts& scripts);
