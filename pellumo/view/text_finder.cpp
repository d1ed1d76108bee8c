/*
 * Finds and reads the text of document pages, held as a list of characters with a parallel list of
 * boxes. Registered providers are asked for a page first where it is searched or its texts are
 * gathered beside fields; pages that none of them provides go through graphics::readPages. The
 * boxes are those of the page as it is seen, with y growing downwards from the top left corner of
 * its crop box, and placeOf turns them into page space for whoever gets a result. From there,
 * search looks for a folded text, splitAtGaps cuts a page into the texts that a reader would tell
 * apart, and textsAt gathers what stands in given rectangles. Whatever adds a character must add a
 * box too, as an index into one list is used for the other.
 */
#include "pellumo/view/text_finder.h"

#include "pellumo/api/form_flags.h"
#include "pellumo/api/page_text.h"
#include "pellumo/api/shown_text.h"
#include "pellumo/core/atoms.h"
#include "pellumo/core/errors.h"
#include "pellumo/fonts/legible_text.h"
#include "pellumo/fonts/shown_text.h"
#include "pellumo/graphics/marked_texts.h"
#include "pellumo/graphics/page_reader.h"
#include "pellumo/model/model.h"
#include "pellumo/model/object_text.h"
#include "pellumo/model/page_tree.h"
#include "pellumo/model/reading.h"
#include "pellumo/security/present_value.h"
#include "pellumo/support/support.h"
#include "pellumo/text/text.h"
#include "pellumo/text/text_record.h"
#include "pellumo/view/call_out.h"

#include <algorithm>
#include <cmath>
#include <functional>
#include <map>
#include <numeric>
#include <optional>
#include <ranges>
#include <unicode/uchar.h>
#include <unicode/unorm2.h>
#include <unordered_map>
#include <utility>

// What plug-ins say of the pages that they draw.
struct TextFinderRecord {
    struct Run {
        std::u16string text;
        // One entry for each UTF-16 unit of the text, not for each character, and measured along
        // the base line from its start.
        std::vector<double> offsets, advances;
        double x, y; // where the base line starts, growing upwards
        double cosine, sine; // of the angle at which it goes on
        double height;
    };
    std::vector<Run> runs;
    // A provider reads these through getTextFinderOptions while it is being asked, so they must be
    // set before the call.
    TextFinderOptions options;
};

