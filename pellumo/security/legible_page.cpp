/*
 * Keeps what is drawn on a page as a pile of marks, and reads from it the words that a person
 * would see. The index of a mark is its height in the pile, so whatever has a lower index lies
 * beneath it, and a higher one above. A read picks the letters of an annotation or of a place, and
 * Reader drops the illegible ones, sorts the rest into lines and adds what stands close beside
 * them. The grid that finds neighbours is built at the first read and kept, so all marks have to
 * be added before that.
 */
#include "pellumo/security/legible_page.h"

#include <algorithm>
#include <cmath>
#include <cstdint>

namespace pellumo::security {

using content::Box;
using content::Matrix;
using content::Point;

namespace {

constexpr double pi = 3.14159265358979;
constexpr double leastShown = 0.75; // of a letter that can still be read

// Boxes that don't meet have a common part with negative sides. Without the limit at 0, two of
// those would multiply to an area.
double widthOf(const Box& box)
{
    return std::max(box.right - box.left, 0.0);
}
double heightOf(const Box& box)
{
    return std::max(box.top - box.bottom, 0.0);
}
double areaOf(const Box& box)
{
    return widthOf(box) * heightOf(box);
}

Box commonPart(Box one, const Box& other)
{
    one.limitTo(other);
    return one;
}

Point centreOf(const Box& box)
{
    return {(box.left + box.right) / 2, (box.bottom + box.top) / 2};
}

bool isIn(const Box& box, Point point)
{
    return box.left <= point.x && point.x <= box.right && box.bottom <= point.y
        && point.y <= box.top;
}

}

// Which marks are near a place, where a page has thousands.
class LegiblePage::Grid {
public:
    explicit Grid(const std::vector<Mark>& marks)
    {
        // A mark over more than 100 cells, such as the background of a page, is listed once as
        // large and returned for each place, instead of filling a great many cells.
        for (std::size_t i = 0; i < marks.size(); ++i) {
            constexpr int mostCells = 100;
            const Cells cells = cellsOf(marks[i].box);
            if (cells.count() > mostCells)
                large_.push_back(i);
            else
                visitCells(cells, [&](std::int64_t cell) { cells_[cell].push_back(i); });
        }
    }

    // In their order, each once.
    std::vector<std::size_t> near(const Box& place) const
    {
        // This finds whatever shares a cell with the place, which may still lie some way off, so
        // callers check the position themselves.
        std::vector<std::size_t> marks = large_;
        visitCells(cellsOf(place), [&](std::int64_t cell) {
            if (const auto found = cells_.find(cell); found != cells_.end())
                marks.insert(marks.end(), found->second.begin(), found->second.end());
        });
        // A mark over two cells is found twice. Sorting also restores the order of drawing, on
        // which groundOf relies.
        std::ranges::sort(marks);
        marks.erase(std::unique(marks.begin(), marks.end()), marks.end());
        return marks;
    }

private:
    struct Cells {
        std::int64_t left, bottom, right, top;
        std::int64_t count() const { return (right - left + 1) * (top - bottom + 1); }
    };
    static Cells cellsOf(const Box& box)
    {
        // The limit keeps cell numbers between -556 and 555, however far away a box lies, so the
        // conversion and the count can't overflow.
        static constexpr double size = 36, farthest = 20'000;
        const auto cell = [](double at) {
            return static_cast<std::int64_t>(
                std::floor(std::clamp(at, -farthest, farthest) / size));
        };
        return {cell(box.left), cell(box.bottom), cell(box.right), cell(box.top)};
    }
    template <class Visit> static void visitCells(const Cells& cells, Visit visit)
    {
        // A row is far longer than the range of x, so no two cells share a number, even where x is
        // negative.
        constexpr std::int64_t row = 1 << 20;
        for (std::int64_t y = cells.bottom; y <= cells.top; ++y)
            for (std::int64_t x = cells.left; x <= cells.right; ++x)
                visit(y * row + x);
    }

