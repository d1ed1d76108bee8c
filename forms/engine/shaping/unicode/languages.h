#pragma once

#include "forms/engine/shaping/types.h"

// Languages, scripts, digits and code pages, each from the other. What isn't known is Roman.
namespace shaping {

namespace languages {
inline constexpr LanguageCode arabic = 1, chinese = 8, english = 13, farsi = 16, hebrew = 21,
                              italian = 25, norwegian = 30, portuguese = 32, turkish = 41,
                              sorbian = 70;
inline constexpr LanguageCode byDefault = 0x100 | english;
}

constexpr LanguageCode BaseLanguage(LanguageCode code)
{
    return code & 0xFF;
}

ScriptCode ScriptOfLanguage(LanguageCode);
// Tells the regional kinds of Roman and the two kinds of Chinese apart.
ScriptCode FontScriptOfLanguage(LanguageCode);
// The languages of India write European digits unless their own are asked for.
DigitSet DigitSetOfLanguage(LanguageCode, bool nativeDigits);
LanguageCode LanguageOfMacLanguage(int macLanguage);
int MacCodePageOfScript(ScriptCode);
ScriptCode ScriptOfCodePage(int codePage);
bool IsRightToLeftScript(ScriptCode);

// OpenType's names for them.
Tag scriptTag(LanguageCode);
Tag languageTag(LanguageCode);
Tag tagOfScript(ScriptCode);

}
