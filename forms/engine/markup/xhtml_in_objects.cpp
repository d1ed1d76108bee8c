/*
 * Turns lists, items, links and fields into objects of their own and puts them into the text
 * around them. makeStyle and embedField run on the outer reader: they prepare an object, wrap it
 * in a SubProc and hand back a nested reader that writes into it. finishNested then runs on the
 * nested reader, settles what is still pending and gives the object to the outer one through
 * insertObject. A field that isn't read inline needs no nested reader and goes in at once.
 */
#include "forms/engine/markup/text_resolver.h"
#include "forms/engine/markup/xhtml_in_parts.h"
#include "forms/engine/text/styles/lists.h"

// Lists, items, links and fields have streams of their own. Each is filled by a reader of its own,
// and goes into the text around it when its element ends.

namespace {

// makeStyle checks the sheet's model against this class, and its static casts rely on that check.
// Any kind not named here counts as an unordered list.
xqClassId classOf(StyleKind kind)
{
    return kind == StyleKind::anchor     ? xqStyleAnchor::classId
        : kind == StyleKind::listItem    ? xqStyleListItem::classId
        : kind == StyleKind::orderedList ? xqStyleOrderedList::classId
                                         : xqStyleUnorderedList::classId;
}

std::optional<ListFormat> formatOfType(const xqString& type)
{
    using enum ListFormat;
    // Case matters: "a" gives lowerAlpha and "A" upperAlpha. Anything else gives no format, and
    // the list keeps the one it has.
    for (const auto& row : {std::pair{"1", decimal}, {"a", lowerAlpha}, {"A", upperAlpha},
             {"i", lowerRoman}, {"I", upperRoman}}) {
        if (type == row.first)
            return row.second;
    }
    return std::nullopt;
}

}

xqMarkupXHTMLIn::SubProc::SubProc(xqMarkupXHTMLIn& outer, xqRef<xqTextChildStream> object)
    : outer(outer)
    , object(object)
    , position(object.get())
{
    object->setLegacy(outer.getLegacy());
    object->setServices(outer.getServices());
}

// Has no source text, and starts with a span in elements_, so that there is an element to work on
// before the first one is read. It copies the outer current_ here, so the caller must have set the
// look beforehand.
xqMarkupXHTMLIn::xqMarkupXHTMLIn(xqMarkupXHTMLIn& outer, std::unique_ptr<SubProc> subProc)
    : xqMarkupIn({}, outer.table_)
    , resolver_(outer.resolver_)
    , subProc_(std::move(subProc))
    , nesting_(outer.nesting_ + 1)
    , elements_{{XHTML::span, Spacing::running}}
{
    setStyleSheet(outer.getStyleSheet());
    attach(subProc_->position, &outer.getServices());
    getReceiver().setInsertsInPlace(true);
    current_ = outer.current_;
    if (!current_.hasBackgroundColour())
        current_.setFlag(xqTextAttr::BackgroundFlag, true);
    applyCurrentAttr();
}

// Null when none can be made: the content is then read as any text is.
xqMarkupXHTMLIn::Nested xqMarkupXHTMLIn::makeStyle(StyleKind kind, const Attributes& attributes)
{
    xqStyleSheet* const sheet = getStyleSheet();
    const xqStyle* const model = sheet ? sheet->getPredefinedStyle(kind) : nullptr;
    // The outermost reader has nesting 0, so the deepest nested one has maxGroupDepth and makes no
    // more.
    if (!model || !model->isKindOf(classOf(kind)) || nesting_ >= maxGroupDepth)
        return nullptr;
    const bool isLink = kind == StyleKind::anchor;
    // A copy, because the name, format and numbers set below must not get into the sheet's own
    // style.
    const xqRef object = isLink && hasLegacy(XHTML::neutralLinks)
        ? model->cloneRangeNeutral(0, textEnd)
        : model->clone();
    if (auto* link = castStream<xqStyleAnchor>(object.get())) {
        link->setName(attributes.find(XHTML::name).value_or(link->getName()));
        link->setHref(attributes.find(XHTML::href).value_or(link->getHref()));
    }

    auto subProc = std::make_unique<SubProc>(*this, object);
    // From here to restoreAttr, current_ holds the look of the new style. Both subProc->attr and
    // the nested reader copy it in between; restoring sooner would lose it for them.
    pushAttr();
    if (const xqTextAttr* look = sheet->getStyleAttr(static_cast<const xqStyle&>(*object)))
        current_.applyChanges(*look);
    StyleHandler handler(*this, !isLink);
    handler.takesBulletsOnly = kind == StyleKind::unorderedList;
    readAttributes(attributes, handler);
    subProc->attr = current_;
    Nested reader(new xqMarkupXHTMLIn(*this, std::move(subProc)));
    restoreAttr();
    if (isLink)
        return reader;

    reader->elements_.back().spacing = Spacing::blockStart;
    reader->atStart_ = false;
    if (auto* list = castStream<xqStyleList>(object.get())) {
        // A format from the style properties wins over the type attribute. With neither, the
        // model's format stays.
        if (handler.listFormat)
            list->setFormat(ListFormat{*handler.listFormat});
        else if (const auto format = formatOfType(attributes.find(XHTML::type).value_or("")))
            list->setFormat(*format);
        list->setStart(attributes.findInteger(XHTML::start).value_or(list->getStart()));
    } else {
        reader->atParagraphStart_ = false; // so that a `p` in an item always brings a mark
        if (const auto number = attributes.findInteger(XHTML::value))
            static_cast<xqStyleListItem&>(*object).setExplicitNumber(*number);
    }
    // Links have returned by now, so the object is a list or an item. Without a mode of its own it
    // gets 0, whatever the model had.
    static_cast<xqStyleListBase&>(*object).setNumberingMode(
        xqStyleListBase::NumberingMode{handler.numberingMode.value_or(0)});
    return reader;
}

