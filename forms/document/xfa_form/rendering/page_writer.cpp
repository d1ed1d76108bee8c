/*
 * Writes the laid-out pages of a form into its document and brings the person back to where they
 * were. XFAPageWriter::write() notes the place, focus and edit in a View, lets the driver render,
 * syncs the fields with the new widgets and only then restores the View, which finds its widget
 * through the form node. A focus that the host refuses is tried again in a deferred call. The
 * functions after the writer decide whether pages already in the file may stand, and read the
 * options for packing them.
 */
#include "forms/document/xfa_form/rendering/page_writer.h"

#include "forms/document/xfa_form/document_context.h"
#include "forms/document/xfa_form/loading/form_loading.h"
#include "forms/document/xfa_form/mirror/field_mirror.h"
#include "forms/document/xfa_form/mirror/value_bridge.h"
#include "forms/document/xfa_form/rendering/fields_of_file.h"
#include "forms/document/xfa_form/rendering/form_rendering.h"
#include "forms/document/xfa_form/rendering/pages_of_others.h"
#include "forms/document/xfa_form/rendering/signed_pages.h"
#include "forms/document/xfa_output/formfields/records/form_pages.h"
#include "forms/engine/base/at_end.h"
#include "forms/engine/base/number_text.h"
#include "forms/fields/above/xfa_pages.h"
#include "forms/fields/access/edit_rights.h"
#include "forms/fields/base/field.h"
#include "forms/fields/base/field_edit_handler.h"
#include "forms/fields/base/in_place_edit.h"
#include "forms/fields/base/widget.h"
#include "forms/fields/kinds/combo_box/combo_drop_down.h"
#include "forms/fields/support/doc_flags_guard.h"
#include "forms/fields/tree/field_tree.h"
#include "forms/host/resources/ui_strings.h"
#include "forms/host/tables/host_callback.h"
#include "forms/host/tables/notifications.h"
#include "forms/util/pdf/pdf_objects.h"
#include "forms/util/screen/alerts.h"
#include "forms/util/screen/error_reports.h"
#include "forms/util/screen/name_notes.h"
#include "forms/xfa/dom/kinds/generic_node.h"
#include "forms/xfa/dom/queries/node_paths.h"
#include "forms/xfa/form/model/form_model.h"
#include "forms/xfa/layout/pass/form_layout.h"
#include "forms/xfa/layout/traversal/traversal_order.h"
#include "forms/xfa/template/fields/field.h"
#include "pellumo/api/direction_marks.h"
#include "pellumo/api/pd_model.h"
#include "pellumo/api/pelu_view_user_interface.h"

// Where the person is in a window of the document, for as long as its pages are written anew.
class XFAPageWriter::View {
public:
    // Must run before the old pages and their widgets are replaced. Without a window pageView_
    // stays null, and restore() then does nothing.
    explicit View(piDocumentContext& form)
        : form_(form)
    {
        const ViewDoc window = PeluView.findViewDoc(form.getDocument());
        pageView_ = window ? PeluView.getPageView(window) : nullptr;
        if (!pageView_)
            return;
        page_ = PeluView.getCurrentPageNum(pageView_);
        place_ = PeluView.getAperture(pageView_);
        // A focus that is just being given comes with a record, which is kept so that restore()
        // can give it again in the same way. Otherwise the focus has settled, and the form is told
        // so by the two flags until this View goes.
        if (FocusRecord record;
            PeluViewUserInterface.getFocusAnnotWithData(pageView_, &focused_, &record)) {
            request = record;
        } else {
            focused_ = PeluView.getFocusAnnot(pageView_);
            form_.focusFromPageView = PDModel.isAnnotValid(focused_);
            form_.comboBoxEditing = FindComboDropDownState(pageView_);
        }
        dropDown_ = FindDropDownPlace(pageView_);
        // The node is kept because restore() looks up its widget anew. After a lost row it stays
        // null, and restore() takes the focus away instead.
        if (PDModel.isAnnotValid(focused_) && !hasLostRow())
            node_ = form_.fields().findFormFieldForWidget(focused_, true);
        if (const PeluTextEditCtrl* const edit
            = node_ ? FindInPlaceEdit(pageView_, focused_) : nullptr) {
            Selection selection;
            edit->getAnchorAndFocus(selection.anchor, selection.focus);
            // Anchor and focus may stand in either order: with 5 characters, anchor 5 and focus 0
            // are the whole text. This is noted apart from the numbers, as the text may have
            // another length afterwards. An empty text counts as wholly selected too.
            selection.isAll = std::max(selection.anchor, selection.focus) == edit->getTextLength()
                && std::min(selection.anchor, selection.focus) == 0;
            selection_ = selection;
            // Text that is being committed is on its way into the field already and must not be
            // put back as an unfinished edit.
            if (!form_.isCommittingEdit)
                typed_ = edit->getTypedText();
        }
    }
    ~View() { form_.focusFromPageView = form_.comboBoxEditing = false; }
    View(const View&) = delete;

