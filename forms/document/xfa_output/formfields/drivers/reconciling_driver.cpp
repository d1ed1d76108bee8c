/*
 * Brings the pages of a form in a PDF document in line with its layout, and takes care that signed
 * fields survive this. runPass() notes the kind of pass and calls render(), which finds where the
 * form's pages start, binds signed fields to their nodes and hands over to AFDriver. Where
 * writesContent() is false, drawings and tags stay as they are, and drawLeafNode() lets through
 * just the objects that need an annotation. placed_ holds the annotation of each layout node by
 * its id, so that a later pass can move it. endRenderPass() then clears away surplus pages, stray
 * annotations and the records of nodes that have ended.
 */
#include "forms/document/xfa_output/formfields/drivers/reconciling_driver.h"

#include "forms/document/xfa_output/formfields/drivers/page_grant.h"
#include "forms/document/xfa_output/formfields/dumps/dumps.h"
#include "forms/document/xfa_output/formfields/records/form_pages.h"
#include "forms/document/xfa_output/formfields/records/page_reset.h"
#include "forms/fields/above/xfa_form.h"
#include "forms/fields/access/edit_rights.h"
#include "forms/fields/appearance/fonts/default_resources.h"
#include "forms/fields/appearance/fonts/script_support.h"
#include "forms/fields/appearance/inherited_entries.h"
#include "forms/fields/base/field.h"
#include "forms/fields/pages/page_annots.h"
#include "forms/fields/support/form_writing.h"
#include "forms/fields/tree/field_tree.h"
#include "forms/host/tables/host_callback.h"
#include "forms/host/tables/host_calls.h"
#include "forms/util/pdf/held_page.h"
#include "forms/util/pdf/own_entries.h"
#include "forms/util/pdf/pdf_objects.h"
#include "forms/util/screen/annot_views.h"
#include "forms/xfa/dom/names/common_texts.h"
#include "forms/xfa/dom/queries/node_paths.h"
#include "forms/xfa/form/nodes/form_field.h"
#include "forms/xfa/layout/images/image_service.h"
#include "forms/xfa/layout/layout_queries.h"
#include "forms/xfa/layout/pass/form_layout.h"
#include "forms/xfa/template/fields/field.h"
#include "forms/xfa/template/queries/widget_queries.h"
#include "pellumo/api/pd_model.h"

namespace {

bool isMedia(XFANodeImpl* widget, std::int64_t version)
{
    // A target version of 32 gives false even for the right class id. The tag is compared first,
    // so a null widget isn't asked for its text.
    constexpr std::int64_t firstWithMedia = 33;
    return GetXFATag(widget) == XFATag::exObject && version >= firstWithMedia
        && widget->getText(XFATag::classId) == xfaSWFPlayerClassId;
}

// The data of a barcode is written in a character set of its own.
void requireLanguageSupport(XFANodeImpl& barcode)
{
    struct Support {
        std::string_view encoding;
        std::int32_t script, error;
    };
    constexpr Support supports[]
        = {{"Shift_JIS", 1, errNoJapanese}, {"Big-Five", 2, errNoTraditionalChinese},
            {"GB-2312", 25, errNoSimplifiedChinese}, {"KSC_5601", 3, errNoKorean}};
    // Letter case doesn't matter: "shift_jis" raises errNoJapanese if script 1 isn't installed. An
    // encoding that isn't in the table passes without a check.
    const xqString encoding = barcode.getText(XFATag::charEncoding);
    for (const Support& support : supports)
        if (encoding.compareNoCase(support.encoding) == 0
            && !IsScriptSupportInstalled(support.script))
            raiseHostError(support.error);
}

bool isNeutral(XFANodeImpl& checkButton, XFANodeImpl& formNode)
{
    // False for anything that isn't a field and for a box that doesn't allow the neutral state,
    // since there is no neutral value to compare with then.
    auto* const field = castObject<XFAFieldImpl>(&formNode);
    const auto neutral = field && checkButton.getText(XFATag::allowNeutral) == "1"_xq
        ? field->getNeutralValue()
        : std::nullopt;
    return neutral && field->getItemValue().view() == neutral->view();
}

}

