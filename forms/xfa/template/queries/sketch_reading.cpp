/*
 * Finds out which texts of a sketch name which fields, and in what order the parts are read.
 * PageWriter breaks the texts into lines with estimated places and turns fields into stops, noting
 * for each the part it came from. read() gives both to the page reading of os, then leads its
 * findings back to the parts by those notes. The last page and its reading are kept in unguarded
 * static variables, so calls must come from one thread at a time.
 */
#include "forms/xfa/template/queries/sketch_reading.h"

#include "forms/xfa/dom/queries/node_paths.h"
#include "forms/xfa/template/queries/captions.h"
#include "forms/xfa/template/queries/nameless_fields.h"
#include "forms/xfa/template/queries/table_rows.h"
#include "system/reading/box_names.h"
#include "system/reading/drawn_columns.h"

#include <algorithm>
#include <utility>

namespace {

struct Area {
    double left, top, right, bottom; // downwards
};

// Two sets of parallel lists: an entry of partOfText belongs to the text with the same index, one
// of partOfStop to the stop. Whatever adds or drops one must do so in all lists of its set.
struct Page {
    os::PageTexts texts;
    std::vector<std::size_t> partOfText;
    std::vector<os::TabStop> stops;
    std::vector<std::size_t> partOfStop;
};

double inPoints(XFANodeImpl& node, XFATag length)
{
    return node.getMeasurement(length).toUnits(MeasureUnit::point);
}

// As "I agree to the rules.", which asks for nothing, and unlike "Postal code no."
bool isSentence(const xqString& text)
{
    // Counts the letters between the last blank and the full stop. For "rules." that is 21 - 14 -
    // 2 = 5, so it is a sentence; for "no." it is 15 - 11 - 2 = 2, a short form. A single word
    // with a full stop has no blank and stays a label.
    constexpr std::size_t longestShortForm = 4, longestLabel = 500;
    const std::string_view words = text.view();
    const std::size_t blank = words.rfind(' ');
    return words.size() > longestLabel
        || (words.ends_with('.') && blank != words.npos
            && words.size() - blank - 2 > longestShortForm);
}

// Nobody has laid out the texts, so their lines are about where they will be.
class PageWriter {
public:
    // A group gives a stop for each of its buttons, all with the index of the group's part. The
    // buttons count from the corner of the group, so that is added first.
    PageWriter(const std::vector<XFASketchedPart>& sketch, bool isFromRight)
        : isFromRight_{isFromRight}
    {
        for (std::size_t i = 0; i < sketch.size(); ++i) {
            const XFASketchedPart& part = sketch[i];
            const Area area{part.left, part.top, part.right, part.bottom};
            if (part.node->getTag() == XFATag::draw)
                addText(*part.node, *part.node, GetXFACellText(*part.node), area, i);
            else if (part.buttons.empty())
                addField(*part.node, area, i);
            for (const XFASketchedPart& button : part.buttons)
                addField(*button.node,
                    {part.left + button.left, part.top + button.top, part.left + button.right,
                        part.top + button.bottom},
                    i);
        }
        // This has to wait until all stops are there, as a text may come before the field that it
        // lies in.
        leaveTextsInFields();
    }

    Page take() { return std::move(page_); }

private:
    FixedRect toFixed(const Area& area) const
    {
        const auto fixed = [](double points) {
            // Bounds what is cast, since a form may state any length.
            constexpr double most = 30'000;
            return static_cast<Fixed>(std::clamp(points, -most, most) * fixedOne);
        };
        // For a form read from the right, the sides swap and change sign: 10 to 60 becomes -60 to
        // -10. The left side stays the smaller one, and what is read first is on the left, as in
        // other forms.
        const double left = isFromRight_ ? -area.right : area.left,
                     right = isFromRight_ ? -area.left : area.right;
        return {fixed(left), fixed(-area.top), fixed(right), fixed(-area.bottom)};
    }

