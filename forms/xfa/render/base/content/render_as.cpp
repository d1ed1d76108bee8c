/*
 * Draws the pictures that form nodes bring along instead of having them made from their values.
 * drawRenderAs looks for SVG under the node and draws the lines and text spans of the group for
 * the content or the caption. Without a "renderAs" element it turns to drawCachedPieces, which
 * reads text records through RecordReader. Both ways end in drawOwnLine and drawOwnText, which
 * shift the positions to where the device wants them and pass them on to the driver's common
 * drawing.
 */
#include "forms/engine/fonts/font_encodings.h"
#include "forms/engine/fonts/font_service.h"
#include "forms/xfa/config/fonts/xfa_font_service.h"
#include "forms/xfa/dom/queries/node_paths.h"
#include "forms/xfa/render/base/device_driver.h"
#include "forms/xfa/template/svg/svg_queries.h"

#include <charconv>

// Objects that bring their own picture: SVG in "renderAs", or records kept beside the node.
namespace {

xqMeasurement inches(std::int64_t steps)
{
    return {MeasureUnit::inch, steps};
}

// One record, read from its start. What is missing or malformed is 0.
class RecordReader {
public:
    // Only a view is kept, so the record must outlive the reader and the words taken from it.
    explicit RecordReader(const xqString& record)
        : rest_(record.view())
    {
    }

    std::string_view takeWord()
    {
        skipBlanks();
        // Stops before the blank and leaves it there. At the end of the record the word is empty.
        return take(std::min(rest_.find_first_of(blanks), rest_.size()));
    }
    std::int64_t takeNumber()
    {
        const std::string_view word = takeWord();
        std::int64_t number = 0;
        // Reads the digits at the start of the word: "12x" gives 12, while "x12" or a number too
        // large for 64 bits leaves 0. The whole word is used up in each case, so the next field is
        // still read from its own place.
        std::from_chars(word.data(), word.data() + word.size(), number);
        return std::clamp(number, -longest, longest);
    }
    std::string_view take(std::size_t count)
    {
        // Gives what is left when fewer than `count` characters remain.
        const std::string_view text = rest_.substr(0, count);
        rest_.remove_prefix(text.size());
        return text;
    }
    XFARGB takeColour()
    {
        const std::int64_t red = takeNumber(), green = takeNumber();
        // Only one number may be read within the call, since the order in which arguments are
        // evaluated is not fixed. The other two are read above for that reason.
        return XFARGB::clamped(red, green, takeNumber());
    }
    // Lengths beyond any page would leave the range of later sums.
    xqMeasurement takeLength() { return inches(takeNumber()); }

private:
    static constexpr std::string_view blanks = " \t\r\n";
    // 2 to the power of 40 leaves room for adding up millions of such lengths in 64 bits.
    static constexpr std::int64_t longest = std::int64_t{1} << 40;
    void skipBlanks() { take(std::min(rest_.find_first_not_of(blanks), rest_.size())); }

    std::string_view rest_;
};

// Four hexadecimal digits make one glyph: "00480065" gives 72 and 101. Up to three digits left at
// the end are dropped, and a group that doesn't start with a hexadecimal digit becomes 0 but keeps
// its place.
std::vector<std::uint32_t> readGlyphs(std::string_view digits)
{
    constexpr std::size_t width = 4;
    std::vector<std::uint32_t> glyphs;
    for (; digits.size() >= width; digits.remove_prefix(width)) {
        std::uint32_t glyph = 0;
        std::from_chars(digits.data(), digits.data() + width, glyph, 16);
        glyphs.push_back(glyph);
    }
    return glyphs;
}

// Null for a font that isn't there, and for an encoding that nobody knows.
xqFontInstance findFont(XFAFontService* fonts, const xqString& typeface, bool isBold, bool isItalic,
    const xqMeasurement& size, const xqString& encoding)
{
    auto id = FontEncodingId::unknown;
    // No encoding, or "none", still finds a font, with the id left at unknown. Only a name that
    // isn't in the table gives up.
    if (!encoding.isEmpty() && encoding != "none"_xq) {
        const auto rows = GetFontEncodingTable();
        const auto row = std::ranges::find(rows, encoding, &xqFontEncoding::name);
        if (row == rows.end())
            return {};
        id = row->id;
    }
    if (!fonts)
        return {};
    return fonts->createFontInstance(xqFontInfo(typeface, isBold, isItalic), size, id);
}

XFAFontAppearance lookOf(XFARGB colour)
{
    XFAFontAppearance look;
    look.colour = {colour.red, colour.green, colour.blue, 255};
    return look;
}

}

