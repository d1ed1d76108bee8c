/*
 * Runs the rendering of one form from its setup through layout to the pages. setupRendering makes
 * the services, the layout and then either a writer of pages or a live display; requestRelayout
 * runs the layout and brings the fields into line with it. After that, regenerate is the usual way
 * in, called when the host is idle and before saving: it lays out what has changed and writes or
 * draws the pages if needed. Layout can run scripts that close the document, so local references
 * are held and the document is asked for again after such steps. A failure sets hasFailed, which
 * stops further rendering.
 */
#include "forms/document/xfa_form/rendering/form_rendering.h"

#include "forms/document/xfa_form/accessibility/accessibility_tagger.h"
#include "forms/document/xfa_form/display/page_space.h"
#include "forms/document/xfa_form/display/xfa_display.h"
#include "forms/document/xfa_form/document_context.h"
#include "forms/document/xfa_form/editors/client_manager.h"
#include "forms/document/xfa_form/events/event_dispatch.h"
#include "forms/document/xfa_form/loading/form_loading.h"
#include "forms/document/xfa_form/mirror/field_mirror.h"
#include "forms/document/xfa_form/rendering/document_images.h"
#include "forms/document/xfa_form/rendering/layout_fonts.h"
#include "forms/document/xfa_form/rendering/page_writer.h"
#include "forms/document/xfa_form/rendering/pages_of_others.h"
#include "forms/document/xfa_form/rendering/signed_pages.h"
#include "forms/document/xfa_form/saving/transient_objects.h"
#include "forms/document/xfa_form/xdp/data_files.h"
#include "forms/document/xfa_output/formfields/drivers/driver_factory.h"
#include "forms/engine/base/at_end.h"
#include "forms/fields/appearance/fonts/document/font_services.h"
#include "forms/fields/appearance/fonts/document/pelu_font_service.h"
#include "forms/fields/base/field_edit_handler.h"
#include "forms/fields/support/self_heal_offers.h"
#include "forms/fields/textedit/host_errors.h"
#include "forms/fields/textedit/text/link_style.h"
#include "forms/fields/textedit/text_edit.h"
#include "forms/host/resources/ui_string_ids.h"
#include "forms/host/resources/ui_strings.h"
#include "forms/host/tables/host_callback.h"
#include "forms/util/screen/error_reports.h"
#include "forms/xfa/config/device/device_barcodes.h"
#include "forms/xfa/config/settings/configuration_model.h"
#include "forms/xfa/dom/queries/node_paths.h"
#include "forms/xfa/layout/images/href_service.h"
#include "forms/xfa/layout/images/image_service.h"
#include "forms/xfa/layout/pass/form_layout.h"
#include "forms/xfa/layout/traversal/traversal_order.h"
#include "pellumo/api/dig_sig_priv.h"
#include "pellumo/api/pd_model.h"
#include "pellumo/api/pelu_support.h"
#include "pellumo/api/pelu_view.h"
#include "system/work_limit.h"

namespace {

// The version of XFA that the output is to be of: by the configured version of PDF, else by the
// template's own.
XFAVersion chooseVersion(const XFAFormAnalysis& analysis, XFAVersion ofTemplate)
{
    constexpr XFAVersion firstOf15 = 21, firstOf16 = 22, firstOf165 = 24, firstOf17 = 25;
    // Without a configured version the template decides, but a form that is to be rendered gets at
    // least 22: a template of 21 becomes 22, one of 24 stays.
    if (analysis.version.isEmpty())
        return analysis.needsDynamicRender || analysis.catalogNeedsRendering
            ? std::max(ofTemplate, firstOf16)
            : ofTemplate;
    if (analysis.version == "1.5"_xq)
        return firstOf15;
    if (analysis.version == "1.6"_xq)
        return firstOf16;
    if (analysis.version == "1.65"_xq)
        return firstOf165;
    // A negative extension level stands for none given: the result is at least 25, and a template
    // of 27 keeps its 27.
    if (analysis.version == "1.7"_xq && analysis.extensionLevel < 0)
        return std::max(ofTemplate, firstOf17);
    // Levels 0 to 10 are counted on from 25, so level 3 gives 28 and level 10 gives 35. Higher
    // levels, and versions not named here, get the newest.
    if (analysis.version == "1.7"_xq && analysis.extensionLevel <= 10)
        return firstOf17 + static_cast<XFAVersion>(analysis.extensionLevel);
    return newestXFAVersion;
}

// The pointer is the one that setupRendering registers. close takes it back with the same function
// and pointer, so the host doesn't call this for a form that is gone.
void regenerateWhenIdle(void* form)
{
    static_cast<piDocumentContext*>(form)->rendering().regenerate(true);
}

}

