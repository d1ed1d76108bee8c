/*
 * Puts the texts of a page into reading order. joinTexts makes lines of texts that touch, and
 * Reader cuts these into bands with white between them, groups bands that share a gap, and decides
 * for each group whether it is read across as rows or down as columns. Columns go through the same
 * steps again, one by one, until rows are left. Lines are handled by their number in lines_
 * throughout, and are moved into the result once their turn has come.
 */
#include "pellumo/app/words/page_lines.h"

#include <algorithm>
#include <cmath>
#include <functional>
#include <numeric>
#include <optional>
#include <span>
#include <unicode/uchar.h>
#include <unicode/utf8.h>
#include <utility>

namespace pellumo {
namespace {

void include(FixedRect& all, const FixedRect& one)
{
    all = {std::min(all.left, one.left), std::max(all.top, one.top), std::max(all.right, one.right),
        std::min(all.bottom, one.bottom)};
}

// Lines may reach into those above and below, as Japanese fonts do.
double upperEdge(const PageLine& line)
{
    // With lowerEdge this leaves the middle two fifths of a line. One from 100 to 110 counts as
    // 103 to 107, so a line from 106 to 116, which counts as 109 to 113, is still above it.
    return middleOf(line.place) + heightOf(line.place) / 5;
}

double lowerEdge(const PageLine& line)
{
    return middleOf(line.place) - heightOf(line.place) / 5;
}

std::vector<PageLine> joinTexts(const std::vector<FixedRect>& places)
{
    std::vector<std::size_t> fromLeft(places.size());
    std::iota(fromLeft.begin(), fromLeft.end(), 0);
    // From the left, so that a line grows at its right end only and its texts end up in order. The
    // numbers are sorted and not the places, because PageLine refers to texts by them.
    std::ranges::stable_sort(fromLeft, {}, [&](std::size_t i) { return places[i].left; });
    std::vector<PageLine> lines;
    for (const std::size_t i : fromLeft) {
        const FixedRect& place = places[i];
        const auto isBefore = [&](const PageLine& line) {
            // The smaller height sets the measure: between texts 10 high, a gap of 4 joins and one
            // of 5 doesn't. An overlap is limited in the same way.
            const double height = std::min(heightOf(line.place), heightOf(place));
            return std::abs(middleOf(line.place) - middleOf(place)) < height / 2
                && std::abs(double{place.left} - line.place.right) < height / 2;
        };
        const auto line = std::ranges::find_if(lines, isBefore);
        if (line == lines.end()) {
            lines.push_back({place, {i}});
        } else {
            include(line->place, place);
            line->texts.push_back(i);
        }
    }
    return lines;
}

// The width that the first word of a text takes up there. Japanese and Chinese can go on on the
// next line behind each character.
double widthOfFirstWord(const std::string& text, const FixedRect& place)
{
    // Measured by bytes, as if all were equally wide. The loop stops behind the space or
    // ideograph, which is counted: in "Name of", 70 wide, the first word takes 5 of 7 bytes, so
    // 50.
    std::int32_t end = 0;
    UChar32 character = 0;
    const auto length = static_cast<std::int32_t>(text.size());
    while (end < length && character != ' '
        && u_getIntPropertyValue(character, UCHAR_LINE_BREAK) != U_LB_IDEOGRAPHIC)
        U8_NEXT_OR_FFFD(text.data(), end, length, character);
    return length == 0 ? 0 : (double{place.right} - place.left) * end / length;
}

// Works on its own lines but only borrows places and texts, which must outlive it. The lines are
// moved out while reading, so run can be called once.
class Reader {
public:
    Reader(std::vector<PageLine> lines, const std::vector<FixedRect>& places,
        const std::vector<std::string>& texts)
        : lines_{std::move(lines)}
        , places_{places}
        , texts_{texts}
        , bands_(lines_.size())
        , columns_(lines_.size())
    {
    }

    std::vector<PageLine> run()
    {
        Part all(lines_.size());
        std::iota(all.begin(), all.end(), 0);
        read(std::move(all), 0);
        return std::move(read_);
    }

private:
    using Part = std::vector<std::size_t>; // of the page: numbers of its lines
    using Bands = std::span<const Part>; // between which the page is white from side to side
    struct Column {
        Fixed left = 0, right = 0;
    };

