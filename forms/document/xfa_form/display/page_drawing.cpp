/*
 * Draws the laid-out form on the host's pages and brings the document's pages into line with the
 * layout. The host's callbacks get the display as an untyped pointer and hold a shared reference
 * to it while they work. Changes go the other way, through passes of the reconciling driver that
 * runPass starts; afterwards the focus is found again and the dirty pages are announced to the
 * host. Several steps can detach the display, so isAttached_ is asked again after them.
 */
#include "forms/document/xfa_form/display/page_painting.h"
#include "forms/document/xfa_form/display/xfa_display.h"
#include "forms/document/xfa_form/document_context.h"
#include "forms/document/xfa_form/drawers/widget_drawer.h"
#include "forms/document/xfa_form/editors/client_manager.h"
#include "forms/document/xfa_form/rendering/form_rendering.h"
#include "forms/document/xfa_form/rendering/layout_fonts.h"
#include "forms/document/xfa_form/rendering/pages_of_others.h"
#include "forms/document/xfa_output/formfields/drivers/reconciling_driver.h"
#include "forms/engine/base/at_end.h"
#include "forms/fields/appearance/fonts/document/font_services.h"
#include "forms/fields/appearance/fonts/document/pelu_font_service.h"
#include "forms/fields/support/doc_flags_guard.h"
#include "forms/host/tables/host_calls.h"
#include "forms/host/tables/notifications.h"
#include "forms/util/pdf/held_page.h"
#include "forms/util/pdf/pdf_objects.h"
#include "forms/util/screen/error_reports.h"
#include "pellumo/api/pd_model.h"

void piXFADisplay::drawPageContent(
    PDPage page, TOQPortRecord* port, const FixedRect* part, std::uint16_t flags, void* self)
{
    const std::shared_ptr<piXFADisplay> display
        = static_cast<piXFADisplay*>(self)->shared_from_this();
    if (!display->isEnabled_ || !display->isAttached_ || !port || !part)
        return;
    ReportingEngineErrors([&] {
        const XFAPageSpace space(page);
        const bool isForPaper = flags & PageContentProvider::onPaper;
        TOQDriver& driver = isForPaper ? *display->printDriver_ : *display->screenDriver_;
        // Paper has a driver of its own and takes no colours from the viewer.
        if (!isForPaper)
            display->takeViewerColours();
        // The port keeps the form's matrix only while this object lives, so it has to stand around
        // the call of renderPage.
        const XFAPagePainting painting(driver, *display->layout_, space, port);
        display->renderPage(
            display->getFormPage(PDModel.getPageNumber(page)), space.fromPage(*part), isForPaper);
    });
}

// The page is an index among the form's pages, and the rectangle is in the form's coordinates;
// drawPageContent converts both.
void piXFADisplay::renderPage(std::size_t page, const xqMeasureRect& update, bool isForPaper)
{
    // What is out of date is drawn as soon as the host is idle.
    if (form_.rendering().hasFailed || page >= layout_->getPageCount()
        || (wasRendered_ && !isRendering_ && layout_->isDirty()))
        return;
    if (isForPaper)
        printDriver_->renderPageRect(*layout_, update, page);
    else
        drawer_->drawPage(page, update);
}

void piXFADisplay::runPass(int kind)
{
    // Counted before the pass, which may add pages: 3 before and 5 after bring a refresh, while an
    // equal or smaller count doesn't.
    const std::int32_t pageCount = PDModel.getPageCount(form_.getDocument());
    {
        // The former value is put back instead of false, so that a pass inside another leaves the
        // flag set for the outer one.
        const AtEnd end([this, was = isInPass_] { isInPass_ = was; });
        isInPass_ = true;
        reconDriver_->setPageRange(0, layout_->getPageCount());
        WriteXFAPages(form_, [&] { reconDriver_->runPass(*layout_, ReconDriver::Pass{kind}); });
    }
    // What stands on new pages has its place on the screen only now.
    if (tagger_ && PDModel.getPageCount(form_.getDocument()) > pageCount)
        form_.rendering().refreshAccessibility();
}

