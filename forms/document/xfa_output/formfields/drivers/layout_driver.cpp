/*
 * Updates the PDF pages of a form by drawing what has changed since the last pass and keeping the
 * rest. A store has records for pages and drawn objects, found by the id of their layout node,
 * with the form stream, widget, links and structure element they have in the document.
 * beginRenderPass clears away what has ended, createPage keeps or replaces a page, its objects are
 * redrawn or kept, and commitPageContent writes what differs. page_ is the record of the page at
 * work, on which the steps between rely. Field names are settled in endRenderPass, once all are
 * known.
 */
#include "forms/document/xfa_output/formfields/drivers/layout_driver.h"

#include "forms/document/xfa_output/base/output_error_ids.h"
#include "forms/document/xfa_output/formfields/drivers/driver_factory.h"
#include "forms/document/xfa_output/formfields/drivers/page_grant.h"
#include "forms/document/xfa_output/formfields/dumps/dumps.h"
#include "forms/document/xfa_output/formfields/records/drawing_of_others.h"
#include "forms/document/xfa_output/formfields/records/form_pages.h"
#include "forms/document/xfa_output/formfields/records/page_reset.h"
#include "forms/document/xfa_output/formfields/records/surplus_page.h"
#include "forms/engine/base/messages.h"
#include "forms/fields/access/edit_rights.h"
#include "forms/fields/base/field.h"
#include "forms/fields/tree/field_tree.h"
#include "forms/util/pdf/pdf_objects.h"
#include "forms/util/strings/engine_strings.h"
#include "forms/xfa/dom/queries/node_paths.h"
#include "forms/xfa/form/model/form_model.h"
#include "forms/xfa/layout/layout_queries.h"
#include "forms/xfa/layout/pass/form_layout.h"
#include "pellumo/api/pd_model.h"

#include <filesystem>
#include <unordered_set>

using Node = XFALiveLayoutNodeImpl;

namespace {

// Damage that calls for drawing the object itself. A node without any of it, such as one that has
// merely moved, can keep its form and have it placed anew.
constexpr unsigned redrawnDamage = Node::FullRenderDamage | Node::LocalRenderDamage
    | Node::ReservedRenderDamage | Node::ValueRenderDamage;
// Either kind makes createPage replace the PDF page; with less, the former page is used again.
constexpr unsigned newPageDamage = Node::FullRenderDamage | Node::SemiFullPageRenderDamage;

bool isLeaf(XFALayoutNodeImpl& node)
{
    const XFANode& formNode = node.getFormNode();
    return formNode->isKindOf(classField) || formNode->isKindOf(classDraw);
}

// With all that stands in it, also beyond its edges.
xqMeasureRect wholeExtentOf(XFALayoutNodeImpl& node)
{
    // The result is in the node's own coordinates. Children count from the top left of the
    // content, so both offsets are added: a child at (5, 5) whose extent begins at (-1, -1), with
    // content at (2, 2), begins at (6, 6).
    xqMeasureRect whole = node.getInflatedExtent();
    const xqMeasurePoint content = node.getContentExtent().getTopLeft();
    for (XFALayoutNodeImpl* child : node.children()) {
        xqMeasureRect extent = wholeExtentOf(*child);
        extent.offset(child->getPosition() + content);
        whole.unionWith(extent);
    }
    return whole;
}

// Marked content says on which page it is.
void pointToPage(CosObj element, CosObj page, int levels)
{
    const CosObj kids = Cos.getDictEntry(element, "K"_atom);
    // K may be an array or a single kid, which is then treated as a list of one. If K is missing,
    // that one kid is no dictionary and is passed over, as are plain numbers.
    const std::int32_t count = IsArray(kids) ? Cos.getArrayLength(kids) : 1;
    for (std::int32_t i = 0; i < count; ++i) {
        const CosObj kid = IsArray(kids) ? Cos.getArrayItem(kids, i) : kids;
        if (!IsDict(kid))
            continue;
        // Replaces a page that is named already, but adds none where there was none.
        if (Cos.dictHasKey(kid, "Pg"_atom))
            Cos.putDictEntry(kid, "Pg"_atom, page);
        // The depth is limited. At level 0 the direct kids are still corrected, but nothing below
        // them.
        if (levels > 0 && Cos.dictHasKey(kid, "K"_atom))
            pointToPage(kid, page, levels - 1);
    }
}

}

