/*
 * Sets up and takes down the display of a form that is drawn from its layout, and keeps track of
 * the view it is shown in. create builds the drivers for screen, paper and reconciling, registers
 * the page content provider and, for an interactive form, the editors and the host's event
 * routines. detach undoes this in one go. In between, setEnabled swaps the provider in and out,
 * and ownsPageView tells whether a page view belongs to this display.
 */
#include "forms/document/xfa_form/display/xfa_display.h"

#include "forms/document/xfa_form/document_context.h"
#include "forms/document/xfa_form/drawers/widget_drawer.h"
#include "forms/document/xfa_form/editors/client_manager.h"
#include "forms/document/xfa_form/editors/field_editors.h"
#include "forms/document/xfa_form/rendering/form_rendering.h"
#include "forms/document/xfa_output/formfields/drivers/reconciling_driver.h"
#include "forms/document/xfa_output/toq/toq_driver.h"
#include "forms/fields/access/form_permissions.h"
#include "forms/host/tables/host_callback.h"
#include "forms/xfa/layout/layout_queries.h"
#include "forms/xfa/layout/pass/form_layout.h"
#include "pellumo/api/notifications.h"
#include "pellumo/api/pelu_view_user_interface.h"

std::shared_ptr<piXFADisplay> piXFADisplay::create(piDocumentContext& form,
    const RenderOptions& options, std::shared_ptr<XFAFormLayout> layout,
    XFATemplateResolver resolver, std::vector<std::shared_ptr<void>> services)
{
    // The constructor is private, so make_shared can't be used. Attaching waits until the shared
    // pointer exists, as shared_from_this has no owner to share before that.
    const std::shared_ptr<piXFADisplay> display(
        new piXFADisplay(form, std::move(layout), std::move(services)));
    display->attachToPageViews(options, std::move(resolver));
    return display;
}

piXFADisplay::piXFADisplay(piDocumentContext& form, std::shared_ptr<XFAFormLayout> layout,
    std::vector<std::shared_ptr<void>> services)
    : form_(form)
    , services_(std::move(services))
    , layout_(std::move(layout))
    , viewDocument_(PeluView.findViewDoc(form.getDocument()))
{
}

piXFADisplay::~piXFADisplay()
{
    detach();
}

void piXFADisplay::attachToPageViews(const RenderOptions& options, XFATemplateResolver resolver)
{
    XFAAppModelImpl* const appModel = form_.getAppModel();
    const XFALogMessenger messenger(new XFALogMessengerImpl);
    const auto newDriver = [&](TOQTarget target) {
        auto driver = std::make_unique<TOQDriver>(options, appModel, messenger, resolver);
        driver->target = target;
        driver->isInteractive = options.isInteractive;
        // Asks anew at each call, since permissions and the view may change while the form is
        // open. Capturing this is sound because the display owns the drivers that hold the
        // function.
        driver->mayFillIn = [this] {
            const PDDoc document = form_.getDocument();
            return document && CanFillInForm(document, PeluView.findViewDoc(document));
        };
        return driver;
    };
    screenDriver_ = newDriver(TOQTarget::screen);
    printDriver_ = newDriver(TOQTarget::print);
    reconDriver_ = std::make_unique<ReconDriver>(options, appModel, messenger, resolver);

    isAttached_ = true;
    // The host is given the address of this member and the display as client data, so both must
    // stay in place until the same address is unregistered.
    provider_ = {.document = form_.getDocument(),
        .draw = hostCallback<drawPageContent>(),
        .listFonts = hostCallback<enumeratePageFonts>(),
        .clientData = this};
    CoreTool.registerPageContentProvider(&provider_);
    // A form that isn't interactive gets no manager and no event routines, which is why other
    // methods test manager_ for null.
    if (options.isInteractive) {
        manager_ = std::make_unique<XFAClientManager>(*this);
        manager_->barcodeResolver = form_.rendering().getBarcodeResolver();
        AddXFAFieldEditors(*manager_);
        registerHandlers(true);
    }
    drawer_ = std::make_unique<piTOQWidgetDrawer>(*this);
    screenDriver_->openDocument();
    reconDriver_->openDocument();
    printDriver_->openDocument();
}

