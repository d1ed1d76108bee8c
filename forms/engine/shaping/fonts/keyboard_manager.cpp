#include "forms/engine/shaping/fonts/keyboard_manager.h"

#include "forms/engine/shaping/fonts/font_access.h"
#include "forms/engine/shaping/fonts/font_enumerator.h"
#include "forms/engine/shaping/fonts/font_info.h"
#include "forms/engine/shaping/fonts/library.h"
#include "forms/engine/shaping/unicode/languages.h"
#include "forms/engine/shaping/unicode/translators.h"
#include "system/locale.h"

namespace shaping {

namespace {

std::unique_ptr<WRKeyboardMgr> theManager;

LanguageCode languageOf(const os::KeyboardSource& source)
{
    const auto code
        = source.languages.empty() ? std::nullopt : os::languageNumber(source.languages[0]);
    return code ? LanguageOfMacLanguage(*code) : languages::byDefault;
}

}

std::vector<WRKeyboardMgr::Keyboard>& WRKeyboardMgr::keyboards()
{
    if (!std::exchange(isLoaded_, true))
        load();
    return keyboards_;
}

void WRKeyboardMgr::load()
{
    for (const os::KeyboardSource& source : os::keyboardSources())
        keyboards_.push_back({source, ScriptOfLanguage(languageOf(source)), languageOf(source)});
    if (Keyboard* current = findCurrent())
        current->lastUse = ++lastStamp_;
    if (isCurrentRightToLeft())
        rightToLeftScript_ = getCurrentScript();
    else if (findLastUsedOf(ScriptCode::hebrew))
        rightToLeftScript_ = ScriptCode::hebrew;
}

WRKeyboardMgr::Keyboard* WRKeyboardMgr::findCurrent()
{
    const Source current = os::currentKeyboardSource();
    return findLastUsed([&](const Keyboard& keyboard) { return keyboard.source == current; });
}

template <class Test> WRKeyboardMgr::Keyboard* WRKeyboardMgr::findLastUsed(Test isWanted)
{
    Keyboard* best = nullptr;
    for (Keyboard& keyboard : keyboards()) {
        if (isWanted(keyboard) && (!best || keyboard.lastUse >= best->lastUse))
            best = &keyboard;
    }
    return best;
}

WRKeyboardMgr::Keyboard* WRKeyboardMgr::findLastUsedOf(ScriptCode script)
{
    return findLastUsed([&](const Keyboard& keyboard) { return keyboard.script == script; });
}

WRKeyboardMgr::Source WRKeyboardMgr::getCurrentSource()
{
    keyboards();
    return os::currentKeyboardSource();
}

bool WRKeyboardMgr::selectSource(const os::KeyboardSource& source)
{
    keyboards();
    return os::selectKeyboardSource(source);
}

ScriptCode WRKeyboardMgr::getCurrentScript()
{
    const Keyboard* current = findCurrent();
    return current ? current->script : ScriptCode::roman;
}

int WRKeyboardMgr::getCurrentCodePage()
{
    return MacCodePageOfScript(getCurrentScript());
}

bool WRKeyboardMgr::isCurrentRightToLeft()
{
    return IsRightToLeftScript(getCurrentScript());
}

LanguageCode WRKeyboardMgr::getLanguageForCurrentSource()
{
    const Keyboard* current = findCurrent();
    if (!current)
        return 0;
    return BaseLanguage(current->language) == languages::arabic ? languages::arabic
                                                                : current->language;
}

std::optional<char32_t> WRKeyboardMgr::charFromKey(char byte, FontID font)
{
    const auto decoded
        = WRGetToUnicodeTranslator().toUTF32Full(0, getCurrentCodePage(), font, {&byte, 1}, 1);
    return decoded.result == CodecResult::noCodec ? std::nullopt : std::optional(decoded.output[0]);
}

LanguageCode WRKeyboardMgr::resolveLanguage(LanguageCode language, bool remember)
{
    Keyboard* current = findCurrent();
    if (!current)
        return language;
    if (ScriptOfLanguage(language) != current->script
        && ScriptOfLanguage(current->language) == current->script)
        language = current->language;
    if (remember)
        current->language = language;
    return language;
}

WRKeyboardMgr::Source WRKeyboardMgr::getSourceForScript(ScriptCode script)
{
    if (getCurrentScript() == script)
        return getCurrentSource();
    if (const Keyboard* keyboard = findLastUsedOf(script))
        return keyboard->source;
    if (script != ScriptCode::roman)
        return getSourceForScript(ScriptCode::roman);
    return keyboards_.front().source; // the current one is listed, or it would count as Roman
}

WRKeyboardMgr::Source WRKeyboardMgr::sourceForDirection(bool rightToLeft)
{
    keyboards();
    return getSourceForScript(rightToLeft ? rightToLeftScript_ : leftToRightScript_);
}

WRKeyboardMgr::Source WRKeyboardMgr::getSourceForFont(FontID font)
{
    const Keyboard* found
        = findLastUsed([&](const Keyboard& keyboard) { return keyboard.font == font; });
    return found ? Source(found->source) : std::nullopt;
}

WRKeyboardMgr::Source WRKeyboardMgr::getSourceForLanguage(LanguageCode language)
{
    const Keyboard* found
        = findLastUsed([&](const Keyboard& keyboard) { return keyboard.language == language; });
    return found ? Source(found->source) : std::nullopt;
}

void WRKeyboardMgr::selectKeyboardForScript(ScriptCode script)
{
    if (getCurrentScript() == script)
        return;
    if (const Source source = getSourceForScript(script))
        selectSource(*source);
    if (Keyboard* chosen = findLastUsedOf(script))
        chosen->lastUse = ++lastStamp_;
}

void WRKeyboardMgr::selectKeyboardForFont(FontID font)
{
    selectKeyboardForScript(WRGetFontAccess()->getFontScriptCode(font));
}

void WRKeyboardMgr::rememberFont(FontID font, LanguageCode language)
{
    const ScriptCode script = getCurrentScript();
    if (!WRGetFontInfo()->supportsScript(font, script))
        return;
    (IsRightToLeftScript(script) ? rightToLeftScript_ : leftToRightScript_) = script;
    if (Keyboard* current = findCurrent()) {
        current->font = font;
        current->language = language;
        current->lastUse = markEvent(3);
    }
}

void WRKeyboardMgr::forgetFonts()
{
    for (Keyboard& keyboard : keyboards()) {
        keyboard.font = nullptr;
        keyboard.language = 0;
    }
}

FontID WRKeyboardMgr::getFontForCurrentSource()
{
    Keyboard* current = findCurrent();
    if (current && !current->font)
        current->font = getDefaultFontForScript(current->script);
    return current ? current->font : nullptr;
}

FontID WRKeyboardMgr::findFontForCurrentSource()
{
    const Keyboard* current = findCurrent();
    if (!current)
        return nullptr;
    return WRFontEnumerator(*WRGetFontAccess()).findFont([&](FontID font) {
        return WRGetFontInfo()->supportsScript(font, current->script);
    });
}

FontID WRKeyboardMgr::getDefaultFontForScript(ScriptCode script)
{
    return WRGetFontInfo()->getDefaultFontForScript(script);
}

bool WRKeyboardMgr::supportsExactlyOneKeyboard(FontID font)
{
    const auto isSupported = [&](const Keyboard& keyboard) {
        return WRGetFontInfo()->supportsScript(font, keyboard.script);
    };
    return std::ranges::count_if(keyboards(), isSupported) == 1;
}

WRKeyboardMgr::Stamp WRKeyboardMgr::markEvent(int event)
{
    keyboards();
    return events_[event - 1] = ++lastStamp_;
}

void WRKeyboardMgr::markAllEvents()
{
    events_.fill(markEvent(1));
}

int WRKeyboardMgr::lastEvent()
{
    const auto last = std::ranges::max_element(events_);
    return std::ranges::count(events_, *last) == 1 ? static_cast<int>(last - events_.begin()) + 1
                                                   : 0;
}

WRKeyboardMgr& WRGetKeyboardMgr()
{
    if (!theManager)
        theManager = std::make_unique<WRKeyboardMgr>();
    return *theManager;
}

void WRDestroyKeyboardMgr()
{
    theManager.reset();
}

}
