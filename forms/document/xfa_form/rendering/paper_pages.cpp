/*
 * Prints a form with fixed pages as it is laid out now, without changing those pages.
 * IsXFAPrintedAnew decides whether that can and need be done; if so, XFAPaperPages opens a driver
 * for printing and registers a record with two callbacks. One draws the laid-out page that belongs
 * to a page of the document, the other decides about each annotation and its place. Both get the
 * object itself as their context, so it has to stay at its address from the registration until the
 * destructor withdraws the record.
 */
#include "forms/document/xfa_form/rendering/paper_pages.h"

#include "forms/document/xfa_form/display/page_painting.h"
#include "forms/document/xfa_form/mirror/value_list.h"
#include "forms/document/xfa_form/rendering/form_rendering.h"
#include "forms/document/xfa_form/rendering/page_writer.h"
#include "forms/document/xfa_form/rendering/signed_pages.h"
#include "forms/document/xfa_form/rendering/xfa_cut_texts.h"
#include "forms/document/xfa_output/formfields/records/drawing_of_others.h"
#include "forms/document/xfa_output/formfields/records/form_pages.h"
#include "forms/document/xfa_output/formfields/records/page_reset.h"
#include "forms/fields/access/signature_locks.h"
#include "forms/fields/appearance/fonts/document/font_services.h"
#include "forms/fields/appearance/fonts/document/pelu_font_service.h"
#include "forms/fields/base/field.h"
#include "forms/fields/tree/field_tree.h"
#include "forms/host/tables/atoms.h"
#include "forms/host/tables/host_callback.h"
#include "forms/util/pdf/held_page.h"
#include "forms/util/screen/annot_views.h"
#include "forms/util/screen/error_reports.h"
#include "forms/xfa/config/device/device_barcodes.h"
#include "forms/xfa/layout/layout_queries.h"
#include "pellumo/api/pd_model.h"

#include <algorithm>
#include <cstdlib>

namespace {

bool showsOtherObjects(XFALayoutNodeImpl& node)
{
    return (node.getBoxModel() && node.getBoxModel()->hasResolvedReferences())
        || std::ranges::any_of(
            node.children(), [](XFALayoutNodeImpl* child) { return showsOtherObjects(*child); });
}

bool isSigned(CPDField& field)
{
    return field.getType() == "Sig"_atom && !IsNull(GetSignature(field.getDict()));
}

// Null for a field that the form doesn't lay out.
XFALayoutNode findSignaturePlace(const XFALayout& layout, CPDField& field)
{
    // Only a signed field is looked up, so a signature field that nobody has signed has no place
    // here and hinders nothing.
    const XFANode node = isSigned(field) ? field.getXFANode(true) : nullptr;
    return node ? layout.getFirstLayoutNode(*node) : nullptr;
}

// A signature can move on its page, but not to another one.
bool staysOnPage(const XFALayout& layout, PDPage page, std::size_t index)
{
    // Looks for signed fields that are laid out on another page than this one; the page passes if
    // there are none. A signed field that the form doesn't lay out passes as well.
    return FindWidgetsOnPage(page, [&](CPDField& field) {
        const XFALayoutNode place = findSignaturePlace(layout, field);
        return place && layout.getPageIndex(*place) != index;
    }).empty();
}

// Paper has further pages of the last one's size, and behind that.
bool hasPlaceFor(const XFALayout& layout, PDDoc document, std::size_t pagesThere)
{
    // With 3 pages there and 5 laid out, the fourth and fifth must have the size of the third, and
    // the document may have no other pages, since the further ones come behind its last. Fewer
    // laid-out pages than there are fail, and an equal number passes at once. There must be at
    // least one page, as the last one's size is asked for.
    const auto sizeOf = [&](std::size_t page) { return layout.getPage(page)->getNominalExtent(); };
    const std::size_t count = layout.getPageCount();
    if (count <= pagesThere)
        return count == pagesThere;
    for (std::size_t i = pagesThere; i < count; ++i)
        if (sizeOf(i) != sizeOf(pagesThere - 1))
            return false;
    return static_cast<std::size_t>(PDModel.getPageCount(document)) == pagesThere;
}

std::unique_ptr<TOQDriver> newPaperDriver(piDocumentContext& form)
{
    XFAAppModelImpl* const appModel = form.getAppModel();
    RenderOptions options;
    options.document = form.getDocument();
    options.fontService = &GetFontServiceForDocument(form.getDocument(), true);
    options.imageService = form.rendering().getImageService();
    if (XDCModelImpl* const device = GetXDCModel(*appModel))
        options.barcodeResolver = NewXDCBarcodeResolver(*device);
    options.isInteractive = form.isInteractiveForm();
    auto driver = std::make_unique<TOQDriver>(
        options, appModel, new XFALogMessengerImpl, new XFATemplateResolverImpl);
    driver->target = TOQTarget::print;
    driver->isInteractive = options.isInteractive;
    // Whoever takes the driver has to close the document again, as the destructor of XFAPaperPages
    // does.
    driver->openDocument();
    return driver;
}

}