std::unique_ptr<AFDriver> NewLayoutRecordingDriver(const RenderOptions& options,
    XFAAppModelImpl* appModel, XFALogMessenger messenger, XFATemplateResolver resolver)
{
    auto driver = std::make_unique<AFLayoutDriver>(options, appModel, messenger, resolver);
    // It knows objects by their forms.
    if (driver->usesObjectForms())
        return driver;
    return std::make_unique<AFDriver>(options, appModel, messenger, resolver);
}

// A pass

bool AFLayoutDriver::render(XFALayout& layout)
{
    // Held by a local variable, so that it ends with the pass, also when render() throws.
    const PageGrant grant(getPdfDocument());
    return AFDriver::render(layout);
}

XFAFormLayout* AFLayoutDriver::getFormLayout()
{
    // Gives null for another kind of layout. beginRenderPass raises an error then, so the later
    // steps of a pass use the result without a check.
    return dynamic_cast<XFAFormLayout*>(getLayout());
}

void AFLayoutDriver::beginRenderPass()
{
    AFDriver::beginRenderPass();
    // A record that kept the flag would look as if it were still being built, and endObjectForm
    // would append its children to an open form instead of showing them in the finished one.
    for (AFLayoutInfo* record : std::exchange(made_, {}))
        record->isBeingMade = false; // an error has ended the pass before
    reordered_.clear();
    XFAFormLayout* layout = getFormLayout();
    if (!layout)
        raise(xqMessage(OutputError::wrongPageLayout));
    // Their names are free for those that take their places. A widget that had the focus tells of
    // its end, whose scripts may lay the form out anew, and end more of them.
    const std::vector<std::uint32_t>& ended = layout->getRemovedNodeIds();
    // Goes by index and asks for the size each time, since the list can grow meanwhile and
    // iterators wouldn't survive that.
    for (std::size_t i = 0; i < ended.size(); ++i)
        if (AFLayoutInfo* record = store_.find(ended[i]))
            AFLayoutInfoStore::removeWidget(*record);
    // Stays true only if each page of the layout is due for a new PDF page. One that can be kept
    // is enough to make it false, and createPage then goes by the neighbours of a page.
    store_.replacesPages = true;
    for (std::size_t i = 0; const XFALayoutNode page = layout->getPage(i); ++i)
        store_.replacesPages &= requireNode(*page).hasRenderDamage(newPageDamage);
    const std::vector<CosObj> own = ListFormPages(getPdfDocument());
    // Counts the pages that follow the form's last one: with 10 pages in the document and the last
    // form page at index 6, 10 - 1 - 6 = 3 are behind it.
    pagesBehind_ = own.empty()
        ? 0
        : PDModel.getPageCount(getPdfDocument()) - 1 - PDModel.pageFromCosObj(own.back());
}

