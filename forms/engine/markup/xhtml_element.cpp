/*
 * Builds XHTML as a tree of elements and writes it out as text. A caller adds children, ready
 * markup and attributes in document order, sets formatting from three sets of text attributes, and
 * calls serialise on the root, which walks the tree depth first. Text after a child is kept in
 * that child as its tail, so the order of children and text survives. Formatting lies apart from
 * the properties that stay, so it can be set anew before serialising.
 */
#include "forms/engine/markup/xhtml_element.h"

#include "forms/engine/base/xml_text.h"

#include <algorithm>
#include <cstdio>
#include <utility>

namespace {

using enum xqTextAttr::MeasureId;
using enum xqTextAttr::EnumId;

constexpr std::int32_t precision = 3;

// The name brings its own colon, so name and value are joined as they are. The semicolon goes
// before each property but the first; with none at the end, serialise can join two such texts by
// one more.
void appendProperty(xqString& style, const xqString& name, const xqString& value)
{
    if (!name.isEmpty() && !value.isEmpty())
        style.append(style.isEmpty() ? "" : ";").append(name).append(value);
}

// Takes plain text and escapes it here. The leading space lets attributes be strung together right
// after the element's name, and serialise counts on it as the first character.
xqString formatAttribute(const xqString& name, const xqString& value, bool hasPrefix = false)
{
    return xqString(hasPrefix ? " xfa:" : " ")
        .append(name)
        .append("=\"")
        .append(EscapeXMLText(value, XMLTextContext::quotedAttribute))
        .append("\"");
}

xqString formatLength(xqMeasurement length, MeasureUnit unit)
{
    length.convertTo(unit);
    return length.format(precision);
}

xqString formatColour(xqGfxColour colour)
{
    // Brings the parts to the range 0 to 255 that two hex digits can hold: 255, 128, 0 becomes
    // #ff8000, which with its terminator fills the eight characters.
    colour.setScale(255);
    char text[8];
    std::snprintf(text, sizeof text, "#%.2x%.2x%.2x", static_cast<std::uint8_t>(colour.red),
        static_cast<std::uint8_t>(colour.green), static_cast<std::uint8_t>(colour.blue));
    return text;
}

xqString formatBackground(const xqTextAttr& attr)
{
    return attr.hasBackgroundColour() && !attr.getFlag(xqTextAttr::BackgroundFlag)
        ? formatColour(attr.getBackgroundColour())
        : XHTML::transparent;
}

// Both lines share one value, so a double underline that is also struck gives "double
// line-through". Neither gives "none" rather than an empty text, which add would drop.
xqString formatDecoration(const xqTextAttr& attr)
{
    using namespace TextLineCode;
    const std::uint32_t line = attr.getUnderline();
    xqString text = line == single ? "underline"
        : line == singleWords      ? "word"
        : line == twice            ? "double"
        : line == twiceWords       ? "double word"
                                   : "";
    if (attr.getLineThrough() > none)
        text.append(text.isEmpty() ? "" : " ").append("line-through");
    return text.isEmpty() ? "none"_xq : text;
}

// The value of a `style` attribute.
class StyleWriter {
public:
    StyleWriter(const xqMarkupAttr& table, const xqTextAttr& changes, const xqTextAttr& around,
        const xqTextAttr& inside, const xqMarkupXHTMLElement::Format& format)
        : table_(table)
        , changes_(changes)
        , around_(around)
        , inside_(inside)
        , format_(format)
    {
    }

