/*
 * Holds the field tree of each document, from the first request that may create it until the
 * document goes. Lookups that start from an annotation pass through its dictionary to that tree,
 * which yields the field and then the widget.
 */
#include "forms/fields/access/signature_locks.h"
#include "forms/fields/base/field.h"
#include "forms/fields/tree/doc_script_state.h"
#include "forms/fields/tree/field_tree.h"
#include "forms/host/tables/host_callback.h"
#include "forms/util/pdf/pdf_objects.h"
#include "pellumo/api/notifications.h"
#include "pellumo/api/pd_model.h"
#include "pellumo/api/pelu_view.h"

#include <memory>
#include <unordered_map>

namespace {

// Never freed: at the end of the process the host is gone before its documents' trees would be.
std::unordered_map<PDDoc, std::unique_ptr<CPDFieldTree>>& trees()
{
    static auto* all = new std::unordered_map<PDDoc, std::unique_ptr<CPDFieldTree>>;
    return *all;
}

void onDocumentGoes(PDDoc document, void*)
{
    // The fields go before the script state, whose calculation order is dropped without being
    // written.
    ForgetAllFields(document);
    ReleaseDocScriptState(document, false);
}

}

void ForgetAllFields(PDDoc document)
{
    ForgetSignatureLocks(document);
    if (const auto entry = trees().find(document); entry != trees().end()) {
        // Whoever asks while the fields go finds the tree disabled, not another one.
        entry->second->disable();
        entry->second.reset();
        // Erased by its key, since a tree that was added for another document meanwhile could have
        // made the iterator invalid.
        trees().erase(document);
    }
}

CPDFieldTree* GetAllFields(PDDoc document, bool create)
{
    // Runs once in the process, at the first request, whichever document that is for.
    [[maybe_unused]] static const bool listening = [] {
        PeluView.registerNotification(
            HostNotification::docGoesAway, extensionID, hostCallback<onDocumentGoes>(), nullptr);
        return true;
    }();

    // An entry that is being taken apart gives null even with `create`, so no second tree arises
    // beside it.
    if (const auto entry = trees().find(document); entry != trees().end())
        return entry->second && !entry->second->isDisabled() ? entry->second.get() : nullptr;
    if (!create || !document)
        return nullptr;
    auto tree = std::make_unique<CPDFieldTree>(document);
    return trees().emplace(document, std::move(tree)).first->second.get();
}

CPDField* GetFieldFromAnnot(PDAnnot annotation, PDDoc document)
{
    CosObj dictionary = PDModel.getAnnotCosObj(annotation);
    if (!IsDict(dictionary))
        return nullptr;
    if (!document)
        document = PDModel.docFromCosDoc(Cos.getObjectDoc(dictionary));
    return GetOrCreateFieldForDict(GetAllFields(document, true), dictionary, true);
}

CWidget* GetWidgetFromAnnot(PDAnnot annotation, PDDoc document)
{
    CPDField* field = GetFieldFromAnnot(annotation, document);
    return field ? field->findWidget(annotation) : nullptr;
}
