/*
 * Empties pages and carries annotations from one page to another in the same document.
 * MoveAnnotToPage does each move; comments and links are then also fitted into the new page's box,
 * while fields of others keep their rectangle. The annotations to move are listed in full before
 * the first one moves, since moving changes the list being read. What is to survive must be moved
 * before ResetPage, which spares at most the signature widgets.
 */
#include "forms/document/xfa_output/formfields/records/page_reset.h"

#include "forms/document/xfa_output/pdf/pdf_driver.h"
#include "forms/fields/appearance/inherited_entries.h"
#include "forms/fields/base/field.h"
#include "forms/fields/tree/field_tree.h"
#include "forms/fields/tree/field_tree_notifications.h"
#include "forms/fields/tree/field_type_names.h"
#include "forms/host/tables/atoms.h"
#include "forms/host/tables/host_calls.h"
#include "forms/util/pdf/held_page.h"
#include "forms/util/pdf/pdf_objects.h"
#include "forms/util/pdf/release.h"
#include "forms/util/screen/annot_views.h"
#include "forms/util/strings/engine_strings.h"
#include "forms/xfa/form/model/form_model.h"
#include "pellumo/api/cos.h"
#include "pellumo/api/lost_entries.h"
#include "pellumo/api/page_pde_content.h"
#include "pellumo/api/pd_model.h"

#include <algorithm>
#include <cstdlib>

namespace {

constexpr std::int32_t lastAnnot = -2; // behind it

bool isSignatureWidget(PDAnnot annotation)
{
    return PDModel.getAnnotType(annotation) == "Widget"_atom
        && GetFieldTypeOfDict(PDModel.getAnnotCosObj(annotation)) == "Sig"_atom;
}

// A field stays as it is while its widget is on its way. Comments have none, though the name of who
// wrote one stands where fields have theirs.
class LockedField {
public:
    explicit LockedField(PDAnnot annotation)
        : annotation_(annotation)
        , isWidget_(PDModel.getAnnotType(annotation) == "Widget"_atom)
    {
        lock(1);
    }
    ~LockedField() { lock(0); }
    LockedField(const LockedField&) = delete;

private:
    void lock(std::uint16_t isLocked)
    {
        if (isWidget_)
            SetFieldLockProp(annotation_, isLocked);
    }

    PDAnnot annotation_;
    bool isWidget_;
};

// Where what lay in one rectangle lies in another one, which is as wide or smaller.
struct Placing {
    // One scale for both axes, so proportions stay.
    double scale = 1;
    FixedPoint from, to;

    Fixed place(Fixed value, Fixed FixedPoint::*axis) const
    {
        // Starting with 0.0 makes the whole sum a double, so differences of large coordinates
        // can't overflow. With from 100, to 50 and scale 0.5, the value 300 becomes 200 * 0.5 + 50
        // = 150.
        return static_cast<Fixed>((0.0 + value - from.*axis) * scale + to.*axis);
    }
};

// Pairs of coordinates, or lists of such.
void placePoints(CosObj points, const Placing& placing)
{
    // Even places hold x and odd ones y, counted anew in each inner list. What isn't an array,
    // such as a missing entry, ends the loop at once.
    for (std::int32_t i = 0; IsArray(points) && i < Cos.getArrayLength(points); ++i)
        if (const CosObj item = Cos.getArrayItem(points, i); IsArray(item))
            placePoints(item, placing);
        else
            Cos.putArrayItem(points, i,
                Cos.newFixed(Cos.getObjectDoc(points), false,
                    placing.place(
                        CosNumberToFixed(item), i % 2 ? &FixedPoint::y : &FixedPoint::x)));
}

}

