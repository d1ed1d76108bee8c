#pragma once

#include "forms/util/strings/form_string.h"
#include "pellumo/api/eshft.h"

class CPDField;

// "1.250" is 1250 where the field shows a decimal comma: the items of a list are written for
// people, and viewers that run no scripts store what was typed. Every other value, also one that an
// item exports without showing it, is its own answer.
FormString ReadStoredNumber(CPDField& field, const FormString& value);

// What scripts get for a value of the field. Other programs, items and defaults store "1.234,50 €"
// where its built-in format shows a number: scripts calculate with the 1234.50 that people see.
// Every other text is its own answer.
FormString ValueForScripts(CPDField& field, const FormString& value);
// What data mean by it, as ReadWrittenNumber does. In another language, they have "1250,5" for the
// 1250.5 of a field that takes no comma there from people; "1,250" is 1250 for it.
FormString ReadGivenNumber(CPDField& field, const FormString& given);
// "3 pcs": no number for scripts, however the field writes these.
bool IsNoNumber(CPDField& field, const FormString& value);
// What scripts get for it, as the type that it has for the field: amounts are numbers, which "+"
// adds, postcodes and phone numbers texts, and so are the dates of date fields.
ScriptValue NewValueForScripts(ScriptContext context, CPDField& field, const FormString& value);

// The number that people mean by "(5)" or "-€ 7,00", whatever form they write it into, as fields
// store it. Every other text is its own answer.
FormString ReadWrittenAmount(
    const FormString& text, bool hasDecimalComma, const FormString& currency);

// "+49 171 223 344", also where another form keeps numbers in a field of that name: nobody writes a
// plus before an amount of so many digits.
bool IsPhoneNumber(const FormString& text);

// The same as above for a text that people have typed where nothing has read it. There, "1.200" is
// 1200 with a decimal comma, while a stored value of that text is 1.2.
FormString ReadTypedAmount(const FormString& text, bool hasDecimalComma);
// Whether both may be one amount, where nothing tells which decimal mark they have: "41,00" is 41,
// and "1.250" is 1250 or 1.25.
bool MayBeSameAmount(const FormString& one, const FormString& other);

// While a total of the built-in kinds is calculated, what people have typed into fields without a
// format is read as the total shows its numbers: "10,000" is 10 or 10000, and "20 EUR" is 20.
// Scripts of other kinds get these texts as they are.
class AmountsForTotal {
public:
    explicit AmountsForTotal(CPDField& total);
    ~AmountsForTotal();
    AmountsForTotal(const AmountsForTotal&) = delete;
    AmountsForTotal& operator=(const AmountsForTotal&) = delete;

    static bool areWanted();
};

// A number as the field's built-in format shows it, with a minus where the field is red. Another
// field has it as it is.
FormString ShowNumber(CPDField& field, const FormString& number);