// Both directions must name the same routines with the same client data, or a routine would stay
// behind with a pointer to a display that has gone. A routine added to one branch belongs in the
// other too.
void piXFADisplay::registerHandlers(bool isOn)
{
    const auto notify = [&](HostNotification number, auto routine) {
        isOn ? PeluView.registerNotification(number, extensionID, routine, this)
             : PeluView.unregisterNotification(number, extensionID, routine, this);
    };
    if (isOn) {
        PeluView.registerClickProc(hostCallback<onClick>(), this);
        PeluView.registerCursorProc(hostCallback<onAdjustCursor>(), this);
        PeluView.registerPageViewContextClick(hostCallback<onRightClick>(), this);
        PeluView.registerPageViewKeyDown(hostCallback<onKeyDown>(), this);
        PeluView.registerDrawProc(hostCallback<onDraw>(), this);
    } else {
        PeluView.unregisterClickProc(hostCallback<onClick>(), this);
        PeluView.unregisterCursorProc(hostCallback<onAdjustCursor>(), this);
        PeluView.unregisterPageViewContextClick(hostCallback<onRightClick>(), this);
        PeluViewUserInterface.unregisterPageViewKeyDown(hostCallback<onKeyDown>(), this);
        PeluView.unregisterDrawProcWithData(hostCallback<onDraw>(), this);
    }
    notify(HostNotification::didChangePageView, hostCallback<onViewChanged>());
    notify(HostNotification::didActivatePageView, hostCallback<onPageViewActivated>());
    notify(HostNotification::willDrawPageView, hostCallback<onPageViewDrawBegin>());
    notify(HostNotification::didDrawPageView, hostCallback<onPageViewDrawEnd>());
}

void piXFADisplay::setEnabled(bool isOn)
{
    if (isOn == isEnabled_)
        return;
    // The focus goes, and the edit is committed, while ownsPageView still accepts the page views;
    // once isEnabled_ is false it refuses them.
    if (!isOn)
        killFocus();
    isEnabled_ = isOn;
    if (!isAttached_)
        return;
    if (isOn)
        CoreTool.registerPageContentProvider(&provider_);
    else
        CoreTool.unregisterPageContentProvider(&provider_);
    // The content of the pages now comes from elsewhere, so each page view is drawn again in full.
    for (std::int32_t i = 0; viewDocument_ && i < PeluView.getPageViewCount(viewDocument_); ++i)
        PeluView.invalidateRect(PeluView.getNthPageView(viewDocument_, i), nullptr);
}

void piXFADisplay::detach()
{
    // The flag falls before anything else happens, so a second call, from the destructor or from
    // within the steps below, returns at once, and ownsPageView is already false.
    if (!std::exchange(isAttached_, false))
        return;
    unregisterWindowEvents();
    if (manager_) {
        // The routines go first, so that no event reaches the editors while they are being ended.
        registerHandlers(false);
        manager_->endForGood();
    }
    screenDriver_->closeDocument();
    printDriver_->closeDocument();
    reconDriver_->closeDocument();
    // A disabled display has already unregistered its provider in setEnabled.
    if (isEnabled_)
        CoreTool.unregisterPageContentProvider(&provider_);
    tagger_.reset();
    viewDocument_ = nullptr;
    activePageView_ = focusPageView = nullptr;
}

// Prefers the page view that was activated last; without one, the host is asked for that of the
// view document.
PageView piXFADisplay::getPageView() const
{
    return activePageView_ ? activePageView_
        : viewDocument_    ? PeluView.getPageView(viewDocument_)
                           : nullptr;
}

bool piXFADisplay::ownsPageView(PageView pageView) const
{
    return isAttached_ && isEnabled_ && form_.getDocument() && !form_.rendering().hasFailed
        && viewDocument_ && pageView && PeluView.getPageViewDoc(pageView) == viewDocument_;
}

void piXFADisplay::setViewDocument(ViewDoc document)
{
    // Only a move from one view document to another fetches a new page view here. After null,
    // getPageView asks the host until a page view is activated.
    if (document && viewDocument_ && document != viewDocument_)
        activePageView_ = PeluView.getPageView(document);
    viewDocument_ = document;
    if (!document)
        activePageView_ = nullptr;
}

void piXFADisplay::killFocus()
{
    // The edited field must be in the present layout before the commit, since scripts may have
    // replaced the layout under it.
    followLayout();
    if (manager_)
        manager_->setFocus(nullptr, activationByProgram);
}

// Acts only if the node being edited has dropped out of the layout, say after a script merged the
// form again. During a pass it does nothing, because the pages are just then being replaced.
void piXFADisplay::followLayout()
{
    if (!manager_ || !manager_->getActiveEditor() || isInPass_)
        return;
    const XFALayoutNode edited = manager_->getFocusLayoutNode();
    if (edited && !IsLayoutNodeLive(edited))
        form_.rendering().rerender();
}