// Called for the content and the caption separately, and draws only the SVG group of that kind. A
// node with "renderAs" never falls back to its records, even if the fitting group is missing.
void DeviceDriver::drawRenderAs(BoxText which)
{
    XFANodeImpl& formNode = *getFormNode();
    XFANodeImpl* own = formNode.peekElement(XFATag::renderAs);
    if (!own) {
        // The records don't tell content from caption, so they are drawn with the value alone;
        // otherwise a node that is asked for both would get them twice.
        if (which == BoxText::value)
            drawCachedPieces(formNode);
        return;
    }
    XFANodeImpl* svg = own->getChildByTag(SVGTag::svg, 0);
    const SVGGroup kind = which == BoxText::value ? SVGGroup::content : SVGGroup::caption;
    XFANodeImpl* root = nullptr;
    for (XFANodeImpl* child : svg ? svg->children() : XFAChildRange<XFANodeImpl>(nullptr))
        if (!root && IsSVGGroupOfKind(*child, kind))
            root = child;
    if (!root)
        return;

    const xqMeasureRect rect
        = which == BoxText::value ? node_->getContentExtent() : node_->getCaptionExtent();
    // Turns a point within the rectangle, measured from its corner. In one 100 wide and 200 high,
    // the point (10, 20) becomes (20, 190) for 90, (90, 180) for 180 and (80, 10) for 270. Other
    // angles leave it alone.
    const auto turned = [&](const xqMeasurePoint& point) {
        const xqMeasurement width = rect.getWidth(), height = rect.getHeight();
        switch (rotation_) {
        case 90:
            return xqMeasurePoint{point.y, height - point.x};
        case 180:
            return xqMeasurePoint{width - point.x, height - point.y};
        case 270:
            return xqMeasurePoint{width - point.y, point.x};
        default:
            return point;
        }
    };
    const auto placed = [&](XFANodeImpl* node, XFATag x, XFATag y) {
        // Turned first and moved to the rectangle's corner afterwards, as the formulas above hold
        // only for points measured from that corner.
        return turned({GetSVGLength(node, x), GetSVGLength(node, y)}) + rect.getTopLeft();
    };
    for (XFANodeImpl* child : root->children()) {
        if (child->getTag() == SVGTag::line) {
            const xqMeasurePoint from = placed(child, SVGTag::x1, SVGTag::y1);
            const xqMeasurePoint to = placed(child, SVGTag::x2, SVGTag::y2);
            drawOwnLine(from, to, GetSVGColor(child, SVGTag::stroke),
                GetSVGLength(child, SVGTag::strokeWidth));
        }
        if (child->getTag() != SVGTag::text)
            continue;
        for (XFANodeImpl* span : child->children()) {
            if (span->getTag() != SVGTag::tspan)
                continue;
            // What a span doesn't say is as its text has it.
            const xqFontInstance font = findFont(options_.fontService,
                span->getText(SVGTag::fontFamily), span->getText(SVGTag::fontWeight) == "bold"_xq,
                span->getText(SVGTag::fontStyle) == "italic"_xq,
                GetSVGLength(span, SVGTag::fontSize), span->getText(SVGTag::codepage));
            // Leaves out this span alone; the others are still drawn.
            if (!font)
                continue;
            // Glyphs take the place of the text, which is read only when the list is empty.
            const auto glyphs = ParseGlyphList(span->getText(SVGTag::altGlyph));
            const xqString text = glyphs.empty() ? PeekXFAText(span) : xqString();
            drawOwnText(placed(span, SVGTag::x, SVGTag::y),
                {.text = text,
                    .glyphs = glyphs,
                    .font = font,
                    .look = lookOf(GetSVGColor(span, SVGTag::fill))});
        }
    }
}

