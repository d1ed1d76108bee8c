/*
 * Reads XHTML and feeds its text and attributes to a receiver. parse sets the starting attributes
 * and runs the XML parser, whose calls go to the innermost reader; lists, links and fields can
 * bring readers of their own. An element's start pushes an entry on `elements_`; if it formats, it
 * also saves the attributes, and its end brings them back. characters collapses white space by the
 * spacing of the innermost entry and holds a break until it is known what follows. Attributes of
 * closed elements wait in `paragraphAttr_` for the mark that ends their paragraph.
 */
#include "forms/engine/base/exceptions.h"
#include "forms/engine/base/xml_text.h"
#include "forms/engine/markup/text_xml_parser.h"
#include "forms/engine/markup/xhtml_in_parts.h"
#include "forms/engine/text/styles/lists.h"
#include "forms/engine/text/styles/text_field.h"

#include <algorithm>
#include <array>
#include <string_view>
#include <unordered_map>
#include <utility>

namespace {

// An entry's place is its bit in `paragraphProperties_`. A property added here makes
// hasAllParagraphProperties, and so the recognition of old writers, stricter.
constexpr MarkupToken paragraphProperties[] = {XHTML::marginLeft, XHTML::marginTop,
    XHTML::marginRight, XHTML::marginBottom, XHTML::textIndent, XHTML::lineHeight,
    XHTML::verticalAlign, XHTML::textAlign, XHTML::tabInterval};

bool isBlock(MarkupToken id)
{
    using namespace XHTML;
    // `div` is qualified because the C library has a function of that name.
    return id == p || id == XHTML::div || id == ol || id == ul || id == li || id == body
        || id == html;
}

// The no-break space isn't among them, so characters treats it as text.
bool isWhiteSpace(char32_t c)
{
    return c == U' ' || c == U'\t' || c == U'\n' || c == U'\f' || c == U'\r';
}

constexpr std::string_view struck[] = {"s", "strike", "del"};

// The dialect has few elements. Text from web pages and editors has all of XHTML's, whose words
// count as well: a "not" may be among them. 0 for any other name.
MarkupToken findLikeElement(std::string_view name)
{
    static const std::unordered_map<std::string_view, MarkupToken> known = [] {
        constexpr std::pair<MarkupToken, std::string_view> rows[] = {
            {XHTML::b, "strong"},
            {XHTML::i, "em cite dfn var"},
            {XHTML::u, "ins"},
            {XHTML::span,
                "abbr acronym bdi bdo big code del font kbd label mark q s samp small strike time "
                "tt"},
            {XHTML::p, "h1 h2 h3 h4 h5 h6 caption dd dt figcaption legend pre td th"},
            {XHTML::div,
                "address article aside blockquote center dl fieldset figure footer form header "
                "main nav section table tbody tfoot thead tr"},
        };
        std::unordered_map<std::string_view, MarkupToken> all;
        // Splits each row at single spaces. Of "em cite", the first pass takes "em" up to 2 and
        // the second "cite" from 3, where no further space is found and the loop ends. Two spaces
        // in a row would add an empty name.
        for (const auto& [like, names] : rows)
            for (std::size_t at = 0, end = 0; end != names.npos; at = end + 1) {
                end = names.find(' ', at);
                all.emplace(names.substr(at, end - at), like);
            }
        return all;
    }();
    const auto found = known.find(name);
    return found == known.end() ? 0 : found->second;
}

MarkupToken endTokenOf(MarkupToken id)
{
    using namespace XHTML;
    // Several starts share an end: a link ends like a span, a list or item like a paragraph. What
    // isn't here, such as br, saved no attributes and gets 0, so endElement restores nothing.
    constexpr Keyword ends[] = {{p, pEnd}, {span, spanEnd}, {a, spanEnd}, {body, bodyEnd},
        {html, htmlEnd}, {b, bEnd}, {i, iEnd}, {u, uEnd}, {sup, supEnd}, {sub, subEnd}, {ol, pEnd},
        {ul, pEnd}, {li, pEnd}, {XHTML::div, divEnd}};
    return findValue(ends, id).value_or(0);
}

// "Peluform:2.7.0.0". What follows the last point isn't read.
std::optional<std::array<std::uint32_t, 4>> parseVersion(const xqString& text)
{
    std::array<std::uint32_t, 4> version{};
    std::size_t count = 0;
    for (std::size_t at = 0, from = 0; at < text.length() && count < version.size(); ++at) {
        const char c = text.view()[at];
        if (c != ':' && c != '.')
            continue;
        const xqString part = text.substring(from, at - from);
        if (c == ':' ? count > 0 : !part.isAllDigits() || !part.toUnsigned(version[count++]))
            return std::nullopt;
        from = at + 1;
    }
    return version;
}

}