    xqString write()
    {
        if (format_.isParagraph)
            writeParagraph();
        writeFont();
        writeLook();
        writeBreaking();
        return style_;
    }

private:
    void add(MarkupToken id, const xqString& value)
    {
        appendProperty(style_, table_.getText(id), value);
    }
    void addKeyword(MarkupToken id, MarkupToken keyword) { add(id, table_.getText(keyword)); }
    void addEnum(MarkupToken id, XHTML::Keywords keywords, xqTextAttr::EnumId which)
    {
        if (changes_.hasEnum(which))
            addKeyword(id, XHTML::findKeyword(keywords, changes_.getEnum(which)));
    }
    void addCount(MarkupToken id, xqTextAttr::EnumId which)
    {
        if (changes_.hasEnum(which))
            add(id, xqString().assignLong(changes_.getEnum(which)));
    }
    void addFlag(MarkupToken id, xqTextAttr::FlagId which, MarkupToken on, MarkupToken off)
    {
        if (changes_.hasFlag(which))
            addKeyword(id, changes_.getFlag(which) ? on : off);
    }
    // Empty when it is absent.
    xqString lengthOf(xqTextAttr::MeasureId id, MeasureUnit unit) const
    {
        return changes_.hasMeasure(id)
            ? formatLength(inside_.resolveMeasure(changes_.getMeasure(id)), unit)
            : xqString();
    }

    void writeParagraph()
    {
        const xqString top = lengthOf(SpaceBefore, format_.unit);
        const xqString right = lengthOf(MarginRight, format_.unit);
        const xqString bottom = lengthOf(SpaceAfter, format_.unit);
        const xqString left = lengthOf(MarginLeft, format_.unit);
        // Four equal margins, say 0.5in, become one shorthand. Four absent ones are equal too, as
        // empty texts, and then add drops the shorthand. If just one is absent, the other three
        // are written singly.
        if (top == right && top == bottom && top == left) {
            add(XHTML::margin, top);
        } else {
            add(XHTML::marginTop, top);
            add(XHTML::marginRight, right);
            add(XHTML::marginBottom, bottom);
            add(XHTML::marginLeft, left);
        }
        add(XHTML::textIndent, lengthOf(TextIndent, format_.unit));
        // A line height of zero is written only where the surroundings have another one that it
        // must undo. Its unit is the point, whatever the margins use.
        if (!changes_.getMeasure(LineHeight).isZero()
            || (around_.hasMeasure(LineHeight) && !around_.getMeasure(LineHeight).isZero()))
            add(XHTML::lineHeight, lengthOf(LineHeight, MeasureUnit::point));
        addKeyword(XHTML::textValign,
            XHTML::findKeyword(
                XHTML::verticalAligns, static_cast<std::uint32_t>(changes_.getVerticalAlign())));
        addKeyword(XHTML::textAlign,
            XHTML::findKeyword(XHTML::horizontalAligns,
                static_cast<std::uint32_t>(changes_.getHorizontalAlign())));
        if (changes_.hasTabs()) {
            const xqTextTabList& tabs = changes_.getTabs();
            // A list without default stops gives a length of zero, which ApplyTabInterval reads as
            // a return to the standard interval.
            add(XHTML::tabInterval,
                (tabs.hasDefaultStops() ? tabs.getDefaultStop().getPosition() : xqMeasurement())
                    .format(precision));
            add(tabs.hasLeaders(false) ? XHTML::xfaTabStops : XHTML::tabStops,
                XHTML::protectValue(tabs.toString(false)));
        }
        addEnum(XHTML::ligatures, XHTML::ligatureLevels, Ligatures);
    }

    void writeFont()
    {
        if (changes_.hasBaselineShift())
            add(XHTML::verticalAlign, changes_.getBaselineShift().formatBaselineShift());
        const xqString family = XHTML::protectValue(changes_.getTypeface());
        // Quotes go round a name with spaces, as in 'Times New Roman'. An empty name gets none, so
        // add can drop it.
        add(XHTML::fontFamily,
            family.containsChar(' ') ? xqString("'").append(family).append("'") : family);

        if (xqMeasurement size = changes_.getSize(); size.getValue() > 0) {
            xqMeasurement compared = around_.getSize();
            size.convertTo(MeasureUnit::point);
            if (format_.roundsFontSizes) {
                size.roundToMultiple({MeasureUnit::point, 50});
                compared.roundToMultiple({MeasureUnit::point, 500});
            }
            // A paragraph states its size even if the surroundings have the same; a run does so
            // only when it differs.
            if (format_.isParagraph || size != compared)
                add(XHTML::fontSize, size.format(precision));
        }
        for (const auto axis : {xqTextAttr::horizontal, xqTextAttr::vertical}) {
            if (changes_.hasScale(axis))
                add(axis == xqTextAttr::horizontal ? XHTML::horizontalScale : XHTML::verticalScale,
                    FormatPercent(changes_.getScale(axis)));
        }
    }