    void restore()
    {
        if (!pageView_ || !form_.getDocument())
            return;
        // The form may have fewer pages now. If page 4 was in view and 3 pages are left, last is
        // 2: the view goes to page 2 and isn't scrolled, since the old place belonged to another
        // page.
        const std::int32_t last = PDModel.getPageCount(form_.getDocument()) - 1;
        if (PeluView.getCurrentPageNum(pageView_) != std::min(page_, last))
            PeluView.goToPage(pageView_, std::min(page_, last));
        if (page_ <= last)
            PeluView.scrollTo(pageView_, place_.left, place_.top);

        // A script's wish goes first.
        if (const xqString wish = std::exchange(form_.pendingFocus, {}); !wish.isEmpty())
            if (const XFANode wanted = FindXFAFieldNode(&form_, wish)) {
                // Has to come before node_ changes, or the typed text would land in the field that
                // the script asked for.
                storeTyped();
                node_ = wanted;
                form_.focusFromPageView = false;
                request = FocusRecord();
                selection_.reset();
                dropDown_.reset();
            }
        // Something had the focus, but no form node stands for it any more.
        if (!node_ && focused_)
            PeluViewUserInterface.resetFocus(pageView_);
        CWidget* widget = node_ ? form_.fields().findWidgetForFormNode(node_) : nullptr;
        if (!widget)
            return storeTyped();
        const PDAnnot annotation = widget->getAnnot();
        const PDAnnot now = PeluView.getFocusAnnot(pageView_);
        // The focus is set only where it isn't on this widget yet. The combo box is reopened in
        // both other cases: when the focus was there already and when it has just been given.
        if ((!PDModel.isAnnotValid(now) || !PDModel.annotsEqual(annotation, now))
            && !PeluView.setFocusAnnot(pageView_, annotation, request ? &*request : nullptr))
            refused = annotation;
        else if (dropDown_ || (selection_ && !form_.isCommittingEdit && form_.comboBoxEditing))
            BeginComboEditing(PeluView.getPageViewDoc(pageView_), annotation);
        if (PeluTextEditCtrl* const edit
            = selection_ ? FindInPlaceEdit(pageView_, annotation) : nullptr) {
            // Behind the "1.00" that was made of a 1, the next digits would make another amount.
            if (typed_)
                edit->putBack(*typed_);
            // Comes after the typed text is back, and before the selection, whose end is measured
            // on the text as it is then.
            if (dropDown_)
                ReopenDropDown(pageView_, annotation, *dropDown_);
            const std::uint32_t end = edit->getTextLength();
            // A selection from 2 to 6 in a text that now has 4 characters becomes 2 to 4.
            selection_->isAll
                ? edit->selectAll()
                : edit->select(std::min(selection_->anchor, end), std::min(selection_->focus, end));
        } else {
            storeTyped();
        }
    }

    PDAnnot refused{}; // that the host wouldn't focus now
    std::optional<FocusRecord> request; // by which the focus was just being given

private:
    // The next row has the name of one that was removed, and nobody wants to press its button
    // unawares. A form that is merged anew has all its fields again.
    bool hasLostRow() const
    {
        const XFATraversalOrder* order = form_.rendering().getTraversalOrder();
        auto* model = castObject<XFAFormModelImpl>(form_.getFormModel().get());
        return order && model && order->isKeptNodeRemoved(model->getFormRoot());
    }

    // Where the edit doesn't go on: the field is out of sight now, or a script has left it.
    void storeTyped()
    {
        // Emptied at the first call, so that a second one, after a script's wish for instance,
        // stores nothing twice.
        const auto text = std::exchange(typed_, std::nullopt);
        if (XFAFieldImpl* const field = text && !text->isOffered && node_ && node_->getModel()
                ? AsXFAField(node_)
                : nullptr) {
            // Text that belongs to an item of the field is stored as that item's bound value, any
            // other as typed.
            const xqString typed(text->text.utf8()), item = field->getBoundItem(typed);
            item.isEmpty() ? SetXFATypedValue(*field, typed) : field->setRawValue(item);
            form_.recalculate();
        }
    }

