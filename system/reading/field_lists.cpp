/*
 * Pairs the fields of each row with the text behind them, and gathers rows that fit below each
 * other into a list. A list of two or more rows is split into columns, in which texts and fields
 * change places: each text begins where its first field did, and the fields end where the widest
 * row ends. A whole list is decided before any of it moves. Entries know fields by number and
 * lines by pointer, so neither may be reordered meanwhile.
 */
#include "system/reading/field_lists.h"

#include "system/reading/reading_order.h"

#include <algorithm>
#include <iterator>
#include <span>
#include <string>
#include <string_view>

namespace os {
namespace {

class FieldLists {
public:
    FieldLists(PageTexts& texts, std::vector<TabStop>& stops)
        : texts_{texts}
        , stops_{stops}
        , lines_{joinTextsFromTop(texts, stops)}
    {
    }

    void run()
    {
        const std::vector<StopRow> rows = findRows(stops_);
        // `end` stops at the first row that doesn't fit, and the next search begins there, so no
        // row gets into two lists.
        for (std::size_t first = 0, end = 0; first < rows.size(); first = end) {
            end = first + 1;
            // A first row may have its label almost 16 text heights behind the field, further rows
            // only 8. A row refused as a further one is tried again as a first one, with the wider
            // reach.
            std::vector<Entries> list{findEntries(rows[first], 16)};
            if (list[0].empty() || (first > 0 && isEndOfColumn(rows[first - 1], list[0])))
                continue;
            for (; end < rows.size(); ++end) {
                Entries next = findEntries(rows[end], 8);
                if (!isNext(list.back(), next, end == first + 1))
                    break;
                list.push_back(std::move(next));
            }
            if (list.size() > 1 && !isRunning(list))
                move(list);
        }
    }

private:
    using Texts = std::vector<const PageLine*>;

    // What is filled in, what for, and maybe its price. The sum that this makes stays behind it.
    struct Entry {
        StopRow fields;
        Texts label; // from the top
        Texts price;

        bool goesOn() const { return label[0]->beginsInSentence; }
    };
    using Entries = std::vector<Entry>; // of a row

    // A line of text or, where `text` is null, the stop with this number. As 0 is a valid number
    // too, `text` has to be asked first.
    struct Item {
        FixedRect place;
        const PageLine* text = nullptr;
        std::size_t stop = 0; // or else
    };

    const FixedRect& placeOf(const Entry& entry) const { return stops_[entry.fields[0]].place; }

    const std::string& wordsOf(const PageLine& line) const { return texts_.words[line.texts[0]]; }

    // Without boxes that have their own words, as "sliced"
    std::vector<Item> findItems(const StopRow& row) const
    {
        std::vector<Item> items;
        for (const std::size_t i : row)
            items.push_back({stops_[i].place, nullptr, i});
        for (const PageLine& line : lines_)
            if (std::ranges::any_of(
                    row, [&](std::size_t i) { return isBeside(line.place, stops_[i].place); }))
                items.push_back({line.place, &line});
        // Stops were put in before texts, and a stable sort keeps that where both begin at the
        // same place, so a box still comes before its words.
        std::ranges::stable_sort(items, {}, [](const Item& item) { return item.place.left; });
        for (auto item = items.begin(); item != items.end();) {
            const auto next = std::next(item);
            const bool hasWords = !item->text && stops_[item->stop].kind == TabStop::Kind::box
                && next != items.end() && next->text
                && isNear(next->place.left, item->place.right, 1.5 * heightOf(next->place));
            item = hasWords ? items.erase(item, std::next(next)) : next;
        }
        return items;
    }

