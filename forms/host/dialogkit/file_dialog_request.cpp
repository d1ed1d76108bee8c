#include "forms/host/dialogkit/file_dialog_request.h"

#include "forms/host/resources/ui_form_strings.h"
#include "forms/util/screen/file_dialogs.h"

#include <string_view>

void CFileDialogRequest::setInitialLocation(const CAS::Path& folder, HostText name)
{
    initialLocation_ = folder;
    defaultName_ = CAS::Text::fromTextHandle(name);
}

void CFileDialogRequest::setTitle(std::int32_t stringId)
{
    title_.ensure();
    LoadUIString(stringId, title_.handle());
}

void CFileDialogRequest::addFilter(std::int32_t stringId)
{
    LoadUIString(stringId, filters_.emplace_back().name.handle());
}

void CFileDialogRequest::addType(const char* extension, std::uint32_t code1, std::uint32_t code2)
{
    constexpr std::size_t longestExtension = 31;
    if (filters_.empty())
        return;
    FileType type{.typeCode = code1, .reserved = code2};
    std::string_view{extension ? extension : ""}.copy(type.extension, longestExtension);
    filters_.back().types.push_back(type);
}

void CFileDialogRequest::addFilterWithType(
    std::int32_t stringId, const char* extension, std::uint32_t code1, std::uint32_t code2)
{
    addFilter(stringId);
    addType(extension, code1, code2);
}

CAS::Path CFileDialogRequest::getResult(std::int32_t index) const
{
    return index >= 0 && index < resultCount() ? results_[static_cast<std::size_t>(index)]
                                               : CAS::Path{};
}

bool CFileDialogRequest::run()
{
    constexpr std::uint32_t hostOptions = 0x7F;
    std::vector<FileFilter> filters;
    for (const auto& [name, types] : filters_)
        filters.push_back({name.handle(), types.data(), static_cast<std::int32_t>(types.size())});
    FileDialogRecord record{.flags = options & hostOptions,
        .owner = hostValue,
        .title = title_.handle(),
        .buttonLabel = prompt.handle(),
        .initialFileSystem = initialLocation_.fileSystem(),
        .initialFolder = initialLocation_.handle(),
        .initialName = defaultName_.handle(),
        .filters = filters.data(),
        .filterCount = filters.size()};

    results_.clear();
    FileSystem fileSystem = nullptr;
    Path path = nullptr;
    if (kind_ == Kind::open)
        results_ = RunOpenFileDialog(record, &chosenFilter);
    else if (kind_ == Kind::save
            ? PeluView.saveFileDialog(&record, &fileSystem, &path, &chosenFilter)
            : kind_ == Kind::folder && PeluView.chooseFolderDialog(&record, &fileSystem, &path))
        results_.push_back(CAS::Path::own(path, fileSystem));
    return !results_.empty();
}
