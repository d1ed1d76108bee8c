/*
 * Changes the places of texts, and of some fields, so that wrapped labels, captions above or below
 * their fields, and heads beside several rows come to stand in line with what they are for.
 * Straightener::run() first settles whole groups of fields and then looks at each stop for a label
 * of several lines. Its steps share lines_, the joined texts: move() changes a line with its
 * texts, so that later steps find it there, while raiseHeads() and straighten() write to the texts
 * alone. Distances are measured in heights of the text, and tops are greater than bottoms.
 */
#include "system/reading/wrapped_labels.h"

#include "system/reading/reading_order.h"

#include <algorithm>
#include <cmath>
#include <cstddef>
#include <cstdint>
#include <functional>
#include <iterator>
#include <limits>
#include <map>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <tuple>
#include <utility>

namespace os {
namespace {

// Lines are told apart by their addresses in lines_, so that vector may not grow or be sorted
// after the constructor.
class Straightener {
public:
    // What isAboveTable says matters to isHeading() alone, where a long last line with a colon is
    // then a heading.
    Straightener(PageTexts& texts, std::vector<TabStop>& stops, bool isAboveTable)
        : texts_{texts}
        , stops_{stops}
        , isAboveTable_{isAboveTable}
        , lines_{joinTextsFromTop(texts, stops)}
    {
    }

    // The order counts. Captions that raiseCaptions() has put on the left of their fields are out
    // of the way when alignLabels() pairs rows of texts with rows of fields, and the first three
    // steps change lines_, which the loop reads. From raiseHeads() on lines_ stays as it is, so
    // the loop judges the lines by these places, though a field that it has moved up counts at its
    // new place for the stops after it.
    void run()
    {
        raiseCaptions();
        alignWords();
        alignLabels();
        raiseHeads();
        for (TabStop& stop : stops_) {
            if (stop.kind == TabStop::Kind::box)
                if (const Label behind = findLabelBehind(stop.place); behind.size() > 1)
                    straighten(behind, stop.place);
            if (stop.kind != TabStop::Kind::field)
                continue;
            // A label above is looked for where the one beside has fewer than two lines. A single
            // line needs no straightening, hence the sizes.
            if (const Label beside = findLabel(stop); beside.size() > 1) {
                straighten(beside, stop.place);
            } else if (const Label above = findLabelAbove(stop.place); above.size() > 1) {
                // The lower lines leave their place below the first one, so the field follows by
                // as much. With bottoms at 700 and 676 it goes up by 24.
                const Fixed up = above.front()->place.bottom - above.back()->place.bottom;
                stop.place.top += up;
                stop.place.bottom += up;
                straighten(above, above.front()->place);
            }
        }
    }

private:
    using Label = std::vector<const PageLine*>; // from the top

    static constexpr double farthest = 1.2; // of a label from its field, in its own heights

    // Where fields and texts take turns without any space between them, the captions are below if
    // that leaves none for the first field but a heading or an introduction.
    void raiseCaptions()
    {
        struct Line {
            FixedRect place;
            PageLine* text = nullptr; // or else a stop
            bool isField = false;
        };
        // The places are copies, while text points to the line itself. So the order and the gaps
        // in this list stay those of the page when moveBefore() changes a line.
        std::vector<Line> all; // from the top
        for (PageLine& line : lines_)
            all.push_back({line.place, &line});
        for (const TabStop& stop : stops_)
            all.push_back({stop.place, nullptr, stop.kind == TabStop::Kind::field});
        std::ranges::stable_sort(
            all, std::greater{}, [](const Line& line) { return middleOf(line.place); });
        // Holds for a field and a text in either order, not for two of one kind, and a box breaks
        // the chain. At a height of 10 the gap must be below 6 and the left edges less than 5
        // apart.
        const auto isNext = [&](const Line& above, const Line& below) {
            const Line &text = above.text ? above : below, &field = above.text ? below : above;
            const double height = heightOf(text.place);
            return text.text && field.isField
                && std::abs(double(above.place.bottom) - below.place.top) < 0.6 * height
                && std::abs(double(above.place.left) - below.place.left) < height / 2;
        };
        // Each turn takes the longest chain from first up to end, and the next one starts where it
        // ended.
        for (std::size_t first = 0, end = 0; first < all.size(); first = end) {
            end = first + 1;
            while (end < all.size() && isNext(all[end - 1], all[end]))
                ++end;
            // In a chain of text, field, text, field, text the first field is at 1 and the end at
            // 5, which is just enough. A chain that ends with a field has no caption below that,
            // so it is left alone.
            const std::size_t field = first + (all[first].text ? 1 : 0); // the first one
            if (end < field + 4 || !all[end - 1].text) // two fields with their captions
                continue;
            const PageLine& last = *all[end - 1].text;
            const double height = heightOf(all[field + 1].place);
            const auto isAsLarge = [&](const PageLine& line) {
                return std::abs(heightOf(line.place) - height) < height / 10;
            };
            // If the text above the first field may be its caption, the captions are above and
            // stay. A colon there, but none behind the last text, speaks for a heading instead.
            const PageLine* const above = field > 0 ? all[field - 1].text : nullptr;
            const bool isCaption = above && isAsLarge(*above)
                && double(above->place.bottom) - all[field].place.top < height
                && !isIntroduction(*above, all[field].place)
                && !(above->last == ':' && last.last != ':');
            // At a height of 16, a text with a gap of 4 above and 1 below belongs to the next
            // field, as 1 is less than 4 - 2.
            const auto isNearNext = [&](std::size_t i) { // which it then belongs to
                const double toAbove = double(all[i - 1].place.bottom) - all[i].place.top;
                const double toBelow = double(all[i].place.bottom) - all[i + 1].place.top;
                return toBelow < toAbove - height / 8;
            };
            // The last text is left out, having no field of the chain below it. Two fields have at
            // least one text between them, so the flag never stays true for want of a text.
            bool areNearNext = true;
            for (std::size_t i = field + 1; i + 1 < end; i += 2)
                areNearNext = areNearNext && isNearNext(i);
            // A last text that has another size, ends a sentence or heads what comes next isn't
            // the caption of the last field. Then the texts don't match the fields one by one from
            // above, and moving them would give each field a wrong one.
            if (isCaption || areNearNext || !isAsLarge(last) || isHeadOfNext(last)
                || last.last == '.' || last.last == '!')
                continue;
            // Fields and texts take turns from the first field on, so i + 1 is the caption below
            // field i.
            for (std::size_t i = field; i < end; i += 2)
                moveBefore(*all[i + 1].text, all[i].place);
        }
        // So they are where an empty line follows each.
        const auto isPair = [&](std::size_t i) {
            if (i + 1 >= all.size() || all[i].text || !isNext(all[i], all[i + 1]))
                return false;
            const PageLine& text = *all[i + 1].text;
            const double gap = double(all[i].place.bottom) - text.place.top;
            // The gaps around a pair must exceed the one inside it by 0.6 heights. With 2 inside
            // and a height of 10, that is more than 8 above and below.
            const double least = gap + 0.6 * heightOf(text.place);
            const auto isFar = [&](std::size_t upper) {
                return double(all[upper].place.bottom) - all[upper + 1].place.top > least;
            };
            return std::string_view{".:?!"}.find(text.last) == std::string_view::npos
                && (i + 2 == all.size() || isFar(i + 1))
                && (i == 0 || isFar(i - 1)
                    || (all[i - 1].text && isIntroduction(*all[i - 1].text, all[i].place)));
        };
        for (std::size_t first = 0; first < all.size(); ++first) {
            // Counts on by pairs of two items each. One pair alone is too little, so nothing moves
            // unless two or more follow each other.
            std::size_t end = first;
            while (isPair(end))
                end += 2;
            for (std::size_t i = first; i < end && end > first + 2; i += 2)
                moveBefore(*all[i + 1].text, all[i].place);
            // The item at end has just failed as the start of a pair, so the loop may step over
            // it.
            first = std::max(first, end);
        }
    }