bool AFLayoutDriver::endRenderPass()
{
    XFAFormLayout& layout = *getFormLayout();
    const std::size_t count = layout.getPageCount();
    // Without any page in the layout there is nowhere to rescue things to, so last is null and the
    // loop below doesn't run.
    const AFLayoutInfo* last = count > 0 ? store_.getPage(getPdfDocument(), count - 1) : nullptr;
    for (std::size_t i = count; last && i < store_.getPages().size(); ++i) {
        const AFLayoutInfo& surplus = *store_.getPages()[i];
        // What must outlive a surplus page moves to the last page that stays. This has to come
        // before trimPages, which ends the records the loop goes through. A layoutId of 0 marks a
        // page that no layout node has been tied to.
        rescueFromSurplusPage(surplus.page.get(), last->page.get(), surplus.layoutId == 0);
        if (surplus.layoutId == 0)
            ResetPage(surplus.page.get(), true);
    }
    store_.trimPages(count);
    store_.deleteFormerPages(getPdfDocument());
    // Needs the ids that beginRenderPass has already used for the widgets, and now takes the
    // records. The list may be cleared only after both.
    removeEndedNodes(layout.getRemovedNodeIds());
    layout.clearRemovedNodeIds();
    // Pages on which this pass has placed a widget or a link need their annotations put in order.
    // That waits until ended nodes are gone.
    for (const auto& page : store_.getPages())
        if (reordered_.contains(page.get()))
            AFLayoutInfoStore::orderAnnots(*page);
    // Names are given out at the end because fields may swap them: one can need a name that
    // another gives up in the same pass. The ended widgets have released theirs by now. A name
    // that can't be had is logged, and the pass goes on.
    if (CPDFieldTree* tree = getFieldTree())
        renames_.resolve(*tree,
            {.bind = [](CPDField& field, XFALayoutNodeImpl& node) { bindField(field, node); },
                .refuse =
                    [this](const FormString& name) {
                        log(xqMessage(OutputError::cannotCreateField, XQStringFromFormString(name)),
                            3);
                    }});
    // Pages that weren't due have lost what they could have used again.
    for (std::size_t i = 0; const XFALayoutNode page = layout.getPage(i); ++i)
        if (Node& node = Node::of(*page); node.hasRenderDamage(Node::SemiFullPageRenderDamage)) {
            // The mark is exchanged and not just dropped, since either of the two keeps the page
            // due for createPage.
            node.setRenderDamage(Node::SemiFullPageRenderDamage, false);
            node.setRenderDamage(Node::FullRenderDamage);
        }
    if (IsDiagnosticDumpEnabled())
        writeDumps(layout);
    return AFDriver::endRenderPass();
}

// Into those files that somebody has put there, so that nothing piles up unasked.
void AFLayoutDriver::writeDumps(const XFALayout& layout)
{
    const std::filesystem::path folder = GetDumpFolderText();
    const auto layoutDump = folder / "layoutdump.txt", infoDump = folder / "layoutinfodump.txt",
               fieldDump = folder / "fielddump.txt";
    // One of these two files is enough to start the dumps; fielddump.txt by itself isn't.
    if (!exists(layoutDump) && !exists(infoDump))
        return;
    const std::string header = GetDocumentPathText(getPdfDocument());
    DumpLayout(layoutDump, layout, header);
    DumpLayoutInfo(infoDump, store_, CheckLayoutInfo(layout, store_), header);
    DumpPdf(folder / "pdfdump.txt", getPdfDocument(), header);
    CPDFieldTree* tree = getFieldTree();
    if (!tree)
        return;
    DumpFields(fieldDump, *tree, header);
    if (XFAFormModelImpl* model = GetXFAFormModel(getAppModel()))
        DumpFormModel(fieldDump, *model, *tree, header);
}

// Pages

