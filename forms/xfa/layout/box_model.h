#pragma once

#include "forms/engine/base/xq_string.h"
#include "forms/engine/text/model/position.h"
#include "pellumo/api/types.h"

#include <cstdint>
#include <memory>
#include <optional>

class XFABoxModelImpl;
class piDocumentContext;

// The laid-out box of an object of an XFA form, by a counted handle. An empty handle is no box, and
// has nothing in it.
class XFABoxModel {
public:
    explicit operator bool() const { return box_ != nullptr; }

    bool hasText() const;
    xqString getFormattedText(const char* format) const; // "plain" or "html"
    xqString getCaptionText(const char* format) const;
    // False when the box has no text content; the positions then stay as they were.
    bool getTextRange(xqTextPosn& start, xqTextPosn& end) const;
    // The distances in points of a field's text from the edges of its widget, when it has them.
    std::optional<FixedRect> getWidgetMargins() const;

private:
    std::shared_ptr<XFABoxModelImpl> box_;
};

// The box of a widget in the layout of the document's form. Empty when it has no such widget.
XFABoxModel FindLayoutBoxModel(const piDocumentContext& form, std::uint32_t layoutId);
