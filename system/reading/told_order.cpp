/*
 * Rates an order in which the texts and stops of a page are told, by whether somebody who hears
 * them one after the other learns what each stop is for. The constructor finds the texts that may
 * name each stop; judge() then walks through an order and gives a cost for each line and stop. For
 * two blocks beside each other, cutsName() tells whether a split parts a stop from its name,
 * countJumps() charges for changes of side, and sumWithin() adds up the costs in both. Lines and
 * stops share one numbering: below firstStop_ are lines, from there on stops.
 */
#include "system/reading/told_order.h"

#include "system/reading/reading_order.h"

#include <algorithm>
#include <cmath>
#include <functional>
#include <limits>
#include <set>
#include <utility>

namespace os {
namespace {

// Stands for a name that is missing or not heard. It lies so far above the dearest name, 1.05,
// that the difference in judgeStop() reaches its cap of 1: 3 - 1.05 = 1.95.
constexpr double unknown = 3;

// As "5.00" and "12 EUR", which are the price of what a row is for. A link has no words.
bool isAmount(const std::string& words)
{
    // Without a blank, find_last_of() gives npos, which min() turns into the whole length. "12
    // EUR" is cut at 2, and the unit with its blank has 6 - 2 = 4 characters, the longest that
    // passes; "12 Euro" has five and does not.
    const std::size_t unit = std::min(words.find_last_of(' '), words.size());
    const std::string number = words.substr(0, unit);
    return !words.empty() && !hasLetters(number, false)
        && (unit == words.size() || (hasLetters(number) && words.size() - unit <= 4));
}

bool startsNear(const FixedRect& one, const FixedRect& other, double distance)
{
    return isAboveOrBelow(one, other) || isNear(one.left, other.left, distance);
}

}

// The loops build on each other. findNames() needs the places, words and kinds of the whole page,
// toHead compares the names of different stops, and findQuestion() reads isBehindBox_ for other
// stops, so it can't run while names are still being found.
OrderJudge::OrderJudge(const PageTexts& texts, const std::vector<TabStop>& stops)
    : lineOf_(texts.places.size())
{
    std::vector<double> heights;
    for (const PageLine& line : joinTexts(texts.places, stops)) {
        words_.emplace_back();
        for (const std::size_t text : line.texts)
            words_.back() += texts.words[text];
        for (const std::size_t text : line.texts)
            lineOf_[text] = places_.size();
        // Unlike a dash between two fields, or a currency; a link has no words
        isName_.push_back(words_.back().empty() || hasLetters(words_.back()));
        places_.push_back(line.place);
        heights.push_back(heightOf(line.place));
    }
    firstStop_ = places_.size();
    if (!heights.empty())
        height_ = medianOf(std::move(heights));
    for (const TabStop& stop : stops) {
        places_.push_back(stop.place);
        kinds_.push_back(stop.kind);
    }
    isBehindBox_.resize(firstStop_);
    for (std::size_t stop = 0; stop < stops.size(); ++stop) {
        names_.push_back(findNames(firstStop_ + stop));
        // Set for the words behind a field as well, since findNames() may fill in behind for other
        // kinds than boxes.
        if (names_.back().behind)
            isBehindBox_[*names_.back().behind] = true;
    }
    for (std::size_t stop = 0; stop < stops.size(); ++stop) {
        Names& names = names_[stop];
        // Another stop in the same column, with the same text above but a different one at its
        // left. The text above is then the head of a column, and the left one tells the rows
        // apart.
        const auto isInColumn = [&](const TabStop& other) {
            const Names& next = names_[static_cast<std::size_t>(&other - stops.data())];
            return next.above == names.above && next.left != names.left
                && isNear(other.place.left, stops[stop].place.left, height_ / 2);
        };
        // Such a head costs at least 1.05, so hearing it alone does not name the stop. If the
        // caption at the left has a cost of 0 and is not heard, judgeStop() gets 1.05 - 0, which
        // it caps at 1.
        names.toHead = names.left && names.above && std::ranges::any_of(stops, isInColumn)
            ? std::max(names.toAbove, 1.05)
            : names.toAbove;
    }
    for (std::size_t stop = 0; stop < stops.size(); ++stop)
        if (names_[stop].behind && kinds_[stop] == TabStop::Kind::box)
            names_[stop].question = findQuestion(firstStop_ + stop);
}

bool OrderJudge::isInLine(std::size_t one, std::size_t other) const
{
    // A text goes first into isBeside() whichever way a text and a stop are passed, so that pair
    // has one answer in both orders. For two stops it is enough that one of them does not miss the
    // other.
    return one < firstStop_ ? isBeside(places_[one], places_[other])
                            : (other < firstStop_ ? isBeside(places_[other], places_[one])
                                                  : missOf(places_[one], places_[other]) == 0
                                        || missOf(places_[other], places_[one]) == 0);
}

// Whether a text stands twice in its line, as where two people are asked the same, each time right
// before a field, and the other one behind no box.
bool OrderJudge::isCaptionAgain(std::size_t text) const
{
    // With isBehind set, looks for a stop of this kind to the right of the text, otherwise for one
    // to its left, in its line and less than four line heights away.
    const auto hasBeside = [&](std::size_t one, TabStop::Kind kind, bool isBehind) {
        for (std::size_t i = firstStop_; i < places_.size(); ++i) {
            const FixedRect &left = places_[isBehind ? one : i],
                            &right = places_[isBehind ? i : one];
            if (kinds_[i - firstStop_] == kind && isInLine(one, i) && left.left < right.left
                && double(right.left) - left.right < 4 * height_)
                return true;
        }
        return false;
    };
    const auto isCaption
        = [&](std::size_t one) { return hasBeside(one, TabStop::Kind::field, true); };
    for (std::size_t i = 0; i < firstStop_; ++i)
        if (i != text && words_[i] == words_[text]
            && isNear(places_[i].top, places_[text].top, height_ / 2)
            && !hasBeside(i, TabStop::Kind::box, false) && isCaption(i) && isCaption(text))
            return true;
    return false;
}

OrderJudge::Names OrderJudge::findNames(std::size_t stop) const
{
    Names names;
    const FixedRect& place = places_[stop];
    const bool isBox = kinds_[stop - firstStop_] == TabStop::Kind::box;
    std::optional<std::size_t> before, behind; // in the line
    for (std::size_t i = 0; i < places_.size(); ++i) {
        const FixedRect& one = places_[i];
        if (i == stop)
            continue;
        // before and behind take whatever is nearest in the line, stops as well, while left takes
        // names alone. before and left differ when another stop stands between the caption and
        // this one, and toLeft is set from that below.
        if (isInLine(i, stop)) {
            if (one.left < place.left) {
                if (!before || one.left > places_[*before].left)
                    before = i;
                if (i < firstStop_ && isName_[i]
                    && (!names.left || one.left > places_[*names.left].left))
                    names.left = i;
            } else if (!behind || one.left < places_[*behind].left) {
                behind = i;
            }
        } else if (i < firstStop_ && isName_[i] && middleOf(one) > middleOf(place)
            && startsNear(one, place, height_)
            && (!names.above || one.bottom < places_[*names.above].bottom)) {
            // Heights grow upwards, so the lowest bottom among the texts above is the nearest one.
            // There is no limit to the distance here; toAbove makes up for it later.
            names.above = i;
        } else if (i < firstStop_ && isName_[i] && middleOf(one) < middleOf(place)
            && startsNear(one, place, height_) && double(place.bottom) - one.top < 2 * height_
            && (!names.below || one.top > places_[*names.below].top)) {
            // Unlike a text above, which may head a long column, this one has to begin less than
            // two line heights below the stop.
            names.below = i;
        }
    }
    if (names.left && isAmount(words_[*names.left])) { // the price of what stands before it
        // For "Ticket", "5.00" and a field in one line, this goes one step further left and takes
        // "Ticket". If a stop stands before the price, the price stays the name.
        std::optional<std::size_t> next;
        for (std::size_t i = 0; i < places_.size(); ++i)
            if (places_[i].left < places_[*names.left].left && isInLine(i, stop)
                && (!next || places_[i].left > places_[*next].left))
                next = i;
        if (next && *next < firstStop_)
            names.left = next;
    }
    // The rightmost text whose middle is within a line height of the stop's top is taken. before
    // is set along with left, because the next test reads *before and relies on it being there
    // whenever left is.
    if (!before) // it may be a little lower than its caption
        for (std::size_t i = 0; i < firstStop_; ++i)
            if (isName_[i] && places_[i].right < place.left + height_ / 2
                && std::abs(middleOf(places_[i]) - place.top) < height_
                && (!names.left || places_[i].left > places_[*names.left].left))
                names.left = before = i;
    if (names.left && before != names.left && *before >= firstStop_) {
        // A caption beyond another stop counts for less the wider the gap to that stop is. Up to 2
        // line heights cost 0.05, 4 cost 0.05 + 0.15 * 2 = 0.35, and the cap leaves 0.85 at most,
        // still less than the 1.05 of a distant head.
        const double gap = (double(place.left) - places_[*before].right) / height_;
        names.toLeft = 0.05 + std::min(0.15 * std::max(gap - 2, 0.0), 0.8);
    }
    if (names.above) {
        // A head of a column tells nothing of the row.
        const double gap = (double(places_[*names.above].bottom) - place.top) / height_;
        // A text right above is nearly as good as a caption. Further up it costs 0.3 if nothing
        // stands at the left, but 1.05 beside a caption, more than toLeft can reach, so that the
        // caption remains the best name.
        names.toAbove = gap < 1.5 ? 0.05 : names.left ? 1.05 : 0.3;
    }
    const bool hasOwn = (names.left && names.toLeft == 0) || (names.above && names.toAbove < 0.1);
    // Cells of one row have about the same height: 10 beside 15 passes, 10 beside 17 does not.
    if (before && *before >= firstStop_ && heightOf(places_[*before]) < 1.6 * heightOf(place)
        && heightOf(place) < 1.6 * heightOf(places_[*before]))
        names.next = before;
    // A stop without a name of its own, close behind another, depends on that one; judgeStop()
    // adds 0.5 when it is not the last stop told before.
    if (!hasOwn && before && *before >= firstStop_
        && double(place.left) - places_[*before].right < 1.5 * height_)
        names.before = before;
    // Set for a stop that begins its line and is low enough for a row. It may get its name through
    // what stands behind it.
    if (!before && behind && heightOf(place) < 2.5 * height_)
        names.follower = behind;
    if (behind && *behind < firstStop_) {
        const FixedRect& text = places_[*behind];
        const double gap = double(text.left) - place.right;
        // Whether the text is rather the caption of a stop further right. That stop may be as far
        // from the text as this one is, or 1.5 line heights if that is more.
        const auto hasOwn = [&] {
            for (std::size_t i = firstStop_; i < places_.size(); ++i)
                if (places_[i].left > text.left && isInLine(*behind, i)
                    && double(places_[i].left) - text.right < std::max(gap, 1.5 * height_))
                    return true;
            return false;
        };
        // Others begin their line.
        const auto first = std::ranges::min_element(places_, {}, [&](const FixedRect& one) {
            // Items outside the line get the greatest left edge, so the minimum is what begins
            // this line. If that is a text, the line starts with a caption, and a field in it
            // takes no name from behind.
            return isInLine(static_cast<std::size_t>(&one - places_.data()), stop)
                ? one.left
                : std::numeric_limits<Fixed>::max();
        });
        const bool isNearest = first - places_.begin() >= static_cast<std::ptrdiff_t>(firstStop_);
        // A box takes words from up to four line heights away. Another stop takes them from 1.5,
        // and just when a stop begins the line, the text is no caption of a later stop and no name
        // is right above.
        if (gap < (isBox ? 4 : 1.5) * height_ && isName_[*behind]
            && (isBox ? !isCaptionAgain(*behind)
                      : (isNearest && !hasOwn() && !(names.above && names.toAbove < 0.1))))
            names.behind = behind;
    }
    return names;
}

// What stands before a row of boxes.
std::optional<std::size_t> OrderJudge::findQuestion(std::size_t box) const
{
    // Passed over in the search to the left: other boxes of the row, and the words behind them.
    const auto isNone = [&](std::size_t i) {
        return i < firstStop_ ? isBehindBox_[i] : kinds_[i - firstStop_] == TabStop::Kind::box;
    };
    // Other answers below each other have it above them.
    for (std::size_t stop = 0; stop < names_.size(); ++stop) {
        const FixedRect& other = places_[firstStop_ + stop];
        // The loop meets the box itself too, whose words equal its own and so do not end the
        // search. Neither does a column of boxes that all say "Yes", where each row has a question
        // of its own.
        if (names_[stop].behind && kinds_[stop] == TabStop::Kind::box
            && isNear(other.left, places_[box].left, height_ / 2)
            && isNear(other.top, places_[box].top, 2.5 * height_)
            && words_[*names_[stop].behind] != words_[*names_[box - firstStop_].behind])
            return std::nullopt;
    }
    std::optional<std::size_t> found;
    for (std::size_t i = 0; i < places_.size(); ++i)
        if (places_[i].left < places_[box].left && isInLine(i, box) && !isNone(i)
            && (!found || places_[i].left > places_[*found].left))
            found = i;
    // If the nearest thing left over is a stop, there is no question, even with a text further
    // left.
    return found && *found < firstStop_ ? found : std::nullopt;
}

bool OrderJudge::isRightBelow(std::size_t one, std::size_t upper) const
{
    return isNear(places_[upper].bottom, places_[one].top, 0.4 * height_)
        && isNear(places_[upper].left, places_[one].left, 2 * height_);
}

// Whether a person passes one stop to the next, in a row or a column.
bool OrderJudge::isOnWay(std::size_t one, std::size_t next) const
{
    if (isInLine(one, next))
        return places_[one].left < places_[next].left;
    const Names& names = names_[one - firstStop_];
    const bool hasOwn = names.left && names.toLeft == 0; // and so it is in no table
    // A cell higher up is on the way wherever it stands, but a stop with its own caption must also
    // share the column.
    return middleOf(places_[one]) > middleOf(places_[next])
        && (!hasOwn || isAboveOrBelow(places_[one], places_[next]));
}

// The texts that are heard right before a stop, or before the others of its row.
std::vector<std::size_t> OrderJudge::findTextsBefore(
    const std::vector<std::size_t>& told, std::size_t i) const
{
    // Filled from the stop backwards, so texts.back() is the one told earliest so far.
    std::vector<std::size_t> texts;
    // A text told more than once, or told right before a stop that has it above, counts as the
    // head of a column repeated for a row. k is below i here, so told[k + 1] exists.
    const auto isHeadAgain = [&](std::size_t k) {
        return std::ranges::count(told, told[k]) > 1
            || (told[k + 1] >= firstStop_ && names_[told[k + 1] - firstStop_].above == told[k]);
    };
    std::size_t k = i;
    // Moves k back over what does not part a name from its stop: stops on the way, texts that name
    // nothing, and words behind boxes further left in the row. The stop's own left name is kept,
    // even if it is such words.
    const auto skipStops = [&] {
        while (k > 0
            && (told[k - 1] >= firstStop_ ? isOnWay(told[k - 1], told[i])
                                          : !isName_[told[k - 1]]
                        || (isBehindBox_[told[k - 1]]
                            && told[k - 1] != names_[told[i] - firstStop_].left
                            && isInLine(told[k - 1], told[i])
                            && places_[told[k - 1]].left < places_[told[i]].left)))
            --k;
    };
    skipStops();
    // isFree allows the next text to be at another height, at first and after a repeated head.
    // Otherwise a step of more than 1.5 line heights ends the search. texts.back() is read just
    // when isFree is false, and by then a text has been added.
    for (bool isFree = true; k > 0 && told[k - 1] < firstStop_;) {
        --k;
        if (!isFree
            && std::abs(middleOf(places_[told[k]]) - middleOf(places_[texts.back()]))
                > 1.5 * height_)
            break;
        texts.push_back(told[k]);
        isFree = isHeadAgain(k);
        if (isFree)
            skipStops();
    }
    return texts;
}

// Whether a text that ended the last line goes on with a stop.
bool OrderJudge::endsLineAbove(const std::vector<std::size_t>& told, std::size_t i) const
{
    if (i == 0 || told[i - 1] >= firstStop_)
        return false;
    const FixedRect &text = places_[told[i - 1]], &stop = places_[told[i]];
    // The text has to begin at or beyond the right edge of the stop, with its bottom about at the
    // stop's top. The loop then makes sure that nothing follows the text in its line and nothing
    // comes before the stop in the next.
    if (!isNear(text.bottom, stop.top, height_) || text.left < stop.right)
        return false;
    for (std::size_t k = 0; k < places_.size(); ++k)
        if (heightOf(places_[k]) < 2.5 * height_ // boxes may reach over all of their words
            && ((places_[k].left > text.left && isInLine(told[i - 1], k))
                || (places_[k].left < stop.left && isInLine(k, told[i]))))
            return false;
    return true;
}

// Whether all that stand in its row have a head as it has.
bool OrderJudge::isInTable(std::size_t stop) const
{
    // A stop without a head fails as soon as another one stands in its line, while a stop alone in
    // its line passes.
    const auto head = names_[stop - firstStop_].above;
    for (std::size_t i = firstStop_; i < places_.size(); ++i)
        if (const auto above = names_[i - firstStop_].above; i != stop && isInLine(i, stop)
            && (!head || !above || !isNear(places_[*above].top, places_[*head].top, 1.5 * height_)))
            return false;
    return true;
}

// Costs run from 0, when the best name was heard, to 1. The cases go from the plainest to the
// weakest and the first that fits returns: buttons, words behind, words below or at the end of the
// line above, boxes in a row, and last the comparison of the names at the left and above.
double OrderJudge::judgeStop(const std::vector<std::size_t>& told, std::size_t i) const
{
    const Names& names = names_[told[i] - firstStop_];
    const std::vector<std::size_t> texts = findTextsBefore(told, i);
    const auto isHeard = [&](std::optional<std::size_t> text) {
        return text && std::ranges::find(texts, *text) != texts.end();
    };
    if (kinds_[told[i] - firstStop_] == TabStop::Kind::button)
        return 0; // it says itself what it does
    if (names.behind) {
        // The words may come right after the stop or be among the texts before it; elsewhere they
        // are lost to it.
        if ((i + 1 == told.size() || told[i + 1] != *names.behind) && !isHeard(names.behind))
            return 1;
        if (!names.question)
            return 0;
        // Goes back past stops and other answers to the nearest text that is not behind a box. It
        // will do if it is the question or within 1.5 line heights of it, as another line of a
        // long question is.
        for (std::size_t k = i; k-- > 0;)
            if (told[k] < firstStop_ && !isBehindBox_[told[k]])
                return told[k] == names.question
                        || std::abs(middleOf(places_[told[k]]) - middleOf(places_[*names.question]))
                            < 1.5 * height_
                    ? 0
                    : 0.7;
        return 0.7;
    }
    if (isHeard(names.below) || endsLineAbove(told, i))
        return 0;
    // Of several boxes before their words
    if (kinds_[told[i] - firstStop_] == TabStop::Kind::box && names.follower
        && *names.follower >= firstStop_ && names_[*names.follower - firstStop_].behind)
        return (i + 1 < told.size() && told[i + 1] == names.follower)
                || isHeard(names_[*names.follower - firstStop_].behind)
            ? 0
            : 1;
    // best is the cheapest name the stop has on the page, found the cheapest that was heard, and
    // their difference is the cost. With 0.35 at the left and 0.05 above, hearing the left one
    // alone costs 0.3. A stop without names has 3 in both and costs nothing for that.
    double best = unknown;
    if (names.left)
        best = std::min(best, names.toLeft);
    if (names.above)
        best = std::min(best, names.toHead);
    double found = unknown;
    if (isHeard(names.left))
        found = std::min(found, names.toLeft);
    if (isHeard(names.above))
        found = std::min(found, names.toHead);
    // The cell before it may have several lines.
    for (std::size_t k = i; names.next && k-- > 0;) {
        // Goes back while things are left of the stop and within 2.5 line heights of it. If this
        // reaches the cell before it, the row is told as a row, and the stop costs just 0.05.
        const FixedRect &one = places_[told[k]], &place = places_[told[i]];
        if (one.left >= place.left || std::abs(middleOf(one) - middleOf(place)) > 2.5 * height_)
            break;
        if (told[k] == names.next)
            found = std::min(found, best + 0.05);
    }
    // What begins a row may have the name of that behind it.
    if (names.follower && i + 1 < told.size() && told[i + 1] == names.follower
        && isInTable(told[i]))
        found = std::min(found, best + 0.05);
    // Looks at the nearest stop told before; texts in between do not matter. If no stop was told
    // before, it stays torn.
    bool isTorn = names.before.has_value();
    for (std::size_t k = i; isTorn && k-- > 0;) {
        isTorn = told[k] != names.before;
        if (told[k] >= firstStop_)
            break;
    }
    return std::min(found - best + (isTorn ? 0.5 : 0), 1.0);
}

double OrderJudge::judgeText(const std::vector<std::size_t>& told, std::size_t i) const
{
    const std::size_t text = told[i];
    if (isBehindBox_[text] || i + 1 == told.size())
        return 0;
    const std::size_t next = told[i + 1];
    if (next >= firstStop_ && names_[next - firstStop_].below == text)
        return 0;
    if (next < firstStop_
        && (std::ranges::count(told, next) > 1
            || (i + 2 < told.size() && told[i + 2] >= firstStop_
                && names_[told[i + 2] - firstStop_].above == next)))
        return 0; // the head of a column, again
    if (places_[next].left > places_[text].left
        && (isInLine(text, next)
            || std::abs(middleOf(places_[next]) - middleOf(places_[text])) < 1.5 * height_))
        return 0;
    // The order goes back to the left within the line, as steps to the right have returned above.
    if (next >= firstStop_ && isInLine(text, next))
        return 0.02;
    // Goes back through the texts of this line that were told just before. The next item may begin
    // below an earlier one of them: after a line of two texts, the line below starts under the
    // first.
    for (std::size_t k = i;; --k) {
        if (middleOf(places_[next]) < middleOf(places_[told[k]])
            && startsNear(places_[told[k]], places_[next], 2 * height_))
            return 0;
        if (k == 0 || told[k - 1] >= firstStop_ || !isInLine(told[k - 1], told[k]))
            break;
    }
    // A jump up the page costs more than a step down or to the side that fits nothing above.
    return middleOf(places_[next]) > middleOf(places_[text]) ? 0.1 : 0.02;
}

std::vector<std::size_t> OrderJudge::tell(const std::vector<ToldItem>& order) const
{
    // Texts of one line become one item. Repeats in a row are dropped, but a line that comes back
    // after something else is listed again, which findTextsBefore() and judgeText() take for a
    // repeated head.
    std::vector<std::size_t> told;
    for (const ToldItem& item : order) {
        const std::size_t one = item.isStop ? firstStop_ + item.number : lineOf_[item.number];
        if (told.empty() || told.back() != one)
            told.push_back(one);
    }
    return told;
}

std::vector<double> OrderJudge::judge(const std::vector<ToldItem>& order) const
{
    const std::vector<std::size_t> told = tell(order);
    // In the numbering of places_. What is told several times keeps its worst cost, and what the
    // order leaves out stays at 0.
    std::vector<double> costs(places_.size());
    for (std::size_t i = 0; i < told.size(); ++i)
        costs[told[i]] = std::max(
            costs[told[i]], told[i] < firstStop_ ? judgeText(told, i) : judgeStop(told, i));
    return costs;
}

namespace {

bool isWithin(const FixedRect& place, const FixedRect& block)
{
    // The center decides, so an item that reaches over an edge is not in both of two adjoining
    // blocks. A center exactly on the edge is in neither.
    return middleOf(place) < block.top && middleOf(place) > block.bottom
        && centerOf(place) > block.left && centerOf(place) < block.right;
}

}

// A text alone above the rest of a block, and at its left.
std::optional<std::size_t> OrderJudge::findHeading(
    const FixedRect& block, const FixedRect& other) const
{
    // Becomes the middle of the highest item in the other block. If that block is empty it keeps
    // this value, and the test below finds no heading.
    double top = std::numeric_limits<double>::lowest();
    std::optional<std::size_t> first;
    for (std::size_t i = 0; i < places_.size(); ++i)
        if (isWithin(places_[i], other))
            top = std::max(top, middleOf(places_[i]));
        else if (isWithin(places_[i], block)
            && (!first || middleOf(places_[i]) > middleOf(places_[*first])))
            first = i;
    // A text more than half a line height above the whole other block may head both, so it is not
    // taken for this one.
    if (!first || *first >= firstStop_ || middleOf(places_[*first]) > top + height_ / 2)
        return std::nullopt;
    // A heading has nothing beside it, no further line of text right below it, and nothing that
    // starts more than a line height further left.
    for (std::size_t i = 0; i < places_.size(); ++i)
        if (i != *first && isWithin(places_[i], block)
            && (isInLine(*first, i) || (i < firstStop_ && isRightBelow(i, *first))
                || places_[i].left < places_[*first].left - height_))
            return std::nullopt;
    if (words_[*first].ends_with('?')) // it asks for its own answers alone
        return std::nullopt;
    for (std::size_t i = 0; i < firstStop_; ++i)
        if (i != *first && isRightBelow(*first, i)) // the end of a paragraph
            return std::nullopt;
    // What stands behind a field tells how to fill it in.
    std::optional<std::size_t> next; // below it
    for (std::size_t i = 0; i < places_.size(); ++i) {
        if (i >= firstStop_ && isInLine(*first, i)
            && isNear(places_[i].right, places_[*first].left, 1.5 * height_))
            return std::nullopt;
        if (i != *first && isWithin(places_[i], block)
            && (!next || middleOf(places_[i]) > middleOf(places_[*next])))
            next = i;
    }
    // The first row below the heading must have a stop: the next item itself, one in its line, or
    // one that has it right above. It reads *next, so the return tests next first.
    const auto isAsked = [&](const Names& names) {
        const std::size_t stop = firstStop_ + static_cast<std::size_t>(&names - names_.data());
        return isWithin(places_[stop], block)
            && (stop == *next || isInLine(*next, stop)
                || (names.above == next && names.toAbove < 0.1));
    };
    return next && std::ranges::any_of(names_, isAsked) ? first : std::nullopt;
}

// Whether each stop has one beside or above it, and no other has the same.
bool OrderJudge::hasOwnNames(const FixedRect& block, std::optional<std::size_t> heading) const
{
    std::set<std::string> own;
    for (std::size_t stop = 0; stop < names_.size(); ++stop) {
        if (!isWithin(places_[firstStop_ + stop], block))
            continue;
        const Names& names = names_[stop];
        // The first name that exists is held to the rules below, with no second try: a price at
        // the left fails the block even if a good text is right above.
        const auto name = names.behind           ? names.behind
            : names.left && names.toLeft == 0    ? names.left
            : names.above && names.toAbove < 0.1 ? names.above
                                                 : std::nullopt;
        if (!name || name == heading || !isWithin(places_[*name], block) || isAmount(words_[*name])
            || !own.insert(words_[*name]).second)
            return false;
    }
    // A single name does not make a form, and a block without stops gives false as well.
    return own.size() > 1;
}

// Whether most stops have none.
bool OrderJudge::isTable(const FixedRect& block) const
{
    std::size_t all = 0, named = 0;
    for (std::size_t stop = 0; stop < names_.size(); ++stop) {
        if (!isWithin(places_[firstStop_ + stop], block))
            continue;
        const Names& names = names_[stop];
        if (!names.left || !isWithin(places_[*names.left], block))
            return false; // it may be named elsewhere
        ++all;
        named += names.behind || (names.left && names.toLeft == 0 && !isAmount(words_[*names.left]))
                || (names.above && names.toAbove < 0.1)
            ? 1
            : 0;
    }
    // At least three stops, with fewer than two thirds named. Of four stops, two with names give 6
    // < 8 and make a table, three give 9 < 8 and do not.
    return all > 2 && 3 * named < 2 * all;
}

// Whether rows have their names on the other side of the strip.
bool OrderJudge::isNamedOutside(const FixedRect& block) const
{
    for (std::size_t stop = 0; stop < names_.size(); ++stop) {
        const std::size_t one = firstStop_ + stop;
        if (!isWithin(places_[one], block) || names_[stop].behind
            || (names_[stop].left && names_[stop].toLeft == 0
                && isWithin(places_[*names_[stop].left], block)))
            continue;
        if (names_[stop].above && names_[stop].toAbove < 0.1) {
            // In the first row of a table
            const auto isBeforeInRow = [&](const Names& other) {
                // A stop of the other block, earlier in the row, with its own caption and a head
                // as high as the one here. This one is then a further column of the same table,
                // whose rows are named over there.
                const std::size_t i = firstStop_ + static_cast<std::size_t>(&other - names_.data());
                return !isWithin(places_[i], block) && places_[i].left < places_[one].left
                    && isInLine(i, one) && other.left && other.toLeft == 0 && other.above
                    && isNear(places_[*other.above].top, places_[*names_[stop].above].top, height_);
            };
            if (std::ranges::any_of(names_, isBeforeInRow))
                return true;
            continue;
        }
        bool isOutside = false, isInside = false;
        // A price inside the block is no name for the row: with "Ticket" on the other side and
        // "5.00" on this one, the row still counts as named outside.
        for (std::size_t i = 0; i < places_.size(); ++i)
            if (i != one && places_[i].left < places_[one].left && isInLine(i, one))
                (isWithin(places_[i], block) ? isInside |= i < firstStop_ && !isAmount(words_[i])
                                             : isOutside |= i >= firstStop_ || isName_[i]);
        if (isOutside && !isInside)
            return true;
    }
    return false;
}

// Whether a text alone stands beside a stop of the other block, as a price in its row.
bool OrderJudge::hasCellBeside(
    const FixedRect& block, const FixedRect& other, std::optional<std::size_t> heading) const
{
    // A text belongs to a stop of its block if it is beside it, above it or its left name. Without
    // the limit on height, a tall field would claim each line of text beside it.
    const auto isOwn = [&](std::size_t text) {
        return std::ranges::any_of(names_, [&](const Names& names) {
            const std::size_t stop = firstStop_ + static_cast<std::size_t>(&names - names_.data());
            return isWithin(places_[stop], block)
                && ((isInLine(text, stop) && heightOf(places_[stop]) < 2.5 * height_)
                    || names.above == text || names.left == text);
        });
    };
    const auto isBesideStop = [&](std::size_t text) {
        for (std::size_t stop = firstStop_; stop < places_.size(); ++stop)
            if (isWithin(places_[stop], other) && isInLine(text, stop))
                return true;
        return false;
    };
    for (std::size_t text = 0; text < firstStop_; ++text) {
        if (text == heading || !isWithin(places_[text], block) || isOwn(text)
            || !isBesideStop(text))
            continue;
        // Another text in its line that belongs to a stop makes this one a head among heads, and
        // it is passed over. Without one it is a cell, and the two blocks share a row.
        bool isHead = false; // of a column without stops
        for (std::size_t next = 0; next < firstStop_; ++next)
            isHead |= next != text && isWithin(places_[next], block) && isInLine(text, next)
                && isOwn(next);
        if (!isHead)
            return true;
    }
    return false;
}

// What fields that stand right below each other have above them, as the lines of an address do. It
// may have a field of its own, such as "New address from".
std::optional<std::size_t> OrderJudge::findHeadOfStack(const FixedRect& block) const
{
    std::vector<std::size_t> stack, others;
    for (std::size_t stop = 0; stop < names_.size(); ++stop)
        if (const Names& names = names_[stop]; isWithin(places_[firstStop_ + stop], block)) {
            // A caption a little higher than its field, which findNames() also accepts, does not
            // take the field out of the stack.
            const bool hasOwn
                = names.left && names.toLeft == 0 && isInLine(*names.left, firstStop_ + stop);
            (hasOwn ? others : stack).push_back(stop);
        }
    if (stack.size() < 2)
        return std::nullopt;
    // The highest field is the one that must have the head right above it; the others are compared
    // with its edges.
    const std::size_t first = *std::ranges::max_element(
        stack, {}, [&](std::size_t stop) { return places_[firstStop_ + stop].top; });
    const auto head = names_[first].above;
    if (!head || names_[first].toAbove >= 0.1)
        return std::nullopt;
    // One field of another width, or with a name inside the block, ends the match for the whole
    // block.
    const auto isInStack = [&](std::size_t stop) {
        const FixedRect &place = places_[firstStop_ + stop], &top = places_[firstStop_ + first];
        return kinds_[stop] == TabStop::Kind::field && !names_[stop].behind
            && (!names_[stop].left || !isWithin(places_[*names_[stop].left], block))
            && isNear(place.left, top.left, height_ / 4)
            && isNear(place.right, top.right, height_ / 4);
    };
    // A field with its own caption is allowed when that caption is the head itself.
    const auto isOfHead = [&](std::size_t stop) { return names_[stop].left == head; };
    return std::ranges::all_of(stack, isInStack) && std::ranges::all_of(others, isOfHead)
        ? head
        : std::nullopt;
}

// Whether a block is such a stack, and not in a table with what is beside it.
bool OrderJudge::isStack(const FixedRect& block, const FixedRect& other) const
{
    const auto head = findHeadOfStack(block);
    if (!head)
        return false;
    for (std::size_t stop = 0; stop < names_.size(); ++stop)
        if (isWithin(places_[firstStop_ + stop], other) && names_[stop].above
            && isNear(places_[*names_[stop].above].top, places_[*head].top, 1.5 * height_))
            return false;
    return true;
}

// Whether both are, and one head has a field of its own, as those of tables never have.
bool OrderJudge::areStacks(const FixedRect& left, const FixedRect& right) const
{
    const auto one = findHeadOfStack(left), other = findHeadOfStack(right);
    return one && other && std::ranges::any_of(names_, [&](const Names& names) {
        return names.left && names.toLeft == 0 && (names.left == one || names.left == other);
    });
}

// Whether fields with their own names have lines of one text on their right, as a paragraph with
// what it costs, or "Please return to:" with an address.
bool OrderJudge::isTextBeside(const FixedRect& left, const FixedRect& right) const
{
    std::vector<std::size_t> lines;
    for (std::size_t i = 0; i < places_.size(); ++i)
        if (isWithin(places_[i], right)) {
            // This is for text alone on the right. areApart() gives false for such blocks, as it
            // wants stops on both sides.
            if (i >= firstStop_)
                return false;
            lines.push_back(i);
        }
    std::ranges::sort(lines, std::greater{}, [&](std::size_t i) { return middleOf(places_[i]); });
    if (lines.size() < 3 || !hasOwnNames(left, findHeading(left, right)))
        return false;
    std::vector<PageLine> noted;
    for (const std::size_t i : lines) {
        noted.push_back({places_[i], {i}});
        noteWords(noted.back(), words_);
    }
    // Some line has to show that the text runs on: a colon at the end of the first one, or a long
    // line without an end of sentence, followed by one that begins within a sentence.
    bool goesOn = noted[0].last == ':';
    // Points into noted, which has to be complete by now, since a later push_back() could move its
    // lines.
    std::vector<const PageLine*> all;
    for (const PageLine& line : noted) {
        if (!isNear(line.place.left, noted[0].place.left, height_ / 2))
            return false;
        const PageLine* const above = all.empty() ? nullptr : all.back();
        goesOn |= above && line.beginsInSentence && !above->beginsInSentence && above->isLong
            && std::string{".:!?"}.find(above->last) == std::string::npos;
        all.push_back(&line);
    }
    return goesOn
        && !areNotes(
            all, {places_.begin() + static_cast<std::ptrdiff_t>(firstStop_), places_.end()});
}

// Whether each row of the right one has a box in the left one, by which it is chosen.
bool OrderJudge::hasBoxesOfRows(const FixedRect& left, const FixedRect& right) const
{
    // A right block without stops passes too, but areApart() has asked for one there before it
    // calls this.
    for (std::size_t stop = firstStop_; stop < places_.size(); ++stop) {
        if (!isWithin(places_[stop], right))
            continue;
        bool hasBox = false;
        for (std::size_t box = firstStop_; box < places_.size(); ++box)
            hasBox |= kinds_[box - firstStop_] == TabStop::Kind::box && isWithin(places_[box], left)
                && isInLine(box, stop);
        if (!hasBox)
            return false;
    }
    return true;
}

// Both sides need stops, no row on the right may be named from the left, and no cell may stand
// beside a stop of the other side. Then one side must have names of its own, together with a
// heading or with a table or stack beside it.
bool OrderJudge::areApart(const FixedRect& left, const FixedRect& right) const
{
    const auto hasStop = [&](const FixedRect& block) {
        return std::any_of(places_.begin() + static_cast<std::ptrdiff_t>(firstStop_), places_.end(),
            [&](const FixedRect& place) { return isWithin(place, block); });
    };
    if (!hasStop(left) || !hasStop(right) || isNamedOutside(right))
        return false;
    const auto leftHeading = findHeading(left, right), rightHeading = findHeading(right, left);
    if (hasCellBeside(left, right, leftHeading) || hasCellBeside(right, left, rightHeading))
        return false;
    // A table on the right does not count if boxes on the left choose its rows, since each row
    // must then be told across the strip. A stack is looked for on the left alone, beside named
    // fields on the right.
    const bool isLeft = hasOwnNames(left, leftHeading), isRight = hasOwnNames(right, rightHeading);
    return (isLeft && (leftHeading || (isTable(right) && !hasBoxesOfRows(left, right))))
        || (isRight && (rightHeading || isTable(left) || isStack(left, right)));
}

// Whether it tells what each row is for, in a column without a head.
bool OrderJudge::namesRows(const FixedRect& block) const
{
    // A block without stops passes, which isTableAcross() has to live with: two such blocks are no
    // table.
    for (std::size_t stop = 0; stop < names_.size(); ++stop) {
        const Names& names = names_[stop];
        if (!isWithin(places_[firstStop_ + stop], block))
            continue;
        if (!names.left || !names.above || !isWithin(places_[*names.left], block))
            return false;
        // A text as high as the column's head and over the row's name is a head for the names, so
        // they are a column with a head after all.
        for (std::size_t i = 0; i < firstStop_; ++i)
            if (isNear(places_[i].top, places_[*names.above].top, height_ / 2)
                && isAboveOrBelow(places_[i], places_[*names.left]))
                return false;
    }
    return true;
}

// Whether both are columns of one table, with their heads on one line.
bool OrderJudge::isTableAcross(const FixedRect& left, const FixedRect& right) const
{
    // Declared outside the loop, so that the first head found sets the line for both blocks.
    std::optional<double> line;
    for (const FixedRect& block : {left, right}) {
        if (hasOwnNames(block, std::nullopt))
            return false;
        std::size_t below = 0, others = 0;
        for (std::size_t stop = 0; stop < names_.size(); ++stop) {
            const FixedRect& place = places_[firstStop_ + stop];
            if (!isWithin(place, block) || names_[stop].behind)
                continue;
            if (!names_[stop].above || heightOf(place) > 2.5 * height_)
                return false;
            const double head = middleOf(places_[*names_[stop].above]);
            line = line.value_or(head);
            // Heads within 1.5 line heights of that line are counted against the rest. A tie still
            // passes, and so does a block without stops, with 0 of both.
            ++(std::abs(head - *line) < 1.5 * height_ ? below : others);
        }
        if (others > below)
            return false;
    }
    // When both sides name their own rows, they are two tables beside each other and may be split.
    return !namesRows(left) || !namesRows(right);
}

// Whether a caption right before it is the only one.
bool OrderJudge::isNamedByLeft(const Names& names) const
{
    // A text right above, at 0.05, would be a second name. isInLine() leaves out the captions that
    // findNames() took from a little higher up.
    return names.left && names.toLeft == 0 && !names.behind && (!names.above || names.toAbove > 0.1)
        && isInLine(*names.left, firstStop_ + static_cast<std::size_t>(&names - names_.data()));
}

bool OrderJudge::cutsName(const FixedRect& left, const FixedRect& right) const
{
    if (isTableAcross(left, right))
        return true;
    // For the words behind it, the stop is on the left and its name on the right; for a question
    // or an only caption it is the other way round.
    for (std::size_t stop = 0; stop < names_.size(); ++stop)
        if ((names_[stop].behind && isWithin(places_[firstStop_ + stop], left)
                && isWithin(places_[*names_[stop].behind], right))
            || (names_[stop].question && isWithin(places_[firstStop_ + stop], right)
                && isWithin(places_[*names_[stop].question], left))
            || (isNamedByLeft(names_[stop]) && isWithin(places_[firstStop_ + stop], right)
                && isWithin(places_[*names_[stop].left], left)))
            return true;
    return false;
}

// amiss needs an entry for each line and stop in the numbering of places_, as judge() returns
// them.
double OrderJudge::sumWithin(
    const std::vector<double>& amiss, const FixedRect& left, const FixedRect& right) const
{
    double sum = 0;
    for (std::size_t i = 0; i < places_.size(); ++i)
        if (isWithin(places_[i], left) || isWithin(places_[i], right))
            sum += amiss[i];
    return sum;
}

double OrderJudge::countJumps(
    const std::vector<ToldItem>& order, const FixedRect& left, const FixedRect& right) const
{
    const bool areBare = areStacks(left, right); // nothing but their heads tells whose they are
    // Where the blocks do not stand apart, going back and forth may be the right way to tell their
    // rows, so it costs nothing.
    if (!areBare && !areApart(left, right) && !isTextBeside(left, right))
        return 0;
    // Left block first and then the right one is a single change, mostly 0.12. Told row by row,
    // five rows with an item on each side have nine changes, 9 * 0.12 = 1.08, which the cap brings
    // down to 0.75.
    double count = 0;
    const auto leftHeading = findHeading(left, right), rightHeading = findHeading(right, left);
    const auto isBox = [&](std::size_t i) {
        return i < firstStop_ ? isBehindBox_[i] : kinds_[i - firstStop_] == TabStop::Kind::box;
    };
    std::optional<std::size_t> last;
    for (const std::size_t i : tell(order)) {
        const bool isLeft = isWithin(places_[i], left);
        if (!isLeft && !isWithin(places_[i], right))
            continue;
        // Boxes may stand in several columns below one question.
        if (last && isWithin(places_[*last], left) != isLeft && !(isBox(*last) && isBox(i)))
            // Both headings before all that is below them tell nobody whose that is.
            count += last == leftHeading && i == rightHeading ? 0.5 : areBare ? 0.3 : 0.12;
        // Items outside both blocks do not get here, so leaving the pair and coming back on the
        // same side is no change.
        last = i;
    }
    return std::min(count, 0.75); // no more for longer blocks
}

}