namespace {

// Where the pages have widgets: those speak for themselves while they are edited.
class WidgetsOfForm final : public XFAAccessibleView {
public:
    explicit WidgetsOfForm(piDocumentContext& form)
        : form_(form)
    {
    }
    std::optional<DeviceRect> getWidgetDeviceRect(XFALayoutNodeImpl& node) override
    {
        const ViewDoc view = PeluView.findViewDoc(form_.getDocument());
        XFAFormLayout* const layout = form_.rendering().getLayout();
        if (!view || !layout)
            return {};
        const DeviceRect rect = GetXFANodeDeviceRect(
            PeluView.getPageView(view), form_.getDocument(), *layout, node, true);
        // An empty rectangle means that the node has no place on the screen, and is passed on as
        // no value.
        return rect == DeviceRect() ? std::nullopt : std::optional(rect);
    }
    bool isEdited(const XFALayoutNodeImpl& node) override
    {
        const ViewDoc view = PeluView.findViewDoc(form_.getDocument());
        // Having the focus isn't enough: the annotation must be in active edit or have a list box
        // selection, and must belong to the form node that is asked about.
        const PDAnnot focus = view ? PeluView.getFocusAnnot(PeluView.getPageView(view)) : nullptr;
        return focus && (IsAnnotInActiveEdit(view, focus) || FindListBoxEditSelection(focus))
            && form_.findNode(focus) == node.getFormNode();
    }

private:
    piDocumentContext& form_;
};

}

// What the rendering owns. The layout has plain pointers to the images, the links and the
// barcodes, and the order is built on the layout, so these have to live as long as whatever uses
// them. Of pages and display, at most one is made.
struct XFAFormRendering::State {
    // Pages that come from the file have their own tags, and fields that speak for themselves. That
    // holds for those that were written just now and stay.
    void dropStaleTagger(const piDocumentContext& form)
    {
        if (!form.needsDynamicRender(true))
            tagger.reset();
    }

    std::shared_ptr<XFAImageService> images;
    std::shared_ptr<XFAHrefService> hrefs;
    XDCBarcodeResolver barcodes;
    std::shared_ptr<XFAFormLayout> layout;
    // Made together with the layout and released before it.
    std::optional<XFATraversalOrder> order; // as soon as there is a layout
    XFATemplateResolver resolver{new XFATemplateResolverImpl};
    std::unique_ptr<XFAPageWriter> pages; // of a form whose pages are written into the document
    std::shared_ptr<piXFADisplay> display; // of one whose pages are drawn live
    std::unique_ptr<piXFAAccessibilityTagger> tagger; // where no display has one
    std::unique_ptr<WidgetsOfForm> widgets; // its view
    XFAKnownPages knownPages;
    bool hasIdleProc = false;
    // The comparison is made once, in the first regenerate that reaches it.
    bool areOwnTextsCompared = false;
    bool isWritingAgain = false; // pages that were to be written once
    // Keeps regenerate from being entered again, by a script for example, and rerender from coming
    // in between.
    bool isRegenerating = false;
    // Keeps rerender out while the layout is running.
    bool isLayingOut = false;
    // Set by showPagesForSave when the display was refreshed, so that endPagesForSave knows
    // whether there is something to take back.
    bool showsPagesForSave = false;
};

XFAFormRendering::XFAFormRendering(piDocumentContext& form)
    : form_(form)
    , state_(std::make_unique<State>())
{
}

XFAFormRendering::~XFAFormRendering()
{
    close();
}