// Hands each element to the reader of the innermost list, item, link or field.
class xqMarkupXHTMLParser : public xqTextXMLParser {
public:
    explicit xqMarkupXHTMLParser(xqMarkupXHTMLIn& outermost)
        : outermost_(outermost)
    {
    }

    // After an error, what was read of open objects goes in as far as it can.
    void salvage()
    {
        // From the innermost outwards. popHandler removes its entry before finishNested can throw,
        // so the loop ends even if every reader fails.
        while (!nested_.empty()) {
            try {
                popHandler();
            } catch (const xqException&) {
            }
        }
    }

private:
    struct Handler {
        xqMarkupXHTMLIn::Nested reader;
        // Depth of the element that brought the reader; the end at the same depth finishes it.
        std::size_t depth;
    };

    xqMarkupXHTMLIn& getReader() { return nested_.empty() ? outermost_ : *nested_.back().reader; }

    void popHandler()
    {
        const xqMarkupXHTMLIn::Nested reader = std::move(nested_.back().reader);
        nested_.pop_back();
        reader->finishNested();
    }

    void startElement(const char* name, const char** attributes) override
    {
        // Counts the elements of all readers, ignored ones as well, so that starts and ends pair
        // up.
        ++depth_;
        if (auto reader = getReader().startElement(name, {attributes, outermost_.table_}))
            nested_.push_back({std::move(reader), depth_});
    }

    void endElement(const char*) override
    {
        // The element was started by the outer reader, so the nested one goes first and the outer
        // one then gets the end.
        if (!nested_.empty() && nested_.back().depth == depth_)
            popHandler();
        getReader().endElement();
        --depth_;
    }

    void characters(std::string_view text) override { getReader().characters(text); }

    xqMarkupXHTMLIn& outermost_;
    std::vector<Handler> nested_;
    std::size_t depth_ = 0;
};

std::optional<xqString> xqMarkupXHTMLIn::Attributes::find(MarkupToken id) const
{
    for (const char** pair = namesAndValues_; pair && *pair; pair += 2) {
        const std::string_view name = pair[0];
        const std::size_t separator = name.rfind(xqTextXMLParser::namespaceSeparator);
        // Whatever prefix there is gets ignored: "xfa:embed" has its colon at 3, so "embed" from 4
        // is compared. Without a colon, npos + 1 wraps to 0 and the whole name is taken.
        const std::size_t local = (separator != name.npos ? separator : name.rfind(':')) + 1;
        if (table_.getText(id).compareNoCase(name.substr(local)) == 0)
            return xqString().append(pair[1]);
    }
    return std::nullopt;
}

std::optional<std::uint32_t> xqMarkupXHTMLIn::Attributes::findKeyword(
    MarkupToken id, XHTML::Keywords keywords) const
{
    const auto text = find(id);
    return text ? XHTML::findValue(keywords, table_.getId(*text)) : std::nullopt;
}

std::optional<std::int32_t> xqMarkupXHTMLIn::Attributes::findInteger(MarkupToken id) const
{
    const auto text = find(id);
    std::int32_t number = 0;
    return text && !text->isEmpty() && text->toInt(number) ? std::optional(number) : std::nullopt;
}

