/*
 * Finds the writing script behind a code page, an encoding or a character, and tells whether the
 * host can show it. The lookups yield a script number; findWarning turns it into a table entry
 * when support is missing and into null otherwise. IsScriptSupported gives that as a bool, while
 * CheckScript raises it as a message. Both share one map of the host's answers, so support
 * installed later isn't noticed while the program runs.
 */
#include "forms/fields/appearance/fonts/document/font_scripts.h"

#include "forms/engine/base/exceptions.h"
#include "forms/engine/base/messages.h"
#include "forms/engine/fonts/font_error_ids.h"
#include "forms/fields/appearance/fonts/script_support.h"
#include "forms/util/strings/engine_strings.h"
#include "pellumo/api/as_extra.h"
#include "pellumo/api/pd_model.h"
#include "pellumo/api/pelu_view.h"

#include <algorithm>
#include <map>

using namespace ScriptCode;

namespace {

constexpr std::int32_t noScript = -1;

// Several numbers can lead to one script: -9999 and 932 both give japanese. A number that isn't
// here gives noScript, which has no entry in the warnings and so counts as supported.
constexpr std::pair<std::int32_t, std::int32_t> scriptsOfCodePages[]
    = {{-10000, roman}, {-9999, japanese}, {-9998, simplifiedChinese}, {-9997, korean},
        {-9996, traditionalChinese}, {-9994, centralEuropean}, {-9991, cyrillic}, {-9989, greek},
        {-9988, centralEuropean}, {-9987, hebrew}, {-9986, arabic}, {-9985, vietnamese},
        {-9984, thai}, {874, thai}, {932, japanese}, {936, simplifiedChinese}, {949, korean},
        {950, traditionalChinese}, {1250, centralEuropean}, {1251, cyrillic}, {1252, roman},
        {1253, greek}, {1254, centralEuropean}, {1255, hebrew}, {1256, arabic}, {1258, vietnamese},
        {54936, simplifiedChinese}, {100000, traditionalChinese}};

// The scripts of characters that the host's encodings don't tell. Combining marks go with any
// script.
constexpr struct {
    // Both ends belong to the range. U+0301 lies in 0x300 to 0x36F and gives noScript, so a
    // combining accent alone never counts as unsupported.
    char32_t first, last;
    std::int32_t script;
} scriptsOfCharacters[] = {{0, 0x7F, roman}, {0x600, 0x6FF, arabic}, {0x750, 0x77F, arabic},
    {0xFB50, 0xFDFF, arabic}, {0xFE70, 0xFEFF, arabic}, {0x900, 0x97F, devanagari},
    {0x590, 0x5FF, hebrew}, {0xE00, 0xE7F, thai}, {0x300, 0x36F, noScript},
    {0x1DC0, 0x1DFF, noScript}, {0x20D0, 0x20FF, noScript}, {0xFE20, 0xFE2F, noScript}};

// Other scripts are never missing.
constexpr struct Warning {
    std::int32_t script;
    std::uint16_t message;
    // Fills in the message that several scripts share. It stays null where the message is the
    // script's own, and CheckScript then passes no argument.
    const char* encoding = nullptr;
} warnings[]
    = {{japanese, FontError::noJapanese}, {traditionalChinese, FontError::noTraditionalChinese},
        {korean, FontError::noKorean}, {simplifiedChinese, FontError::noSimplifiedChinese},
        {arabic, FontError::noScriptSupport, "ISO-8859-6"},
        {hebrew, FontError::noScriptSupport, "ISO-8859-8"},
        {greek, FontError::noScriptSupport, "ISO-8859-7"},
        {cyrillic, FontError::noScriptSupport, "ISO-8859-5"},
        {devanagari, FontError::noScriptSupport, "UTF-8"},
        {thai, FontError::noScriptSupport, "IBM-874"},
        {centralEuropean, FontError::noScriptSupport, "ISO-8859-2"},
        {vietnamese, FontError::noScriptSupport, "IBM-1258"}};

// The result points into the constant table, so it stays valid and nobody frees it.
const Warning* findWarning(std::int32_t script)
{
    static std::map<std::int32_t, bool> installed;
    const auto warning = std::ranges::find(warnings, script, &Warning::script);
    if (warning == std::end(warnings))
        return nullptr;
    // The host is asked after the table lookup, so a script without a warning costs no call and no
    // map entry.
    auto known = installed.find(script);
    if (known == installed.end())
        known = installed.emplace(script, IsScriptSupportInstalled(script)).first;
    return known->second ? nullptr : warning;
}

}

std::int32_t ScriptForCodePage(std::int32_t codePage)
{
    for (const auto& [number, script] : scriptsOfCodePages)
        if (number == codePage)
            return script;
    return noScript;
}

std::int32_t ScriptForEncoding(const xqFontEncoding& encoding)
{
    const TpxRef engineEncoding = NewTpxEncodingForFontEncoding(encoding);
    // An encoding that the engine can't make gives noScript, and so raises no warning.
    return engineEncoding ? ScriptForCodePage(Tpx().encoding.GetCodePage(engineEncoding))
                          : noScript;
}

std::int32_t ScriptForCharacter(char32_t character)
{
    for (const auto& range : scriptsOfCharacters)
        if (character >= range.first && character <= range.last)
            return range.script;
    // The host's decision on a character outside the ranges, such as U+4E00, depends on a
    // preferred script. The host's own encoding supplies it unless that is roman; then the
    // encoding of the user interface does.
    std::int32_t preferred = ASExtra.getEncodingScript(PDModel.getHostEncoding());
    if (preferred == roman)
        preferred = ASExtra.getEncodingScript(PeluView.getUIEncoding());
    // Must outlive the next call, which gets just its handle.
    const CAS::Text text = NewASTextFromXQString(xqString().appendCodePoint(character));
    return ASExtra.getTextScript(text.handle(), preferred == noScript ? roman : preferred);
}

bool IsScriptSupported(std::int32_t script)
{
    return !findWarning(script);
}

bool IsCharacterScriptSupported(char32_t character)
{
    return IsScriptSupported(ScriptForCharacter(character));
}

void CheckScript(std::int32_t script)
{
    constexpr std::uint32_t severity = 1;
    if (const Warning* warning = findWarning(script))
        ThrowEngineMessage(warning->encoding ? xqMessage(warning->message, warning->encoding)
                                             : xqMessage(warning->message),
            severity);
}

void checkFontScripts(TpxFont font)
{
    // A page counts when it has a known encoding and the font covers it wholly or in part.
    for (const TpxCodePage& page : GetFontCodePages(font))
        if (const xqFontEncoding* encoding = FindFontEncodingByCodePage(page.codePage);
            encoding && page.support & (TpxCodePage::whole | TpxCodePage::partial))
            CheckScript(ScriptForEncoding(*encoding));
}
