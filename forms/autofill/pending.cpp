/*
 * Stands in for the memory of typed entries: calls that would learn or store do nothing, and
 * questions get "no" or an empty list.
 */
#include "forms/autofill/auto_fill.h"

// Nothing is remembered and nothing offered yet.

void AutoFillForgetViewDoc(ViewDoc) { }
void EndAutoFillForDocument(ViewDoc) { }
void SetAutoFillKeepEntries(ViewDoc, bool) { }
void PrimeAutoFillForPageView(PageView) { }
void TermAutoFill() { }
bool IsAutoFillField(CPDField*)
{
    // With this answer no field counts as one whose entries may be kept.
    return false;
}
void RememberAutoFillEntry(ViewDoc, CPDField*, const CAS::Text&) { }
std::vector<CAS::Text> GetAutoFillCandidates(ViewDoc, CPDField*, std::size_t, double)
{
    return {};
}
void UpdateAutoFillPopup(PageView, PDAnnot, const CAS::Text&) { }
bool IsAutoFillPopupShown()
{
    return false;
}
bool PassKeyToAutoFillPopup(std::uint16_t, std::int16_t)
{
    // False says that the key wasn't used by a list.
    return false;
}
