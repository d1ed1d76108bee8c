/*
 * Leads an XML file into an open form by one of two ways: an XFA form takes its data from the XFA
 * plug-in, while any other form gets the file converted to FDF and merged by ImportFDFIntoDoc. An
 * XDP for an XFA form goes both ways in turn, data first.
 */
#include "forms/document/formdata/import/xml_data_import.h"

#include "forms/document/xfa_form/fdf/xml_data_files.h"
#include "forms/document/xfa_form/mirror/import_report.h"
#include "forms/engine/base/exceptions.h"
#include "forms/engine/xml/child_elements.h"
#include "forms/engine/xml/io/xml_loader.h"
#include "pellumo/api/xfa.h"

namespace {

// A package may hold its form alone, whose values are there already.
bool holdsNoData(const CAS::Path& path)
try {
    xqStreamFile file(xqFileId::fromHostPath(path.fileSystem(), path.handle()), {});
    const xqDocument xdp = LoadXML(file, {.refusesReferences = true});
    return !FirstChildElementNamed(xdp->getDocumentElement(), "datasets"_xa);
} catch (const xqException&) {
    return false; // the import tells what is wrong with it
}

}

bool ImportXMLAsFDF(
    ViewDoc view, PDDoc document, const CAS::Path& path, const FDFImportOptions& options)
{
    const SharedFDF data = OwnedFDF{XFA.convertXMLFileToPDFTree(path.fileSystem(), path.handle())};
    if (data)
        ImportFDFIntoDoc(view, document, data, options);
    return data != nullptr;
}

bool ImportXMLDataIntoDoc(
    ViewDoc view, PDDoc document, const CAS::Path& path, const FDFImportOptions& options)
{
    if (!XFA.isXFADocument(document))
        return ImportXMLAsFDF(view, document, path, options);
    // Without a wish to hear of refused values the import runs alone, with no report around it.
    if (!options.tellsOfRefusedValues)
        return XFA.importFormData(path.fileSystem(), path.handle(), document);
    // Has to exist before the import; the calls behind the import then gather what became of the
    // values, and tell it last.
    XFAImportReport report(document);
    const bool isTaken = XFA.importFormData(path.fileSystem(), path.handle(), document);
    report.keepUnbound();
    report.readShownValues();
    report.tell();
    return isTaken;
}

bool ImportXDPDataIntoDoc(PDDoc document, const CAS::Path& path)
{
    // A package without `datasets` counts as taken, with no import of form data.
    const bool isTaken
        = holdsNoData(path) || XFA.importFormData(path.fileSystem(), path.handle(), document);
    // Runs even if the form data were refused; the answer speaks of those alone.
    if (const SharedFDF rest
        = OwnedFDF{ConvertXMLFileToPDFTreeForSubmit(path.fileSystem(), path.handle())})
        ImportFDFIntoDoc(nullptr, document, rest, {.tellsOfRefusedValues = true});
    return isTaken;
}
