#pragma once

#include "forms/engine/text/layout/wrap/hyphen_choices.h"

#include <optional>
#include <span>

class xqTextAttr;
class xqTextTabTracker;
class xqTextWrapLine;
enum class xqTextBreakKind : std::uint8_t;

// The lengths count what a reader takes for one character.
struct xqTextHyphenParams {
    xqTextHyphenParams() = default;
    explicit xqTextHyphenParams(const xqTextAttr& attr);

    std::uint32_t level = 0;
    std::size_t minimumWord = 7;
    std::size_t minimumPrefix = 3;
    std::size_t minimumSuffix = 3;
    bool excludesInitialCapital = false;
    bool excludesAllCapitals = false;
};

// Hyphenates the words of one block that don't fit: in the scratch line such a word becomes its
// first piece with a hyphen, and the rest. Without a dictionary nothing happens.
class xqTextWordBreaker {
public:
    // No dictionary knows longer words, and the ways to break one grow by the square.
    static constexpr std::size_t longestWord = 200;
    // Each word that is broken moves the rest of its block, so longer ones aren't hyphenated.
    static constexpr std::size_t longestBlock = 20'000;

    struct Overflow {
        std::size_t start; // of what is behind the last opportunity to break
        float room; // for that
        float availableWidth; // of a whole line
        bool isAloneOnLine;
    };

    xqTextWordBreaker(xqTextWrapLine& line, const xqTextAttr& paragraph);

    bool isBeforeSplit() const { return state_ == State::beforeSplit; }
    // Whether the line must end before that character, which wrapping has come to.
    bool checkSplit(std::size_t index);
    // True when it has rewritten the word, and the break flags with it. Else `kind` may tell why
    // the line ends here.
    bool hyphenate(const Overflow& overflow, std::span<std::uint8_t>& flags, xqTextTabTracker& tabs,
        xqTextBreakKind& kind);

private:
    enum class State { idle, beforeSplit, inRest };
    struct Span {
        std::size_t start = 0;
        std::size_t length = 0;
        std::size_t end() const { return start + length; }
    };

    void reset();
    bool isLastWordThatFits(const Overflow& overflow, std::span<const std::uint8_t> flags) const;
    std::optional<Span> findWord(std::size_t start, std::span<const std::uint8_t> flags) const;
    bool collectPoints(Span word);
    std::optional<std::u32string> chooseAlternative(Span word, const Overflow& overflow);
    void makeTrialLine(xqTextWrapLine& trial, Span source, std::u32string_view text) const;
    void mapTrialLine(xqTextWrapLine& trial, Span source) const;
    void rewrite(Span word, const std::u32string& rest, std::span<std::uint8_t>& flags);

    xqTextWrapLine& line_;
    const xqTextHyphenParams params_;
    const xqString locale_;
    State state_ = State::idle;
    xqRef<xqTextHyphenNode> current_; // the root, or the piece that is in use
    Span rest_;
};

bool HasAtLeastClusters(std::size_t count, const xqString& text);
// The host's services for the last locale are kept, until the plug-in is unloaded.
void ReleaseHyphenationServices();
