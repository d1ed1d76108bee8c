/*
 * Finds columns of fields and boxes that stand side by side, each below a heading of its own, and
 * gives a rectangle for each column. Joined texts and stops go into one list from the top of the
 * page, and run() tries the texts below the blocks already found as a first heading. findHeads()
 * sets the height and places that readColumns() and its tests rely on, so it has to come first.
 * readColumns() then sorts what is below into lines for each column, and cuts from the first line
 * on that does not fit, until the rest agrees or the try fails.
 */
#include "system/reading/headed_blocks.h"

#include <algorithm>
#include <cstddef>
#include <functional>
#include <limits>
#include <string>
#include <utility>

namespace os {
namespace {

// Works on one page. Items keep pointers to the caller's stops, and entries keep pointers into
// items_, so neither list may change while run() is at work.
class HeadedBlocks {
public:
    HeadedBlocks(const PageTexts& texts, const std::vector<TabStop>& stops)
    {
        for (PageLine& line : joinTexts(texts.places, stops)) {
            // Put together without spaces, as they are only compared with those of other lines, in
            // hasOtherBeside().
            std::string words;
            for (const std::size_t text : line.texts)
                words += texts.words[text];
            items_.push_back({line.place, nullptr, std::move(words)});
        }
        for (const TabStop& stop : stops)
            items_.push_back({stop.place, &stop});
        // Everything later relies on this order: lines of a column are built by looking at the
        // last one only, and reading stops at the first item that does not belong.
        std::ranges::stable_sort(
            items_, std::greater{}, [](const Item& item) { return topOf(item); });
    }

    std::vector<std::vector<FixedRect>> run()
    {
        std::vector<std::vector<FixedRect>> found;
        double bottom = std::numeric_limits<double>::max(); // of the last ones
        for (const Item& item : items_) {
            // What reaches above the bottom of the last blocks is within or beside them, and must
            // not become the heading of others.
            if (item.stop || topOf(item) > bottom)
                continue;
            columns_ = findHeads(item);
            // An empty list means that findHeads() refused, and a single column has nothing beside
            // it.
            if (columns_.size() < 2 || !readColumns())
                continue;
            bottom = bottom_;
            std::vector<FixedRect>& blocks = found.emplace_back();
            for (std::size_t i = 0; i < columns_.size(); ++i) {
                // A column ends where the next begins. With headings 10 high at 50 and 300, the
                // first goes from 45 to 295. The last has no end of its own, and half of the
                // greatest value leaves room to add to it.
                const Fixed end = i + 1 < columns_.size() ? columns_[i + 1].left
                                                          : std::numeric_limits<Fixed>::max() / 2;
                blocks.push_back({columns_[i].left, top_, end, static_cast<Fixed>(bottom_)});
            }
        }
        return found;
    }

private:
    struct Item {
        FixedRect place;
        const TabStop* stop = nullptr; // or else a text
        std::string words = {};

        bool isField() const { return stop && stop->kind == TabStop::Kind::field; }
        bool isBox() const { return stop && stop->kind == TabStop::Kind::box; }
    };
    using Entry = std::vector<const Item*>; // on one line of a column, from the left
    struct Column {
        Fixed left = 0;
        std::vector<Entry> entries = {}; // from the top
    };

    // Texts and fields may reach a little into those above and below.
    static double topOf(const Item& item)
    {
        // Only the middle six tenths of the height count. Of an item from 100 to 110, that is 102
        // to 108, so a neighbour that reaches in by 1 is still on another line.
        return middleOf(item.place) + 0.3 * heightOf(item.place);
    }
    static double bottomOf(const Item& item)
    {
        return middleOf(item.place) - 0.3 * heightOf(item.place);
    }
    static double topOf(const Entry& entry)
    {
        // An entry is never empty, as each is made right before its first item is put in;
        // otherwise there would be nothing to point to here.
        return topOf(*std::ranges::max(entry, {}, [](const Item* item) { return topOf(*item); }));
    }
    static double bottomOf(const Entry& entry)
    {
        return bottomOf(
            *std::ranges::min(entry, {}, [](const Item* item) { return bottomOf(*item); }));
    }

