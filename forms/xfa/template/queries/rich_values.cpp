/*
 * Gets the markup of a field's value as one line of text, and compares two values. The getter
 * refuses plain text and values held as hashXML, then joins the lines and escapes the result. The
 * comparison goes from cheap to costly: strings where that is enough, then what kind of XHTML both
 * are recognised as, and canonical XML last.
 */
#include "forms/xfa/template/queries/rich_values.h"

#include "forms/engine/base/io/memory_stream.h"
#include "forms/engine/base/xml_text.h"
#include "forms/engine/markup/markup_attr.h"
#include "forms/engine/xml/io/xml_loader.h"
#include "forms/xfa/dom/queries/node_paths.h"
#include "forms/xfa/security/xml/xml_serializer.h"
#include "forms/xfa/template/content/ex_data.h"

namespace {

// Line feeds are blanks, but not in a run of spaces, where every blank counts.
xqString onOneLine(const xqString& markup)
{
    std::string text;
    std::string_view tag; // the last one, in front of what comes next
    for (std::string_view rest = markup.view(); !rest.empty();) {
        const bool isTag = rest.front() == '<';
        // The search starts at 1 to pass the character that opened the piece. The closing bracket
        // of a tag falls to the text behind it, so a piece has at least one character and the loop
        // ends.
        const std::size_t end = std::min(rest.find(isTag ? '>' : '<', 1), rest.size());
        const std::string_view piece = rest.substr(0, end);
        if (isTag)
            tag = piece;
        // The last tag still holds here, as its text comes right behind it. Line feeds within a
        // tag become blanks too, which keeps attributes apart.
        const bool isCounted = !isTag && tag.find("xfa-spacerun") != tag.npos;
        for (const char c : piece)
            if (c != '\n')
                text += c;
            else if (!isCounted && !text.ends_with("&#xD;")) // one line end, not two
                text += ' ';
        rest.remove_prefix(end);
    }
    return xqString(text);
}

std::string getCanonicalForm(const xqString& markup)
{
    xqFixedMemoryStreamFile stream(markup.view());
    const xqDocument document = LoadXML(stream, {.refusesReferences = true});
    return XMLSerializer(document->getDocumentElement())
        .serializeToBuffer(CanonicalMethod::exclusive);
}

}

std::optional<xqString> GetRichTextValue(const XFANode& field)
{
    if (!IsXFAKindOf(field, classFormField))
        return std::nullopt;
    auto* exData = castObject<XFAExDataImpl>(GetXFAChoice(field, XFATag::value));
    if (!exData || exData->getText(XFATag::contentType) == "text/plain"
        || GetXFATag(exData->peekOneOfChild()) == XFATag::hashXML)
        return std::nullopt;
    // The characters that make up markup are kept, as escaping them would turn the tags into text.
    return EscapeXMLText(onOneLine(exData->getValueText({.asXML = true})), XMLTextContext::content,
        {.references = "\r"_xq, .kept = "<&>'\""_xq});
}

xqString GetRichTextValueString(const XFANode& field)
{
    return GetRichTextValue(field).value_or(xqString::getEmpty());
}

bool FieldValuesEqual(const xqString& a, const xqString& b, bool isRich)
{
    // An empty value is settled here, so that the XML loader isn't given an empty document.
    if (a.isEmpty() || b.isEmpty() || !isRich)
        return a.view() == b.view();
    const xqMarkupXHTMLAttr& xhtml = GetXHTMLMarkupAttr();
    // The canonical form levels the order of attributes and the kind of quotes, which the strings
    // may differ in.
    return xhtml.recognise(a) == xhtml.recognise(b) && getCanonicalForm(a) == getCanonicalForm(b);
}
