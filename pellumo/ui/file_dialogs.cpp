/*
 * Turns a file dialog record into a FileDialog, lets person() choose and gives the answer back as
 * paths. Opening, saving and choosing a folder share chooseFiles for the question, and the latter
 * two share putFirst for the answer. All three return false when nothing was chosen and then leave
 * the caller's path as it was.
 */
#include "pellumo/core/atoms.h"
#include "pellumo/support/support.h"
#include "pellumo/ui/dialogs.h"
#include "pellumo/ui/ui.h"
#include "pellumo/ui/utf8.h"

#include <algorithm>
#include <filesystem>
#include <strings.h>

namespace pellumo::ui {
namespace {

std::vector<std::string> chooseFiles(
    const FileDialogRecord& record, bool toSave, bool forFolder = false)
{
    FileDialog dialog{toUTF8(record.title), {}, toUTF8(record.initialName), {}, toSave,
        (record.flags & FileDialogRecord::severalFiles) != 0, forFolder};
    if (record.initialFolder) {
        char* folder
            = support::getPathString(record.initialFileSystem, record.initialFolder, nullptr);
        // The string can be null, from which no std::string may be made.
        dialog.folder = folder ? folder : "";
        support::freeMemory(folder);
    }
    // Of each filter the first type's extension is offered. A filter without types is passed over.
    for (std::uint64_t i = 0; i < record.filterCount; ++i)
        if (record.filters[i].types)
            dialog.extensions.push_back(record.filters[i].types->extension);
    std::vector<std::string> files = person().chooseFiles(dialog);
    // The answer may hold more than was asked for, so a single choice keeps just the first file.
    if (!dialog.severalFiles && files.size() > 1)
        files.resize(1);
    return files;
}

Path pathOf(const std::string& file)
{
    return support::createPath(nullptr, internAtom("POSIXPath"), file.c_str(), nullptr);
}

// The type that has the file's extension; -1 when none has.
std::int16_t filterOf(const FileDialogRecord& record, const std::string& file)
{
    // It has its point, as in ".PDF", so the comparison below starts one character later and
    // ignores case. Without an extension the loop doesn't run.
    const std::string extension = std::filesystem::path{file}.extension();
    for (std::uint64_t i = 0; i < record.filterCount && !extension.empty(); ++i)
        for (std::int32_t k = 0; k < record.filters[i].typeCount; ++k)
            if (strcasecmp(record.filters[i].types[k].extension, extension.c_str() + 1) == 0)
                return static_cast<std::int16_t>(i);
    return -1;
}

template <class Value> void put(Value* out, Value value)
{
    // The caller may pass null for a result that it doesn't want.
    if (out)
        *out = value;
}

bool putFirst(const std::vector<std::string>& files, FileSystem* fileSystem, Path* path)
{
    if (files.empty())
        return false;
    *path = pathOf(files.front());
    put(fileSystem, support::getDefaultFileSystem());
    return true;
}

}

bool openFileDialog(FileDialogRecord* record, FileSystem* fileSystem, Path** paths,
    std::uint16_t* count, std::int16_t* chosenFilter)
{
    const std::vector<std::string> files = chooseFiles(*record, false);
    if (files.empty())
        return false;
    // Comes from the host's allocator, since the caller frees the array with freeMemory, after
    // releasing the paths in it.
    auto* chosen = static_cast<Path*>(support::allocMemory(files.size() * sizeof(Path)));
    if (!chosen)
        raiseError(errOutOfMemory);
    std::transform(files.begin(), files.end(), chosen, pathOf);
    *paths = chosen;
    put(fileSystem, support::getDefaultFileSystem());
    put(count, static_cast<std::uint16_t>(files.size()));
    // With several files the first one decides.
    put(chosenFilter, filterOf(*record, files.front()));
    return true;
}

bool saveFileDialog(
    FileDialogRecord* record, FileSystem* fileSystem, Path* path, std::int16_t* chosenFilter)
{
    const std::vector<std::string> files = chooseFiles(*record, true);
    // Written when the person cancels, too: the empty name has no extension and gives -1.
    put(chosenFilter, filterOf(*record, files.empty() ? "" : files.front()));
    return putFirst(files, fileSystem, path);
}

bool chooseFolderDialog(FileDialogRecord* record, FileSystem* fileSystem, Path* path)
{
    return putFirst(chooseFiles(*record, false, true), fileSystem, path);
}

}
