/*
 * Binds each field of the document to the form field or group that it shows, moves values between
 * them, and listens to the form for later changes. syncFields() walks the whole tree when a sync
 * is pending and hands each field to syncField(), which binds, moves the value as asked and then
 * listens. syncPageFields() does this again just for fields whose form nodes have been replaced.
 * Dropped listeners leave their fields in linked_, so that a later pass can tell a field whose row
 * has gone from one that never showed anything. The lookups further down lead from widget to form
 * node and back.
 */
#include "forms/document/xfa_form/mirror/field_mirror.h"

#include "forms/document/xfa_form/document_context.h"
#include "forms/document/xfa_form/loading/form_loading.h"
#include "forms/document/xfa_form/mirror/form_listener.h"
#include "forms/document/xfa_form/mirror/form_nodes.h"
#include "forms/document/xfa_form/mirror/stored_values.h"
#include "forms/document/xfa_form/mirror/value_bridge.h"
#include "forms/document/xfa_form/rendering/form_rendering.h"
#include "forms/document/xfa_form/rendering/page_writer.h"
#include "forms/document/xfa_output/formfields/records/form_pages.h"
#include "forms/engine/xml/child_elements.h"
#include "forms/fields/base/field.h"
#include "forms/fields/support/told_value.h"
#include "forms/fields/tree/calculation_pause.h"
#include "forms/fields/tree/field_tree.h"
#include "forms/host/resources/ui_strings.h"
#include "forms/host/tables/host_calls.h"
#include "forms/util/pdf/pdf_objects.h"
#include "forms/util/screen/alerts.h"
#include "forms/util/screen/error_reports.h"
#include "forms/util/strings/engine_strings.h"
#include "forms/xfa/dom/names/nameless_subforms.h"
#include "forms/xfa/dom/queries/node_paths.h"
#include "forms/xfa/form/model/form_model.h"
#include "forms/xfa/form/nodes/field_data.h"
#include "forms/xfa/form/nodes/form_excl_group.h"
#include "forms/xfa/form/nodes/form_field.h"
#include "forms/xfa/layout/pass/form_layout.h"
#include "forms/xfa/template/queries/widget_queries.h"
#include "pellumo/api/pd_model.h"

namespace {

// A group counts as well, because a radio button field shows a whole exclusive group and not one
// of its members.
bool isFieldOrGroup(const XFANode& node)
{
    return IsXFAKindOf(node, classFormField) || IsXFAKindOf(node, classFormExclGroup);
}

// Keeps the order of the children, since a button without a usable name is matched to its member
// by index. What is no group gives an empty list.
std::vector<XFANode> membersOf(const XFANode& group)
{
    std::vector<XFANode> members;
    if (IsXFAKindOf(group, classFormExclGroup))
        for (XFANodeImpl* child : group->children())
            if (IsXFAKindOf(child, classFormField))
                members.emplace_back(child);
    return members;
}

// Signed pages stay as they are. Their numbers, for example, are those of the pages that are there,
// and not of those that the form would need by now.
bool tellsOfOtherPages(piDocumentContext& form, const XFANode& node)
{
    const XFAFormLayout* const layout = form.rendering().getLayout();
    if (!layout || !IsFilledInByXFALayout(node) || HasOwnXFAPages(form.getDocument()))
        return false;
    const auto noted = ReadNotedFormPages(form.getDocument());
    // With 3 pages noted in the document and 5 in the layout, this is true, and syncField() leaves
    // the value as it is. Without a note it is false, and the value is written as usual.
    return noted && noted->pages.size() != layout->getPageCount();
}

// The field and its annotations have flags of their own, and both are set.
void lockField(CPDField& field)
{
    field.setFlags(CPDField::addFlags, flagReadOnly);
    field.setFlags(CPDField::addAnnotFlags, annotReadOnly);
}

}

XFAFieldMirror::~XFAFieldMirror() = default;

void XFAFieldMirror::resetFieldSync()
{
    // The fields are noted before the listeners go, as nothing else remembers them. These pointers
    // are compared and not followed, so a field that has since been deleted does no harm.
    for (const xqPeer& listener : listeners_)
        linked_.insert(static_cast<piFormListener&>(*listener).getShownField());
    listeners_.clear();
    isSyncPending = true;
}