ReconDriver::ReconDriver(const RenderOptions& options, XFAAppModelImpl* appModel,
    XFALogMessenger messenger, XFATemplateResolver resolver)
    : AFDriver(options, appModel, std::move(messenger), std::move(resolver))
{
    // The qualified call runs the base's own openDocument(), past any override in AFDriver.
    PDFRDriverBase::openDocument();
    applyOutputOptions();
    newPdfDocument();
}

ReconDriver::~ReconDriver() = default;

void ReconDriver::runPass(XFALayout& layout, Pass pass)
{
    // Has to be set before anything else, because getPageWork(), endPage() and needsAnnotation()
    // decide by it.
    pass_ = pass;
    const bool isDumped = IsDiagnosticDumpEnabled() && pass != Pass::reconcile;
    const auto dump = [&] {
        if (isDumped)
            DumpPdf(GetDumpFolderText() + "/toqPreviewDump.txt", getPdfDocument(),
                GetDocumentPathText(getPdfDocument()));
    };
    dump();
    // A rebuild drops the old tree of tags before render() makes a new one. This happens ahead of
    // render(), so it needs a writing scope and a grant of its own, which end before render()
    // opens the same again.
    if (pass == Pass::rebuild) {
        const FormWriting writing(getPdfDocument());
        const PageGrant grant(getPdfDocument());
        removeStructTree();
        layers.processDocumentLayers();
    }
    render(layout);
    dump();
}

bool ReconDriver::render(XFALayout& layout)
{
    const FormWriting writing(getPdfDocument());
    const PageGrant grant(getPdfDocument());
    // Both counts must be known before the base renders, as createPage() and endRenderPass() work
    // out page indexes from them. The signed fields come next, since findSignatureField() relies
    // on their binding while nodes are drawn.
    pageCount_ = static_cast<std::int32_t>(layout.getPageCount());
    pagesBefore_ = CountPagesBeforeForm(getPdfDocument());
    bindSignedFields();
    if (pageCount_ > 0)
        return AFDriver::render(layout);
    addEmptyPage(layout);
    return true;
}

// A signed field keeps the name that it was signed with, although its node may get another one when
// rows come or go in front of it.
void ReconDriver::bindSignedFields()
{
    for (const CosObj dictionary : FindSignedFields(getPdfDocument()))
        if (CPDField* const field = GetOrCreateFieldForDict(getFieldTree(), dictionary, false))
            if (const XFANode node = field->getXFANode(true))
                field->bindXFANode(node);
}

CPDField* ReconDriver::findSignatureField(XFANodeImpl& formNode)
{
    // A signed field that is bound to the node wins over one found by name. If a row comes in
    // front of a signed Row[0], its node becomes Row[1] but the field is still called Row[0], and
    // a search by name would miss it. A bound field without a signature doesn't count here.
    CPDField* const signedField = GetBoundField(&formNode);
    CPDField* const field
        = signedField && IsFieldSigned(*signedField) ? signedField : findField(formNode);
    return field && field->getType() == "Sig"_atom ? field : nullptr;
}

// A form of which nothing is left still has a page.
void ReconDriver::addEmptyPage(XFALayout& layout)
{
    // The layout has no pages to count, so the number comes from those that the document has for
    // the form now.
    pageCount_ = static_cast<std::int32_t>(ListFormPages(getPdfDocument()).size());
    const auto* const pass = dynamic_cast<const XFAFormLayout*>(&layout);
    XFAFormModelImpl* const form = pass ? pass->getFormModel() : nullptr;
    XFANodeImpl* const root = form ? form->getFormRoot() : nullptr;
    // The blank page is made just for a truncated layout whose root is inactive. Otherwise the
    // document keeps the pages it has.
    if (!root || !pass->isTruncated
        || root->getEnum<XFAPresence>(XFATag::presence) != XFAPresence::inactive)
        return;
    constexpr FixedRect letter{0, fixedFromInt(792), fixedFromInt(612), 0};
    // AFDriver::render() isn't called on this path, so the layout is set and the pass begun and
    // ended by hand. endRenderPass() needs it when it looks for ended nodes.
    layout_ = &layout;
    beginRenderPass();
    // The index is that of the page to insert after. With no pages before the form it is -1, which
    // stands for the front of the document.
    PDModel.releasePage(PDModel.createPage(getPdfDocument(), pagesBefore_ - 1, letter));
    endRenderPass();
}