    piDocumentContext& form_;
    PageView pageView_ = nullptr;
    std::int32_t page_ = 0;
    DeviceRect place_;
    PDAnnot focused_{};
    XFANode node_; // that it shows
    struct Selection {
        std::uint32_t anchor = 0, focus = 0;
        bool isAll = false;
    };
    std::optional<Selection> selection_; // in its text
    // Empty while an edit is being committed, and again once the text was put back into the
    // field's value by storeTyped().
    std::optional<PeluTextEditCtrl::TypedText> typed_; // that text, where somebody has typed it
    std::optional<DropDownPlace> dropDown_; // from it
};

XFAPageWriter::XFAPageWriter(piDocumentContext& form, std::unique_ptr<AFDriver> driver)
    : form_(form)
    , driver_(std::move(driver))
{
    driver_->openDocument();
}

XFAPageWriter::~XFAPageWriter()
{
    // The deferred call holds a bare pointer to this writer, so it must not outlive it.
    PeluViewUserInterface.cancelDeferredCall(hostCallback<applyDeferredFocus>(), this);
    driver_->closeDocument();
}

// Takes all it needs out of the writer first and doesn't touch the writer once the host is asked
// for the focus.
void XFAPageWriter::applyDeferredFocus(void* self)
{
    auto& writer = *static_cast<XFAPageWriter*>(self);
    const xqRef<piDocumentContext> form(&writer.form_); // its scripts may close the document
    const PDAnnot annotation = std::exchange(writer.pendingFocus_, nullptr);
    const ViewDoc window = PeluView.findViewDoc(form->getDocument());
    // Declared before the guard below, and so destroyed after it: the form's pointer to this
    // record is cleared while the record still exists.
    const std::optional<FocusRecord> request = std::exchange(writer.pendingRequest_, std::nullopt);
    const AtEnd end([&] {
        form->isApplyingDeferredFocus = false;
        form->deferredFocusRecord = nullptr;
    });
    form->isApplyingDeferredFocus = true;
    form->deferredFocusRecord = request ? &*request : nullptr;
    if (const PageView pageView = window ? PeluView.getPageView(window) : nullptr)
        tryHost([&] { PeluView.setFocusAnnot(pageView, annotation, form->deferredFocusRecord); });
}

void XFAPageWriter::write(XFAFormLayout& layout)
{
    // Rendering and the notifications can lead back here; such an inner call does nothing.
    if (isWriting_)
        return;
    const AtEnd end([this] { isWriting_ = false; });
    isWriting_ = true;
    FormsNotificationRecord record{.document = form_.getDocument()};
    BroadcastFormsNotification(FormsNotification::DynamicDocWillRender, record);
    {
        // This block ends before the pages are settled and the end is announced, so by then the
        // View has reset its flags and the guard for changing items is gone.
        View view(form_);
        const XFAFieldMirror::ItemsChanging changing(form_.fields());
        form_.fields().resetFieldSync();
        driver_->setPageRange(0, layout.getPageCount());
        FindXFAPages(form_, layout.getPageCount());
        TakeOverXFAFields(form_);
        WriteXFAPages(form_, [&] { driver_->render(layout); });
        form_.fields().isSyncPending = true; // whoever asked for it meanwhile found no fields
        // Has to precede restore(), which asks the fields for the widget of a form node.
        form_.fields().syncFields(XFAFieldSync::listen);
        view.restore();
        if (view.refused) {
            // Replaces an earlier call that is still waiting, so that one call at most is pending,
            // with the latest annotation and request.
            PeluViewUserInterface.cancelDeferredCall(hostCallback<applyDeferredFocus>(), this);
            pendingFocus_ = view.refused;
            pendingRequest_ = view.request;
            PeluViewUserInterface.deferCall(hostCallback<applyDeferredFocus>(), this);
        }
    }
    // A script may have closed the document or changed the layout meanwhile. With a dirty layout
    // the pages just written aren't the final ones, and the catalog entry stays for a later pass.
    if (form_.getDocument() && form_.getAnalysis().catalogNeedsRendering && !layout.isDirty())
        settle();
    BroadcastFormsNotification(FormsNotification::DynamicDocDidRender, record);
    // Both are taken out of the driver, so each pass reports only its own pages and links, even if
    // nobody is there to be told.
    tellOfSurplusPages(
        std::exchange(driver_->hasRescuedAny, false), std::exchange(driver_->lostLinks, {}));
}