    // Reads a part of the page from top to bottom. Each round takes at least one band, so the loop
    // ends. Below the deepest level, bands are simply read as rows.
    void read(Part part, int depth)
    {
        constexpr int deepest = 50;
        const std::vector<Part> bands = cutIntoBands(std::move(part));
        for (std::size_t first = 0, end = 0; first < bands.size(); first = end) {
            const Bands rest = Bands{bands}.subspan(first);
            const Bands group = findSideBySide(rest);
            // The heading is split off when the bands below it, taken without it, make a group at
            // least as long as the one with it. The size test has to stand first, since it
            // guarantees that there is a band below.
            end = first + group.size();
            // A heading above columns may not reach over all of them.
            const bool isHeading = group.size() > 1 && withBand({}, group[0]).size() == 1
                && findSideBySide(rest.subspan(1)).size() >= group.size();
            if (isHeading)
                end = first + 1;
            if (!isHeading && depth < deepest)
                readSideBySide(group, depth);
            else
                for (std::size_t band = first; band < end; ++band)
                    readRow(bands[band]);
        }
    }

    // The first bands that have a gap in common, from top to bottom, or the first one.
    Bands findSideBySide(Bands bands) const
    {
        // Needs at least one band. The columns grow together as bands are added, and the group
        // ends before the band that would close the last gap, that has several columns under a
        // single one reaching over them, or that lies far below.
        std::vector<Column> columns = withBand({}, bands[0]);
        for (std::size_t end = 1; end < bands.size(); ++end) {
            std::vector<Column> all = withBand(columns, bands[end]);
            const bool isAboveSeveral
                = columns.size() == 1 && all.size() < withBand({}, bands[end]).size();
            if (all.size() == 1 || isAboveSeveral || isFarBelow(bands[end], bands[end - 1]))
                return bands.first(end);
            columns = std::move(all);
        }
        return bands;
    }

    std::vector<Part> cutIntoBands(Part part) const
    {
        // Sorted by upper edge, a line that starts at or below the end of the band so far can't
        // share it, and neither can those after it. Lines from 100 to 110 and 98 to 108 make one
        // band, as 105 is above 103; one from 88 to 98 begins the next.
        std::ranges::stable_sort(
            part, std::greater{}, [&](std::size_t i) { return upperEdge(lines_[i]); });
        std::vector<Part> bands;
        double end = 0;
        for (const std::size_t i : part) {
            if (bands.empty() || upperEdge(lines_[i]) <= end) {
                bands.emplace_back();
                end = lowerEdge(lines_[i]);
            }
            bands.back().push_back(i);
            end = std::min(end, lowerEdge(lines_[i]));
        }
        return bands;
    }

    bool isFarBelow(const Part& band, const Part& above) const
    {
        // The first line of a band is its highest by upper edge. At a height of 10, a gap of 13 to
        // each line above is far and one of 12 isn't.
        const FixedRect& place = lines_[band.front()].place;
        return std::ranges::all_of(above, [&](std::size_t i) {
            return double{lines_[i].place.bottom} - place.top > 1.2 * heightOf(place);
        });
    }

    // Columns that a band has something between are one.
    std::vector<Column> withBand(std::vector<Column> columns, const Part& band) const
    {
        // Spans are merged from the left: 0 to 50 and 40 to 90 become one, but 50 to 90 stays
        // apart from 0 to 50, as touching isn't overlapping. The result is sorted by its left
        // sides, which columnOf needs for its search.
        for (const std::size_t i : band)
            columns.push_back({lines_[i].place.left, lines_[i].place.right});
        std::ranges::sort(columns, {}, &Column::left);
        std::vector<Column> apart;
        for (const Column& column : columns)
            if (apart.empty() || column.left >= apart.back().right)
                apart.push_back(column);
            else
                apart.back().right = std::max(apart.back().right, column.right);
        return apart;
    }