bool ReconDriver::endRenderPass()
{
    const PDDoc document = getPdfDocument();
    // With 2 pages before the form, 3 in the layout and 5 in the document, the pages with the
    // indexes 5 and 6 go. They go first, so that the search for stray annotations is spared them.
    if (const std::int32_t count = countFormPages(); count > pageCount_)
        PDModel.deletePages(document, pagesBefore_ + pageCount_, pagesBefore_ + count - 1);
    removeStrayAnnots();
    forgetEndedNodes();
    return AFDriver::endRenderPass();
}

// Pages

ReconDriver::PageWork ReconDriver::getPageWork(Node& page, std::size_t)
{
    // Any pass but reconcile writes each page whole. When reconciling, a page without damage that
    // isn't new either is left out.
    if (pass_ != Pass::reconcile)
        page.setRenderDamage(Node::FullRenderDamage);
    return page.isRenderDamaged() || page.hasRenderDamage(Node::NewRenderNode) ? PageWork::content
                                                                               : PageWork::none;
}

void ReconDriver::beginPage(const XFARenderedPage& page)
{
    // Counts for one page: needsAnnotation() may set it while the page's objects are visited, and
    // updateTransparency() reads it at the end.
    hasNeutralCheckBox_ = false;
    AFDriver::beginPage(page);
}

PDPage ReconDriver::createPage(const XFARenderedPage& page, const FixedRect& mediaBox, bool& isNew)
{
    const PDDoc document = getPdfDocument();
    Node& node = requireNode(*page.node);
    // Page numbers start at 1 and indexes at 0. With 2 pages before the form and 2 of its own,
    // page 3 has index 2, isn't there yet and is made after index 3, so that it lands at 2 + 2 =
    // 4.
    const auto index = static_cast<std::int32_t>(page.number) - 1;
    const std::int32_t count = countFormPages();
    const PDPage result = index < count
        ? PDModel.acquirePage(document, pagesBefore_ + index)
        : PDModel.createPage(document, pagesBefore_ + count - 1, mediaBox);
    // Damage of the semi-full kind changes the boxes at most; full damage also resets the page.
    if (node.hasRenderDamage(Node::FullRenderDamage | Node::SemiFullPageRenderDamage)) {
        if (PDModel.getMediaBox(result) != mediaBox) {
            PDModel.setCropBox(result, mediaBox); // else a page that has grown stays cut off
            PDModel.setMediaBox(result, mediaBox);
        }
        if (node.hasRenderDamage(Node::FullRenderDamage))
            ResetPage(result, false);
    }
    // A page counts as new when its content is written, even if it was in the document before. Its
    // old element must leave the tree of tags then, or the page would be tagged twice.
    isNew = writesContent();
    if (isNew)
        removePageElement(tags.documentElement, page.number);
    rememberPageNumber(page.number);
    return result;
}

void ReconDriver::endPage(const XFARenderedPage& page)
{
    if (pass_ == Pass::reconcile)
        updateTransparency(PDModel.getPageCosObj(getCurrentPage()));
    AFDriver::endPage(page);
}

static bool HasEntries(CosObj dictionary)
{
    bool has = false;
    // The callback notes the entry and returns false, which ends the enumeration at the first one.
    Cos.enumerateEntries(dictionary, hostCallback<[](CosObj, CosObj, void* data) {
        return !(*static_cast<bool*>(data) = true);
    }>(),
        &has);
    return has;
}