    std::unordered_map<std::int64_t, std::vector<std::size_t>> cells_;
    std::vector<std::size_t> large_;
};

LegiblePage::LegiblePage(std::shared_ptr<LegibleFonts> fonts)
    : fonts_{std::move(fonts)}
{
}

// Grid is complete just in this file, and the pointer to it can't be destroyed without that, so
// these two are defined here.
LegiblePage::~LegiblePage() = default;
LegiblePage::LegiblePage(LegiblePage&&) noexcept = default;

std::u16string LegiblePage::shownIn(std::string_view font, std::u16string letter)
{
    // The names lack their first letters, so that they match with a capital or without. In such a
    // font "4" becomes U+E034 and can't pass for a digit.
    constexpr std::string_view pictures[] = {"ingbats", "D050000L", "ingdings", "ebdings"};
    constexpr char16_t privateUse = 0xE000;
    const bool hasPictures = std::ranges::any_of(
        pictures, [&](std::string_view name) { return font.find(name) != font.npos; });
    for (char16_t& unit : letter)
        if (hasPictures && unit < 0x80)
            unit += privateUse;
    return letter;
}

// The matrix leads from the letter's own space, in which it stands upright, to the page.
void LegiblePage::addLetter(
    std::u16string letter, const Box& box, const Matrix& matrix, const Box& clip, double brightness)
{
    // The direction of writing is that of the matrix's first row, at length 1. A matrix that
    // squeezes it to nothing counts as upright.
    const double length = std::hypot(matrix.a, matrix.b);
    Mark mark{.box = box.transformed(matrix),
        .brightness = brightness,
        .letter = std::move(letter),
        .along = length > 0 ? Point{matrix.a / length, matrix.b / length} : Point{1, 0}};
    // The box stays whole, and only the flag tells of the clip: a letter of 5 by 7 is cut if less
    // than 26.25 of its 35 lie inside.
    mark.isCut = areaOf(commonPart(mark.box, clip)) < areaOf(mark.box) * leastShown;
    marks_.push_back(std::move(mark));
}

void LegiblePage::addGround(Box box, const Box& clip, double brightness)
{
    // A ground, unlike a letter, is reduced to what the clip leaves of it, and vanishes if that is
    // nothing.
    box.limitTo(clip);
    if (areaOf(box) > 0)
        marks_.push_back({.box = box, .brightness = brightness});
}

// What is no rectangle, or nearly one, covers nothing: the edges of a frame that looks raised, for
// example.
void LegiblePage::fill(const std::vector<Polygon>& path, const Box& clip, double brightness)
{
    std::vector<Box> boxes;
    for (const Polygon& polygon : path) {
        constexpr double leastFilled = 0.7;
        Box box;
        // Twice the area by the shoelace formula, whose sign depends on the direction of the path.
        // A triangle fills half of its box and is left out. So is a circle of four quarter curves,
        // which has become a square on its corner.
        double doubled = 0;
        for (std::size_t i = 0; i < polygon.size(); ++i) {
            const Point from = polygon[i], to = polygon[(i + 1) % polygon.size()];
            doubled += from.x * to.y - to.x * from.y;
            box.add(from);
        }
        if (std::abs(doubled) / 2 >= areaOf(box) * leastFilled)
            boxes.push_back(box);
    }
    // A frame is a rectangle with a hole.
    const bool isFrame = boxes.size() == 2 && areaOf(commonPart(boxes[0], boxes[1])) > 0;
    if (!isFrame) {
        for (const Box& box : boxes)
            addGround(box, clip, brightness);
        return;
    }
    // The first box is taken for the outer one. With 0 to 10 outside and 2 to 8 inside, both ways,
    // four edges of width 2 remain, and what stands in the middle is not covered.
    const auto& [outer, inner] = std::pair{boxes[0], boxes[1]};
    for (const Box& edge : {Box{outer.left, inner.top, outer.right, outer.top},
             Box{outer.left, outer.bottom, outer.right, inner.bottom},
             Box{outer.left, outer.bottom, inner.left, outer.top},
             Box{inner.right, outer.bottom, outer.right, outer.top}})
        addGround(edge, clip, brightness);
}

void LegiblePage::stroke(
    const std::vector<Polygon>& path, double width, const Box& clip, double brightness)
{
    const double half = width / 2;
    // Pairs of neighbouring points are the sides. A closed path has had its first point repeated,
    // so its last side is drawn, and an open one stays open.
    for (const Polygon& polygon : path)
        for (std::size_t i = 0; i + 1 < polygon.size(); ++i) {
            Box box;
            box.add(polygon[i]);
            box.add(polygon[i + 1]);
            // The box of a slanting line would cover far more than the line, so that is left out.
            // A line of width 1 from 0,0 to 10,0 covers -0.5 to 10.5 by -0.5 to 0.5.
            if (std::min(widthOf(box), heightOf(box)) <= width) // along a side of the page
                addGround({box.left - half, box.bottom - half, box.right + half, box.top + half},
                    clip, brightness);
        }
}

// Reads letters of one text, line by line, with what others draw there.
class LegiblePage::Reader {
public:
    template <class IsOwn>
    Reader(const LegiblePage& page, std::vector<std::size_t> letters, IsOwn isOwn)
        : marks_{page.marks_}
        , letters_{std::move(letters)}
    {
        Box around;
        for (const std::size_t letter : letters_)
            around.add(marks_[letter].box);
        constexpr double reach = 40;
        around = {
            around.left - reach, around.bottom - reach, around.right + reach, around.top + reach};
        for (const std::size_t each : page.grid().near(around)) {
            // Grounds include the text's own, since those lie beneath or above its letters too.
            // One that isn't its own is also among the others, because it may be a bar.
            if (marks_[each].letter.empty())
                grounds_.push_back(each);
            if (!isOwn(each))
                others_.push_back(each);
        }
    }

