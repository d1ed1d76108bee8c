#pragma once

#include "forms/engine/base/xq_string.h"
#include "forms/engine/text/text_posn.h"

#include <memory>

class XFABoxModelImpl;

// The laid-out box of an object of an XFA form, by a counted handle. An empty handle is no box, and
// has nothing in it.
class XFABoxModel {
public:
    explicit operator bool() const { return box_ != nullptr; }

    bool hasText() const;
    xqString getFormattedText(const char* format) const; // "plain" or "html"
    // False when the box has no text content; the positions then stay as they were.
    bool getTextRange(xqTextPosn& start, xqTextPosn& end) const;

private:
    std::shared_ptr<XFABoxModelImpl> box_;
};
