/*
 * Defines which SVG elements and attributes a picture may have, and the nodes that stand for them.
 * The schema is built once from a table of rows, with the font attributes added to both text
 * elements afterwards. Names and tags are turned into each other by their place in one list, so
 * that list and the numbers in SVGTag must change together. When nodes are read, a tspan passes
 * questions about font and fill on to its parent if its XML doesn't state them.
 */
#include "forms/xfa/template/svg/svg_nodes.h"

#include "forms/xfa/dom/kinds/text_node.h"
#include "forms/xfa/dom/names/common_texts.h"
#include "forms/xfa/dom/names/namespaces.h"

namespace {

using namespace XFAGrammar;
using namespace SVGTag;

// In the order of the tags.
constexpr const char* names[]
    = {"#text", "desc", "g", "line", "svg", "text", "tspan", "altGlyph", "codepage", "fill",
        "font-family", "font-size", "font-style", "font-weight", "height", "id", "stroke",
        "stroke-width", "transform", "viewBox", "width", "x", "x1", "x2", "xmlns", "y", "y1", "y2"};

// All elements but the character data share one node class. They differ by the class id given
// here, which the node takes from its init and answers to in isKindOf.
constexpr Row svgElement(XFATag tag, xqClassId classId)
{
    return element(
        tag, [](const XFANodeInit& init) -> XFANodeImpl* { return new SVGNodeImpl(init); },
        classId);
}

constexpr XFASince always{0, 63};

// clang-format off
constexpr Row rows[] = {
    svgElement(svg, 23562),
        attribute(width, always),
        attribute(height, always),
        attribute(viewBox, always),
        child(g, zeroOrMore, always),
        child(line, zeroOrMore, always),
    svgElement(g, 23559),
        attribute(transform, always),
        attribute(width, always),
        attribute(height, always),
        attribute(id, always),
        child(desc, single, always),
        child(line, zeroOrMore, always),
        child(text, zeroOrMore, always),
    svgElement(desc, 23561),
        child(hashText, single, always),
    svgElement(text, 23554),
        attribute(transform, always),
        child(tspan, zeroOrMore, always),
    svgElement(tspan, 23555),
        attribute(x, always),
        attribute(y, always),
        child(hashText, single, always),
    svgElement(line, 23558),
        attribute(x1, "0", always),
        attribute(x2, "0", always),
        attribute(SVGTag::y1, "0", always),
        attribute(y2, "0", always),
        attribute(stroke, always),
        attribute(strokeWidth, "1000", always),
    element<SVGTextDataImpl>(hashText),
};
// clang-format on

}

// The numbers after tagCount are those of tspan, the last element, and y2, the last tag of all. A
// tag added to SVGTag moves them.
SVGSchema::SVGSchema()
    : XFASchema(InternAtom(XFANamespace::svg), {tagCount, 739, 760}, ProtoChildren::no)
{
    for (const char* name : names)
        names_.push_back(InternAtom(name));
    addRows(rows);
    // Both elements get the same rows, so a tspan can ask its parent for an attribute under the
    // same tag.
    for (const XFATag tag : {text, tspan})
        addRows(std::array{
            element(tag),
            attribute(altGlyph, always),
            attribute(fontFamily, xfaDefaultTypeface, always),
            attribute(fontStyle, XFAPosture::normal, always),
            attribute(fontWeight, XFAWeight::normal, always),
            attribute(fontSize, "0", always),
            attribute(fill, "#000000", always),
            attribute(codepage, XFACharEncoding::ISO_8859_1, always),
        });
}

// Built at the first call and shared by all later ones.
const SVGSchema& SVGSchema::getSchema()
{
    static const SVGSchema schema;
    return schema;
}

std::optional<XFATag> SVGSchema::lookupElementTag(xqAtom, xqAtom name) const
{
    const auto found = std::ranges::find(names_, name);
    if (found == names_.end())
        return std::nullopt;
    // "desc" is at place 1 and so becomes tagCount + 1. The namespace plays no part in the search,
    // and an unknown name gives nothing.
    return static_cast<XFATag>(tagCount + static_cast<std::size_t>(found - names_.begin()));
}

std::optional<XFATag> SVGSchema::lookupAttributeTag(xqAtom namespaceURI, xqAtom name) const
{
    return lookupElementTag(namespaceURI, name);
}

xqAtom SVGSchema::getTagAtom(XFATag tag) const
{
    // For one of XFA's own tags, below tagCount, the unsigned difference wraps round to a huge
    // number. It then fails the test of the range and the name comes from XFA's list.
    const std::size_t place = static_cast<std::size_t>(tag) - tagCount;
    return place < names_.size() ? names_[place] : GetXFATagAtom(tag);
}

// The XML given at creation is marked here; setXMLNode does the same for XML that is attached
// later. Either may be null.
SVGNodeImpl::SVGNodeImpl(const XFANodeInit& init)
    : XFANodeImpl(init)
    , elementClassId_(init.classId)
{
    if (init.xml)
        init.xml->setKeepLayout(true);
}

void SVGNodeImpl::setXMLNode(xqNodeImpl* xml)
{
    if (xml)
        xml->setKeepLayout(true);
    XFANodeImpl::setXMLNode(xml);
}

// Replaces the layout and the glyphs but leaves the letters as they were; setLayoutText does the
// reverse. Both share the one layout object.
void SVGNodeImpl::setTextLayout(xqObjRef layout, std::vector<std::uint32_t> glyphs)
{
    textLayout_ = std::move(layout);
    glyphs_ = std::move(glyphs);
}

void SVGNodeImpl::setLayoutText(xqObjRef layout, const xqString& letters)
{
    textLayout_ = std::move(layout);
    text_ = letters;
}

bool SVGNodeImpl::inherits(XFATag tag) const
{
    // The range relies on the numbering of the tags: codepage, fill and the four font attributes
    // lie in it, while altGlyph is just below it and is not inherited. A new tag numbered in
    // between would be inherited too.
    return getTag() == tspan && getParent() && tag >= codepage && tag <= fontWeight;
}

XFAAttribute SVGNodeImpl::readAttribute(XFATag tag, XFARead read, XFACheck check)
{
    // What counts is whether the XML states the attribute. With a font-size on the text and none
    // on the tspan, the tspan gives the text's size. A peek is not passed on, so it tells what the
    // tspan itself has.
    if (read != XFARead::peek && inherits(tag) && !getXMLAttributeNode(getTagName(tag)))
        return getParent()->readAttribute(tag, read, check);
    return XFANodeImpl::readAttribute(tag, read, check);
}

XFAAttribute SVGNodeImpl::getDefaultAttribute(XFATag tag)
{
    // The parent's value serves as the default here, whether the parent states it or has it by
    // default itself.
    return inherits(tag) ? getParent()->getAttribute(tag) : XFANodeImpl::getDefaultAttribute(tag);
}

xqString SVGTextDataImpl::getText() const
{
    // Read from the XML at each call, so there is no copy to keep up to date.
    return CollectXMLValues(getXMLNode());
}
