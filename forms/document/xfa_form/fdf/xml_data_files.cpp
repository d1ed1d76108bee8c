/*
 * Writes an FDF document to an XFDF file and reads XML files as FDF. An export turns the FDF into
 * XML of its objects, that into XFDF, and replaces the file last, so an error in a conversion
 * leaves the path untouched. The two imports differ only in the flag that limits them to
 * annotations.
 */
#include "forms/document/xfa_form/fdf/xml_data_files.h"

#include "forms/document/datafiles/xfdf/xfdf.h"
#include "forms/document/xfa_form/fdf/fdf_xml.h"
#include "forms/engine/base/engine_error_ids.h"
#include "forms/engine/base/messages.h"
#include "forms/engine/xml/io/xml_writer.h"
#include "forms/fields/above/xfa_form.h"
#include "forms/host/files/replacement.h"
#include "forms/host/tables/host_calls.h"
#include "forms/util/screen/error_reports.h"
#include "pellumo/api/pelu_support.h"

namespace {

void replaceFile(FileSystem fileSystem, Path path, xqDocumentImpl& xfdf)
{
    // The XML goes to the draft's path, and the commit comes after the whole document is saved. A
    // host error is caught as a number and thrown again as an engine error that names the real
    // file, not the draft.
    const std::int32_t error = tryHost([&] {
        CAS::Replacement draft{CAS::Path{path, fileSystem}};
        SaveXMLToFile(xfdf, xqFileId::fromHostPath(fileSystem, draft.path().handle()), "UTF-8");
        draft.commit();
    });
    if (error)
        ThrowEngineMessage(xqMessage(
            EngineError::cannotOpenFile, xqFileId::fromHostPath(fileSystem, path).getName()));
    PeluSupport.setFileTypeCreator(fileSystem, path, "XFDF", "ULEP");
}

}

bool XFAExportAnnotsAsXFDF(FileSystem fileSystem, Path path, CosDoc data)
{
    xqDocument objects;
    if (!data || !ConvertFDFToXML(objects, data))
        return false;
    return ReportingEngineErrors([&] {
        const xqDocument xfdf = xqDocumentImpl::create();
        ConvertFDFToXFDF(*objects->getDocumentElement(), *xfdf);
        if (!xfdf->getDocumentElement())
            ThrowEngineText("The document holds no form data.");
        replaceFile(fileSystem, path, *xfdf);
    });
}

CosDoc XFAConvertXMLFileToPDFTree(FileSystem fileSystem, Path path)
{
    return ConvertXMLFileToFDF(fileSystem, path, false);
}

CosDoc ConvertXMLFileToPDFTreeForSubmit(FileSystem fileSystem, Path path)
{
    return ConvertXMLFileToFDF(fileSystem, path, true);
}
