/*
 * Turns the name of a form in a data file into an open document. FindNamedForm tries it as a path,
 * AskForNamedForm lets the person choose where that fails, and OpenNamedForm opens the result or
 * raises an error. The remaining functions guard the steps around that: whether the form may be
 * filled in, and whether an address may be opened. A search without success gives an empty path,
 * while a form that can't be used raises a host error.
 */
#include "forms/document/formdata/open/named_forms.h"

#include "forms/document/datafiles/data_errors.h"
#include "forms/document/datafiles/data_file_dialogs.h"
#include "forms/document/datafiles/data_file_names.h"
#include "forms/host/resources/ui_string_ids.h"
#include "forms/host/resources/ui_strings.h"
#include "forms/host/tables/atoms.h"
#include "forms/host/tables/host_calls.h"
#include "forms/host/values/cab.h"
#include "forms/util/files/file_names.h"
#include "forms/util/web/mailto.h"
#include "pellumo/api/dig_sig_priv.h"
#include "pellumo/api/errors.h"
#include "pellumo/api/pd_model.h"
#include "pellumo/api/pelu_support.h"
#include "pellumo/api/pelu_view_user_interface.h"

CAS::Path FindNamedForm(const CAS::Text& name, const CAS::Path& dataFile, FileSystem fileSystem)
{
    if (name.isEmpty())
        return {};
    // The Unicode file system gets a say only when the caller has chosen none and the data file
    // lies in another one.
    if (const FileSystem second = PeluSupport.getUnicodeFileSystem();
        !fileSystem && second && second != dataFile.fileSystem())
        fileSystem = PeluSupport.getFileSystemForPathForm("DIPathWithASText"_atom, name.handle());
    if (!fileSystem)
        fileSystem = dataFile.fileSystem();
    // A relative name needs a base in the same file system, so the data file's path is made anew
    // in the chosen one.
    const CAS::Path base = fileSystem == dataFile.fileSystem()
        ? dataFile
        : MakeDIPath(GetPathDisplayText(dataFile), {}, fileSystem);
    const auto find = [&](const CAS::Text& place) {
        const CAS::Path path = MakeDIPath(place, base, fileSystem);
        return path.hasPath() && path.isFile() ? path : CAS::Path{};
    };
    const CAS::Path path = find(name);
    // The name is tried as written first, so a file that really has a percent sign in its name is
    // found. Only then does "my%20form.pdf" become "my form.pdf".
    if (path.hasPath() || name.utf8().find('%') == std::string::npos)
        return path;
    CAS::Text decoded; // some programs write it as in an address
    decoded.setFromUnicode(PercentDecodeText(name.units()));
    return find(decoded);
}

CAS::Path AskForNamedForm(const CAS::Text& name)
{
    // A form's button sends data without the name.
    const CAVAlert::Result answer = name.isEmpty()
        ? CAVAlert{}.run(CAVAlert::warning, AlertRecord::yesNo,
            MakeUIStringTextByKey("$$$/Dialogs/ImportData/Unnamed").handle())
        : CAVAlert{}.runWithMessageId(CAVAlert::warning, AlertRecord::yesNo,
            IDS_ERROR_FDF_FORM_NF_BROWSE, GetURLLastComponent(name.utf8()).handle());
    return answer == CAVAlert::yes ? ChoosePDFFile() : CAS::Path{};
}

ViewDoc OpenNamedForm(const CAS::Path& path)
{
    // Opening a data file here would start the search for its form over again. It counts as
    // unreadable instead.
    const ViewDoc view = SniffDataFile(path) & openedDataFormats
        ? nullptr
        : PeluView.openDocFromFile(path.handle(), path.fileSystem(), nullptr);
    if (!view)
        raiseHostError(errUnreadableDoc);
    // The signature table may be absent. Where it is there, the opening is ended before the caller
    // gets the view.
    if (DigSigPrivHFT)
        DigSigPrivHFT.endOpening(PeluView.getPDFDocument(view));
    return view;
}

ViewDoc OpenExtractedForm(DataFile file)
{
    constexpr std::uint32_t hasNoFileOfItsOwn = 2 | 8;
    const ViewDoc view = OpenNamedForm(*file);
    PDModel.setDocFlags(PeluView.getPDFDocument(view), hasNoFileOfItsOwn);
    // The file is handed over only after the opening, which still needs its path. The document
    // goes on using it, so the deletion has to wait.
    DeferTempFileDeletion(std::move(file));
    return view;
}

void RequireImportPermission(PDDoc form)
{
    // Zero means that the operation is allowed; any other answer raises the error.
    if (PDModel.checkDocPermission(form, permissionForm, importDataOperation, nullptr) != 0)
        raiseHostError(errNotPermitted);
}

bool MayOpenNamedAddress(
    const CAS::Text& address, const CAS::Text& source, const CAS::Text& message)
{
    CAS::Cab question = CAS::Cab::create();
    question.putText("URL", address);
    question.putText("srcURL", source);
    // The entry is left out when there is no message, so the question has no empty one.
    if (!message.isEmpty())
        question.putText("Message", message);
    return PeluViewUserInterface.openURLWithParams(nullptr, 0, question.handle());
}
