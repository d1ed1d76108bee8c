/*
 * Builds a tree of XHTML elements while a text is walked and turns it into a string when the
 * outermost walk ends. begin() has to come first; then the walk sends attributes, text, marks,
 * fields and nested ranges in text order, and finish() serialises the tree for getResult(). They
 * share context_, which says where text goes, which look is in force there and which look comes
 * next, so that an element need state just the difference. Lists, items, links and inline fields
 * get a context of their own through writeObject(), which puts the outer one back afterwards.
 */
#include "forms/engine/markup/xhtml_out.h"

#include "forms/engine/base/at_end.h"
#include "forms/engine/base/xml_text.h"
#include "forms/engine/markup/xhtml_element.h"
#include "forms/engine/text/styles/lists.h"
#include "forms/engine/text/styles/text_field.h"

namespace {

constexpr char xfaDataNamespace[] = "http://www.xfa.org/schema/xfa-data/1.0/";

// What readers assume.
xqTextAttr makeDefaults()
{
    using enum xqTextAttr::EnumId;
    xqTextAttr attr;
    for (const auto id : {xqTextAttr::TextIndent, xqTextAttr::MarginLeft, xqTextAttr::MarginRight})
        attr.setMeasure(id, {});
    attr.setVerticalAlign(xqTextAttr::VerticalAlign::top);
    attr.setHorizontalAlign(xqTextAttr::HorizontalAlign::left);
    attr.setTabs({});
    attr.setBaselineShift({});
    attr.setColour(GetStockColour(ColourKind::black));
    attr.setUnderline(TextLineCode::none);
    attr.setLineThrough(TextLineCode::none);
    attr.setFont({.weight = xqTextAttr::normalWeight,
        .italic = false,
        .horizontalScale = 1,
        .verticalScale = 1});
    for (const auto id :
        {HyphenationLevel, PageBreakBefore, PageBreakAfter, PageBreakInside, Orphans, Widows})
        attr.setEnum(id, GetTextAttrEnumDefault(id));
    return attr;
}

xqTextAttr without(xqTextAttr attr, const xqTextAttr& known)
{
    attr.subtract(known);
    return attr;
}

}

xqMarkupXHTMLOut::xqMarkupXHTMLOut(const xqMarkupAttr* table, MeasureUnit unit,
    const xqTextAttr* baseAttr, bool fullStyles, bool lineFeedInParagraphs, bool fieldsAsContent,
    bool roundsFontSizes)
    : xqMarkupEngineOut(table ? *table : GetXHTMLMarkupAttr())
    , unit_(unit)
    , fullStyles_(fullStyles)
    , lineFeedInParagraphs_(lineFeedInParagraphs)
    , fieldsAsContent_(fieldsAsContent)
    , roundsFontSizes_(roundsFontSizes)
{
    if (baseAttr)
        base_ = *baseAttr;
    // The defaults fill just the gaps of the base: one that has nothing but a size of 10pt becomes
    // 10pt, left-aligned and black. Differences are taken against this completed set.
    base_.inheritFrom(makeDefaults());
    context_ = {.inherited = base_, .character = base_};
}

xqMarkupXHTMLOut::~xqMarkupXHTMLOut() = default;

void xqMarkupXHTMLOut::begin()
{
    xqMarkupEngineOut::begin();
    // Objects are written by walks within the walk, and the start of one of those must not throw
    // away the tree built so far.
    if (!isInOutermostWalk())
        return;
    context_ = {.inherited = base_, .character = base_};
    root_.reset();
}

void xqMarkupXHTMLOut::finish()
{
    if (isInOutermostWalk()) {
        // An empty text has no root yet, and in "a¶" nothing has opened the last paragraph. Both
        // get an empty one here, and root_ is set from here on, as serialise() needs.
        if (!root_ || context_.isMarkPending)
            ensureParagraphStyle();
        closeParagraph();
        result_.clear();
        root_->serialise(result_, lineFeedInParagraphs_);
    }
    xqMarkupEngineOut::finish();
}

void xqMarkupXHTMLOut::ensureBody()
{
    if (root_)
        return;
    root_ = std::make_unique<Element>(XHTML::body, table_);
    context_.container = root_.get();
    // Readers choose their rules by this version, so it follows the text's own legacy flags. The
    // last argument puts an attribute under the xfa prefix, whose namespace is declared below.
    if (getLegacy()->has(XHTML::versionInBody)) {
        root_->setAttribute(XHTML::apiVersion,
            getLegacy()->has(xqTextLegacy::lineFeedMarks) ? "Peluform:2.7.0.0"
                                                          : "Peluform:3.6.14118.0",
            true);
        root_->setAttribute(XHTML::spec, "2.1", true);
    }
    root_->setAttribute(XHTML::xmlns, xhtmlNamespace);
    root_->setAttribute(XHTML::xmlnsXfa, xfaDataNamespace);
}

