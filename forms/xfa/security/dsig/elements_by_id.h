#pragma once

#include "forms/engine/xml/document.h"

#include <unordered_map>

// What "#name" stands for in the tree of a node and in its document: the element that is registered
// under that identifier or has it as its "Id", as data has without anybody declaring it. The tree
// is read once, at the first question.
class ElementsById {
public:
    explicit ElementsById(const xqNodeImpl& node);

    // Null when there is none, and when there are several: which of them was signed, and which
    // does the form show?
    xqElementImpl* find(xqAtom id);
    bool isTaken(xqAtom id);

private:
    void read();

    xqNode root_;
    xqDocument document_;
    bool isRead_ = false;
    std::unordered_map<xqAtom, xqElement> elements_; // null for several
};
