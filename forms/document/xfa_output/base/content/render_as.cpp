#include "forms/document/xfa_output/base/device_driver.h"
#include "forms/xfa/config/fonts/xfa_font_service.h"
#include "forms/xfa/dom/queries/node_paths.h"
#include "forms/xfa/layout/box/render_cache.h"
#include "forms/xfa/template/svg/svg_queries.h"

// Objects that bring their own picture: SVG in "renderAs", or records kept beside the node.
namespace {

XFAFontAppearance lookOf(XFARGB colour)
{
    XFAFontAppearance look;
    look.colour = {colour.red, colour.green, colour.blue, 255};
    return look;
}

}

void DeviceDriver::drawRenderAs(BoxText which)
{
    XFANodeImpl& formNode = *getFormNode();
    XFANodeImpl* own = formNode.peekElement(XFATag::renderAs);
    if (!own) {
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
            const xqFontInstance font = CreateXFACachedFont(options_.fontService,
                xqFontInfo(span->getText(SVGTag::fontFamily),
                    span->getText(SVGTag::fontWeight) == "bold"_xq,
                    span->getText(SVGTag::fontStyle) == "italic"_xq),
                GetSVGLength(span, SVGTag::fontSize), span->getText(SVGTag::codepage));
            if (!font)
                continue;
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
    for (const xqString& record : formNode.listPIs(XFAInherit::yes)) {
        XFARenderCacheReader reader(record);
        const std::string_view kind = reader.takeWord();
        if (kind == "renderCache.line") {
            const xqMeasurement x1 = reader.takeLength(), y1 = reader.takeLength();
            const xqMeasurement x2 = reader.takeLength(), y2 = reader.takeLength();
            const XFARGB colour = reader.takeColour();
            drawOwnLine({x1, y1}, {x2, y2}, colour, reader.takeLength());
        } else if (kind == "renderCache.textRun") {
            const XFACachedTextRun run = reader.takeTextRun();
            const xqFontInstance font = CreateXFACachedFont(
                options_.fontService, run.getFontInfo(), run.size, run.encoding);
            if (!font)
                continue;
            const auto glyphs = run.getGlyphs();
            drawOwnText(run.position,
                {.text = glyphs.empty() ? xqString(run.text) : xqString(),
                    .glyphs = glyphs,
                    .font = font,
                    .look = lookOf(run.colour)});
        }
    }
}

void DeviceDriver::drawOwnText(const xqMeasurePoint& position, const XFATextRun& run)
{
    const xqMeasurePoint by = isLocal ? xqMeasurePoint() : isRelative ? nodeOffset_ : nodeOrigin_;
    box_.x = position.x + by.x;
    box_.y = position.y + by.y;
    drawHyperlink(run, true);
}

void DeviceDriver::drawOwnLine(const xqMeasurePoint& from, const xqMeasurePoint& to, XFARGB colour,
    const xqMeasurement& thickness)
{
    // Unlike texts, lines stand on the page also where the device wants them in their parent.
    const xqMeasurePoint by = isLocal ? xqMeasurePoint() : nodeOrigin_;
    strokeLine({.edge = {.thickness = thickness, .colour = colour, .cap = XFACap::square},
        .from = from + by,
        .to = to + by});
}