// Runs from the destructor as well, so possibly a second time; the exchange keeps the idle
// procedure from being unregistered twice.
void XFAFormRendering::close()
{
    ForgetCommentsOnNotice(form_.getDocument());
    state_->knownPages = {};
    if (std::exchange(state_->hasIdleProc, false))
        PeluView.unregisterIdleProc(hostCallback<regenerateWhenIdle>(), &form_);
    state_->tagger.reset();
    state_->pages.reset();
    // Others may still hold the display through a shared pointer, so it is cut off from the form
    // before it is released here.
    if (state_->display)
        state_->display->detach();
    state_->display.reset();
    // The order goes before the layout it was built on, and the layout before the services it
    // points to.
    state_->order.reset();
    state_->layout.reset();
    state_->images.reset();
    state_->hrefs.reset();
    state_->barcodes = {};
}

XFAFormLayout* XFAFormRendering::getLayout() const
{
    return state_->layout.get();
}

XFAKnownPages& XFAFormRendering::getKnownPages() const
{
    return state_->knownPages;
}

XFATraversalOrder* XFAFormRendering::getTraversalOrder() const
{
    // Null until setupRendering has made a layout, and again after close.
    return state_->order ? &*state_->order : nullptr;
}

XFAImageService* XFAFormRendering::getImageService() const
{
    return state_->images.get();
}

const XFABarcodeResolver* XFAFormRendering::getBarcodeResolver() const
{
    return state_->barcodes.get();
}

// Can be called repeatedly: each part is made only where it is missing. prepareWritingAgain relies
// on this to get a new writer for the layout that is already there.
void XFAFormRendering::setupRendering()
{
    XFAAppModelImpl& appModel = *form_.getAppModel();
    const XFAFormAnalysis& analysis = form_.getAnalysis();
    const XFAVersion version = chooseVersion(analysis, form_.getTemplateVersion());
    XFAConfigurationModelImpl* config = GetXFAConfigurationModel(appModel);
    // A form without a configuration leads to null here and below, and the services are then made
    // without settings.
    XFANodeImpl* present = config ? PeekXFAPath(config, {XFATag::present}) : nullptr;
    XFANodeImpl* common = present ? PeekXFAPath(present, {XFATag::common}) : nullptr;

    // Has to come before the device model is fetched, because it detaches the one that came with
    // the form.
    LoadXFADeviceConfiguration(form_);
    XDCModelImpl* device = GetXDCModel(appModel);
    if (!state_->images) {
        state_->images = std::make_shared<XFAImageService>(common);
        state_->images->setDocumentPath(GetDocumentPathText(form_.getDocument(), {}));
        state_->images->setImageHandler(PDFImageHandler(form_.getDocument()));
        state_->images->outputSettings
            = {.grayPolarity = true, .colourOutputA = true, .colourOutputB = true};
    }
    if (!state_->hrefs)
        state_->hrefs = std::make_shared<XFAHrefService>(common);
    if (!state_->barcodes && device)
        state_->barcodes = NewXDCBarcodeResolver(*device);

    constexpr XFAVersion firstLaidOut = 22;
    // With a configured version of 1.5 the result is 21, and setup ends here: images, links and
    // barcodes are there, but getLayout stays null and the methods that need a layout return at
    // once.
    if (version < firstLaidOut)
        return;
    PeluFontService& fonts = GetFontServiceForDocument(form_.getDocument(), true);
    if (!state_->layout) {
        // These are plain pointers to services owned by the state, which is why the images and
        // links are made first.
        state_->layout = XFAFormLayout::create(
            {.fonts = &fonts, .images = state_->images.get(), .hrefs = state_->hrefs.get()},
            &appModel);
        state_->order.emplace(*state_->layout);
        state_->layout->createLayoutPseudoModel(false);
        state_->layout->getLayoutEnv().barcodeResolver = state_->barcodes.get();
    }

    // A form that needs no rendering gets neither writer nor display, only the layout.
    if ((analysis.needsDynamicRender || analysis.catalogNeedsRendering) && !state_->pages
        && !state_->display) {
        RenderOptions options;
        options.creator = options.producer = "Zorvik Pellumo 8.0"_xq;
        options.scriptModel = analysis.isScriptModelNone ? "none"_xq : "XFA"_xq;
        options.fontService = &fonts;
        options.imageService = state_->images.get();
        options.barcodeResolver = state_->barcodes;
        options.document = form_.getDocument();
        options.targetVersion = version;
        ReadXFAPageOptions(present, options);
        // Depends on the options just read: any compression level other than 0 decides alone, and
        // the logical structure is asked only at level 0.
        packingFlags = options.compressionLevel != 0 ? 0x1BA
            : options.compressLogicalStructure       ? 4
                                                     : 1;
        // Pages that are written again count as dynamic, even if the form as analysed isn't.
        options.isDynamic = analysis.needsDynamicRender || state_->isWritingAgain;
        options.isInteractive = analysis.isInteractive;
        if (analysis.usesZazoFormLayout) {
            KeepSignedContent(form_.getDocument());
            FindXFAPages(form_, 0);
            JoinXFAPages(form_.getDocument());
            KeepCommentsOnNotice(form_.getDocument());
            state_->display = piXFADisplay::create(
                form_, options, state_->layout, state_->resolver, {state_->images, state_->hrefs});
        } else
            state_->pages = std::make_unique<XFAPageWriter>(form_,
                CreateFormFieldDriver(
                    options, &appModel, new XFALogMessengerImpl, state_->resolver));
    }
    // Later calls find the flag set and don't register a second time.
    if (!std::exchange(state_->hasIdleProc, true))
        PeluView.registerIdleProc(hostCallback<regenerateWhenIdle>(), &form_, 0);
    // This only asks for a layout; it is run by requestRelayout.
    state_->layout->requestRelayout(true);
}