// Shows a note for moved pages and another for lost links, but only in a window of a document that
// is being watched.
void XFAPageWriter::tellOfSurplusPages(bool hasMovedAny, const std::set<std::string>& lostLinks)
{
    const ViewDoc view = form_.getDocument() && form_.loading().isWatched
        ? PeluView.findViewDoc(form_.getDocument())
        : nullptr;
    if (view && hasMovedAny)
        ShowNoteText(view, MakeUIStringTextByKey("$$$/Dialogs/WrittenPages/Moved"));
    if (!view || lostLinks.empty())
        return;
    CAS::Text message = MakeUIStringTextByKey("$$$/Dialogs/WrittenPages/LostLinks");
    message.replaceCString("%1",
        CAS::Text::fromUTF8(
            ListInSentence(lostLinks.size(), 20, [next = lostLinks.begin()](std::size_t) mutable {
                return escapeDirectionMarks(*next++);
            })));
    ShowNoteText(view, message);
}

bool HasOwnXFAPages(PDDoc document)
{
    // A document without a context passes this test; only a form that is known to be printed is
    // turned down here.
    if (const piDocumentContext* const form = FindDocumentContext(document);
        form && form->getAnalysis().isPrinted)
        return false;
    // One that somebody has taken out would come back.
    const auto noted = ReadNotedFormPages(document);
    if (!noted || !noted->areAllThere)
        return false;
    CPDFieldTree* const fields = GetAllFields(document, true);
    // A document without a field tree has no signed field either, so its noted pages count.
    return !fields
        || fields->forEachField(true, [](CPDField* field) { return !IsFieldSigned(*field); });
}

// Asked for each field that is drawn, so it looks at none.
bool DoXFAPagesGrow(PDDoc document)
{
    constexpr std::int32_t hasSignature = 2;
    const auto signatures = GetDictValueOfType(
        GetFormDict(PDModel.getCosDoc(document)), "SigFlags"_atom, CosKind::integer);
    return HasNotedFormPages(document)
        && !(signatures && Cos.getInteger(*signatures) & hasSignature);
}

void KeepSignedXFAPages(piDocumentContext& form)
{
    // Done for every form, also for those that the test below sends back.
    KeepXFATextsOfPages(form, XFAPageSource::written);
    XFAFormAnalysis analysis = form.getAnalysis();
    if (!analysis.needsDynamicRender || analysis.usesZazoFormLayout)
        return;
    // Changed in a copy and handed back through setAnalysis(), as settle() does too.
    analysis.needsDynamicRender = false;
    form.setAnalysis(analysis);
    form.fields().clearWidgetMarks();
    form.fields().isSyncPending = true; // from now on the widgets show what the form fills in
    form.rendering().isEnabled = false;
}

// The file has its pages now. A form that isn't dynamic goes on as one that has always had them.
void XFAPageWriter::settle()
{
    // The catalog entry tells a reader that the pages still have to be made from the form. It goes
    // together with the flag in the analysis, which also keeps write() from settling again.
    Cos.removeDictEntry(
        Cos.getDocRoot(PDModel.getCosDoc(form_.getDocument())), "NeedsRendering"_atom);
    XFAFormAnalysis analysis = form_.getAnalysis();
    analysis.catalogNeedsRendering = false;
    form_.setAnalysis(analysis);
    // A dynamic form stays enabled for rendering, because its pages may have to be written again.
    if (analysis.needsDynamicRender)
        return;
    form_.fields().clearWidgetMarks();
    form_.rendering().isEnabled = false;
}

// Level and type keep what the options held before if the form names none. The two switches are
// set in any case, so a null node turns both off.
void ReadXFAPageOptions(XFANodeImpl* present, RenderOptions& options)
{
    const auto textOf = [&](std::initializer_list<XFATag> path) {
        XFANodeImpl* node = present ? PeekXFAPath(present, path) : nullptr;
        return node ? GetXFANodeText(*node) : xqString();
    };
    using enum XFATag;
    // The tag is written out in full because the string being declared has the same name and would
    // hide it in its own initializer. The same holds for the type below.
    if (const xqString level = textOf({pdf, compression, XFATag::level}); !level.isEmpty())
        options.compressionLevel = static_cast<std::int64_t>(ParseEngineNumber(level));
    if (const xqString type = textOf({pdf, compression, XFATag::type}); !type.isEmpty())
        options.compressionType = type;
    // Only the exact text 1 switches this on; a missing node, an empty text or the word true
    // leaves it off.
    options.compressLogicalStructure
        = textOf({pdf, compression, compressLogicalStructure}) == "1"_xq;
    options.isTagged = textOf({pdf, tagged}) == "1"_xq;
}