// The element that takes text. It has the style of what comes first in it.
xqMarkupXHTMLElement& xqMarkupXHTMLOut::ensureParagraphStyle()
{
    ensureBody();
    if (!context_.open)
        context_.open = &context_.container->addChild(XHTML::p);
    // While the element is empty its style is written anew, so a change of attributes between its
    // opening and the first text still reaches the element itself and needs no span.
    if (!context_.open->hasChildren())
        writeOwnStyle();
    return *context_.open;
}

void xqMarkupXHTMLOut::writeOwnStyle()
{
    // False just for a link or an inline field whose own element still takes text. An item's own
    // element counts as a paragraph.
    const bool isParagraph = !context_.isInline || context_.open != context_.container;
    xqTextAttr& written = context_.written = context_.character;
    if (!isParagraph) {
        written.reset(false);
        written.inheritFrom(context_.inherited);
    }
    // Text that looks like a 10pt base leaves no changes. Full styles add what the surroundings
    // have beyond the defaults; those name no font size, so the 10pt is written on the paragraph
    // then.
    xqTextAttr changes = without(written, context_.inherited);
    if (isParagraph && fullStyles_)
        changes.inheritFrom(without(context_.inherited, makeDefaults()));
    context_.open->setFormat(
        changes, context_.inherited, written, {unit_, roundsFontSizes_, isParagraph});
    // A paragraph's direction says nothing of that of its characters.
    if (isParagraph)
        written.setEnum(
            xqTextAttr::RunDirection, context_.inherited.getEnum(xqTextAttr::RunDirection));
}

// Readers of old texts give the mark the paragraph's own style, and the last line is as high as the
// mark asks for: what stands before it has its style in a span then.
void xqMarkupXHTMLOut::keepMarkHeight()
{
    const xqTextAttr content = context_.written;
    xqTextAttr changes = without(content, context_.character);
    if (!getLegacy()->has(XHTML::markHasLastAttr) || context_.open == context_.container
        || !(changes.hasSize() || changes.hasTypeface() || changes.hasBaselineShift()))
        return;
    // With 8pt text and a 12pt mark, the content moves into a span, the paragraph is written again
    // at 12pt, and the span says 8pt. The paragraph goes first, because it sets the
    // context_.written that the span is compared with; the old look is kept in content for that
    // reason.
    Element& span = context_.open->wrapContent(XHTML::span);
    writeOwnStyle();
    changes.reset(false);
    span.setFormat(changes, context_.written, content, {unit_, roundsFontSizes_, false});
}

// Readers drop an empty paragraph, and but for old texts a break that ends one.
void xqMarkupXHTMLOut::closeParagraph()
{
    Element* const open = std::exchange(context_.open, nullptr);
    if (!open)
        return;
    // A text "b" with a line feed at its end becomes b and two breaks, of which readers drop one.
    // The flag is cleared in either case, so that it can't reach the next paragraph.
    if (std::exchange(context_.endsWithBreak, false)
        && !getLegacy()->has(XHTML::spaceSurvivesBlock))
        open->addChild(XHTML::br);
    // A list's own element is still open when its first item begins, so the own element of a block
    // object gets no space.
    if (!open->hasChildren() && (open != context_.container || context_.isInline))
        open->addSpaceRun(1);
    // Later paragraphs of the object stand inside its element and inherit its look: in a
    // right-aligned item, a second paragraph that is left-aligned has to say so.
    if (open == context_.container)
        context_.inherited = context_.written;
}

void xqMarkupXHTMLOut::applyAttr(const xqTextAttr& attr)
{
    context_.character.applyChanges(attr);
}

void xqMarkupXHTMLOut::insertParagraph(char32_t)
{
    // Even an empty paragraph is opened, since keepMarkHeight() needs an element. The one behind
    // the mark stays pending until text or an object comes, or the walk ends.
    ensureParagraphStyle();
    keepMarkHeight();
    closeParagraph();
    context_.isMarkPending = true;
}

// The open element itself when what comes next looks like it.
xqMarkupXHTMLElement& xqMarkupXHTMLOut::addStyledSpan()
{
    Element& open = ensureParagraphStyle();
    xqTextAttr changes = without(context_.character, context_.written);
    changes.reset(false);
    // Added on trial, because setFormat() decides whether the difference leaves anything to write.
    // With rounded font sizes, 10.02pt in 10pt text leaves nothing, and the span is taken out
    // again.
    Element& span = open.addChild(XHTML::span);
    span.setFormat(changes, context_.written, context_.character, {unit_, roundsFontSizes_, false});
    if (span.hasFormat())
        return span;
    open.removeLastChild();
    return open;
}

