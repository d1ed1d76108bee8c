/*
 * Turns values that a form has set by itself into one line of text and shows it to the person.
 * ListXFAValues builds that line for both of the functions that show it, and each of them stays
 * silent for an empty list. A value is flattened from rich text first, then cut to length, and
 * quoted last, so that a cut never costs the closing quote.
 */
#include "forms/document/xfa_form/mirror/value_list.h"

#include "forms/fields/kinds/text/rich_text.h"
#include "forms/host/resources/ui_strings.h"
#include "forms/util/screen/alerts.h"
#include "forms/util/screen/error_reports.h"
#include "forms/util/screen/name_notes.h"
#include "forms/util/strings/engine_strings.h"
#include "pellumo/api/direction_marks.h"
#include "pellumo/api/pelu_view.h"

namespace {

// In quotes where it could pass for the end of its entry, and for others behind that.
std::string quoteIfNeeded(std::string_view value)
{
    // An empty value is listed as the bare word empty, so a real value "empty" needs quotes to be
    // told from it.
    if (value != "empty" && value.find_first_of("()\"") == value.npos)
        return std::string{value};
    std::string quoted{'"'};
    for (const char c : value) {
        // The value say "hi" becomes "say \"hi\"", and a backslash is doubled so that it can't be
        // read as an escape.
        if (c == '"' || c == '\\')
            quoted += '\\';
        quoted += c;
    }
    return quoted + '"';
}

}

std::string ListXFAValues(const std::vector<XFAOwnValue>& values, XFAValueLength wanted)
{
    const bool isShort = wanted == XFAValueLength::short_;
    const std::size_t longestList = isShort ? 50 : 1000, longestValue = isShort ? 60 : 100'000;
    return ListInSentence(values.size(), longestList, [&](std::size_t i) {
        xqString value(values[i].value.utf8());
        if (value.view().starts_with("<?xml") || value.view().starts_with("<body"))
            value = XQStringFromFormString(
                PlainTextFromRichText(FormString::fromText(values[i].value.handle())));
        // The length is taken in code points, so no character is split: in the short form, 61 of
        // them become the first 60 and "...".
        if (const std::size_t length = value.countCodePoints(); length > longestValue)
            value.replaceCodePoints("...", longestValue, length - longestValue);
        // The pair goes first, or "\r\n" would become two spaces.
        if (isShort)
            for (const char* lineEnd : {"\r\n", "\r", "\n"})
                value.replaceAll(lineEnd, " ");
        return escapeDirectionMarks(values[i].field.utf8()) + " ("
            + (value.isEmpty() ? "empty" : quoteIfNeeded(value.view())) + ")";
    });
}

void TellXFAValues(
    PDDoc document, const std::vector<XFAOwnValue>& values, const char* messageKey, bool isWarning)
{
    if (values.empty())
        return;
    CAS::Text message = MakeUIStringTextByKey(messageKey);
    message.replaceCString("%1", CAS::Text::fromUTF8(ListXFAValues(values)));
    const ViewDoc view = PeluView.findViewDoc(document);
    isWarning ? ShowAlertWithType(view, message, true) : ShowNoteText(view, message);
}

void TellOfReplacedXFAEntries(const std::vector<XFAOwnValue>& replaced)
{
    if (!replaced.empty())
        ShowEngineAlert(xqString("This form begins with values of its own, which have replaced "
                                 "what was entered: "
                            + ListXFAValues(replaced, XFAValueLength::full) + "."),
            EngineAlert::note);
}
