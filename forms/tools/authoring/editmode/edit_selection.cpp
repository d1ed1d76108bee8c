/*
 * Reads the host's selection into a vector and answers from it. A foreign annotation empties the
 * whole result of one query, while the other merely passes over it.
 */
#include "forms/tools/authoring/editmode/edit_selection.h"

#include "forms/fields/base/field.h"
#include "forms/fields/tree/field_tree.h"
#include "forms/host/tables/atoms.h"
#include "forms/host/values/host_memory.h"
#include "pellumo/api/pd_model.h"
#include "pellumo/api/pelu_view_user_interface.h"

#include <algorithm>

namespace {

std::vector<PDAnnot> selectedAnnots(ViewDoc view)
{
    PDAnnot* list = nullptr;
    const std::int32_t count
        = view ? PeluViewUserInterface.getSelectedAuthoringWidgets(view, &list) : 0;
    // Releases the host's list, but only after the returned vector has copied it. A null view
    // leaves an empty range.
    const HostMemory<PDAnnot> owned{list};
    return {list, list + count};
}

bool isWidget(PDAnnot annotation)
{
    return PDModel.getAnnotType(annotation) == "Widget"_atom;
}

}

std::vector<PDAnnot> GetFormEditSelection(ViewDoc view)
{
    std::vector<PDAnnot> selected = selectedAnnots(view);
    if (!std::ranges::all_of(selected, isWidget))
        selected.clear();
    return selected;
}

bool IsFieldSelectedInEditMode(ViewDoc view, const CPDField& field)
{
    return std::ranges::any_of(selectedAnnots(view), [&](PDAnnot each) {
        // Looked up in the field's own document, so the ancestor test compares fields of one tree.
        const CPDField* own
            = isWidget(each) ? GetFieldFromAnnot(each, field.getDocument()) : nullptr;
        return own && field.isSelfOrAncestorOf(*own);
    });
}