void XFAFieldMirror::syncFields(XFAFieldSync way)
{
    const PDDoc document = form_.getDocument();
    if (!isSyncPending || !form_.ownsFields || !document)
        return;
    // Old listeners go first, or a second pass would leave two on the same node. This also sets
    // the pending mark, which the next line corrects: after listening alone, the values still have
    // to be moved by a later call.
    resetFieldSync();
    isSyncPending = way == XFAFieldSync::listen;
    // Where the pages are rendered from the form, there is no walk, and the noted fields are of no
    // more use.
    CPDFieldTree* tree = form_.needsDynamicRender(true) ? nullptr : GetAllFields(document, true);
    if (!tree)
        return linked_.clear();

    const XFANode model = form_.getFormModel();
    // Built once for the whole walk. Without a model it stays empty, and then locking is the one
    // thing that still works.
    const std::optional<XFAFormNodes> nodes
        = model ? std::optional<XFAFormNodes>(std::in_place, *model) : std::nullopt;
    const bool showsValues = !form_.loading().keepsStoredData
        && (way == XFAFieldSync::showAll || way == XFAFieldSync::exchange);
    // Stays false when the walk reaches no field at all. If the tree does have fields, the sync is
    // then marked as pending again below.
    bool hasBegun = false;
    const std::int32_t error = tryHost([&] {
        WithoutCalculations(document, [&] {
            tree->forEachField(true, [&](CPDField* field) {
                hasBegun = true;
                // Comes before the lookup, because locking needs no form node.
                if (way == XFAFieldSync::lock) {
                    lockField(*field);
                } else if (nodes) {
                    const std::string name(XQStringFromFormString(field->getFullName()).view());
                    XFANode node = nodes->find(name);
                    // Scripts may have changed the form since the index was built. A node that has
                    // lost its model is looked up anew by its name.
                    if (!node || !node->getModel())
                        node = findFormNodeForField(*field);
                    ReportingEngineErrors([&] { syncField(*field, node, way); });
                    // Its row is gone, and what that held must not stay in the file. A signature
                    // does: nobody else can put it back.
                    if (showsValues && !node && linked_.contains(field)
                        && field->getType() != "Sig"_atom) {
                        // There is no node here, so the bridge just empties the document's field.
                        // Fields that never showed a form field are not in linked_ and keep their
                        // value.
                        piFieldValueBridge(form_, *field, node).setZazoFormValue({});
                        writeAgain();
                    }
                }
                return true;
            });
        });
    });
    // A pass that shows no values leaves the set alone, so that the next one that does can still
    // empty fields whose rows are gone.
    if (showsValues)
        linked_.clear();
    if (error)
        ShowHostErrorAlert(error);
    isSyncPending |= !hasBegun && tree->hasTerminalFields(); // another walk is under way
    if (nodes && showsValues && !form_.isWritingFields())
        tellRowsWithoutPlace();
    // The two ways left out end without listeners: syncField() returns before it listens, or is
    // not called at all.
    if (nodes && way != XFAFieldSync::takeUnbound && way != XFAFieldSync::lock)
        for (const XFANode& row : nodes->getRows())
            listenTo(row);
}

void XFAFieldMirror::syncPageFields()
{
    // The full pass that is pending covers these fields too.
    if (isSyncPending)
        return;
    std::unordered_set<const CPDField*> left; // some may be gone
    // Takes out the listeners whose nodes are gone and collects the document's fields that they
    // showed.
    std::erase_if(listeners_, [&](const xqPeer& each) {
        const auto& listener = static_cast<piFormListener&>(*each);
        if (listener.isNodeThere())
            return false;
        left.insert(listener.getShownField());
        return true;
    });
    // Listeners that showed no field leave a null behind, which must not cause a walk through the
    // tree.
    left.erase(nullptr);
    CPDFieldTree* const tree = left.empty() ? nullptr : GetAllFields(form_.getDocument(), true);
    if (!tree)
        return;
    tryHost([&] {
        WithoutCalculations(form_.getDocument(), [&] {
            tree->forEachField(true, [&](CPDField* field) {
                // Matching the pointers against the fields of the walk keeps deleted ones from
                // being used. syncField() then binds the new node, shows its value and listens to
                // it.
                if (left.contains(field))
                    if (const XFANode node = findFormNodeForField(*field))
                        ReportingEngineErrors(
                            [&] { syncField(*field, node, XFAFieldSync::showAll); });
                return true;
            });
        });
    });
}