    // This uses up the letters and moves the words out, so a Reader reads once.
    LegibleWords read()
    {
        std::erase_if(letters_, [this](std::size_t letter) { return !isLegible(letter); });
        if (letters_.empty())
            return {};
        // The first legible letter gives the direction for all, and the others are measured along
        // it.
        along_ = marks_[letters_.front()].along;
        // Quarter turns from 0 to 3. Text that runs downwards has the angle of -1 quarter, which
        // the mask makes 3.
        words_.turn = static_cast<int>(std::lround(std::atan2(along_.y, along_.x) * 2 / pi)) & 3;
        std::vector<Letter> text, line;
        for (const std::size_t letter : letters_)
            text.push_back(place(letter));
        // The highest line comes first. A letter opens a new line if it lies more than half a
        // height below the first one of the line: more than 3.5 for capitals of 7.
        std::ranges::stable_sort(text, std::ranges::greater{}, &Letter::across);
        for (const Letter& letter : text) {
            if (!line.empty() && line.front().across - letter.across > line.front().height / 2)
                readLine(std::exchange(line, {}));
            line.push_back(letter);
        }
        readLine(std::move(line));
        return std::move(words_);
    }

private:
    struct Letter {
        std::size_t mark;
        double start, end; // along the line
        double across, height;
    };

    // Turns the box into positions along and across the line. For upright text, across is the y of
    // the centre. For text that runs upwards it is the negative x, and the height is the width of
    // the box.
    Letter place(std::size_t mark) const
    {
        const Box& box = marks_[mark].box;
        const Point centre = centreOf(box);
        const double x = std::abs(along_.x), y = std::abs(along_.y),
                     half = (x * widthOf(box) + y * heightOf(box)) / 2,
                     at = centre.x * along_.x + centre.y * along_.y;
        return {mark, at - half, at + half, centre.y * along_.x - centre.x * along_.y,
            y * widthOf(box) + x * heightOf(box)};
    }

    double groundOf(std::size_t index) const
    {
        const Mark& mark = marks_[index];
        // Once the work is used up, a mark gets its own brightness as its ground, so it has no
        // contrast and counts as illegible.
        if ((work_ += grounds_.size()) > mostWork)
            return mark.brightness;
        // Bare paper is white. Of the grounds beneath that hold the centre of the mark, the
        // topmost counts, unless it is as thin as an underline.
        double ground = 1;
        for (const std::size_t each : grounds_) {
            if (each >= index)
                break;
            if (const Box& box = marks_[each].box; isIn(box, centreOf(mark.box))
                && std::min(widthOf(box), heightOf(box)) > heightOf(mark.box) / 2)
                ground = marks_[each].brightness;
        }
        return ground;
    }
    bool hasContrast(std::size_t mark) const
    {
        // A grey of 0.8 on white differs by 0.2 and is lost, while one of 0.7 is still read.
        constexpr double least = 0.25;
        return std::abs(groundOf(mark) - marks_[mark].brightness) >= least;
    }

    bool isLegible(std::size_t letter) const
    {
        constexpr double smallest = 1.4; // in points, of a capital
        const Mark& mark = marks_[letter];
        if (mark.isCut || std::max(heightOf(mark.box), widthOf(mark.box)) < smallest
            || !hasContrast(letter))
            return false;
        // Whatever lies above the letter covers it, in any colour, and more than a quarter of its
        // area makes it illegible. A thin line through it takes far less, so it stays and is
        // struck out.
        double covered = 0;
        for (const std::size_t each : grounds_)
            if (each > letter)
                covered += areaOf(commonPart(marks_[each].box, mark.box));
        return covered <= areaOf(mark.box) * (1 - leastShown);
    }