    // Whether the next line has a field or a box that nothing stands before.
    bool isHeadOfNext(const PageLine& line) const
    {
        // The top of the stop must be less than two heights below the line, with no text between
        // them or on the left of the stop. Then the line may head that stop instead of being the
        // caption of the field above.
        return std::ranges::any_of(stops_, [&](const TabStop& stop) {
            const FixedRect& next = stop.place;
            const auto isBetween = [&](const FixedRect& place) {
                return middleOf(place) < line.place.bottom
                    && (middleOf(place) > next.top
                        || (isBeside(place, next)
                            && place.right < next.left + heightOf(line.place) / 2));
            };
            return middleOf(next) < line.place.bottom
                && double(line.place.bottom) - next.top < 2 * heightOf(line.place)
                && std::ranges::none_of(lines_, isBetween, &PageLine::place);
        });
    }

    // As the end of a sentence, or as "Creditor: Waterworks", which leaves nothing to fill in.
    bool isIntroduction(const PageLine& line, const FixedRect& field) const
    {
        // The colon is looked for in the first text of the line. "Amount: (in words)" has a
        // bracket behind it and may still be a caption. A line that is wider than the field counts
        // as an introduction, too.
        const std::string& words = texts_.words[line.texts[0]];
        const std::size_t colon = words.find(": ");
        return (line.last == '.' && line.isLong) || line.beginsInSentence // not "Customer no."
            || (colon != words.npos && words[colon + 2] != '(')
            || double(line.place.right) - line.place.left > double(field.right) - field.left;
    }

    // As if it stood on the left.
    void moveBefore(PageLine& label, const FixedRect& field)
    {
        // The label ends a quarter of its height before the field. It shares the middle of a low
        // field, but beside one of more than 2.5 heights it goes near the top: with a height of 8
        // and a top at 700, its middle comes to 692.
        const double height = heightOf(label.place);
        const double middle = heightOf(field) > 2.5 * height ? field.top - height : middleOf(field);
        move(label, field.left - label.place.right - static_cast<Fixed>(height / 4),
            static_cast<Fixed>(middle - middleOf(label.place)));
    }

    // Who sets the words above some fields apart with blanks seldom hits where each begins.
    void alignWords()
    {
        const std::vector<StopRow> rows = findRows(stops_);
        std::vector<PageLine*> words;
        for (PageLine& line : lines_)
            words.push_back(&line);
        const auto placeInText = [&](const PageLine* line) {
            // Brings words that were drawn together next to each other, by lines from the top and
            // from the left within a line, so that each group is one stretch of the vector.
            return std::tuple{texts_.drawn[line->texts[0]], -line->place.top, line->place.left};
        };
        std::ranges::sort(words, {}, placeInText);
        for (auto first = words.begin(), end = first; first != words.end(); first = end) {
            const auto isOther = [&](const PageLine* line) {
                return texts_.drawn[line->texts[0]] != texts_.drawn[(*first)->texts[0]]
                    || line->place.top != (*first)->place.top;
            };
            end = std::find_if(first + 1, words.end(), isOther);
            // A drawn value of 0 joins nothing, and a single word has no others to set right.
            if (end - first < 2 || texts_.drawn[(*first)->texts[0]] == 0)
                continue;
            // The first word stays, as findFieldsBelow() has found a field right at it. Words at
            // 50, 140 and 230 above fields at 50, 160 and 260 go 0, 20 and 30 to the right. Their
            // tops don't change, which the search for the next group relies on.
            for (const StopRow& row : rows)
                if (const auto field = findFieldsBelow({first, end}, row); field != row.end())
                    for (auto word = first + 1; word != end; ++word)
                        move(**word, stops_[field[word - first]].place.left - (*word)->place.left,
                            0);
        }
    }

    // The first of as many fields; the end of the row for none.
    StopRow::const_iterator findFieldsBelow(
        std::span<PageLine* const> words, const StopRow& row) const
    {
        const FixedRect& first = words[0]->place;
        const double height = heightOf(first);
        const auto isAt = [&](const FixedRect& text, std::size_t stop) {
            const FixedRect& field = stops_[stop].place;
            const double gap = double(text.bottom) - field.top;
            return stops_[stop].kind == TabStop::Kind::field && gap > -height / 2
                && gap < farthest * height && std::abs(double(text.left) - field.left) < height / 2;
        };
        const auto own
            = std::ranges::find_if(row, [&](std::size_t stop) { return isAt(first, stop); });
        // Also covers a first word without a field below it, for which the distance is 0.
        if (row.end() - own < std::ssize(words))
            return row.end();
        // The field after those of the words must have a text of its own above it, or there must
        // be no such field. Otherwise there are fewer words than fields, and which belongs to
        // which is open.
        const auto behind = own + std::ssize(words);
        const bool isWhole = behind == row.end()
            || std::ranges::any_of(
                lines_, [&](const PageLine& line) { return isAt(line.place, *behind); });
        // A word may stand too far left, but not before the centre of the previous field, and at
        // most half a height too far right. If a stop is beside one of them, the words are taken
        // for a row of their own and not for heads.
        for (std::size_t i = 0; i < words.size(); ++i) {
            const FixedRect &text = words[i]->place, &field = stops_[own[i]].place;
            const auto isBesideText
                = [&](const TabStop& stop) { return isBeside(text, stop.place); };
            if (!isWhole || text.left > field.left + height / 2
                || (i > 0 && text.left < centerOf(stops_[own[i - 1]].place))
                || std::ranges::any_of(stops_, isBesideText))
                return row.end();
        }
        return own;
    }