void BringOntoPage(CosObj annotation, PDPage page)
{
    const FixedRect box = PDModel.getCropBox(page), rect = GetRectEntry(annotation, "Rect"_atom);
    const auto length = [](Fixed from, Fixed to) { return 0.0 + to - from; };
    const double width = length(rect.left, rect.right), height = length(rect.bottom, rect.top);
    // A rectangle with its sides swapped, or a page box without an area, gives nothing to fit, so
    // the annotation stays as it is. A width or height of 0 is allowed, as for a straight line;
    // that side then just doesn't limit the scale.
    if (width < 0 || height < 0 || length(box.left, box.right) <= 0
        || length(box.bottom, box.top) <= 0)
        return;
    Placing placing{.from = {rect.left, rect.bottom}};
    // The scale starts at 1 and can only fall, so nothing is enlarged. In a box of 400 by 600, a
    // rectangle of 800 by 300 gets 0.5 from its width and becomes 400 by 150.
    if (width > 0)
        placing.scale = std::min(placing.scale, length(box.left, box.right) / width);
    if (height > 0)
        placing.scale = std::min(placing.scale, length(box.bottom, box.top) / height);
    const auto clamp = [&](Fixed value, Fixed low, Fixed high, double size) {
        // The furthest start that keeps the far side inside. In a box from 0 to 400, a width of
        // 100 that starts at 350 is moved back to 300. The maximum keeps rounding from putting
        // this below low, which std::clamp doesn't allow.
        const double last = std::max<double>(low, high - size * placing.scale);
        return static_cast<Fixed>(std::clamp<double>(value, low, last));
    };
    placing.to = {clamp(rect.left, box.left, box.right, width),
        clamp(rect.bottom, box.bottom, box.top, height)};
    // What lies inside already isn't written at all.
    if (placing.scale == 1 && placing.from == placing.to)
        return;
    PutRectEntry(annotation, "Rect"_atom,
        {placing.to.x, placing.place(rect.top, &FixedPoint::y),
            placing.place(rect.right, &FixedPoint::x), placing.to.y});
    // These entries hold page coordinates of their own, so they need the same placing as Rect, or
    // the drawing would part from its rectangle. Rect is written before and doesn't depend on
    // them.
    tryHost([&] { // in a damaged one that is no number
        for (const Atom key : {Atom{"QuadPoints"_atom}, Atom{"InkList"_atom}, Atom{"L"_atom},
                 Atom{"Vertices"_atom}, Atom{"CL"_atom}})
            placePoints(Cos.getDictEntry(annotation, key), placing);
    });
}

void ResetPage(PDPage page, bool removesAll)
{
    const CosObj dictionary = PDModel.getPageCosObj(page);
    if (removesAll)
        ReleaseDrawn(dictionary);
    // Without removesAll the content is only detached from the page, and what it draws isn't
    // released.
    Cos.removeDictEntry(dictionary, "Contents"_atom);
    PDModel.setPageContentChanged(page);
    // Backwards, since each removal shifts the annotations behind it.
    for (std::int32_t i = PDModel.getPageAnnotCount(page); i-- > 0;) {
        const PDAnnot annotation = PDModel.getPageAnnot(page, i);
        const bool isSignature = isSignatureWidget(annotation);
        if (!removesAll && isSignature)
            continue;
        // Only a signature whose V, its own or inherited, is a dictionary keeps its look. The
        // widget of an unsigned field is released like the others.
        const CosObj widget = PDModel.getAnnotCosObj(annotation);
        // The look of a signature goes to another widget.
        if (removesAll && !(isSignature && IsDict(GetInheritedEntry(widget, "V"_atom))))
            ReleaseDrawn(widget);
        PDModel.removePageAnnot(page, i);
    }
}

bool RectsNearlyEqual(const FixedRect& one, const FixedRect& other)
{
    const auto isNear = [](Fixed a, Fixed b) {
        // Counted in the smallest steps of Fixed: 1000 and 1002 are near, 1003 isn't. The
        // difference is taken in 64 bits, where it can't overflow.
        constexpr std::int64_t tolerance = 2;
        return std::abs(std::int64_t{a} - b) <= tolerance;
    };
    return isNear(one.bottom, other.bottom) && isNear(one.top, other.top)
        && isNear(one.left, other.left) && isNear(one.right, other.right);
}

bool IsFieldOfOthers(CPDField& field, XFAAppModelImpl* appModel)
{
    // Without a form to compare with, no field counts as one of others, so MoveFieldsOfOthers then
    // moves nothing.
    XFAFormModelImpl* const form = GetXFAFormModel(appModel);
    XFANodeImpl* const root = form ? form->getFormRoot() : nullptr;
    if (!root)
        return false;
    const xqString name = XQStringFromFormString(field.getFullName());
    // The form's fields are called like its root or start with that name and a dot. The dot
    // matters: with a root form1, the field form10.total isn't one of its own, though the bare
    // prefix would match.
    const xqString own = root->getSOMExpression(form);
    // Of a damaged file, those stand alone that have lost their row.
    return !name.isEmpty() && name.view() != own.view()
        && !isDictEntryLost(field.getDict(), "Parent"_atom)
        && !name.view().starts_with(std::string(own.view()) + '.') && !field.getXFANode(true);
}

