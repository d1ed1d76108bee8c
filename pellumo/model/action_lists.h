#pragma once

#include "pellumo/api/types.h"

#include <array>
#include <vector>

// The actions of one trigger of an annotation, as somebody edits them. Other annotations may share
// them, so no stored action is ever changed: the annotation gets new ones.

namespace pellumo::model {

// In the order in which they run, each once. A destination stands for the way to it.
using ActionList = std::vector<CosObj>;

// The trigger is a key of `AA`; "U" is `A`.
ActionList readActionList(CosObj annotation, Atom trigger);
void writeActionList(CosObj annotation, Atom trigger, const ActionList& actions);

// Actions that nothing refers to, and that no file will have as they are.
CosObj newDraftAction(CosDoc document, Atom type);
CosObj draftOfAction(CosDoc document, CosObj action); // without what follows it

// What writeActionList may replace, as it is now.
class ActionEntries {
public:
    explicit ActionEntries(CosObj annotation);
    void swapWithAnnotation();

private:
    CosObj annotation_;
    FixedRect place_;
    std::array<CosObj, 3> values_;
};

}
