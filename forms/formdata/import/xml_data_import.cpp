#include "forms/formdata/import/xml_data_import.h"

#include "forms/xfa/client/fdf/xml_data_files.h"
#include "pellumo/api/xfa.h"

bool ImportXMLAsFDF(
    ViewDoc view, PDDoc document, const CAS::Path& path, const FDFImportOptions& options)
{
    const SharedFDF data = OwnedFDF{XFA.convertXMLFileToPDFTree(path.fileSystem(), path.handle())};
    if (data)
        ImportFDFIntoDoc(view, document, data, options);
    return data != nullptr;
}

bool ImportXMLDataIntoDoc(ViewDoc view, PDDoc document, const CAS::Path& path)
{
    return XFA.isXFADocument(document)
        ? XFA.importFormData(path.fileSystem(), path.handle(), document)
        : ImportXMLAsFDF(view, document, path);
}

bool ImportXDPDataIntoDoc(PDDoc document, const CAS::Path& path)
{
    const bool isTaken = XFA.importFormData(path.fileSystem(), path.handle(), document);
    if (const SharedFDF rest
        = OwnedFDF{ConvertXMLFileToPDFTreeForSubmit(path.fileSystem(), path.handle())})
        ImportFDFIntoDoc(nullptr, document, rest);
    return isTaken;
}