    // Where a row of fields has as many texts right above or below it, each is the label of one,
    // wherever it stands there: centred in a cell that is wider than its field, or a little aside
    // where somebody has drawn the fields by hand.
    void alignLabels()
    {
        // The pairs below point into this vector and into rowsOfStops, so neither may grow once
        // the first pair is made.
        std::vector<std::vector<PageLine*>> rows; // of texts
        for (PageLine& line : lines_) {
            const auto isHere = [&](const std::vector<PageLine*>& row) {
                return std::abs(middleOf(row.front()->place) - middleOf(line.place))
                    < heightOf(line.place) / 4;
            };
            const auto row = std::ranges::find_if(rows, isHere);
            (row == rows.end() ? rows.emplace_back() : *row).push_back(&line);
        }
        std::vector<LabelledRow> pairs;
        const std::vector<StopRow> rowsOfStops = findRows(stops_);
        for (std::vector<PageLine*>& labels : rows) {
            // Texts and fields are matched by their position in the row, so the texts have to be
            // ordered from the left.
            std::ranges::sort(labels, {}, [](const PageLine* line) { return line->place.left; });
            for (const StopRow& fields : rowsOfStops)
                if (const auto miss = missOfLabels(labels, fields))
                    pairs.push_back({*miss, &labels, &fields});
        }
        for (const auto& [miss, labels, fields, isNearNext] : matchRows(std::move(pairs))) {
            const bool isAbove
                = middleOf(labels->front()->place) > middleOf(stops_[fields->front()].place);
            // The row moves as one by its smallest gap, so that its labels stay in line and the
            // nearest touches its field. Gaps of 30 and 34 above the fields give a move of 30
            // down.
            Fixed least = std::numeric_limits<Fixed>::max();
            bool areFar = isNearNext;
            for (std::size_t i = 0; i < labels->size(); ++i) {
                const FixedRect &place = (*labels)[i]->place, &field = stops_[(*fields)[i]].place;
                const Fixed gap = isAbove ? place.bottom - field.top : field.bottom - place.top;
                least = std::min(least, gap);
                areFar = areFar || gap > farthest * heightOf(place);
            }
            const bool hasField = std::ranges::any_of(
                *fields, [&](std::size_t i) { return stops_[i].kind == TabStop::Kind::field; });
            // Labels that are near enough only move sideways, and so do those of a row that has
            // boxes but no field.
            const Fixed up = !areFar || !hasField ? 0 : isAbove ? -least : least;
            for (std::size_t i = 0; i < labels->size(); ++i) {
                const FixedRect& field = stops_[(*fields)[i]].place;
                // Collected before they move, since findLines() goes by where the lines stand.
                // Each line is then set to the left edge of the field by its own distance.
                const std::vector<PageLine*> lines = findLines((*labels)[i], field);
                for (PageLine* const line : lines)
                    move(*line, field.left - line->place.left, up);
                if (lines.size() == 1)
                    continue;
                // After the move the lower lines may lie over the field, so they are joined in the
                // place of the first. The same place is given to each line below, as straighten()
                // changes the texts alone.
                straighten({lines.begin(), lines.end()}, lines.front()->place);
                for (PageLine* const line : lines)
                    line->place = lines.front()->place;
            }
        }
    }

    // Of a label, which may have several above its field.
    std::vector<PageLine*> findLines(PageLine* label, const FixedRect& field)
    {
        // Begins with the highest line and goes down as far as the top of the field. For a label
        // below its field it yields that line alone.
        std::vector<PageLine*> lines{label};
        while (true) {
            const auto next = std::ranges::find_if(lines_, [&](const PageLine& line) {
                return middleOf(line.place) > field.top && isRightAbove(*lines.back(), line);
            });
            if (next == lines_.end())
                return lines;
            lines.push_back(&*next);
        }
    }

    // Points into the vectors of alignLabels(), which have to outlive it. The smaller the miss,
    // the better the match.
    struct LabelledRow {
        double miss = 0;
        std::vector<PageLine*>* labels = nullptr;
        const StopRow* fields = nullptr;
        bool isNearNext = false; // its labels are below it, and as near to other fields
    };

    // Each row gets the labels that are nearest, unless one would have none, as the first of
    // several that have theirs below them.
    std::vector<LabelledRow> matchRows(std::vector<LabelledRow> pairs) const
    {
        // Sorted before addresses of pairs are taken, which found and lowered then keep.
        std::ranges::stable_sort(pairs, {}, &LabelledRow::miss);
        std::map<const void*, LabelledRow*> found; // by the labels, and by the fields
        // Takes the best matches first, each if neither its labels nor its fields are given away
        // yet.
        for (LabelledRow& pair : pairs)
            if (!found.contains(pair.labels) && !found.contains(pair.fields))
                found[pair.labels] = found[pair.fields] = &pair;
        const auto isBelow = [&](const LabelledRow& pair) {
            return middleOf(pair.labels->front()->place)
                < middleOf(stops_[pair.fields->front()].place);
        };
        // Say fields F1, labels L1, fields F2 and labels L2 follow each other from the top, and L1
        // is nearest to F2. F1 has none then, so it takes L1 from F2, which takes L2 in turn.
        for (const LabelledRow& first : pairs) {
            std::vector<LabelledRow*> lowered;
            const StopRow* fields = found.contains(first.fields) ? nullptr : first.fields;
            // The labels are below one row of fields and not below the next one in the chain, so
            // each step leads further down and the loop ends.
            while (fields) {
                const auto next = std::ranges::find_if(pairs, [&](const LabelledRow& pair) {
                    return pair.fields == fields && isBelow(pair);
                });
                const auto other = next == pairs.end() ? found.end() : found.find(next->labels);
                // With no labels below, or with labels that already serve the fields above them,
                // the chain can't be completed. Clearing it leaves the matches as they were.
                if (next == pairs.end() || (other != found.end() && isBelow(*other->second))) {
                    lowered.clear();
                    break;
                }
                lowered.push_back(&*next);
                fields = other == found.end() ? nullptr : other->second->fields;
            }
            for (LabelledRow* const pair : lowered) {
                pair->isNearNext = true;
                found[pair->labels] = found[pair->fields] = pair;
            }
        }
        std::vector<LabelledRow> all;
        // A pair that has lost its labels or fields is no longer found under them and drops out.
        // Rows without a match give null here, which equals no pair.
        for (const LabelledRow& pair : pairs)
            if (found[pair.labels] == &pair && found[pair.fields] == &pair)
                all.push_back(pair);
        return all;
    }

    // Changes the line and its texts by the same amounts, so that lines_ and the page agree.
    // Positive values go right and up.
    void move(PageLine& line, Fixed aside, Fixed up)
    {
        const auto moveRect = [&](FixedRect& place) {
            place = {place.left + aside, place.top + up, place.right + aside, place.bottom + up};
        };
        moveRect(line.place);
        for (const std::size_t text : line.texts)
            moveRect(texts_.places[text]);
    }