bool IsXFAPrintedAnew(piDocumentContext& form)
{
    const PDDoc document = form.getDocument();
    XFAFormLayout* const layout = form.rendering().getLayout();
    if (!document || !layout || form.needsDynamicRender(true))
        return false;
    // The later steps rely on these checks: noted pages that are all there can be turned into
    // indices, a list that isn't empty has a last page to compare with, and hasPlaceFor ensures a
    // laid-out page for each noted one.
    const auto noted = ReadNotedFormPages(document);
    if (!noted || !noted->areAllThere || noted->pages.empty() || HasOwnXFAPages(document)
        || !hasPlaceFor(*layout, document, noted->pages.size()))
        return false;
    bool isOutOfDate
        = !FindXFAFieldsUnlikePages(form).empty() || !FindXFATextsCutByPages(form).empty();
    // Goes on even when the form is known to be out of date, because any later page can still rule
    // the printing out. Only the search for references is spared then.
    for (std::size_t i = 0; i < noted->pages.size(); ++i) {
        const HeldPage page
            = HeldPage::own(PDModel.acquirePage(document, PDModel.pageFromCosObj(noted->pages[i])));
        if (HasDrawingOfOthers(page.get()) || !staysOnPage(*layout, page.get(), i))
            return false;
        isOutOfDate = isOutOfDate || showsOtherObjects(*layout->getPage(i));
    }
    return isOutOfDate;
}

XFAPaperPages::XFAPaperPages(const xqRef<piDocumentContext>& form)
    : form_(form)
{
    ReportingEngineErrors([&] {
        if (!form_ || !IsXFAPrintedAnew(*form_))
            return;
        // The position in this list is the index of the laid-out page, which draw() counts on.
        pages_ = ListFormPages(form_->getDocument());
        driver_ = newPaperDriver(*form_);
        const std::size_t count = form_->rendering().getLayout()->getPageCount();
        // Tells how many pages the paper has beyond those of the document: 5 laid out on 3 make 2.
        record_ = {form_->getDocument(), static_cast<std::int32_t>(count - pages_.size()),
            hostCallback<draw>(), hostCallback<place>(), this};
        setPaperPages(&record_);
    });
}

XFAPaperPages::~XFAPaperPages()
{
    // Without a driver this object has registered nothing, so it withdraws nothing either.
    if (!driver_)
        return;
    // Withdrawn before the driver's document is closed, so that no callback reaches a closed one.
    setPaperPages(nullptr);
    driver_->closeDocument();
}

bool XFAPaperPages::draw(
    PDPage page, std::int32_t further, TOQPortRecord* port, const FixedRect* part, void* self)
{
    XFAPaperPages& paper = *static_cast<XFAPaperPages*>(self);
    XFAFormLayout* const layout = paper.form_->rendering().getLayout();
    // Further pages are counted from the page that is passed in: the third page (position 2) with
    // 1 further page draws the laid-out page 3, the fourth. A page that isn't the form's gives
    // false, and so does a missing layout.
    const auto found = std::ranges::find(paper.pages_, PDModel.getPageCosObj(page));
    return layout && found != paper.pages_.end() && ReportingEngineErrors([&] {
        const XFAPageSpace space(page);
        const XFAPagePainting painting(*paper.driver_, *layout, space, port);
        paper.driver_->renderPageRect(*layout, space.fromPage(*part),
            static_cast<std::size_t>(found - paper.pages_.begin() + further));
    });
}

bool XFAPaperPages::place(PDAnnot annotation, FixedRect* rect, void* self)
{
    piDocumentContext& form = *static_cast<XFAPaperPages*>(self)->form_;
    CPDField* const field = PDModel.getAnnotType(annotation) == "Widget"_atom
        ? GetFieldFromAnnot(annotation)
        : nullptr;
    // True keeps the annotation on paper, with the rectangle as it is then. Fields of others stay
    // so, while unsigned ones of the form give false, as draw() paints the form from its layout.
    if (!field || IsFieldOfOthers(*field, form.getAppModel()))
        return true;
    if (!isSigned(*field))
        return false;
    const XFALayoutNode place = findSignaturePlace(*form.rendering().getLayout(), *field);
    if (!place)
        return true;
    const HeldPage page
        = HeldPage::own(PDModel.acquirePage(form.getDocument(), GetAnnotPageIndex(annotation)));
    const FixedPoint corner
        = XFAPageSpace(page.get())
              .toPage(place->getAbsolutePosition() + place->getWidgetExtent().getTopLeft());
    // Offsets up to 2 units are taken for the frame and change nothing. If either is larger, both
    // are applied: 30 to the right and 1 up moves all four edges, and the size stays the same.
    const Fixed right = corner.x - rect->left, up = corner.y - rect->top;
    if (constexpr Fixed frame = fixedFromInt(2); std::abs(right) > frame || std::abs(up) > frame)
        *rect = {rect->left + right, rect->top + up, rect->right + right, rect->bottom + up};
    return true;
}