void xqMarkupXHTMLIn::StyleHandler::apply(MarkupToken id, const xqString& value)
{
    const auto says = [&](const char* word) { return value.find(word).has_value(); };
    const auto among = [&](XHTML::Keywords keywords) {
        return XHTML::findValue(keywords, reader_.table_.getId(value));
    };
    // Font properties are gathered and go in together by finish, while the rest is applied at
    // once. A value that isn't understood leaves the former one.
    switch (id) {
    case XHTML::fontFamily:
        if (const xqString family = XHTML::parseFontFamily(value); !family.isEmpty())
            font_.typeface = family;
        break;
    case XHTML::fontSize:
        if (const auto size = XHTML::parseFontSize(value))
            font_.size = size;
        break;
    case XHTML::fontWeight:
        // Looks for the word anywhere, so "bolder" is bold, while "600" changes nothing.
        if (says("bold") || says("normal"))
            font_.weight = says("bold") ? xqTextAttr::boldWeight : xqTextAttr::normalWeight;
        break;
    case XHTML::fontStyle:
        if (says("italic") || says("normal"))
            font_.italic = says("italic");
        break;
    case XHTML::listStyleType:
        if (const auto format = among(XHTML::listFormats);
            format && (!takesBulletsOnly || (*format >= 8 && *format <= 10)))
            listFormat = format;
        break;
    case XHTML::listItemTags:
        if (const auto mode = among(XHTML::numberingModes))
            numberingMode = mode;
        break;
    default:
        reader_.applyProperty(id, value);
        // Marks the property as seen, whatever its value did. textIndent is the fifth entry, so it
        // sets bit 4, which is 16; a repeat has no further effect.
        for (std::size_t bit = 0; bit < std::size(paragraphProperties); ++bit)
            paragraphProperties_ |= unsigned{id == paragraphProperties[bit]} << bit;
    }
}

void xqMarkupXHTMLIn::StyleHandler::finish()
{
    if (!font_.isEmpty())
        reader_.current_.setFont(font_);
}

bool xqMarkupXHTMLIn::StyleHandler::hasAllParagraphProperties() const
{
    // Nine entries need all of the bits 0 to 8: (1 << 9) - 1 = 511.
    return paragraphProperties_ == (1U << std::size(paragraphProperties)) - 1;
}

xqMarkupXHTMLIn::xqMarkupXHTMLIn(const xqString& source, const xqMarkupAttr* table,
    const xqTextAttr* baseAttr, xqTextResolver* resolver)
    : xqMarkupIn(source, table ? *table : GetXHTMLMarkupAttr())
    , resolver_(resolver)
{
    if (baseAttr)
        baseAttr_ = *baseAttr;
}

xqMarkupXHTMLIn::~xqMarkupXHTMLIn() = default;

void xqMarkupXHTMLIn::parse()
{
    // When the version may stand in the body, the text is taken for an old one until readVersion
    // learns better. Otherwise the flag is set from the start, and neither a version nor the first
    // style changes how the text is read.
    firstStyleSeen_ = !hasLegacy(XHTML::versionInBody);
    if (!firstStyleSeen_) {
        legacy_.set(xqTextLegacy::fieldKeepsStart, true);
        legacy_.set(xqTextLegacy::lineFeedMarks, true);
    }

    // Typeface, size and background have no defaults: they go on as they are at the place.
    const auto* const position = dynamic_cast<const xqTextPosnBase*>(&getReceiver());
    const xqTextAttr& there = position ? position->getAttrAtOrDefault() : GetScratchTextAttr(false);
    current_.init(true);
    current_.setFont({.typeface = there.getTypeface(), .size = there.getSize()});
    current_.setBackgroundColour(there.getBackgroundColour());
    current_.setBackgroundColourPresent(there.hasBackgroundColour());
    current_.setFlag(xqTextAttr::BackgroundFlag, there.getFlag(xqTextAttr::BackgroundFlag));
    current_.setFlagPresent(xqTextAttr::BackgroundFlag, there.hasFlag(xqTextAttr::BackgroundFlag));
    // The caller's attributes go in last, so they win over both the defaults and those of the
    // place.
    current_.applyChanges(baseAttr_);

    applyCurrentAttr();
    pushAttr();
    // An entry below the root element: `elements_` is thus not empty before the first start or
    // after the last end, and its front tells applyProperty whether the document is verbatim.
    elements_.push_back({XHTML::html, Spacing::running});
    getReceiver().setInsertsInPlace(true);

    xqMarkupXHTMLParser parser(*this);
    try {
        parser.parse(source_);
    } catch (...) {
        // Open readers are finished before the error goes on; the receiver's finish is left to a
        // parse that succeeded.
        parser.salvage();
        throw;
    }
    getReceiver().finish();
}