    void writeLook()
    {
        if (changes_.hasColour())
            add(XHTML::colour, formatColour(changes_.getColour()));
        // Compared as they would be written. A run without background inside a yellow one has to
        // say transparent; a colour that `changes_` sets is stated even when the surroundings have
        // the same one.
        if (const xqString background = formatBackground(inside_);
            background != formatBackground(around_)
            || (changes_.hasBackgroundColour() && background != XHTML::transparent))
            add(XHTML::backgroundColour, background);
        if (changes_.hasWeight())
            addKeyword(XHTML::fontWeight,
                changes_.getWeight() >= xqTextAttr::boldWeight ? XHTML::bold : XHTML::normal);
        if (changes_.hasItalic())
            addKeyword(XHTML::fontStyle, changes_.isItalic() ? XHTML::italic : XHTML::normal);
        // One property says both lines.
        if (changes_.getUnderline() || changes_.getLineThrough())
            add(XHTML::textDecoration, formatDecoration(inside_));
        addEnum(XHTML::digits, XHTML::digitShapes, Digits);
        addFlag(XHTML::kerningMode, xqTextAttr::Kerning, XHTML::pair, XHTML::none);
        for (const auto id : {LetterSpacing, WordSpacing}) {
            if (changes_.hasMeasure(id))
                add(id == LetterSpacing ? XHTML::letterSpacing : XHTML::wordSpacing,
                    FormatTextMeasure(changes_.getMeasure(id), precision));
        }
    }

    void writeBreaking()
    {
        if (changes_.hasEnum(HyphenationLevel)) {
            const std::uint32_t level = changes_.getEnum(HyphenationLevel);
            // Level 0 gives none, any other automatic. A change from 0 to 2 needs no more than
            // that; from 1 to 2 the level is written as well.
            addKeyword(XHTML::hyphenate, level == 0 ? XHTML::none : XHTML::automatic);
            // Where there was none, that alone means the normal level.
            if (level != 2 || around_.getEnum(HyphenationLevel) % 2 != 0)
                addEnum(XHTML::hyphenationLevel, XHTML::hyphenationLevels, HyphenationLevel);
        }
        addCount(XHTML::hyphenationWordCount, HyphenMinWord);
        addCount(XHTML::hyphenationRemainCount, HyphenMinPrefix);
        addCount(XHTML::hyphenationPushCount, HyphenMinSuffix);
        // The flags exclude words, whereas the properties allow them: a set flag is therefore
        // written as none.
        addFlag(XHTML::hyphenationInitialCap, xqTextAttr::HyphenExcludeInitialCap, XHTML::none,
            XHTML::automatic);
        addFlag(XHTML::hyphenationAllCaps, xqTextAttr::HyphenExcludeAllCaps, XHTML::none,
            XHTML::automatic);
        addEnum(XHTML::pageBreakBefore, XHTML::pageBreaks, PageBreakBefore);
        addEnum(XHTML::pageBreakAfter, XHTML::pageBreaks, PageBreakAfter);
        addEnum(XHTML::pageBreakInside, XHTML::pageBreaks, PageBreakInside);
        addCount(XHTML::orphans, Orphans);
        addCount(XHTML::widows, Widows);
    }

    const xqMarkupAttr& table_;
    const xqTextAttr& changes_;
    const xqTextAttr& around_;
    const xqTextAttr& inside_;
    const xqMarkupXHTMLElement::Format& format_;
    xqString style_;
};

}

// The list keeps its elements in place, so the reference stays good while siblings are added.
xqMarkupXHTMLElement& xqMarkupXHTMLElement::addChild(MarkupToken id)
{
    return children_.emplace_back(id, table_);
}

// Everything inside moves into the new child, while attributes, formatting and tail stay here.
// With content "a" and one child, the element ends up with a single child that holds "a" and the
// former child.
xqMarkupXHTMLElement& xqMarkupXHTMLElement::wrapContent(MarkupToken id)
{
    xqMarkupXHTMLElement inner(id, table_);
    // Both swaps come before the insertion, or the new child would land among the children that it
    // is to take over.
    std::swap(inner.content_, content_);
    inner.children_.swap(children_);
    return children_.emplace_back(std::move(inner));
}