xqMarkupXHTMLIn::Nested xqMarkupXHTMLIn::embedField(
    const xqString& reference, const Attributes& attributes)
{
    xqTextFieldInfo info;
    info.embed = reference;
    const auto read = [&]<class Value>(Value& value, MarkupToken id, XHTML::Keywords keywords) {
        if (const auto found = attributes.findKeyword(id, keywords))
            value = static_cast<Value>(*found);
    };
    read(info.embedType, XHTML::embedType, XHTML::embedTypes);
    read(info.embedMode, XHTML::embedMode, XHTML::embedModes);
    read(info.access, XHTML::access, XHTML::accesses);
    // A negative space is ignored.
    if (xqMeasurement space;
        space.parse(attributes.find(XHTML::reserveSpace).value_or("")) && space.getValue() >= 0)
        info.setReserveSpace(space);

    if (resolver_ && info.embedType == xqTextFieldInfo::EmbedType::inlined) {
        // At the depth limit the field is dropped altogether; when the resolver makes none, the
        // plain field below is used.
        if (nesting_ >= maxGroupDepth)
            return nullptr;
        if (const xqRef field = resolver_->makeInlineField(info))
            return Nested(new xqMarkupXHTMLIn(*this, std::make_unique<SubProc>(*this, field)));
    }
    const auto field = makeRef<xqTextField>(info);
    field->setLegacy(getLegacy());
    field->setServices(getServices());
    if (resolver_)
        resolver_->resolve(*field);
    insertObject(*field, nullptr);
    return nullptr;
}

void xqMarkupXHTMLIn::finishNested()
{
    xqTextChildStream& object = *subProc_->object;
    xqMarkupXHTMLIn& outer = subProc_->outer;
    // insertObject drops an empty style, and an item would vanish with its number or bullet. An
    // empty list gets no such space and is dropped.
    if (object.isKindOf(xqStyleListItem::classId) && object.isEmpty())
        insertText(" "_xq);
    if (!object.isKindOf(xqStyleListBase::classId)) {
        // The sentence goes on.
        insertPendingBreak(Break::line);
        // A space at the end of a link is held for the outer text: in "<a>see</a> now" written as
        // "<a>see </a>now", the words stay apart but the link ends at "see".
        if (pendingBreak_ == Break::space)
            outer.holdBreak(Break::space);
    }

    auto* const field = castStream<xqTextField>(&object);
    // insertObject makes no use of attr for a field, so the look has to be put on it here.
    if (field && field->embedMode == xqTextFieldInfo::EmbedMode::raw && !subProc_->attr.isEmpty())
        field->setTextAttr(0, textEnd, subProc_->attr, true);
    outer.insertObject(object, &subProc_->attr);
}

void xqMarkupXHTMLIn::insertObject(const xqTextChildStream& object, const xqTextAttr* attr)
{
    const auto* const style = castStream<xqTextNestedStream>(&object);
    // Leaves before closeBlock, so that an empty style changes nothing in the text. An empty field
    // still goes in.
    if (style && style->isEmpty())
        return;
    closeBlock();
    paragraphAttr_.init(false);
    if (!style)
        return insertField(static_cast<const xqTextField&>(object));

    insertRange(*style, 0, textEnd, attr);
    applied_.reset(true); // what follows would go on in the style's look
    if (style->holdsParagraphs()) {
        atParagraphStart_ = true;
        // When the object's last paragraph has no mark yet, closeBlock has to see to it before the
        // next object goes in.
        isBlockOpen_ = !style->endsWithParagraph();
    }
}