namespace pellumo::view {
namespace {

using graphics::PageText;

// As a static inside the function, the list is built on first use and doesn't depend on the order
// in which other globals are set up. Providers are asked in the order in which they registered.
std::vector<PageTextProvider>& textProviders()
{
    static std::vector<PageTextProvider> providers;
    return providers;
}

double toDouble(Fixed value)
{
    return static_cast<double>(value) / fixedOne;
}

// Copies the text and the numbers, so the provider may reuse its memory as soon as this returns.
// Both arrays must hold as many entries as the text has units.
void keepRun(TextFinder finder, const PageTextRun* told, std::int32_t)
{
    TextFinderRecord::Run run{{told->text, static_cast<std::size_t>(told->length)}, {}, {},
        toDouble(told->matrix.h), toDouble(told->matrix.v), toDouble(told->matrix.a),
        toDouble(told->matrix.b), toDouble(told->height)};
    for (std::int32_t i = 0; i < told->length; ++i) {
        run.offsets.push_back(toDouble(told->offsets[i]));
        run.advances.push_back(toDouble(told->advances[i]));
    }
    finder->runs.push_back(std::move(run));
}

// Runs that touch are one word; else a blank, or the end of the line, is between them.
void append(PageText& page, const TextFinderRecord::Run* previous, const TextFinderRecord::Run& run,
    double pageHeight)
{
    constexpr double belowBaseLine = 0.25; // of the height
    const auto [cosine, sine] = std::pair{run.cosine, run.sine};
    if (previous && !page.boxes.empty()) {
        // A character outside the basic plane takes two units, and its place is that of the first
        // one. So a run that ends in such a pair is measured at its last unit but one, in keeping
        // with the loop below.
        const std::size_t last
            = previous->text.size() - (U16_IS_TRAIL(previous->text.back()) ? 2 : 1);
        const double width = previous->offsets[last] + previous->advances[last];
        // From the end of the previous run to the start of this one, then turned into the
        // direction of this run. Level runs with the previous one at 100 and 30 wide, and this one
        // at 134, give 4 ahead; at a height of 12 that is more than 1.2, so a blank goes between
        // them.
        const double x = run.x - previous->x - width * previous->cosine;
        const double y = run.y - previous->y - width * previous->sine;
        const double ahead = x * cosine + y * sine, above = y * cosine - x * sine;
        // A shift of less than half the height, as of a raised figure, stays on the line, but a
        // change of direction ends it.
        const bool isSameLine = std::abs(above) < run.height / 2
            && std::abs(cosine - previous->cosine) + std::abs(sine - previous->sine) < 0.01;
        if (!isSameLine || std::abs(ahead) > run.height / 10) {
            const PageText::Box& before = page.boxes.back();
            // The blank or line end gets a box without width at the right edge of the character
            // before it, which keeps both lists equally long.
            page.characters += isSameLine ? U' ' : U'\n';
            page.boxes.push_back({before.right, before.top, before.right, before.bottom});
        }
    }
    // A run of height 12 reaches from 3 below its base line to 9 above it.
    const double down = -run.height * belowBaseLine, up = run.height + down;
    for (std::size_t i = 0; i < run.text.size(); ++i) {
        char32_t character = run.text[i];
        const double start = run.offsets[i], end = start + run.advances[i];
        // The four corners are turned by the angle of the run, and the smallest and largest values
        // give the upright box around them.
        const auto [left, right] = std::minmax({start * cosine - down * sine,
            start * cosine - up * sine, end * cosine - down * sine, end * cosine - up * sine});
        const auto [bottom, top] = std::minmax({start * sine + down * cosine,
            start * sine + up * cosine, end * sine + down * cosine, end * sine + up * cosine});
        // Turns y over: at a page height of 800, a base line at 700 and a reach from -3 to 9, the
        // box goes from 91 at its top to 103 at its bottom.
        const PageText::Box box{
            run.x + left, pageHeight - run.y - top, run.x + right, pageHeight - run.y - bottom};
        // Both halves of a pair become one character with the box of the first. The step in the
        // index passes over the second half, which would otherwise be added again.
        if (U16_IS_LEAD(character) && i + 1 < run.text.size())
            character = static_cast<char32_t>(U16_GET_SUPPLEMENTARY(character, run.text[++i]));
        page.characters += character;
        page.boxes.push_back(box);
    }
}

enum class Asked { everything, besideFields };

// Nothing for a page that has its own content. Beside the fields, each run is a line of its own and
// knows when it was drawn: it may be a part of the form.
std::optional<PageText> askProviders(PDDoc document, std::int32_t index, Asked asked)
{
    PDPage page = model::acquirePage(document, index);
    TextFinderRecord finder;
    finder.options.leavesOutFields = asked == Asked::besideFields;
    // Stops at the first provider that says yes, so later ones aren't asked for this page.
    const bool isProvided = std::ranges::any_of(textProviders(), [&](PageTextProvider provider) {
        return callOut([&] { return provider(page, &finder, keepRun); });
    });
    const FixedRect crop = model::getCropBox(page);
    model::releasePage(page);
    // No value means that the callers must read the page themselves. A provider that says yes but
    // tells no runs gives an empty text instead, and the page then counts as read.
    if (!isProvided)
        return std::nullopt;
    PageText text;
    const TextFinderRecord::Run* previous = nullptr;
    // Counted up by one for each run, so that splitAtGaps can tell from the distance of two
    // colours whether other runs were drawn between them.
    std::uint32_t colour = graphics::firstUnmarkedColour;
    for (const TextFinderRecord::Run& run : finder.runs) {
        const std::size_t start = text.boxes.size();
        append(
            text, std::exchange(previous, &run), run, toDouble(crop.top) - toDouble(crop.bottom));
        if (asked == Asked::everything || text.boxes.empty())
            continue;
        // Begins at the boxes that this run added, with the blank or line end before it if there
        // is one.
        for (std::size_t i = start; i < text.boxes.size(); ++i)
            text.boxes[i].colour = colour;
        text.characters += U'\n';
        // The line end takes a copy of the last box, its colour included. At this line end
        // splitAtGaps starts a new text.
        text.boxes.push_back(text.boxes.back());
        ++colour;
    }
    return text;
}

// Characters that look the same to whoever searches become the same, and each knows from which one
// it comes.
struct Folded {
    std::u32string characters;
    // The index in the unfolded text for each folded character. Several may share one: "ß" becomes
    // "ss", and both point to the same letter.
    std::vector<std::size_t> origins;
};

Folded fold(const std::u32string& text)
{
    UErrorCode status = U_ZERO_ERROR;
    const UNormalizer2* const folding = unorm2_getNFKCCasefoldInstance(&status);
    const UNormalizer2* const splitting = unorm2_getNFDInstance(&status);
    Folded folded;
    const auto add = [&](char32_t character, std::size_t origin) {
        // Blanks in a row become one, and those at the start are dropped, so "a", a line end and
        // "b" match "a b". One blank may remain at the end, which findText takes off.
        const bool isBlank = u_isUWhiteSpace(static_cast<UChar32>(character));
        if (isBlank && (folded.characters.empty() || folded.characters.back() == U' '))
            return;
        folded.characters += isBlank ? U' ' : character;
        folded.origins.push_back(origin);
    };
    for (std::size_t i = 0; i < text.size(); ++i) {
        UChar units[2], plain[64], parts[128];
        std::int32_t length = 0;
        U16_APPEND_UNSAFE(units, length, text[i]);
        // First case and compatible forms are made equal, then letters are split from their
        // accents: "É" becomes "é" and then "e" with a combining accent. Some characters, such as
        // the soft hyphen, become nothing, so a word is found across them.
        length = unorm2_normalize(folding, units, length, plain, std::size(plain), &status);
        length = U_SUCCESS(status)
            ? unorm2_normalize(splitting, plain, length, parts, std::size(parts), &status)
            : 0;
        if (U_FAILURE(status)) {
            // ICU functions do nothing when they are handed a failed status, so without this one
            // bad character would spoil all that follow. The character itself is kept as it is.
            status = U_ZERO_ERROR;
            add(text[i], i);
            continue;
        }
        for (std::int32_t at = 0; at < length;) {
            UChar32 part = 0;
            U16_NEXT(parts, at, length, part);
            add(static_cast<char32_t>(part), i);
        }
    }
    return folded;
}

// From the page as it is seen to page space.
FixedRect placeOf(const PageText::Box& box, const FixedRect& crop, std::int32_t rotation)
{
    const double left = toDouble(crop.left), top = toDouble(crop.top);
    const double right = toDouble(crop.right), bottom = toDouble(crop.bottom);
    const auto rect = [](double x0, double y0, double x1, double y1) {
        const auto fixed
            = [](double value) { return static_cast<Fixed>(std::lround(value * fixedOne)); };
        return FixedRect{fixed(x0), fixed(y0), fixed(x1), fixed(y1)};
    };
    // On a page turned by 90, x in page space grows with y as seen, and y with x. With the crop
    // box starting at 0, a box from 10, 20 to 30, 40 gets left 20, top 30, right 40 and bottom 10.
    // In each case top stays above bottom, on which isIn relies.
    switch (rotation) {
    case 90:
        return rect(left + box.top, bottom + box.right, left + box.bottom, bottom + box.left);
    case 180:
        return rect(right - box.right, bottom + box.bottom, right - box.left, bottom + box.top);
    case 270:
        return rect(right - box.bottom, top - box.left, right - box.top, top - box.right);
    default:
        return rect(left + box.left, top - box.top, left + box.right, top - box.bottom);
    }
}

constexpr char32_t unknown = 0xFFFD; // in a font that doesn't say what it shows

// Adds the character as UTF-8, in one to four bytes.
void append(std::string& text, char32_t character)
{
    char bytes[U8_MAX_LENGTH];
    std::size_t length = 0;
    U8_APPEND_UNSAFE(bytes, length, character);
    text.append(bytes, length);
}

bool isIn(const FixedRect& box, const std::vector<FixedRect>& places)
{
    // The middle of the box decides, so one that reaches a little over an edge still belongs to
    // one side. Halving before adding keeps the sum within the range of Fixed. Without places the
    // answer is no.
    const Fixed x = box.left / 2 + box.right / 2, y = box.top / 2 + box.bottom / 2;
    return std::ranges::any_of(places, [&](const FixedRect& rect) {
        return x >= rect.left && x <= rect.right && y >= rect.bottom && y <= rect.top;
    });
}

// Of underscores, or of many dots, which may have blanks between them.
std::size_t lengthOfLine(const std::u32string& text, std::size_t start)
{
    // Fewer dots are read as text, so "..." gives 0. Five dots with single blanks between them
    // give 9; a blank behind the last dot isn't counted, and two blanks in a row end the line.
    constexpr std::size_t leastDots = 5;
    // The caller asks again at the next character, so a row of underscores is taken one by one.
    if (text[start] == U'_')
        return 1;
    std::size_t dots = 0, end = start;
    for (std::size_t i = start; i < text.size() && text[i] == U'.'; ++dots) {
        end = i + 1;
        i = end + (end < text.size() && text[end] == U' ');
    }
    return dots < leastDots ? 0 : end - start;
}

// As of "2 €", which has been read as one word with wide gaps between its letters.
bool isNumberWithUnit(char32_t one, char32_t next)
{
    const auto isUnit = [](char32_t character) {
        const auto code = static_cast<UChar32>(character);
        return u_isalpha(code) || u_charType(code) == U_CURRENCY_SYMBOL;
    };
    const auto isDigit
        = [](char32_t character) { return u_isdigit(static_cast<UChar32>(character)); };
    // Either may come first, as in "€ 2". Two digits or two letters don't count.
    return (isDigit(one) && isUnit(next)) || (isUnit(one) && isDigit(next));
}

// A text that stands a little apart from the answer before it.
struct TextBehindAnswer {
    // Its index in the list of texts. The answer is the one just before it, so this is at least 1.
    std::size_t text = 0;
    double gap = 0, widestGap = 0; // before it, and between its words
};

// Where two rows or columns have the same answers, as "yes" and "no", what stands behind the last
// of them is the next question. Elsewhere it goes on with the answer.
void joinAnswers(std::vector<ShownText>& texts, const std::vector<TextBehindAnswer>& behind,
    const std::function<bool(const ShownText&)>& isBehindBox)
{
    std::unordered_map<std::string, std::size_t> answers;
    // Only the wordings of answers that have something behind them are counted. The count is made
    // before any are joined, as joining changes the words that are compared.
    for (const TextBehindAnswer& next : behind)
        answers.emplace(texts[next.text - 1].text, 0);
    for (const ShownText& text : texts)
        if (const auto answer = answers.find(text.text);
            answer != answers.end() && isBehindBox(text))
            ++answer->second;
    // From the last to the first, so that pieces in a row gather: the third joins the second,
    // which then joins the first. It also means that an answer still has its own words when its
    // count is looked up.
    for (const auto& [text, gap, widestGap] : behind | std::views::reverse) {
        ShownText &answer = texts[text - 1], &next = texts[text];
        // With "no" behind two boxes, a gap of 20 and words at most 8 apart, what follows stays a
        // text of its own, as 20 is more than 16. At a gap of 15 it would be joined.
        if (answers[answer.text] > 1 && gap > 2 * widestGap)
            continue;
        answer.text += ' ' + next.text;
        answer.place = {std::min(answer.place.left, next.place.left),
            std::max(answer.place.top, next.place.top),
            std::max(answer.place.right, next.place.right),
            std::min(answer.place.bottom, next.place.bottom)};
        // Only marked as empty here. Erasing at once would shift the indices that the remaining
        // entries still use.
        next.text.clear();
    }
    std::erase_if(texts, [](const ShownText& text) { return text.text.empty(); });
}

// Goes through the characters in their given order and adds each to the newest text or begins
// another. Gaps are measured in the page as it is seen, while the places of the texts, of the
// fields and of what is left out are in page space.
std::vector<ShownText> splitAtGaps(const PageText& page, const FixedRect& crop,
    std::int32_t rotation, const std::vector<FixedRect>& without,
    const std::vector<FixedRect>& fields)
{
    std::vector<ShownText> texts;
    // The box of the last visible character, or null if the next one must begin a text. The
    // helpers below that compare with it may be called only while it is set.
    const PageText::Box* last = nullptr; // of the text that goes on
    bool isAfterBlank = false, isAfterLine = false; // to write on
    const auto wideGap = [](const PageText::Box& box) { return 1.75 * (box.bottom - box.top); };
    // Words that run the other way than their line are read from their far end.
    const auto isTextBetween = [&](const PageText::Box& box) {
        if (last->bottom <= box.top || last->top >= box.bottom)
            return false;
        // Looks no farther from the box than one wide gap. If the last text ends at 100 and this
        // box, 10 high, starts at 160, only characters whose middle is between 142.5 and 160
        // count.
        const double left = std::max(std::min(last->right, box.right), box.left - wideGap(box));
        const double right = std::min(std::max(last->left, box.left), box.right + wideGap(box));
        for (std::size_t i = 0; i < page.boxes.size(); ++i) {
            const PageText::Box& other = page.boxes[i];
            const double middle = (other.top + other.bottom) / 2;
            const double center = (other.left + other.right) / 2;
            if (middle > box.top && middle < box.bottom && center > left && center < right
                && !u_isUWhiteSpace(static_cast<UChar32>(page.characters[i])))
                return true;
        }
        return false;
    };
    const auto isFieldBetween = [&](const PageText::Box& box) {
        const FixedRect a = placeOf(*last, crop, rotation), b = placeOf(box, crop, rotation);
        const FixedRect both{std::min(a.left, b.left), std::max(a.top, b.top),
            std::max(a.right, b.right), std::min(a.bottom, b.bottom)};
        // One on underscores may reach a little into the texts beside them, and far above these.
        const double height = double(both.top) - both.bottom, reach = height / 2;
        return std::ranges::any_of(fields, [&](const FixedRect& field) {
            // A field between two words parts them if neither word stands in it. On a line to
            // write on it may also cover them, by up to half the height at either side.
            const bool isBeside = !isIn(a, {field}) && !isIn(b, {field});
            const bool isOnLine = isAfterLine && rotation == 0
                && field.left > std::min(a.right, b.right) - reach
                && field.right < std::max(a.left, b.left) + reach;
            // A field whose middle is outside the two words, because it is much higher than they
            // are, still counts if its lower edge is near theirs.
            return isIn(field, {both})
                ? isBeside || isOnLine
                : isOnLine && std::abs(double(field.bottom) - both.bottom) < 0.75 * height;
        });
    };
    const auto markOf = [](const PageText::Box& box) {
        // All colours that aren't marks become 0, so a plain change of colour doesn't look like a
        // change of mark.
        return graphics::isColourOfMark(box.colour) ? box.colour : 0;
    };
    // Columns may be closer than the words of some lines.
    const auto isDrawnElsewhere = [&](const PageText::Box& box) {
        const auto [first, second] = std::minmax(box.colour, last->colour);
        // Neighbours in the order of drawing, such as 4 and 5, may go on with each other; between
        // 4 and 6 something else was drawn.
        return second - first > 1;
    };
    // So are the heads of narrow columns, each of which stands over its field. Some programs draw
    // each word alone, and some put fields a little beside their texts.
    const auto isOverField = [&](const PageText::Box* inText, double miss) {
        const PageText::Box* const all = page.boxes.data();
        const auto isSame = [&](const PageText::Box* other) {
            return other->colour == inText->colour && other->top < inText->bottom
                && other->bottom > inText->top;
        };
        // Widens from one character to all its neighbours of the same colour that overlap it in
        // height, as the edges and the middle of the whole piece are compared with the field, not
        // those of a letter.
        const PageText::Box *first = inText, *end = inText + 1;
        while (first != all && isSame(first - 1))
            --first;
        while (end != all + page.boxes.size() && isSame(end))
            ++end;
        const FixedRect left = placeOf(*first, crop, rotation);
        const FixedRect right = placeOf(*(end - 1), crop, rotation);
        // Six times the height of the text. A field farther off in the same column isn't the one
        // that the head belongs to. On turned pages the distance isn't looked at.
        const double farthest = 6 * (double(left.top) - left.bottom);
        return std::ranges::any_of(fields, [&](const FixedRect& field) {
            const bool isNear = rotation != 0 || std::abs(double(left.top) - field.top) < farthest;
            return isNear
                && (std::abs(double(left.left) - field.left) < miss
                    || std::abs((double(left.left) + right.right - field.left - field.right) / 2)
                        < miss);
        });
    };
    const auto areHeads = [&](const PageText::Box& box, double gap) {
        const double height = box.bottom - box.top;
        // The closer the words, the better they must fit their fields. At a height of 10, a gap of
        // 12 allows a miss of 7.5, a gap of 4 one of 3, and a gap of 2 just 0.5.
        const double miss = (gap > height ? 0.75 * height : gap > height / 4 ? 3 : 0.5) * fixedOne;
        return isOverField(&box, miss) && isOverField(last, miss);
    };
    const auto isBehindBox = [&](const ShownText& text) {
        const FixedRect& place = text.place;
        const double height = double(place.top) - place.bottom;
        return rotation == 0 && std::ranges::any_of(fields, [&](const FixedRect& field) {
            // A box is a field less than twice as wide as the text is high, which starts left of
            // the text, ends less than one height before it and has the middle of the text beside
            // it.
            const double middle = (double(place.top) + place.bottom) / 2;
            return field.top > middle && field.bottom < middle
                && double(field.right) - field.left < 2 * height && field.left < place.left
                && double(place.left) - field.right < height;
        });
    };
    std::vector<TextBehindAnswer> behindAnswers;
    std::size_t endOfLine = 0;
    for (std::size_t i = 0; i < page.characters.size(); ++i) {
        const char32_t character = page.characters[i];
        const PageText::Box& box = page.boxes[i];
        const FixedRect place = placeOf(box, crop, rotation);
        // Some lines go on on another one without an end.
        const bool isOtherLine = last && (box.left >= last->right || box.right <= last->left)
            && std::abs(box.top + box.bottom - last->top - last->bottom) > box.bottom - box.top;
        if (character == U'\n' || isOtherLine || isIn(place, without))
            last = nullptr;
        // Measured once from its first dot. Asked again in the middle of the line, fewer than five
        // dots would be left, and they would be read as text.
        if (i >= endOfLine) // to write on, which stands there as a blank
            endOfLine = i + lengthOfLine(page.characters, i);
        const bool isBlank = i < endOfLine || u_isUWhiteSpace(static_cast<UChar32>(character));
        isAfterBlank |= isBlank;
        isAfterLine |= i < endOfLine;
        // The character before a blank stays the last one, so the gap is measured across the
        // blank. An unknown sign doesn't part words by itself.
        if (isBlank || character == unknown || isIn(place, without))
            continue;
        // Positive whichever side the next character stands on, so text that runs from right to
        // left is measured too. It is negative where the boxes overlap.
        const double gap = last ? std::max(box.left - last->right, last->left - box.right) : 0;
        // A gap of half the height makes a word even without a blank. Between a number and its
        // unit an eighth is enough. The distance from the start of the boxes is the index of the
        // last character.
        const bool isNextWord = isAfterBlank || gap > (box.bottom - box.top) / 2
            || (last && gap > (box.bottom - box.top) / 8
                && isNumberWithUnit(page.characters[last - page.boxes.data()], character));
        if (!last || (gap > wideGap(box) && !isTextBetween(box))
            || (gap > 0 && isNextWord && isFieldBetween(box)) || markOf(box) != markOf(*last)
            || (gap > (box.bottom - box.top) / 2 && isDrawnElsewhere(box))
            || (isNextWord && box.colour != last->colour && areHeads(box, gap))) {
            // The flag says that this text goes on directly from the one before. Without a blank
            // and with so small a gap, only a change of mark can have led here, as in the middle
            // of a word.
            texts.push_back({place, {}, markOf(box),
                last && !isAfterBlank && gap < (box.bottom - box.top) / 10, nullptr, box.colour});
        } else if (gap > 0.8 * (box.bottom - box.top) && isBehindBox(texts.back())) {
            // Taken down before the text is added, so the size is the index that it is about to
            // get.
            behindAnswers.push_back({texts.size(), gap});
            texts.push_back({place, {}, markOf(box), false, nullptr, box.colour});
        } else if (isNextWord) {
            // Only while the newest text is still the one behind an answer do the gaps between its
            // words count.
            if (!behindAnswers.empty() && behindAnswers.back().text + 1 == texts.size())
                behindAnswers.back().widestGap = std::max(behindAnswers.back().widestGap, gap);
            texts.back().text += ' ';
        }
        isAfterBlank = isAfterLine = false;
        ShownText& text = texts.back();
        // The signs of symbol fonts have no code of their own. They are mostly bullets.
        append(text.text,
            u_charType(static_cast<UChar32>(character)) == U_PRIVATE_USE_CHAR ? U'\u2022'
                                                                              : character);
        text.place = {std::min(text.place.left, place.left), std::max(text.place.top, place.top),
            std::max(text.place.right, place.right), std::min(text.place.bottom, place.bottom)};
        last = &box;
    }
    joinAnswers(texts, behindAnswers, isBehindBox);
    return texts;
}

void search(const PageText& text, const std::u32string& wanted, PDDoc document, std::int32_t index,
    std::vector<FoundText>& found)
{
    const Folded page = fold(text.characters);
    // Goes on one character behind the last hit, so hits may overlap: "aa" is found twice in
    // "aaa".
    for (std::size_t at = page.characters.find(wanted); at != page.characters.npos;
         at = page.characters.find(wanted, at + 1)) {
        const std::size_t end = at + wanted.size();
        // A letter with an accent is another letter.
        if (end < page.characters.size()
            && u_getCombiningClass(static_cast<UChar32>(page.characters[end])) != 0)
            continue;
        // The folded text doesn't begin with a blank, so this is the box of a visible character. A
        // hit that runs over a line end gets one box around both of its parts.
        PageText::Box box = text.boxes[page.origins[at]];
        for (std::size_t i = at; i < end; ++i) {
            const PageText::Box& next = text.boxes[page.origins[i]];
            if (page.characters[i] == U' ')
                continue;
            box = {std::min(box.left, next.left), std::min(box.top, next.top),
                std::max(box.right, next.right), std::max(box.bottom, next.bottom)};
        }
        PDPage shown = model::acquirePage(document, index);
        found.push_back(
            {index, placeOf(box, model::getCropBox(shown), model::getPageRotate(shown))});
        model::releasePage(shown);
    }
}

}

// Fields whose text is for nobody, but which some programs draw as it is.
static std::vector<CosObj> passwordsOn(PDDoc document, const std::vector<std::int32_t>& pages)
{
    std::vector<CosObj> fields;
    for (const std::int32_t index : pages) {
        const PDPage page = model::acquirePage(document, index);
        for (std::int32_t i = 0; i < model::getPageAnnotCount(page); ++i)
            if (const CosObj field = model::getAnnotCosObj(model::getPageAnnot(page, i));
                model::integerOr(model::inheritedEntry(field, "Ff"_atom), 0) & flagPassword
                && model::nameOf(model::inheritedEntry(field, "FT"_atom)) == "Tx"_atom)
                fields.push_back(field);
        model::releasePage(page);
    }
    return fields;
}

std::vector<FoundText> findText(PDDoc document, const std::string& text)
{
    std::u32string characters;
    const auto length = static_cast<std::int32_t>(text.size());
    for (std::int32_t i = 0; i < length;) {
        UChar32 character = 0;
        // Bytes that aren't valid UTF-8 become U+FFFD instead of ending the text.
        U8_NEXT_OR_FFFD(text.data(), i, length, character);
        characters += static_cast<char32_t>(character);
    }
    // Folded in the same way as the pages, or the two couldn't be compared: "STRASSE" finds
    // "Straße".
    std::u32string wanted = fold(characters).characters;
    if (wanted.ends_with(U' '))
        wanted.pop_back();
    std::vector<FoundText> found;
    // An empty text, or one of blanks alone, would match at every position.
    if (wanted.empty())
        return found;

    const std::int32_t count = model::getPageCount(document);
    std::vector<std::int32_t> own;
    for (std::int32_t index = 0; index < count; ++index)
        if (const auto page = askProviders(document, index, Asked::everything))
            search(*page, wanted, document, index, found);
        else
            own.push_back(index);
    if (!own.empty())
        graphics::readPages(model::getCosDoc(document), own, passwordsOn(document, own),
            [&](std::size_t i, const PageText& page) {
                graphics::requireRead(page);
                search(page, wanted, document, own[i], found);
            });
    // Pages from providers were searched before the others, so the hits aren't yet in the order of
    // pages. A stable sort keeps those of one page as they were found.
    std::ranges::stable_sort(found, {}, &FoundText::page);
    return found;
}

// Gives one text for each entry of places, which may consist of several rectangles. A character
// goes into every entry that holds its middle.
static std::vector<std::string> textsAt(PDDoc document, std::int32_t index, const PageText& read,
    const std::vector<std::vector<FixedRect>>& places)
{
    std::vector<std::string> texts(places.size());
    const PDPage page = model::acquirePage(document, index);
    const FixedRect crop = model::getCropBox(page);
    const std::int32_t rotation = model::getPageRotate(page);
    model::releasePage(page);
    for (std::size_t i = 0; i < read.characters.size(); ++i) {
        const char32_t character = read.characters[i];
        if (character == unknown)
            continue;
        const bool isBlank = u_isUWhiteSpace(static_cast<UChar32>(character));
        const FixedRect box = placeOf(read.boxes[i], crop, rotation);
        for (std::size_t k = 0; k < places.size(); ++k) {
            const bool isThere = isIn(box, places[k]);
            std::string& text = texts[k];
            // A blank counts wherever on the page it stands, so the words of two lines in one
            // place don't run together. None is added at the start or behind another.
            if (isBlank && !text.empty() && text.back() != ' ')
                text += ' '; // also between the lines of one place
            if (isThere && !isBlank)
                append(text, character);
        }
    }
    for (std::string& text : texts)
        if (text.ends_with(' '))
            text.pop_back();
    return texts;
}

// The outer list is indexed by page, and so is the result. Pages without places aren't read and
// keep an empty list. Providers aren't asked here.
std::vector<std::vector<std::string>> readTextsAt(
    PDDoc document, const std::vector<std::vector<std::vector<FixedRect>>>& places)
{
    std::vector<std::int32_t> pages;
    for (std::size_t i = 0; i < places.size(); ++i)
        if (!places[i].empty())
            pages.push_back(static_cast<std::int32_t>(i));
    std::vector<std::vector<std::string>> texts(places.size());
    if (pages.empty())
        return texts;
    graphics::readPages(
        model::getCosDoc(document), pages, {}, [&](std::size_t i, const PageText& page) {
            const auto index = static_cast<std::size_t>(pages[i]);
            texts[index] = textsAt(document, pages[i], page, places[index]);
        });
    return texts;
}

// Each entry of places belongs to the page with its index and holds the rectangles whose text is
// left out. The result has the same order.
std::vector<std::vector<ShownText>> readTextsBeside(
    PDDoc document, const std::vector<std::vector<FixedRect>>& places)
{
    std::vector<std::int32_t> pages(places.size());
    std::iota(pages.begin(), pages.end(), 0);
    std::vector<CosObj> fields;
    std::vector<std::vector<FixedRect>> placesOfFields(places.size());
    for (const std::int32_t index : pages) {
        const PDPage page = model::acquirePage(document, index);
        for (std::int32_t i = 0; i < model::getPageAnnotCount(page); ++i) {
            const PDAnnot annotation = model::getPageAnnot(page, i);
            if (model::getAnnotType(annotation) != "Widget"_atom)
                continue;
            // Widgets are kept twice: as objects for reading the pages, and by page as rectangles,
            // from which splitAtGaps sees where texts are parted.
            fields.push_back(model::getAnnotCosObj(annotation));
            placesOfFields[static_cast<std::size_t>(index)].push_back(
                model::getAnnotRect(annotation));
        }
        model::releasePage(page);
    }
    std::vector<std::vector<ShownText>> texts(places.size());
    const auto take = [&](std::int32_t index, const PageText& read) {
        const auto i = static_cast<std::size_t>(index);
        const PDPage page = model::acquirePage(document, index);
        const FixedRect crop = model::getCropBox(page);
        // Assigned, not added, so a page that is read a second time replaces what the first
        // attempt left, the sign for an unread page included.
        texts[i]
            = splitAtGaps(read, crop, model::getPageRotate(page), places[i], placesOfFields[i]);
        // Such a page still gets an entry, a strip one unit high at the top of the crop box. Its
        // text is empty for a picture without texts.
        if (read.isUnread || (read.isPicture && texts[i].empty()))
            texts[i].push_back({{crop.left, crop.top, crop.right, crop.top - fixedOne},
                read.isUnread ? unreadPage : "", 0, false, model::getPageCosObj(page)});
        model::releasePage(page);
    };
    std::vector<std::int32_t> own, unread;
    for (const std::int32_t index : pages)
        if (const auto live = askProviders(document, index, Asked::besideFields))
            take(index, *live);
        else
            own.push_back(index);
    const auto readAs = [&](graphics::Medium medium) {
        graphics::readPages(
            model::getCosDoc(document), own, fields,
            [&](std::size_t i, const PageText& page) {
                take(own[i], page);
                if (page.isUnread)
                    unread.push_back(own[i]);
            },
            medium);
        // Reached only if reading didn't fail. Then just the pages that stayed unread are left for
        // the next attempt.
        own = std::exchange(unread, {});
    };
    // Pages that are too large to be gone through for their order may still tell their texts.
    if (!own.empty())
        catchError([&] { readAs(graphics::Medium::readerOfOrder); });
    unread.clear();
    if (!own.empty())
        readAs(graphics::Medium::reader);
    return texts;
}

void addFinderEntries(TableBuilder<CoreToolTable>& table)
{
    table.set(CoreTool.registerPageTextProvider,
        [](PageTextProvider provider, std::int32_t) { textProviders().push_back(provider); });
    table.set(CoreTool.getTextFinderOptions,
        [](TextFinder finder) -> const TextFinderOptions* { return &finder->options; });
    table.set(readShownTexts,
        [](PDDoc document, const std::int32_t* pages, const FixedRect* places, std::int32_t count,
            HostText* texts) {
            // Gathers the places by page, so that each page is asked for once. Pages 3, 1, 3 give
            // the pages 1 and 3, with the entries 0 and 2 for page 3.
            std::map<std::int32_t, std::vector<std::int32_t>> placesOnPage;
            for (std::int32_t i = 0; i < count; ++i)
                placesOnPage[pages[i]].push_back(i);
            std::vector<std::int32_t> wanted;
            for (const auto& [page, ofPage] : placesOnPage)
                wanted.push_back(page);
            const auto take = [&](std::size_t next, const PageText& page) {
                const std::vector<std::int32_t>& ofPage = placesOnPage[wanted[next]];
                std::vector<std::vector<FixedRect>> each;
                for (const std::int32_t i : ofPage)
                    each.push_back({places[i]});
                const std::vector<std::string> found = textsAt(document, wanted[next], page, each);
                constexpr std::int32_t utf8 = 2;
                // Puts each text where the caller's arrays have its place. Null says that the page
                // couldn't be read, while an empty text says that nothing stands there.
                for (std::size_t i = 0; i < ofPage.size(); ++i)
                    texts[ofPage[i]] = page.isUnread
                        ? nullptr
                        : text::newTextFromStringN(
                            found[i].data(), static_cast<std::int32_t>(found[i].size()), utf8);
            };
            graphics::readPages(model::getCosDoc(document), wanted, {}, take);
        });
    table.set(readDrawnText, [](CosObj form) {
        // The pieces are joined as they come, with no blanks between them.
        std::u16string whole;
        for (const fonts::ShownText& each : fonts::textsShownBy(form))
            whole += each.text;
        return newTextOf(std::move(whole));
    });
    table.set(isSurelyLegible,
        [](CosObj font, HostText text) { return fonts::isSurelyLegible(font, unitsOf(text)); });
    table.set(findNewerValue, security::findNewerValue);
    table.set(readWrittenNumber, [](CosObj number) {
        const std::string digits = model::toText(number);
        // Widens each char to a UTF-16 unit, which is enough for the plain ASCII in which a number
        // is written.
        return newTextOf({digits.begin(), digits.end()});
    });
    table.set(CoreTool.getTextFinderTag, [](TextFinder) { return std::int32_t{0}; });
}

}
