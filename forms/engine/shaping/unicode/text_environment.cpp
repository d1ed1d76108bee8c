/*
 * Works out once which script the system's text would have and whether a Hebrew keyboard is
 * installed. Both answers come from the user's settings on the first call to either public
 * function that needs them, and are then kept.
 */
#include "forms/engine/shaping/unicode/text_environment.h"

#include "forms/engine/shaping/unicode/languages.h"
#include "system/keyboards.h"
#include "system/locale.h"

#include <algorithm>

namespace shaping {

namespace {

// The system has no text encoding but Unicode: it is the one that the user's language once had.
ScriptCode findSystemScript()
{
    constexpr int traditionalChinese = 19;
    constexpr int ofEncodings[] = {1, 3, 4, 5, 6, 7, 25, 29, 30, 81};
    const int language = os::languageNumber(os::userLocale()).value_or(0);
    // LanguageOfMacLanguage gives both kinds of Chinese the same code, so this one must be caught
    // first.
    if (language == traditionalChinese)
        return ScriptCode::traditionalChinese;
    const ScriptCode script = FontScriptOfLanguage(LanguageOfMacLanguage(language));
    return std::ranges::count(ofEncodings, static_cast<int>(script)) ? script : ScriptCode::roman;
}

bool isForHebrew(const os::KeyboardSource& source)
{
    return !source.languages.empty()
        && os::languageNumber(source.languages[0]) == os::languageNumber("he");
}

struct TextEnvironment {
    ScriptCode systemScript = findSystemScript();
    bool hasHebrewKeyboard = std::ranges::any_of(os::keyboardSources(), isForHebrew);
};

const TextEnvironment& getEnvironment()
{
    // Changes to locale or keyboards after the first call go unnoticed until the program restarts.
    static const TextEnvironment environment;
    return environment;
}

}

ScriptCode GetSystemScript(bool system)
{
    return system ? getEnvironment().systemScript : ScriptCode::unknown;
}

ScriptCode GetRightToLeftKeyboardScript()
{
    return getEnvironment().hasHebrewKeyboard ? ScriptCode::hebrew : ScriptCode::arabic;
}

}
