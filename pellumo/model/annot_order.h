#pragma once

#include "pellumo/api/types.h"

#include <cstdint>
#include <unordered_map>
#include <vector>

namespace pellumo::model {

// Where the annotations of a page stand in its Annots array. Thousands of them can be looked up,
// added at the end and taken away one by one without walking the array for each.
class AnnotOrder {
public:
    // -1 when the array doesn't hold it. Others may have added, removed or moved annotations.
    std::int32_t indexOf(CosObj annots, CosObj annotation);

    void added(CosObj annotation);
    void removed(CosObj annotation);

private:
    void read(CosObj annots);
    std::int32_t countBefore(std::size_t slot) const;
    void change(std::size_t slot, std::int32_t difference);

    CosObj array_ = nullptr;
    std::int32_t length_ = 0;
    std::unordered_map<CosObj, std::size_t> slots_;
    // How many annotations are left in the slots, summed up as a binary indexed tree.
    std::vector<std::int32_t> counts_;
};

}
