/*
 * Reads the tables that class the glyphs and lead from a script and language to lookups.
 * GlyphDefinitions reads its table on construction and then only answers questions. LayoutTable is
 * built from the bottom up, lookup offsets, then features, then scripts, since each list is
 * checked against or points into the one before. A caller goes the other way, from select() over
 * the features to lookup(). Malformed bytes raise an exception that the constructors catch.
 */
#include "pellumo/fonts/layout/layout_tables.h"

#include <algorithm>

namespace pellumo::fonts::layout {

GlyphDefinitions::GlyphDefinitions(std::string_view bytes)
    : source_(bytes)
{
    if (bytes.empty())
        return;
    try {
        TableReader table(source_);
        require(table.u16() == 1);
        const int minorVersion = table.u16();
        for (const GlyphMap::Range& range : table.classDefinition().ranges()) {
            table.spend((range.last - range.first) / 16);
            if (range.value > static_cast<int>(TpxGlyphClassValue::component))
                continue;
            // A range that ends at 12 needs 13 entries. The maximum keeps a range that ends lower
            // from cutting off classes set earlier.
            classes_.resize(std::max<std::size_t>(classes_.size(), range.last + 1));
            std::fill(classes_.begin() + range.first, classes_.begin() + range.last + 1,
                static_cast<TpxGlyphClassValue>(range.value));
        }
        table.u32(); // attachment points and ligature carets
        attachmentClasses_ = &table.classDefinition();
        // Mark sets came with minor version 2. In an older header the bytes here belong to
        // something else.
        if (auto sets = minorVersion >= 2 ? table.optionalChild() : std::nullopt) {
            require(sets->u16() == 1);
            markSets_ = sets->list([&] { return &sets->child32().asCoverage(); });
        }
    } catch (const MalformedTable&) {
        // What was read so far is sound.
    }
}

bool GlyphDefinitions::isIgnored(Glyph glyph, LookupFlags flags) const
{
    switch (classOf(glyph)) {
    case TpxGlyphClassValue::base:
        return flags.bits & LookupFlags::ignoreBases;
    case TpxGlyphClassValue::ligature:
        return flags.bits & LookupFlags::ignoreLigatures;
    case TpxGlyphClassValue::mark:
        if (flags.bits & LookupFlags::ignoreMarks)
            return true;
        // A mark set takes precedence over the attachment class below. A set number that the table
        // doesn't have makes the lookup pass over every mark.
        if (flags.bits & LookupFlags::useMarkSet)
            return flags.markSet >= markSets_.size() || !markSets_[flags.markSet]->covers(glyph);
        // The high byte is the one attachment class to keep: bits of 0x0300 keep marks of class 3.
        // Zero there means no such filter.
        if (const std::size_t wanted = flags.bits >> 8)
            return !attachmentClasses_ || attachmentClasses_->classOf(glyph) != wanted;
        return false;
    default:
        return false;
    }
}

LayoutTable::LayoutTable(std::string_view bytes, TpxLayoutStage stage)
    : source_(bytes)
    , stage_(stage)
{
    if (bytes.empty())
        return;
    try {
        TableReader table(source_);
        require(table.u32() >> 16 == 1);
        const TableReader scripts = table.child();
        const TableReader features = table.child();
        TableReader lookups = table.child();
        lookupTables_ = lookups.list([&] { return lookups.optionalChild(); });
        lookups_.resize(lookupTables_.size());
        // Features drop indices that lookupTables_ can't serve, and language systems point into
        // features_, so this order must stay.
        readFeatures(features);
        readScripts(scripts);
    } catch (const MalformedTable&) {
        // Without language systems select() gives null, which hides features that were read before
        // the failure.
        languageSystems_.clear();
    }
}

void LayoutTable::readFeatures(TableReader list)
{
    features_ = list.list([&] {
        Feature feature{list.u32()};
        if (auto table = list.optionalChild()) {
            table->u16(); // parameters
            feature.lookups = table->numbers();
        }
        // Entries without a table keep their place in lookupTables_, so that indices still fit;
        // here the references to them go.
        std::erase_if(feature.lookups, [&](std::size_t index) {
            return index >= lookupTables_.size() || !lookupTables_[index];
        });
        return feature;
    });
}

void LayoutTable::readScripts(TableReader list)
{
    for (int scripts = list.u16(); scripts > 0; --scripts) {
        const OpenTypeTag script = list.u32();
        TableReader table = list.child();
        if (const auto standard = table.optionalChild())
            readLanguageSystem(*standard, script, "dflt"_tag);
        for (int languages = table.u16(); languages > 0; --languages) {
            const OpenTypeTag language = table.u32();
            readLanguageSystem(table.child(), script, language);
        }
    }
}

void LayoutTable::readLanguageSystem(TableReader table, OpenTypeTag script, OpenTypeTag language)
{
    table.u16(); // reserved
    const std::uint16_t required = table.u16();
    Numbers indices = table.numbers();
    // The required feature is treated like the listed ones. 0xFFFF, which stands for none, fails
    // the size test below.
    indices.push_back(required);
    LanguageSystem system{script, language};
    for (const std::size_t index : indices) {
        // These pointers hold only while features_ isn't resized.
        if (index < features_.size())
            system.features.push_back(&features_[index]);
    }
    languageSystems_.push_back(std::move(system));
}

const LayoutTable::LanguageSystem* LayoutTable::select(
    OpenTypeTag script, OpenTypeTag language) const
{
    // "DFLT" steps in only for a script that is wholly absent. A script that is there, but has
    // neither the language nor a default, gives null.
    if (std::ranges::find(languageSystems_, script, &LanguageSystem::script)
        == languageSystems_.end())
        script = "DFLT"_tag;
    const LanguageSystem* standard = nullptr;
    for (const LanguageSystem& system : languageSystems_) {
        if (system.script == script && system.language == language)
            return &system;
        if (system.script == script && system.language == "dflt"_tag)
            standard = &system;
    }
    return standard;
}

const Lookup& LayoutTable::lookup(std::size_t index)
{
    // The vector keeps its size after construction and holds pointers, so a returned lookup stays
    // valid while nested ones are read.
    auto& lookup = lookups_[index];
    if (!lookup) {
        const auto& table = lookupTables_[index];
        lookup = std::make_unique<Lookup>(
            table ? readLookup(*table, stage_, lookups_.size()) : Lookup());
    }
    return *lookup;
}

}