void DeviceDriver::drawCachedPieces(XFANodeImpl& formNode)
{
    // Each record stands for itself: one of an unknown kind, or whose font isn't found, is skipped
    // and the rest are drawn.
    for (const xqString& record : formNode.listPIs(XFAInherit::yes)) {
        RecordReader reader(record);
        const std::string_view kind = reader.takeWord();
        if (kind == "renderCache.line") {
            // The fields must be read in the order of the record: both ends, the colour, then the
            // thickness. Declarations in a row keep it, while arguments of one call would not.
            const xqMeasurement x1 = reader.takeLength(), y1 = reader.takeLength();
            const xqMeasurement x2 = reader.takeLength(), y2 = reader.takeLength();
            const XFARGB colour = reader.takeColour();
            drawOwnLine({x1, y1}, {x2, y2}, colour, reader.takeLength());
        } else if (kind == "renderCache.textRun") {
            // Counts characters of the record, so for glyphs it is the number of digits, 8 for two
            // glyphs. A negative count is taken as 0.
            const auto count
                = static_cast<std::size_t>(std::max<std::int64_t>(0, reader.takeNumber()));
            // Drops the one blank that takeNumber left behind the count. Blanks after it belong to
            // the text: behind "3", two blanks and "ab" give the text " ab".
            reader.take(1);
            const std::string_view text = reader.take(count);
            const bool isGlyphs = reader.takeNumber() == 1;
            const xqMeasurement x = reader.takeLength(), y = reader.takeLength();
            const XFARGB colour = reader.takeColour();
            // Read as one word, so a typeface name ends at its first blank.
            const xqString typeface(reader.takeWord());
            const bool isBold = reader.takeWord() == "1", isItalic = reader.takeWord() == "1";
            const xqMeasurement size(MeasureUnit::point, reader.takeNumber());
            const xqFontInstance font = findFont(options_.fontService, typeface, isBold, isItalic,
                size, xqString(reader.takeWord()));
            if (!font)
                continue;
            const auto glyphs = isGlyphs ? readGlyphs(text) : std::vector<std::uint32_t>();
            drawOwnText({x, y},
                {.text = glyphs.empty() ? xqString(text) : xqString(),
                    .glyphs = glyphs,
                    .font = font,
                    .look = lookOf(colour)});
        }
    }
}

void DeviceDriver::drawOwnText(const xqMeasurePoint& position, const XFATextRun& run)
{
    // The positions count from the node. A local device takes them as they are, a relative one
    // gets the offset of the node added, and any other the node's origin.
    const xqMeasurePoint by = isLocal ? xqMeasurePoint() : isRelative ? nodeOffset_ : nodeOrigin_;
    // drawHyperlink is given only the run, so the position has to be in box_ before the call. The
    // former corner is not put back here.
    box_.x = position.x + by.x;
    box_.y = position.y + by.y;
    drawHyperlink(run, true);
}

void DeviceDriver::drawOwnLine(const xqMeasurePoint& from, const xqMeasurePoint& to, XFARGB colour,
    const xqMeasurement& thickness)
{
    // Unlike texts, lines stand on the page also where the device wants them in their parent.
    const xqMeasurePoint by = isLocal ? xqMeasurePoint() : nodeOrigin_;
    // Both ends are shifted alike, so the line keeps its length and slope.
    strokeLine({.edge = {.thickness = thickness, .colour = colour, .cap = XFACap::square},
        .from = from + by,
        .to = to + by});
}
