#pragma once

#include "pellumo/api/types.h"

#include <functional>
#include <vector>

class CPDField;
class XFAAppModelImpl;

// Pages whose annotations outlive what is drawn on them.

// Empties the page. Signature widgets stay, unless all annotations are to go for good.
void ResetPage(PDPage page, bool removesAll);

// No side differs by more than a number's rounding.
bool RectsNearlyEqual(const FixedRect& one, const FixedRect& other);

// Whether another program has put the field into the file: the form doesn't know it, and it isn't
// called like one that the form has had.
bool IsFieldOfOthers(CPDField& field, XFAAppModelImpl* appModel);

std::vector<PDAnnot> FindWidgetsOnPage(
    PDPage page, const std::function<bool(CPDField& field)>& isWanted);

// With its field. False when it is on no page, or on that one already.
bool MoveAnnotToPage(PDAnnot annotation, PDPage page);

// Moves the fields that other programs have put there. Whether there was any.
bool MoveFieldsOfOthers(PDPage former, PDPage page, XFAAppModelImpl* appModel);

// What people have put on a page stays with it, and in sight where the new one is smaller. Whether
// there was any.
bool MoveComments(PDPage former, PDPage page);

// The same for links, but for those that the form has drawn itself.
void MoveLinksOfOthers(PDPage former, PDPage page);
std::vector<CosObj> ListLinksOfOthers(PDPage page);

// Moves the annotation into the page's box, with all that its entries draw. What is larger than
// that is made as small.
void BringOntoPage(CosObj annotation, PDPage page);

// Where the widget of an object now stands: moved and resized only if it has to be.
void PlaceAnnot(PDAnnot annotation, PDPage page, const FixedRect& rect);