    // None of a row that has anything else, or a label far from its field.
    Entries findEntries(const StopRow& row, double most) const
    {
        const std::vector<Item> items = findItems(row);
        const auto isText = [](const Item& item) { return item.text != nullptr; };
        // How many stops stand before the first label. Further entries need as many, and a row
        // that begins with a text has 0 and gives no entries.
        const auto count = std::ranges::find_if(items, isText) - items.begin();
        Entries entries;
        for (auto item = items.begin(); item != items.end();) {
            const auto end = std::find_if(item, items.end(), isText);
            if (end == items.end() && !entries.empty() && !entries.back().price.empty())
                break; // nothing but its sum is left
            // In "[ ] Rye 3.50 [ ] [ ] Oat 2.80 [ ]" the count is 1, but two fields stand before
            // "Oat". As "Rye" has a price, the first of them is its sum and is skipped. The last
            // field has no text behind it and ends the loop above.
            if (end - item > count && !entries.empty() && !entries.back().price.empty())
                ++item;
            if (end - item != count || count == 0 || end == items.end())
                return {};
            Entry entry;
            for (; item != end; ++item) {
                if (stops_[item->stop].kind != TabStop::Kind::field)
                    return {};
                entry.fields.push_back(item->stop);
            }
            const std::string& words = wordsOf(*item->text);
            const double gap = double(item->place.left) - std::prev(item)->place.right;
            const double height = heightOf(item->place);
            // With a label 10 high and `most` at 8, gaps between -5 and 80 pass. One label that
            // fails drops the whole row, not just its own entry.
            if (words.starts_with('(') || words.starts_with("€") || words.ends_with(':')
                || gap <= -height / 2 || gap >= most * height)
                return {};
            entry.label = findLabel(*item->text);
            for (++item; item != items.end() && item->text; ++item) {
                if (std::ranges::find(entry.label, item->text) != entry.label.end())
                    continue;
                if (!isPrice(*item->text))
                    return {};
                entry.price.push_back(item->text);
            }
            if (entry.price.empty() && entry.label.size() > 1)
                entry.price
                    = findPrice(*entry.label.back(), item == items.end() ? nullptr : &item->place);
            entries.push_back(std::move(entry));
        }
        // Of several entries, none may begin within a sentence. One alone may, as a unit does,
        // unless the last line of its label ends with a punctuation mark.
        if (entries.size() > 1 ? std::ranges::any_of(entries, &Entry::goesOn)
                               : !entries.empty() && entries[0].goesOn()
                    && std::string_view{".,;:?!"}.find(entries[0].label.back()->last)
                        != std::string_view::npos)
            return {};
        return entries;
    }

    // With its next lines, which have nothing beside them to fill in.
    Texts findLabel(const PageLine& first) const
    {
        Texts label{&first};
        // One pass is enough, since each line is compared with the last one taken. If it is 10
        // high, it may begin 2.5 aside of that one, and its top may be 5 away from that one's
        // bottom.
        for (const PageLine& line : lines_) { // from the top
            const FixedRect &place = line.place, &above = label.back()->place;
            const double height = heightOf(place);
            if (isNear(place.left, above.left, height / 4)
                && isNear(place.top, above.bottom, height / 2) && middleOf(place) < above.bottom
                && std::ranges::none_of(
                    stops_, [&](const TabStop& stop) { return isBeside(place, stop.place); }))
                label.push_back(&line);
        }
        return label;
    }

    bool isPrice(const PageLine& line) const
    {
        return !line.isLong && wordsOf(line).find_first_of("0123456789") != std::string::npos;
    }

    // Beside the last line of a label, before the next field if there is one
    Texts findPrice(const PageLine& last, const FixedRect* next) const
    {
        for (const PageLine& line : lines_)
            if (line.place.left > last.place.right && (!next || line.place.right < next->left)
                && isNear(line.place.top, last.place.top, heightOf(last.place) / 4)
                && isPrice(line))
                return {&line};
        return {};
    }

    // If the lower field is 10 high, it may begin 10 further right or left, and even 40 further
    // left below the first row. The gap is measured from whichever ends lower, the upper field or
    // its label, so that labels of several lines don't end the list.
    bool isBelow(const Entry& above, const Entry& entry, bool isFirst) const
    {
        const FixedRect &one = placeOf(above), &other = placeOf(entry);
        const double height = heightOf(other);
        const double bottom
            = std::min(double(one.bottom), double(above.label.back()->place.bottom));
        return other.left - double(one.left) <= height
            && one.left - double(other.left) <= (isFirst ? 4 : 1) * height // it may be centred
            && bottom - other.top <= height
            && wordsOf(*above.label[0]) != wordsOf(*entry.label[0]); // as units are
    }

    // Entries are matched from the left, and each search goes on behind the last match, so no
    // upper entry serves twice. Below A, B and C, a row with entries under A and C passes, and B
    // is skipped. Only the last row taken is compared, so a list can't grow wider again.
    bool isNext(const Entries& above, const Entries& row, bool isFirst) const
    {
        if (row.empty() || row.size() > above.size() || above[0].goesOn() != row[0].goesOn()
            || above[0].fields.size() != row[0].fields.size())
            return false;
        auto one = above.begin();
        for (const Entry& entry : row) {
            one = std::find_if(one, above.end(),
                [&](const Entry& upper) { return isBelow(upper, entry, isFirst); });
            if (one == above.end())
                return false;
            ++one;
        }
        return true;
    }

