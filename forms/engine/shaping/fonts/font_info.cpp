/*
 * Answers what script, code page and encoding a font has, and finds fonts by name, family, script
 * or code page. A question about a font looks for its record under the shared lock; on a miss that
 * lock is let go, and the font is described from the database, the extensions and the font access
 * and stored under the exclusive lock. The default font of a script is kept in a table, whose
 * entries are dropped when fonts change or go. A method that takes the lock must not be called
 * while it is held.
 */
#include "forms/engine/shaping/fonts/font_info.h"

#include "forms/engine/shaping/fenlix/fonts/font.h"
#include "forms/engine/shaping/fonts/font_access.h"
#include "forms/engine/shaping/fonts/font_database.h"
#include "forms/engine/shaping/fonts/font_enumerator.h"
#include "forms/engine/shaping/fonts/library.h"
#include "forms/engine/shaping/fonts/script_fonts.h"
#include "forms/engine/shaping/unicode/code_pages.h"
#include "forms/engine/shaping/unicode/languages.h"
#include "forms/engine/shaping/unicode/text_environment.h"

#include <charconv>
#include <mutex>
#include <shared_mutex>

namespace shaping {

namespace {

constexpr std::size_t longestFontName = 255;

struct ScriptSuffix {
    std::string_view text;
    int script;
};

// True when the name is one of a font with cursive codes.
bool describeCursiveFont(WRFontRec& record, std::string_view name)
{
    // On false the record is untouched, so the caller can go on to fill in the script by other
    // means.
    if (!name.starts_with("OMt"))
        return false;
    record.variant = EncodingVariant::cursiveCodes;
    record.script = ScriptCode::arabic;
    record.codePage = macCursiveCodePage;
    return true;
}

// The numbers of font families lie in a range of 512 for each script but Roman.
ScriptCode scriptOfNumberedFont(std::string_view name)
{
    constexpr std::string_view prefix = "Macintosh font ";
    int number = 0;
    if (name.starts_with(prefix))
        std::from_chars(name.data() + prefix.size(), name.data() + name.size(), number);
    // Narrowing to 16 bits turns 32768 to 65535 negative, and those come out as Roman, as does a
    // name without the prefix, whose number stays 0. For 17920 the result is (17920 - 16384) / 512
    // + 1 = 4, Arabic.
    number = static_cast<std::int16_t>(number);
    return ScriptCode(number < 16384 ? 0 : ((number - 16384) >> 9) + 1);
}

// The database goes first, then the cursive prefix, and the number in the name last. The record's
// font stays null, so searches by family and by live name pass over it.
WRRuntimeFontRec describeName(std::string_view name)
{
    WRRuntimeFontRec record;
    if (const WRFontRec* listed = WRGetFontDatabase().findFont(name, macPlatform))
        record = {*listed};
    else if (!describeCursiveFont(record, name))
        record.script = scriptOfNumberedFont(name);
    record.name = record.fullName = record.familyName = name;
    return record;
}

ScriptCode scriptOfNameEnding(std::string_view name)
{
    constexpr ScriptSuffix endings[]
        = {{"CE", 29}, {"EE", 29}, {"Cyr", 7}, {"CY", 7}, {"Cyrillic", 7}, {"Greek", 6},
            {"Tur", 81}, {"(Hebrew)", 5}, {"(Arabic)", 4}, {"Baltic", 85}};
    for (const ScriptSuffix& ending : endings) {
        // A name that is nothing but the ending, such as "CE", doesn't count. No blank is needed
        // before the ending, though withoutScriptSuffix asks for one.
        if (name.ends_with(ending.text) && name != ending.text)
            return ScriptCode(ending.script);
    }
    const bool isCentralEuropean = name.find(" CE ") != name.npos || name.find(" EE ") != name.npos;
    return isCentralEuropean ? ScriptCode(29) : ScriptCode::unknown;
}

// Cuts the suffix of the given script and no other: "Plain Cyr" becomes "Plain" for script 7 and
// stays whole for 29. A script has one entry here, so at most one suffix goes.
std::string_view withoutScriptSuffix(std::string_view name, ScriptCode script)
{
    constexpr ScriptSuffix suffixes[] = {{" (Arabic)", 4}, {" (Hebrew)", 5}, {" Greek", 6},
        {" Cyr", 7}, {" CE", 29}, {" Tur", 81}, {" Baltic", 85}};
    for (const ScriptSuffix& suffix : suffixes) {
        if (ScriptCode(suffix.script) == script && name.ends_with(suffix.text))
            name.remove_suffix(suffix.text.size());
    }
    return name;
}

bool isListed(IWRFontAccess& access, std::string_view name)
{
    const FontList list = access.getFontList();
    const FontListItem item = list ? access.findFontByName(list, name) : nullptr;
    access.releaseItem(item);
    access.releaseFontList(list);
    // The item has been released by now; the pointer is merely tested for null.
    return item;
}

template <class Message>
std::optional<bool> askExtensions(WRExtensions& extensions, const Message& question)
{
    for (const WRExtension& extension : extensions) {
        // Every extension gets a fresh copy, so what one writes without answering doesn't reach
        // the next. The first that answers decides, and no answer leaves the caller to its own
        // test.
        Message answer = question;
        if (extension.send(answer) && answer.isAnswered)
            return answer.isSupported;
    }
    return std::nullopt;
}

FontID fontOf(const WRRuntimeFontRec* record)
{
    return record ? record->font : nullptr;
}

}

void WRDefaultFontInfoImpl::fontsChanged()
{
    const std::unique_lock writing(lock_);
    defaultFonts_ = {};
    fonts_.clearRuntimeFonts();
    // The list is empty here; this switches the index on again, without which records added later
    // could not be found by their font.
    fonts_.rebuildIndex();
    if (IWRFontAccess* access = getFontAccess())
        access->fontsChanged();
}

void WRDefaultFontInfoImpl::rescanFonts()
{
    const std::unique_lock writing(lock_);
    defaultFonts_ = {};
    getFontAccess()->fontsChanged();
    fonts_.clearRuntimeFonts();
    // The index is off while the records are added and is filled in one pass afterwards.
    // describeFont runs under the exclusive lock here, so it must not call anything that takes
    // lock_.
    WRFontEnumerator all(*getFontAccess());
    while (const FontID font = all.nextFont())
        fonts_.addRuntimeFont(describeFont(font));
    fonts_.rebuildIndex();
}

void WRDefaultFontInfoImpl::dropFont(FontID font)
{
    const std::unique_lock writing(lock_);
    // A null entry makes getDefaultFontForScript search again, so a dropped font is not handed out
    // as a default.
    std::ranges::replace(defaultFonts_, font, FontID());
    fonts_.removeRuntimeFont(font);
}

WRRuntimeFontRec* WRDefaultFontInfoImpl::findRecord(FontID font)
{
    const std::shared_lock reading(lock_);
    return fonts_.findById(font);
}

WRRuntimeFontRec& WRDefaultFontInfoImpl::getRecordById(FontID font)
{
    WRRuntimeFontRec* record = findRecord(font);
    return record ? *record : addRuntimeFontById(font);
}

WRRuntimeFontRec& WRDefaultFontInfoImpl::addRuntimeFontById(FontID font)
{
    const std::unique_lock writing(lock_);
    // Another thread may have added the record between the failed search and this lock; without a
    // second look the font would get two.
    WRRuntimeFontRec* record = fonts_.findById(font);
    return record ? *record : fonts_.addRuntimeFont(describeFont(font));
}

WRRuntimeFontRec WRDefaultFontInfoImpl::describeFont(FontID font)
{
    IWRFontAccess& access = *getFontAccess();
    const std::string name = access.getFontKeyName(font), family = access.getFontName(font);
    // The key name is tried before the family, so a line for a single font wins over one for its
    // family.
    const WRFontRec* listed = WRGetFontDatabase().findFont(name, macPlatform);
    if (!listed)
        listed = WRGetFontDatabase().findFont(family, macPlatform);

    WRRuntimeFontRec record{listed ? *listed : WRFontRec()};
    // A listed font is taken as the database describes it, and neither the extensions nor the font
    // access are asked about its script. The extensions share one message, so a later one can
    // write over an earlier one's traits.
    if (!listed) {
        FontTraitsMessage traits{.font = font};
        for (const WRExtension& extension : getExtensions())
            extension.send(traits);
        record.script
            = traits.script != ScriptCode::unknown ? traits.script : access.getFontScriptCode(font);
        // The cursive test stands first so that it runs whatever the extensions said: it sets
        // variant and code page too, and its Arabic replaces the script chosen above.
        record.hasCursiveCodes = describeCursiveFont(record, name) || traits.hasCursiveCodes;
        record.mapsWordSpaces = traits.mapsWordSpaces;
    }
    // The names come from the font access even for a listed font, as the database may have matched
    // the family and not the key name.
    record.name = name;
    record.fullName = access.getFontFullName(font);
    record.styleName = access.getFontStyleName(font);
    record.familyName = family;
    record.font = font;
    return record;
}

WRFontRec WRDefaultFontInfoImpl::getRecordByName(std::string_view name, FontPlatform platform)
{
    // Cut before both the search and the adding, so that an overlong name finds the record it made
    // earlier.
    name = name.substr(0, longestFontName);
    {
        const std::shared_lock reading(lock_);
        if (const WRFontRec* record = fonts_.findByName(name, platform))
            return *record;
    }
    return addRuntimeFontByName(name, platform);
}

WRFontRec WRDefaultFontInfoImpl::addRuntimeFontByName(std::string_view name, FontPlatform platform)
{
    // All records are of the one platform, and so none would be found again under the other.
    if (platform != macPlatform)
        return describeName(name);
    const std::unique_lock writing(lock_);
    const WRFontRec* record = fonts_.findByName(name, platform);
    return record ? *record : fonts_.addRuntimeFont(describeName(name));
}

std::string WRDefaultFontInfoImpl::findComplementaryFamily(FontID font)
{
    // Fonts of these scripts are completed by a Roman family. Others, and a font without a record,
    // get one for the script of the right-to-left keyboard.
    constexpr int completedByRoman[] = {4, 5, 6, 7, 20, 21, 22, 29, 30, 81, 85};
    const WRRuntimeFontRec* record = findRecord(font);
    // The record's own choice holds only if some record with a font is of that family;
    // getFontIdByFamily doesn't ask the font access.
    if (record && !record->complementaryFont.empty()
        && getFontIdByFamily(record->complementaryFont))
        return record->complementaryFont;
    const ScriptCode script
        = record && std::ranges::count(completedByRoman, static_cast<int>(record->script))
        ? ScriptCode::roman
        : GetRightToLeftKeyboardScript();
    const std::string& named = WRGetFontDatabase().getDefaultFontName(script);
    // A default family named in the database goes first. If there is neither a name nor a font,
    // the result is empty.
    const FontID byDefault = named.empty() ? getDefaultFontForScript(script) : nullptr;
    return byDefault ? getRecordById(byDefault).familyName : named;
}

ScriptCode WRDefaultFontInfoImpl::scriptFromFontName(
    ScriptCode script, std::string_view name, std::string* baseName, bool verify)
{
    if (script == ScriptCode::unknown) {
        using enum EncodingVariant;
        const WRFontRec record = getRecordByName(name, windowsPlatform);
        const bool isPlain
            = record.variant == none || record.variant == unicode || record.variant == codePage;
        // For the plain variants the record is believed over the name: "Plain Cyr", if not listed,
        // is Roman. For the others the ending decides, and the result may stay unknown.
        script = isPlain ? record.script : scriptOfNameEnding(name);
    }
    if (!baseName)
        return script;
    *baseName = name;
    const std::string_view base = withoutScriptSuffix(name, script);
    // A font that really exists under the full name keeps it, suffix and all.
    if (base == name || isListed(*getFontAccess(), name))
        return script;
    if (verify) {
        MatchQuality quality;
        const FontID font = getFontIdByFamilyAndStyle(base, "", quality);
        if (!font || quality >= MatchQuality::otherFamily || !supportsScript(font, script))
            return script;
    }
    *baseName = base;
    return script;
}

bool WRDefaultFontInfoImpl::supportsScript(FontID font, ScriptCode script)
{
    const auto answer
        = askExtensions(getExtensions(), IDSupportMessage{.font = font, .script = script});
    return answer ? *answer : passesScriptTest(font, script);
}

bool WRDefaultFontInfoImpl::fontSupportsScript(FenlixFont& font, ScriptCode script)
{
    const auto answer
        = askExtensions(getExtensions(), FontSupportMessage{.font = &font, .script = script});
    // A font without an id fails here unless an extension has answered for it.
    return answer ? *answer : font.getFontID() && passesScriptTest(font.getFontID(), script);
}

bool WRDefaultFontInfoImpl::passesScriptTest(FontID font, ScriptCode script)
{
    using enum EncodingVariant;
    // This may add a record under the exclusive lock, so the caller must not hold lock_.
    const WRFontRec& record = getRecordById(font);
    if (record.variant == cursiveCodes || record.variant == ownArabicCodes)
        return script == ScriptCode::arabic;
    // Such a font is judged by its code page alone, and its glyphs are not looked at.
    if (record.variant == codePage || record.variant == windows31)
        return ScriptOfCodePage(record.codePage) == script;
    const std::u32string_view letters = GetScriptTestCharacters(script);
    // A script without test characters is refused first, since all_of would be true for an empty
    // set. One missing glyph is enough to fail.
    return !letters.empty() && std::ranges::all_of(letters, [&](char32_t letter) {
        return getFontAccess()->hasGlyphForChar(font, letter);
    });
}

bool WRDefaultFontInfoImpl::hasCodePage(FontID font, int codePage)
{
    IWRFontAccess& access = *getFontAccess();
    if (access.getFontTechnology(font) > trueTypeTechnology)
        return false;
    for (int index = 0, count = access.getFontCodePageCount(font); index < count; ++index) {
        if (access.getFontCodePage(font, index) == codePage)
            return true;
    }
    return false;
}

FontID WRDefaultFontInfoImpl::findFontForScript(ScriptCode script)
{
    // One walk serves both searches: a font whose own script matches ends it, while the first that
    // merely supports the script is kept in case none does.
    FontID supporting = nullptr;
    const FontID own = WRFontEnumerator(*getFontAccess()).findFont([&](FontID font) {
        const WRFontRec* record = findRecord(font);
        if ((record ? record->script : getFontAccess()->getFontScriptCode(font)) == script)
            return true;
        if (!supporting && script != ScriptCode::roman && supportsScript(font, script))
            supporting = font;
        return false;
    });
    if (own || supporting || script == ScriptCode::roman)
        return own ? own : supporting;
    // Runs at most once more, as the Roman search returns above even when it finds nothing.
    return findFontForScript(ScriptCode::roman);
}

FontID WRDefaultFontInfoImpl::findFontForCodePage(int codePage)
{
    // These code pages carry the script in their last digits: 10004 is script 4, Arabic. They fall
    // back on a Roman font, while other code pages give null if no font has them.
    if (codePage >= 10000 && codePage <= 10099)
        return findFontForScript(ScriptCode(codePage - 10000));
    return WRFontEnumerator(*getFontAccess()).findFont([&](FontID font) {
        return hasCodePage(font, codePage);
    });
}

FontID WRDefaultFontInfoImpl::getDefaultFontForScript(ScriptCode script)
{
    if (script == ScriptCode::unknown)
        script = GetSystemScript(true);
    const auto index = static_cast<std::size_t>(script);
    // Scripts past the end of the table are searched for anew at every call.
    if (index >= defaultFonts_.size())
        return findFontForScript(script);
    FontID& font = defaultFonts_[index];
    if (font)
        return font;
    // The lock is held for a single search, because getFontIdByName, called between two of them,
    // takes it itself.
    const auto findNamed = [&](std::string_view name) {
        const std::shared_lock reading(lock_);
        return fonts_.findByName(name, macPlatform);
    };
    for (const std::string_view name :
        GetDefaultFontCandidates(script, WRGetStartParameters().textFace == 1)) {
        if (!findNamed(name))
            getFontIdByName(name);
        // The font must have its record under this very name; one that the font access finds but
        // calls otherwise is not taken. The assignment also fills the table.
        if ((font = fontOf(findNamed(name))))
            return font;
    }
    // A null result leaves the entry empty, so the next call searches again.
    return font = findFontForScript(script);
}

FontID WRDefaultFontInfoImpl::getFontIdByName(std::string_view name)
{
    {
        const std::shared_lock reading(lock_);
        // A record made of a name alone gives null here, and the font access is asked after all.
        if (const FontID known = fontOf(fonts_.findLiveByName(name)))
            return known;
    }
    const FontID font = getFontAccess()->findFontByKey(name);
    return font ? addRuntimeFontById(font).font : nullptr;
}

FontID WRDefaultFontInfoImpl::getFontIdByFamilyAndStyle(
    std::string_view family, std::string_view style, MatchQuality& quality)
{
    {
        const std::shared_lock reading(lock_);
        if (const FontID known = fontOf(fonts_.findByFamilyAndStyle(family, style, quality)))
            return known;
    }
    const FontID font = getFontAccess()->findFontByNames(family, style, quality);
    return font ? addRuntimeFontById(font).font : nullptr;
}

FontID WRDefaultFontInfoImpl::getFontIdByFamily(std::string_view family)
{
    // Searches the known records alone, in exact letter case.
    const std::shared_lock reading(lock_);
    return fontOf(fonts_.findByFamily(family));
}

}