    // All texts on the line of the first one; none where a field or a box stands there.
    std::vector<Column> findHeads(const Item& first)
    {
        std::vector<Column> columns;
        height_ = heightOf(first.place);
        top_ = first.place.top;
        // In spite of its name, this is the lower end of the first heading, trimmed as in
        // bottomOf(). Lines of the columns start below it.
        firstTop_ = bottomOf(first);
        for (const Item& item : items_)
            if (bottomOf(item) < topOf(first) && topOf(item) > bottomOf(first)) {
                if (item.stop)
                    return {};
                // Half a height to the left, so that lines which begin slightly before their
                // heading still fall into its column. Adding the same half again gives back the
                // edge of the heading, as the tests below do.
                columns.push_back({item.place.left - static_cast<Fixed>(height_ / 2)});
                top_ = std::max(top_, item.place.top);
            }
        std::ranges::sort(columns, {}, &Column::left);
        // A text right above a heading, or one of nearly the same height right below it, at the
        // same left edge, makes it a line of a longer text. One such heading is enough to refuse
        // all of them.
        const auto isWithinText = [&](const Item& item) {
            return !item.stop && std::ranges::any_of(columns, [&](const Column& column) {
                return isNear(item.place.left, column.left + static_cast<Fixed>(height_ / 2),
                           height_ / 4)
                    && (isNear(item.place.bottom, top_, height_ / 2)
                        || (isNear(item.place.top, first.place.bottom, height_ / 4)
                            && isNear(item.place.top - item.place.bottom,
                                first.place.top - first.place.bottom, height_ / 10)));
            });
        };
        // A field whose bottom is right above the headings has them as captions below it, so they
        // do not head anything.
        const auto isFieldOfCaption = [&](const Item& item) {
            return item.isField() && isNear(item.place.bottom, top_, height_ / 2)
                && std::ranges::any_of(columns, [&](const Column& column) {
                       return isNear(item.place.left, column.left + static_cast<Fixed>(height_ / 2),
                           height_ / 2);
                   });
        };
        if (std::ranges::any_of(items_, isWithinText)
            || std::ranges::any_of(items_, isFieldOfCaption))
            return {};
        return columns;
    }

    std::size_t columnOf(const Item& item) const
    {
        // Counts the columns that begin at or before the item, so the result is one more than the
        // index. With columns from 45 and 295, an item at 320 gives 2, and one at 40 gives 0.
        const auto next = std::ranges::upper_bound(columns_, item.place.left, {}, &Column::left);
        return static_cast<std::size_t>(next - columns_.begin()); // 0 on the left of all
    }

    // Down to what goes from one into the other, and to what is none of one's own.
    bool readColumns()
    {
        for (const Item& item : items_) {
            if (topOf(item) > firstTop_)
                continue;
            const std::size_t column = columnOf(item);
            // Something left of all columns, or reaching into the next one by more than the slack
            // of fixedOne, ends the reading for all columns, not just for its own. The last column
            // has no next one to reach into.
            if (column == 0
                || (column < columns_.size()
                    && item.place.right > columns_[column].left + fixedOne))
                break;
            std::vector<Entry>& entries = columns_[column - 1].entries;
            // An item that shares some height with the last line joins it, and otherwise begins a
            // new one. The line may grow downwards as items are added.
            if (entries.empty() || bottomOf(entries.back()) > topOf(item))
                entries.emplace_back();
            entries.back().push_back(&item);
        }
        // Until here the items of a line are in order of their height. The tests take the front as
        // the leftmost, so this has to come before them.
        for (Column& column : columns_)
            for (Entry& entry : column.entries)
                std::ranges::sort(entry, {}, [](const Item* item) { return item->place.left; });
        isTorn_ = false;
        // Each cut may change the verdict on what remains, as a line may lose the one below it or
        // become the last of all, so the tests run again. It comes to an end because every cut
        // takes away at least the line that was found.
        while (cutOthers()) { }
        if (isTorn_)
            return false;
        // Each column needs a stop, and one of them at least two. Two headings with a single field
        // each are refused, as they may just be captions.
        std::size_t most = 0;
        for (const Column& column : columns_) {
            std::size_t stops = 0;
            for (const Entry& entry : column.entries)
                stops += static_cast<std::size_t>(std::ranges::count_if(
                    entry, [](const Item* item) { return item->stop != nullptr; }));
            if (stops == 0)
                return false;
            most = std::max(most, stops);
        }
        bottom_ = findBottom(-std::numeric_limits<double>::max());
        return most > 1 && areWhole();
    }

    // Whether no heading goes on right below, as the first line of a caption does
    bool areWhole() const
    {
        return std::ranges::all_of(columns_, [&](const Column& column) {
            const Item& next = *column.entries.front().front();
            // firstTop_ and topOf() are both trimmed. With a heading and a text each 10 high, 2
            // are taken off on either side, so the real gap has to be more than 4.
            return next.stop || firstTop_ - topOf(next) > 0.8 * height_;
        });
    }