    // How far they are aside of their fields; none where they aren't the labels of a row.
    std::optional<double> missOfLabels(const std::vector<PageLine*>& labels, const StopRow& row)
    {
        if (row.size() < 2 || labels.size() != row.size())
            return std::nullopt;
        // Each has its own field right behind it, as those above the signatures.
        const auto hasOwn = [&](const PageLine* label) {
            return std::ranges::any_of(stops_, [&](const TabStop& stop) {
                return isBeside(label->place, stop.place)
                    && std::abs(double(stop.place.left) - label->place.right)
                    < heightOf(label->place);
            });
        };
        // One label without a stop right behind it is enough to go on.
        if (std::ranges::all_of(labels, hasOwn))
            return std::nullopt;
        double miss = 0;
        bool isNear = false; // the last line of any
        // Each text has to fit the field at the same position, and one that doesn't refuses the
        // whole row. At a height of 10, a label above may be 50 away from its field and one below
        // 12, and both may overlap it by 5.
        for (std::size_t i = 0; i < row.size(); ++i) {
            const FixedRect &text = labels[i]->place, &field = stops_[row[i]].place;
            const double height = heightOf(text), reach = height / 2;
            const bool isAbove = middleOf(text) > middleOf(field);
            const double gap
                = isAbove ? double(text.bottom) - field.top : double(field.bottom) - text.top;
            const TabStop::Kind kind = stops_[row[i]].kind;
            constexpr double mostLines = 5;
            // A button has no label of this kind, and a box has one only above it. The neighbours
            // set the limits aside: a label may not begin before the end of the previous field,
            // nor end behind the start of the next, give or take half a height.
            if (kind == TabStop::Kind::button || (kind == TabStop::Kind::box && !isAbove)
                || gap < -reach || gap > mostLines * height || (!isAbove && gap > farthest * height)
                || (text.left < field.left - reach && !isAboveOrBelow(text, field))
                || (i > 0 && text.left < stops_[row[i - 1]].place.right - reach)
                || (i + 1 < row.size() && text.right > stops_[row[i + 1]].place.left + reach))
                return std::nullopt;
            // The sum over the row is what matchRows() compares. Labels that touch their fields
            // and begin with them add nothing.
            miss += std::abs(double(text.left) - field.left) + std::abs(gap);
            // Heads may have an empty line below them.
            isNear = isNear || !isAbove
                || findLines(labels[i], field).back()->place.bottom - double(field.top)
                    < 2 * height;
        }
        // One label that is near its field is enough for the row, since others may have fewer
        // lines and end higher.
        if (!isNear)
            return std::nullopt;
        // Above that are the heads of a table, of which some columns have texts in their first
        // rows.
        const auto isBetween = [&](const TabStop& stop) {
            const double middle = middleOf(stop.place), upper = middleOf(labels.front()->place);
            return middle < upper - heightOf(stop.place) / 2
                && middle > middleOf(stops_[row.front()].place) + heightOf(stop.place) / 2
                && std::ranges::any_of(labels, [&](const PageLine* label) {
                       return isAboveOrBelow(stop.place, label->place);
                   });
        };
        if (std::ranges::any_of(stops_, isBetween))
            return std::nullopt;
        // A text beside these fields that isn't among the labels refuses the row, as the fields
        // may have their labels there.
        const auto isBesideRow = [&](const PageLine& line) {
            return std::ranges::find(labels, &line) == labels.end()
                && std::ranges::any_of(
                    row, [&](std::size_t i) { return isBeside(line.place, stops_[i].place); });
        };
        return std::ranges::any_of(lines_, isBesideRow) ? std::nullopt : std::optional{miss};
    }

    struct Item {
        FixedRect place;
        const PageLine* text = nullptr; // or else
        const TabStop* stop = nullptr;
    };

    struct Row {
        std::vector<Item> items; // its stops, and the texts beside them
        double middle = std::numeric_limits<double>::lowest(); // of its highest stop
    };

    std::vector<Row> findRowsWithTexts() const
    {
        std::vector<Row> rows;
        // A text goes into the row of each stop that it is beside, so a head may be among the
        // items of its own rows. That is why the functions below are given the head and pass over
        // it.
        for (const StopRow& stops : findRows(stops_)) {
            Row& row = rows.emplace_back();
            for (const std::size_t i : stops) {
                row.items.push_back({stops_[i].place, nullptr, &stops_[i]});
                row.middle = std::max(row.middle, middleOf(stops_[i].place));
            }
            for (const PageLine& line : lines_)
                if (std::ranges::any_of(stops,
                        [&](std::size_t i) { return isBeside(line.place, stops_[i].place); }))
                    row.items.push_back({line.place, &line});
        }
        return rows;
    }

    // Whether a row may be one of several that a text beside them is for. Others on its left have
    // their own, if this one stands right before a field.
    static bool isRowOf(const PageLine& head, const Row& row)
    {
        const Item* next = nullptr;
        bool isFirst = true;
        for (const Item& item : row.items) {
            if (item.text == &head)
                continue;
            if (isAboveOrBelow(item.place, head.place))
                return false;
            isFirst = isFirst && item.place.left > head.place.left;
            if (item.place.left > head.place.left && (!next || item.place.left < next->place.left))
                next = &item;
        }
        // With nothing on the right of the head, the row isn't one of its own. With something on
        // its left as well, the nearest item on the right has to be a field.
        return next && (isFirst || (next->stop && next->stop->kind == TabStop::Kind::field));
    }

    // As answers do, and no captions
    static bool beginsWithBox(const PageLine& head, const Row& row)
    {
        const Item* first = nullptr;
        for (const Item& item : row.items)
            if (item.text != &head && (!first || item.place.left < first->place.left))
                first = &item;
        return first && first->stop && first->stop->kind == TabStop::Kind::box;
    }

    // What a text stands before, as a label does, without another text between them; null for none.
    const TabStop* findStopBehind(const FixedRect& text) const
    {
        // Seeks the nearest stop that shares the height of the text. It may begin up to one height
        // before the text ends.
        const TabStop* next = nullptr;
        for (const TabStop& stop : stops_)
            if (stop.place.left > text.right - heightOf(text) && reachesInto(stop.place, text)
                && (!next || stop.place.left < next->place.left))
                next = &stop;
        const auto isBetween = [&](const PageLine& line) {
            return line.place.left > text.right && line.place.left < next->place.left
                && (reachesInto(line.place, text) || reachesInto(next->place, line.place));
        };
        // The test for null has to come first, as isBetween() reads the place of next.
        return next && std::ranges::none_of(lines_, isBetween) ? next : nullptr;
    }

    // Less than 1 where they are nearer to each other than to those around them.
    static double compareGaps(const std::vector<Row>& rows, std::size_t first, std::size_t last)
    {
        const auto gapBelow = [&](std::size_t i) { return rows[i].middle - rows[i + 1].middle; };
        double inside = 0, around = std::numeric_limits<double>::max();
        for (std::size_t i = first; i < last; ++i)
            inside = std::max(inside, gapBelow(i));
        if (first > 0)
            around = gapBelow(first - 1);
        if (last + 1 < rows.size())
            around = std::min(around, gapBelow(last));
        // Rows at 700, 680, 660 and 620, of which the first three are compared with the last, give
        // 20 / 40, that is 0.5. Without rows around them the divisor is huge and the result near
        // 0. The limit of 1 prevents a division by zero.
        return inside / std::max(around, 1.0);
    }

