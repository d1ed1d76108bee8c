#pragma once

#include "forms/host/values/text.h"

class CPDField;

// What the built-in format scripts make of dates and times.

// By the format of the field. False, and no change, when the text is no date of that format.
bool ParseFieldDateTime(CPDField& field, const CAS::Text& text, HostTimeRec& time);
bool ParseTimeText(const CAS::Text& text, HostTimeRec& time);

// A PDF date as the format script would show it, such as AFDate_FormatEx("yyyy-mm-dd").
CAS::Text FormatPDFDateByScript(const CAS::Text& date, const CAS::Text& script);
