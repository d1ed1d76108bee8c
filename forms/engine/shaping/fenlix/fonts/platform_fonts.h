#pragma once

#include "forms/engine/shaping/fenlix/fonts/font.h"

#include <string_view>

// Fonts whose glyphs are reached through codes of one byte. They have no layout tables.
namespace shaping {

// An Arabic font that draws each form of a letter with one code or two.
class FenlixFontOMt : public FenlixFont {
public:
    FenlixFontOMt(IWRFontContext& context, int platformKind)
        : FenlixFont(context)
        , platformKind_(platformKind)
    {
    }

    bool readMetrics(FontID id) override;
    Support queryScriptSupport(ScriptCode, SupportQuery) override;
    // Empty when the letter has no such form.
    virtual std::string_view getPlatformCursiveCode(char32_t, JoiningForm) const = 0;

private:
    void lookupCharGlyphs(CodeInfo&) override;
    bool leavesMarksAlone(FenlixImpl&, std::uint32_t placementFlags) override;
    std::optional<Offset> placeMark(
        FenlixImpl&, int mark, MarkBase, std::optional<MarkGaps>, bool&) override;

    int platformKind_;
};

struct FenlixFontOMtMac final : FenlixFontOMt {
    using FenlixFontOMt::FenlixFontOMt;
    std::string_view getPlatformCursiveCode(char32_t, JoiningForm) const override;
};

struct FenlixFontOMtWin final : FenlixFontOMt {
    using FenlixFontOMt::FenlixFontOMt;
    std::string_view getPlatformCursiveCode(char32_t, JoiningForm) const override;
};

class FenlixFontMacCodePage final : public FenlixFont {
public:
    FenlixFontMacCodePage(IWRFontContext& context, int codePage)
        : FenlixFont(context)
        , codePage_(codePage)
    {
    }

    bool readMetrics(FontID id) override;
    Support queryScriptSupport(ScriptCode, SupportQuery) override { return Support::fallback; }
    void applyLigatures(LigatureMode, FenlixImpl&, EditLog&, int, int) override { }

private:
    int codePage_;
};

}
