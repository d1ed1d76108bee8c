/*
 * Lets a stream stand inside another as a single item. The holder and its stream point at each
 * other, and calls on the item are passed on with positions translated from the outer stream to
 * the held one. Display sends the held items to the line builder between boundaries that mark
 * where the outer text goes in and out. Styles are also told when they enter a text and when their
 * item dies.
 */
#include "forms/engine/text/styles/holders.h"

#include "forms/engine/text/display/line/line_builder.h"

namespace {

// What a field shows brings its own look, but stands in the paragraph of the text around it.
class ParagraphAround {
public:
    ParagraphAround(xqTextDispLineBuilder& builder, const xqTextStrStreamHolder& holder)
        : builder_(builder)
    {
        const xqTextAttr* const around = holder.getStoredAttr();
        if (!holder.is(TextItemKind::field) || !around || !around->hasParagraphAttrs())
            return;
        // The reset works on a copy, since the item still needs its stored attributes unchanged.
        const xqRef<xqTextAttr> attr = new xqTextAttr(*around);
        attr->reset(true, holder.getStream()->getLegacy().has(xqTextLegacy::characterLineHeight));
        before_ = builder_.setOverrideAttr(attr.get());
        isSet_ = true;
    }
    ~ParagraphAround()
    {
        // Testing isSet_ rather than before_ means that a null override from before is put back as
        // well. Nested fields restore theirs in reverse order, as the scopes end.
        if (isSet_)
            builder_.setOverrideAttr(before_.get());
    }
    ParagraphAround(const ParagraphAround&) = delete;

private:
    xqTextDispLineBuilder& builder_;
    xqTextAttrRef before_;
    bool isSet_ = false;
};

}

xqTextStrStreamHolder::xqTextStrStreamHolder(
    TextItemKind kind, std::size_t count, xqRef<xqTextChildStream> held, xqTextAttrRef attr)
    : xqTextStrItem(kind, count, std::move(attr))
    , held_(std::move(held))
{
    held_->holder_ = this;
}

xqTextStrStreamHolder::~xqTextStrStreamHolder()
{
    // Others may still hold a reference to the stream, so it must not keep a pointer to a dead
    // item.
    held_->holder_ = nullptr;
}

void xqTextStrStreamHolder::setServices(const xqTextServicePair& services)
{
    xqTextServicePair own = services;
    // A font service from the caller wins; the one in the stored attributes just fills a gap.
    if (!own.fontService && getStoredAttr())
        own.fontService = getStoredAttr()->getFontService();
    held_->setServices(own);
}

bool xqTextStrStreamHolder::findHardBreak(
    std::size_t offset, std::size_t& distance, xqTextPosnBase& out) const
{
    // A field that keeps room adds one to the distance, for the reserve that stands in the line in
    // its place.
    distance += held_->findOwnHardBreak(xqTextPosnBase(held_.get(), offset), out) + keepsRoom();
    // False means that the search ran to the end of the held stream: with 5 characters, a result
    // at 5 is no break, but one at 3 is. A result in another stream counts as found.
    return out.getStream() != held_.get() || out.getIndex() < held_->getCharCount();
}

bool xqTextStrStreamHolder::addToDisplay(
    const xqTextPosnBase& from, const xqTextPosnBase& to, xqTextDispLineBuilder& builder) const
{
    const std::size_t start = getIndex();
    const auto mapInside = [&](const xqTextPosnBase& position) {
        if (position.getStream() != getStream())
            return position;
        const std::size_t offset = position.getIndex() - start;
        // For a style at index 4 with a count of 3, outer position 6 becomes 2 and 7 becomes
        // textEnd. A field counts 1 however long its stream is, so its far side can't be given as
        // an offset. Positions in the outer stream must not lie before the item, as the
        // subtraction is unsigned.
        return xqTextPosnBase(held_.get(), offset == getCount() ? textEnd : offset);
    };

    builder.setAttr(getStoredAttr());
    const ParagraphAround paragraph(builder, *this);
    // When the start already lies deeper, the line begins inside the item and no entry boundary is
    // added.
    if (from.getStream() == getStream()) {
        // The place before a field is not in it, and belongs to the line that the field begins.
        if (is(TextItemKind::field))
            builder.addNestedBoundary(from);
        builder.addNestedBoundary(mapInside(from));
    }
    if (keepsRoom()) {
        builder.setObjectMark(true);
        builder.addReserve(getField()->getReserveSpace());
        builder.setObjectMark(false);
    } else if (!held_->addOwnItems(mapInside(from), mapInside(to), builder)) {
        // The builder took no more, so the closing boundary is left out and the caller is told to
        // stop; the paragraph override is still undone on the way out.
        return false;
    }
    builder.addNestedBoundary(xqTextPosnBase(getStream(), start + getCount()));
    return true;
}