    // Whether one gap within them is wider than others there and around them, as between the rows
    // of two heads.
    static bool isTorn(const std::vector<Row>& rows, std::size_t first, std::size_t last)
    {
        double widest = 0, least = std::numeric_limits<double>::max();
        for (std::size_t i = first; i < last; ++i) {
            const double gap = rows[i].middle - rows[i + 1].middle;
            widest = std::max(widest, gap);
            least = std::min(least, gap);
        }
        // Gaps of 20 and 30 with 20 around them are torn, as 30 is more than 21 and 30 / 20 more
        // than 1.05. A single row never is, because its widest gap stays 0.
        return widest > 1.05 * least && compareGaps(rows, first, last) > 1.05;
    }

    static double middleOfRows(std::span<const Row> rows, const PageLine& head)
    {
        // Starts with an empty range, the top at the lowest value and the bottom at the highest,
        // which each item other than the head widens.
        double top = std::numeric_limits<double>::lowest(), bottom = -top;
        for (const Row& row : rows)
            for (const Item& item : row.items)
                if (item.text != &head) {
                    top = std::max(top, double(item.place.top));
                    bottom = std::min(bottom, double(item.place.bottom));
                }
        return (top + bottom) / 2;
    }

    // What several rows are for, or ask, may stand beside their middle. It is heard before them.
    void raiseHeads()
    {
        const std::vector<Row> rows = findRowsWithTexts();
        // Heads with about the same left edge share an entry. Its number is the first row that is
        // still free, so rows are given out from the top and none goes to two heads of a column.
        std::vector<std::pair<Fixed, std::size_t>> columns; // with the rows that their heads took
        for (const PageLine& line : lines_) {
            const FixedRect& head = line.place;
            const double middle = middleOf(head), height = heightOf(head);
            auto column = std::ranges::find_if(columns, [&](const auto& one) {
                return std::abs(double(one.first) - head.left) < height / 2;
            });
            if (column == columns.end())
                column = columns.insert(column, {head.left, 0});
            std::size_t& taken = column->second;
            const auto isNextText = [&](const PageLine& other) {
                return isRightAbove(other, line) || isRightAbove(line, other);
            };
            // Ends at the row beside the head, or at the first one below it. It is rows.size() if
            // there is none, which has to be ruled out before it serves as an index.
            std::size_t own = taken; // the first row that isn't above it
            while (own < rows.size() && rows[own].middle > middle + height / 2)
                ++own;
            const bool hasBoxes = own < rows.size() && beginsWithBox(line, rows[own]);
            const auto isOfHead = [&](const Row& row) {
                return isRowOf(line, row) && beginsWithBox(line, row) == hasBoxes;
            };
            // Goes up over free rows of the same sort, as long as each step is less than three
            // heights.
            std::size_t first = own;
            while (first > taken && isOfHead(rows[first - 1])
                && rows[first - 1].middle - (first < own ? rows[first].middle : middle)
                    < 3 * height)
                --first;
            // Positive while the middle of the rows is above the head. So findLast() adds rows
            // below until it is at most a quarter of a height above it.
            const auto missOfMiddle = [&](std::size_t last) {
                return middleOfRows(std::span{rows}.subspan(first, last + 1 - first), line)
                    - middle;
            };
            const auto findLast = [&] {
                std::size_t last = own;
                while (last + 1 < rows.size() && isOfHead(rows[last + 1])
                    && missOfMiddle(last) > height / 4)
                    ++last;
                return last;
            };
            std::size_t last = findLast();
            // With a height of 10, rows of the same height at 700, 680 and 660 and a head at 680,
            // own is 1 and first 0. Rows 0 and 1 miss by 10, so last goes on to 2, where the miss
            // is 0.
            const auto isCentred = [&] {
                return first < own && own < rows.size()
                    && std::abs(missOfMiddle(last)) <= height / 4;
            };
            // Each turn gives up the highest row and looks for the last one again. At the latest
            // it ends when first reaches own, as isCentred() is false then.
            while (isCentred() && isTorn(rows, first, last)) {
                ++first; // the upper ones are of the head before
                last = findLast();
            }
            const bool isInMiddle = isCentred();
            const TabStop* const behind = findStopBehind(head);
            // The label of a large field stands beside its first line.
            if (own < rows.size() && behind && heightOf(behind->place) > 2 * height
                && std::abs(double(behind->place.top) - head.top) < height / 2) {
                // Nothing is raised here, but the rows up to this one are no longer free for the
                // heads below.
                taken = own + 1;
                continue;
            }
            const auto isOther = [&](const Item& item) { return item.text && item.text != &line; };
            if (own < rows.size() && std::abs(rows[own].middle - middle) < height / 2 && behind
                && behind->kind == TabStop::Kind::box
                && std::ranges::none_of(rows[own].items, isOther)) { // an answer before its box
                taken = own + 1;
                continue;
            }
            const auto isInColumn = [&](const Row& row) { // as the field behind it
                return std::ranges::any_of(row.items, [&](const Item& item) {
                    return item.stop
                        && std::abs(double(item.place.left) - behind->place.left) < height / 2;
                });
            };
            // A text right before a field in its row is the label of that field. It is the head of
            // several rows only if it is centred beside them, they are clearly closer to each
            // other than to those around, and each has a stop in the column of that field.
            if (own < rows.size() && std::abs(rows[own].middle - middle) < height / 2 && behind
                && behind->kind == TabStop::Kind::field
                && !(isInMiddle && compareGaps(rows, first, last) < 0.95
                    && std::all_of(&rows[first], &rows[last] + 1, isInColumn))) {
                taken = own + 1;
                continue;
            }
            // A text with another right above or below it is one line of several and isn't raised.
            // It takes no rows either.
            if (own == rows.size() || !isOfHead(rows[own])
                || std::ranges::any_of(lines_, isNextText))
                continue;
            if (first == own) { // it stands beside their first one, or above them all
                // More than half a height above the row, it takes nothing. Beside the row it stays
                // where it is, level with the first, and just marks the rows that are its own.
                if (middle - rows[own].middle > height / 2)
                    continue;
                taken = own + 1;
                const auto gapAbove
                    = [&](std::size_t row) { return rows[row - 1].middle - rows[row].middle; };
                // Goes on while the gaps stay about the same. With gaps of 20, 20 and 40 between
                // four rows it takes three, as 40 is more than 1.2 times 20.
                while (taken < rows.size() && isOfHead(rows[taken])
                    && (taken + 1 == rows.size() || gapAbove(taken) < 1.2 * gapAbove(taken + 1))
                    && (taken == own + 1 || gapAbove(taken) < 1.2 * gapAbove(taken - 1)))
                    ++taken;
                continue;
            }
            if (!isInMiddle)
                continue;
            taken = last + 1;
            // The head is raised to the level of a text on its right in the first row, if there is
            // one, and otherwise to that of the highest stop there.
            const auto beside = std::ranges::find_if(rows[first].items,
                [&](const Item& item) { return item.text && item.place.left > head.right; });
            const double top
                = beside == rows[first].items.end() ? rows[first].middle : middleOf(beside->place);
            const auto up = static_cast<Fixed>(top - middle);
            // The place in lines_ stays as it was, so the heads and stops that follow are still
            // compared with where this line stood.
            for (const std::size_t text : line.texts) {
                texts_.places[text].top += up;
                texts_.places[text].bottom += up;
            }
        }
    }