void xqMarkupXHTMLIn::insertText(const xqString& text)
{
    if (text.isEmpty())
        return;
    closeBlock();
    xqMarkupIn::insertText(text);
    atParagraphStart_ = false;
    // New text outdates what the elements closed before it had left for the paragraph mark.
    paragraphAttr_.init(false);
}

xqMarkupXHTMLIn::Nested xqMarkupXHTMLIn::startElement(
    std::string_view name, const Attributes& attributes)
{
    const Element parent = elements_.back();
    // Content of an unknown element is dropped, and so is that of all elements within it, which
    // inherit its 0.
    if (parent.id == 0) {
        elements_.push_back(parent);
        return nullptr;
    }
    if (const std::size_t length = std::size(xhtmlNamespace) - 1; name.starts_with(xhtmlNamespace)
        && name.substr(length).starts_with(xqTextXMLParser::namespaceSeparator))
        name.remove_prefix(length + 1);
    MarkupToken id = table_.getId(xqString().append(name));
    if (id == 0)
        id = findLikeElement(name);
    // Limits the depth for known elements. An unknown one keeps its 0, by which its content is
    // dropped.
    if (id != 0 && elements_.size() > maxElementDepth)
        id = Token::ignored;
    elements_.push_back({id, parent.spacing});
    applySpacingRule(id, false);

    switch (id) {
    case XHTML::p:
    case XHTML::div: {
        startParagraph(id == XHTML::p && hasOldSpacing());
        pushAttr();
        if (StyleHandler handler(*this, id == XHTML::p); !readAttributes(attributes, handler)) {
            xqTextAttr ofParagraph = current_;
            ofParagraph.reset(true, hasLegacy(xqTextLegacy::characterLineHeight));
            setBaseTextAttr(ofParagraph);
        }
        // Sets `atParagraphStart_`, so that a p which opens a div starts no second paragraph
        // unless it is forced.
        applyProperty(id, {});
        return nullptr;
    }
    case XHTML::body:
        // Must precede the body's own style: readAttributes sets `firstStyleSeen_`, after which no
        // version is read.
        if (const auto version = attributes.find(XHTML::apiVersion); version && !firstStyleSeen_)
            readVersion(*version);
        [[fallthrough]];
    case XHTML::html: {
        pushAttr();
        StyleHandler handler(*this, true);
        readAttributes(attributes, handler);
        return nullptr;
    }
    case XHTML::span: {
        Nested reader = startSpan(attributes);
        if (std::ranges::find(struck, name) != std::end(struck))
            applyProperty(XHTML::textDecoration, "line-through"_xq);
        return reader;
    }
    case XHTML::a: {
        insertPendingBreak(Break::space);
        beginSpan();
        pushAttr();
        Nested reader = makeStyle(StyleKind::anchor, attributes);
        // A link with a reader of its own counts as content, so a block after it starts a new
        // paragraph.
        atParagraphStart_ = atParagraphStart_ && !reader;
        return reader;
    }
    case XHTML::ol:
    case XHTML::ul:
    case XHTML::li:
        insertPendingBreak(Break::line);
        startParagraph(false);
        beginSpan();
        pushAttr();
        atParagraphStart_ = true;
        return makeStyle(id == XHTML::li ? StyleKind::listItem
                : id == XHTML::ol        ? StyleKind::orderedList
                                         : StyleKind::unorderedList,
            attributes);
    case XHTML::br:
    case XHTML::b:
    case XHTML::i:
    case XHTML::u:
    case XHTML::sup:
    case XHTML::sub:
        applyProperty(id, {});
        return nullptr;
    default:
        return nullptr;
    }
}