// isFull goes to the layout run. isForced asks for a new layout even in a form that isn't
// interactive; without it, such a form only runs what has been asked for already.
void XFAFormRendering::requestRelayout(bool isFull, bool isForced)
{
    const std::shared_ptr<XFAFormLayout> layout = state_->layout; // scripts run
    if (!layout)
        return;
    const bool isInteractive = form_.isInteractiveForm();
    if (isInteractive || isForced)
        layout->requestRelayout(isInteractive);
    const auto layOut = [&] {
        // The former value is put back rather than false, so an inner run doesn't end the mark of
        // an outer one, even when it throws.
        const AtEnd end([this, was = state_->isLayingOut] { state_->isLayingOut = was; });
        state_->isLayingOut = true;
        layout->runLayout(isFull);
    };
    // The pages of a static form are there, whatever becomes of this.
    if (form_.needsDynamicRender(true))
        layOut();
    else
        try {
            layOut();
        } catch (const xqException&) {
        }
    // A script may have closed the document during the layout, and nothing below can do without
    // it.
    if (!form_.getDocument())
        return;
    XFAFieldMirror& fields = form_.fields();
    // With pages of its own, the form exchanges values with the fields once it has been loaded,
    // but during loading or restoring it only shows its own. A dynamic form takes over unbound
    // values and leaves the rest pending, because its fields are still to be written.
    if (!form_.needsDynamicRender(true)) {
        fields.syncPageFields();
        fields.syncFields(form_.loading().wasLoadedOnce && !form_.loading().isRestoring
                ? XFAFieldSync::exchange
                : XFAFieldSync::showAll);
    } else if (form_.loading().wasLoadedOnce) {
        fields.syncFields(XFAFieldSync::takeUnbound);
        fields.isSyncPending = true;
    }
    // This state is the measure for later: what differs from the pages now was so from the start
    // and isn't the result of a change.
    if (!form_.loading().wasLoadedOnce) { // nobody has changed anything yet
        state_->knownPages.fieldsUnlikePages = FindXFAFieldsUnlikePages(form_);
        state_->knownPages.signaturesOutOfSight = FindXFASignaturesOutOfSight(form_);
        if (!form_.needsDynamicRender(true) && !HasOwnXFAPages(form_.getDocument()))
            KeepXFATextsOfPages(form_, XFAPageSource::file);
    }
    refreshAccessibility();
}

piXFAAccessibilityTagger* XFAFormRendering::getAccessibility() const
{
    // The tagger of the display goes first; the state has its own only for forms without a
    // display.
    return state_->display ? state_->display->getAccessibilityTagger() : state_->tagger.get();
}

