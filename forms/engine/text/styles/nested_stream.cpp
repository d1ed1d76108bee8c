/*
 * Connects a held stream to its parent through the holder, which supplies both the parent and the
 * index there. Changes climb from child to parent along that path, their indices shifted on the
 * way. The rest settles how two styles nest and when field descriptions count as equal or changed.
 */
#include "forms/engine/text/model/edit.h"
#include "forms/engine/text/styles/holders.h"

xqTextChildStream::xqTextChildStream(
    const xqTextChildStream& source, std::size_t from, std::size_t to)
    : xqTextRefCounted()
    , xqTextStream()
{
    setLegacy(source.getLegacy());
    setServices(source.getServices());
    TextEdit::fill(*this, TextEdit::cloneSpan(source, from, to));
}

xqTextStream* xqTextChildStream::getParentStream() const
{
    return holder_ ? holder_->getStream() : nullptr;
}

const xqTextPosnBase* xqTextChildStream::getParentPosn() const
{
    xqTextStream* const parent = getParentStream();
    if (!parent)
        return nullptr;
    // The result points to this one member, which the next call writes again, so a caller that
    // wants to keep the place must copy it.
    parentPosn_.attachAt(parent, holder_->getIndex());
    return &parentPosn_;
}

bool xqTextNestedStream::holdsParagraphs() const
{
    return getDisplayKind() != DisplayKind::none && getDisplayKind() != DisplayKind::inlineText;
}

void xqTextNestedStream::notifyChange(
    unsigned flags, bool isInsert, std::size_t index, std::size_t count)
{
    xqTextStream::notifyChange(flags | TextNotify::noDisplay, isInsert, index, count);
    if (!getHolder())
        return;
    // The holder's count is brought up to date before the parent hears of the change. A change at
    // 2 in a child held at 5 reaches the parent as 7.
    static_cast<xqTextStrNestedStream*>(getHolder())->updateCount();
    if (xqTextStream* parent = getParentStream())
        parent->notifyChange(flags, isInsert, getHolder()->getIndex() + index, count);
}

StyleRelation CompareStyles(const xqTextNestedStream* a, const xqTextNestedStream* b)
{
    using enum StyleRelation;
    if (!a || !b)
        return noOpinion;
    if (const StyleRelation relation = a->compareStyle(*b); relation != noOpinion)
        return relation;
    // Only the lopsided answers turn round; the others read alike from both sides.
    switch (const StyleRelation relation = b->compareStyle(*a)) {
    case inside:
        return outside;
    case outside:
        return inside;
    case mustBeInside:
        return apart;
    case apart:
        return mustBeInside;
    default:
        return relation;
    }
}

void xqTextFieldInfo::setReserveSpace(const xqMeasurement& space)
{
    if (reserveSpace_ == space)
        return;
    reserveSpace_ = space;
    onInfoChanged();
}

bool xqTextFieldInfo::equalsInfo(const xqTextFieldInfo& other) const
{
    // Differences in case alone do not make two `embed` values unequal.
    return reserveSpace_ == other.reserveSpace_ && embedMode == other.embedMode
        && embedType == other.embedType && access == other.access
        && embed.compareNoCase(other.embed) == 0;
}

bool xqTextField::equals(const xqTextField& other) const
{
    return equalsInfo(other) && isEqual(other);
}
