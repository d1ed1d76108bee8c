#include "forms/scripts/field_scripts.h"

// Nothing checks signatures.
int ValidateSignature(PDDoc, CPDField*)
{
    return 1; // not known
}
