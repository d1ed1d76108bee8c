#pragma once

#include "forms/xfa/dom/node/node.h"
#include "forms/xfa/dom/schema/schema.h"

// The tags of the SVG inside "renderAs", which go on from XFA's own.
namespace SVGTag {
// clang-format off
inline constexpr XFATag hashText{733}, desc{734}, g{735}, line{736}, svg{737}, text{738}, tspan{739};
inline constexpr XFATag altGlyph{740}, codepage{741}, fill{742}, fontFamily{743}, fontSize{744},
    fontStyle{745}, fontWeight{746}, height{747}, id{748}, stroke{749}, strokeWidth{750},
    transform{751}, viewBox{752}, width{753}, x{754}, x1{755}, x2{756}, xmlns{757}, y{758}, y1{759},
    y2{760};
// clang-format on
}

class SVGSchema final : public XFASchema {
public:
    static const SVGSchema& getSchema();

    // Whichever is asked for, names of both kinds are found.
    std::optional<XFATag> lookupElementTag(xqAtom namespaceURI, xqAtom name) const override;
    std::optional<XFATag> lookupAttributeTag(xqAtom namespaceURI, xqAtom name) const override;
    xqAtom getTagAtom(XFATag tag) const override;

private:
    SVGSchema();

    std::vector<xqAtom> names_;
};

// An SVG element. A "tspan" has the font and the fill of its "text" unless it states its own.
class SVGNodeImpl final : public XFANodeImpl {
public:
    static constexpr xqClassId classId = 23553;

    explicit SVGNodeImpl(const XFANodeInit& init);
    bool isKindOf(xqClassId id) const override
    {
        return id == classId || id == elementClassId_ || XFANodeImpl::isKindOf(id);
    }
    xqClassId getClassId() const override { return elementClassId_; }

    // What the box model has made of a text, for the renderer: its font, and its glyphs or letters.
    void setTextLayout(xqObjRef layout, std::vector<std::uint32_t> glyphs);
    void setLayoutText(xqObjRef layout, const xqString& text);
    xqObjImpl* getTextLayout() const { return textLayout_.get(); }
    std::span<const std::uint32_t> getGlyphs() const { return glyphs_; }
    const xqString& getLayoutText() const { return text_; }

    void setXMLNode(xqNodeImpl* xml) override;
    XFAAttribute readAttribute(XFATag tag, XFARead read, XFACheck check) override;
    XFAAttribute getDefaultAttribute(XFATag tag) override;

private:
    bool inherits(XFATag tag) const;

    xqClassId elementClassId_;
    xqObjRef textLayout_;
    std::vector<std::uint32_t> glyphs_;
    xqString text_ = xqString::getEmpty();
};

// The characters inside an SVG element.
class SVGTextDataImpl final : public XFANodeImpl {
public:
    XFA_CLASS_ID(23560, XFANodeImpl)

    using XFANodeImpl::getText;
    using XFANodeImpl::XFANodeImpl;

    xqString getText() const;
};
