#pragma once

#include "forms/engine/text/display/line/line_base.h"
#include "forms/engine/text/layout/wrap/wrap_state.h"

// Of emoji and what else is newer than the tables they only say that it is like a letter.
constexpr bool IsStrongLetter(xqCharProps properties)
{
    const xqBidiClass bidiClass = BidiClassOf(properties);
    return bidiClass == xqBidiClass::L || bidiClass == xqBidiClass::R
        || (bidiClass == xqBidiClass::AL
            && properties != static_cast<xqCharProps>(xqLineBreakClass::AL));
}

constexpr bool IsLetterAgainst(bool rightToLeft, xqCharProps properties)
{
    return IsStrongLetter(properties) && (BidiClassOf(properties) == xqBidiClass::L) == rightToLeft;
}

// The scratch line, which holds one block: the text up to and with the next mandatory break. Lines
// are cut from it.
class xqTextWrapLine : public xqTextDispLineBase {
public:
    explicit xqTextWrapLine(xqTextWrapState& state);

    xqTextWrapState& getWrapState() const { return state_; }
    bool wrapNextBlock(); // false when the pass is over
    void measureAndShape();
    bool isBounded() const; // or else it is never wrapped
    // The text's, where a line has another one with a font that has the character.
    const xqTextAttr* getOwnAttrAt(std::size_t index) const;

private:
    bool needsTextBefore(const xqTextWrapPoint::Context&) const;
    bool wrapPiece(xqTextWrapPoint point);
    // These answer false when it has too many characters.
    bool fetchBlock();
    bool fetch(xqTextPosnBase end, std::size_t count, bool endsText, std::size_t limit = textEnd);
    void measureBlock();
    bool needsWidths() const;

    xqTextWrapState& state_;
};
