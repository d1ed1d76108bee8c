/*
 * Moves the values of an XFA entry without a template into the document's fields, by way of FDF,
 * and then drops the entry.
 */
#include "forms/document/xfa_form/loading/old_data.h"

#include "forms/document/xfa_form/above/form_data.h"
#include "forms/document/xfa_form/fdf/fdf_xml.h"
#include "forms/engine/xml/child_elements.h"
#include "forms/fields/support/doc_flags_guard.h"
#include "forms/host/tables/host_calls.h"
#include "forms/util/pdf/pdf_objects.h"
#include "forms/util/screen/error_reports.h"
#include "pellumo/api/pd_model.h"

void TakeOldDataIntoFields(PDDoc document, xqDocumentImpl& xdp)
{
    if (FirstChildElementNamed(xdp.getDocumentElement(), "template"_xa))
        return;
    const DocFlagsGuard flags(document);
    const std::int32_t error = tryHost([&] {
        const SharedFDF values{OwnedFDF{ConvertXFADataToFDF(xdp.getDocumentElement(), false)}};
        // Removed only after the merge has succeeded. If nothing could be converted, or the merge
        // fails, the entry keeps the values.
        if (values && MergeFDFIntoDoc(document, values))
            Cos.removeDictEntry(GetFormDict(PDModel.getCosDoc(document)), "XFA"_atom);
    });
    if (error)
        ShowHostErrorAlert(error);
}
