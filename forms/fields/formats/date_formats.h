#pragma once

#include "forms/host/values/text.h"
#include "forms/util/strings/form_string.h"

#include <optional>

class CPDField;

// What the built-in format scripts make of dates and times. Dates without a zone are local ones.

// Nothing for a field without a date format.
std::optional<CAS::Text> GetFieldDatePicture(CPDField& field);
// Whether it has day and year: what people write as "06/2031" is no day.
bool ShowsWholeDates(CPDField& field);

// For a field that shows "2025-12-31", "31/12/25" may be that day, or one in 2031. Who types it
// there sees what becomes of it; where it comes from elsewhere, it is no date.
bool HasOpenYear(CPDField& field, const CAS::Text& date);

// By the format of the field, with the help of its document's scripts, which may delete it. False,
// and no change, when the text is no date of that format, or lacks the year that it shows.
bool ParseFieldDateTime(CPDField& field, const CAS::Text& text, HostTimeRec& time);
// The same as "D:yyyymmdd", with hours and minutes where the format has them. Null for no date.
FormString ParseFieldDateToPDFDate(CPDField& field, const FormString& value);

// Whether people have written day, month and year, and nothing else: what they write into a field
// without a format may be "5.7.", or "7/5 3pm".
bool IsDayWithYear(const CAS::Text& text);

// A PDF date as the format script would show it, such as AFDate_FormatEx("yyyy-mm-dd"). The date
// itself when it can't be shown.
CAS::Text FormatPDFDateByScript(const CAS::Text& date, const CAS::Text& script);

// These set hour, minute and second alone. "07", "0730" or "073000"; false for all else.
bool ParseCompactTimeText(const CAS::Text& text, HostTimeRec& time);
// Reads a compact time text, or the first three numbers of any text, such as "7:05 pm". Always
// true.
bool ParseTimeText(const CAS::Text& text, HostTimeRec& time);