xqMarkupXHTMLIn::Nested xqMarkupXHTMLIn::startSpan(const Attributes& attributes)
{
    insertPendingBreak(Break::space);
    beginSpan();
    pushAttr();
    StyleHandler handler(*this, false);
    readAttributes(attributes, handler);
    // The count comes from the style just read, by way of applyProperty. A span with tabs isn't
    // looked at for a field.
    if (pendingTabCount_ > 0) {
        insertPendingTabs();
    } else if (const auto reference = attributes.find(XHTML::embed)) {
        atParagraphStart_ = atParagraphStart_ && hasOldSpacing();
        return embedField(*reference, attributes);
    }
    return nullptr;
}

void xqMarkupXHTMLIn::endElement()
{
    const MarkupToken id = elements_.back().id;
    elements_.pop_back();
    elements_.back().spacing = std::max(elements_.back().spacing, Spacing::running);
    // The entry is popped already, so the end acts upon the parent. It comes before the spacing
    // rule, which may throw away the held break.
    if (const MarkupToken end = endTokenOf(id))
        applyProperty(end, {});
    applySpacingRule(id, true);
}

void xqMarkupXHTMLIn::applySpacingRule(MarkupToken id, bool isEnd)
{
    Spacing& spacing = elements_.back().spacing;
    if (id == XHTML::br) {
        // In running text, white space right after a line break is dropped, as at the start of a
        // block.
        if (spacing == Spacing::running)
            spacing = Spacing::blockStart;
    } else if (!isBlock(id)) {
        spacing = std::max(spacing, Spacing::running);
    } else if (isEnd && id != XHTML::body && hasLegacy(XHTML::spaceSurvivesBlock)) {
        insertPendingBreak(Break::space);
    } else {
        if (spacing == Spacing::blockStart || spacing == Spacing::running)
            spacing = hasOldSpacing() ? Spacing::betweenBlocks : Spacing::blockStart;
        // Discards a break still held at the edge of a block: the space in "a " at a paragraph's
        // end doesn't reach the text.
        pendingBreak_ = Break::none;
    }
}

