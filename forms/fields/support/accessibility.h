#pragma once

class CPDField;
class FormString;

// Tells assistive technology of the value that a field has while it is edited. Nothing happens on a
// host without it.
void ReportFieldValueToAccessibility(CPDField* field, const FormString& value);
