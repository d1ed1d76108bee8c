/*
 * Keeps a document's field tree in step while annotations come and go and pages are inserted or
 * deleted. RegisterFieldTreeNotifications hands the handlers to the host. An insertion arrives in
 * two calls: the first loads the tree and keeps the calculation order in orderBeforeInsertion, the
 * second takes that order out, lets MergePageWidgets adopt the new widgets page by page and then
 * merges order and scripts. Widgets that leave are taken from the tree unless a lock is set under
 * lockName, on the field for a single widget and on the tree for deleted pages.
 */
#include "forms/fields/tree/field_tree_notifications.h"

#include "forms/fields/appearance/inherited_entries.h"
#include "forms/fields/base/field.h"
#include "forms/fields/support/form_writing.h"
#include "forms/fields/tree/doc_script_state.h"
#include "forms/fields/tree/field_tree.h"
#include "forms/fields/undo/field_edit_undo.h"
#include "forms/host/preferences/remembered_alerts.h"
#include "forms/host/resources/ui_strings.h"
#include "forms/host/tables/host_callback.h"
#include "forms/host/tables/host_calls.h"
#include "forms/util/pdf/held_page.h"
#include "forms/util/pdf/pdf_objects.h"
#include "forms/util/screen/progress.h"
#include "pellumo/api/eshft.h"
#include "pellumo/api/notifications.h"
#include "pellumo/api/pd_model.h"
#include "pellumo/api/pelu_view.h"

#include <optional>
#include <utility>

namespace {

const FormString& lockName()
{
    static const FormString name("LockFieldProp", FormString::pdfDocEncoding);
    return name;
}

bool isWidget(PDAnnot annotation)
{
    return PDModel.getAnnotType(annotation) == "Widget"_atom;
}

// What the document calculated before pages come in.
std::optional<CalcOrderList> orderBeforeInsertion;

// The print flag is added to the flags that are there, so 2 becomes 6. P is written in either
// case; only the flag waits for FormWriting.
void onAnnotOnPage(PDAnnot annotation, PDPage page, void*)
{
    if (!isWidget(annotation))
        return;
    if (!FormWriting::isUnderWay(PDModel.getPageDoc(page))) // an XFA form says what is printed
        PDModel.setAnnotFlags(annotation, PDModel.getAnnotFlags(annotation) | annotPrint);
    Cos.putDictEntry(PDModel.getAnnotCosObj(annotation), "P"_atom, PDModel.getPageCosObj(page));
}

// Comes before the removal, so the annotation can still be fetched by its index.
void onAnnotWillLeavePage(PDPage page, std::int32_t index, void*)
{
    PDAnnot annotation = PDModel.getPageAnnot(page, index);
    if (!isWidget(annotation))
        return;
    CosObj dictionary = PDModel.getAnnotCosObj(annotation);
    CPDFieldTree* tree = GetAllFields(PDModel.getPageDoc(page), true);
    CPDField* field = GetOrCreateFieldForDict(tree, dictionary, true);
    if (!field || field->getNamedData(lockName()))
        return;
    // Must be recorded first: once the tree has let go of the widget, findWidget has nothing to
    // hand over.
    if (OwnsWidget(*field, dictionary))
        RecordFieldEdit(FieldEdit::deletion, field->findWidget(annotation), {}, nullptr);
    tree->removeWidgetAnnot(annotation, true);
}

// A load that fails doesn't stop the insertion. tryHost catches the error, and rearmErrorReport
// lets the damage be reported at a later use.
void onPagesWillBeInserted(PDDoc document, std::int32_t, PDDoc source, void*)
{
    // An order left by an insertion that never came to its second call must not be merged into
    // this one.
    orderBeforeInsertion.reset();
    if (!source)
        return;
    // The form must know its fields before others stand on its pages.
    if (CPDFieldTree* tree = GetAllFields(document, true); tree && tryHost([&] { tree->load(); }))
        tree->rearmErrorReport();
    // Read after the load and before the pages arrive, so it holds this document's own entries
    // alone.
    orderBeforeInsertion = GetCalcOrderList(document);
}

bool CopyDocumentScriptEntry(CosObj name, CosObj script, void* document)
{
    const auto target = static_cast<PDDoc>(document);
    PDNameTree tree = PDModel.createNameTree(target, "JavaScript"_atom);
    // The name goes with its length, so a zero byte in it, as UTF-16 text has, doesn't cut it
    // short.
    std::int32_t length = 0;
    const char* bytes = Cos.getStringBytes(name, &length);
    if (IsNull(PDModel.getNameTreeEntry(tree, bytes, length))) {
        // Name and script belong to the source's objects, so both are copied before the target's
        // tree refers to them.
        CosDoc objects = PDModel.getCosDoc(target);
        PDModel.putNameTreeEntry(tree, CopyCosObject(objects, name, true, false),
            CopyCosObject(objects, script, true, false));
    }
    return true;
}

void onPagesInserted(PDDoc document, std::int32_t after, PDDoc source, std::int32_t first,
    std::int32_t last, std::int32_t error, void*)
{
    // Emptied on every way out, also when the insertion failed or the source has no form.
    std::optional<CalcOrderList> before = std::exchange(orderBeforeInsertion, std::nullopt);
    if (error || !source)
        return;
    CosDoc sourceObjects = PDModel.getCosDoc(source);
    if (!IsDict(GetFormDict(sourceObjects)))
        return;
    bool collision = false;
    // The new pages stand behind page `after`. With after 2, first 4 and last 6 they are pages 3
    // to 5 here; with after -1 and a single page it is page 0.
    MergePageWidgets(document, after + 1, after + 1 + last - first,
        FormNeedsAppearances(sourceObjects), true, &collision);
    // Adopting widgets has already added new fields to the calculation order. The list from before
    // is still without them.
    if (before)
        MergeCalcOrderAfterInsert(source, document, std::move(*before));
    CopyDocumentScripts(source, document);
    ReleaseCalcOrder(document);
    if (ESHFT)
        ESHFT.resetDocObjects(document, nullptr);
    // Pages copied within one document meet their own names, so that is no news to anybody.
    if (collision && document != source)
        ShowNoteWithDontShowAgainById(nullptr, IDS_INSERT_PAGES_FIELD_COLLISION,
            "InsertPagesResultedInFieldNameCollisions", 3, false);
}

void onPagesWillBeDeleted(PDDoc document, std::int32_t first, std::int32_t last, void*)
{
    CPDFieldTree* tree = GetAllFields(document, true);
    if (!tree || tree->getProperty(lockName()))
        return;
    // Each page has its own tryHost, so one that can't be read doesn't keep the widgets of the
    // others in the form.
    for (std::int32_t index = first; index <= last; ++index)
        tryHost([&] {
            const HeldPage page = HeldPage::own(PDModel.acquirePage(document, index));
            // The index goes up after each widget, so this counts on removeWidgetAnnot leaving the
            // page's annotations in their places.
            for (std::int32_t i = 0; i < PDModel.getPageAnnotCount(page.get()); ++i)
                if (PDAnnot annotation = PDModel.getPageAnnot(page.get(), i); isWidget(annotation))
                    tree->removeWidgetAnnot(annotation, true);
        });
}

// Whether the form took any.
bool mergeWidgetsOf(PDPage page, CPDFieldTree& tree, bool keepCalculations, bool* collision)
{
    bool merged = false;
    std::int32_t count = PDModel.getPageAnnotCount(page);
    for (std::int32_t i = 0; i < count;) {
        PDAnnot annotation = PDModel.getPageAnnot(page, i);
        CosObj dictionary = PDModel.getAnnotCosObj(annotation);
        if (isWidget(annotation))
            Cos.putDictEntry(dictionary, "P"_atom, PDModel.getPageCosObj(page));
        // A widget with a Kids array is a parent of others. It stays on the page and isn't
        // adopted.
        if (!isWidget(annotation) || IsArray(Cos.getDictEntry(dictionary, "Kids"_atom))) {
            ++i;
            continue;
        }
        bool collides = false;
        if (tree.adoptWidgetAnnot(annotation, keepCalculations, &collides)) {
            merged = true;
            // Only ever raised here, so that a collision on an earlier page isn't lost.
            if (collision && collides)
                *collision = true;
            ++i;
        } else {
            // The next annotation moves up into this place, so i stays. Of three with the second
            // refused, the third is looked at next as number 1 of two.
            PDModel.removePageAnnot(page, i);
            --count;
        }
    }
    return merged;
}

// The handler is a template argument, so hostCallback can make a separate function for each; no
// client data is needed.
template <auto handler> void listen(HostNotification number)
{
    PeluView.registerNotification(number, extensionID, hostCallback<handler>(), nullptr);
}

}

