#pragma once

#include "forms/engine/text/edit/editor.h"
#include "pellumo/api/types.h"

#include <deque>
#include <functional>
#include <set>

// Finds the misspelled words of a text while somebody edits it: at once around what is typed, and
// the rest, word by word, while the host is idle.
class TextSpelling {
public:
    // Edits keep the order of positions, so the set stays sorted.
    struct ByStart {
        using is_transparent = void;
        static std::size_t startOf(const xqTextRange& range) { return range.getStart().getIndex(); }
        static std::size_t startOf(std::size_t index) { return index; }
        bool operator()(const auto& a, const auto& b) const { return startOf(a) < startOf(b); }
    };
    using Suspects = std::multiset<xqTextRange, ByStart>;

    // The editor's owner draws the marks. It is told of each word that was found later than its
    // text was drawn, and of those that may have got or lost their mark with a change.
    struct Marks {
        std::function<void(const xqTextRange& word)> add;
        std::function<void(const xqTextRange& word)> redraw;
    };
    TextSpelling(const xqTextEditor& editor, ViewDoc document, Marks marks);
    ~TextSpelling();
    TextSpelling(const TextSpelling&) = delete;

    void start();
    void stop(); // and finds nothing any more; what is marked stays so
    void recheck(); // all of it
    bool isOn() const { return isOn_; }

    const Suspects& getSuspects() const { return suspects_; }
    bool hasSuspectAt(const xqTextRange& word) const { return suspects_.contains(word); }
    const xqTextRange* findSuspectAround(std::size_t index) const; // or null
    // A misspelled word isn't marked while it is being typed.
    bool isMarked(const xqTextRange& suspect) const
    {
        return pendingWord_.isEmpty() || !isCaretIn(suspect);
    }
    void flushPendingWord();

    // Before a change, and after it: in the words that the range touches.
    void forget(xqTextRange range);
    void check(xqTextRange range, bool isTyped);

    void forEachRange(const std::function<void(const xqTextRange&)>& visit) const; // that it keeps

private:
    void stopChecking();
    bool isCaretIn(const xqTextRange& word) const;
    void queue(const xqTextRange& range);
    std::optional<xqTextRange> findMisspelling(const xqTextRange& scan) const;
    std::optional<xqTextRange> askSpeller(const xqTextRange& scan) const;
    std::vector<xqTextRange> checkNextWord(xqTextRange& pending) const;
    void dropPendingWord();
    static void checkWhileIdle(void* self);
    static void pendingWordTimer(void* self);

    const xqTextEditor& editor_;
    const ViewDoc document_;
    const Marks marks_;
    bool isOn_ = false;
    Suspects suspects_;
    xqTextRange pendingWord_; // attached while its timer runs
    std::deque<xqTextRange> pendingChecks_; // the idle routine is registered while there are any
};

// What stands of a range in one line.
struct LinePiece {
    const xqTextPosnBase& from;
    const xqTextPosnBase& to;
};
void ForEachLineOf(const xqTextRange& range, const std::function<void(LinePiece)>& visit);