PDPage AFLayoutDriver::createPage(
    const XFARenderedPage& page, const FixedRect& mediaBox, bool& isNew)
{
    // There are three outcomes: a former page is kept, a former page is replaced and hands over
    // what others have put on it, or a page is added where there was none. In each case page_ is
    // the record that the objects drawn next belong to.
    rememberPageNumber(page.number);
    Node& node = requireNode(*page.node);
    const PDDoc document = getPdfDocument();
    // Page numbers start at 1, and the places in the store at 0.
    const std::size_t index = page.number - 1;
    AFLayoutInfo* former = store_.getPage(document, index);
    // One whose content comes later stays as it is until then.
    isNew = !former
        || (!node.hasRenderDamage(Node::BlankRenderDamage) && node.hasRenderDamage(newPageDamage));
    if (!isNew) {
        page_ = former;
        store_.keepPage(*former, node.getNodeId());
        // Nothing draws the page's own tags again, so its old structure element becomes the one
        // that later tags go under.
        if (tags.isOn) {
            tags.pageElement = former->structElement;
            tagUndrawnContainer(node);
        }
        // The record keeps its hold on the page, and the caller gets one of its own.
        PDModel.retainPage(former->page.get());
        return former->page.get();
    }

    // Happens where no former page exists, though the node wasn't marked for a new one. On an
    // empty page everything has to be drawn.
    if (!node.hasRenderDamage(newPageDamage))
        node.setRenderDamage(Node::FullRenderDamage);
    const bool isForeign = former && former->layoutId == 0;
    // Collected while the former page still has its annotations. Signed fields matter on a page
    // without a layout id, and fields of others on any former page.
    const std::vector<PDAnnot> keptWidgets = former
        ? FindWidgetsOnPage(former->page.get(),
            [&](CPDField& field) {
                return (isForeign && IsFieldSigned(field)) || IsFieldOfOthers(field, getAppModel());
            })
        : std::vector<PDAnnot>();
    // Behind the page before it. Where all pages are new, that is behind the old ones.
    const AFLayoutInfo* before = index > 0 ? store_.getPage(document, index - 1) : nullptr;
    // Where all pages are replaced, with 8 pages and 2 of them behind the form, the new one goes
    // behind index 5, the last old form page. The next finds 9 pages and goes behind index 6, so
    // the order is kept until endRenderPass deletes the old ones.
    std::int32_t after = PDModel.getPageCount(document) - 1 - pagesBehind_;
    if (!store_.replacesPages)
        after = before ? PDModel.getPageNumber(before->page.get()) : -1;
    // The index is that of the page before, so -1 makes it the first page of the document.
    const PDPage created = PDModel.createPage(document, after, mediaBox);
    for (const PDAnnot widget : keptWidgets) {
        CPDField& field = *GetFieldFromAnnot(widget);
        const CosObj looks = Cos.getDictEntry(PDModel.getAnnotCosObj(widget), "AP"_atom);
        // The value and the looks of a signed field are set aside under its full name, and
        // createField puts them into the field that is made anew with that name.
        if (field.getXFANode(true)) // which gets a new field
            signatures_[std::string(field.getFullName().bytes())]
                = {field.getEntry("V"_atom), looks};
        else // another program has added it
            MoveAnnotToPage(widget, created);
    }
    if (former) {
        MoveComments(former->page.get(), created);
        MoveLinksOfOthers(former->page.get(), created);
    }
    if (isForeign) { // nobody knows its fields, but they have names
        KeepDrawingOfOthers(former->page.get(), created);
        ResetPage(former->page.get(), true);
    }
    page_ = &store_.addPage(index, node.getNodeId(), created);
    // From here until commitPageContent, objects are appended to the page in the order they are
    // drawn, instead of being shown there one by one.
    beginMaking(*page_);
    return created;
}

// Each object has a container of its own there.
PageContent AFLayoutDriver::acquirePageContent()
{
    // Names the base class itself and so goes past AFDriver, whose way with page content isn't
    // wanted here.
    return PDFRDriverBase::acquirePageContent();
}

void AFLayoutDriver::commitPageContent()
{
    // Remembered first, because endMaking clears the flag that the last condition needs.
    const bool isNew = page_->isBeingMade;
    if (isNew)
        endMaking(*page_);
    // writeChanges comes first in the condition, so that it runs for new pages too. A new page is
    // committed even if there was nothing to write, while an unchanged old one keeps its content.
    if (AFLayoutInfoStore::writeChanges(*page_, getCompression().isOn) || isNew)
        AFDriver::commitPageContent();
}

void AFLayoutDriver::removeEndedNodes(const std::vector<std::uint32_t>& ids)
{
    std::unordered_set<AFLayoutInfo*> pages;
    // Pages have no parent and are passed over, since trimPages sees to them. The page is noted
    // before removeNode, after which the record can't be asked any more.
    for (std::size_t i = 0; i < ids.size(); ++i) // it may grow
        if (AFLayoutInfo* record = store_.find(ids[i]); record && record->getParent()) {
            pages.insert(&record->getPageRecord());
            store_.removeNode(*record);
        }
    for (AFLayoutInfo* page : pages) {
        // commitPageContent works on page_ and on the current page, so both are set for each page
        // in turn. Several nodes that ended on one page cost a single commit.
        page_ = page;
        setCurrentPage(page->page.get());
        commitPageContent();
        refreshCurrentPage();
    }
    // No page is at work between the passes.
    page_ = nullptr;
    setCurrentPage(nullptr);
}

