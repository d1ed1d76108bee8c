/*
 * Looks up the fields of the PDF document by the names of form nodes, and leaves their drawing to
 * PDFRDriverBase.
 */
#include "forms/fields/tree/field_tree.h"
#include "forms/util/strings/engine_strings.h"
#include "forms/xfa/render/pdf/pelu_pdf_driver.h"

// Fields are only drawn yet.

CPDFieldTree* PeluPDFRDriver::getFieldTree()
{
    fonts.ensureDefaultFont();
    return GetAllFields(getPdfDocument(), true);
}
// Goes through getFieldTree, so a search makes sure of the default font, too.
CPDField* PeluPDFRDriver::findField(XFANodeImpl& formNode)
{
    return FindFieldByName(getFieldTree(), NewFormStringFromXQString(buildElementId(formNode)));
}
CPDField* PeluPDFRDriver::createField(XFALayoutNodeImpl&, PDAnnot, const FormString&, Atom)
{
    return nullptr;
}
bool PeluPDFRDriver::updateFieldAppearances(CPDField&)
{
    return true;
}
bool PeluPDFRDriver::drawField(XFALayoutNodeImpl& node, const xqMeasurePoint& origin)
{
    return PDFRDriverBase::drawField(node, origin);
}