// A neutral check box shines through, which has to be said of the page that it is drawn on.
void ReconDriver::updateTransparency(CosObj page)
{
    // transparentPages_ records what was added to a page here. When its last neutral check box is
    // gone, just that is taken out again, and a group or state that the page had already stays.
    const CosDoc document = getCosDocument();
    const Atom state = "GS"_atom;
    if (!hasNeutralCheckBox_) {
        // Taking the record out also makes a later call without neutral boxes return at once.
        const auto known = transparentPages_.extract(page);
        if (!known)
            return;
        if (known.mapped().group)
            Cos.removeDictEntry(page, "Group"_atom);
        if (!known.mapped().state)
            return;
        const CosObj resources = GetOrCreateOwnDictEntry(page, "Resources"_atom);
        const CosObj states = GetOrCreateOwnDictEntry(resources, "ExtGState"_atom);
        Cos.removeDictEntry(states, state);
        if (!HasEntries(states)) // as if something on the page shone through
            Cos.removeDictEntry(resources, "ExtGState"_atom);
        return;
    }
    Additions& added = transparentPages_[page];
    // Resources on the page itself hide inherited ones altogether. The inherited dictionary is
    // therefore entered first, else the page would lose its fonts and images to an empty one.
    if (!Cos.dictHasKey(page, "Resources"_atom))
        if (const CosObj inherited = GetInheritedEntry(page, "Resources"_atom); IsDict(inherited))
            Cos.putDictEntry(page, "Resources"_atom, inherited);
    const CosObj states = GetOrCreateOwnDictEntry(
        GetOrCreateOwnDictEntry(page, "Resources"_atom), "ExtGState"_atom);
    // An existing state of that name is kept and not recorded as added, so it isn't removed later
    // either.
    if (!Cos.dictHasKey(states, state)) {
        const CosObj half = Cos.newDictionary(document, false, 1);
        Cos.putDictEntry(half, "CA"_atom, Cos.newFixed(document, false, fixedOne / 2));
        Cos.putDictEntry(states, state, half);
        added.state = true;
    }
    if (!Cos.dictHasKey(page, "Group"_atom)) {
        contents.addTransparencyGroup();
        added.group = true;
    }
}

void ReconDriver::releaseCurrentPage()
{
    if (writesContent())
        return AFDriver::releaseCurrentPage();
    PDFRDriverBase::releaseCurrentPage();
}

PageContent ReconDriver::acquirePageContent()
{
    // Null when no content is written. Releasing and committing follow the same condition, so they
    // don't touch content that was never acquired.
    return writesContent() ? AFDriver::acquirePageContent() : nullptr;
}

void ReconDriver::releasePageContent()
{
    if (writesContent())
        AFDriver::releasePageContent();
}

void ReconDriver::commitPageContent()
{
    if (writesContent())
        AFDriver::commitPageContent();
}

void ReconDriver::beginStructTree()
{
    if (writesContent())
        AFDriver::beginStructTree();
}

void ReconDriver::beginObjectForm(XFALayoutNodeImpl& node)
{
    if (writesContent())
        AFDriver::beginObjectForm(node);
}

void ReconDriver::endObjectForm(XFALayoutNodeImpl& node)
{
    if (writesContent())
        AFDriver::endObjectForm(node);
}

// Objects

void ReconDriver::drawLeafNode(
    XFALayoutNodeImpl& node, const xqMeasurePoint& origin, const xqMeasurePoint& parentOrigin)
{
    // needsAnnotation() is asked only when no content is written, and so its side effects happen
    // only then.
    if (writesContent() || needsAnnotation(node))
        AFDriver::drawLeafNode(node, origin, parentOrigin);
}

// More than a question: it may remove the widget of a signature that is out of sight, raise an
// error for a barcode's missing language support, and note a neutral check box for the page.
// Objects that aren't fields have no widget and end in the default case.
bool ReconDriver::needsAnnotation(XFALayoutNodeImpl& node)
{
    XFANodeImpl& formNode = *node.getFormNode();
    XFANodeImpl* const widget
        = formNode.isKindOf(classField) ? PeekXFAChoice(&formNode, XFATag::ui) : nullptr;
    switch (GetXFATag(widget)) {
    case XFATag::signature:
        return needsSignature(node);
    case XFATag::exObject:
        return isMedia(widget, getOptions().targetVersion);
    case XFATag::barcode:
        if (pass_ == Pass::reconcile)
            requireLanguageSupport(*widget);
        return false;
    case XFATag::checkButton:
        hasNeutralCheckBox_ |= isNeutral(*widget, formNode);
        return false;
    default:
        return false;
    }
}

bool ReconDriver::needsSignature(XFALayoutNodeImpl& node)
{
    XFANodeImpl& formNode = *node.getFormNode();
    // A signature that isn't to be shown loses its place right here, as the node won't get to
    // addWidgetAnnot().
    if (!IsExportableSignatureField(&node) || !isRendered(formNode)) {
        removeSignature(formNode);
        return false;
    }
    auto* const field = castObject<XFAFormFieldImpl>(&formNode);
    if (isInteractive || !field)
        return true;
    // Only those that others have added; a new merge doesn't know them any more.
    if (!field->hasSignatureMark)
        field->hasSignatureMark = findSignatureField(formNode);
    return field->hasSignatureMark;
}

