#pragma once

#include "forms/engine/shaping/fenlix/fonts/unicode_font.h"

#include <map>

namespace shaping {

struct LayoutRequest;

// Chooses features and their ranges, and has the font access apply them. What the font's tables
// can't do is left to the fall-backs.
class FenlixFontOT : public FenlixFontUC {
public:
    using FenlixFontUC::FenlixFontUC;

    Support queryScriptSupport(ScriptCode, SupportQuery) override;
    std::span<const Tag> listFeatureTags(LanguageCode) override;
    void resolveJoiningForms(GlyphInfo&, ScriptCode, LanguageCode) override;
    bool hasKernFeature(Tag script, Tag language);

    void applyFeatures(FenlixImpl&, const FeatureRangeList&, EditLog&) override;
    void applyJoiningForms(FenlixImpl&) override;
    void applyKerning(FenlixImpl&, const FenlixGlyphRun&, int contextCount) override;
    void applyCursiveAttachment(FenlixImpl&) override;
    void positionMarks(FenlixImpl&) override;

private:
    // The queries that OpenType answers for one script.
    using Capabilities = std::bitset<static_cast<int>(SupportQuery::ayahSign) + 1>;
    struct ProbedForm {
        GlyphID glyph;
        bool isChanged;
        bool hasFeature;
    };
    using ProbedForms = std::array<ProbedForm, 4>; // in the order of GlyphForms::all

    void lookupCharGlyphs(CodeInfo&) override;
    void fillGlyphInfo(GlyphInfo&) override;
    std::optional<TpxGlyphClassValue> classOf(GlyphID);

    bool isCapable(ScriptCode, SupportQuery);
    Capabilities probeScript(ScriptCode);
    Capabilities probeArabic();
    // False when the font lacks one of the characters.
    bool mapProbeText(std::u32string_view);
    GlyphID probedGlyph(int index) const;
    Result probe(std::initializer_list<Tag> features, Tag script, Tag language = "dflt"_tag);
    bool featureChangesGlyph(Tag feature, char32_t, Tag script);
    bool signComposesWithDigits(char32_t);
    std::optional<ProbedForms> probeForms(GlyphID, Tag script, Tag language);
    void takeForms(GlyphInfo&, const ProbedForms&);

    Result sendRequest(FenlixImpl&, LayoutRequest, int first, int& count);
    void substituteRun(FenlixImpl&, const FeatureRangeList&, EditLog&, bool logSingles);
    void takeKerning(FenlixImpl&, const FenlixGlyphRun&, bool fontKerns);

    std::map<ScriptCode, Capabilities> capabilities_;
    std::map<LanguageCode, std::vector<Tag>> availableFeatures_;
    std::optional<std::pair<Tag, Tag>> kernTags_;
    bool kernAvailable_ = false;
    StrikeBuffer probeStrikes_;
};

}
