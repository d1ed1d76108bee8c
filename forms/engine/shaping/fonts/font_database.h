#pragma once

#include "forms/engine/shaping/fonts/containers/wide_string.h"
#include "forms/engine/shaping/fonts/font_lists.h"

#include <array>
#include <optional>

namespace shaping {

// In place of a path.
inline constexpr std::u32string_view builtInFontDatabase = U"UseDefaultDBDerAzed";

// Knows the encodings of fonts that don't tell their own. Its sources have a line a font:
//
//     "Some Font" type=winarabic unicode=0 win31=1 complementary="Other" substitute=Third
class WRFontDatabaseImpl {
public:
    // For any script, Arabic, Hebrew, Central European, Cyrillic, Greek, none, and Baltic.
    using DefaultFontNames = std::array<std::string, 8>;

    void setDefaultFontNames(const DefaultFontNames& names);
    const std::string& getDefaultFontName(ScriptCode script) const;

    void setLockProvider(IWRLockProvider* provider); // null is that of the library
    void releaseLocks() { lock_.emplace(nullptr, nullptr); }

    // Null is no source, and an empty main path the built-in one. Of no effect after `findFont`.
    void setDatabasePaths(const WRWideString* main, const WRWideString* second);
    const WRWideString& getSecondPath() const { return secondPath_; }
    // Null without. The main source holds over the second, unless that says `restoredefault`.
    const WRFontRec* findFont(std::string_view name, std::uint16_t platform);

private:
    void readSource(const WRWideString& path, WRStringHeap& restoredNames);

    bool isLoaded_ = false;
    WRWideString mainPath_, secondPath_;
    DefaultFontNames defaultFontNames_;
    WRFontList fonts_;
    std::optional<WRLock> lock_{std::in_place, nullptr, nullptr};
};

using IWRFontDatabase = WRFontDatabaseImpl;

// Made when it is first asked for.
IWRFontDatabase& WRGetFontDatabase();
void WRDestroyFontDatabase();

}
