#pragma once

#include "pellumo/api/types.h"

class CPDField;

namespace CAS {
class Text;
}

// Entries that a person typed before are offered again.

void AutoFillForgetViewDoc(ViewDoc view);
void PrimeAutoFillForPageView(PageView pageView); // with the fields of the pages now shown
void TermAutoFill();

// Whether entries of this field may be kept: never those of passwords, hidden or read-only fields.
bool IsAutoFillField(CPDField* field);
void RememberAutoFillEntry(ViewDoc view, CPDField* field, const CAS::Text& entry);
bool IsAutoFillPopupShown();
bool PassKeyToAutoFillPopup(std::uint16_t key, std::int16_t modifiers);