// Pages that were written when the form was opened have the rows that the data have.
void XFAFieldMirror::writeAgain()
{
    if (XFAFormLayout* const layout = form_.rendering().getLayout())
        layout->haveContentsChanged = true;
}

void XFAFieldMirror::tellRowsWithoutPlace()
{
    const ViewDoc view = PeluView.findViewDoc(form_.getDocument());
    if (!view || !form_.loading().isWatched)
        return;
    XFARowsWithoutPlace rows = CountXFARowsWithoutPlace(form_);
    // The new counts are kept even when they are lower, so a later rise is told again. After 3,
    // then 1, a count of 2 brings a new note.
    const XFARowsWithoutPlace told = std::exchange(rowsWithoutPlace_, rows);
    // Pages of the form's own can be written anew with room for these rows, so the person need not
    // hear of them. The kept count is not set to 0, or the same rows would ask for new pages each
    // time.
    if (rows.ofForm > told.ofForm && HasOwnXFAPages(form_.getDocument())) {
        writeAgain();
        rows.ofForm = 0;
    }
    if (rows.ofForm <= told.ofForm && rows.ofData <= told.ofData)
        return;
    // There is one text for rows of the form alone, one for rows of the data alone, and one for
    // both.
    CAS::Text message
        = MakeUIStringTextByKey(rows.ofData == 0 ? "$$$/Dialogs/ImportData/RowsWithoutPlace"
                : rows.ofForm == 0               ? "$$$/Dialogs/ImportData/RowsOfDataAlone"
                                                 : "$$$/Dialogs/ImportData/RowsBeyondForm");
    // With 2 rows of the form and 3 of the data, the text gets 5 and 3.
    message.fillIn(
        {CAS::Text::fromInt(rows.ofForm + rows.ofData), CAS::Text::fromInt(rows.ofData)});
    ShowNoteText(view, message);
}

void XFAFieldMirror::syncField(CPDField& field, const XFANode& node, XFAFieldSync way)
{
    // Binds a null node too, which undoes a binding to a node that is no longer there.
    field.bindXFANode(node);
    if (!node)
        return;
    const bool hasValue = field.getType() != "Sig"_atom;
    const bool isUnbound = !HasXFAFieldData(*node);
    // With other data, its row may be that of somebody else.
    const bool isOfOthers = form_.loading().isImporting && IsInXFARow(*node);
    // The document's value goes into the form just where the form has no data for it. In an
    // exchange, the other fields are pulled further down instead, and so are unbound ones in a row
    // during an import. Signature fields move no value either way.
    const bool takes = hasValue && isUnbound && !isOfOthers
        && (way == XFAFieldSync::takeUnbound || way == XFAFieldSync::exchange);
    piFieldValueBridge bridge(form_, field, node);
    if (takes)
        bridge.pushToXFA(XQStringFromFormString(GetWholeValue(field)), false);
    if (way == XFAFieldSync::takeUnbound)
        return;
    // Writing the value may run code that deletes the field or takes the node out of its model, so
    // both are checked before listening.
    const FieldGuard guard(field);
    if (hasValue && !takes && way != XFAFieldSync::listen && !tellsOfOtherPages(form_, node))
        bridge.pullFromXFA();
    if (!guard || !node->getModel())
        return;
    // Choosing a button changes a member of the group, so each member gets a listener as well as
    // the group itself.
    for (const XFANode& member : membersOf(node))
        listenTo(member);
    listenTo(node);
    if (IsXFAKindOf(node, classFormField))
        syncChoiceListItems(*node, false);
}

void XFAFieldMirror::listenTo(const XFANode& node)
{
    const auto listener = makeRef<piFormListener>(form_, node);
    node->addPeer(listener.get());
    // Keeps the listener where resetFieldSync() and syncPageFields() can later ask it for its
    // field and let it go.
    listeners_.push_back(listener);
}

bool XFAFieldMirror::syncUnwrittenFields()
{
    // The mark is taken off first, so that a call from within the sync returns at once. The
    // pending mark must be set, or syncFields() would do nothing.
    if (!std::exchange(form_.hasUnwrittenFields, false))
        return false;
    isSyncPending = true;
    syncFields(XFAFieldSync::showAll);
    return true;
}

XFANode XFAFieldMirror::findFormNodeForField(CPDField& field) const
{
    const xqString name = XQStringFromFormString(field.getFullName());
    // Nameless subforms are left out of the name first, and the full name is the second try. A
    // node of another kind, such as a subform, counts as not found.
    XFANode node
        = FindXFAFieldNode(&form_, xqString(WithoutNamelessSubforms(std::string(name.view()))));
    if (!node)
        node = FindXFAFieldNode(&form_, name);
    return isFieldOrGroup(node) ? node : nullptr;
}

