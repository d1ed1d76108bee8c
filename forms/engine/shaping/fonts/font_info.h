#pragma once

#include "forms/engine/shaping/fonts/font_lists.h"

#include <array>

namespace shaping {

// What is known of a font beyond its glyphs. What finds a font gives null for none.
class WRDefaultFontInfoImpl : public WRFontContextComponent {
public:
    explicit WRDefaultFontInfoImpl(IWRLockProvider* locks)
        : lock_(locks, nullptr)
    {
    }

    // Both forget all records, and the second makes one for every font of the font access.
    void fontsChanged();
    void rescanFonts();
    void dropFont(FontID font);

    ScriptCode getScript(FontID font) { return getRecordById(font).script; }
    EncodingVariant getEncodingVariant(FontID font) { return getRecordById(font).variant; }
    int getCodePage(FontID font) { return getRecordById(font).codePage; }
    std::uint64_t getClientValue(FontID font) { return getRecordById(font).clientValue; }
    void setClientValue(FontID font, std::uint64_t value)
    {
        getRecordById(font).clientValue = value;
    }
    std::string getComplementaryFont(FontID font) { return getRecordById(font).complementaryFont; }
    std::string getSubstituteFont(FontID font) { return getRecordById(font).substituteFont; }
    bool hasCursiveCodes(FontID font) { return getRecordById(font).hasCursiveCodes; }
    // Such a font gets its word spaces like any other character.
    bool mapsWordSpaces(FontID font) { return getRecordById(font).mapsWordSpaces; }
    // The family for the text of the other direction.
    std::string findComplementaryFamily(FontID font);

    ScriptCode getScriptByName(std::string_view name, FontPlatform platform)
    {
        return getRecordByName(name, platform).script;
    }
    EncodingVariant getEncodingVariantByName(std::string_view name, FontPlatform platform)
    {
        return getRecordByName(name, platform).variant;
    }
    int getCodePageByName(std::string_view name, FontPlatform platform)
    {
        return getRecordByName(name, platform).codePage;
    }
    std::string getComplementaryFontByName(std::string_view name, FontPlatform platform)
    {
        return getRecordByName(name, platform).complementaryFont;
    }
    std::string getSubstituteFontByName(std::string_view name, FontPlatform platform)
    {
        return getRecordByName(name, platform).substituteFont;
    }
    // An unknown script is told from the name. The base name is the name without the script's
    // suffix, such as " Cyr"; with `verify`, only if a font of that family supports the script.
    ScriptCode scriptFromFontName(
        ScriptCode script, std::string_view name, std::string* baseName, bool verify);

    bool supportsScript(FontID font, ScriptCode script);
    bool fontSupportsScript(FenlixFont& font, ScriptCode script);
    bool hasCodePage(FontID font, int codePage);

    // A Roman font will do when there is none for the script.
    FontID findFontForScript(ScriptCode script);
    FontID findFontForCodePage(int codePage);
    FontID getDefaultFontForScript(ScriptCode script); // an unknown one is the system's
    FontID getFontIdByName(std::string_view name);
    FontID getFontIdByFamilyAndStyle(
        std::string_view family, std::string_view style, MatchQuality& quality);
    FontID getFontIdByFamily(std::string_view family);

private:
    WRRuntimeFontRec& getRecordById(FontID font);
    WRRuntimeFontRec& addRuntimeFontById(FontID font);
    WRFontRec getRecordByName(std::string_view name, FontPlatform platform);
    WRFontRec addRuntimeFontByName(std::string_view name, FontPlatform platform);
    WRRuntimeFontRec describeFont(FontID font);
    WRRuntimeFontRec* findRecord(FontID font);
    bool passesScriptTest(FontID font, ScriptCode script);

    WRRuntimeFontList fonts_;
    WRSharedLock lock_;
    std::array<FontID, 90> defaultFonts_{}; // by script
};

}
