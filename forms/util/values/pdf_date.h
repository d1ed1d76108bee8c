#pragma once

#include "forms/util/strings/form_string.h"
#include "pellumo/api/types.h"

#include <cstdint>

// How far local time is ahead of UTC now, in minutes.
std::int16_t GetLocalZoneOffset();

// Local time of a moment in seconds since 1970, UTC; for 0 the current time.
HostTimeRec TimeRecFromSeconds(std::int64_t seconds);

// Reads "D:YYYYMMDDHHmmSSOHH'mm'"; the prefix and everything after the year may be missing. False
// for a malformed date. The record is filled as far as the string could be read in either case.
bool ParsePDFDate(const char* text, HostTimeRec& record);

// Writes the date by a picture such as "d mmm yyyy HH:MM:ss z". A backslash takes the next
// character as it is. The result has the encoding of the picture.
//
//   yyyy yy      year                     H HH    hours to 23
//   m mm         month                    h hh    hours to 12
//   mmm mmmm     name of the month        M MM    minutes
//   d dd         day                      s ss    seconds
//   ddd dddd     name of the weekday      t tt    a or p, am or pm
//   j jj jjj     year of the Japanese era: with its short name, its long name or no name
//   Z            +05'30' when it is not the local zone; ZZ always
//   z            +0530 always
FormString FormatDateByPicture(const HostTimeRec& record, const FormString& picture);

enum class DateForm {
    pdf = 0, // a PDF date, with the zone when it is not the local one
    plain = 1, // 2024.02.29 23:30:00
    display = 2, // as the host shows dates, with the zone when it is not the local one
    pdfWithZone = 3,
    localDisplay = 4, // as the host shows dates, in local time
};

// Null when the host gives no display form.
FormString FormatPDFDateToFormString(const HostTimeRec& record, DateForm form);
// The text becomes empty then.
void FormatPDFDateToText(const HostTimeRec& record, DateForm form, CAS::Text& text);