    // They may show how it is filled in.
    void leaveTextsInFields()
    {
        // The text must lie wholly within the field. Heights grow upwards here, unlike in Area, so
        // the top of the text must be the lower one. Texts on buttons and boxes stay.
        const auto isInField = [&](const FixedRect& text) {
            return std::ranges::any_of(page_.stops, [&](const os::TabStop& stop) {
                const FixedRect& field = stop.place;
                return stop.kind == os::TabStop::Kind::field && text.left >= field.left
                    && text.right <= field.right && text.top <= field.top
                    && text.bottom >= field.bottom;
            });
        };
        // The lists of texts are built anew from those that stay, which keeps them parallel. The
        // stops go back as they were, since their numbers are indexes.
        Page all = std::move(page_);
        page_ = {{}, {}, std::move(all.stops), std::move(all.partOfStop)};
        for (std::size_t i = 0; i < all.texts.places.size(); ++i)
            if (!isInField(all.texts.places[i])) {
                page_.texts.places.push_back(all.texts.places[i]);
                page_.texts.words.push_back(std::move(all.texts.words[i]));
                page_.texts.drawn.push_back(all.texts.drawn[i]);
                page_.partOfText.push_back(all.partOfText[i]);
            }
    }

    void addText(XFANodeImpl& owner, XFANodeImpl& fallback, const xqString& text, const Area& area,
        std::size_t part)
    {
        // A sentence leaves no text at all, so it can't become the label of a field nearby.
        if (text.isEmpty() || isSentence(text))
            return;
        XFANodeImpl* font = owner.peekElement(XFATag::font);
        if (!font)
            font = fallback.peekElement(XFATag::font);
        // Letters count as half as wide as the font is high: 20 letters at 10 points take 100. A
        // size of 0 is treated like a missing one.
        constexpr double usual = 10, widthOfLetter = 0.5, heightOfLine = 1.15;
        const double given = font ? inPoints(*font, XFATag::size) : usual;
        const double size = given > 0 ? given : usual;
        const double height = size * heightOfLine, room = area.right - area.left;
        const auto widthOf = [&](std::string_view words) {
            // Bytes that continue a UTF-8 character are left out, so that a letter with an accent
            // counts once.
            const auto isLetter = [](char byte) { return (byte & 0xC0) != 0x80; };
            return static_cast<double>(std::ranges::count_if(words, isLetter)) * size
                * widthOfLetter;
        };
        std::vector<std::string> lines;
        // As many lines as the area has room for, but at least one. At 10 points, an area 30 high
        // gives 30 / 11, so 2.
        const auto most
            = static_cast<std::size_t>(std::max(1.0, (area.bottom - area.top) / (size * 1.1)));
        std::string_view rest = text.view();
        while (!rest.empty()) {
            std::size_t end = 0;
            // Goes on word by word while the line fits. With room for 10 letters, "Date of birth"
            // breaks behind "Date of", as all 13 are too wide. The first word is taken however
            // long it is, and the last line that there is room for takes all the rest, line feeds
            // included, so no words are lost.
            while (end < rest.size()) {
                const std::size_t next = std::min(rest.find_first_of(" \n", end + 1), rest.size());
                if (end > 0 && lines.size() + 1 < most
                    && (rest[end] == '\n' || widthOf(rest.substr(0, next)) > room))
                    break;
                end = next;
            }
            lines.emplace_back(rest.substr(0, end));
            // The blank or line feed at the break goes with the line before it; at the end of the
            // text there is none to drop.
            rest.remove_prefix(std::min(end + 1, rest.size()));
        }
        XFANodeImpl* const para = owner.peekElement(XFATag::para);
        const auto vertical = para ? para->getEnum<XFAVAlign>(XFATag::vAlign) : XFAVAlign::top;
        const auto horizontal = para ? para->getEnum<XFAHAlign>(XFATag::hAlign) : XFAHAlign::left;
        // This is below 0 where the lines are taller than the area. Texts aligned to the middle or
        // the bottom then begin above its top.
        const double free = area.bottom - area.top - static_cast<double>(lines.size()) * height;
        double top = area.top
            + (vertical == XFAVAlign::top           ? 0
                    : vertical == XFAVAlign::middle ? free / 2
                                                    : free);
        for (std::string& line : lines) {
            // The last line may hold more than fits, so its width is cut to the room, but not
            // below the size of one letter.
            const double width = std::min(widthOf(line), std::max(room, size));
            const double left = area.left
                + (horizontal == XFAHAlign::center       ? (room - width) / 2
                        : horizontal == XFAHAlign::right ? room - width
                                                         : 0);
            page_.texts.places.push_back(toFixed({left, top, left + width, top + height}));
            page_.texts.words.push_back(std::move(line));
            page_.texts.drawn.push_back(static_cast<std::uint32_t>(page_.texts.places.size()));
            page_.partOfText.push_back(part);
            top += height;
        }
    }