xqTextStrField::xqTextStrField(const xqTextField& model, xqTextAttrRef attr)
    : xqTextStrStreamHolder(TextItemKind::field, 1, model.clone(), std::move(attr))
{
}

bool xqTextStrField::isEqual(const xqTextStrItem& other) const
{
    const xqTextField& field = *other.getField();
    // The classes are compared first because equals expects a field of the same class. The other
    // item must be a field too.
    return getField()->getClassId() == field.getClassId() && getField()->equals(field);
}

xqRef<xqTextStrItem> xqTextStrField::cloneRange(std::size_t, std::size_t) const
{
    return new xqTextStrField(*getField(), getStoredAttr());
}

void xqTextStrField::write(
    xqTextMarkupBase& sink, std::size_t, std::size_t, bool fieldsAsText) const
{
    if (fieldsAsText)
        getField()->writeMarkup(sink, nullptr, true, true);
    else
        sink.insertField(*getField());
}

xqTextStrNestedStream::xqTextStrNestedStream(
    const xqRef<xqTextNestedStream>& style, xqTextAttrRef attr, xqTextAttrRef styleAttr)
    : xqTextStrStreamHolder(TextItemKind::nested, style->getCharCount(), style, std::move(attr))
    , styleAttr_(std::move(styleAttr))
{
}

xqTextStrNestedStream::~xqTextStrNestedStream()
{
    // A clone that never entered a text gets no onDetach. This runs before the base destructor, so
    // the style still knows its item during the call.
    if (wasPlaced_)
        getNestedStream()->onDetach();
}

TextItemKind xqTextStrNestedStream::getKind(std::size_t offset, char32_t& character) const
{
    const xqTextStrItem& item = getHeldStream()->findItem(offset);
    return item.getKind(offset, character);
}

const xqTextAttr* xqTextStrNestedStream::getAttr() const
{
    return styleAttr_ ? styleAttr_.get() : getStoredAttr();
}

bool xqTextStrNestedStream::isEqual(const xqTextStrItem& other) const
{
    return getHeldStream()->isEqual(*other.getHeldStream());
}

bool xqTextStrNestedStream::sameAttrs(const xqTextStrItem& other) const
{
    // Compares the styles and not their contents, which is what decides whether two neighbours
    // should be one item.
    return other.getNestedStream() && getNestedStream()->equalsStyle(*other.getNestedStream());
}

xqRef<xqTextStrItem> xqTextStrNestedStream::cloneRange(std::size_t from, std::size_t count) const
{
    // The copy shares both attribute objects but starts as not placed, so it gets an onAttach of
    // its own.
    return new xqTextStrNestedStream(
        getNestedStream()->cloneRange(from, from + count), getStoredAttr(), styleAttr_);
}

void xqTextStrNestedStream::setServices(const xqTextServicePair& services)
{
    if (styleAttr_ && styleAttr_->getServices() != services)
        styleAttr_ = new xqTextAttr(*styleAttr_, services);
    xqTextStrStreamHolder::setServices(services);
}

void xqTextStrNestedStream::onPlaced()
{
    // Repeated placing calls onAttach just once.
    if (!std::exchange(wasPlaced_, true))
        getNestedStream()->onAttach();
}

void xqTextStrNestedStream::write(
    xqTextMarkupBase& sink, std::size_t from, std::size_t count, bool fieldsAsText) const
{
    sink.insertRange(*getNestedStream(), from, count, fieldsAsText, styleAttr_.get());
}
