#pragma once

#include "pellumo/api/types.h"

#include <cstdint>
#include <unordered_map>
#include <vector>

namespace pellumo::model {

// The pages of a document in their order, found by index and by dictionary. The tree of the file is
// walked once; changes go through here.
class PageTree {
public:
    const std::vector<CosObj>& pages(CosDoc document);
    // -1 for an object that is no page of the document.
    std::int32_t indexOf(CosDoc document, CosObj page);

    // Puts new page dictionaries behind the page of that index, -1 for the front, and sets their
    // Parent.
    void insert(CosDoc document, std::int32_t after, const std::vector<CosObj>& pages);
    void remove(CosDoc document, std::int32_t first, std::int32_t last);

private:
    void read(CosDoc document);

    bool isRead_ = false;
    std::vector<CosObj> pages_;
    std::unordered_map<CosObj, std::int32_t> indexes_;
};

// The entry of the page or its nearest ancestor that has one; the null object when none has it.
CosObj inheritedEntry(CosObj page, Atom key);

}
