#pragma once

#include "pellumo/api/types.h"

#include <unordered_map>
#include <utility>
#include <vector>

namespace pellumo::model {

// Copies objects that belong to a page, with all they refer to, each once. It stops where another
// page begins: in another document, a reference to a page that doesn't come along reads as null. Of
// the fields above a widget come their own entries and, as their kids, only what is copied.
class ObjectTransfer {
public:
    explicit ObjectTransfer(CosDoc target);

    // What references to `original` become.
    void map(CosObj original, CosObj copy) { copies_[original] = copy; }

    CosObj copy(CosObj object);

private:
    CosObj begin(CosObj object);
    void fill(CosObj original, CosObj copy);
    void addToParent(CosObj parent, CosObj kid);

    CosDoc target_;
    std::unordered_map<CosObj, CosObj> copies_;
    std::vector<std::pair<CosObj, CosObj>> unfilled_;
};

}
