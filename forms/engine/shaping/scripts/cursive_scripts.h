#pragma once

#include "forms/engine/shaping/scripts/simple_scripts.h"

namespace shaping {

// The bits of a character's `joiningClass`. Syriac reads the second as Dalath or Rish, and the
// third as any letter.
enum JoiningClass : std::uint8_t {
    tallLetter = 1,
    kafLetter = 2,
    seenLetter = 4,
    lamLetter = 8,
    alefLetter = 16,
};

std::uint8_t GetJoiningClass(char32_t code);

// A script whose letters change shape with their neighbours, and whose joins may be stretched.
class WRCursiveScript : public WRNamedScript {
public:
    void applyContextualForms(int first, int count, LanguageCode) override;
    Tag getJoiningFeature(JoiningForm) const override;
    bool keepsUnstretchable() const override { return true; }

protected:
    WRCursiveScript(FenlixImpl& engine, const char* name, ScriptCode code, Tag tag);

    // Into the engine's `joiningForms`.
    virtual void computeJoining(int first, int count, LanguageCode);
    void applyJoiningFeatures();
    // Gives each glyph that is no mark to `visit`, with its joining class and the one before it. A
    // glyph without forms is passed over, and counts as class 0.
    template <class Visit> void forEachLetter(int first, int count, Visit visit);

private:
    const GlyphInfo& resolvedInfo(int index, LanguageCode);
    bool hasForm(int index, JoiningForm, LanguageCode);
    bool joinsNext(int index, int runEnd, LanguageCode);
};

class WRArabicScript final : public WRCursiveScript {
public:
    explicit WRArabicScript(FenlixImpl& engine);

    bool acceptsChar(char32_t) const override;
    bool isNeutralChar(char32_t) const override;
    void refineGlyphClasses(int first, int count) override;
};

class WRSyriacScript final : public WRCursiveScript {
public:
    explicit WRSyriacScript(FenlixImpl& engine);

    bool acceptsChar(char32_t) const override;
    Tag getJoiningFeature(JoiningForm) const override;

private:
    void computeJoining(int first, int count, LanguageCode) override;
};

}