void xqMarkupXHTMLIn::characters(std::string_view bytes)
{
    if (elements_.back().id == 0)
        return;
    Spacing& spacing = elements_.back().spacing;
    const bool isOld = hasOldSpacing();
    // In a list item, a space that arrives alone after other content is kept even where white
    // space would be dropped.
    const bool keepsLoneSpace = bytes == " " && !atParagraphStart_ && subProc_
        && subProc_->object->isKindOf(xqStyleListItem::classId);
    const xqString text = xqString().append(bytes);
    xqString kept;
    // From blockStart, " a  b" gives "a b": the first space is dropped, a switches to running, the
    // next two are held as one break, and b brings it in as a single space.
    for (std::size_t at = 0; at < text.length();) {
        const char32_t c = text.nextCodePoint(at);
        switch (spacing) {
        case Spacing::betweenBlocks:
        case Spacing::blockStart:
            if (spacing == Spacing::betweenBlocks && !isOld)
                break;
            if (isOld)
                insertPendingBreak(Break::line);
            if (isWhiteSpace(c) && !keepsLoneSpace)
                break;
            insertPendingBreak(Break::line);
            kept.appendCodePoint(c);
            spacing = Spacing::running;
            break;
        case Spacing::running:
            if (isWhiteSpace(c)) {
                // A held line break outranks a space and swallows it.
                if (pendingBreak_ != Break::line)
                    pendingBreak_ = Break::space;
                break;
            }
            insertPendingBreak(Break::line); // nothing is kept yet when there is one
            spacing = Spacing::running;
            if (std::exchange(pendingBreak_, Break::none) == Break::space)
                kept.appendChar(' ');
            kept.appendCodePoint(c);
            break;
        case Spacing::spaceRun:
            // No-break spaces come out as plain ones, the reverse of addSpaceRun; tabs and line
            // feeds in the run are dropped.
            if (const bool isKept = c == U' ' || !isWhiteSpace(c); isKept || isOld) {
                insertPendingBreak(isOld ? Break::line : Break::space);
                if (isKept)
                    kept.appendCodePoint(c == U'\u00A0' ? U' ' : c);
            }
            break;
        case Spacing::verbatim:
            // Line feeds lag by one: in "a\nb" the feed goes in together with b, and one at the
            // very end stays held, where a block's end can discard it.
            if (std::exchange(pendingBreak_, Break::none) == Break::line)
                kept.appendChar('\n');
            if (c == U'\n')
                holdBreak(Break::line);
            else
                kept.appendCodePoint(c);
        }
    }
    // The loop noted only the kind of break; now it also gets the attributes of this place, since
    // the next text may have others.
    if (spacing == Spacing::running && pendingBreak_ == Break::space)
        holdBreak(Break::space);
    if (!kept.isEmpty())
        insertText(kept);
}

void xqMarkupXHTMLIn::makeVerbatim()
{
    // Changes the open entries down to the first, as later elements take their spacing from these.
    for (Element& element : elements_) {
        if (element.spacing <= Spacing::running)
            element.spacing = Spacing::verbatim;
    }
}

void xqMarkupXHTMLIn::readVersion(const xqString& text)
{
    using Version = std::array<std::uint32_t, 4>;
    const auto version = parseVersion(text);
    if (!version)
        return;
    firstStyleSeen_ = true;
    if (*version == Version{1, 0, 0, 0})
        makeVerbatim();
    if (*version < Version{2, 5, 6129, 0})
        return;
    legacy_.set(xqTextLegacy::fieldKeepsStart, false);
    for (Element& element : elements_)
        element.spacing = std::max(element.spacing, Spacing::blockStart);
    if (*version >= Version{2, 8, 0, 0})
        legacy_.set(xqTextLegacy::lineFeedMarks, false);
}

// False when it has neither a style nor a direction.
bool xqMarkupXHTMLIn::readAttributes(const Attributes& attributes, StyleHandler& handler)
{
    const auto style = attributes.find(XHTML::style);
    const bool hasDirection = attributes.find(XHTML::dir).has_value();
    if (!style && !hasDirection)
        return false;
    // Past the limit of restyles in one paragraph, the attributes from before are filled back in
    // once the style is read. What its properties set outside `current_`, such as the count of
    // tabs, still holds.
    const auto before
        = ++restyleCount_ > maxParagraphRestyles ? std::optional(current_) : std::nullopt;
    if (style) {
        XHTML::forEachProperty(*style, [&](const xqString& name, const xqString& value) {
            if (const MarkupToken id = table_.getId(name))
                handler.apply(id, value);
        });
        // The writers that kept their line feeds are known by saying everything at first.
        if (!std::exchange(firstStyleSeen_, true) && handler.hasAllParagraphProperties())
            makeVerbatim();
        handler.finish();
        insertPendingBreak(Break::line);
    }
    if (hasDirection) {
        current_.setEnum(
            handler.isParagraph ? xqTextAttr::ParagraphDirection : xqTextAttr::RunDirection,
            attributes.findKeyword(XHTML::dir, XHTML::directions).value_or(xqTextAttr::neutral));
    }
    if (before) {
        current_.reset(false);
        current_.inheritFrom(*before);
    }
    applyCurrentAttr();
    return true;
}

