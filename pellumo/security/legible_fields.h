#pragma once

#include "pellumo/security/legible_page.h"

#include <functional>
#include <map>

namespace pellumo::security {

// What people read in the fields of a document as its pages are drawn now. Nobody may change it
// meanwhile.
class LegibleFields {
public:
    explicit LegibleFields(PDDoc document)
        : document_{document}
    {
    }

    enum class Medium { any, screen, paper }; // the screen without what isn't printed

    // By the widgets of a page that are seen. Boxes that are ticked read "x".
    std::unordered_map<CosObj, LegibleWords> readWidgets(CosObj page, Medium medium) const;
    // What stands in the places of those widgets, whichever of them says it.
    std::unordered_map<CosObj, LegibleWords> readPlaces(CosObj page, Medium medium) const;

    // By the path of a field in a live form, for each of its places. None where nobody draws that.
    using LiveFields = std::map<std::string, std::vector<LegibleWords>, std::less<>>;
    LiveFields readLive(
        const std::function<bool(const std::string& path)>& isWanted, Medium medium) const;

private:
    LegiblePage draw(CosObj page, Medium medium, std::vector<CosObj>& widgets) const;

    PDDoc document_;
    std::shared_ptr<LegibleFonts> fonts_ = LegiblePage::newFonts();
};

}
