#pragma once

#include "pellumo/fonts/layout/lookups.h"

#include <memory>

namespace pellumo::fonts::layout {

// GDEF. What is malformed in it counts as absent.
class GlyphDefinitions {
public:
    explicit GlyphDefinitions(std::string_view bytes);
    GlyphDefinitions(const GlyphDefinitions&) = delete;

    bool hasClasses() const { return !classes_.empty(); }
    TpxGlyphClassValue classOf(Glyph glyph) const
    {
        return glyph < classes_.size() ? classes_[glyph] : TpxGlyphClassValue::none;
    }
    // Whether a lookup with these flags passes over the glyph.
    bool isIgnored(Glyph glyph, LookupFlags flags) const;

private:
    TableSource source_;
    std::vector<TpxGlyphClassValue> classes_;
    const GlyphMap* attachmentClasses_ = nullptr;
    std::vector<const GlyphMap*> markSets_;
};

// GSUB or GPOS. One whose lists are malformed has no features.
class LayoutTable {
public:
    struct Feature {
        OpenTypeTag tag;
        Numbers lookups;
    };
    struct LanguageSystem {
        OpenTypeTag script;
        OpenTypeTag language; // "dflt" for the script's default
        std::vector<const Feature*> features;
    };

    LayoutTable(std::string_view bytes, TpxLayoutStage stage);
    LayoutTable(const LayoutTable&) = delete;

    const std::vector<LanguageSystem>& languageSystems() const { return languageSystems_; }
    // A missing language gives the script's default, and a missing script "DFLT". Null without.
    const LanguageSystem* select(OpenTypeTag script, OpenTypeTag language) const;
    // For an index from a feature or a context. A lookup is read when it is first asked for.
    const Lookup& lookup(std::size_t index);
    std::size_t lookupCount() const { return lookupTables_.size(); }

private:
    void readFeatures(TableReader list);
    void readScripts(TableReader list);
    void readLanguageSystem(TableReader table, OpenTypeTag script, OpenTypeTag language);

    TableSource source_;
    TpxLayoutStage stage_;
    std::vector<std::optional<TableReader>> lookupTables_;
    std::vector<std::unique_ptr<Lookup>> lookups_;
    std::vector<Feature> features_;
    std::vector<LanguageSystem> languageSystems_;
};

}