    void readSideBySide(Bands bands, int depth)
    {
        // Lets the paragraphs vote on whether the group is a set of columns or a table. The notes
        // in bands_ and columns_ hold for this group only and are overwritten by deeper calls, so
        // everything that uses them comes before the recursion.
        std::vector<Column> columns;
        for (const Part& band : bands)
            columns = withBand(std::move(columns), band);
        std::vector<Part> inColumn(columns.size());
        for (std::size_t band = 0; band < bands.size(); ++band)
            for (const std::size_t i : bands[band]) {
                bands_[i] = band;
                columns_[i] = columnOf(i, columns);
                inColumn[columns_[i]].push_back(i);
            }
        std::vector<Paragraph> paragraphs;
        for (std::size_t i = 0; i < columns.size(); ++i)
            findParagraphs(inColumn[i], columns[i].right, paragraphs);
        std::vector<Paragraph> longer;
        std::ranges::copy_if(paragraphs, std::back_inserter(longer),
            [](const Paragraph& one) { return one.first != one.last; });

        // A paragraph from band 2 to band 4 marks 3 and 4, which ties these three into one row.
        std::vector<char> isInRow(bands.size()); // of the band above
        for (const Paragraph& one : longer)
            std::fill(isInRow.begin() + static_cast<std::ptrdiff_t>(bands_[one.first]) + 1,
                isInRow.begin() + static_cast<std::ptrdiff_t>(bands_[one.last]) + 1, true);
        std::size_t beside = 0, alone = 0;
        for (const Paragraph& one : paragraphs) {
            // The first text of a column begins at the top in tables and columns alike, so it has
            // no vote.
            if (!one.above)
                continue;
            const bool isBeside = std::ranges::any_of(
                longer, [&](const Paragraph& other) { return goesOnBeside(other, one); });
            ++(isBeside ? beside : alone);
            // Even if the vote goes to rows, a new one starts here, although the longer text
            // beside it runs on.
            if (isBeside)
                isInRow[bands_[one.first]] = false;
        }
        const bool areSeveralLonger = std::ranges::any_of(longer, [&](const Paragraph& one) {
            return columns_[one.first] != columns_[longer.front().first];
        });
        // Without any votes, running text in more than one column is enough, as with two columns
        // of one paragraph each. Both cases need at least two columns, so each part that is read
        // again is smaller than this one.
        if (beside > alone || (alone == 0 && areSeveralLonger)) {
            for (Part& column : inColumn)
                read(std::move(column), depth + 1);
            return;
        }
        Part row;
        for (std::size_t band = 0; band < bands.size(); ++band) {
            row.insert(row.end(), bands[band].begin(), bands[band].end());
            if (band + 1 == bands.size() || !isInRow[band + 1])
                readRow(std::exchange(row, {}));
        }
    }

    // Its numbers are those of lines_, unlike the ones in Step, which count within the column.
    struct Paragraph { // or another text, as of a cell
        std::size_t first = 0, last = 0; // lines
        std::optional<std::size_t> above; // the line before
    };

    // Appends to a list that all columns of the group share. First each line looks for the one
    // above it and whether that one was full; only when the whole column is known can the second
    // loop settle what lines with a capital or digit mean.
    void findParagraphs(const Part& column, Fixed end, std::vector<Paragraph>& paragraphs) const
    {
        struct Step {
            std::optional<std::size_t> above;
            bool isFull = false;
        };
        std::vector<Step> steps;
        int sentences = 0; // that go on, less those that may be others
        for (std::size_t i = 0; i < column.size(); ++i) {
            Step& step = steps.emplace_back();
            // Backwards, so the nearest line above that overlaps from side to side is taken.
            for (std::size_t k = i; k-- > 0 && !step.above;)
                if (lowerEdge(lines_[column[k]]) >= upperEdge(lines_[column[i]])
                    && isAboveOrBelow(lines_[column[k]].place, lines_[column[i]].place))
                    step.above = k;
            step.isFull = step.above && isFull(column[*step.above], column[i], end);
            // A capital may go on with a sentence or begin another text. With three full lines
            // followed by small letters and one by a capital the count is 2, and the capital goes
            // on, too; with one of each it is 0, and the capital begins a paragraph.
            if (step.isFull)
                sentences += beginOf(column[i]) == Begin::large ? -1 : 1;
        }
        std::vector<std::size_t> ofLine;
        for (std::size_t i = 0; i < column.size(); ++i) {
            const auto& [above, isFull] = steps[i];
            if (isFull && (beginOf(column[i]) != Begin::large || sentences > 0)) {
                // The line above comes earlier in the column, so its paragraph is already known.
                ofLine.push_back(ofLine[*above]);
                paragraphs[ofLine[i]].last = column[i];
            } else {
                ofLine.push_back(paragraphs.size());
                paragraphs.push_back(
                    {column[i], column[i], above ? std::optional{column[*above]} : std::nullopt});
            }
        }
    }

