#pragma once

#include "forms/engine/text/model/position.h"
#include "forms/xfa/layout/box/layout_box.h"
#include "pellumo/api/types.h"

#include <optional>

class XFALayoutEnv;

// The laid-out box of an object of an XFA form, by a counted handle. An empty handle is no box, and
// has nothing in it: what stands here may be asked of it. All else goes through `->`.
class XFABoxModel {
public:
    XFABoxModel() = default;
    XFABoxModel(XFABoxModelLayoutImpl* box)
        : box_(box)
    {
    }
    explicit operator bool() const { return static_cast<bool>(box_); }
    XFABoxModelLayoutImpl* get() const { return box_.get(); }
    XFABoxModelLayoutImpl* operator->() const { return box_.get(); }
    XFABoxModelLayoutImpl& operator*() const { return *box_; }
    // Null for a box of another kind.
    template <class Box> Box* as() const { return castObject<Box>(box_.get()); }

    bool hasText() const;
    xqString getFormattedText(const char* format) const; // "plain" or "html"
    xqString getCaptionText(const char* format) const;
    // False when the box has no text content; the positions then stay as they were.
    bool getTextRange(xqTextPosn& start, xqTextPosn& end) const;
    // The distances in points of a field's text from the edges of its widget, when it has them.
    std::optional<FixedRect> getWidgetMargins() const;

private:
    xqRef<XFABoxModelLayoutImpl> box_;
};

// The box that the node's kind and widget ask for, laid out. With a render cache, what the template
// brings may stand for its content. Errors of its first layout pass through.
XFABoxModel CreateXFABoxModel(XFANodeImpl& formNode, XFALayoutEnv& env, bool usesRenderCache);