    bool isStruckOut(std::size_t letter) const
    {
        const Box& box = marks_[letter].box;
        const double height = heightOf(box);
        // The middle three fifths of the height: for a letter from 12 to 19 that is 13.4 to 17.6,
        // so a line at 15.25 strikes it out and one at 10.75 underlines it.
        const Box middle{box.left, box.bottom + height / 5, box.right, box.top - height / 5};
        return std::ranges::any_of(grounds_, [&](std::size_t each) {
            const Box& line = marks_[each].box;
            return heightOf(line) < height / 2 && isIn(middle, {centreOf(box).x, centreOf(line).y})
                && widthOf(commonPart(line, box)) > widthOf(box) / 2 && hasContrast(each);
        });
    }

    // An upright line that is as high as a digit may be one.
    bool isBar(const Letter& mark, double height) const
    {
        return marks_[mark.mark].letter.empty() && mark.height > height * 0.6
            && mark.height < height * 1.2 && mark.end - mark.start < height / 2
            && hasContrast(mark.mark);
    }

    std::u16string wordOf(const Letter& letter) const
    {
        constexpr char16_t strike = 0x0336;
        const std::u16string& word = marks_[letter.mark].letter;
        return word.empty() ? u"|" : isStruckOut(letter.mark) ? word + strike : word;
    }

    void readLine(std::vector<Letter> line)
    {
        // All lines of one read share the limit, and those that come after it are left out.
        work_ += others_.size();
        if (work_ > mostWork)
            return;
        std::ranges::sort(line, {}, &Letter::start);
        const double across = line.front().across, height = line.front().height;
        constexpr double mostGap = 0.6; // of the height, within a word or between thousands
        double start = line.front().start, end = line.back().end;
        std::vector<Letter> beside;
        for (const std::size_t other : others_) {
            const Letter letter = place(other);
            if (std::abs(letter.across - across) > height / 2
                || !(isBar(letter, height) || (!marks_[other].letter.empty() && isLegible(other))))
                continue;
            // What others draw between the ends of the line is read as part of it, and the rest
            // may still adjoin it.
            const double middle = (letter.start + letter.end) / 2;
            (start < middle && middle < end ? line : beside).push_back(letter);
        }
        std::ranges::sort(line, {}, &Letter::start);
        for (const Letter& letter : line)
            words_.text += wordOf(letter);
        std::ranges::sort(beside, {}, &Letter::start);
        std::u16string front;
        // From right to left, each one that is taken moves the start, so the next is measured from
        // there, and a chain of letters is followed until a gap is too wide.
        for (auto letter = beside.rbegin(); letter != beside.rend(); ++letter)
            if (letter->start < start && start - letter->end <= mostGap * height) {
                front.insert(0, wordOf(*letter));
                start = letter->start;
            }
        words_.front += front;
        for (const Letter& letter : beside)
            if (letter.end > end && letter.start - end <= mostGap * height) {
                words_.behind += wordOf(letter);
                end = letter.end;
            }
    }

    // A hostile page may have a million things in one place, and nobody reads those.
    static constexpr std::size_t mostWork = 200'000'000;
    mutable std::size_t work_ = 0;

    const std::vector<Mark>& marks_;
    std::vector<std::size_t> letters_, grounds_, others_;
    Point along_;
    LegibleWords words_;
};

const LegiblePage::Grid& LegiblePage::grid() const
{
    if (!grid_)
        grid_ = std::make_unique<Grid>(marks_);
    return *grid_;
}

LegibleWords LegiblePage::read(CosObj annotation) const
{
    const auto found = annotations_.find(annotation);
    if (found == annotations_.end())
        return {};
    const std::size_t first = found->second.first, end = found->second.second;
    std::vector<std::size_t> letters;
    for (std::size_t i = first; i < end; ++i)
        if (!marks_[i].letter.empty())
            letters.push_back(i);
    // The marks of an annotation follow each other, so a range of indices tells them apart. Its
    // own grounds belong to it as well, and its border can't be read as a bar beside it.
    return Reader{
        *this, std::move(letters), [&](std::size_t mark) { return first <= mark && mark < end; }}
        .read();
}

LegibleWords LegiblePage::read(const Box& place) const
{
    // The centre decides, so a letter that juts out of the place still belongs to it.
    const auto isOwn = [&](std::size_t mark) { return isIn(place, centreOf(marks_[mark].box)); };
    std::vector<std::size_t> letters;
    for (const std::size_t each : grid().near(place))
        if (!marks_[each].letter.empty() && isOwn(each))
            letters.push_back(each);
    return Reader{*this, std::move(letters), isOwn}.read();
}

}
