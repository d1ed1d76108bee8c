/*
 * Clears a copied value and then resets the field to its default, with calculations paused
 * throughout.
 */
#include "forms/fields/tree/copied_answers.h"

#include "forms/fields/base/field.h"
#include "forms/fields/base/field_value.h"
#include "forms/fields/tree/kept_answers.h"

void DropCopiedAnswer(CPDField& field)
{
    // A blank value needs no reset, so no scripts run for it.
    if (IsBlankValue(field.getEntry("V"_atom)))
        return;
    const FieldGuard guard{field};
    const CalculationPause pause{field.getDocument()};
    { // the new field's scripts may refuse the default
        const KeptAnswers none{field.getDocument()};
        field.setValue(Cos.getNullObject(), "V"_atom);
    }
    // False when a script has deleted the field meanwhile.
    if (guard)
        field.resetToDefault(false);
}