// Records

AFLayoutInfo* AFLayoutDriver::findRecord(XFALayoutNodeImpl& node)
{
    return store_.find(requireNode(node).getNodeId());
}

AFLayoutInfo& AFLayoutDriver::getParentRecord(XFALayoutNodeImpl& node)
{
    // Containers that draw nothing have no record. Their objects belong to the nearest outer node
    // that has one, or else to the page.
    for (XFALayoutNodeImpl* outer = node.getParent(); outer; outer = outer->getParent())
        if (AFLayoutInfo* record = findRecord(*outer))
            return *record;
    return *page_;
}

AFLayoutInfo& AFLayoutDriver::placeRecord(XFALayoutNodeImpl& node)
{
    AFLayoutInfo& parent = getParentRecord(node);
    AFLayoutInfo* record = findRecord(node);
    // A record under the right parent can stay where it is, unless that parent is being built and
    // takes its children in again one after the other.
    if (record && record->getParent() == &parent && !parent.isBeingMade)
        return *record;
    // All that a new parent has comes in its order.
    const AFLayoutInfo* next = nullptr;
    // Looks for the nearest later sibling that already stands under the same parent, to go in
    // front of it. If there is none, next stays null and the record goes to the end.
    for (XFALayoutNodeImpl* sibling = parent.isBeingMade ? nullptr : node.getNextSibling();
         sibling && !next; sibling = sibling->getNextSibling())
        if (AFLayoutInfo* found = findRecord(*sibling); found && found->getParent() == &parent)
            next = found;
    if (!record)
        return store_.addNode(requireNode(node).getNodeId(), parent, next);
    // Has to be asked before moveNode changes the parent.
    const bool isElsewhere = record->getParent() != &parent;
    store_.moveNode(*record, parent, next);
    // The old parent showed the form. Without one the record counts as new, so it is drawn again
    // and shown in the new parent.
    if (isElsewhere)
        record->forgetForm();
    return *record;
}

void AFLayoutDriver::beginMaking(AFLayoutInfo& record)
{
    // The flag and the list change together. After an error, beginRenderPass finds in the list
    // which flags were left on.
    record.isBeingMade = true;
    made_.push_back(&record);
}

void AFLayoutDriver::endMaking(AFLayoutInfo& record)
{
    record.isBeingMade = false;
    std::erase(made_, &record);
}

// Objects

void AFLayoutDriver::beginObjectForm(XFALayoutNodeImpl& node)
{
    AFLayoutInfo& record = placeRecord(node);
    // A container whose own look alone has changed keeps what is in it.
    if (!record.getForm() || isLeaf(node) || record.getParent()->isBeingMade
        || requireNode(node).hasRenderDamage(Node::FullRenderDamage))
        beginMaking(record);
    // Drawing the object adds its links again, so the old ones would stand there twice.
    AFLayoutInfoStore::removeLinks(record);
    if (record.widget && !object.isField) // it is one no longer
        AFLayoutInfoStore::removeWidget(record);
    // The element of a container is about to go, but its children may be kept with their tags.
    // Their elements are taken out first, or they would go with it.
    if (record.structElement && !isLeaf(node))
        takeElementKids(record.structElement);
    AFLayoutInfoStore::removeStructElement(record);
    AFDriver::beginObjectForm(node);
}