    static bool reachesInto(const FixedRect& one, const FixedRect& other)
    {
        // The common part must be more than a quarter of the lower height. With heights of 10 and
        // 40 that is more than 2.5, so neighbours that just touch don't count.
        const double height = std::min(heightOf(one), heightOf(other));
        return std::min(one.top, other.top) - double(std::max(one.bottom, other.bottom))
            > height / 4;
    }

    Label findLabel(const TabStop& stop) const
    {
        const FixedRect& field = stop.place;
        // A text on the left of the stop before belongs there, so the label may not reach beyond
        // that. Without such a stop the limit is lower than any coordinate.
        double start = -std::numeric_limits<double>::max(); // behind the field before it
        for (const TabStop& other : stops_)
            if (other.place.right <= field.left && reachesInto(other.place, field))
                start = std::max(start, double(other.place.right));
        const PageLine* nearest = nullptr;
        for (const PageLine& line : lines_) {
            if (!reachesInto(line.place, field))
                continue;
            // A sentence may go on behind its field, and in the next line. But the next column may
            // have a label of several lines, too.
            const double behind = double(line.place.left) - field.right;
            const auto isAbove = [&](const PageLine& other) { return isRightAbove(other, line); };
            if (behind > -heightOf(line.place) / 2 && behind < 1.5 * heightOf(line.place)
                && line.beginsInSentence && std::ranges::none_of(lines_, isAbove))
                return {};
            const bool isOfRowAbove = middleOf(line.place) > field.top && isOfOther(line, field);
            // Of the lines that qualify, the one that ends farthest to the right is the start for
            // the label.
            if (isBefore(line, field, start) && !isOfRowAbove
                && (!nearest || nearest->place.right < line.place.right))
                nearest = &line;
        }
        if (!nearest)
            return {};
        Label label{nearest};
        // Grows from the nearest line, first upwards and then downwards, until findNext() has no
        // more. So the label stays ordered from the top.
        for (const PageLine* line = nearest; (line = findNext(*line, field, start, false));)
            label.insert(label.begin(), line);
        for (const PageLine* line = nearest; (line = findNext(*line, field, start, true));)
            label.push_back(line);
        const double height = heightOf(nearest->place);
        const double top = label.front()->place.top, bottom = label.back()->place.bottom;
        // Of two lines, a field that is only beside the lower one has a heading above its label.
        const bool isBesideBoth = label.size() != 2
            || (reachesInto(label.front()->place, field)
                && reachesInto(label.back()->place, field));
        // A label centred at the field needs no further proof. Lines from 706 down to 682 have
        // their middle at 694, which may miss that of the field by less than a third of a height.
        if (isBesideBoth && std::abs((top + bottom) / 2 - middleOf(field)) < height / 3)
            return label;
        // What is above or below the field may be a heading.
        const auto areApart = [&](const PageLine* upper, const PageLine* lower) {
            return !isBlock(*upper, *lower, field);
        };
        // Otherwise it must begin beside the field, or with a long line, and each two neighbours
        // must hold together by isBlock(). A single line has no neighbours and passes, but run()
        // makes nothing of it.
        if ((reachesInto(label.front()->place, field) || label.front()->isLong)
            && std::ranges::adjacent_find(label, areApart) == label.end())
            return label;
        // What is left must be flush with the top or the bottom of the field. Then each line has
        // to go on with the sentence above it, or stand beside the field together with that line.
        const bool isBesideField = std::abs(top - field.top) < height / 2
            || std::abs(bottom - field.bottom) < height / 2;
        const bool isOneText = std::ranges::adjacent_find(label,
                                   [&](const PageLine* upper, const PageLine* lower) {
                                       return !lower->beginsInSentence
                                           && !(reachesInto(upper->place, field)
                                               && reachesInto(lower->place, field));
                                   })
            == label.end();
        return isBesideField && isOneText ? label : Label{};
    }

    // In a row with others, whose fields are beside its last line.
    Label findLabelAbove(const FixedRect& field) const
    {
        // A text less than four heights before the field is taken for its label, even if
        // findLabel() has found just one line, so nothing above is touched.
        const bool hasTextBefore = std::ranges::any_of(lines_, [&](const PageLine& line) {
            const double gap = double(field.left) - line.place.right;
            return reachesInto(line.place, field) && gap > -heightOf(line.place) / 2
                && gap < 4 * heightOf(line.place);
        });
        if (hasTextBefore)
            return {};
        Label label;
        FixedRect next = field;
        std::optional<double> nextField;
        bool isInRow = false;
        // Walks from the bottom of the page, so that it meets the line right above the field first
        // and then those above that. The place that the coming line must stand on is kept in next.
        for (auto line = lines_.rbegin(); line != lines_.rend(); ++line) {
            const FixedRect& place = line->place;
            const double height = heightOf(place);
            if (std::abs(double(place.bottom) - next.top) > (label.empty() ? 1 : 0.5) * height
                || std::abs(double(place.left) - next.left) > height / 2)
                continue;
            // The room for the label ends with the field or at the nearest stop on the right of
            // its lowest line, whichever is farther.
            const double limit = std::max(double(field.right), nextField.value_or(field.right));
            // Ends the label at a line of another size, one that runs into a stop, or one with
            // room left. A line that ends at 120, with a height of 10 and a next word of 25, needs
            // 163. With a limit of 200 the word would have fitted, so the lines belong together
            // only if they were drawn in turn.
            if (!label.empty()
                && (std::abs(heightOf(label.front()->place) - height) > 0.15 * height
                    || (place.right + 1.8 * height + label.front()->firstWord < limit
                        && !isDrawnNext(*line, *label.front()))
                    || goesOnWithStop(place)))
                break;
            if (label.empty() ? findStopBehind(place) != nullptr : areRows(place, next))
                return {}; // it is the label of that, or a column of texts
            label.insert(label.begin(), &*line);
            next = place;
            // Only the lowest line of the label is looked at here. Without a stop beside it the
            // label isn't in a row with others, and none is returned.
            for (const TabStop& stop : stops_)
                if (label.size() == 1 && reachesInto(stop.place, place)) {
                    isInRow = true;
                    if (stop.place.left > place.right)
                        nextField = std::min(
                            nextField.value_or(stop.place.left), double(stop.place.left));
                }
        }
        return isInRow ? label : Label{};
    }

    // As two lines of a cell are, wherever its author has ended them.
    bool isDrawnNext(const PageLine& upper, const PageLine& lower) const
    {
        // Numbers that follow each other mark two texts drawn in turn. A 0 tells nothing about the
        // order.
        const std::uint32_t drawn = texts_.drawn[upper.texts.back()];
        return drawn != 0 && texts_.drawn[lower.texts.front()] == drawn + 1;
    }

    // Whether two lines, one above the other, have fields of one column beside them.
    bool areRows(const FixedRect& upper, const FixedRect& lower) const
    {
        return std::ranges::any_of(stops_, [&](const TabStop& stop) {
            return reachesInto(stop.place, upper) && !reachesInto(stop.place, lower)
                && std::ranges::any_of(stops_, [&](const TabStop& next) {
                       return reachesInto(next.place, lower)
                           && std::abs(double(next.place.left) - stop.place.left)
                           < heightOf(lower) / 4;
                   });
        });
    }

