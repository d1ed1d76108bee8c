/*
 * Leaves each conversion to CoreTool and puts the handle it returns into an owning wrapper. Where
 * such a wrapper is a temporary, it lives to the end of its statement, so its handle is good for
 * the call around it and must not be kept.
 */
#include "forms/fields/kinds/text/rich_text.h"

#include "forms/fields/appearance/text/rich_text_runs.h"
#include "forms/host/values/text.h"
#include "pellumo/api/core_tool.h"

CAgg SpansFromRichText(const FormString& richText, const CAS::Cab& defaultStyle)
{
    const CAS::Text text = richText.toText();
    CAgg spans;
    spans.setFromCab(
        CAS::Cab::own(CoreTool.richTextToSpans(text.handle(), defaultStyle.handle())).handle());
    // Callers can thus rely on runs that are split at paragraph marks, which the plain text
    // functions below do without.
    SplitRunsAtParagraphMarks(spans);
    return spans;
}

FormString RichTextFromSpans(const CAgg& spans, const CAS::Cab& defaultStyle)
{
    constexpr std::int32_t asWholeDocument = 1;
    const CAS::Cab cabinet = spans.toCab();
    const CAS::Text text = CAS::Text::own(
        CoreTool.spansToRichText(cabinet.handle(), defaultStyle.handle(), asWholeDocument));
    return FormString::fromText(text.handle());
}

// Without the spans of each paragraph: a small file may ask for millions.
FormString PlainTextFromRichText(const FormString& richText)
{
    const CAS::Text text = richText.toText();
    // No default style is given, as only the text of the spans is used.
    const CAS::Cab spans = CAS::Cab::own(CoreTool.richTextToSpans(text.handle(), nullptr));
    return FormString::fromText(CAS::Text::own(CoreTool.spansToPlainText(spans.handle())).handle());
}

FormString PlainTextFromSpans(const CAgg& spans)
{
    const CAS::Cab cabinet = spans.toCab();
    return FormString::fromText(
        CAS::Text::own(CoreTool.spansToPlainText(cabinet.handle())).handle());
}