void xqMarkupXHTMLOut::insertText(const xqString& text)
{
    // A carriage return ends a line too, and readers would take it for a space.
    const xqString markup
        = EscapeXMLText(xqString(text).replaceAll("\r", "\n"), XMLTextContext::content);
    if (markup.isEmpty())
        return;
    // Asked of the paragraph before addStyledSpan() adds to it: a new span is empty too, but may
    // stand in the middle of a line.
    const bool startsLine = context_.endsWithBreak || !ensureParagraphStyle().hasChildren();
    writeCharacters(addStyledSpan(), markup, startsLine);
    context_.endsWithBreak = markup.lastChar() == '\n';
    context_.isMarkPending = false;
}

// A space stands for itself only where readers keep it: alone, and with text on both sides.
void xqMarkupXHTMLOut::writeCharacters(Element& target, const xqString& markup, bool startsLine)
{
    // The markup is escaped already. An escape holds no space, tab or line feed, so cutting at
    // these can't split one.
    for (std::string_view rest = markup; !rest.empty();) {
        const char c = rest.front();
        const bool isSpacing = c == ' ' || c == '\t';
        const std::size_t count = c == '\n'
            ? 1
            : std::min(
                isSpacing ? rest.find_first_not_of(c) : rest.find_first_of(" \t\n"), rest.size());
        // In "a b " the first space is followed by b and is plain content. The last one becomes a
        // space run, as the next text may begin with a space or not come at all. rest[1] is read
        // just when there is a second character.
        if (c == '\n')
            target.addChild(XHTML::br);
        else if (c == '\t')
            target.addTabs(count);
        else if (c == ' ' && (count > 1 || startsLine || rest.size() == 1 || rest[1] == '\n'))
            target.addSpaceRun(count);
        else
            target.addContent(rest.substr(0, count));
        startsLine = c == '\n';
        rest.remove_prefix(count);
    }
}

xqTextField* xqMarkupXHTMLOut::insertField(const xqTextField& field)
{
    if (fieldsAsContent_) {
        ensureParagraphStyle();
        // The field's content may change the current look, which has to be the old one again for
        // what follows.
        const xqTextAttr around = context_.character;
        field.writeMarkup(*this, nullptr, true, true);
        context_.character = around;
        return nullptr;
    }

    Element& span = addStyledSpan().addChild(XHTML::span);
    span.setAttribute(XHTML::embedType, span.getKeyword(XHTML::embedTypes, field.embedType), true);
    span.setAttribute(XHTML::embedMode, span.getKeyword(XHTML::embedModes, field.embedMode), true);
    if (field.access != xqTextFieldInfo::Access::protectedAccess)
        span.setAttribute(XHTML::access, span.getKeyword(XHTML::accesses, field.access), true);
    span.setAttribute(XHTML::embed, field.embed, true);
    if (field.getReserveSpace().getValue() > 0)
        span.setAttribute(XHTML::reserveSpace, field.getReserveSpace().toString(), true);
    if (field.embedType == xqTextFieldInfo::EmbedType::inlined) {
        // The look is passed as both the inherited and the current one, because the paragraph or
        // the styled span around the field has it already.
        writeObject(span, true, context_.character, context_.character,
            [&] { field.writeMarkup(*this, nullptr, true); });
    }
    context_.isMarkPending = context_.endsWithBreak = false;
    return nullptr;
}

// The list's own item at the index, or the innermost one without a list.
static const xqStyleListItem* itemAt(
    const xqTextStream& stream, std::size_t index, const xqStyleList* list = nullptr)
{
    const xqStyleListItem* item
        = FindListItemAt(xqTextPosnBase(const_cast<xqTextStream*>(&stream), index));
    // Climbs from an item of a nested list to the item around it until one belongs to the list
    // itself.
    while (item && list && item->getParentStream() != list)
        item = castStream<xqStyleListItem>(
            item->getParentStream()->findAncestor(xqStyleListItem::classId));
    return item;
}

// Of what is written of a list that begins there.
static std::int32_t firstNumber(const xqStyleList& list, std::size_t start)
{
    const xqStyleListItem* const first
        = start > 0 && list.isOrdered() ? itemAt(list, start, &list) : nullptr;
    if (!first)
        return list.getStart();
    // An item that is left out has its number all the same.
    const std::size_t begin
        = xqTextPosnBase(const_cast<xqStyleListItem*>(first)).indexInAncestor(&list);
    // In a list that starts at 3 and is cut within its second item, that item has number 4 and
    // begins before the cut. Its rest gets no marker, so the first item written is number 5. Cut
    // right before the item, it is 4.
    return list.getNumberOf(*first) + (begin < start);
}