// `collision` is written only if the document has a tree, so a caller sets it beforehand.
void MergePageWidgets(PDDoc document, std::int32_t firstPage, std::int32_t lastPage,
    bool needAppearances, bool keepCalculations, bool* collision)
{
    // For pages 3 to 5 the range is 2, and the reports are 0, 1 and 2.
    Progress progress{lastPage - firstPage, IDS_PROGRESSMONITOR_INSERTPAGES};
    CPDFieldTree* tree = GetAllFields(document, true);
    if (!tree)
        return;
    if (collision)
        *collision = false;
    bool merged = false;
    for (std::int32_t index = firstPage; index <= lastPage; ++index) {
        progress.report(index - firstPage);
        tryHost([&] {
            const HeldPage page = HeldPage::own(PDModel.acquirePage(document, index));
            merged |= mergeWidgetsOf(page.get(), *tree, keepCalculations, collision);
        });
    }
    // Done once after the last page, since it goes through the whole tree from its root.
    if (merged && needAppearances)
        tryHost([&] { tree->getRoot()->regenerateAppearances({}, true); });
}

void SetFieldLockProp(PDAnnot widget, std::uint16_t value)
{
    // The lock sits on the field, so setting it through one widget holds for all widgets of that
    // field.
    if (CPDField* field = GetFieldFromAnnot(widget))
        field->setNamedData(lockName(), value, nullptr);
}

void SetDocFieldLockProp(PDDoc document, std::uint16_t value)
{
    if (CPDFieldTree* tree = GetAllFields(document, true))
        tree->setProperty(lockName(), value);
}

void RegisterFieldTreeNotifications()
{
    listen<onAnnotOnPage>(HostNotification::didAddAnnot);
    listen<onAnnotWillLeavePage>(HostNotification::willRemoveAnnot);
    listen<onPagesWillBeInserted>(HostNotification::willInsertPages);
    listen<onPagesInserted>(HostNotification::didInsertPages);
    listen<onPagesWillBeDeleted>(HostNotification::willDeletePages);
}

void CopyDocumentScripts(PDDoc source, PDDoc document)
{
    if (PDNameTree scripts = PDModel.getNameTree(source, "JavaScript"_atom);
        PDModel.isNameTreeValid(scripts))
        PDModel.enumerateNameTree(scripts, hostCallback<CopyDocumentScriptEntry>(), document);
}
