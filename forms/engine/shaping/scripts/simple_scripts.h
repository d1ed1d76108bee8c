/*
 * Gives the simpler scripts their identity: a name, a code, an OpenType tag and a set of flags,
 * passed once to a shared base and read back through its getters. Shaping itself is inherited from
 * the plain script, so most classes here consist of a constructor. Greek and Hebrew also override
 * which characters they accept, and Hebrew places its own marks.
 */
#pragma once

#include "forms/engine/shaping/scripts/script.h"

namespace shaping {

// A script that differs from the plain one in little but its names.
class WRNamedScript : public WRScript {
public:
    const char* getName() const override { return name_; }
    ScriptCode getScriptCode() const override { return code_; }
    Tag getOpenTypeTag() const override { return tag_; }

protected:
    WRNamedScript(FenlixImpl& engine, const char* name, ScriptCode code, Tag tag, Flags flags = {})
        : WRScript(engine)
        , name_(name)
        , code_(code)
        , tag_(tag)
    {
        // Assigned in the body because `flags_` belongs to WRScript, whose constructor takes only
        // the engine; a member initializer can't reach it.
        flags_ = flags;
    }

private:
    // Only the pointer is kept, so the name must outlive the script, as a string literal does.
    const char* name_;
    ScriptCode code_;
    Tag tag_;
};

struct WRUnknownScript final : WRNamedScript {
    explicit WRUnknownScript(FenlixImpl& engine)
        : WRNamedScript(engine, "unknown", ScriptCode::unknown, "DFLT"_tag)
    {
    }
};

struct WRRomanScript final : WRNamedScript {
    // Flags that aren't named keep their defaults, so `mayDropLigatures` and `marksHaveNoAdvance`
    // are still true here.
    explicit WRRomanScript(FenlixImpl& engine)
        : WRNamedScript(engine, "Roman", ScriptCode::roman, "latn"_tag, {.hasCapitals = true})
    {
    }
};

struct WRCyrillicScript final : WRNamedScript {
    explicit WRCyrillicScript(FenlixImpl& engine)
        : WRNamedScript(engine, "Cyrillic", ScriptCode::cyrillic, "cyrl"_tag, {.hasCapitals = true})
    {
    }
};

struct WRArmenianScript final : WRNamedScript {
    explicit WRArmenianScript(FenlixImpl& engine)
        : WRNamedScript(engine, "Armenian", ScriptCode::armenian, "armn"_tag, {.hasCapitals = true})
    {
    }
};

struct WRThaanaScript final : WRNamedScript {
    explicit WRThaanaScript(FenlixImpl& engine)
        : WRNamedScript(
            engine, "Thaana", ScriptCode::thaana, "thaa"_tag, {.movesMarksVertically = true})
    {
    }
};

struct WRMongolianScript final : WRNamedScript {
    explicit WRMongolianScript(FenlixImpl& engine)
        : WRNamedScript(
            engine, "Mongolian", ScriptCode::mongolian, "mong"_tag, {.movesMarksVertically = true})
    {
    }
};

struct WRGreekScript final : WRNamedScript {
    explicit WRGreekScript(FenlixImpl& engine)
        : WRNamedScript(engine, "Greek", ScriptCode::greek, "grek"_tag, {.hasCapitals = true})
    {
    }

    bool acceptsChar(char32_t) const override;
};

struct WRHebrewScript final : WRNamedScript {
    explicit WRHebrewScript(FenlixImpl& engine)
        : WRNamedScript(engine, "Hebrew", ScriptCode::hebrew, "hebr"_tag)
    {
    }

    bool acceptsChar(char32_t) const override;
    MarkPlacement getMarkPlacement(char32_t base, char32_t mark) const override;
};

}
