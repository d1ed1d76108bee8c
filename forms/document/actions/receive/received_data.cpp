#include "forms/document/actions/receive/received_data.h"

#include "forms/document/formdata/export/field_selection.h"
#include "forms/document/formdata/import/fdf_import.h"
#include "forms/document/xfa_form/mirror/value_list.h"
#include "forms/fields/base/field.h"
#include "forms/fields/support/told_value.h"
#include "forms/fields/tree/doc_script_state.h"
#include "forms/fields/tree/field_tree.h"
#include "forms/host/dialogkit/alert_boxes.h"
#include "forms/host/resources/ui_string_ids.h"
#include "forms/host/resources/ui_strings.h"
#include "forms/host/tables/atoms.h"
#include "forms/host/tables/host_calls.h"
#include "forms/util/screen/alerts.h"
#include "pellumo/api/errors.h"
#include "pellumo/api/eshft.h"
#include "pellumo/api/form_flags.h"
#include "pellumo/api/xfa.h"
#include "system/work_limit.h"

SharedFDF OpenReceivedFDF(const CAS::Path& path, DataFormat format)
{
    if (format == formatFDF)
        return OpenFDFFile(path);
    return OwnedFDF{XFA.convertXMLFileToPDFTree(path.fileSystem(), path.handle())};
}

bool AnnounceReceivedFDF(CosDoc data)
{
    PDDoc named = nullptr;
    return BroadcastFDFWillImport(false, named, data).mayImport;
}

void ReportDataNotHandled(ViewDoc view)
{
    CAVAlert{view}.runWithMessageId(CAVAlert::error, AlertRecord::ok, IDS_ERROR_SUBMIT_FAILED);
}

EntriesBeforeAnswer::EntriesBeforeAnswer(PDDoc document)
    : document_{document}
{
    if (!HasFieldsWithValues(document)) {
        ofLiveForm_.emplace(document);
        return;
    }
    if (CPDFieldTree* const fields = GetAllFields(document, true))
        fields->forEachField(true, [&](CPDField* field) {
            // To ask a rich text for its value may run scripts.
            if (!(field->getFlags() & (flagReadOnly | flagRichText))
                && field->getType() != "Button"_atom && field->getType() != "Sig"_atom)
                if (CAS::Text value = GetToldValue(*field);
                    !value.isEmpty() && value.utf8() != "Off")
                    entries_.emplace_back(field->getFullName(), std::move(value));
            return true;
        });
}

void EntriesBeforeAnswer::tellOfReplaced() const
{
    constexpr const char* message = "$$$/Dialogs/ImportData/AnswerReplaced";
    if (ofLiveForm_)
        return ofLiveForm_->tellOfReplaced(message);
    std::vector<XFAOwnValue> replaced;
    CPDFieldTree* const fields = GetAllFields(document_, true);
    for (const auto& [name, before] : entries_) {
        CPDField* const field = FindFieldByName(fields, name);
        const CAS::Text now = field ? GetToldValue(*field) : before;
        if (now.compare(before) != 0)
            replaced.push_back({name.toText(),
                CAS::Text::fromUTF8(
                    before.utf8() + ", now " + (now.isEmpty() ? "empty" : now.utf8()))});
    }
    TellXFAValues(document_, replaced, message);
}

std::int32_t TakeAnswer(const std::function<void()>& take)
{
    const os::WorkLimit limit;
    ESHFT.beginAnswerOfStranger();
    const std::int32_t error = tryHost(take);
    if (ESHFT.endAnswerOfStranger())
        ShowAlertText(nullptr, MakeUIStringTextByKey("$$$/Dialogs/ImportData/Stopped"));
    return error || !limit.isPassed() ? error : errOutOfMemory;
}
