#include "forms/engine/text/text_posn.h"

// The engine lays out no text yet, so every position is in none.

xqTextPosn::Item xqTextPosn::getItemKindAt() const
{
    return Item::end;
}
xqTextAttr xqTextPosn::getAttrAt() const
{
    return {};
}