    // Of what is above a line
    double findBottom(double line) const
    {
        double bottom = firstTop_;
        for (const Column& column : columns_)
            for (const Entry& entry : column.entries)
                if (topOf(entry) > line)
                    for (const Item* item : entry)
                        bottom = std::min(bottom, double(item->place.bottom));
        return bottom;
    }

    // From the first entry on that is none of its column; false if there is none.
    bool cutOthers()
    {
        const Entry* first = nullptr;
        bool isInText
            = false; // as a caption of several lines, which may be anywhere beside its field
        // Takes the first line of each column that does not fit, and of those the highest on the
        // page, as a cut there goes through all columns.
        for (const Column& column : columns_)
            for (std::size_t i = 0; i < column.entries.size(); ++i)
                if (const Entry& entry = column.entries[i]; !isOfColumn(column, i)) {
                    if (!first || topOf(*first) < topOf(entry)) {
                        first = &entry;
                        // Notes whether the cut would go through a text of several lines: one that
                        // goes on from the line above, goes on below, or has two lines within this
                        // entry. Such a cut makes the whole try fail.
                        isInText = (i > 0 && isNextLine(column.entries[i - 1], entry))
                            || (i + 1 < column.entries.size()
                                && isNextLine(entry, column.entries[i + 1]))
                            || (entry.size() > 1 && !entry[0]->stop && !entry[1]->stop
                                && isAboveOrBelow(entry[0]->place, entry[1]->place));
                    }
                    break;
                }
        if (!first)
            return false;
        isTorn_ = isTorn_ || isInText;
        // Kept as numbers, since erasing below moves the entries and the pointer would no longer
        // lead to this one.
        const double end = topOf(*first), bottom = bottomOf(*first);
        // Others beside it that are of theirs tell that these are no such blocks.
        for (const Column& column : columns_)
            for (std::size_t i = 0; i < column.entries.size(); ++i)
                if (const Entry& entry = column.entries[i];
                    topOf(entry) > bottom && bottomOf(entry) < end && isOfColumn(column, i))
                    isTorn_ = true;
        // Whatever reaches below the upper end of the line that was found goes too, in every
        // column, so that all of them end at the same height.
        for (Column& column : columns_)
            std::erase_if(column.entries, [&](const Entry& entry) {
                return bottomOf(entry) < end || topOf(entry) <= end; // which may have no height
            });
        return !isTorn_;
    }

    bool isOfColumn(const Column& column, std::size_t i) const
    {
        // The verdict depends on the lines above and below as they are now, and on the other
        // columns. Place and gaps are tested first, then lines of text only, and then those with
        // stops by what they begin with.
        const Entry& entry = column.entries[i];
        const Entry* const above = i > 0 ? &column.entries[i - 1] : nullptr;
        const Entry* const below = i + 1 < column.entries.size() ? &column.entries[i + 1] : nullptr;
        const Item& first = *entry.front();
        const bool isLast = isLastOfAll(column, entry);
        // With headings 10 high, a gap of more than 22.5 is too wide unless there was a wider one
        // above. A line that has nothing beside or below it in other columns is also refused when
        // its gap exceeds the widest above by more than 12.
        if (!isInLine(column, i) || isBehindGap(entry, 2 * height_, height_ / 4)
            || (isLast && isBehindGap(entry, 0, 1.2 * height_)))
            return false;
        const bool hasStop
            = std::ranges::any_of(entry, [](const Item* item) { return item->stop != nullptr; });
        if (!hasStop && isLast
            && !(below && below->front()->isField() && isAsAbove(column, i + 1, true)))
            return false; // as a question that all are asked
        // A line of text only stays if it is a single text that is a caption, is part of a longer
        // text, or has stops beside it. It goes if the boxes below it are answers which continue
        // in another column, since the question is then for all columns.
        if (!hasStop)
            return entry.size() == 1 && !(below && isOfAll(column, *below))
                && ((below && areCaptionsOf(entry, *below)
                        && !(below->front()->isBox() && hasOtherBeside(column, first)))
                    || (above && isNextLine(*above, entry)) || (below && isNextLine(entry, *below))
                    || hasOthersBeside(column, entry));
        if (!above && first.stop) // a question with its answers, or the caption of a field
            return false;
        // There is a line above here, because a first line that begins with a stop was refused
        // just before.
        if (first.isField())
            return areCaptionsOf(*above, entry) && (!isLast || isAsAbove(column, i, true));
        // A box needs its answer right behind it, not more than about a heading's height away.
        if (first.isBox())
            return entry.size() > 1 && !entry[1]->stop
                && isNear(entry[1]->place.left, first.place.right, height_);
        if (entry.size() == 1) // a button
            return false;
        // What is left begins with a text or another kind of stop, and its second item must be a
        // stop. A box there is refused if the line is the last of all or its answers go on beside
        // it.
        return entry[1]->stop && !(entry[1]->isBox() && (isLast || hasAnswersBeside(column, entry)))
            && isAsAbove(column, i, isLast);
    }

