/*
 * Turns the ready-made content of an object into a flat list of texts and lines, in the order in
 * which they are found. One source is the SVG below the form node, whose coordinates are upright
 * and have to be turned with the box; the other is a set of text records, whose positions are
 * taken as they stand. In both, a piece with a font is a text and one without is a line, so a text
 * whose font can't be made is left out and never passes for a line.
 */
#include "forms/document/xfa_output/base/content/ready_pieces.h"

#include "forms/xfa/config/fonts/xfa_font_service.h"
#include "forms/xfa/dom/queries/node_paths.h"
#include "forms/xfa/layout/box/render_cache.h"

namespace {

XFAFontAppearance lookOf(XFARGB colour)
{
    // The source colour has no opacity of its own, so the text is made fully opaque.
    XFAFontAppearance look;
    look.colour = {colour.red, colour.green, colour.blue, 255};
    return look;
}

}

std::vector<XFAReadyPiece> ListXFAReadyPieces(
    XFALayoutNodeImpl& node, SVGGroup part, XFAFontService* fonts)
{
    std::vector<XFAReadyPiece> pieces;
    XFANodeImpl* const own = node.getFormNode()->peekElement(XFATag::renderAs);
    XFANodeImpl* const svg = own ? own->getChildByTag(SVGTag::svg, 0) : nullptr;
    XFANodeImpl* root = nullptr;
    // The first group of the wanted kind counts; later ones are passed over. Without an SVG the
    // range is empty and the result has no pieces.
    for (XFANodeImpl* child : svg ? svg->children() : XFAChildRange<XFANodeImpl>(nullptr))
        if (!root && IsSVGGroupOfKind(*child, part))
            root = child;
    if (!root)
        return pieces;

    const xqMeasureRect rect
        = part == SVGGroup::content ? node.getContentExtent() : node.getCaptionExtent();
    const XFABoxModel& box = node.getBoxModel();
    // Turns an upright point within the rectangle, which already has its turned size. In one 40
    // wide and 100 high, the point (30, 10) becomes (10, 70) at 90 degrees and (30, 30) at 270; in
    // one 100 wide and 40 high it becomes (70, 30) at 180.
    const auto turned = [&](const xqMeasurePoint& point) {
        const xqMeasurement width = rect.getWidth(), height = rect.getHeight();
        switch (box ? box->getRotation() : 0) {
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
    // The corner is added after turning, since turning works from the rectangle's own corner.
    const auto placed = [&](XFANodeImpl* at, XFATag x, XFATag y) {
        return turned({GetSVGLength(at, x), GetSVGLength(at, y)}) + rect.getTopLeft();
    };
    for (XFANodeImpl* child : root->children()) {
        if (child->getTag() == SVGTag::line)
            pieces.push_back({.from = placed(child, SVGTag::x1, SVGTag::y1),
                .to = placed(child, SVGTag::x2, SVGTag::y2),
                .thickness = GetSVGLength(child, SVGTag::strokeWidth),
                .colour = GetSVGColor(child, SVGTag::stroke)});
        if (child->getTag() != SVGTag::text)
            continue;
        // Only spans give pieces: characters directly in the text element are not drawn.
        for (XFANodeImpl* span : child->children()) {
            if (span->getTag() != SVGTag::tspan)
                continue;
            // What a span doesn't say is as its text has it.
            const xqFontInstance font = CreateXFACachedFont(fonts,
                xqFontInfo(span->getText(SVGTag::fontFamily),
                    span->getText(SVGTag::fontWeight) == "bold"_xq,
                    span->getText(SVGTag::fontStyle) == "italic"_xq),
                GetSVGLength(span, SVGTag::fontSize), span->getText(SVGTag::codepage));
            if (!font)
                continue;
            auto glyphs = ParseGlyphList(span->getText(SVGTag::altGlyph));
            // Glyphs win over characters. The members are initialised in order, so the test for
            // empty glyphs is done before they are moved away.
            pieces.push_back({.from = placed(span, SVGTag::x, SVGTag::y),
                .look = lookOf(GetSVGColor(span, SVGTag::fill)),
                .font = font,
                .text = glyphs.empty() ? PeekXFAText(span) : xqString(),
                .glyphs = std::move(glyphs)});
        }
    }
    return pieces;
}

std::vector<XFAReadyPiece> ListXFACachedPieces(XFANodeImpl& draw, XFAFontService* fonts)
{
    std::vector<XFAReadyPiece> pieces;
    for (const xqString& record : draw.listPIs(XFAInherit::yes)) {
        // The reader moves on with each call, so values must be taken in the order of the record:
        // for a line four coordinates, then colour, then thickness.
        XFARenderCacheReader reader(record);
        const std::string_view kind = reader.takeWord();
        XFAReadyPiece piece;
        if (kind == "renderCache.line") {
            for (xqMeasurement* const place :
                {&piece.from.x, &piece.from.y, &piece.to.x, &piece.to.y})
                *place = reader.takeLength();
            piece.colour = reader.takeColour();
            piece.thickness = reader.takeLength();
        } else if (kind == "renderCache.textRun") {
            const XFACachedTextRun run = reader.takeTextRun();
            piece.font = CreateXFACachedFont(fonts, run.getFontInfo(), run.size, run.encoding);
            if (!piece.font)
                continue;
            piece.from = run.position;
            piece.look = lookOf(run.colour);
            piece.glyphs = run.getGlyphs();
            if (piece.glyphs.empty())
                piece.text = xqString(run.text);
        } else {
            // Records of another kind are skipped and add no empty piece.
            continue;
        }
        pieces.push_back(std::move(piece));
    }
    return pieces;
}
