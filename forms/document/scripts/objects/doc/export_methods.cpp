/*
 * Carries out the scripts' exports of form data as FDF, XFDF, tab-separated text, XDP or XML, and
 * sends the data by mail. The FDF, XFDF and text methods fill an Export from their arguments and
 * share exportData, which checks rights, settles the path, and then builds and writes the data.
 * XFA data and mail have paths of their own. Checks come before anything is written, and each
 * export writes to a CAS::Replacement that takes the place of the target only on commit, so a
 * failure on the way leaves the former file alone.
 */
#include "forms/document/datafiles/data_file_dialogs.h"
#include "forms/document/datafiles/data_file_names.h"
#include "forms/document/formdata/export/fdf_export.h"
#include "forms/document/formdata/sent_entries.h"
#include "forms/document/formdata/tab_text.h"
#include "forms/document/scripts/events/field_guards.h"
#include "forms/document/scripts/objects/doc/data_export.h"
#include "forms/document/scripts/objects/doc/doc_methods.h"
#include "forms/document/scripts/objects/script_paths.h"
#include "forms/fields/above/submit_request.h"
#include "forms/host/files/replacement.h"
#include "forms/host/tables/atoms.h"
#include "forms/host/tables/host_calls.h"
#include "forms/host/tables/notifications.h"
#include "forms/host/values/cab.h"
#include "forms/util/files/file_names.h"
#include "forms/util/files/temp_files.h"
#include "pellumo/api/cos.h"
#include "pellumo/api/pd_model.h"
#include "pellumo/api/pelu_support.h"
#include "pellumo/api/send_mail.h"
#include "pellumo/api/xfa.h"

// The form's data on its way into files and mails. An export that fails leaves the file as it was.

namespace {

// The arguments of one call. They start with their defaults, and parse writes into these members,
// so an argument that is left out keeps its default. The extension is what a path named by the
// script must match.
struct Export : DataExport {
    const char* extension;
    FormString path;
    const char* fileSystem = nullptr;
};

void requireSafePath(const CAS::Path& path, const char* extension)
{
    if (!ESHFT.isSafeExportPath(path.fileSystem(), path.handle(), extension))
        FailScriptCall(ScriptError::notAllowed);
}

CAS::Path namedPath(const ScriptCall& call, const Export& how)
{
    // A file system without a path means nothing, so the path alone decides then, and an empty one
    // leads to the dialog.
    if (!how.path || !how.fileSystem)
        return ResolveScriptPath(call.document(), how.path);
    const Atom name = Core.findAtom(how.fileSystem);
    const FileSystem fileSystem
        = name == Atom::none ? nullptr : PeluSupport.getFileSystemByName(name);
    if (!fileSystem)
        call.fail();
    return ResolveScriptPath(fileSystem, how.path);
}

// Listeners start the data with the annotations.
OwnedFDF collectAnnotations(PDDoc document)
{
    // Listeners put their document into the record, and the returned OwnedFDF takes it over.
    // BuildFDF then adds the fields to it, so this has to run first.
    FormsNotificationRecord record;
    record.document = document;
    record.exportFlags = submitAnnotations | submitAnnotationNames;
    BroadcastFormsNotification(FormsNotification::FDFWillExport, record);
    return OwnedFDF{record.dataDocument};
}

OwnedFDF buildData(const ScriptCall& call, CosObj fields, FDFOptions options, OwnedFDF data)
{
    options.encoding = "PDFDocEncoding"_atom;
    return BuildFDF(call.findView(), call.document(), fields, options, std::move(data));
}

void tellOfEntries(const ScriptCall& call)
{
    MaySendEntries(
        call.document(), call.isFromBatchOrConsole() ? SentEntries::own : SentEntries::told);
}

void exportData(const ScriptCall& call, const Export& how)
{
    const bool isTrusted = call.isTrusted();
    // Only a path named by the script needs this; without one the person chooses the place in the
    // dialog.
    if (how.path && !isTrusted)
        call.requireBatchOrConsole();
    const FieldNames names = ReadExportedFieldNames(call, how);

    CAS::Path path = namedPath(call, how);
    if (std::uint32_t format = how.format; !path.hasPath())
        path = SaveFormDataDialog(call.findView(), format);
    else if (!isTrusted)
        requireSafePath(path, how.extension);
    // A cancelled dialog ends the export quietly, unlike in exportXFAData, where it is an error.
    if (!path.hasPath())
        return;
    tellOfEntries(call);
    // Owns the array until the end of the function; the writers below only borrow it.
    const FieldNameList fields{call, names, how.withFlags};
    if (how.format == formatTabText)
        WriteExportedText(call, fields.get(), how, path);
    else
        WriteExportedFDF(
            call, BuildExportedFDF(call, fields.get(), how, path).get(), how.format, path);
}

}

