#pragma once

#include "forms/fields/base/typed_format.h"
#include "forms/fields/formats/foreign_amounts.h"
#include "forms/util/strings/form_string.h"

#include <optional>
#include <string>

// Numbers and dates whose text leaves open what they are until one knows the form: "1,250" may be
// 1250, and "10/11/2029" may be in October.

// What the field means by a value: 1200 for "1.200,- €", and 1950-06-05 for "5. Juni 1950". Any
// other value is its own answer.
FormString GetMeantValue(CPDField& field, TypedFormat format, const FormString& value);

// Also where its default says 45,50 or 1.6.2027, and it holds 45.50 or 01.06.2027.
bool HasDefaultValue(CPDField& field);

// The same as `reader` stores it, which may take three decimals without a mark for thousands.
FormString StoreMeantValue(
    CPDField& reader, CPDField& source, TypedFormat format, const FormString& value);

// A value that was written for `source`, so that `field` means the same by it.
FormString RewriteValue(CPDField& field, CPDField& source, const FormString& value);

// Whether the value is written otherwise than the field writes them, and would be another one in a
// form of another language.
bool MayMeanAnotherValue(CPDField& field, const FormString& value);
// The same of a date such as 07/09/1951, which another version of the form may begin with the month
// where this one begins with the day.
bool MayBeInAnotherMonth(CPDField& field, const FormString& value);
// Whether it is so for certain, as with 18/03/2011 where this one begins with the month.
bool HasDayForMonth(CPDField& field, const FormString& value);

// The numbers before the year in "18/03/2011", in whichever order. Nothing where a point stands
// between them: before it, everybody has the day.
struct DayAndMonth {
    int first = 0, second = 0;
    char mark = 0;
    bool isOpen() const; // either may be the month
};
std::optional<DayAndMonth> ReadDayAndMonth(const std::string& date);

// One data file is written in one way: beside "1.250,00", "3.500" is 3500 also for a field that
// shows a decimal point.
class AmountsOfData {
public:
    void learn(CPDField& field, const FormString& text); // all of them, before any is read
    ForeignAmount classify(CPDField& field, const FormString& text) const;

private:
    bool hasPoint_ = false, hasComma_ = false; // before decimals
};
