#pragma once

#include "pellumo/api/types.h"

#include <unordered_map>
#include <vector>

class PDFRDriverBase;
class XFALayoutNodeImpl;
class XFANodeImpl;

// The bookmarks that a form asks for, nested as its objects are.
class PDFOutline {
public:
    explicit PDFOutline(PDFRDriverBase& driver)
        : driver_(driver)
    {
    }

    // Around each draw, field, area and subform. What fails is logged, and the object has none. One
    // that goes on elsewhere has its bookmarks once, with what it holds there below them.
    void beginBookmarks(XFALayoutNodeImpl& node);
    void endBookmarks();
    void forget(); // whatever a pass has left open

private:
    void addBookmarks(XFANodeImpl& formNode);
    PDBookmark writeBookmark(XFANodeImpl& formNode, XFANodeImpl& extras);

    PDFRDriverBase& driver_;
    PDBookmark current_{}; // below which the next ones go; null for the root
    std::vector<PDBookmark> levels_; // what was current around each open object
    std::unordered_map<const XFANodeImpl*, PDBookmark> known_; // the last one of each object
};
