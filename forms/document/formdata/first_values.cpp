#include "forms/document/formdata/first_values.h"

#include "forms/document/formdata/form_reset.h"
#include "forms/document/formdata/signed_changes.h"
#include "forms/document/pageview/documents/damage_held_back.h"
#include "forms/document/xfa_form/field_adaptor.h"
#include "forms/document/xfa_form/mirror/value_list.h"
#include "forms/fields/above/xfa_form.h"
#include "forms/fields/access/edit_rights.h"
#include "forms/fields/tree/field_tree.h"
#include "forms/host/tables/host_callback.h"
#include "forms/host/tables/host_calls.h"
#include "forms/util/pdf/pdf_objects.h"
#include "pellumo/api/ascii.h"
#include "pellumo/api/pd_model.h"
#include "pellumo/api/pelu_view.h"

#include <algorithm>
#include <map>
#include <string>
#include <utility>

namespace {

struct Entry {
    std::string text;
    CosObj value; // of an answer that was sent
};
using Entries = std::map<std::string, Entry>; // by the names of their fields

struct WatchedForm {
    Entries entries;
    bool isSent = false;
};

std::map<PDDoc, WatchedForm>& watchedForms()
{
    static std::map<PDDoc, WatchedForm> forms;
    return forms;
}

bool hasOpeningScripts(PDDoc document)
{
    const CosObj catalog = Cos.getDocRoot(PDModel.getCosDoc(document));
    const CosObj names = Cos.getDictEntry(catalog, "Names"_atom);
    return (IsDict(names) && Cos.dictHasKey(names, "JavaScript"_atom))
        || Cos.dictHasKey(catalog, "OpenAction"_atom);
}

Entries readEntries(PDDoc document, bool keepsValues)
{
    Entries entries;
    CPDFieldTree* const fields = GetAllFields(document, true);
    if (!fields)
        return entries;
    const DamageHeldBack damage{*fields}; // which is told to whoever fills it in
    VisitDocumentFields(document, [&](const FieldAdaptor& field) {
        if (field.isFilled() && !field.isCalculated() && !field.isReadOnly()
            && field.getKind() != FieldAdaptor::Kind::signature && field.isVisible(document)) {
            const XFAOwnValue entry = ReadEntry(field);
            const CosObj value = keepsValues
                ? Cos.copyObject(
                    field.getPDField()->getEntry("V"_atom), PDModel.getCosDoc(document), true)
                : nullptr;
            entries.emplace(entry.field.utf8(), Entry{entry.value.utf8(), value});
        }
        return true;
    });
    return entries;
}

// As "31.12.2026" is to "30.12.2026": many forms write the date or the time each time.
bool isLaterDate(std::string_view before, std::string_view now)
{
    const auto withoutDigits = [](std::string_view text) {
        std::string rest{text};
        std::erase_if(rest, isASCIIDigit);
        return rest;
    };
    const std::string rest = withoutDigits(before);
    const auto isSeparator
        = [](char c) { return std::string_view{"./-"}.find(c) != std::string_view::npos; };
    return rest == withoutDigits(now)
        && (rest.find(':') != rest.npos || std::ranges::count_if(rest, isSeparator) > 1);
}

void bringBack(PDDoc document, const Entries& entries)
{
    for (const auto& [name, entry] : entries) {
        CPDField* const field = FindFieldByName(
            GetAllFields(document, true), FormString::fromText(CAS::Text::fromUTF8(name).handle()));
        if (field && !IsSameFieldText(entry.text, ReadEntry(FieldAdaptor{*field}).value.utf8()))
            field->setValue(entry.value, "V"_atom);
    }
}

void tellOfReplaced(void* watched)
{
    PeluView.unregisterIdleProc(hostCallback<tellOfReplaced>(), watched);
    const PDDoc document = static_cast<PDDoc>(watched);
    const auto [before, isSent] = std::move(watchedForms()[document]);
    watchedForms().erase(document);
    if (!PeluView.findViewDoc(document)) // it was closed
        return;
    if (isSent)
        bringBack(document, before);
    std::vector<XFAOwnValue> replaced;
    VisitDocumentFields(document, [&](const FieldAdaptor& field) {
        XFAOwnValue entry = ReadEntry(field);
        const auto known = before.find(entry.field.utf8());
        if (known == before.end())
            return true;
        const std::string &was = known->second.text, now = entry.value.utf8();
        if (IsSameFieldText(was, now) || (!isSent && isLaterDate(was, now)))
            return true;
        entry.value = CAS::Text::fromUTF8(was + ", now " + (now.empty() ? "empty" : now));
        replaced.push_back(std::move(entry));
        return true;
    });
    TellOfReplacedXFAEntries(replaced);
}

}

void WatchEntriesWhileOpening(PDDoc document, bool isSent)
{
    if (HasXFAForm(document) || HasSignedField(document) || !hasOpeningScripts(document))
        return;
    if (Entries entries = readEntries(document, isSent); !entries.empty()) {
        watchedForms()[document] = {std::move(entries), isSent};
        PeluView.registerIdleProc(hostCallback<tellOfReplaced>(), document, 0);
    }
}
