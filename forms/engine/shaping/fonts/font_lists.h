#pragma once

#include "forms/engine/shaping/fonts/containers/hash_table.h"

#include <map>

namespace shaping {

enum FontPlatform : std::uint16_t { windowsPlatform = 1, macPlatform };

// How a font's characters are reached.
enum class EncodingVariant : std::uint16_t {
    none = 0,
    cursiveCodes = 1,
    ownArabicCodes = 2,
    unicode = 4,
    codePage = 5,
    simplifiedArabic = 6,
    windows31 = 7,
};

// What is known of a font by its name.
struct WRFontRec {
    std::string name;
    std::uint16_t platform = macPlatform;
    EncodingVariant variant = EncodingVariant::none;
    bool isWindows31 = false;
    ScriptCode script = ScriptCode::roman;
    int codePage = -1;
    std::string complementaryFont;
    std::string substituteFont;
};

struct WRRuntimeFontRec : WRFontRec {
    FontID font = nullptr; // null for a record made of a name alone
    std::uint64_t clientValue = 0;
    std::string fullName, styleName, familyName;
    bool hasCursiveCodes = false, mapsWordSpaces = false;
};

class WRFontList {
public:
    void clearFonts() { records_.removeAll(); }
    void addFont(WRFontRec record) { records_.insert(std::move(record)); }
    // The record that was added last, or null.
    const WRFontRec* findFontRec(std::string_view name, std::uint16_t platform) const
    {
        return records_.find(name, platform);
    }

private:
    WRHashTable<WRFontRec> records_{2048};
};

enum class MatchQuality { exact, regularStyle, anyStyle, otherFamily, none };

// Searches of the list give null for none. Those by family and by live name pass over records
// without a font.
class WRRuntimeFontList {
public:
    // `findById` finds nothing from then on until the index is rebuilt.
    void clearRuntimeFonts();
    void rebuildIndex();
    WRRuntimeFontRec& addRuntimeFont(WRRuntimeFontRec record);
    void removeRuntimeFont(FontID font);

    WRRuntimeFontRec* findById(FontID font) const;
    WRRuntimeFontRec* findByName(std::string_view name, std::uint16_t platform) const
    {
        return records_.find(name, platform);
    }
    WRRuntimeFontRec* findLiveByName(std::string_view name) const; // also by its full name
    // In any letter case.
    WRRuntimeFontRec* findByFamilyAndStyle(
        std::string_view family, std::string_view style, MatchQuality& quality) const;
    WRRuntimeFontRec* findByFamily(std::string_view family) const;

private:
    WRHashTable<WRRuntimeFontRec> records_{1024};
    std::multimap<FontID, WRRuntimeFontRec*> index_;
    bool maintainsIndex_ = true;
};

}
