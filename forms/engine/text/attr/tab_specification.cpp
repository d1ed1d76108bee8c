/*
 * Reads a list of tab stops from text and writes it back in a form that can be read again. Parsing
 * goes in two steps: TokenizeTabSpec builds a tree of words from the parentheses, then
 * InterpretTabSpec walks the words under the root and gathers alignment and leader until a
 * position completes a stop. The list is changed after both, so a text that the first step refuses
 * leaves it alone. Writing follows the same order of words, with the position last.
 */
#include "forms/engine/text/attr/tab_list.h"

#include <algorithm>
#include <optional>

namespace {

using Leader = xqTextTab::Leader;

// Each in the order of its enumeration.
constexpr std::string_view alignmentWords[]
    = {"left", "center", "right", "decimal", "after", "before"};
constexpr std::string_view ruleStyleWords[] = {"none", "solid", "dotted", "dashed"};
constexpr std::string_view leaderAlignmentWords[] = {"none", "page"};

template <class Value> std::string_view wordOf(std::span<const std::string_view> words, Value value)
{
    const auto index = static_cast<std::size_t>(value);
    return index < words.size() ? words[index] : "";
}

// A word, with those in the parentheses behind it.
struct xqTabSpecToken {
    bool is(std::string_view keyword) const { return text.compareNoCase(keyword) == 0; }
    template <class Value> std::optional<Value> among(std::span<const std::string_view> words) const
    {
        for (std::size_t index = 0; index < words.size(); ++index) {
            if (is(words[index]))
                return static_cast<Value>(index);
        }
        return std::nullopt;
    }

    xqString text;
    std::size_t parent = 0;
    std::vector<std::size_t> children;
};
// Tokens name each other by their indexes, so that any depth is safe. The first is the root.
using Tokens = std::vector<xqTabSpecToken>;

std::optional<Tokens> TokenizeTabSpec(std::string_view specification)
{
    Tokens tokens(1);
    // The token that the next word goes beside, or goes under while isChildNext is true. It starts
    // at the root, so that the first word becomes a child of it.
    std::size_t current = 0;
    bool isChildNext = true;
    std::optional<xqString> word;
    const auto endWord = [&] {
        if (!word)
            return true;
        // A word can have one group of words only: in "leader (dots) (page)" the second is
        // refused, as leader already has a child.
        if (isChildNext && !tokens[current].children.empty())
            return false;
        const std::size_t parent = isChildNext ? current : tokens[current].parent;
        current = tokens.size();
        tokens[parent].children.push_back(current);
        tokens.push_back({*std::exchange(word, std::nullopt), parent});
        isChildNext = false;
        return true;
    };

    char quote = 0;
    bool quoteBeganWord = false;
    bool isEscaped = false;
    for (const char c : specification) {
        if (std::exchange(isEscaped, false)) {
            (word ? *word : word.emplace()).appendChar(c);
        } else if (c == '\\') {
            isEscaped = true;
        } else if (quote && c == quote) {
            quote = 0;
        } else if (!quote && (c == '"' || c == '\'')) {
            quote = c;
            // A quote at the start makes a word even if nothing follows, so '' is an empty word,
            // while in a'b c' it only joins more text to the word.
            quoteBeganWord = !word;
            if (!word)
                word.emplace();
        } else if (!quote && (c == ' ' || c == '(' || c == ')')) {
            if (!endWord())
                return std::nullopt;
            if (c == '(') {
                isChildNext = true;
            } else if (c == ')') {
                // Empty parentheses have not gone down.
                if (!std::exchange(isChildNext, false))
                    current = tokens[current].parent;
                // The root here means a closing parenthesis without a word that owns the group, as
                // in "left )" or "(left)".
                if (current == 0)
                    return std::nullopt;
            }
        } else {
            (word ? *word : word.emplace()).appendChar(c);
        }
    }
    // An open quote at the end drops the word it began but keeps one that it came in the middle
    // of: 'abc gives nothing, ab'c gives abc.
    if (quote && quoteBeganWord)
        word.reset();
    return endWord() ? std::optional(std::move(tokens)) : std::nullopt;
}

const xqTabSpecToken* childOf(const Tokens& tokens, const xqTabSpecToken& token, std::size_t index)
{
    return index < token.children.size() ? &tokens[token.children[index]] : nullptr;
}

void readLeaderKind(const Tokens& tokens, const xqTabSpecToken& kind, xqTextTab& stop)
{
    const xqTabSpecToken* first = childOf(tokens, kind, 0);
    if (kind.is("dots")) {
        stop.setLeaderKind(Leader::Kind::dots);
    } else if (kind.is("use-content") || kind.is("useContent")) {
        stop.setLeaderKind(Leader::Kind::content);
        stop.setLeaderContent(first ? first->text : xqString::getSpace());
    } else if (kind.is("rule")) {
        stop.setLeaderKind(Leader::Kind::rule);
        if (first) {
            stop.setLeaderRuleStyle(
                first->among<Leader::RuleStyle>(ruleStyleWords).value_or(Leader::RuleStyle::solid));
        }
        const xqTabSpecToken* second = childOf(tokens, kind, 1);
        xqTextMeasure thickness;
        if (second && thickness.parse(second->text, xqTextMeasure::anyKind, MeasureUnit::point)
            && !thickness.isNegative())
            stop.setLeaderRuleThickness(thickness);
    } else {
        stop.setLeaderKind(Leader::Kind::space);
    }
}

void readLeader(
    const Tokens& tokens, const xqTabSpecToken& clause, bool acceptLeaders, xqTextTab& stop)
{
    // The words count by their place: kind, mode, width. In "dots page 5pt" each is found where
    // it's expected, while in "dots 5pt" the 5pt is read as the mode and gives none.
    std::size_t next = 0;
    if (acceptLeaders && !clause.children.empty())
        readLeaderKind(tokens, *childOf(tokens, clause, next++), stop);
    if (const xqTabSpecToken* mode = childOf(tokens, clause, next++))
        stop.setLeaderAlignment(
            mode->is("page") ? Leader::Alignment::page : Leader::Alignment::none);
    xqTextMeasure width;
    if (const xqTabSpecToken* word = childOf(tokens, clause, next); word && width.parse(word->text))
        stop.setLeaderPatternWidth(width);
}

std::vector<xqTextTab> InterpretTabSpec(
    const Tokens& tokens, bool acceptLeaders, xqTextTab& interval)
{
    std::vector<xqTextTab> stops;
    const xqTextTab fresh({}, TabAlignment::after);
    xqTextTab stop = fresh;
    bool isInterval = false;
    // For "interval left 0.5in right leader (dots page) 3in", 0.5in completes the interval and 3in
    // a right stop with dots. Words after the last position are lost, and unknown words are
    // skipped.
    for (const std::size_t index : tokens.front().children) {
        const xqTabSpecToken& token = tokens[index];
        if (const auto alignment = token.among<TabAlignment>(alignmentWords)) {
            stop.setAlignment(*alignment);
        } else if (token.is("interval")) {
            isInterval = true;
        } else if (token.is("leader")) {
            readLeader(tokens, token, acceptLeaders, stop);
        } else if (xqMeasurement position;
                   token.text.view().find_first_of("0123456789") != std::string_view::npos
                   && position.parse(token.text)) {
            stop.setPosition(position);
            // A position of 0 or less makes no stop, but still uses up the alignment, leader and
            // interval mark gathered for it.
            if (position.getValue() > 0)
                (isInterval ? interval : stops.emplace_back()) = stop;
            stop = fresh;
            isInterval = false;
        }
    }
    return stops;
}

xqString formatLeaderKind(const Leader& leader)
{
    constexpr std::int32_t precision = 6;
    if (leader.kind == Leader::Kind::dots)
        return "dots"_xq;
    if (leader.kind == Leader::Kind::rule) {
        return xqString("rule (")
            .append(wordOf(ruleStyleWords, leader.ruleStyle))
            .append(" ")
            .append(FormatTextMeasure(leader.ruleThickness, precision))
            .append(")");
    }
    xqString content = leader.content;
    // Backslashes go first, since those put before quotes would otherwise be doubled: a'b becomes
    // a\'b.
    content.replaceAll("\\", "\\\\").replaceAll("'", "\\'");
    return xqString("use-content ('").append(content).append("')");
}

}