void AFLayoutDriver::endObjectForm(XFALayoutNodeImpl& node)
{
    AFLayoutInfo& record = *findRecord(node);
    if (!record.isBeingMade) {
        // The container's form lives on with new content of its own. Its box is written again,
        // because the new look or the children may reach further than before.
        const HeldContent<PageContent> own = contents.takeFormContent();
        if (tags.isOn)
            tags.attachFormMarkedContent(record.getForm(), own.get(), node);
        record.replaceOwnContent(own.get());
        contents.writeFormBox(record.getForm(), wholeExtentOf(node));
        contents.placeForm(record.getForm(), node);
        return;
    }
    const PDFPageContents::ObjectForm form = contents.makeForm(node);
    contents.placeForm(form.stream, node);
    // The record is finished before its parent is asked, and isNew is read before setForm, after
    // which there would be a form in any case.
    endMaking(record);
    const bool isNew = !record.getForm();
    record.setForm(form.stream);
    // A parent being built gets the form at the end of what it has so far. A finished parent needs
    // a place for a new child; a child it shows already has just changed its form through setForm.
    if (AFLayoutInfo& parent = *record.getParent(); parent.isBeingMade)
        contents.appendForm(node, form);
    else if (isNew)
        parent.showChild(record, contents.newFormContainer(node, form).get());
}

void AFLayoutDriver::updateContainer(XFALayoutNodeImpl& layoutNode)
{
    Node& node = requireNode(layoutNode);
    // A container without damage of its own keeps its form, whatever its children need.
    if (wantsSpeakText() && !node.hasRenderDamage(redrawnDamage))
        keepForm(node);
}

void AFLayoutDriver::keepForm(Node& node)
{
    AFLayoutInfo* record = findRecord(node);
    AFLayoutInfo& parent = getParentRecord(node);
    // There is nothing to keep without a form, and a form can't simply pass to another finished
    // parent. The node is marked and the flags are set, so that it is drawn after all.
    if (!record || !record->getForm() || (record->getParent() != &parent && !parent.isBeingMade)) {
        markForRewriting(node);
        setAppearanceFlags(true, true);
        return;
    }
    contents.placeForm(record->getForm(), node);
    // The new parent has no trace of this object yet. The record goes to the end, the box of the
    // open form grows by all that the object covers, and the form is appended as it is.
    if (parent.isBeingMade) {
        store_.moveNode(*record, parent, nullptr);
        contents.growOpenForm(node, wholeExtentOf(node));
        contents.appendForm(node, {record->getForm(), record->getResources()});
    }
    // The form is in place, so the drawing that follows must not make it a second time.
    setAppearanceFlags(false, false);
}

void AFLayoutDriver::beginSubform(XFALayoutNodeImpl& node, const xqMeasurePoint& origin)
{
    // Must come before the base class, which draws by the flags that keepForm sets. The same holds
    // for the other three kinds of container below.
    updateContainer(node);
    AFDriver::beginSubform(node, origin);
}

void AFLayoutDriver::beginContentArea(XFALayoutNodeImpl& node, const xqMeasurePoint& origin)
{
    updateContainer(node);
    AFDriver::beginContentArea(node, origin);
}

void AFLayoutDriver::beginArea(XFALayoutNodeImpl& node, const xqMeasurePoint& origin)
{
    updateContainer(node);
    AFDriver::beginArea(node, origin);
}

void AFLayoutDriver::beginExclGroup(XFALayoutNodeImpl& node, const xqMeasurePoint& origin)
{
    updateContainer(node);
    AFDriver::beginExclGroup(node, origin);
}

void AFLayoutDriver::drawLeafNode(
    XFALayoutNodeImpl& layoutNode, const xqMeasurePoint& origin, const xqMeasurePoint& parentOrigin)
{
    XFANodeImpl& formNode = *layoutNode.getFormNode();
    // Such a signature is passed over before a record could be looked up or made for it.
    if (GetXFATag(PeekXFAChoice(&formNode, XFATag::ui)) == XFATag::signature
        && !IsExportableSignatureField(&layoutNode))
        return;
    Node& node = requireNode(layoutNode);
    if (wantsSpeakText()) {
        AFLayoutInfo* record = findRecord(node);
        // An object that isn't rendered any more loses its record, and with it its place on the
        // page.
        if (record && !isNodeRendered(formNode)) {
            store_.removeNode(*record);
            return;
        }
        // The value of a field is its widget's.
        const bool isRedrawn = node.hasRenderDamage(redrawnDamage & ~Node::ValueRenderDamage)
            || (node.hasRenderDamage(Node::ValueRenderDamage) && !(record && record->widget));
        if (!isRedrawn)
            keepForm(node);
    }
    AFDriver::drawLeafNode(layoutNode, origin, parentOrigin);
}