// Null for a style that the dialect has no element for.
xqMarkupXHTMLElement* xqMarkupXHTMLOut::openStyleElement(const xqStyle& style, std::size_t start)
{
    if (const auto* link = castStream<xqStyleAnchor>(&style)) {
        Element& element = ensureParagraphStyle().addChild(XHTML::a);
        element.setAttribute(XHTML::name, link->getName());
        element.setAttribute(XHTML::href, link->getHref());
        return &element;
    }
    const auto* const block = castStream<xqStyleListBase>(&style);
    if (!block)
        return nullptr;

    // A list can't stand in a paragraph, so the open one ends first. Without a body there would be
    // no container to add to.
    ensureBody();
    closeParagraph();
    const auto* const list = castStream<xqStyleList>(block);
    Element& element = context_.container->addChild(!list ? XHTML::li
            : list->isOrdered()                           ? XHTML::ol
                                                          : XHTML::ul);
    if (list) {
        if (const std::int32_t first = firstNumber(*list, continuesLists ? start : 0); first != 1)
            element.setAttribute(XHTML::start, xqString().assignLong(first));
        if (!list->isOrdered() || list->getFormat() != ListFormat::decimal)
            element.addProperty(
                XHTML::listStyleType, element.getKeyword(XHTML::listFormats, list->getFormat()));
    } else if (const auto number = castStream<xqStyleListItem>(block)->getExplicitNumber()) {
        element.setAttribute(XHTML::value, xqString().assignLong(*number));
    }
    element.addProperty(
        XHTML::listItemTags, element.getKeyword(XHTML::numberingModes, block->getNumberingMode()));
    return &element;
}

void xqMarkupXHTMLOut::insertRange(const xqTextNestedStream& source, std::size_t start,
    std::size_t length, bool fieldsAsText, const xqTextAttr* attr)
{
    const auto* const style = castStream<xqStyle>(&source);
    if (!style)
        return xqMarkupEngineOut::insertRange(source, start, length, fieldsAsText, attr);
    // What is left of an item has no marker any more. It stands in the list as that one's own text,
    // whose first line is like the others.
    if (continuesLists && start > 0 && castStream<xqStyleListItem>(style)) {
        // The open element is the list's own here. Once it is closed, the rest of the item gets a
        // paragraph in the list instead of standing in the list's element directly.
        closeParagraph();
        source.clampSpan(start, length);
        source.writeSpan(
            start, start + length, *this, nullptr, length == source.getCharCount(), fieldsAsText);
        return;
    }
    xqStyleSheet* const sheet = style->getStyleSheet();
    const xqTextAttr* const look = sheet ? sheet->getStyleAttr(*style) : nullptr;
    // A paragraph that begins with a link mustn't take its look: in other programs, nothing in an
    // underlined paragraph can be without the line.
    const xqTextAttr character = context_.character;
    if (look) {
        context_.character.subtract(*look);
        context_.character.inheritFrom(context_.inherited);
    }
    Element* const element = openStyleElement(*style, start);
    context_.character = character;
    if (!element)
        return;

    const bool isInline = !style->holdsParagraphs();
    // Read after openStyleElement(), which may have opened the paragraph and set context_.written.
    xqTextAttr inherited = isInline ? context_.written : context_.inherited;
    xqTextAttr content = character;
    // The sheet's look goes into both and so cancels out: readers give it to the element
    // themselves. What attr changes below is in the content alone and is written.
    if (look) {
        inherited.applyChanges(*look);
        content.applyChanges(*look);
    }
    if (attr)
        content.applyChanges(*attr);
    source.clampSpan(start, length);
    writeObject(*element, isInline, inherited, content, [&] {
        source.writeSpan(
            start, start + length, *this, nullptr, length == source.getCharCount(), fieldsAsText);
    });
    // The object is content: finish() adds no empty paragraph behind a list, and a break before a
    // link no longer ends the paragraph.
    context_.isMarkPending = context_.endsWithBreak = false;
}

void xqMarkupXHTMLOut::writeObject(Element& element, bool isInline, const xqTextAttr& inherited,
    const xqTextAttr& content, const std::function<void()>& walk)
{
    // The new context copies both looks before the old one is replaced, so the arguments may refer
    // to context_ itself, as those of insertField() do.
    const Context outer = std::exchange(context_,
        {.container = &element,
            .open = &element,
            .isInline = isInline,
            .inherited = inherited,
            .character = content});
    // Puts the outer context back even if the walk throws.
    const AtEnd leave([&] { context_ = outer; });
    writeOwnStyle();
    walk();
    // In a link or a field, a mark at the end has an empty paragraph behind it, as in finish(). At
    // the end of an item it adds none: "b¶" is an item with just b.
    if (isInline && context_.isMarkPending)
        ensureParagraphStyle();
    // An inline element that is still open itself is left alone; closing it would put a space into
    // an empty one.
    if (!isInline || context_.open != &element)
        closeParagraph();
}