XFANode XFAFieldMirror::findFormFieldForWidget(PDAnnot annotation, bool byName) const
{
    CPDField* field
        = form_.getDocument() ? GetFieldFromAnnot(annotation, form_.getDocument()) : nullptr;
    if (!field)
        return nullptr;
    XFANode node = byName ? findFormNodeForField(*field) : field->getXFANode(true);
    // For other types, the node itself must be a form field. A radio button field is bound to the
    // group, so the member still has to be found.
    if (field->getType() != "RadioButton"_atom)
        return IsXFAKindOf(node, classFormField) ? node : nullptr;

    // A button names the form field that it shows, unless another program has made it.
    const CWidget* widget = field->findWidget(annotation);
    const CosObj name = Cos.getDictEntry(PDModel.getAnnotCosObj(annotation), "NM"_atom);
    if (Cos.getObjectType(name) == CosKind::string) {
        // The annotation's name counts if it leads to a form field. Otherwise the search goes on
        // by index.
        const XFANode named
            = FindXFAFieldNode(&form_, XQStringFromFormString(FormString::fromCosObj(name)));
        if (IsXFAKindOf(named, classFormField))
            return named;
    }
    const std::vector<XFANode> members = membersOf(node);
    // The widget with index 1 shows the second member. With more widgets than members, those left
    // over get null.
    return widget && widget->getIndex() < members.size() ? members[widget->getIndex()] : nullptr;
}

CWidget* XFAFieldMirror::findWidgetForFormNode(const XFANode& node) const
{
    CPDField* field = GetBoundField(node);
    if (!field)
        return nullptr;
    // A group as a whole has no button of its own, so it gets the first widget, as fields of other
    // types do.
    if (field->getType() != "RadioButton"_atom || !IsXFAKindOf(node, classFormField))
        return field->getWidget(0);
    // On pages that were written anew, the buttons may come in another order.
    for (std::uint32_t i = 0; i < field->getWidgetCount(); ++i)
        if (CWidget* const button = field->getWidget(i);
            button && findFormFieldForWidget(button->getAnnot(), false) == node)
            return button;
    // No button leads back to the node, so the first one has to do.
    return field->getWidget(0);
}

void XFAFieldMirror::collectChangedItemFields()
{
    XFANodeImpl* packet = form_.getAppModel()->getChildByName("formState"_xa);
    for (const xqElement& state :
        GetChildElements(packet ? packet->getXMLNode() : nullptr, "state"_xa))
        if (const XFANode node = FindXFAFieldNode(&form_, state->getAttribute("ref"_xa)))
            changedItemFields.insert(node->getSOMExpression());
}

xqPeer FindFieldFormListener(const XFANode& node)
{
    // The list of peers ends at the first null. Listeners of other kinds may sit on the same node
    // and are skipped.
    for (std::size_t i = 0; xqPeerImpl* peer = node ? node->getPeer(i) : nullptr; ++i)
        if (peer->isKindOf(piFormListener::classId))
            return peer;
    return nullptr;
}

// Both are notes on the form's nodes, which own nothing.

CPDField* GetBoundField(const XFANode& node)
{
    if (const auto* field = castObject<XFAFormFieldImpl>(node.get()))
        return field->boundField;
    const auto* group = castObject<XFAFormExclGroupImpl>(node.get());
    return group ? group->boundField : nullptr;
}

// Null takes the note away. A node that is neither field nor group is left alone, without an
// error.
void SetBoundField(const XFANode& node, CPDField* field)
{
    if (auto* shown = castObject<XFAFormFieldImpl>(node.get()))
        shown->boundField = field;
    else if (auto* group = castObject<XFAFormExclGroupImpl>(node.get()))
        group->boundField = field;
}

// Sets the layout id of each widget back to 0, so that none refers to a layout piece any longer.
void XFAFieldMirror::clearWidgetMarks()
{
    CPDFieldTree* fields = GetAllFields(form_.getDocument(), true);
    if (fields)
        fields->forEachField(true, [](CPDField* field) {
            for (std::uint32_t i = 0; i < field->getWidgetCount(); ++i)
                field->getWidget(i)->setLayoutId(0);
            return true;
        });
}
