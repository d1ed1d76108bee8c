/*
 * Moves rich text into and out of a text that is being edited. A string that comes in is sorted by
 * its markup: the engine's reader takes what it recognises, the host's parser takes what carries
 * the host's envelope or a body without namespace, and the rest goes in as plain text. On the way
 * out the engine writes the stream as markup. The reader for pasted text adjusts line breaks and
 * base attributes before it hands them to the engine's reader.
 */
#include "forms/fields/textedit/text/xhtml.h"

#include "forms/engine/base/exceptions.h"
#include "forms/engine/markup/markup_attr.h"
#include "forms/engine/markup/xhtml_out.h"
#include "forms/engine/text/display/text_context.h"
#include "forms/fields/appearance/fonts/document/pelu_font_service.h"
#include "forms/fields/textedit/text/link_style.h"
#include "forms/fields/textedit/text/text_handler.h"
#include "forms/host/tables/host_calls.h"
#include "forms/host/values/cab.h"
#include "forms/util/strings/engine_strings.h"
#include "forms/util/values/cagg.h"

namespace {

// Rich text that the engine would show with its tags.
bool hasBodyWithoutNamespace(xqString text)
{
    const std::string_view start = text.trimLeadingSpace().view();
    // Without an XML declaration the body tag has to come first, so plain text that merely
    // mentions it further on stays plain.
    return start.starts_with("<body") || (start.starts_with("<?xml") && text.find("<body"));
}

}

bool HasHostRichTextEnvelope(const xqString& text)
{
    // Both marks are required, in either case of letters; one alone leaves the text to the engine.
    return text.findNoCase("xfa:spec=\"2.0.2\"") && text.findNoCase("xfa:APIVersion=\"Pellumo:");
}

void PeluTextHandler::setText(const xqString& text)
{
    const bool isMarkup = GetXHTMLMarkupAttr().recognise(text);
    // Which test applies depends on the engine's verdict: recognised markup goes to the host only
    // with the envelope, unrecognised text only with a bare body.
    if (isMarkup ? HasHostRichTextEnvelope(text) : hasBodyWithoutNamespace(text))
        return setHostRichText(text);
    if (!isMarkup)
        return setPlainText(text);

    xqStyleSheet& styles = stream_->ensureContext().getStyleSheet();
    if (fontService_)
        styles.setPredefinedStyle(StyleKind::anchor, piStyleAnchor(fontService_->getDocument()));
    xqMarkupXHTMLIn reader(text, nullptr, &baseAttr_);
    reader.setStyleSheet(&styles);
    replaceContent([&] { wholeText().replaceWithMarkup(reader); });
}

// What the host can't read leaves the text as it is.
void PeluTextHandler::setHostRichText(const xqString& text)
{
    tryHost([&] {
        // Stays alive until the spans have been set, as they are filled from its handle.
        const CAS::Cab parsed = CAS::Cab::own(
            CoreTool.richTextToSpans(NewASTextFromXQString(text).handle(), nullptr));
        CAgg spans;
        spans.setFromCab(parsed.handle());
        setSpans(spans);
    });
}

xqString PeluTextHandler::getXHTML(MeasureUnit unit) const
{
    xqMarkupXHTMLOut writer(nullptr, unit, &baseAttr_, true);
    stream_->writeMarkup(writer);
    return writer.getResult();
}

PeluTextXHTMLIn::PeluTextXHTMLIn(
    const xqString& source, const xqTextAttr* baseAttr, bool isPlainPaste)
    : xqMarkupXHTMLIn(source, nullptr, baseAttr)
    , isPlainPaste_(isPlainPaste)
{
}

void PeluTextXHTMLIn::insertText(const xqString& text)
{
    // The text is const, so a copy is changed: "a\nb" reaches the engine as "a\rb".
    xqMarkupXHTMLIn::insertText(xqString(text).replaceAll("\n", "\r"));
}

void PeluTextXHTMLIn::setBaseTextAttr(const xqTextAttr& given)
{
    using Attr = xqTextAttr;
    Attr attr = given;
    if (isPlainPaste_) {
        if (attr.hasVerticalAlign())
            attr.setVerticalAlign(Attr::VerticalAlign::top);
        // Compares by the order of the enum: radix and what follows it become left, what stands
        // before it stays.
        if (attr.hasHorizontalAlign() && attr.getHorizontalAlign() >= Attr::HorizontalAlign::radix)
            attr.setHorizontalAlign(Attr::HorizontalAlign::left);
        // From here on attributes are marked as absent, not given a neutral value.
        attr.setOverlinePresent(false);
        attr.setBackgroundColourPresent(false);
        attr.setShadeValuePresent(false);
        attr.setShadeScalePresent(false);
        attr.setStylePresent(false);
        attr.setTabsPresent(false);
        for (const auto id : {Attr::LineHeight, Attr::MarginLeft, Attr::MarginRight,
                 Attr::RadixOffset, Attr::TextIndent, Attr::SpaceBefore, Attr::SpaceAfter})
            attr.setMeasurePresent(id, false);
        attr.setEnumPresent(Attr::RadixChar, false);
    }
    // Outside the branch, so it holds for both kinds of paste.
    attr.setFlag(Attr::BackgroundFlag, true);
    xqMarkupXHTMLIn::setBaseTextAttr(attr);
}
