#include "forms/fields/tree/copied_answers.h"

#include "forms/fields/base/field.h"
#include "forms/fields/base/field_value.h"
#include "forms/fields/tree/calculation_pause.h"

void DropCopiedAnswer(CPDField& field)
{
    const CalculationPause pause{field.getDocument()};
    if (!IsBlankValue(field.getEntry("V"_atom)))
        field.resetToDefault(false);
}