void XFAFormRendering::refreshAccessibility()
{
    state_->dropStaleTagger(form_);
    // Nothing is tagged without a layout, for pages that come from the file, without the host's
    // accessibility routines, or where dynamic content is suppressed.
    if (!state_->layout || !form_.needsDynamicRender(true)
        || !PeluSupport.isTableAvailable(AccessTable::routines)
        || (DigSigPrivHFT && DigSigPrivHFT.isDynamicContentSuppressed(form_.getDocument())))
        return;
    const std::shared_ptr<piXFADisplay> display = state_->display;
    if (display)
        display->ensureAccessibilityTagger();
    else if (!state_->tagger) {
        // The view is needed here because these pages have real widgets, which the tagger asks for
        // their place and whether they are being edited.
        state_->tagger = std::make_unique<piXFAAccessibilityTagger>(*state_->layout, form_);
        state_->widgets = std::make_unique<WidgetsOfForm>(form_);
        state_->tagger->setView(state_->widgets.get());
    }
    piXFAAccessibilityTagger* const tagger = getAccessibility();
    if (!tagger)
        return;
    // Whatever goes wrong there, the form is laid out.
    tryHost([&] {
        tagger->attachDocument(form_.getDocument());
        if (display)
            display->registerFieldActions();
        ReportingEngineErrors([&] { tagger->rebuild(true); });
    });
}

void XFAFormRendering::renderIntoZazoForm()
{
    // All of these have to hold before the pages are touched. rerender and prepareWritingAgain set
    // isEnabled for this reason.
    if (!isEnabled || isSigning || hasFailed || !state_->layout || !form_.needsDynamicRender(true))
        return;
    // The annotations in the list are about to be replaced; the next search lists them again.
    links_.reset();
    // The temporary copy keeps the display alive during the call, even if the form is closed
    // meanwhile.
    if (state_->display)
        std::shared_ptr(state_->display)->renderIntoZazoForm();
    else if (state_->pages) {
        // As long as the former order holds them, objects that are laid out anew count as there,
        // and a group would have two buttons for one answer.
        ReportingEngineErrors([&] { state_->order->getNodes(); });
        // What scripts change while pages are laid out is written with them.
        if (!state_->layout->hasDirtyNodes())
            state_->layout->haveContentsChanged = false;
        state_->pages->write(*state_->layout);
        // Once written, the form may count as one with pages of its own, and its tagger then no
        // longer fits.
        state_->dropStaleTagger(form_);
    }
}

bool XFAFormRendering::needsRegeneration() const
{
    // A writer or display is made only after the layout and released before it, so the layout
    // needs no test of its own here.
    return (state_->pages || state_->display) && form_.needsDynamicRender(true)
        && state_->layout->isDirty();
}

void XFAFormRendering::regenerate(bool reportsErrors)
{
    // hasFailed isn't reset here, so after a failure the idle calls end at this line.
    if (state_->isRegenerating || !state_->layout || hasFailed || !form_.getDocument())
        return;
    const xqRef<piDocumentContext> held(&form_); // a script may close the document
    // Has to be declared after the reference above: locals go in reverse order, so the form still
    // exists when this runs. If the time for work is up, that counts as a failure and later calls
    // do nothing.
    const AtEnd end([&] {
        state_->isRegenerating = false;
        hasFailed |= os::WorkLimit::isPresentTimeUp();
    });
    state_->isRegenerating = true;
    const std::int32_t error = tryHost([&] {
        try {
            // Merged data may change any part, so a full layout follows. Otherwise only nodes that
            // are dirty lead to a layout, and without them the last one is kept.
            if (form_.loading().isMergePending) {
                form_.loading().mergeFormData(true);
                requestRelayout(true, false);
            } else if (state_->layout && state_->layout->hasDirtyNodes()) {
                // A script that ran outside the form's events may have moved rows: the fields are
                // to show those before the form takes any value from them.
                if (!form_.needsDynamicRender(true))
                    form_.fields().syncFields(XFAFieldSync::showAll);
                requestRelayout(false, false);
            }
            if (!form_.getDocument())
                return;
            TellOfOldXFATexts(form_);
            // Scripts may have changed what a text shows before there was a layout that could tell.
            if (!std::exchange(state_->areOwnTextsCompared, true) && !form_.needsDynamicRender(true)
                && HasOwnXFAPages(form_.getDocument()))
                state_->layout->haveContentsChanged |= HasOldXFATexts(form_);
            // The exchange stands first so that the flag is cleared for dynamic forms as well,
            // whose changes are found through the dirty layout instead.
            const bool changesPages = std::exchange(state_->layout->haveContentsChanged, false)
                && !form_.needsDynamicRender(true);
            // Only pages that the form has written itself may be written again, and not while
            // signing. On other pages a change can't be shown, so the person is told of it.
            const bool writesAgain
                = changesPages && !isSigning && HasOwnXFAPages(form_.getDocument());
            if (changesPages && !writesAgain) {
                TellOfXFAFieldsUnlikePages(form_);
                TellOfXFATextsUnlikePages(form_);
            }
            if ((changesPages && !writesAgain) || needsRegeneration())
                TellOfXFASignaturesOutOfSight(form_);
            if (writesAgain)
                prepareWritingAgain();
            // Asked anew, not taken from above: prepareWritingAgain may have turned a form with
            // fixed pages into one to be rendered, or a script may have closed the document.
            if (form_.getDocument() && needsRegeneration()) {
                if (const std::shared_ptr<piXFADisplay> display = state_->display)
                    display->renderDynamicPages();
                else
                    renderIntoZazoForm();
                if (writesAgain && form_.getDocument()) {
                    // Whoever got the focus may have asked before the form counted as written.
                    form_.fields().isSyncPending = true;
                    // The fields have just been written, so they get the values of the form and
                    // not the other way round.
                    form_.fields().syncFields(XFAFieldSync::showAll);
                }
                if (form_.getDocument())
                    form_.events().updatePointerAfterRender();
            } else {
                form_.pendingFocus = {}; // else it would go there when somebody is elsewhere
            }
        } catch (const xqExFull& failure) {
            // Set before the report, so that nothing is rendered while the person is looking at
            // the message.
            hasFailed = true;
            reportFailure(failure);
        } catch (const xqException&) {
            hasFailed = true;
        }
    });
    // Set after a failure too, since part of the pages may have changed by then.
    arePagesOutOfDate = true;
    if (!error && reportsErrors && form_.getDocument())
        form_.events().reportModelErrors();
}