bool ReconDriver::isRendered(XFANodeImpl& formNode)
{
    // The node's state is pushed first, so that isNodeRendered() sees the presence it inherits as
    // it would during drawing.
    pushState(formNode);
    const bool result = isNodeRendered(formNode);
    popState();
    return result;
}

// The widget of a signature stays when only its container is out of sight.
bool ReconDriver::isNodeRendered(XFANodeImpl& node)
{
    return AFDriver::isNodeRendered(node)
        || (writesContent() && IsSignatureField(&node)
            && getInheritedPresence() == XFAPresence::invisible);
}

void ReconDriver::removeSignature(XFANodeImpl& formNode)
{
    CPDField* const field = findSignatureField(formNode);
    CWidget* const widget = field ? field->getWidget(0) : nullptr;
    if (!widget)
        return;
    // A signed widget isn't deleted. Without its place, isStray() reports it at the end of the
    // pass, and removeStrayAnnots() gives it an empty rectangle.
    if (IsFieldSigned(*field))
        forgetPlace(widget->getAnnot());
    else
        RemoveWidgetFromPage(*widget);
}

void ReconDriver::forgetPlace(PDAnnot annotation)
{
    // The map is ordered by node ids, so an annotation has to be searched for among all entries.
    std::erase_if(
        placed_, [&](const auto& entry) { return entry.second.annotation == annotation; });
}

bool ReconDriver::suppressWidget(XFALayoutNodeImpl&)
{
    XFANodeImpl* const widget = getWidget().get();
    // Signatures always get their widget, media just where no content is written, and other kinds
    // none.
    return GetXFATag(widget) != XFATag::signature
        && (writesContent() || !isMedia(widget, getOptions().targetVersion));
}

// Where rows have come or gone before that of a signature field, another field has its name now.
void ReconDriver::forgetFormerName(Node& node)
{
    const auto known = placed_.find(node.getNodeId());
    if (known == placed_.end() || known->second.media)
        return;
    XFANodeImpl& formNode = *node.getFormNode();
    CPDField* const former = GetFieldFromAnnot(known->second.annotation);
    if (!former || former == findSignatureField(formNode))
        return;
    // The binding is undone only if it still leads to this node; one that has moved on to another
    // node stays. Without the entry in placed_, addWidgetAnnot() then looks for the right field.
    if (former->getXFANode(false) == &formNode)
        former->bindXFANode({});
    placed_.erase(known);
}

// Returns the annotation if it is new or has to be written again, and null if it is undamaged or
// has merely moved, in which case its rectangle is set here.
PDAnnot ReconDriver::addWidgetAnnot(XFALayoutNodeImpl& layoutNode, const xqMeasurePoint& origin)
{
    Node& node = requireNode(layoutNode);
    if (!node.isRenderDamaged())
        return nullptr;
    XFANodeImpl& formNode = *node.getFormNode();
    std::unique_ptr<xqExObjSwfData> media;
    if (GetXFATag(getWidget()) == XFATag::exObject && getOptions().imageService)
        media = getOptions().imageService->getRichMediaDescription(&formNode);

    forgetFormerName(node);
    auto known = placed_.find(node.getNodeId());
    // Media are compared by their description. If it has changed or is gone, the old annotation is
    // removed and the node treated as one without a place.
    if (known != placed_.end() && known->second.media
        && !(media && *media == *known->second.media)) {
        removeMedia(known->second);
        placed_.erase(known);
        known = placed_.end();
    }
    bool isWritten = node.hasRenderDamage(Node::FullRenderDamage | Node::LocalRenderDamage);
    if (known == placed_.end()) {
        // A signature field that the document has already is taken over with its first widget.
        // Only without one does the base make an annotation.
        CPDField* const field = media ? nullptr : findSignatureField(formNode);
        if (!field || !field->getWidget(0)) {
            const PDAnnot annotation = AFDriver::addWidgetAnnot(node, origin);
            placed_[node.getNodeId()] = {annotation, std::move(media)};
            return annotation;
        }
        bindField(*field, node);
        known
            = placed_.emplace(node.getNodeId(), Placed{field->getWidget(0)->getAnnot(), {}}).first;
        // The widget taken over may lie anywhere, so it is placed whatever the damage says.
        isWritten = true;
    }
    const PDAnnot annotation = known->second.annotation;
    const PDFExtent& extent = getCurrentExtent();
    // The layout measures down from the top of the page and PDF up from the bottom. On a page 792
    // high, an object at y 100 with a height of 20 reaches from 692 down to 672.
    const double top = getPageHeight() - extent.y;
    if (isWritten
        || node.hasRenderDamage(Node::TranslateRenderDamage | Node::ParentTranslateRenderDamage))
        PlaceAnnot(annotation, getCurrentPage(),
            {toFixed(extent.x), toFixed(top), toFixed(extent.x + extent.width),
                toFixed(top - extent.height)});
    return isWritten ? annotation : nullptr;
}