    // Whether nothing of the next blocks is beside or below it.
    bool isLastOfAll(const Column& own, const Entry& entry) const
    {
        // The rightmost column never counts as last. For the others it is enough to look at the
        // lowest line, as the entries are from the top.
        return &own != &columns_.back()
            && std::ranges::none_of(columns_, [&](const Column& column) {
                   return &column != &own && !column.entries.empty()
                       && bottomOf(column.entries.back()) < topOf(entry);
               });
    }

    // Whether a text, or the field above it, is right above each field or box of an entry, and
    // before no field there.
    static bool areCaptionsOf(const Entry& above, const Entry& entry)
    {
        // If the line above has any stops, only those can match, so that a text beside a field is
        // not taken for the caption of what is below.
        const bool hasStops
            = std::ranges::any_of(above, [](const Item* item) { return item->stop != nullptr; });
        return std::ranges::all_of(entry, [&](const Item* item) {
            return !item->stop || std::ranges::any_of(above, [&](const Item* upper) {
                const double height = heightOf(upper->place);
                return hasStops == (upper->stop != nullptr)
                    && isNear(upper->place.left, item->place.left, height)
                    && isNear(upper->place.bottom, item->place.top, height);
            });
        }) && entry.front()->stop;
    }

    // Whether two lines are of one text.
    bool isNextLine(const Entry& above, const Entry& below) const
    {
        // Only the leftmost items are compared. With headings 12 high, the left edges may differ
        // by about 3, and the bottom of one and the top of the other by about 4.
        const Item &upper = *above.front(), &lower = *below.front();
        return !upper.stop && !lower.stop && isNear(upper.place.left, lower.place.left, height_ / 4)
            && isNear(upper.place.bottom, lower.place.top, height_ / 3);
    }

    bool hasOthersBeside(const Column& own, const Entry& entry) const
    {
        // Two lines are beside each other if their trimmed heights overlap, even where their tops
        // differ.
        return std::ranges::any_of(columns_, [&](const Column& column) {
            return &column != &own && std::ranges::any_of(column.entries, [&](const Entry& other) {
                return topOf(other) > bottomOf(entry) && bottomOf(other) < topOf(entry)
                    && std::ranges::any_of(
                        other, [](const Item* item) { return item->stop != nullptr; });
            });
        });
    }

    // Whether answers go on in another column, below no question of its own.
    bool isOfAll(const Column& own, const Entry& answers) const
    {
        // Goes up over the lines that begin with a box to the one before them, which must have no
        // stop. Of a text and two boxes below it, the second box leads to the text. If boxes begin
        // the column, it ends on a box, and there is no question.
        const auto hasQuestion = [](const Column& column, std::size_t i) {
            while (i > 0 && column.entries[i].front()->isBox())
                --i;
            return std::ranges::none_of(
                column.entries[i], [](const Item* item) { return item->stop != nullptr; });
        };
        for (const Column& column : columns_)
            for (std::size_t i = 0; &column != &own && i < column.entries.size(); ++i)
                if (const Entry& other = column.entries[i]; other.front()->isBox()
                    && topOf(other) > bottomOf(answers) && bottomOf(other) < topOf(answers)
                    && !hasQuestion(column, i))
                    return true;
        return false;
    }

    // As another question, which then has nothing to do with the heading above it.
    bool hasOtherBeside(const Column& own, const Item& question) const
    {
        return std::ranges::any_of(columns_, [&](const Column& column) {
            return &column != &own && std::ranges::any_of(column.entries, [&](const Entry& other) {
                const Item& first = *other.front();
                return topOf(first) > bottomOf(question) && bottomOf(first) < topOf(question)
                    && first.words != question.words;
            });
        });
    }

    // In the next column, of a question that has a single one in its own.
    bool hasAnswersBeside(const Column& own, const Entry& question) const
    {
        // With two or more boxes of its own, a question has its answers in its column, and what is
        // beside it does not matter.
        return std::ranges::count_if(question, &Item::isBox) == 1
            && std::ranges::any_of(columns_, [&](const Column& column) {
                   return &column != &own
                       && std::ranges::any_of(column.entries, [&](const Entry& other) {
                              return other.front()->isBox() && topOf(other) > bottomOf(question)
                                  && bottomOf(other) < topOf(question);
                          });
               });
    }

