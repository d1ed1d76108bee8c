#pragma once

#include "forms/host/values/text.h"
#include "pellumo/api/types.h"

#include <vector>

class CPDField;

// Entries that a person typed before are offered again.

void AutoFillForgetViewDoc(ViewDoc view);
void EndAutoFillForDocument(ViewDoc view); // stores what was learnt from it
// Once its data has left, what was learnt is stored even if it is never saved. The view may be
// null.
void SetAutoFillKeepEntries(ViewDoc view, bool keep);
void PrimeAutoFillForPageView(PageView pageView); // with the fields of the pages now shown
void TermAutoFill();

// Whether entries of this field may be kept: never those of passwords, hidden or read-only fields.
bool IsAutoFillField(CPDField* field);
void RememberAutoFillEntry(ViewDoc view, CPDField* field, const CAS::Text& entry);
// Entries that fit into the field, the likeliest first. Weights go from 0 to 1.
std::vector<CAS::Text> GetAutoFillCandidates(
    ViewDoc view, CPDField* field, std::size_t atMost, double minimumWeight);

// The list of entries under the field. It shows those that go with the text, or none.
void UpdateAutoFillPopup(PageView pageView, PDAnnot annotation, const CAS::Text& text);
bool IsAutoFillPopupShown();
bool PassKeyToAutoFillPopup(std::uint16_t key, std::int16_t modifiers);
