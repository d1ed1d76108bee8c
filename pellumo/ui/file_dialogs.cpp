#include "pellumo/core/atoms.h"
#include "pellumo/support/support.h"
#include "pellumo/ui/dialogs.h"
#include "pellumo/ui/ui.h"
#include "pellumo/ui/utf8.h"

#include <algorithm>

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
        dialog.folder = folder ? folder : "";
        support::freeMemory(folder);
    }
    for (std::uint64_t i = 0; i < record.filterCount; ++i)
        if (record.filters[i].types)
            dialog.extensions.push_back(record.filters[i].types->extension);
    std::vector<std::string> files = person().chooseFiles(dialog);
    if (!dialog.severalFiles && files.size() > 1)
        files.resize(1);
    return files;
}

Path pathOf(const std::string& file)
{
    return support::createPath(nullptr, internAtom("POSIXPath"), file.c_str(), nullptr);
}

template <class Value> void put(Value* out, Value value)
{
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
    auto* chosen = static_cast<Path*>(support::allocMemory(files.size() * sizeof(Path)));
    if (!chosen)
        raiseError(errOutOfMemory);
    std::transform(files.begin(), files.end(), chosen, pathOf);
    *paths = chosen;
    put(fileSystem, support::getDefaultFileSystem());
    put(count, static_cast<std::uint16_t>(files.size()));
    put(chosenFilter, std::int16_t{0});
    return true;
}

bool saveFileDialog(
    FileDialogRecord* record, FileSystem* fileSystem, Path* path, std::int16_t* chosenFilter)
{
    put(chosenFilter, std::int16_t{0});
    return putFirst(chooseFiles(*record, true), fileSystem, path);
}

bool chooseFolderDialog(FileDialogRecord* record, FileSystem* fileSystem, Path* path)
{
    return putFirst(chooseFiles(*record, false, true), fileSystem, path);
}

}
