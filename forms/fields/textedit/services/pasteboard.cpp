/*
 * Carries the text of a field to and from the general pasteboard. Reading into a stream takes the
 * plug-in's own XHTML first and falls back on the rich text that the host reads into a cabinet,
 * which becomes spans and then stream content. Writing starts from the stream and puts a plain
 * string, then XHTML, then RTF that the host makes from spans.
 */
#include "forms/fields/textedit/services/pasteboard.h"

#include "forms/engine/markup/xhtml_out.h"
#include "forms/engine/text/styles/styles.h"
#include "forms/fields/textedit/text/spans.h"
#include "forms/fields/textedit/text/xhtml.h"
#include "forms/host/values/cab.h"
#include "pellumo/api/pelu_view_user_interface.h"
#include "system/pasteboard.h"

bool PasteboardHasText(bool richAllowed)
{
    const os::Pasteboard& pasteboard = os::generalPasteboard();
    return (richAllowed && pasteboard.offers(ownPasteboardFlavour))
        || pasteboard.offers(os::stringFlavour);
}

bool ReadFormPasteboard(xqTextStream& stream, const xqTextAttr* base, bool plainPaste)
{
    if (const auto xhtml = os::generalPasteboard().get(ownPasteboardFlavour)) {
        PeluTextXHTMLIn reader(xqString(*xhtml), base, plainPaste);
        const auto sheet = makeRef<xqStyleSheet>();
        // Under plainPaste the reader is left without a style sheet. The sheet is made outside the
        // condition so that the raw pointer stays good through replaceWithMarkup.
        if (!plainPaste)
            reader.setStyleSheet(sheet.get());
        stream.replaceWithMarkup(reader);
        return true;
    }
    const CAS::Cab cabinet = CAS::Cab::create();
    PeluViewUserInterface.readPasteboardRichText(cabinet.handle());
    CAgg spans;
    spans.setFromCab(cabinet.handle());
    if (spans.asArray().empty())
        return false;
    FillStreamFromSpans(spans, stream);
    return true;
}

bool ReadPasteboardString(CAS::Text& text)
{
    const auto string = os::generalPasteboard().get(os::stringFlavour);
    // Without a string the caller's text stays as it was; an empty string still answers true.
    if (string)
        text.setFromUTF8(*string);
    return string.has_value();
}

void WriteFormPasteboard(xqTextStream& stream, bool clearFirst)
{
    os::Pasteboard& pasteboard = os::generalPasteboard();
    if (clearFirst)
        pasteboard.clear();
    if (stream.isEmpty())
        return;
    // Line feeds and paragraph separators both leave as carriage returns: "a\nb" is put as "a\rb".
    if (xqString text = stream.getPlainText(); !text.isEmpty())
        pasteboard.put(
            os::stringFlavour, text.replaceAll("\n", "\r").replaceAll("\u2029", "\r").c_str());

    xqMarkupXHTMLOut writer;
    stream.writeMarkup(writer);
    // The closing null is part of the data that is put.
    pasteboard.put(ownPasteboardFlavour, std::string{writer.getResult().view()} + '\0');

    if (const CAgg spans = StreamToSpans(stream); spans.getType() != CAgg::Type::Empty) {
        const HostMemory<char> rtf{
            PeluViewUserInterface.newAttributedStringFromRichValue(spans.toCab().handle())};
        pasteboard.put(os::rtfFlavour, rtf.get());
    }
}

void WritePasteboardString(const CAS::Text& text, bool clearFirst)
{
    if (clearFirst)
        os::generalPasteboard().clear();
    os::generalPasteboard().put(os::stringFlavour, text.utf8());
}
