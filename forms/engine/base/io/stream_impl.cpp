/*
 * Gives a stream layer its pass-through behaviour: calls go to the wrapped layer, with positions
 * shifted so that 0 is where that layer stood when attach was called, which must come before any
 * other call here.
 */
#include "forms/engine/base/io/stream_impl.h"

#include "forms/engine/base/engine_error_ids.h"
#include "forms/engine/base/exceptions.h"

bool xqStreamFileTransformer::isAtEnd()
{
    return wrapped_->isAtEnd();
}

void xqStreamFileTransformer::setSize(const xqStreamPos& size)
{
    wrapped_->setSize(size);
}

void xqStreamFileTransformer::flush()
{
    wrapped_->flush();
}

std::int64_t xqStreamFileTransformer::tell()
{
    return wrapped_->tell() - attachedAt_;
}

void xqStreamFileTransformer::seek(const xqStreamPos& position)
{
    xqStreamPos target = position;
    // The wrapped layer works out current and end by itself; only offsets from the start need the
    // shift.
    if (target.origin == xqStreamPos::Origin::start)
        target.offset += attachedAt_;
    wrapped_->seek(target);
}

void xqStreamFileTransformer::attach(xqStreamFileTransformer* wrapped)
{
    if (!wrapped)
        ThrowEngineError(EngineError::internal);
    wrapped_ = wrapped;
    attachedAt_ = wrapped->tell();
}
