#include "forms/document/datafiles/data_file_dialogs.h"

#include "forms/document/datafiles/data_file_names.h"
#include "forms/host/resources/ui_strings.h"
#include "forms/host/tables/host_callback.h"
#include "forms/util/files/file_names.h"
#include "forms/util/screen/file_dialogs.h"
#include "pellumo/api/pd_model.h"
#include "pellumo/api/pelu_support.h"
#include "pellumo/api/pelu_view.h"

#include <algorithm>
#include <vector>

namespace {

struct OfferedType {
    DataFormat format;
    UIStringId label;
    FileType type;
};

constexpr std::uint32_t typeCode(std::string_view letters)
{
    return letters[0] << 24 | letters[1] << 16 | letters[2] << 8 | letters[3];
}

constexpr OfferedType fileTypes[] = {
    {formatPDF, IDS_PDF_FILES, {"pdf", typeCode("PDF ")}},
    {formatFDF, IDS_FDF_FILES, {"fdf", typeCode("FDF ")}},
    {formatXFDF, IDS_XFDF_FILES, {"xfdf", typeCode("XFDF")}},
    {formatXML, IDS_XML_DATA_FILES, {"xml", typeCode("TEXT")}},
    {formatXDP, IDS_XDP_DATA_FILES, {"xdp", typeCode("XDP ")}},
    {formatXFD, IDS_XFD_DATA_FILES, {"xfd", typeCode("TEXT")}},
    {formatTabText, IDS_TEXT_FILES, {"txt", typeCode("TEXT")}},
};

// The list of a dialog, with the texts that it lends.
struct TypeList {
    explicit TypeList(std::uint32_t wanted)
    {
        if (wanted & formatFDF)
            wanted &= ~formatPDF;
        for (const OfferedType& offered : fileTypes)
            if (wanted & offered.format) {
                formats.push_back(offered.format);
                filters.push_back({labels.emplace_back(MakeUIStringText(offered.label)).handle(),
                    &offered.type, 1});
            }
    }

    std::vector<DataFormat> formats;
    std::vector<CAS::Text> labels;
    std::vector<FileFilter> filters;
};

FileDialogRecord makeRecord(std::uint64_t flags, const TypeList& types)
{
    return {.flags = flags,
        .initialFileSystem = PeluSupport.getDefaultFileSystem(),
        .filters = types.filters.data(),
        .filterCount = types.filters.size()};
}

CAS::Path askToOpen(FileDialogRecord record, std::int16_t& chosenType)
{
    const CAS::Text label = MakeUIStringText(IDS_SELECT);
    record.buttonLabel = label.handle();
    const std::vector<CAS::Path> chosen = RunOpenFileDialog(record, &chosenType);
    return chosen.empty() ? CAS::Path{} : chosen.front();
}

// The name of an FDF gets no suffix here.
CAS::Text proposeName(ViewDoc view, std::uint32_t formats)
{
    CAS::Text name = SuggestDataFileName(view, formats);
    if ((formats & formatWithNameSuffix) && !name.units().ends_with(u".fdf")
        && !name.units().ends_with(u".tmp")) {
        const std::string whole = name.utf8();
        SetDataFileNameAndExtension(name, formats, whole.c_str() + whole.rfind('.') + 1, true);
    }
    return name;
}

CAS::Path askToSave(FileDialogRecord record, const FormDataDialog& dialog, std::uint32_t formats,
    std::int16_t& chosenType)
{
    CAS::Path folder;
    CAS::Text name;
    if (dialog.proposal.hasPath()) {
        folder = dialog.proposal.parent();
        name = GetFileName(dialog.proposal);
    } else if (dialog.view) {
        name = proposeName(dialog.view, formats);
    }
    record.initialFolder = folder.handle();
    record.initialName = name.handle();
    FileSystem fileSystem = nullptr;
    Path path = nullptr;
    if (!PeluView.saveFileDialog(&record, &fileSystem, &path, &chosenType))
        return {};
    return CAS::Path::own(path, fileSystem);
}

bool CollectOpenableHandler(ConversionHandler* handler, void* list)
{
    if (handler->isForOpening)
        static_cast<std::vector<ConversionHandler*>*>(list)->push_back(handler);
    return true;
}

}

CAS::Path RunFormDataFileDialog(const FormDataDialog& dialog, std::uint32_t& formats)
{
    constexpr std::uint64_t forFormData = 0x40;
    const TypeList types{formats};
    const CAS::Text title = MakeUIStringText(dialog.title);
    FileDialogRecord record
        = makeRecord(FileDialogRecord::showFilters | (dialog.isPlain ? 0 : forFormData), types);
    record.owner = dialog.view ? PeluView.getViewDocWindow(dialog.view) : nullptr;
    record.title = title.handle();

    std::int16_t type = -1;
    const CAS::Path path
        = dialog.toSave ? askToSave(record, dialog, formats, type) : askToOpen(record, type);
    if (path.hasPath() && formats)
        formats &= type >= 0 && type < std::ssize(types.formats) ? types.formats[type]
                                                                 : SniffDataFile(path);
    return path;
}

CAS::Path OpenFormDataDialog(ViewDoc view, std::uint32_t& formats)
{
    return RunFormDataFileDialog({.view = view, .title = IDS_SELECT_FDF}, formats);
}

CAS::Path SaveFormDataDialog(ViewDoc view, std::uint32_t& formats)
{
    formats |= formatWithNameSuffix;
    return RunFormDataFileDialog({.view = view, .toSave = true, .title = IDS_EXPORT_FILE}, formats);
}

CAS::Path ChoosePDFFile()
{
    std::uint32_t formats = formatPDF;
    return RunFormDataFileDialog({.title = IDS_SELECT_FILE, .isPlain = true}, formats);
}

CAS::Path ChooseAnyFile(ViewDoc view)
{
    std::uint32_t formats = 0;
    return RunFormDataFileDialog({.view = view, .isPlain = true}, formats);
}

bool ChooseDocumentFile(const CAS::Path& start, CAS::Path& chosen, PDDoc& converted, bool flag)
{
    constexpr std::uint64_t flagOfCaller = 16;
    constexpr std::uint32_t conversionFlags = 4;
    std::vector<ConversionHandler*> handlers;
    PeluView.enumConversionHandlers(hostCallback<CollectOpenableHandler>(), &handlers);
    TypeList types{formatPDF};
    for (const ConversionHandler* handler : handlers)
        types.filters.push_back(handler->filter);
    FileDialogRecord record
        = makeRecord(FileDialogRecord::showFilters | (flag ? flagOfCaller : 0), types);
    record.initialFileSystem = start.fileSystem();
    record.initialFolder = start.handle();

    std::int16_t type = -1;
    const CAS::Path path = askToOpen(record, type);
    if (!path.hasPath())
        return false;
    PDDoc made = nullptr;
    if (type > 0 && type <= std::ssize(handlers))
        made = PeluView.convertFileWithHandler(
            handlers[type - 1], conversionFlags, path.fileSystem(), path.handle());
    else if (type != 0)
        made = PeluView.convertFile(conversionFlags, path.fileSystem(), path.handle());
    chosen = path;
    if (const PDDoc former = std::exchange(converted, made))
        PDModel.closeDoc(former);
    return type != 0;
}
