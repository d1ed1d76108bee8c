#pragma once

#include "forms/host/values/cab.h"
#include "forms/util/strings/form_string.h"
#include "forms/util/values/cagg.h"

// Rich text between its two forms: XHTML, as files hold it, and an array of spans, each a
// dictionary with its "text" and its attributes. What the default style says already, no span
// repeats.

// Text without markup is one span.
CAgg SpansFromRichText(const FormString& richText, const CAS::Cab& defaultStyle);
FormString RichTextFromSpans(const CAgg& spans, const CAS::Cab& defaultStyle);
FormString PlainTextFromSpans(const CAgg& spans);
FormString PlainTextFromRichText(const FormString& richText);