    // In a row that goes on behind it, as with a price or other boxes apart from it.
    Label findLabelBehind(const FixedRect& box) const
    {
        Label label;
        // Relies on the lines coming from the top. The first has to begin behind the centre of the
        // box and less than two heights from its end, and each later one is compared with the last
        // that was found.
        for (const PageLine& line : lines_) {
            const FixedRect& place = line.place;
            const double height = heightOf(place);
            const bool isNext = label.empty()
                ? place.left > centerOf(box) && place.left - double(box.right) < 2 * height
                    && reachesInto(place, box)
                : std::abs(gapBetween(*label.back(), line)) < height / 2
                    && (std::abs(double(place.left) - label[0]->place.left) < height / 4
                        || (line.beginsInSentence
                            && std::abs(double(place.left) - box.left) < height / 4))
                    && !areApart(*label.back(), line);
            // A line that belongs to another stop ends the label, so nothing below it is joined
            // either.
            if (isNext && isOfOtherRow(line, box))
                break;
            if (isNext)
                label.push_back(&line);
        }
        if (label.size() < 2)
            return {};
        const FixedRect& first = label[0]->place;
        if (goesOnWithStop(first))
            return {};
        const auto isBehind = [&](const FixedRect& next) {
            return next.left > first.right && reachesInto(next, box);
        };
        // If nothing else stands on the right in the row of the box, the label keeps its lines.
        const bool goesOn = std::ranges::any_of(lines_, isBehind, &PageLine::place)
            || std::ranges::any_of(stops_, isBehind, &TabStop::place);
        return goesOn ? label : Label{};
    }

    // Whether a field or a box follows a text as its next word.
    bool goesOnWithStop(const FixedRect& text) const
    {
        return std::ranges::any_of(stops_, [&](const TabStop& stop) {
            return reachesInto(stop.place, text)
                && std::abs(double(stop.place.left) - text.right) < 0.6 * heightOf(text);
        });
    }

    // Whether it stands behind another stop, or right before or above one.
    bool isOfOtherRow(const PageLine& line, const FixedRect& box) const
    {
        const FixedRect& text = line.place;
        const double height = heightOf(text);
        // Stops in the row of the box itself don't count. Of the others, a field right below the
        // text claims it, or a stop beside it that begins less than 0.6 heights behind its end.
        return std::ranges::any_of(stops_, [&](const TabStop& stop) {
            const bool isBelow = stop.kind == TabStop::Kind::field
                && std::abs(double(text.bottom) - stop.place.top) < height
                && std::abs(double(text.left) - stop.place.left) < height / 2;
            return !reachesInto(stop.place, box)
                && (isBelow
                    || (reachesInto(stop.place, text)
                        && stop.place.left < text.right + 0.6 * height));
        });
    }

    static bool isBefore(const PageLine& line, const FixedRect& field, double start)
    {
        // Half a height of overlap is allowed at both ends.
        const double height = heightOf(line.place);
        return line.place.right < field.left + height / 2 && line.place.left > start - height / 2;
    }

    static double gapBetween(const PageLine& upper, const PageLine& lower)
    {
        // Negative where the two overlap in height.
        return double(upper.place.bottom) - lower.place.top;
    }

    static bool isRightAbove(const PageLine& upper, const PageLine& lower)
    {
        // A common left edge, right edge or centre is enough, so that centred texts hold together
        // as well as flush ones. No line is right above itself, as its own gap is minus its
        // height.
        const double reach = heightOf(upper.place) / 2;
        const auto isInLine
            = [&](double one, double other) { return std::abs(one - other) < reach; };
        return std::abs(gapBetween(upper, lower)) < reach
            && (isInLine(upper.place.left, lower.place.left)
                || isInLine(upper.place.right, lower.place.right)
                || isInLine(centerOf(upper.place), centerOf(lower.place)));
    }

    // The lines of a text are closer to each other than to those of the rows around it.
    bool areApart(const PageLine& upper, const PageLine& lower) const
    {
        // With a gap of 4 and a height of 10 the limit is 2.5. A neighbour at 2 shows that the two
        // lines belong to different texts, while one at 3 doesn't.
        const double most = gapBetween(upper, lower) - 0.15 * heightOf(upper.place);
        return std::ranges::any_of(lines_, [&](const PageLine& other) {
            return (isRightAbove(other, upper) && gapBetween(other, upper) < most)
                || (isRightAbove(lower, other) && gapBetween(lower, other) < most);
        });
    }

    // The line of the same label that is above or below another one.
    const PageLine* findNext(
        const PageLine& line, const FixedRect& field, double start, bool isBelow) const
    {
        const double height = heightOf(line.place);
        // The first line that passes these tests decides. Either it is returned or null is, and no
        // later one is tried.
        for (const PageLine& next : lines_) {
            const PageLine &upper = isBelow ? line : next, &lower = isBelow ? next : line;
            if (&next == &line || !isRightAbove(upper, lower)
                || std::abs(heightOf(next.place) - height) > 0.2 * height
                || heightOf(lower.place) > 1.05 * heightOf(upper.place) // a heading
                || !isBefore(next, field, start) || isOfOther(next, field)
                || (isBelow && std::abs(double(next.place.left) - line.place.left) > height / 4
                    && goesOnBehindBoxes(next, field))
                || goesOnBehindFields(upper, lower)
                || (hasTextForField(next, field) && (isBelow || !isOfOther(line, field))))
                continue;
            // The next word had no room there, less what cells have around their texts.
            const bool isFull = upper.place.right + 1.8 * height + lower.firstWord > field.left;
            // A colon or a question mark ends a label, so nothing is joined below it. A line that
            // had room for the next word goes on only if isBlock() finds both in one text.
            return (isFull || isBlock(upper, lower, field)) && upper.last != ':'
                    && upper.last != '?' && !areApart(upper, lower)
                    && !(isBelow && isHeading(next, field))
                ? &next
                : nullptr;
        }
        return nullptr;
    }

    // As "Yearly fee:" below a field and its label, and above choices or the heads of a table.
    bool isHeading(const PageLine& line, const FixedRect& field) const
    {
        const double height = heightOf(line.place);
        // Covers what begins less than two heights below the line, between one height on its left
        // and the right edge of the field.
        const auto isNext = [&](const FixedRect& place) {
            const double gap = double(line.place.bottom) - place.top;
            return gap > -height / 2 && gap < 2 * height && place.left < field.right
                && place.left > line.place.left - height;
        };
        if (line.last != ':' || line.beginsInSentence || reachesInto(line.place, field))
            return false;
        const auto stop = std::ranges::find_if(stops_, isNext, &TabStop::place);
        const auto isHead = [&](const PageLine& next) {
            // Texts count as heads while they are above the stop that was found. Below it they
            // would be in the rows of the table.
            return isNext(next.place)
                && (stop == stops_.end() || middleOf(next.place) > stop->place.top);
        };
        const auto isBelow = [&](const FixedRect& place) { return place.top < line.place.bottom; };
        const bool isLast = std::ranges::none_of(stops_, isBelow, &TabStop::place)
            && std::ranges::none_of(lines_, isBelow, &PageLine::place);
        // One of three signs is enough: a box comes next, a long line is the last thing above a
        // table, or two or more texts stand right below.
        return (stop != stops_.end() && stop->kind == TabStop::Kind::box)
            || (isAboveTable_ && isLast && line.isLong)
            || std::ranges::count_if(lines_, isHead) > 1;
    }

