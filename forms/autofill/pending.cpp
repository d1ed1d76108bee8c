#include "forms/autofill/auto_fill.h"

// Nothing is remembered and nothing offered yet.

void AutoFillForgetViewDoc(ViewDoc) { }
void PrimeAutoFillForPageView(PageView) { }
void TermAutoFill() { }
bool IsAutoFillField(CPDField*)
{
    return false;
}
void RememberAutoFillEntry(ViewDoc, CPDField*, const CAS::Text&) { }
bool IsAutoFillPopupShown()
{
    return false;
}
bool PassKeyToAutoFillPopup(std::uint16_t, std::int16_t)
{
    return false;
}