bool xqMarkupXHTMLIn::applyProperty(MarkupToken id, const xqString& value)
{
    switch (id) {
    case XHTML::spaceRun:
        // A "no" within a run of spaces brings back the spacing of the parent entry; without a
        // parent it does nothing.
        if (const MarkupToken keyword = table_.getId(value); keyword == XHTML::yes)
            elements_.back().spacing = Spacing::spaceRun;
        else if (keyword == XHTML::no && elements_.size() > 1)
            elements_.back().spacing = elements_[elements_.size() - 2].spacing;
        return true;
    case XHTML::tabCount:
        // Counts for spans alone. A value of 40 is cut to 16, which is why addTabs splits longer
        // runs.
        if (std::int64_t count = 0;
            elements_.back().id == XHTML::span && value.isAllDigits() && value.toLong(count))
            pendingTabCount_ += std::min<std::size_t>(count, XHTML::maxTabCount);
        return true;
    case XHTML::marginLeft:
        if (!value.isEmpty())
            break;
        applyCurrentAttr();
        return true;
    case XHTML::left:
    case XHTML::center:
    case XHTML::right:
        // Relies on left, center and right having consecutive numbers, 219 to 221, in the order of
        // TabAlignment: center gives 1.
        tabAlignment_ = TabAlignment{id - XHTML::left};
        return true;
    case Token::tabDecimal:
        tabAlignment_ = TabAlignment::decimal;
        return true;
    case Token::tab:
        return true;
    }
    return applyElement(id)
        || XHTML::applyProperty(
            current_, id, value, table_, elements_.front().spacing == Spacing::verbatim);
}

// The start or the end of an element; false for other tokens.
bool xqMarkupXHTMLIn::applyElement(MarkupToken id)
{
    switch (id) {
    case XHTML::p:
    case XHTML::div:
        atParagraphStart_ = true;
        return true;
    case XHTML::span:
    case XHTML::body:
    case XHTML::html:
        return true;
    case XHTML::br:
        if (hasOldSpacing() && elements_.back().spacing == Spacing::betweenBlocks)
            return true;
        // Of two breaks in a row the first goes in and the second is held. A space held before a
        // break is replaced by it.
        insertPendingBreak(Break::line);
        holdBreak(Break::line);
        atParagraphStart_ = atParagraphStart_ && hasOldSpacing();
        return true;
    case XHTML::b:
    case XHTML::i:
    case XHTML::u:
    case XHTML::sup:
    case XHTML::sub:
        // The held space goes in before the attributes change, so it doesn't become bold or
        // underlined.
        insertPendingBreak(Break::space);
        pushAttr();
        if (id == XHTML::b) {
            current_.setWeight(xqTextAttr::boldWeight);
        } else if (id == XHTML::i) {
            current_.setItalic(true);
        } else if (id == XHTML::u) {
            current_.setUnderline(TextLineCode::single);
        } else {
            xqTextValue level;
            level.kind
                = id == XHTML::sup ? xqTextValue::Kind::superscript : xqTextValue::Kind::subscript;
            level.level = 1;
            const xqMeasurement size
                = current_.hasSize() ? current_.getSize() : getDefaultFontSize();
            xqMeasurement reduced = size;
            // The present shift is resolved to a length first, so that nested scripts build on it.
            // resolveBaselineShift also gets `reduced` to write the new size into, which is why
            // the size is set afterwards.
            const xqMeasurement shift
                = current_.getBaselineShift().resolveBaselineShift({MeasureUnit::point, 0}, size);
            current_.setBaselineShift(level.resolveBaselineShift(shift, size, &reduced));
            current_.setSize(reduced);
        }
        applyCurrentAttr();
        return true;
    case XHTML::spanEnd:
        if (hasOldSpacing())
            insertPendingBreak(Break::line);
        if (subProc_ && subProc_->object->isKindOf(xqTextField::classId))
            subProc_->attr.applyChanges(current_);
        saveParagraphAttr();
        endSpan();
        break;
    case XHTML::bEnd:
    case XHTML::iEnd:
    case XHTML::supEnd:
    case XHTML::subEnd:
        // Puts in a line break only; a held space stays pending and can still be dropped by the
        // block's end.
        insertPendingBreak(Break::line);
        [[fallthrough]];
    case XHTML::pEnd:
    case XHTML::divEnd:
    case XHTML::uEnd:
        saveParagraphAttr();
        break;
    case XHTML::bodyEnd:
    case XHTML::htmlEnd:
        break;
    default:
        return false;
    }
    restoreAttr();
    return true;
}