void piXFADisplay::refindFocus()
{
    if (manager_ && isAttached_)
        manager_->onRelayout();
}

void piXFADisplay::announceChangedPages()
{
    for (std::size_t i = 0; i < layout_->getPageCount(); ++i)
        if (layout_->isPageDirty(i))
            if (const HeldPage page
                = HeldPage::own(PDModel.acquirePage(form_.getDocument(), getDocumentPage(i))))
                PDModel.setPageContentChanged(page.get());
    // Cleared after the loop, which still reads the marks page by page.
    layout_->clearDirty();
}

void piXFADisplay::renderDynamicPages()
{
    // From now on renderPage turns away a dirty layout, except while isRendering_ is set.
    wasRendered_ = true;
    FormsNotificationRecord record{.document = form_.getDocument()};
    BroadcastFormsNotification(FormsNotification::DynamicDocWillRender, record);
    {
        const AtEnd end([this] { isRendering_ = false; });
        isRendering_ = true;
        runPass(static_cast<int>(ReconDriver::Pass::reconcile));
        refindFocus();
        // Leaving here also skips the closing notification, while the guard still clears
        // isRendering_.
        if (!isAttached_)
            return;
        announceChangedPages();
        // The view document and the count are read anew for each view, since drawing one may
        // change them.
        for (std::int32_t i = 0; viewDocument_ && i < PeluView.getPageViewCount(viewDocument_); ++i)
            PeluView.drawNow(PeluView.getNthPageView(viewDocument_, i));
    }
    BroadcastFormsNotification(FormsNotification::DynamicDocDidRender, record);
    // Under a resting pointer there may be another field now.
    const CursorQuery last = std::exchange(cursorQuery_, {});
    if (isAttached_ && last.pageView && last.pageView == getPageView())
        manager_->mouseMove({static_cast<std::size_t>(last.page),
            devicePointToXFA(last.pageView, {last.x, last.y})});
}

// Does the same pass as renderDynamicPages, but sends no notifications and draws no views.
void piXFADisplay::renderIntoZazoForm()
{
    runPass(static_cast<int>(ReconDriver::Pass::reconcile));
    refindFocus();
    if (isAttached_)
        announceChangedPages();
}

bool piXFADisplay::refreshZazoForm()
{
    if (!isAttached_)
        return false;
    // The result says that a pass was run, not what it changed.
    runPass(static_cast<int>(ReconDriver::Pass::staticRendering));
    return true;
}

bool piXFADisplay::rerenderZazoForm()
{
    if (!isAttached_)
        return false;
    runPass(static_cast<int>(ReconDriver::Pass::rebuild));
    return true;
}

void piXFADisplay::enumeratePageFonts(
    PDPage page, PageContentProvider::FontProc callback, void* callbackData, void* self)
{
    const std::shared_ptr<piXFADisplay> display
        = static_cast<piXFADisplay*>(self)->shared_from_this();
    if (!display->isEnabled_ || !display->isAttached_ || !callback)
        return;
    const DocFlagsGuard unchanged(display->form_.getDocument());
    PeluFontService& fonts = GetFontServiceForDocument(display->form_.getDocument(), true);
    const auto tell = [&](const xqFontInstance& instance) {
        const CosObj dictionary = fonts.getFontResource(instance, false).dictionary;
        const PDFont font = IsDict(dictionary) ? PDModel.fontFromCosObj(dictionary) : nullptr;
        // A font without a dictionary gives true and the callback never hears of it; otherwise the
        // callback's own answer goes back to the enumeration.
        return !font || callback(font, 0, callbackData, font);
    };
    tryHost([&] {
        ReportingEngineErrors([&] {
            EnumerateLayoutFonts(
                *display->layout_, display->getFormPage(PDModel.getPageNumber(page)), tell);
        });
    });
}
