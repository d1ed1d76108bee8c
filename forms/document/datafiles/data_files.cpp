/*
 * Ties the life of files on disk to shared pointers: the deleter of a temporary file removes it
 * when the last owner lets go. Deferring a deletion just adds one more owner, in a list that
 * DeleteDeferredTempFiles empties. Copying is separate from this; it tells the person about a
 * failure before it returns the code.
 */
#include "forms/document/datafiles/data_files.h"

#include "forms/document/datafiles/data_errors.h"
#include "forms/document/datafiles/data_file_names.h"
#include "forms/host/resources/ui_strings.h"
#include "forms/host/tables/host_calls.h"
#include "forms/util/files/file_names.h"
#include "forms/util/files/file_writing.h"
#include "forms/util/files/temp_files.h"
#include "forms/util/screen/alerts.h"
#include "pellumo/api/errors.h"
#include "pellumo/api/pelu_support.h"

#include <vector>

namespace {

// Never destroyed: at exit the host may be gone.
std::vector<DataFile>& deferredFiles()
{
    static auto& files = *new std::vector<DataFile>;
    return files;
}

DataFile share(CAS::Path path, void (*remove)(const CAS::Path&))
{
    // If making the shared_ptr itself fails, the deleter runs too, so the file is not left behind.
    // An empty path has no file to remove, but its object is still deleted.
    return {new CAS::Path{std::move(path)}, [remove](const CAS::Path* file) {
                if (file->hasPath())
                    remove(*file);
                delete file;
            }};
}

std::int32_t openWithAlert(CAS::File& file, const CAS::Path& path, int mode)
{
    const std::int32_t error = tryHost([&] { file.open(path, mode); });
    if (!error)
        return 0;
    constexpr std::int32_t withoutReason = 13;
    CAS::Text message = MakeUIStringText(IDS_ERROR_SUBMIT_OPEN_FILE);
    message.replaceCString("%1", NameInMessage(path.getNameAsText(CAS::PathName::display)));
    // Only the low 16 bits are compared, whatever the upper half holds. Such an error shows the
    // message alone; others are handed to the alert along with it.
    if ((error & 0xFFFF) == withoutReason)
        ShowAlertText(nullptr, message);
    else
        ShowErrorAlert(nullptr, message, error);
    return error;
}

}

DataFile ShareLastingFile(CAS::Path path)
{
    return std::make_shared<const CAS::Path>(std::move(path));
}

DataFile ShareTempFile(CAS::Path path)
{
    return share(std::move(path),
        [](const CAS::Path& file) { PeluSupport.removeFile(file.fileSystem(), file.handle()); });
}

DataFile ShareScratchFile(CAS::Path path)
{
    return share(std::move(path), RemoveScratchFile);
}

DataFile NewTempFile()
{
    return ShareScratchFile(MakeTempDataFilePath(formatUnknown));
}

void DeferTempFileDeletion(DataFile file)
{
    deferredFiles().push_back(std::move(file));
}

void DeleteDeferredTempFiles()
{
    // A file that has another owner elsewhere survives this and goes with that owner.
    deferredFiles().clear();
}

std::int32_t CopyFileWithAlert(const CAS::Path& source, const CAS::Path& target)
{
    CAS::File from, to;
    // The source is opened first, so that one that can't be read doesn't cause a target to be
    // created.
    if (const std::int32_t error = openWithAlert(from, source, fileOpenRead))
        return error;
    if (const std::int32_t error = openWithAlert(to, target, fileOpenWrite | fileOpenCreate))
        return error;
    if (CAS::File::copyContents(from, to))
        return 0;
    ShowHostErrorAlert(nullptr, errFileWrite);
    return errFileWrite;
}
