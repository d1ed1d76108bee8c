#include "forms/document/xfa_output/formfields/records/surplus_page.h"

#include "forms/document/xfa_output/formfields/records/drawing_of_others.h"
#include "forms/document/xfa_output/formfields/records/page_reset.h"
#include "forms/fields/base/field.h"
#include "forms/fields/tree/field_tree.h"
#include "forms/host/tables/atoms.h"
#include "pellumo/api/pd_model.h"

#include <vector>

bool RescueFromSurplusPage(PDPage surplus, PDPage last, XFAAppModelImpl* appModel, bool isDrawnOn)
{
    std::vector<PDAnnot> fields;
    for (std::int32_t i = 0; i < PDModel.getPageAnnotCount(surplus); ++i) {
        const PDAnnot annotation = PDModel.getPageAnnot(surplus, i);
        CPDField* const field = PDModel.getAnnotType(annotation) == "Widget"_atom
            ? GetFieldFromAnnot(annotation)
            : nullptr;
        if (field && IsFieldOfOthers(*field, appModel))
            fields.push_back(annotation);
    }
    bool hasAny = MoveComments(surplus, last);
    for (const PDAnnot field : fields)
        hasAny |= MoveAnnotToPage(field, last);
    return (isDrawnOn && KeepDrawingOfOthers(surplus, last)) || hasAny;
}
