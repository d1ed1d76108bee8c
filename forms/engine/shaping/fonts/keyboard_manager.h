#pragma once

#include "forms/engine/shaping/types.h"
#include "system/keyboards.h"

#include <array>

namespace shaping {

// Ties the system's keyboards to scripts, languages and fonts. It knows those that were enabled
// when it was first asked something. What asks about fonts needs the library's font context.
class WRKeyboardMgr {
public:
    using Source = std::optional<os::KeyboardSource>;
    using Stamp = std::uint32_t; // later ones are greater

    Source getCurrentSource();
    bool selectSource(const os::KeyboardSource& source);
    // Roman for a keyboard that isn't known.
    ScriptCode getCurrentScript();
    int getCurrentCodePage();
    bool isCurrentRightToLeft();
    LanguageCode getLanguageForCurrentSource();
    // Nothing without a codec for the current keyboard.
    std::optional<char32_t> charFromKey(char byte, FontID font);
    // The language of the current keyboard, when the given one is of another script.
    LanguageCode resolveLanguage(LanguageCode language, bool remember);

    // The keyboard of the script that was used last. For a script without a keyboard, a Roman one
    // or the first.
    Source getSourceForScript(ScriptCode script);
    Source sourceForDirection(bool rightToLeft);
    Source getSourceForFont(FontID font);
    Source getSourceForLanguage(LanguageCode language);
    void selectKeyboardForScript(ScriptCode script);
    void selectKeyboardForFont(FontID font);

    // Has no effect unless the font supports the current script.
    void rememberFont(FontID font, LanguageCode language);
    void forgetFonts();
    FontID getFontForCurrentSource(); // the remembered one, or else the script's default
    FontID updateFontForCurrentSource(FontID) { return getFontForCurrentSource(); }
    FontID findFontForCurrentSource();
    FontID getDefaultFontForScript(ScriptCode script);
    bool supportsExactlyOneKeyboard(FontID font);

    // The client says what the events mean, but for the third: a font was remembered.
    Stamp markEvent1() { return markEvent(1); }
    Stamp markEvent2() { return markEvent(2); }
    Stamp markEvent4() { return markEvent(4); }
    Stamp markEvent5() { return markEvent(5); }
    void markAllEvents();
    int lastEvent(); // 0 when none is the last alone

private:
    struct Keyboard {
        os::KeyboardSource source;
        ScriptCode script;
        LanguageCode language;
        Stamp lastUse = 0;
        FontID font = nullptr;
    };

    std::vector<Keyboard>& keyboards();
    void load();
    Keyboard* findCurrent();
    template <class Test> Keyboard* findLastUsed(Test isWanted);
    Keyboard* findLastUsedOf(ScriptCode script);
    Stamp markEvent(int event);

    bool isLoaded_ = false;
    std::vector<Keyboard> keyboards_;
    Stamp lastStamp_ = 0;
    ScriptCode rightToLeftScript_ = ScriptCode::arabic;
    ScriptCode leftToRightScript_ = ScriptCode::roman;
    std::array<Stamp, 5> events_{};
};

// Made when it is first asked for.
WRKeyboardMgr& WRGetKeyboardMgr();
void WRDestroyKeyboardMgr();

}
