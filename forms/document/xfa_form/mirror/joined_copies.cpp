/*
 * Looks for fields without a node in the XFA form whose name, once reduced to that in a single
 * form, leads to a calculated node, and tells of all of them at once, with their full names and
 * present values.
 */
#include "forms/document/xfa_form/mirror/joined_copies.h"

#include "forms/document/xfa_form/mirror/form_nodes.h"
#include "forms/document/xfa_form/mirror/value_list.h"
#include "forms/fields/base/field.h"
#include "forms/fields/tree/copy_names.h"
#include "forms/fields/tree/field_tree.h"
#include "forms/util/strings/engine_strings.h"
#include "forms/xfa/form/model/form_model.h"
#include "forms/xfa/template/fields/results.h"

#include <optional>
#include <vector>

void TellOfJoinedXFACopies(PDDoc document, XFAFormModelImpl& form)
{
    CPDFieldTree* const tree = GetAllFields(document, true);
    if (!tree)
        return;
    std::vector<XFAOwnValue> totals;
    std::optional<XFAFormNodes> nodes;
    tree->forEachField(true, [&](CPDField* field) {
        const std::u16string name{field->getFullName().units()}, own = GetNameInOneForm(name);
        if (own == name || field->getXFANode(true))
            return true;
        // The nodes of the form are gathered at the first such field and then used for the others,
        // so that a document without any doesn't pay for it.
        if (!nodes)
            nodes.emplace(form);
        CAS::Text first;
        first.setFromUnicode(own);
        if (const XFANode node = nodes->find(first.utf8()); node && IsXFACalculated(*node))
            totals.push_back(
                {field->getFullName().toText(), field->getValueKey(FormString::utf16).toText()});
        return true;
    });
    TellXFAValues(document, totals, "$$$/Dialogs/ImportData/JoinedCopies");
}
