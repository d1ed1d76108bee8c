/*
 * Takes the size of an object and the places of its content and caption from a picture or record
 * that its form node brings, so no text has to be laid out for them. `readSizeAttributes` asks
 * `prepareRenderCache` first: true means that the size is settled, false that the base class reads
 * it, even if a record has just given the rectangles. The letters and glyphs of a picture are
 * reported to the font service on the way.
 */
#include "forms/xfa/layout/box/render_proxy_box.h"

#include "forms/engine/base/unicode.h"
#include "forms/engine/fonts/font_item.h"
#include "forms/xfa/config/fonts/xfa_font_service.h"
#include "forms/xfa/dom/queries/node_paths.h"
#include "forms/xfa/layout/box/render_cache.h"
#include "forms/xfa/layout/environment/layout_env.h"
#include "forms/xfa/template/svg/svg_queries.h"

namespace {

// The place and size of a group of the object's own picture.
xqMeasureRect rectOf(XFANodeImpl* group)
{
    const SVGTransform place = GetSVGTransform(group);
    const xqMeasurement x = GetXFABoxLength(place.x), y = GetXFABoxLength(place.y);
    const auto side = [&](XFATag tag) {
        // A negative length counts as 0, so the right and bottom edges never come before the left
        // and top ones.
        return std::max(xqMeasurement(), GetXFABoxLength(GetSVGLength(group, tag)));
    };
    return {x, y, x + side(SVGTag::width), y + side(SVGTag::height)};
}

xqFontInstance fontOf(XFANodeImpl& text, XFAFontService& fonts)
{
    // Only the exact words count: a weight other than "bold" gives a regular font.
    return CreateXFACachedFont(&fonts,
        xqFontInfo(text.getText(SVGTag::fontFamily), text.getText(SVGTag::fontWeight) == "bold",
            text.getText(SVGTag::fontStyle) == "italic"),
        GetSVGLength(&text, SVGTag::fontSize), text.getText(SVGTag::codepage));
}

// So that the fonts know which letters are needed, though no text is laid out.
void noteLetters(XFANodeImpl& group, XFAFontService& fonts)
{
    for (XFANodeImpl* text : group.children()) {
        if (text->getTag() != SVGTag::text)
            continue;
        for (XFANodeImpl* child : text->children()) {
            auto* span
                = child->getTag() == SVGTag::tspan ? dynamic_cast<SVGNodeImpl*>(child) : nullptr;
            const xqFontInstance font = span ? fontOf(*span, fonts) : xqFontInstance();
            if (!font || !font.getFontInfo())
                continue;
            auto glyphs = ParseGlyphList(span->getText(SVGTag::altGlyph));
            // Here the glyph is known and the letter is passed as 0; for plain letters below it is
            // the other way round.
            for (const std::uint32_t glyph : glyphs)
                fonts.noteGlyphUsed(*font.getFontInfo(), static_cast<TpxGlyphID>(glyph), 0);
            // Glyphs take precedence over the span's letters. They are noted before this, since
            // the move gives the list away.
            if (!glyphs.empty()) {
                span->setTextLayout(font.get(), std::move(glyphs));
                continue;
            }
            const xqString letters = PeekXFAText(span);
            for (const char32_t letter : UTF8ToUCS4(letters.view()))
                fonts.noteGlyphUsed(*font.getFontInfo(), TpxGlyphID{}, letter);
            if (!letters.isEmpty())
                span->setLayoutText(font.get(), letters);
        }
    }
}

}

void XFABoxModelRenderProxyImpl::resetLayout()
{
    // hasRenderedContent_ is not cleared here, as `readSizeAttributes` does that at the start of
    // each layout.
    contentRect_ = captionRect_ = {};
    hasCaption_ = false;
    XFABoxModelLayoutImpl::resetLayout();
}

void XFABoxModelRenderProxyImpl::readSizeAttributes()
{
    hasRenderedContent_ = false;
    if (!allowsRenderCache() || !prepareRenderCache())
        XFABoxModelLayoutImpl::readSizeAttributes();
}

bool XFABoxModelRenderProxyImpl::prepareRenderCache()
{
    XFANodeImpl& formNode = *getFormNode();
    if (XFANodeImpl* renderAs = formNode.peekElement(XFATag::renderAs)) {
        hasRenderedContent_ = true;
        XFANodeImpl* svg = renderAs->getChildByTag(SVGTag::svg, 0);
        // Without a picture the object still counts as rendered, and its size stays as it was.
        if (!svg)
            return true;
        width_ = GetXFABoxLength(GetSVGWidth(svg));
        height_ = GetXFABoxLength(GetSVGHeight(svg));
        // The picture decides the size, so neither side can grow.
        widthRange_.fix(width_);
        heightRange_.fix(height_);
        XFANodeImpl* content = FindSVGGroup(svg, SVGGroup::content);
        XFANodeImpl* caption = FindSVGGroup(svg, SVGGroup::caption);
        contentRect_ = rectOf(content);
        captionRect_ = rectOf(caption);
        // The group's presence counts, even if its rectangle is empty.
        hasCaption_ = caption;
        // Without a font service only the noting of letters is skipped; the geometry above stands.
        if (XFAFontService* fonts = env_.getFontService())
            for (XFANodeImpl* group : {content, caption})
                if (group)
                    noteLetters(*group, *fonts);
        return true;
    }
    // Records are not looked at for a field, whose rectangles come only from a picture.
    if (formNode.getTag() == XFATag::field)
        return false;
    for (const xqString& record : formNode.listPIs(XFAInherit::yes)) {
        // Each record gets a fresh reader. Those with another first word are passed over, and the
        // first that matches ends the search.
        XFARenderCacheReader reader(record);
        if (reader.takeWord() != "renderCache.bounds")
            continue;
        // Sizes of content and caption, then their places. What is missing is 0.
        std::array<xqMeasurement, 8> lengths;
        for (std::size_t i = 0; i < lengths.size(); ++i) {
            const xqMeasurement length = reader.takeLength();
            // The first four are sizes and can't be negative; the places after them can.
            lengths[i] = GetXFABoxLength(i < 4 ? std::max(xqMeasurement(), length) : length);
        }
        // Takes the indices of a width and of an x, each followed by its partner. With 30 10 20 10
        // 0 5 40 5, the content goes from 0,5 to 30,15 and the caption from 40,5 to 60,15.
        const auto rect = [&](std::size_t size, std::size_t place) -> xqMeasureRect {
            return {lengths[place], lengths[place + 1], lengths[place] + lengths[size],
                lengths[place + 1] + lengths[size + 1]};
        };
        contentRect_ = rect(0, 4);
        captionRect_ = rect(2, 6);
        hasRenderedContent_ = true;
        return false; // its own size is as it says
    }
    return false;
}
