/*
 * Notes what the fields hold while a document with opening scripts is being opened, and compares
 * this with what they hold once the host is idle. WatchEntriesWhileOpening stores the entries and
 * registers tellOfReplaced, which runs once, ends the watch and reports values that were replaced,
 * fields that have gone and filled fields that can't be seen. If the document is an answer that
 * was sent, the noted values are put back first. ReadEntriesBeforeData ends a running watch early,
 * before other data comes in.
 */
#include "forms/document/formdata/first_values.h"

#include "forms/document/formdata/form_reset.h"
#include "forms/document/formdata/signed_changes.h"
#include "forms/document/xfa_form/field_adaptor.h"
#include "forms/document/xfa_form/mirror/value_list.h"
#include "forms/fields/above/xfa_form.h"
#include "forms/fields/access/edit_rights.h"
#include "forms/fields/base/field.h"
#include "forms/fields/kinds/check_box/shown_value.h"
#include "forms/fields/support/damage_held_back.h"
#include "forms/fields/tree/field_tree.h"
#include "forms/host/tables/host_callback.h"
#include "forms/host/tables/host_calls.h"
#include "forms/host/values/host_time.h"
#include "forms/util/files/file_names.h"
#include "forms/util/pdf/pdf_objects.h"
#include "pellumo/api/ascii.h"
#include "pellumo/api/pd_model.h"
#include "pellumo/api/pelu_support.h"
#include "pellumo/api/pelu_view.h"

#include <algorithm>
#include <charconv>
#include <map>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