FieldNames ReadExportedFieldNames(const ScriptCall& call, const DataExport& how)
{
    const bool isTrusted = call.isTrusted();
    FieldNames names = ReadFieldNames(how.fields);
    // An empty list, unlike a missing one, exports no fields and so needs no right to the form's
    // data. With aFields: [] and bAnnotations: true only the right to the annotations is asked
    // for.
    if (!isTrusted && !(names && names->empty()))
        call.requirePermission(permissionForm, exportDataOperation);
    if (!isTrusted && how.annotations)
        call.requirePermission(permissionAnnotation, exportDataOperation);
    return names;
}

void WriteExportedText(
    const ScriptCall& call, CosObj fields, const DataExport& how, const CAS::Path& path)
{
    CAS::Replacement draft{path};
    CAS::File file;
    file.open(draft.path(), fileOpenRead | fileOpenWrite | fileOpenCreate);
    ExportFieldsAsTabText(call.findView(), call.document(), file, fields, how.noPassword);
    // The file has to be closed before the commit, so that everything is written by the time the
    // draft replaces the target.
    file.close();
    draft.commit();
    // Set on the final path, which holds the new file only after the commit.
    PeluSupport.setFileTypeCreator(path.fileSystem(), path.handle(), "TEXT", "XCEL");
}

OwnedFDF BuildExportedFDF(
    const ScriptCall& call, CosObj fields, const DataExport& how, const CAS::Path& location)
{
    // The location is that of the finished file and not of the draft, which is gone after the
    // commit.
    return buildData(call, fields,
        {.includeEmpty = how.allFields, .skipPasswords = how.noPassword, .location = location},
        how.annotations ? collectAnnotations(call.document()) : nullptr);
}

void WriteExportedFDF(const ScriptCall& call, CosDoc data, DataFormat format, const CAS::Path& path)
{
    CAS::Replacement draft{path};
    if (format == formatFDF)
        SaveFDFToFile(data, draft.path());
    else if (!XFA.exportAnnotsAsXFDF(path.fileSystem(), draft.path().handle(), data))
        call.fail();
    draft.commit();
}

void DocMethods::exportAsFDF(ScriptCall& call)
{
    Export how{{formatFDF}, "fdf"};
    call.parse({{"bAllFields", how.allFields}, {"bNoPassword", how.noPassword},
        {"aFields", how.fields}, {"bFlags", how.withFlags}, {"cPath", how.path},
        {"bAnnotations", how.annotations}, {"cFS", how.fileSystem}});
    exportData(call, how);
}

void DocMethods::exportAsXFDF(ScriptCall& call)
{
    Export how{{formatXFDF}, "xfdf"};
    call.parse(
        {{"bAllFields", how.allFields}, {"bNoPassword", how.noPassword}, {"aFields", how.fields},
            {"cPath", how.path}, {"bAnnotations", how.annotations}, {"cFS", how.fileSystem}});
    exportData(call, how);
}