CPDField* ReconDriver::createField(
    XFALayoutNodeImpl& node, PDAnnot annotation, const FormString& name, Atom type)
{
    if (type != "Sig"_atom)
        return nullptr;
    // The annotation may belong to a field of the tree already, and a second one mustn't be made
    // for it.
    CPDField* const field
        = GetOrCreateFieldForDict(getFieldTree(), PDModel.getAnnotCosObj(annotation), true);
    return field ? field : AFDriver::createField(node, annotation, name, type);
}

// What no longer belongs to the form

void ReconDriver::removeMedia(const Placed& placed)
{
    // Widgets and annotations that are on no page give -1 and are left alone.
    if (const int index = placed.media ? GetAnnotPageIndex(placed.annotation) : -1; index >= 0)
        RemoveAnnotFromPage(
            HeldPage::own(PDModel.acquirePage(getPdfDocument(), index)).get(), placed.annotation);
}

void ReconDriver::forgetEndedNodes()
{
    auto* const layout = dynamic_cast<XFAFormLayout*>(getLayout());
    if (layout)
        layout->clearRemovedNodeIds();
    // Without a form layout no node can be looked up, and all entries go. For a signature this
    // drops just the record; media lose their annotation too.
    std::erase_if(placed_, [&](const auto& entry) {
        if (layout && layout->findNodeById(entry.first))
            return false;
        removeMedia(entry.second);
        return true;
    });
}

void ReconDriver::removeStrayAnnots()
{
    const PDDoc document = getPdfDocument();
    for (std::int32_t i = 0; i < countFormPages(); ++i)
        removeStrayAnnots(HeldPage::own(PDModel.acquirePage(document, pagesBefore_ + i)).get());
}

void ReconDriver::removeStrayAnnots(PDPage page)
{
    // Runs backwards, because removing an annotation shifts the indexes of those behind it.
    for (std::int32_t i = PDModel.getPageAnnotCount(page); i-- > 0;) {
        const PDAnnot annotation = PDModel.getPageAnnot(page, i);
        if (!isStray(annotation))
            continue;
        CPDField* const field = GetFieldFromAnnot(annotation);
        if (field && IsFieldSigned(*field)) {
            // It stays in the document, out of sight until the form shows it again.
            PlaceAnnot(annotation, page, {});
            continue;
        }
        // The record goes before the annotation does, so that placed_ doesn't lead to one that is
        // no longer there.
        forgetPlace(annotation);
        PDModel.removePageAnnot(page, i);
    }
}

// All links, which the form draws itself, and signature fields of its own that it doesn't show.
bool ReconDriver::isStray(PDAnnot annotation)
{
    // Other annotations that aren't widgets, such as notes, are left alone.
    const Atom type = PDModel.getAnnotType(annotation);
    if (type != "Widget"_atom)
        return type == "Link"_atom;
    CPDField* const field
        = GetOrCreateFieldForDict(getFieldTree(), PDModel.getAnnotCosObj(annotation), true);
    if (!field || field->getType() != "Sig"_atom)
        return false;
    const XFANode node = field->getXFANode(true);
    // Without a node there is nothing in the form that could show the field, so it goes unless
    // others have put it there.
    if (!node)
        return !IsFieldOfOthers(*field, getAppModel());
    if (CPDField* const shown = GetBoundField(node); shown && shown != field)
        return true; // it has had the place before rows came or went in front of that
    // The second condition catches signed widgets whose node is rendered but which got no place in
    // this pass or an earlier one.
    return !isRendered(*node)
        || (IsFieldSigned(*field) && std::ranges::none_of(placed_, [&](const auto& entry) {
               return entry.second.annotation == annotation;
           }));
}
