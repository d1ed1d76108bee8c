#pragma once

#include "forms/document/xfa_form/mirror/own_value.h"
#include "pellumo/api/types.h"

#include <string>
#include <vector>

// "price (12,50), count (many)": as many as an alert has room for, and how many there are beside
// them. What is told nowhere else is wanted in full.
enum class XFAValueLength { short_, full };
std::string ListXFAValues(
    const std::vector<XFAOwnValue>& values, XFAValueLength length = XFAValueLength::short_);

// The message has them in place of its "%1". Without any there is none.
void TellXFAValues(PDDoc document, const std::vector<XFAOwnValue>& values, const char* messageKey,
    bool isWarning = false);

// What a form's own scripts have put in the place of entries as it was opened: "Ann, now Bob".
void TellOfReplacedXFAEntries(const std::vector<XFAOwnValue>& replaced);
