#include "forms/document/formdata/old_totals.h"

#include "forms/document/pageview/documents/damage_held_back.h"
#include "forms/document/xfa_form/mirror/value_list.h"
#include "forms/fields/base/field.h"
#include "forms/fields/base/typed_format.h"
#include "forms/fields/formats/shown_numbers.h"
#include "forms/fields/tree/doc_script_state.h"
#include "forms/fields/tree/field_tree.h"
#include "forms/host/tables/atoms.h"

#include <vector>

void TellOfUnreadNumbers(PDDoc document)
{
    CPDFieldTree* const fields = GetAllFields(document, true);
    if (!fields || GetCalcOrderList(document).count() == 0)
        return;
    const DamageHeldBack damage{*fields}; // which is told to whoever fills it in
    std::vector<XFAOwnValue> words;
    fields->forEachField(true, [&](CPDField* field) {
        if (field->getType() != "Tx"_atom || field->getFlags() & flagReadOnly)
            return true;
        const FormString value = field->getValueKey(FormString::utf16);
        if (!value.isEmpty() && GetTypedFormat(*field) == TypedFormat::number
            && IsNoNumber(*field, value))
            words.push_back({field->getFullName().toText(), value.toText()});
        return true;
    });
    TellXFAValues(document, words, "$$$/Dialogs/ImportData/UnreadNumbers");
}