void DocMethods::exportAsText(ScriptCall& call)
{
    Export how{{formatTabText}, "txt"};
    call.parse({{"bNoPassword", how.noPassword}, {"aFields", how.fields}, {"cPath", how.path},
        {"cFS", how.fileSystem}});
    exportData(call, how);
}

void DocMethods::exportXFAData(ScriptCall& call)
{
    FormString name;
    bool asXDP = true;
    ScriptObject packetArray = nullptr;
    call.parse({{"cPath", name}, {"bXDP", asXDP}, {"aPackets", packetArray}});
    if (name)
        call.requireBatchOrConsole();
    // Asked for even when the call is trusted, and the same goes for the check of a named path
    // below; exportData lets trusted calls skip both.
    call.requirePermission(permissionForm, exportDataOperation);

    CAS::Path path = ResolveScriptPath(call.document(), name);
    if (std::uint32_t format = asXDP ? formatXDP : formatXML; !path.hasPath())
        path = SaveFormDataDialog(call.findView(), format);
    else
        requireSafePath(path, asXDP ? "xdp" : "xml");

    const auto packets = asXDP ? MakePacketNameList(packetArray) : std::vector<std::string>{};
    // Holds pointers into the strings of packets, which must therefore stay unchanged until the
    // export is done. The null at the end tells the exporter where the list stops; the default
    // list is "datasets", "xfdf", null.
    std::vector<const char*> list;
    for (const std::string& packet : packets)
        list.push_back(packet.c_str());
    list.push_back(nullptr);
    constexpr std::int32_t xdp = 1, indentedXML = 2;
    if (!path.hasPath())
        call.fail();
    tellOfEntries(call);
    CAS::Replacement draft{path};
    if (!XFA.exportFormDataEx(path.fileSystem(), draft.path().handle(), call.document(),
            asXDP ? xdp : indentedXML, asXDP ? list.data() : nullptr, nullptr))
        call.fail();
    draft.commit();
}

void DocMethods::mailForm(ScriptCall& call)
{
    constexpr int longestText = 65536; // in bytes
    if (!SendMail)
        FailScriptCall(ScriptError::notSupported, "SendMail");
    bool showsMail = true;
    FormString to, cc, bcc, subject, message;
    call.parse({{"bUI", showsMail, Parameter::required}, {"cTo", to}, {"cCc", cc}, {"cBcc", bcc},
        {"cSubject", subject}, {"cMsg", message}});
    // Without a window there is nobody to fill in the recipient, so cTo becomes necessary.
    if (!showsMail && !to)
        FailScriptCall(ScriptError::missingArgument, "cTo");
    if (subject.length() > longestText || message.length() > longestText)
        FailScriptCall(ScriptError::refusedArgument);
    call.view();
    call.requirePermission(permissionForm, exportDataOperation);

    // Those who get it needn't know in whose folder the form lies.
    const OwnedFDF data = buildData(call, Cos.getNullObject(),
        {.includeEmpty = true, .location = GetPathOfDocument(call.document())}, nullptr);
    const CAS::Path attachment = MakeTempDataFilePath(formatFDF);
    // Removes the temporary file however the method ends, also when saving or a later step fails.
    // It is declared after the path it points to and thus runs before that is destroyed.
    const ReleaseGuard<const CAS::Path*> removal{
        &attachment, [](const CAS::Path* path) { RemoveScratchFile(*path); }};
    SaveFDFToFile(data.get(), attachment);

    CAS::Cab mail = CAS::Cab::create();
    for (const auto& [key, text] :
        {std::pair{"to", to}, {"cc", cc}, {"bcc", bcc}, {"subject", subject}, {"message", message}})
        mail.putText(key, text.toText());
    // No document sends a mail that the person has not seen.
    tellOfEntries(call);
    // bUI: false is honoured only for batch and console calls; from a document's script the mail
    // is shown all the same.
    mail.putBool("silent", !showsMail && call.isFromBatchOrConsole());
    mail.putBool("nonPriv", true);
    mail.putPath("attachment", attachment);
    SendMail.sendMail(mail.handle());
}