    // Each line begins where the heading does, or another one above it.
    bool isInLine(const Column& column, std::size_t i) const
    {
        // With a heading 10 high at 50, a line may begin up to about 7 from there. Any item in an
        // earlier line of the column counts as well, so a line may begin below a field further
        // right.
        const Fixed left = column.entries[i].front()->place.left;
        const auto isHere = [&](Fixed other) { return isNear(left, other, 0.7 * height_); };
        return isHere(column.left + static_cast<Fixed>(height_ / 2))
            || std::any_of(column.entries.begin(),
                column.entries.begin() + static_cast<std::ptrdiff_t>(i), [&](const Entry& entry) {
                    return std::ranges::any_of(
                        entry, [&](const Item* item) { return isHere(item->place.left); });
                });
    }

    // Whether its fields are in line with those above them, on one side or both, or one is right
    // behind its caption, as all of them are then where both sides count.
    bool isAsAbove(const Column& column, std::size_t i, bool areBoth) const
    {
        std::vector<FixedRect> above;
        // Stays true only if every line above that has fields has its first one right behind a
        // caption.
        bool areBehindCaptions = true;
        for (std::size_t k = 0; k < i; ++k)
            for (const Item* item : column.entries[k])
                if (item->isField()) {
                    above.push_back(item->place);
                    areBehindCaptions &= isRightBehindCaption(column.entries[k]);
                }
        const Entry& entry = column.entries[i];
        // With no fields above, or none in this line, there is nothing to compare, and it passes.
        if (above.empty() || std::ranges::none_of(entry, &Item::isField))
            return true;
        const auto isInLine = [&](Fixed FixedRect::*side, const FixedRect& own) {
            return std::ranges::any_of(above, [&](const FixedRect& place) {
                return isNear(place.*side, own.*side, height_ / 4);
            });
        };
        const auto first = std::ranges::find_if(entry, &Item::isField);
        const auto last = std::find_if(entry.rbegin(), entry.rend(), std::mem_fn(&Item::isField));
        // The left edge of the first field and the right edge of the last may match different
        // fields above, so two short fields can stand below one wide field.
        const bool isLeft = isInLine(&FixedRect::left, (*first)->place),
                   isRight = isInLine(&FixedRect::right, (*last)->place);
        return (areBoth ? isLeft && isRight : isLeft || isRight)
            || ((!areBoth || areBehindCaptions) && isRightBehindCaption(entry));
    }

    bool isRightBehindCaption(const Entry& entry) const
    {
        // Only the first field counts, measured from the end of the leftmost text. A line that
        // begins with a stop has no caption in this sense.
        const auto field = std::ranges::find_if(entry, &Item::isField);
        return field != entry.end() && !entry[0]->stop
            && isNear(entry[0]->place.right, (*field)->place.left, height_);
    }

    // Wider than those above it, and than the widest that is given, by more than that
    bool isBehindGap(const Entry& entry, double widest, double most) const
    {
        // Lines of all columns are taken together, so a gap in one column that is filled in
        // another does not count as one.
        std::vector<const Entry*> above; // from the top
        for (const Column& column : columns_)
            for (const Entry& one : column.entries)
                if (topOf(one) > topOf(entry))
                    above.push_back(&one);
        std::ranges::sort(above, std::greater{}, [](const Entry* one) { return topOf(*one); });
        double bottom = firstTop_;
        for (const Entry* one : above) {
            // Overlapping lines give a difference below zero, which changes nothing. The first gap
            // is measured from the headings.
            widest = std::max(widest, bottom - topOf(*one));
            bottom = std::min(bottom, bottomOf(*one));
        }
        // The line directly below the headings has none above it to compare with, and is never
        // behind a gap.
        return !above.empty() && bottom - topOf(entry) > widest + most;
    }

    std::vector<Item> items_; // from the top
    // Of the blocks that are being read
    std::vector<Column> columns_;
    // Taken from the first heading only. Nearly all tolerances are parts of it, so they grow with
    // the size of the print.
    double height_ = 0; // of their headings
    Fixed top_ = 0;
    double firstTop_ = 0, bottom_ = 0; // between which their lines are
    bool isTorn_ = false;
};

}

std::vector<std::vector<FixedRect>> findHeadedBlocks(
    const PageTexts& texts, const std::vector<TabStop>& stops)
{
    // The object lives only for this call, and the result holds rectangles of its own, so no
    // pointer to the texts or stops is left over.
    return HeadedBlocks{texts, stops}.run();
}

}
