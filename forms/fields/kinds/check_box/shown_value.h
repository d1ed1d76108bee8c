#pragma once

class CPDField;

// Once a field of any kind has another value: draws what depends on it. Each state of a check box
// has a look already, which may be another program's or that of a signed form, and keeps it.
void ShowFieldValue(CPDField& field);
