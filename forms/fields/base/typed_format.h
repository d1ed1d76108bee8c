#pragma once

class CPDField;

// As what a text is read that a person types into the field: by its format script, or in an XFA
// form by its widget.
enum class TypedFormat { text, number, dateOrTime };
TypedFormat GetTypedFormat(CPDField& field);