    // The area is a copy: first the caption takes its share, then a box shrinks to its square, and
    // what is left becomes the stop.
    void addField(XFANodeImpl& field, Area area, std::size_t part)
    {
        using Kind = os::TabStop::Kind;
        if (const xqString text = GetNodeCaptionText(&field).trimBlank(); !text.isEmpty()) {
            XFANodeImpl& caption = *PeekXFAPath(&field, {XFATag::caption});
            const auto placement = caption.getEnum<XFAPlacement>(XFATag::placement);
            const bool isBeside
                = placement == XFAPlacement::left || placement == XFAPlacement::right;
            const double given = inPoints(caption, XFATag::reserve),
                         whole = isBeside ? area.right - area.left : area.bottom - area.top;
            constexpr double height = 12, widthOfLetter = 5;
            // Without a reserve, a caption beside the field gets 5 points for each letter and one
            // above or below it gets 12. The cap leaves the field a tenth of its area even if the
            // caption claims it all.
            const double reserve = std::min(given > 0 ? given
                    : isBeside ? widthOfLetter * static_cast<double>(text.length())
                               : height,
                whole * 0.9);
            Area own = area;
            // One assignment moves both edges, so the two areas meet without a gap: 0 to 100 with
            // a reserve of 20 gives the caption 0 to 20 and the field 20 to 100.
            if (placement == XFAPlacement::left)
                own.right = area.left += reserve;
            else if (placement == XFAPlacement::right)
                own.left = area.right -= reserve;
            else if (placement == XFAPlacement::bottom)
                own.top = area.bottom -= reserve;
            else
                own.bottom = area.top += reserve;
            addText(caption, field, text, own, part);
        }
        XFANodeImpl* const widget = PeekXFAChoice(&field, XFATag::ui);
        const XFATag tag = GetXFATag(widget);
        // A field in a group counts as a box whatever its widget is, and one without a widget does
        // too.
        const bool isBox = tag == XFATag::checkButton
            || (field.getParent() && field.getParent()->getTag() == XFATag::exclGroup);
        if (isBox) {
            const double given
                = widget && tag == XFATag::checkButton ? inPoints(*widget, XFATag::size) : 0;
            // The box is a square at the left of the area, halfway down. An area 100 wide and 12
            // high, with no size given, gets a box from 0 to 10 across and from 1 to 11 down.
            const double size = std::min(
                {given > 0 ? given : 10, area.right - area.left, area.bottom - area.top});
            const double middle = (area.top + area.bottom) / 2;
            area = {area.left, middle - size / 2, area.left + size, middle + size / 2};
        }
        // The stop is numbered by its index, so that read() can find its part again whatever order
        // the stops are in by then.
        page_.stops.push_back({page_.stops.size(),
            isBox                       ? Kind::box
                : tag == XFATag::button ? Kind::button
                                        : Kind::field,
            toFixed(area)});
        page_.partOfStop.push_back(part);
    }

