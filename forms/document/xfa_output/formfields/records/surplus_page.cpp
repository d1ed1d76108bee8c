/*
 * Gathers what others have put on a page that goes onto one that stays, and tells whether anything
 * was moved.
 */
#include "forms/document/xfa_output/formfields/records/surplus_page.h"

#include "forms/document/xfa_output/formfields/records/drawing_of_others.h"
#include "forms/document/xfa_output/formfields/records/page_reset.h"

bool RescueFromSurplusPage(PDPage surplus, PDPage last, XFAAppModelImpl* appModel, bool isDrawnOn)
{
    bool hasAny = MoveComments(surplus, last);
    hasAny |= MoveFieldsOfOthers(surplus, last, appModel);
    // The drawing is asked for first, so that it is kept even where comments or fields have
    // already made hasAny true.
    return (isDrawnOn && KeepDrawingOfOthers(surplus, last)) || hasAny;
}