    // Whether each label is right before the next field, and so is that field's own.
    bool isRunning(const std::vector<Entries>& list) const
    {
        // Stays false where each row has a single entry, so such lists are moved. One gap wider
        // than the height of the text before it decides for the whole list.
        bool isRunning = false;
        for (const Entries& row : list)
            for (std::size_t i = 1; i < row.size(); ++i) {
                const PageLine& last
                    = row[i - 1].price.empty() ? *row[i - 1].label[0] : *row[i - 1].price.back();
                if (placeOf(row[i]).left - last.place.right > heightOf(last.place))
                    return false;
                isRunning = true;
            }
        return isRunning;
    }

    // As "pieces" below "We need [ ] kg", whose fields are all before their units
    bool isEndOfColumn(const StopRow& above, const Entries& row) const
    {
        const FixedRect& field = placeOf(row[0]);
        return row[0].goesOn() && std::ranges::any_of(above, [&](std::size_t i) {
            const FixedRect& place = stops_[i].place;
            return isNear(place.left, field.left, heightOf(field))
                && middleOf(place) - middleOf(field) <= 2 * heightOf(field);
        });
    }

    void move(const std::vector<Entries>& list)
    {
        Entries all;
        for (const Entries& row : list)
            std::ranges::copy(row, std::back_inserter(all));
        const auto startOf = [&](const Entry& entry) { return placeOf(entry).left; };
        // Sorted before any field moves, and each column is cut off before it moves itself, so
        // these are still the old starts. With fields 10 high and the leftmost at 20, a column
        // takes in those that start below 60.
        std::ranges::stable_sort(all, {}, startOf);
        for (auto first = all.begin(), end = first; first != all.end(); first = end) {
            const double most = startOf(*first) + 4 * heightOf(placeOf(*first));
            end = std::find_if(
                first + 1, all.end(), [&](const Entry& entry) { return startOf(entry) >= most; });
            moveColumn({first, end});
        }
    }

    // All fields end where the longest row does.
    void moveColumn(std::span<const Entry> column)
    {
        Fixed right = column[0].label[0]->place.right;
        for (const Entry& entry : column)
            for (const Texts* texts : {&entry.label, &entry.price})
                for (const PageLine* const line : *texts)
                    right = std::max(right, line->place.right);
        for (const Entry& entry : column) {
            // Taken before the field moves, as its texts go there. With a field from 20 to 80, its
            // label from 90 to 200 and its price from 210 to 240, the widest row, `aside` is 240 -
            // 80 = 160, and the field goes to 180 to 240. Several fields of an entry keep their
            // distances.
            const Fixed start = placeOf(entry).left;
            const Fixed aside = right - stops_[entry.fields.back()].place.right;
            putTextsInLine(entry, start);
            for (const std::size_t field : entry.fields) {
                stops_[field].place.left += aside;
                stops_[field].place.right += aside;
            }
        }
    }

    // The label is no longer than the longest of its lines, and ends with the price.
    void putTextsInLine(const Entry& entry, Fixed start)
    {
        const FixedRect first = entry.label[0]->place;
        std::vector<std::size_t> label;
        Fixed longest = 0;
        for (const PageLine* const line : entry.label) {
            longest = std::max(longest, line->place.right - line->place.left);
            std::ranges::copy(line->texts, std::back_inserter(label));
        }
        // Each call moves `start` on, so the label has to go before its price. From 20, a label
        // 110 wide and 12 high reaches 130, and the price begins 3 behind it, at 133.
        const auto put = [&](const std::vector<std::size_t>& texts, Fixed width) {
            putInLine(texts_.places, texts, {start, first.top, start + width, first.bottom});
            start += width + static_cast<Fixed>(heightOf(first) / 4);
        };
        put(label, longest);
        for (const PageLine* const line : entry.price)
            put(line->texts, line->place.right - line->place.left);
    }

    PageTexts& texts_;
    std::vector<TabStop>& stops_;
    // Keeps the places that the lines had at first, also after a list has moved. Entries point
    // into it.
    const std::vector<PageLine> lines_; // from the top
};

}

void moveFieldsBehindLabels(PageTexts& texts, std::vector<TabStop>& stops)
{
    FieldLists{texts, stops}.run();
}

}
