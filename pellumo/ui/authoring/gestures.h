#pragma once

#include "pellumo/api/authoring.h"
#include "pellumo/view/call_out.h"

#include <functional>
#include <span>

// What the person does with the pointer in the layout of form-edit mode, in the coordinates of the
// pages. What can't be done throws Refused.

namespace pellumo::ui {

// Drags with a tool, or clicks for a box without an area. What is made becomes the selection.
PDAnnot drawAnnot(ViewDoc document, Atom tool, std::int32_t page, const FixedRect& box);

// Drags the selection until its top left corner, as the person sees it, lies at the point.
void moveSelection(ViewDoc document, const FixedPoint& corner);
// Drags the handles of the one annotation that is selected.
void resizeSelection(ViewDoc document, const FixedRect& rect);

// All that handlers do while it lives is one step of the undo list. Its title names the deed as one
// to several fields; without a deed, a handler's record tells the title.
class Gesture {
public:
    Gesture(ViewDoc document, const char* deed);
    ~Gesture();
    Gesture(const Gesture&) = delete;
    Gesture& operator=(const Gesture&) = delete;

private:
    view::CallScope scope_;
    ViewDoc document_;
    const char* deed_;
};

// Has the handler of each annotation change it, on its own page. False when one of them didn't.
using AnnotChange = std::function<bool(AuthoringHandlerRecord*, PDAnnot, PageView)>;
bool changeEach(ViewDoc document, std::span<const PDAnnot> annotations, const AnnotChange& change);

FixedRect enclosingRect(const FixedRect& one, const FixedRect& other);

}
