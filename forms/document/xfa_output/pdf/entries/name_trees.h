#pragma once

#include "pellumo/api/types.h"

#include <map>
#include <string>
#include <string_view>

// Name trees of documents that other programs may have written, in any order and in pieces.

struct NameTreeEntry {
    CosObj name, value;
};
using NameTreeEntries = std::map<std::string, NameTreeEntry, std::less<>>;

NameTreeEntries ReadNameTree(PDNameTree tree); // nothing for one that isn't valid
CosObj FindNameTreeEntry(PDNameTree tree, std::string_view name); // the null object for none