bool MoveAnnotToPage(PDAnnot annotation, PDPage page)
{
    const int former = GetAnnotPageIndex(annotation);
    if (former < 0 || former == PDModel.getPageNumber(page))
        return false;
    // The former page is looked up in the document of the new one, so both have to belong to the
    // same document.
    const HeldPage from = HeldPage::own(PDModel.acquirePage(PDModel.getPageDoc(page), former));
    const std::int32_t index = PDModel.getPageAnnotIndex(from.get(), annotation);
    if (index < 0)
        return false;
    // Held until the function returns, so it covers the moment in which the annotation is on
    // neither page.
    const LockedField locked(annotation);
    PDModel.removePageAnnot(from.get(), index);
    PDModel.addPageAnnot(page, lastAnnot, annotation);
    // P has to follow the move, as later searches for the annotation's page, such as the one
    // before it is removed, go by it.
    Cos.putDictEntry(PDModel.getAnnotCosObj(annotation), "P"_atom, PDModel.getPageCosObj(page));
    return true;
}

std::vector<PDAnnot> FindWidgetsOnPage(
    PDPage page, const std::function<bool(CPDField& field)>& isWanted)
{
    std::vector<PDAnnot> widgets;
    // Only collects; the page's list must not change while it is walked by index.
    for (std::int32_t i = 0; i < PDModel.getPageAnnotCount(page); ++i) {
        const PDAnnot annotation = PDModel.getPageAnnot(page, i);
        CPDField* const field = PDModel.getAnnotType(annotation) == "Widget"_atom
            ? GetFieldFromAnnot(annotation)
            : nullptr;
        if (field && isWanted(*field))
            widgets.push_back(annotation);
    }
    return widgets;
}

bool MoveFieldsOfOthers(PDPage former, PDPage page, XFAAppModelImpl* appModel)
{
    bool hasAny = false;
    // The list is complete before the loop starts. A plain or with assignment doesn't skip its
    // right side, so each field is moved even after the first success.
    for (const PDAnnot field :
        FindWidgetsOnPage(former, [&](CPDField& each) { return IsFieldOfOthers(each, appModel); }))
        hasAny |= MoveAnnotToPage(field, page);
    return hasAny;
}

namespace {

std::vector<CosObj> listAnnots(
    PDPage page, const std::function<bool(Atom type, CosObj annotation)>& isWanted)
{
    std::vector<CosObj> found;
    for (std::int32_t i = 0; i < PDModel.getPageAnnotCount(page); ++i) {
        const PDAnnot annotation = PDModel.getPageAnnot(page, i);
        // The test for a dictionary comes first, so isWanted is never asked about anything else.
        if (const CosObj dictionary = PDModel.getAnnotCosObj(annotation); IsDict(dictionary)
            && isWanted(PDModel.getAnnotType(annotation), dictionary)) // not lost
            found.push_back(dictionary);
    }
    return found;
}

void moveAnnots(const std::vector<CosObj>& annotations, PDPage former, PDPage page)
{
    for (const CosObj dictionary : annotations) {
        // Many programs don't say on which page it is.
        Cos.putDictEntry(dictionary, "P"_atom, PDModel.getPageCosObj(former));
        // P, just set to the former page, is replaced by the new one in the move. Fitting comes
        // last, as it measures against the new page.
        MoveAnnotToPage(PDModel.annotFromCosObj(dictionary), page);
        BringOntoPage(dictionary, page);
    }
}

}

bool MoveComments(PDPage former, PDPage page)
{
    // Anything that is neither a widget nor a link counts as a comment, pop-ups included.
    const std::vector<CosObj> comments = listAnnots(
        former, [](Atom type, CosObj) { return type != "Widget"_atom && type != "Link"_atom; });
    moveAnnots(comments, former, page);
    return !comments.empty();
}

std::vector<CosObj> ListLinksOfOthers(PDPage page)
{
    // Links that the form has drawn are told by linkNamePart, which may stand anywhere in their
    // name, the NM entry.
    return listAnnots(page, [](Atom type, CosObj link) {
        return type == "Link"_atom
            && CAS::Text::fromCosObject(Cos.getDictEntry(link, "NM"_atom)).utf8().find(linkNamePart)
            == std::string::npos;
    });
}

void MoveLinksOfOthers(PDPage former, PDPage page)
{
    moveAnnots(ListLinksOfOthers(former), former, page);
}

void PlaceAnnot(PDAnnot annotation, PDPage page, const FixedRect& rect)
{
    MoveAnnotToPage(annotation, page);
    // The result of the move doesn't matter, as a widget that is on the page already may still
    // need a new rectangle. One that differs only by rounding isn't set, which leaves the
    // annotation unchanged.
    if (!RectsNearlyEqual(PDModel.getAnnotRect(annotation), rect))
        PDModel.setAnnotRect(annotation, rect);
}
