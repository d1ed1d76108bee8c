/*
 * Carries values between the fields of a document and the data of a form that has no form model of
 * its own. For each transfer a temporary second context is loaded from the same document, given
 * the form's present data and merged without initialize scripts. Values are pushed into it or
 * pulled from it, and only its data go back to the real form. NoteValuesTypedElsewhere adds to the
 * set of typed names which StoreTypedValues later takes and empties; ShowNewValues works the other
 * way, from the data to the fields.
 */
#include "forms/document/xfa_form/mirror/typed_values.h"

#include "forms/document/xfa_form/document_context.h"
#include "forms/document/xfa_form/loading/form_loading.h"
#include "forms/document/xfa_form/mirror/field_mirror.h"
#include "forms/document/xfa_form/mirror/form_nodes.h"
#include "forms/document/xfa_form/mirror/stored_values.h"
#include "forms/document/xfa_form/mirror/value_bridge.h"
#include "forms/engine/base/exceptions.h"
#include "forms/engine/base/io/memory_stream.h"
#include "forms/fields/access/edit_rights.h"
#include "forms/fields/base/field.h"
#include "forms/fields/tree/calculation_pause.h"
#include "forms/fields/tree/field_tree.h"
#include "forms/host/tables/atoms.h"
#include "forms/host/tables/host_calls.h"
#include "forms/util/screen/error_reports.h"
#include "forms/util/strings/engine_strings.h"
#include "forms/xfa/data/model/data_model.h"
#include "forms/xfa/form/model/form_model.h"

#include <unordered_set>
#include <utility>

namespace {

// Visits the root, too, and does nothing where there is no root element.
template <class Visit> void forEachElement(const XFADataModelImpl& data, Visit visit)
{
    xqElementImpl* root = data.getXMLElement();
    for (xqNodeImpl* node = root; node; node = node->getNextInTree(root))
        if (node->isElement())
            visit(*node);
}

// What the merge adds to the data is only saved where it is filled.
void mergeWithNewDataAsDefaults(XFAFormModelImpl& model)
{
    // Elements are told apart by address: whatever is in the tree after the merge but not in this
    // set was made by the merge.
    std::unordered_set<const xqNodeImpl*> before;
    if (model.getDataModel())
        forEachElement(
            *model.getDataModel(), [&](const xqNodeImpl& element) { before.insert(&element); });
    model.doMerge({.runsInitialize = false});
    if (model.getDataModel())
        forEachElement(*model.getDataModel(), [&](xqNodeImpl& element) {
            if (!before.contains(&element))
                element.setExcluded(true, false);
        });
}

// Where the second of two rows is filled in, the first is saved, too: it would have taken its
// place.
void keepPlaces(const XFADataModelImpl& data)
{
    // If the merge has added rows 0 and 1 and only row 1 is filled in, row 0 is still excluded.
    // Saved like that, row 1 would be read back as row 0, so the mark is taken from row 0 as well.
    forEachElement(data, [](const xqNodeImpl& element) {
        if (element.isExcluded())
            return;
        for (xqNodeImpl* before = element.getPreviousSibling(); before;
             before = before->getPreviousSibling())
            if (before->getNodeName() == element.getNodeName()) {
                // The search can end here: the walk came to that sibling earlier and has already
                // dealt with those of its name before it.
                if (!before->isExcluded())
                    break; // which has been here
                before->setExcluded(false, false);
            }
    });
}

// The data travel as a packet written to memory and read again, so the two contexts share no
// nodes. Without a data model, or if the export fails, the target stays as it was.
void copyData(piDocumentContext& from, piDocumentContext& to)
{
    xqMemoryStreamFile data;
    if (!GetXFADataModel(*from.getAppModel()) || !from.exportXDP(data, {}, false, {}))
        return;
    data.seek(0);
    to.loadPacketsFromFile(data);
}

// The form as it would be if it were interactive; null without packets.
xqRef<piDocumentContext> mergeApart(piDocumentContext& form)
{
    const auto merged = makeRef<piDocumentContext>(form.getDocument());
    // Both flags are set before anything is loaded, as this context works on the same document as
    // the real one.
    merged->isTemporary = true;
    merged->ownsFields = false;
    bool isRead = false;
    // isRead stays false if loading is broken off, which then counts as having no packets.
    tryHost([&] { isRead = merged->loadPackets(); }); // some are too large to unpack
    if (!isRead)
        return nullptr;
    // Must come after the packets, whose data it replaces, and before the merge, which builds the
    // form from them.
    copyData(form, *merged); // which has what isn't saved yet
    merged->isLoaded = true;
    merged->loading().moveToFirstRecord();
    mergeWithNewDataAsDefaults(*GetXFAFormModel(merged->getAppModel(), true));
    return merged;
}

}

void NoteValuesTypedElsewhere(piDocumentContext& form)
try {
    // A form that hasn't been loaded is passed over just like one with a form model.
    const bool isMerged = !form.isLoaded || form.getFormModel();
    if (isMerged || HasSignedField(form.getDocument()))
        return;
    if (const xqRef<piDocumentContext> merged = mergeApart(form))
        for (const XFAOwnValue& own :
            FindXFAOwnValues(form.getDocument(), *GetXFAFormModel(merged->getAppModel())))
            if (!own.value.isEmpty())
                form.fields().typedNames.insert(xqString(own.field.utf8()));
} catch (const xqExFull&) { // a template without any field, whose data are all there is
}

void StoreTypedValues(piDocumentContext& form)
{
    // Taking the names empties the set at once, so a second call has nothing to do. Without names
    // the costly merge is spared.
    const std::set<xqString> names = std::exchange(form.fields().typedNames, {});
    const xqRef<piDocumentContext> merged = names.empty() ? nullptr : mergeApart(form);
    if (!merged)
        return;
    CPDFieldTree* const tree = GetAllFields(form.getDocument(), true);
    bool isStored = false;
    for (const xqString& name : names)
        if (CPDField* field = FindFieldByName(tree, NewFormStringFromXQString(name));
            field && !(field->getFlags() & flagPassword))
            if (const XFANode node = FindXFAFieldNode(merged.get(), name))
                isStored
                    |= piFieldValueBridge(*merged, *field, node)
                           .pushToXFA(
                               XQStringFromFormString(field->getValueKey(FormString::utf16)), true);
    if (!isStored)
        return;
    // Has to precede the copy, because excluded elements aren't saved.
    keepPlaces(*GetXFADataModel(*merged->getAppModel()));
    copyData(*merged, form);
}

void ShowNewValues(piDocumentContext& form)
{
    CPDFieldTree* const tree = GetAllFields(form.getDocument(), true);
    const xqRef<piDocumentContext> merged = tree ? mergeApart(form) : nullptr;
    if (!merged)
        return;
    // Must live until the last field is written, or the new values would be noted as typed and
    // stored back later.
    const XFAFieldMirror::ItemsChanging changing(form.fields()); // nobody has typed these
    const XFAFormNodes nodes(*merged->getFormModel());
    WithoutCalculations(form.getDocument(), [&] {
        tree->forEachField(true, [&](CPDField* field) {
            const XFANode node
                = nodes.find(std::string(XQStringFromFormString(field->getFullName()).view()));
            // Signature fields have no value to show. Errors are caught around each single field,
            // so that one doesn't keep the others from being filled.
            if (node && field->getType() != "Sig"_atom)
                ReportingEngineErrors(
                    [&] { piFieldValueBridge(*merged, *field, node).pullFromXFA(); });
            return true;
        });
    });
}