// Remembers the attributes too, because the break may go in after its element has ended.
void xqMarkupXHTMLIn::holdBreak(Break kind)
{
    pendingBreak_ = kind;
    breakAttr_ = current_;
}

void xqMarkupXHTMLIn::insertPendingBreak(Break atLeast)
{
    // A space ranks below a line: asked for a line, this leaves a held space pending; asked for a
    // space, it inserts either.
    if (pendingBreak_ < atLeast)
        return;
    pushAttr();
    current_.applyChanges(breakAttr_);
    applyCurrentAttr();
    insertText(std::exchange(pendingBreak_, Break::none) == Break::line ? "\n"_xq : " "_xq);
    // What was inserted already separates the words, so white space after it is dropped.
    if (elements_.back().spacing == Spacing::running)
        elements_.back().spacing = Spacing::blockStart;
    restoreAttr();
}

// What the span itself holds is a filler for those who know no tabs.
void xqMarkupXHTMLIn::insertPendingTabs()
{
    insertText(xqString().fill(std::exchange(pendingTabCount_, 0), '\t'));
    // The span ends here and not in endElement. With id 0 its filler is dropped and no end token
    // is found, so nothing is ended or restored twice.
    endSpan();
    restoreAttr();
    elements_.back().id = 0;
}

void xqMarkupXHTMLIn::startParagraph(bool force)
{
    restyleCount_ = 0;
    if (atParagraphStart_ && !force)
        return;
    closeBlock();
    if (hasLegacy(xqTextLegacy::characterLineHeight))
        return insertParagraph();
    // The mark gets the attributes that saveParagraphAttr kept from elements already closed; they
    // are in force for the mark alone.
    pushAttr();
    current_.applyChanges(paragraphAttr_);
    applyCurrentAttr();
    insertParagraph();
    restoreAttr();
    paragraphAttr_.init(false);
}

void xqMarkupXHTMLIn::saveParagraphAttr()
{
    // With a bold run at a paragraph's end, the end of the run saves bold and the paragraph's end
    // finds it saved, so the mark is bold. With markHasLastAttr the paragraph's end saves its own
    // over it.
    if (paragraphAttr_.isEmpty() || hasLegacy(XHTML::markHasLastAttr))
        paragraphAttr_ = current_;
}

// A receiver can't be told that something is absent again: what an element brought would outlast
// it, unless a default takes its place.
void xqMarkupXHTMLIn::restoreAttr()
{
    // Gathered before popAttr, while `current_` still shows what the element had.
    xqTextAttr defaults;
    if (current_.hasTypeface())
        defaults.setTypeface(getDefaultTypeface());
    if (current_.hasSize())
        defaults.setSize(getDefaultFontSize());
    if (current_.hasFlag(xqTextAttr::BackgroundFlag))
        defaults.setFlag(xqTextAttr::BackgroundFlag, true);
    popAttr();
    if (!current_.lacksAnyOf(defaults))
        return;
    current_.inheritFrom(defaults);
    pushAttr();
    popAttr();
}

// The mark comes before any attributes do, which would else be those of the block's last paragraph.
void xqMarkupXHTMLIn::closeBlock()
{
    if (!std::exchange(isBlockOpen_, false))
        return;
    getReceiver().insertParagraph();
    // After the mark nothing counts as applied, so the current attributes are handed over afresh.
    applied_.init(false);
    applyCurrentAttr();
}
