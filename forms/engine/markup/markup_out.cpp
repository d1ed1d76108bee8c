/*
 * Has a nested stream write the clamped span straight into this writer, leaving the attribute
 * argument unused.
 */
#include "forms/engine/markup/markup_out.h"

#include "forms/engine/text/styles/nested_stream.h"

void xqMarkupOut::insertRange(const xqTextNestedStream& source, std::size_t start,
    std::size_t length, bool fieldsAsText, const xqTextAttr*)
{
    source.clampSpan(start, length);
    source.writeSpan(start, start + length, *this, nullptr, false, fieldsAsText);
}