// A form that is written when it is opened goes on as one with pages of its own. What its scripts
// show or hide, and texts that grow, change these: so it is laid out once more, as if it were only
// being opened.
void XFAFormRendering::prepareWritingAgain()
{
    // What is chosen in a list box goes with its widget, unless the form has it.
    if (const ViewDoc view = PeluView.findViewDoc(form_.getDocument()))
        CommitListBoxEdit(view);
    // Committing the choice can run scripts, and these can close the document.
    if (!form_.getDocument())
        return;
    form_.fields().isSyncPending = true;
    // Values that only the fields have are taken into the form before the fields are written anew,
    // or they would be lost.
    form_.fields().syncFields(XFAFieldSync::takeUnbound);
    // The changed analysis makes setupRendering create a writer again, for which the old one has
    // to be released first.
    XFAFormAnalysis analysis = form_.getAnalysis();
    analysis.catalogNeedsRendering = true;
    form_.setAnalysis(analysis);
    // Otherwise renderIntoZazoForm would return at its first test.
    isEnabled = true;
    const AtEnd end([this] { state_->isWritingAgain = false; });
    // Read by setupRendering for the options of the new writer, and reset at the end even if
    // something throws.
    state_->isWritingAgain = true;
    state_->pages.reset();
    setupRendering();
    // Everything is laid out, but nothing is written yet; regenerate does that when this returns.
    requestRelayout(true, false);
}

void XFAFormRendering::reportFailure(const xqExFull& error)
{
    // Holds an error code at first. Only if DecodeSelfHealError accepts it is it used as a
    // language; any other error gets the ordinary report.
    std::int32_t language = MapEngineErrorToHostError(error);
    if (!DecodeSelfHealError(language))
        return ReportEngineException(error);
    hasFailed = true;
    CAS::Text message = MakeUIStringText(IDS_SELFHEAL_FORM_FILL);
    message.append(MakeUIStringText(IDS_SELFHEAL_FORM_WARNING));
    if (form_.getDocument())
        OfferSelfHealLanguageSupport(PeluView.findViewDoc(form_.getDocument()), language, message);
}

void XFAFormRendering::rerender()
{
    // Not within a layout or a regenerate, which would otherwise work on pages that change under
    // them.
    if (!state_->layout || state_->isLayingOut || state_->isRegenerating
        || !form_.needsDynamicRender(true))
        return;
    if (state_->layout->hasDirtyNodes())
        requestRelayout(false, false);
    // A display draws again only when the layout is dirty, whereas a writer goes on and writes in
    // either case.
    if (state_->display && !state_->layout->isDirty())
        return;
    // Rendering is allowed for this one call, and the former setting comes back afterwards.
    const AtEnd end([this, was = isEnabled] { isEnabled = was; });
    isEnabled = true;
    renderIntoZazoForm();
}