    // As "if you can." behind the last of several answers, below the label of a field.
    bool goesOnBehindBoxes(const PageLine& line, const FixedRect& field) const
    {
        return line.beginsInSentence && !isBeside(line.place, field)
            && isBehindBox(line.place, stops_);
    }

    // As "We lend [ ] the key of [ ] for the" above "following rooms".
    bool goesOnBehindFields(const PageLine& upper, const PageLine& lower) const
    {
        // Finds the rightmost line beside the upper one that was drawn with it. If that is another
        // line, ends without a stop mark and has no stop behind it, the sentence goes on from
        // there and not from the upper line.
        const std::size_t drawn = texts_.drawn[upper.texts[0]];
        const PageLine* last = &upper;
        for (const PageLine& line : lines_)
            if (texts_.drawn[line.texts[0]] == drawn && isBeside(line.place, upper.place)
                && line.place.left > last->place.left)
                last = &line;
        return drawn != 0 && last != &upper && lower.beginsInSentence
            && std::string_view{".:?!"}.find(last->last) == std::string_view::npos
            && !findStopBehind(last->place);
    }

    // Whether another text stands beside it, above or below a field and in line with that, as in a
    // column of which some rows have nothing to fill in.
    bool hasTextForField(const PageLine& line, const FixedRect& field) const
    {
        return std::ranges::any_of(lines_, [&](const PageLine& other) {
            return std::abs(double(other.place.left) - field.left) < heightOf(line.place) / 2
                && other.place.left > line.place.right && reachesInto(other.place, line.place)
                && !reachesInto(other.place, field);
        });
    }

    // Whether two lines are in a text that is apart from all above and below it, and has no other
    // field. So are those of a label, wherever its author has ended them.
    bool isBlock(const PageLine& upper, const PageLine& lower, const FixedRect& field) const
    {
        // The gap between the two lines is the measure for those around them.
        const double height = heightOf(upper.place), own = gapBetween(upper, lower);
        bool isAlone = true;
        const auto isApart = [&](const PageLine* line, bool isBelow) {
            // Walks away from the pair, one line a turn. With an own gap of 2 and a height of 20,
            // a gap of more than 7 ends the text, and one of up to 4 goes on with that line.
            // Anything between, a stop so near, or a line of another field means that the text
            // isn't apart.
            while (true) {
                const PageLine* next = nullptr;
                double nearest = std::numeric_limits<double>::max();
                const auto lookAt = [&](const FixedRect& place, const PageLine* text) {
                    const double gap = isBelow ? double(line->place.bottom) - place.top
                                               : double(place.bottom) - line->place.top;
                    const double further = middleOf(line->place) - middleOf(place);
                    // The distance of the middles rules out the line itself and what is on its
                    // other side.
                    if (!isAboveOrBelow(place, line->place) || gap < -height / 2 || gap >= nearest
                        || (isBelow ? further : -further) <= 0)
                        return;
                    nearest = gap;
                    next = text;
                };
                for (const TabStop& stop : stops_)
                    lookAt(stop.place, nullptr);
                for (const PageLine& other : lines_)
                    lookAt(other.place, &other);
                if (nearest > own + height / 4) {
                    // Here next is null if a stop or nothing at all follows. The text is alone if
                    // that is so on both sides.
                    isAlone = isAlone && !next;
                    return true;
                }
                if (!next || nearest > own + height / 10 || isOfOther(*next, field))
                    return false;
                line = next;
            }
        };
        // A text with no other above or below has nothing to compare its gaps with, so its lower
        // line must be beside the field as well.
        return isApart(&upper, false) && isApart(&lower, true)
            && (!isAlone || reachesInto(lower.place, field));
    }

    bool hasLabelBefore(const FixedRect& field) const
    {
        // Spares isOfOther() from giving a text to the field below it if that has its label on the
        // left already.
        return std::ranges::any_of(lines_, [&](const PageLine& line) {
            const double gap = double(field.left) - line.place.right;
            return gap > -heightOf(line.place) / 2 && gap < 4 * heightOf(line.place)
                && reachesInto(line.place, field);
        });
    }

    // Whether a field of another row is beside or right below it. Those of other columns have rows
    // of their own.
    bool isOfOther(const PageLine& line, const FixedRect& field) const
    {
        const FixedRect& text = line.place;
        const double height = heightOf(text);
        // A line belongs elsewhere if it is right before a stop, right above one without a label
        // on its left, or beside one that begins before the end of this field. Stops that share
        // the height of the given field never count.
        const TabStop* const behind = findStopBehind(text);
        return (behind && !reachesInto(behind->place, field))
            || std::ranges::any_of(stops_, [&](const TabStop& stop) {
                   const bool isBelow = std::abs(double(text.bottom) - stop.place.top) < height
                       && std::abs(double(text.left) - stop.place.left) < height / 2
                       && !hasLabelBefore(stop.place);
                   const bool isBeside = reachesInto(stop.place, text)
                       && stop.place.left < field.right
                       && text.left - double(stop.place.right) < 1.5 * height;
                   return (isBelow || isBeside) && !reachesInto(stop.place, field);
               });
    }

    void straighten(const Label& label, const FixedRect& field)
    {
        // The first line gives the left edge and the height, the widest one the right edge. With
        // the middle of the field at 680 and a height of 10 the line is from 685 to 675. Beside a
        // field of more than 2.5 heights the label keeps the level of its first line.
        const FixedRect& first = label.front()->place;
        const double height = heightOf(first);
        const double middle = heightOf(field) > 2.5 * height ? middleOf(first) : middleOf(field);
        Fixed right = first.right;
        std::vector<std::size_t> texts;
        // The texts are gathered line by line from the top, which is the order they are read in.
        for (const PageLine* line : label) {
            right = std::max(right, line->place.right);
            std::ranges::copy(line->texts, std::back_inserter(texts));
        }
        putInLine(texts_.places, texts,
            {first.left, static_cast<Fixed>(middle + height / 2), right,
                static_cast<Fixed>(middle - height / 2)});
    }

    // Both belong to the caller and are changed in place, so they have to outlive this object.
    PageTexts& texts_;
    std::vector<TabStop>& stops_;
    bool isAboveTable_ = false;
    std::vector<PageLine> lines_;
};

}

void straightenLabels(PageTexts& texts, std::vector<TabStop>& stops, bool isAboveTable)
{
    Straightener{texts, stops, isAboveTable}.run();
}

}
