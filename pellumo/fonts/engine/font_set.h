#pragma once

#include "pellumo/fonts/engine/engine_font.h"

#include <unordered_map>

namespace pellumo::fonts {

// The installed fonts and the standard fonts of PDF. It lends them, for as long as the process
// lives, and answers null for what it hasn't: there is no nearest match.
class FontSet final : public TpxFontSetRecord {
public:
    static FontSet& shared();

    const std::vector<Counted<EngineFont>>& fonts() const { return fonts_; }
    EngineFont* findByName(std::string_view name);
    EngineFont* findByFamily(std::string_view family, std::int32_t weight, bool italic);
    EngineFont* findForScript(std::int32_t script);
    EngineFont* findInstalled(const InstalledFont& font);

private:
    FontSet();
    void add(Counted<InstalledFont> source, const StandardFont* standard);

    std::vector<Counted<EngineFont>> fonts_;
    std::unordered_map<std::string_view, EngineFont*> byName_;
    std::unordered_map<std::string, std::vector<EngineFont*>> byFamily_; // in lower case
};

}