    // Cells of one row begin together. Texts that begin beside one which has begun higher up, and
    // goes on, are in columns.
    bool goesOnBeside(const Paragraph& other, const Paragraph& one) const
    {
        // The other text must begin above the middle of the line before this one, and end below
        // the middle of its first line. The caller has made sure that there is a line before.
        return columns_[other.first] != columns_[one.first]
            && lines_[other.first].place.top > middleOf(lines_[*one.above].place)
            && lines_[other.last].place.bottom < middleOf(lines_[one.first].place);
    }

    void readRow(Part row)
    {
        const std::vector<Column> columns = withBand({}, row);
        // Stable, so lines in the same column stay from top to bottom.
        std::ranges::stable_sort(row, {}, [&](std::size_t i) { return columnOf(i, columns); });
        ++row_;
        // Lines of several columns share one number. In a single column each gets a new one, so
        // that they don't pass for cells of a row. Numbers may be skipped.
        for (const std::size_t line : row)
            tell(line, columns.size() > 1 ? row_ : ++row_);
    }

    std::size_t columnOf(std::size_t line, const std::vector<Column>& columns) const
    {
        // The last column that begins at or left of the line. The columns must have been made from
        // a set that includes this line, or there may be none and the subtraction wraps around.
        const auto next
            = std::ranges::upper_bound(columns, lines_[line].place.left, {}, &Column::left);
        return static_cast<std::size_t>(next - columns.begin()) - 1;
    }

    void tell(std::size_t line, std::size_t row)
    {
        // The line's texts are gone from lines_ after this, so beginOf and isFull must not be
        // asked about it again.
        read_.push_back(std::move(lines_[line]));
        read_.back().row = row;
    }

    // Whether a text ends only since the first word of the next line wouldn't fit into its column.
    bool isFull(std::size_t line, std::size_t next, Fixed end) const
    {
        const FixedRect& place = lines_[line].place;
        const FixedRect& below = lines_[next].place;
        const double height = heightOf(below);
        const std::size_t text = lines_[next].texts.front();
        // Short texts happen to be as wide as their column. A letter of Chinese, which has three
        // bytes, says as much as three of ours.
        std::size_t length = 0;
        for (const std::size_t i : lines_[line].texts)
            length += texts_[i].size();
        // The lines must be close and of similar size, and the upper one long enough. Then the
        // space left at its end is compared with the next word: at a height of 10 and a word 30
        // wide, less than 41 counts as full.
        return double{place.bottom} - below.top < height && heightOf(place) < 2 * height
            && height < 2 * heightOf(place) && length >= (beginOf(next) == Begin::small ? 10 : 30)
            && double{end} - place.right
            < 1.2 * widthOfFirstWord(texts_[text], places_[text]) + height / 2;
    }

    enum class Begin { small, large, other }; // of a sentence, unless it's small
    Begin beginOf(std::size_t line) const
    {
        // The first text of the line decides. Scripts without capitals are other, and so are
        // quotes and bullets.
        const std::string& text = texts_[lines_[line].texts.front()];
        UChar32 first = 0;
        std::int32_t at = 0;
        U8_NEXT_OR_FFFD(text.data(), at, static_cast<std::int32_t>(text.size()), first);
        return u_islower(first)                    ? Begin::small
            : u_isupper(first) || u_isdigit(first) ? Begin::large
                                                   : Begin::other;
    }

    std::vector<PageLine> lines_;
    const std::vector<FixedRect>& places_;
    const std::vector<std::string>& texts_;
    std::vector<std::size_t> bands_, columns_; // of the lines, where they are side by side
    std::vector<PageLine> read_;
    std::size_t row_ = 0;
};

}

// Both vectors go by the same numbers, and the texts of the returned lines refer to them.
std::vector<PageLine> readLines(
    const std::vector<FixedRect>& places, const std::vector<std::string>& texts)
{
    return Reader{joinTexts(places), places, texts}.run();
}

}