namespace {

struct Entry {
    std::string text;
    CosObj value; // of an answer that was sent
};
using Entries = std::map<std::string, Entry>; // by the names of their fields

struct WatchedForm {
    Entries entries;
    bool isSent = false;
    HostTimeRec saved;
};

std::map<PDDoc, WatchedForm>& watchedForms()
{
    // One map for the whole plug-in. An entry lives from WatchEntriesWhileOpening until
    // tellOfReplaced takes it out.
    static std::map<PDDoc, WatchedForm> forms;
    return forms;
}

bool hasOpeningScripts(PDDoc document)
{
    const CosObj catalog = Cos.getDocRoot(PDModel.getCosDoc(document));
    const CosObj names = Cos.getDictEntry(catalog, "Names"_atom);
    // Scripts that run on opening lie in the JavaScript name tree or hang on the catalog's
    // OpenAction, which needn't be a script; its mere presence is enough.
    return (IsDict(names) && Cos.dictHasKey(names, "JavaScript"_atom))
        || Cos.dictHasKey(catalog, "OpenAction"_atom);
}

Entries readEntries(PDDoc document, bool keepsValues)
{
    Entries entries;
    VisitEntries(document, [&](const FieldAdaptor& field) {
        const XFAOwnValue entry = ReadEntry(field);
        // Copied, because a script may replace the field's value before bringBack needs it.
        // Without keepsValues only the text is noted, enough for a comparison.
        const CosObj value = keepsValues ? Cos.copyObject(field.getPDField()->getEntry("V"_atom),
                                 PDModel.getCosDoc(document), true)
                                         : nullptr;
        entries.emplace(entry.field.utf8(), Entry{entry.value.utf8(), value});
    });
    return entries;
}

HostTimeRec whenSaved(PDDoc document)
{
    FileInfo file;
    // A failure to get the file's details isn't passed on, so the document opens all the same.
    tryHost([&] { GetPathOfDocument(document).getItemInfo(file); });
    return file.modificationTime;
}

HostTimeRec today()
{
    CAS::Time time;
    time.setToNow();
    return time.getRecord();
}

std::vector<int> numbersIn(std::string_view text)
{
    std::vector<int> numbers;
    const char* const end = text.data() + text.size();
    // Each run of digits becomes a number: "12.03.2024 9:05" gives 12, 3, 2024, 9 and 5. A run too
    // long for an int leaves the 0 that emplace_back added, and the search goes on after it.
    for (const char* at = text.data(); (at = std::find_if(at, end, isASCIIDigit)) != end;)
        at = std::from_chars(at, end, numbers.emplace_back()).ptr;
    return numbers;
}

// Many forms write the date each time, with or without the time. What they have written themselves
// is that of the day on which the file was saved, and any other one somebody has typed.
bool isOwnDate(std::string_view before, const HostTimeRec& saved, std::string_view now)
{
    const auto withoutDigits = [](std::string_view text) {
        std::string rest{text};
        std::erase_if(rest, isASCIIDigit);
        return rest;
    };
    const std::string rest = withoutDigits(before);
    const std::vector<int> were = numbersIn(before), are = numbersIn(now);
    constexpr std::size_t ofDate = 3;
    // Apart from the digits both texts must be alike and hold equally many numbers, at least
    // three. More than three are accepted only with a colon, the sign of a time.
    if (rest != withoutDigits(now) || were.size() != are.size() || were.size() < ofDate
        || (were.size() > ofDate && rest.find(':') == rest.npos))
        return false;
    const HostTimeRec present = today();
    // Each of the first three numbers must be the same part of both dates, in whatever order.
    // Saved on 5 March 2024 and opened on 7 April 2024, "05.03.2024" turning into "07.04.2024"
    // passes as 5 to 7, 3 to 4 and 2024 to 2024. The modulo accepts years of two digits. Numbers
    // of a time aren't compared.
    for (std::size_t i = 0; i < ofDate; ++i) {
        const auto isPart = [&](int then, int today) { return were[i] == then && are[i] == today; };
        if (!isPart(saved.day, present.day) && !isPart(saved.month, present.month)
            && !isPart(saved.year, present.year) && !isPart(saved.year % 100, present.year % 100))
            return false;
    }
    return true;
}

void bringBack(PDDoc document, const Entries& entries)
{
    for (const auto& [name, entry] : entries) {
        CPDField* const field = FindFieldByName(
            GetAllFields(document, true), FormString::fromText(CAS::Text::fromUTF8(name).handle()));
        // A field that has gone, or still has the same text, is left alone, which spares needless
        // changes to the document.
        if (!field || IsSameFieldText(entry.text, ReadEntry(FieldAdaptor{*field}).value.utf8()))
            continue;
        field->setValue(entry.value, "V"_atom);
        ShowFieldValue(*field);
    }
}

void tellOfReplaced(void* watched)
{
    // Unregistered first, so that it runs once, also when ReadEntriesBeforeData calls it directly.
    PeluView.unregisterIdleProc(hostCallback<tellOfReplaced>(), watched);
    const PDDoc document = static_cast<PDDoc>(watched);
    // Taken out of the map before anything else, so that a closed document leaves no entry behind.
    // Until the view has been found, the document serves as a mere key.
    auto [before, isSent, saved] = std::move(watchedForms()[document]);
    watchedForms().erase(document);
    if (!PeluView.findViewDoc(document)) // it was closed
        return;
    // Before the comparison, so that what has been put back successfully isn't reported as
    // replaced.
    if (isSent)
        bringBack(document, before);
    std::vector<XFAOwnValue> replaced, hidden;
    VisitDocumentFields(document, [&](const FieldAdaptor& field) {
        XFAOwnValue entry = ReadEntry(field);
        const auto known = before.find(entry.field.utf8());
        // A field that wasn't there at the start has nothing to be compared with.
        if (known == before.end())
            return true;
        // Copied before the entry is erased. What is left in the map after the walk are the fields
        // that no longer turned up.
        const std::string was = known->second.text, now = entry.value.utf8();
        before.erase(known);
        if (!now.empty() && !field.isVisible(document))
            hidden.push_back(entry);
        // In an answer that was sent, even a date that the form renews itself counts as replaced.
        if (IsSameFieldText(was, now) || (!isSent && isOwnDate(was, saved, now)))
            return true;
        // Reads like "12, now 15", or "12, now empty" for a value that was removed.
        entry.value = CAS::Text::fromUTF8(was + ", now " + (now.empty() ? "empty" : now));
        replaced.push_back(std::move(entry));
        return true;
    });
    for (const auto& [name, entry] : before) // of fields that are there no more
        replaced.push_back({CAS::Text::fromUTF8(name), CAS::Text::fromUTF8(entry.text + ", gone")});
    TellOfReplacedXFAEntries(replaced);
    TellXFAValues(document, hidden, "$$$/Dialogs/ImportData/Hidden");
}

}

void WatchEntriesWhileOpening(PDDoc document, bool isSent)
{
    // Without opening scripts nothing is expected to change the values, and XFA forms and
    // documents with a signed field aren't watched.
    if (HasXFAForm(document) || HasSignedField(document) || !hasOpeningScripts(document))
        return;
    if (Entries entries = readEntries(document, isSent); !entries.empty()) {
        watchedForms()[document] = {std::move(entries), isSent, whenSaved(document)};
        PeluView.registerIdleProc(hostCallback<tellOfReplaced>(), document, 0);
    }
}

EntriesBefore ReadEntriesBeforeData(PDDoc document)
{
    // Settles the watch while the fields still hold what the opening left in them.
    if (watchedForms().contains(document)) // or else the data would pass for the form's own values
        tellOfReplaced(document);
    return EntriesBefore{document};
}
