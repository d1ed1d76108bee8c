#pragma once

#include <cstddef>
#include <cstdint>

class xqTextWrapState;

// A line that is never wrapped may grow very long. It is then laid out in pieces, which stand side
// by side and look like one line, so that a key shapes only the piece that it is typed into.
enum class xqTextLineCutting : std::uint8_t {
    none, // it is one piece
    oneWay, // no letter runs against the paragraph's direction
    mixed, // some do: it is cut where both sides go the paragraph's way, and outside of brackets
};

// Where the piece ends that starts at the pass's position: at the end of the stream, or where
// nothing before bears on how the text behind it looks. Old pieces are kept as far as that goes.
struct xqTextPieceEnd {
    std::size_t index = 0;
    // What the text allows. When that isn't how the line is cut, there is no end.
    xqTextLineCutting cutting = xqTextLineCutting::none;
};
xqTextPieceEnd FindPieceEnd(const xqTextWrapState& state);

inline constexpr std::size_t longestPiece = 128; // but for text that can't be cut
