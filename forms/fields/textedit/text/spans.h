#pragma once

#include "forms/engine/text/model/range.h"
#include "forms/util/values/cagg.h"

// Rich text outside the engine: an array of spans, each a dictionary with the text of a run and
// what it looks like. Spans know no links and no lists.

CAgg WriteSpan(const xqTextRange& run);
void ReadSpan(const CAgg& span, xqTextAttr& attr);

// The empty value for an empty text, unless there must be a span.
CAgg StreamToSpans(xqTextStream& stream, bool alwaysOneSpan = false);
// In place of its text, whose common attributes fill what the spans leave open. Nothing happens for
// a value that is no array.
void FillStreamFromSpans(const CAgg& spans, xqTextStream& stream);

CAgg GetPasteboardRichText(); // empty without any