bool xqTextTabList::parse(const xqString& specification, bool acceptLeaders, bool merge)
{
    const std::optional<Tokens> tokens = TokenizeTabSpec(specification);
    if (!tokens)
        return false;
    // Position 0 stands for no interval, so without merging a text that names none leaves the list
    // without one.
    xqTextTab interval = merge && hasDefaultStops() ? interval_ : xqTextTab();
    std::vector<xqTextTab> stops = InterpretTabSpec(*tokens, acceptLeaders, interval);

    if (!merge)
        clear();
    // This comes after clear, which brings the half-inch interval back.
    if (interval.getPosition().getValue() > 0)
        interval_ = interval;
    else
        clearDefaultStop(true);
    // In order, each is added at the end.
    std::stable_sort(stops.begin(), stops.end(), [](const xqTextTab& a, const xqTextTab& b) {
        return a.getPosition().getValueIn(MeasureUnit::point)
            < b.getPosition().getValueIn(MeasureUnit::point);
    });
    // The sort is stable, so of two stops at the same position the later one in the text wins:
    // "left 1in right 1in" gives a right stop.
    for (const xqTextTab& stop : stops)
        addStop(stop);
    return true;
}

xqString xqTextTabList::toString(bool includeInterval) const
{
    xqString text = xqString::getEmpty();
    if (includeInterval && hasDefaultStops())
        text.append("interval ").append(FormatTabStop(interval_));
    for (const xqTextTab& stop : stops_)
        text.append(text.isEmpty() ? "" : " ").append(FormatTabStop(stop));
    return text;
}

xqString FormatTabStop(const xqTextTab& stop)
{
    xqString text(wordOf(alignmentWords, stop.getAlignment()));
    if (stop.getLeaderKind() != Leader::Kind::space) {
        // There is a leader here, as without one the kind is space.
        const Leader& leader = *stop.getLeader();
        text.append(" leader (").append(formatLeaderKind(leader));
        // Written even when it's none, because readLeader looks for the width behind it.
        text.append(" ").append(wordOf(leaderAlignmentWords, leader.alignment));
        if (!leader.patternWidth.isZero())
            text.append(" ").append(FormatTextMeasure(leader.patternWidth, 6));
        text.append(")");
    }
    return text.append(" ").append(stop.getPosition().format(3));
}
