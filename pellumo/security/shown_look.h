#pragma once

#include "pellumo/api/types.h"

#include <cstddef>
#include <map>
#include <string>
#include <string_view>

namespace pellumo::security {

bool isDrawn(CosObj annotation);
// Other programs round what they write anew.
bool isNear(const FixedRect& one, const FixedRect& other);
bool haveSamePaper(CosObj page, CosObj other); // its size, and what of it is seen

// Tells looks apart by what is drawn, whatever it was drawn from. What many of them share, such as
// fonts, is read once, so nobody may change the document as long as this lives.
class ShownLooks {
public:
    // Who draws fields again embeds the letters of the same fonts anew. No script brings a form a
    // font of its own.
    enum class Fonts : bool { byContent, byName };
    explicit ShownLooks(Fonts fonts = Fonts::byContent)
        : fonts_{fonts}
    {
    }

    std::size_t ofAnnotation(CosObj annotation); // 0 for a hidden one
    // Of one that nobody has drawn yet, what it will be drawn from beside its value.
    std::size_t ofDesign(CosObj annotation);
    // What viewers draw a field from, beside its value, where the file has no look for it: the form
    // has fonts and colours for all its fields.
    std::size_t ofUndrawn(CosObj widget);
    std::size_t ofPage(CosObj page); // with its annotations that are no fields
    // What the page itself says, on whatever paper, also in another revision of its document.
    std::size_t ofContents(CosObj page);
    std::size_t ofComments(CosObj page); // its annotations that are no fields
    // What the page or the form XObject draws, wherever that is placed.
    std::size_t ofDrawing(CosObj drawing);
    std::size_t ofOnlyDrawing(CosObj page); // 0 for one that shows more than one form XObject

private:
    void add(std::string& look, CosObj object);
    void addUsedResources(std::string& look, CosObj resources); // what its text names
    void addFontOfForm(std::string& look, CosObj widget, std::string_view defaultAppearance);

    std::map<CosObj, std::size_t> shared_;
    int depth_ = 0;
    Fonts fonts_;
};

}
