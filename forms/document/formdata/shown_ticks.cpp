/*
 * Tells whoever opens a form the values of the boxes that were noted in `onByPage` while its
 * fields were read, which is why the field tree is fetched before the state.
 */
#include "forms/document/formdata/shown_ticks.h"

#include "forms/document/xfa_form/mirror/value_list.h"
#include "forms/fields/base/field.h"
#include "forms/fields/support/damage_held_back.h"
#include "forms/fields/support/told_value.h"
#include "forms/fields/tree/doc_script_state.h"
#include "forms/fields/tree/field_tree.h"

#include <utility>
#include <vector>

void TellOfShownTicks(PDDoc document)
{
    CPDFieldTree* const fields = GetAllFields(document, true); // each notes it as it is read
    DocScriptState* const state = fields ? GetDocScriptState(document, false) : nullptr;
    if (!state)
        return;
    const DamageHeldBack damage{*fields}; // which is told to whoever fills it in
    std::vector<XFAOwnValue> ticks;
    // The list is emptied as it is read, so a second call doesn't repeat the same boxes. Names
    // that no longer lead to a field are passed over.
    for (const CAS::Text& name : std::exchange(state->onByPage, {}))
        if (CPDField* const field = FindFieldByName(fields, FormString::fromText(name.handle())))
            ticks.push_back({name, GetToldValue(*field)});
    TellXFAValues(document, ticks, "$$$/Dialogs/ImportData/ShownTicks");
}