void XFAFormRendering::embedLayoutFonts()
{
    if (state_->layout && form_.usesZazoFormLayout())
        EmbedLayoutFonts(*state_->layout, GetFontServiceForDocument(form_.getDocument(), true),
            PDModel.getCosDoc(form_.getDocument()));
}

// Signatures of old forms are over the pages as they were then.
bool XFAFormRendering::checkSignedFormRendering() const
{
    // Pages from the file aren't rendered, so no signature is affected.
    if (!form_.needsDynamicRender(true))
        return true;
    if (!DigSigPrivHFT)
        return false;
    const PDDoc document = form_.getDocument();
    if (DigSigPrivHFT.isDocumentExempt(document))
        return true;
    constexpr std::int32_t oneSpeaksForAll = 2;
    constexpr XFAVersion lastOfOldForms = 27;
    const XFAVersion version = form_.getTemplateVersion();
    // Starts at a value that doesn't pass, in case the call leaves it unset. With state 2 and
    // value 1, a template of version 24 may be rendered and one of 28 may not.
    std::int32_t value = -1;
    return DigSigPrivHFT.getDocSignatureState(document, nullptr, &value) == oneSpeaksForAll
        && value == 1 && version >= 1 && version <= lastOfOldForms;
}

// Leaves forms with a live display alone. Errors of the model aren't reported, because this runs
// as part of another action.
void XFAFormRendering::writeChangedPages()
{
    // Pages that an earlier save has written grow with what was typed last, as new ones do.
    if (state_->pages || (!state_->display && !isSigning && HasOwnXFAPages(form_.getDocument())))
        regenerate(false);
}

void XFAFormRendering::showPagesForSave()
{
    // Written pages come first; what follows concerns only forms whose pages are drawn live and
    // whose signatures allow it.
    writeChangedPages();
    if (form_.usesZazoFormLayout() && DigSigPrivHFT
        && !DigSigPrivHFT.blocksSaveRendering(form_.getDocument()) && checkSignedFormRendering())
        state_->showsPagesForSave = refreshRenderingHelper();
}

void XFAFormRendering::endPagesForSave()
{
    // The exchange makes a second call harmless, and nothing is taken back if showPagesForSave had
    // nothing to show.
    if (std::exchange(state_->showsPagesForSave, false))
        tryHost([this] { ReportingEngineErrors([this] { rerenderWithHelper(); }); });
}

// Forms whose pages are drawn live

bool XFAFormRendering::refreshRenderingHelper()
{
    const std::shared_ptr<piXFADisplay> display = state_->display;
    if (!display)
        return false;
    // The display is off while its pages are in the document; rerenderWithHelper turns it on
    // again.
    display->setEnabled(false);
    return display->refreshZazoForm();
}

bool XFAFormRendering::rerenderWithHelper()
{
    const std::shared_ptr<piXFADisplay> display = state_->display;
    if (!display)
        return false;
    const bool isDone = display->rerenderZazoForm();
    // Turned on before regenerate, so that changes made during the save are drawn at once. The
    // result tells only of the first step.
    display->setEnabled(true);
    regenerate(false);
    return isDone;
}

void XFAFormRendering::setRenderingHelperEnabled(bool enabled)
{
    if (state_->display)
        state_->display->setEnabled(enabled);
}

XFAClientManager* XFAFormRendering::getClientManager() const
{
    return state_->display ? state_->display->getClientManager() : nullptr;
}

bool XFAFormRendering::isDisplayEnabled() const
{
    // A form without a display counts as not enabled.
    return state_->display && state_->display->isEnabled();
}

void XFAFormRendering::endFieldEditing()
{
    // The local pointer keeps the display alive in case losing the focus leads to the form being
    // closed.
    if (const std::shared_ptr<piXFADisplay> display = state_->display)
        display->killFocus();
}

void XFAFormRendering::detachDisplayView()
{
    if (const std::shared_ptr<piXFADisplay> display = state_->display) {
        // The focus is given up while the display still has its view; only then is the view taken
        // away.
        display->killFocus();
        display->setViewDocument(nullptr);
    }
}