// Links stand on the page, and don't move with what they are about.
bool AFLayoutDriver::mustRegenerateLeaf(XFALayoutNodeImpl& node)
{
    const AFLayoutInfo* record = findRecord(node);
    if (!record || record->links.empty())
        return false;
    // Starts with the node itself and goes up, because a container that moves takes the object
    // along and leaves the links behind.
    for (XFALayoutNodeImpl* moved = &node; moved; moved = moved->getParent())
        if (Node::of(*moved).hasRenderDamage(Node::TranslateRenderDamage
                | Node::ParentTranslateRenderDamage | Node::LocalRenderDamage))
            return true;
    return false;
}

// Tags

CosObj AFLayoutDriver::getNodeStructElement(XFALayoutNodeImpl& node)
{
    const AFLayoutInfo* record = findRecord(node);
    return record ? record->structElement : nullptr;
}

void AFLayoutDriver::onStructElementCreated(XFALayoutNodeImpl& node, CosObj element)
{
    if (AFLayoutInfo* record = findRecord(node))
        record->structElement = element;
}

void AFLayoutDriver::onUndrawnObjectTagged(XFALayoutNodeImpl& node)
{
    const CosObj element = tags.isOn ? getNodeStructElement(node) : nullptr;
    constexpr int levels = 2; // the pieces of the object, and what is marked in them
    // A kept object that gets onto a new page has marked content that still names the former page.
    // On a page that stays, the entries are right as they are.
    if (element && page_->isBeingMade)
        pointToPage(element, PDModel.getPageCosObj(getCurrentPage()), levels);
}

// Fields

PDAnnot AFLayoutDriver::addLinkAnnot(XFALayoutNodeImpl& node, const FixedRect& rect)
{
    const PDAnnot link = AFDriver::addLinkAnnot(node, rect);
    if (AFLayoutInfo* record = link ? findRecord(node) : nullptr) {
        // Remembered so that beginObjectForm can remove the links, and mustRegenerateLeaf can tell
        // that there are some.
        record->links.push_back(PDModel.getAnnotCosObj(link));
        reordered_.insert(page_);
    }
    return link;
}

FormString AFLayoutDriver::getFieldName(XFANodeImpl& formNode, Atom type)
{
    XFANodeImpl* parent = formNode.getParent();
    // Radio buttons of a group go by the name of the group, which makes them widgets of one field.
    const bool isInGroup = type == "RadioButton"_atom && IsXFAKindOf(parent, classExclGroup);
    return NewFormStringFromXQString(buildElementId(isInGroup ? *parent : formNode));
}

PDAnnot AFLayoutDriver::addWidgetAnnot(XFALayoutNodeImpl& layoutNode, const xqMeasurePoint& origin)
{
    Node& node = requireNode(layoutNode);
    AFLayoutInfo* record = findRecord(node);
    // Cleared first, since createField takes an annotation equal to this one for a widget that
    // already has its field.
    keptWidget_ = nullptr;
    if (!record || !node.isRenderDamaged())
        return nullptr;
    reordered_.insert(page_);
    const PDAnnot kept = record->widget ? PDModel.annotFromCosObj(record->widget) : nullptr;
    CPDField* field = kept ? GetFieldFromAnnot(kept, getPdfDocument()) : nullptr;
    // Without a widget, or with one that has lost its field, a new one is made and noted in the
    // record. That may be null.
    if (!field) {
        const PDAnnot widget = AFDriver::addWidgetAnnot(layoutNode, origin);
        record->widget = widget ? PDModel.getAnnotCosObj(widget) : nullptr;
        return widget;
    }

    const auto& [x, y, width, height] = getCurrentExtent();
    // The layout measures downwards from the top of the page, and PDF upwards from the bottom: on
    // a page 792 high, y = 100 and height 20 give a top of 692 and a bottom of 672.
    const double top = getPageHeight() - y;
    PlaceAnnot(kept, getCurrentPage(),
        {toFixed(x), toFixed(top), toFixed(x + width), toFixed(top - height)});
    XFANodeImpl& formNode = *node.getFormNode();
    // The new name is only noted here, as another field may still have it at this point of the
    // pass.
    if (const FormString name = getFieldName(formNode, field->getType());
        field->getFullName() != name)
        renames_.add(record->widget, name, node);
    // The field's name is that of the group, so the button is told apart by the name of its
    // annotation.
    if (field->getType() == "RadioButton"_atom)
        if (CWidget* widget = field->findWidget(kept))
            widget->setAnnotName(NewFormStringFromXQString(buildElementId(formNode)));
    // The widget has merely moved, and that is done. Null tells the caller that there is nothing
    // to fill in.
    if (!node.hasRenderDamage(redrawnDamage))
        return nullptr;
    return keptWidget_ = kept;
}

