#pragma once

#include "forms/engine/text/text_attr.h"

#include <memory>

class xqTextPosnImpl;

// A place in a text of the engine, which stays at its characters when the text changes. One that
// was never set is in no text.
class xqTextPosn {
public:
    explicit operator bool() const { return position_ != nullptr; }

    enum class Item { end = 0, character = 1, paragraphBreak = 4 };
    Item getItemKindAt() const; // of what follows
    xqTextAttr getAttrAt() const;

private:
    std::shared_ptr<xqTextPosnImpl> position_;
};
