#include "forms/engine/markup/markup_in.h"

void xqMarkupIn::attach(xqTextMarkupBase& receiver, const xqTextServicePair* services)
{
    legacy_ = receiver.getLegacy() ? *receiver.getLegacy() : xqTextLegacy();
    applied_.init(false);
    pending_.init(false);
    receiver_ = &receiver;
    if (services)
        services_ = *services;
}

void xqMarkupIn::insertText(const xqString& text)
{
    if (text.isEmpty())
        return;
    flush(true);
    receiver_->insertText(text);
    atStart_ = false;
}

void xqMarkupIn::setBaseTextAttr(const xqTextAttr& attr)
{
    pending_.applyChanges(attr);
}

void xqMarkupIn::flush(bool force)
{
    if (!pendingChars_.empty() && (force || !pending_.isEmpty())) {
        receiver_->insertText(xqString(std::exchange(pendingChars_, {})));
        atStart_ = false;
    }
    if (pending_.isEmpty())
        return;
    xqTextAttr changes;
    applied_.applyChanges(pending_, &changes);
    pending_.init(false);
    if (!changes.isEmpty())
        receiver_->applyAttr(changes);
}

void xqMarkupIn::insertParagraph()
{
    // Characters that still wait belong before the mark.
    if (!atStart_ || !pendingChars_.empty() || receiver_->forceParagraph()) {
        flush(true);
        receiver_->insertParagraph();
    }
    atStart_ = false;
}

void xqMarkupIn::insertField(const xqTextField& field)
{
    flush(true);
    receiver_->insertField(field);
    atStart_ = atStart_ && legacy_.has(xqTextLegacy::fieldKeepsStart);
}

void xqMarkupIn::insertRange(
    const xqTextNestedStream& style, std::size_t start, std::size_t count, const xqTextAttr* attr)
{
    flush(true);
    receiver_->insertRange(style, start, count, false, attr);
    atStart_ = false;
}
