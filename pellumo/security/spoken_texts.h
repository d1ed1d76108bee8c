#pragma once

#include "pellumo/api/types.h"

#include <cstdint>
#include <string>
#include <unordered_set>
#include <vector>

namespace pellumo::security {

// What the tags of a revision have a screen reader tell, in its order: the content of pages,
// annotations, and texts in the place of pictures and words.
class SpokenTexts {
public:
    explicit SpokenTexts(CosDoc document);

    // Whether a later revision has them told otherwise on these pages of this one. Further pages
    // have tags of their own, and annotations come and go with theirs.
    bool areChangedIn(const SpokenTexts& later, const std::vector<CosObj>& pages) const;

private:
    struct Part {
        std::string text; // tells it apart from others
        std::int32_t page; // 0 where nobody says
        bool isAnnotation;
    };
    void add(CosObj element, std::int32_t page, int depth);

    std::vector<Part> parts_;
    std::unordered_set<CosObj> seen_;
};

}
