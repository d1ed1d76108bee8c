/*
 * Runs the host's dialogs for opening and saving files and hands back the chosen paths as owned
 * values. The PDF dialogs split an initial path into folder and name, fill one FileDialogRecord
 * and then go to the open or the save dialog; the image dialog fills its own record. Both open
 * dialogs end in RunOpenFileDialog. The records hold only handles and pointers, so the texts,
 * paths and filters behind them must live until the dialog returns.
 */
#include "forms/util/screen/file_dialogs.h"

#include "forms/host/resources/ui_string_ids.h"
#include "forms/host/values/host_memory.h"
#include "forms/util/files/file_names.h"
#include "pellumo/api/pelu_view.h"

#include <utility>

namespace {

// The handle is lent, so the text must outlive the record that takes it.
HostText orNull(const CAS::Text& text)
{
    return text.isEmpty() ? nullptr : text.handle();
}

std::vector<CAS::Path> showAtFile(bool toOpen, const CAS::Path& initial, bool severalFiles,
    const CAS::Text& title, const CAS::Text& buttonLabel)
{
    // Without a path there is nothing to split. Otherwise "/usr/start.pdf" opens the folder "/usr"
    // with the name "start.pdf".
    if (!initial.hasPath())
        return ShowPDFFileDialog(toOpen, initial, {}, severalFiles, title, buttonLabel);
    return ShowPDFFileDialog(
        toOpen, initial.parent(), GetFileName(initial), severalFiles, title, buttonLabel);
}

}

std::vector<CAS::Path> ShowPDFFileDialog(bool toOpen, const CAS::Path& folder,
    const CAS::Text& name, bool severalFiles, const CAS::Text& title, const CAS::Text& buttonLabel)
{
    const FileType types[2] = {{.extension = "pdf", .typeCode = 0x50444620}}; // 'PDF '
    CAS::Text description;
    description.setFromScriptCode(IDS_CREATE_FORM_PDF_FILES);
    const FileFilter filter{description.handle(), types, 2};

    FileDialogRecord record;
    record.flags = FileDialogRecord::showFilters;
    if (toOpen)
        record.flags |= FileDialogRecord::openFile;
    if (severalFiles)
        record.flags |= FileDialogRecord::severalFiles;
    record.title = orNull(title);
    record.buttonLabel = orNull(buttonLabel);
    record.initialFileSystem = folder.fileSystem();
    record.initialFolder = folder.handle();
    record.initialName = orNull(name);
    record.filters = &filter;
    record.filterCount = 1;

    if (toOpen)
        return RunOpenFileDialog(record);
    std::vector<CAS::Path> chosen;
    FileSystem fileSystem = nullptr;
    // The save dialog gives one path at most, which goes to an owning CAS::Path at once.
    if (Path path = nullptr; PeluView.saveFileDialog(&record, &fileSystem, &path, nullptr))
        chosen.push_back(CAS::Path::own(path, fileSystem));
    return chosen;
}

std::vector<CAS::Path> RunOpenFileDialog(FileDialogRecord& record, std::int16_t* chosenFilter)
{
    std::vector<CAS::Path> chosen;
    FileSystem fileSystem = nullptr;
    Path* paths = nullptr;
    std::uint16_t count = 0;
    if (PeluView.openFileDialog(&record, &fileSystem, &paths, &count, chosenFilter)) {
        const HostMemory<Path> list(paths);
        // Null entries are skipped, so the result can be shorter than the host's count.
        for (std::uint16_t i = 0; i < count; ++i)
            if (paths[i])
                chosen.push_back(CAS::Path::own(paths[i], fileSystem));
    }
    return chosen;
}

CAS::Path ChooseImageFile(ViewDoc document)
{
    const FileType types[]
        = {{.extension = "jpg"}, {.extension = "gif"}, {.extension = "png"}, {.extension = "tif"}};
    CAS::Text title, buttonLabel, description;
    title.setFromScriptCode(IDS_SELECT_IMAGE);
    buttonLabel.setFromScriptCode(IDS_SELECT);
    description.setFromScriptCode(IDS_IMAGE_FILES);
    const FileFilter filter{description.handle(), types, std::size(types)};

    FileDialogRecord record;
    record.flags = FileDialogRecord::openFile | FileDialogRecord::showFilters;
    record.owner = document ? PeluView.getViewDocWindow(document) : nullptr;
    record.title = title.handle();
    record.buttonLabel = buttonLabel.handle();
    record.filters = &filter;
    record.filterCount = 1;
    const std::vector<CAS::Path> chosen = RunOpenFileDialog(record);
    // The record doesn't ask for several files, so the first path is the whole choice.
    return chosen.empty() ? CAS::Path() : chosen.front();
}

std::vector<CAS::Path> ChoosePDFFilesToOpen(const CAS::Path& initial, bool severalFiles,
    const CAS::Text& title, const CAS::Text& buttonLabel)
{
    return showAtFile(true, initial, severalFiles, title, buttonLabel);
}

bool ChoosePDFFileToSave(CAS::Path& path, const CAS::Text& title, const CAS::Text& buttonLabel)
{
    // The old path serves as the starting point here and is overwritten only after a choice, which
    // is how cancelling leaves it as it was.
    std::vector<CAS::Path> chosen = showAtFile(false, path, false, title, buttonLabel);
    if (chosen.empty())
        return false;
    path = std::move(chosen.front());
    return true;
}
