#include "forms/document/datafiles/data_errors.h"
#include "forms/document/datafiles/data_file_dialogs.h"
#include "forms/document/formdata/data_commands.h"
#include "forms/document/formdata/form_reset.h"
#include "forms/document/formdata/tab_text.h"
#include "forms/document/pageview/annot_focus.h"
#include "forms/document/scripts/objects/doc/data_arguments.h"
#include "forms/document/scripts/objects/doc/doc_methods.h"
#include "forms/document/scripts/objects/script_paths.h"
#include "forms/fields/dialogs/dialogs.h"
#include "forms/fields/undo/value_steps.h"
#include "forms/host/tables/host_calls.h"
#include "pellumo/api/forms.h"
#include "pellumo/api/pd_model.h"
#include "pellumo/api/pelu_support.h"
#include "pellumo/api/pelu_view.h"

#include <algorithm>
#include <optional>

// Values that come from outside the fields: their defaults, and files.

namespace {

// The script is told the host's message. An error without one is taken for a refusal.
void failOnHostError(std::int32_t error)
{
    if (!error)
        return;
    const CAS::Text message;
    PeluSupport.getErrorText(error, message.handle());
    FailScriptCall(
        message.isEmpty() ? ScriptError::notAllowed : ScriptError::failed, message.utf8());
}

void requireFileAccess(const ScriptCall& call, const CAS::Text& name)
{
    if (!ESHFT.checkURLAccess(call.document(), URLAccess::file, name.handle(), true, true))
        FailScriptCall(ScriptError::notAllowed);
}

constexpr std::uint32_t xmlFormats = formatXDP | formatXFD | formatXML;

void importFile(const ScriptCall& call, std::uint32_t format)
{
    FormString name;
    call.parse({{"cPath", name}});
    if (!call.isTrusted()) {
        if (!call.isPermitted(permissionForm, importDataOperation))
            call.requirePermission(permissionAnnotation, importDataOperation);
        if (name && format == xmlFormats)
            call.requireBatchOrConsole();
    }

    CAS::Path path = ResolveScriptPath(call.document(), name);
    const ImportedBy by = path.hasPath() ? ImportedBy::script : ImportedBy::person;
    if (path.hasPath())
        requireFileAccess(call, path.getNameAsText(CAS::PathName::deviceIndependentText));
    else
        path = OpenFormDataDialog(call.findView(), format);
    if (!path.hasPath() || !format)
        return;

    const ViewDoc view = call.findView();
    const PDDoc document = call.document();
    if (format == formatFDF)
        ImportFDFFile(view, document, path, by);
    else if (format == formatXFDF)
        ImportXFDFFile(view, document, path, by);
    else
        failOnHostError(tryHost([&] { ImportXMLDataFile(view, document, path, by); }));
}

enum TextImport : std::int32_t {
    imported = 0,
    noFileChosen = 1,
    noRowChosen = 2,
    cellsLeftOver = 3,
    noPath = -1,
    noTable = -2,
    noSuchRow = -3,
};

TextImport importRow(const ScriptCall& call, const CAS::Path& path, std::optional<int> dataRow)
{
    const auto rows = ReadTabTextFile(path);
    if (!rows || rows->size() < 2)
        return noTable;
    std::int64_t row = dataRow.value_or(0) + std::int64_t{1}; // behind that of the names
    if (!dataRow) {
        call.view();
        const auto chosen = RunImportTextDialog(*rows);
        if (!chosen)
            return noRowChosen;
        row = static_cast<std::int64_t>(*chosen);
    }
    if (row <= 0 || row >= std::ssize(*rows))
        return noSuchRow;
    const std::size_t cells = std::min(rows->front().size(), (*rows)[row].size());
    const ValueStep step{call.findView(), ValueStep::command};
    ImportMisfits misfits;
    const std::size_t taken = ImportTabTextRow(call.document(), *rows, row, misfits);
    misfits.tell(call.findView(), ImportedBy::script);
    return taken == cells ? imported : cellsLeftOver;
}

TextImport importText(const ScriptCall& call, const FormString& name, std::optional<int> dataRow)
{
    if (!name) {
        std::uint32_t format = formatTabText;
        const CAS::Path path = OpenFormDataDialog(call.findView(), format);
        return path.hasPath() && format ? importRow(call, path, dataRow) : noFileChosen;
    }
    call.requireBatchOrConsole();
    const CAS::Path path = ResolveScriptPath(call.document(), name, PathBase::anyFile);
    if (!path.hasPath())
        return noPath;
    requireFileAccess(call, name.toText());
    return importRow(call, path, dataRow);
}

}

void DocMethods::resetForm(ScriptCall& call)
{
    ScriptValue argument = nullptr;
    call.parse({{"aFields", argument}});
    if (!ESHFT.getObjectDoc(call.object()))
        FailScriptCall(ScriptError::refusedArgument);
    FieldNames names = ReadFieldNames(argument);
    if (names && names->empty())
        names.reset();
    if (const ViewDoc view = call.findView(); view && HasFieldFocus(view))
        PeluView.clearSelection(view, true);
    const FieldNameList fields{call, names};
    const PDDoc document = call.document();
    const ViewDoc view = PeluView.findViewDoc(document);
    // Who presses a button that clears the form or a part of it sees the empty fields alone.
    // Scripts that reset nothing but hidden fields, by their own names, know what they do.
    static const ScriptCaller clicks[] = {{"Field"_atom, "Mouse Up"_atom},
        {"Field"_atom, "Mouse Down"_atom}, {"Link"_atom, "Mouse Up"_atom}, {}};
    std::optional<HiddenEntries> hidden;
    if (view && ESHFT.checkCallerRecord(call.context(), clicks, 1)) {
        hidden.emplace(document);
        if (names)
            hidden->leaveOut(*names);
    }
    {
        const ValueStep step{view, ValueStep::command};
        failOnHostError(tryHost([&] { Forms.resetForm(document, fields.get(), true); }));
    }
    if (!view || PeluView.findViewDoc(document) != view)
        return;
    if (hidden || names)
        TellOfKeptSignatures(view, document, fields.get(), true);
    if (hidden)
        hidden->tellOfCleared(view);
}

void DocMethods::importAnFDF(ScriptCall& call)
{
    importFile(call, formatFDF);
}

void DocMethods::importAnXFDF(ScriptCall& call)
{
    importFile(call, formatXFDF);
}

void DocMethods::importXFAData(ScriptCall& call)
{
    importFile(call, xmlFormats);
}

void DocMethods::importTextData(ScriptCall& call)
{
    FormString name;
    std::optional<std::int32_t> dataRow;
    call.parse({{"cPath", name}, {"nRow", dataRow}});
    call.requirePermission(permissionForm, importDataOperation);
    call.answer(std::int32_t{importText(call, name, dataRow)});
}