// The field that another button of the group has, or another piece of the object.
CPDField* AFLayoutDriver::findSharedField(XFALayoutNodeImpl& node)
{
    const auto fieldOf = [&](XFALayoutNodeImpl& other) -> CPDField* {
        // The node itself doesn't count, even if its record still has a widget from before.
        const AFLayoutInfo* record = &other == &node ? nullptr : findRecord(other);
        return record && record->widget
            ? GetFieldFromAnnot(PDModel.annotFromCosObj(record->widget), getPdfDocument())
            : nullptr;
    };
    // Comes before the group: the pieces of an object that runs over several pages are widgets of
    // one field.
    for (XFALayoutNodeImpl* piece = node.getFirstPiece(); piece; piece = piece->getNextPiece())
        if (CPDField* field = fieldOf(*piece))
            return field;
    XFALayoutNodeImpl* group = node.getParent();
    if (!group || GetXFATag(group->getFormNode()) != XFATag::exclGroup)
        return nullptr;
    // The group may be split as well, so the buttons in all its pieces are asked.
    for (XFALayoutNodeImpl* piece = group->getFirstPiece(); piece; piece = piece->getNextPiece())
        for (XFALayoutNodeImpl* button : piece->children())
            if (CPDField* field = fieldOf(*button))
                return field;
    return nullptr;
}

CPDField* AFLayoutDriver::createField(
    XFALayoutNodeImpl& node, PDAnnot annotation, const FormString& name, Atom type)
{
    CPDFieldTree* tree = getFieldTree();
    if (annotation == keptWidget_) {
        // Its name is seen to when all of them are known.
        CPDField* field = GetFieldFromAnnot(annotation, getPdfDocument());
        if (field)
            bindField(*field, node);
        return field;
    }
    FormString current = name;
    // Joins the other widget under the name its field has now, which may be a temporary or an old
    // one. A different type can't share the field.
    if (const CPDField* shared = findSharedField(node); shared && shared->getType() == type)
        current = shared->getFullName();
    else if (tree && FindFieldByName(tree, name))
        current = renames_.makeTemporaryName(*tree);
    CPDField* field = AFDriver::createField(node, annotation, current, type);
    // Notes the proper name for endRenderPass, where the field gets it if it is free by then.
    if (field && current != name)
        renames_.add(PDModel.getAnnotCosObj(annotation), name, node);
    // Looks under the proper name and not the temporary one, as createPage has stored it. extract
    // takes the entry out, so a signature goes to one field at most.
    if (const auto signature = signatures_.extract(std::string(name.bytes()));
        field && signature && type == "Sig"_atom) {
        // Written after the base class has made the field, so that the signed value and its looks
        // are the ones that stay.
        Cos.putDictEntry(field->getDict(), "V"_atom, signature.mapped().value);
        Cos.putDictEntry(PDModel.getAnnotCosObj(annotation), "AP"_atom, signature.mapped().looks);
    }
    return field;
}