// Text after a child belongs to that child: "x", a child and then "y" leave x in `content_` and y
// in the child's `tail_`. Nothing is escaped here.
void xqMarkupXHTMLElement::addContent(std::string_view markup)
{
    (children_.empty() ? content_ : children_.back().tail_).append(markup);
}

// The last of several is one at which a browser may end its line.
void xqMarkupXHTMLElement::addSpaceRun(std::size_t count)
{
    xqMarkupXHTMLElement& run = addChild(XHTML::span);
    run.addProperty(XHTML::spaceRun, table_.getText(XHTML::yes));
    // Three spaces become two no-break spaces and a plain one; a single space becomes a no-break
    // one.
    for (std::size_t done = 0; done < count; ++done)
        run.addContent(done > 0 && done + 1 == count ? " " : "&#160;");
}

void xqMarkupXHTMLElement::addTabs(std::size_t count)
{
    // The reader takes at most maxTabCount from one property, so 40 tabs are split into runs of
    // 16, 16 and 8. No tabs give no element.
    while (const std::size_t part = std::min(count, XHTML::maxTabCount)) {
        xqMarkupXHTMLElement& run = addChild(XHTML::span);
        run.addProperty(XHTML::tabCount, xqString().assignUnsignedLong(part));
        for (std::size_t done = 0; done < part; ++done)
            run.addContent("&#160; &#160; &#160; &#160; &#160;");
        count -= part;
    }
}

void xqMarkupXHTMLElement::setAttribute(MarkupToken id, const xqString& value, bool hasPrefix)
{
    // A field without a reference is still a field.
    if (!table_.getText(id).isEmpty() && (!value.isEmpty() || id == XHTML::embed))
        attributes_.append(formatAttribute(table_.getText(id), value, hasPrefix));
}

// Kept apart from `format_`, which setFormat replaces.
void xqMarkupXHTMLElement::addProperty(MarkupToken id, const xqString& value)
{
    appendProperty(properties_, table_.getText(id), value);
}

void xqMarkupXHTMLElement::setFormat(const xqTextAttr& changes, const xqTextAttr& around,
    const xqTextAttr& inside, const Format& format)
{
    format_ = StyleWriter(table_, changes, around, inside, format).write();
    // The paragraph's direction comes first; that of the run counts only when the paragraph's is
    // neutral. It becomes an attribute of its own and isn't part of the style.
    direction_ = changes.getEnum(ParagraphDirection);
    if (direction_ == xqTextAttr::neutral)
        direction_ = changes.getEnum(RunDirection);
}

void xqMarkupXHTMLElement::serialise(xqString& text, bool lineFeedInParagraphs) const
{
    xqString attributes = attributes_;
    if (direction_ != xqTextAttr::neutral) {
        attributes.append(formatAttribute(table_.getText(XHTML::dir),
            getKeyword(XHTML::directions,
                direction_ == xqTextAttr::rightToLeft ? direction_ : xqTextAttr::leftToRight)));
    }
    xqString style = format_;
    style.append(style.isEmpty() || properties_.isEmpty() ? "" : ";").append(properties_);
    if (!style.isEmpty())
        attributes.append(formatAttribute(table_.getText(XHTML::style), style));
    // Turns the space before the first attribute into a line feed, so lines break within the tag
    // and no white space enters the text.
    if (lineFeedInParagraphs && id_ == XHTML::p)
        attributes.setCharAt('\n', 0);

    const xqString& name = table_.getText(id_);
    text.append("<").append(name).append(attributes);
    // An element with neither text nor children closes itself. Its tail comes after the end in
    // either case, being text of the parent.
    if (hasChildren()) {
        text.append(">").append(content_);
        for (const xqMarkupXHTMLElement& child : children_)
            child.serialise(text, lineFeedInParagraphs);
        text.append("</").append(name);
    }
    text.append(hasChildren() ? ">" : "/>").append(tail_);
}
