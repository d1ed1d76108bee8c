#include "forms/document/xfa_form/mirror/typed_values.h"

#include "forms/document/xfa_form/document_context.h"
#include "forms/document/xfa_form/loading/form_loading.h"
#include "forms/document/xfa_form/mirror/field_mirror.h"
#include "forms/document/xfa_form/mirror/value_bridge.h"
#include "forms/engine/base/io/memory_stream.h"
#include "forms/fields/base/field.h"
#include "forms/fields/tree/field_tree.h"
#include "forms/util/strings/engine_strings.h"
#include "forms/xfa/data/model/data_model.h"
#include "forms/xfa/form/model/form_model.h"

#include <unordered_set>
#include <utility>

namespace {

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

void copyData(piDocumentContext& from, piDocumentContext& to)
{
    xqMemoryStreamFile data;
    if (!GetXFADataModel(*from.getAppModel()) || !from.exportXDP(data, {}, false, {}))
        return;
    data.seek(0);
    to.loadPacketsFromFile(data);
}

}

void StoreTypedValues(piDocumentContext& form)
{
    const std::set<xqString> names = std::exchange(form.fields().typedNames, {});
    if (names.empty())
        return;
    const auto merged = makeRef<piDocumentContext>(form.getDocument());
    merged->isTemporary = true;
    merged->ownsFields = false;
    if (!merged->loadPackets())
        return;
    copyData(form, *merged); // which has what isn't saved yet
    merged->isLoaded = true;
    merged->loading().moveToFirstRecord();
    const XFAFormModel model = GetXFAFormModel(merged->getAppModel(), true);
    mergeWithNewDataAsDefaults(*model);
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
    copyData(*merged, form);
}
