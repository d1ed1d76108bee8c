/*
 * Holds the Greek and Hebrew exceptions to the plain script: which foreign characters may stay in
 * their runs, and where a Hebrew mark goes when the font doesn't say.
 */
#include "forms/engine/shaping/scripts/simple_scripts.h"

namespace shaping {

bool WRGreekScript::acceptsChar(char32_t code) const
{
    return isCommonPunctuation(code) || WRScript::acceptsChar(code);
}

bool WRHebrewScript::acceptsChar(char32_t code) const
{
    constexpr char32_t sheqelSign = 0x20AA;
    return isCommonPunctuation(code) || code == sheqelSign || WRScript::acceptsChar(code);
}

MarkPlacement WRHebrewScript::getMarkPlacement(char32_t, char32_t mark) const
{
    switch (mark) {
    case 0x0592:
    case 0x0599:
    case 0x05A9:
    case 0x05AE:
        return MarkPlacement::leftOfBase;
    case 0x05A1:
    case 0x05A6:
    case 0x05C2:
        return MarkPlacement::atLeftEdge;
    case 0x05A0:
    case 0x05C1:
        return MarkPlacement::atRightEdge;
    case 0x059A:
    case 0x059D:
    case 0x05AD:
        return MarkPlacement::rightOfBase;
    case 0x05B9:
        return MarkPlacement::centredOnPen;
    // These three lie within the Hebrew range tested below but are punctuation, not marks, so they
    // must be singled out before the default would centre them.
    case 0x05BE:
    case 0x05C0:
    case 0x05C3:
        return MarkPlacement::none;
    default:
        return CodeRange{0x0590, 0x05C7}.holds(mark) ? MarkPlacement::centred : MarkPlacement::none;
    }
}

}