    bool isFromRight_;
    Page page_;
};

XFASketchReading read(const std::vector<XFASketchedPart>& sketch, const Page& page)
{
    XFASketchReading result;
    result.parts.resize(sketch.size());
    // Texts and stops are copied, so that page keeps the order and the places that its indexes
    // refer to.
    os::PageTexts texts = page.texts;
    os::forgetDrawingByChance(texts);
    std::vector<os::TabStop> stops = page.stops;
    const os::ReadPage read = os::readPage(texts, stops);
    for (const auto& [isStop, number] : os::tellAll(read, stops)) {
        const std::size_t part = isStop ? page.partOfStop[number] : page.partOfText[number];
        // The text of a caption has the index of its field's part. It is passed over so that the
        // field is placed in the order by its stop. A part with several buttons comes where the
        // first of them is read.
        const bool isCaption = !isStop && sketch[part].node->getTag() != XFATag::draw;
        if (!isCaption && std::ranges::find(result.order, part) == result.order.end())
            result.order.push_back(part);
    }
    // What is read in one go may begin with a heading, in larger letters.
    const auto textsOfLine = [&](std::size_t line) {
        // Drops the texts at the start that are over 5 percent taller than the last one. A heading
        // of 18 points before a label of 10 is 20.7 high against a limit of about 12.1, so it
        // goes. The last text is measured against itself and stays, which is why partOfLine()
        // takes the front without a check.
        std::vector<std::size_t> own = read.lines[line].texts;
        const double height = os::heightOf(page.texts.places[own.back()]);
        own.erase(own.begin(), std::ranges::find_if(own, [&](std::size_t text) {
            return os::heightOf(page.texts.places[text]) < height * 1.05;
        }));
        return own;
    };
    const auto partOfLine
        = [&](std::size_t line) { return page.partOfText[textsOfLine(line).front()]; };
    const auto wordsOfLine = [&](std::size_t line) {
        std::string all;
        std::optional<std::size_t> last;
        // Neighbouring texts of one part count once: a draw that was broken into three lines gives
        // its whole text at the first of them.
        for (const std::size_t text : textsOfLine(line))
            if (const std::size_t part = page.partOfText[text]; part != std::exchange(last, part)) {
                XFANodeImpl* const node = sketch[part].node;
                const xqString words = node->getTag() == XFATag::draw ? GetXFACellText(*node)
                                                                      : xqString(texts.words[text]);
                all.append(all.empty() ? "" : " ").append(words.view());
            }
        return all;
    };
    for (std::size_t i = 0; i < read.lines.size(); ++i) {
        const os::PageLine& line = read.lines[i];
        // Boxes are left to findNamesOfBoxes() further down, as they have a question and an answer
        // instead of one label.
        if (!line.labelled || page.stops[*line.labelled].kind == os::TabStop::Kind::box
            || (line.isBehindLabelled // what stands below a field may be a heading
                && !os::isBeside(line.place, page.stops[*line.labelled].place)))
            continue;
        const std::size_t field = page.partOfStop[*line.labelled];
        if (partOfLine(i) != field
            && std::ranges::find(page.partOfText, field) != page.partOfText.end())
            continue; // it has a caption of its own
        for (const std::size_t text : textsOfLine(i))
            result.parts[page.partOfText[text]].labelled = field;
        // The first line that labels a field gives its label and words. Later ones still point to
        // the field by labelled, as their texts belong to it too. With a caption, the field is its
        // own label.
        if (XFASketchReading::Part& own = result.parts[field]; !own.label) {
            own.label = partOfLine(i);
            own.words = xqString(wordsOfLine(i));
        }
    }
    // The names come in the order of stops, which needn't be that of page, so the number of the
    // stop leads to its part.
    const std::vector<os::BoxName> boxes = os::findNamesOfBoxes(texts, read, stops, wordsOfLine);
    for (std::size_t i = stops.size(); i-- > 0;) { // so that the first of a group comes last
        XFASketchReading::Part& part = result.parts[page.partOfStop[stops[i].number]];
        part.question = xqString(boxes[i].question);
        part.answer = xqString(boxes[i].answer);
        if (boxes[i].line)
            result.parts[partOfLine(*boxes[i].line)].labelled = page.partOfStop[stops[i].number];
    }
    return result;
}

}

std::shared_ptr<const XFASketchReading> ReadXFASketch(
    const std::vector<XFASketchedPart>& sketch, bool isFromRight)
{
    // All fields of a page are asked for one after the other.
    static Page lastPage;
    // Callers share the reading and may keep it after another page has replaced it here.
    static std::shared_ptr<const XFASketchReading> last;
    Page page = PageWriter{sketch, isFromRight}.take();
    const auto isSame = [](const os::TabStop& one, const os::TabStop& other) {
        return one.kind == other.kind && one.place == other.place;
    };
    // Parts that give neither a text nor a stop leave no trace in the page, so their number is
    // compared as well; the reading has an entry for each. The direction needs no check of its
    // own, as it shows in the places.
    if (!last || last->parts.size() != sketch.size() || page.texts.places != lastPage.texts.places
        || page.texts.words != lastPage.texts.words || page.partOfText != lastPage.partOfText
        || page.partOfStop != lastPage.partOfStop
        || !std::ranges::equal(page.stops, lastPage.stops, isSame)) {
        // The page is read before it is moved away, and if reading throws, the last page and its
        // reading still belong together.
        last = std::make_shared<const XFASketchReading>(read(sketch, page));
        lastPage = std::move(page);
    }
    return last;
}
