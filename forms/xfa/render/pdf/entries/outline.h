#pragma once

#include "pellumo/api/types.h"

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

    // Around each draw, field, area and subform. What fails is logged, and the object has none.
    void beginBookmarks(XFALayoutNodeImpl& node);
    void endBookmarks();
    void forget(); // whatever a pass has left open

private:
    PDBookmark writeBookmark(XFALayoutNodeImpl& node, XFANodeImpl& extras);

    PDFRDriverBase& driver_;
    PDBookmark current_{}; // also: currentBookmark
    std::vector<PDBookmark> levels_; // what was current around each open object
};
