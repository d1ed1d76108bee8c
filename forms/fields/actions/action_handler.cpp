/*
 * Registers a copy and paste handler for five action types. The host calls through the function
 * pointers of record_, whose clientData leads back to the object; copy hands out a CAgg that paste
 * reads and destroyData deletes.
 */
#include "forms/fields/appearance/inherited_entries.h"
#include "forms/fields/base/annot_handler.h"
#include "forms/host/tables/host_callback.h"
#include "forms/host/tables/host_calls.h"
#include "forms/util/pdf/pdf_objects.h"

// Copies and pastes the actions of one type. The copy keeps the whole dictionary.

namespace {

class CPDFieldActionHandler {
public:
    explicit CPDFieldActionHandler(Atom type)
        : type_(type)
    {
        // handlerOf casts this back, so it has to be set before the record is registered.
        record_.clientData = this;
        record_.getType
            = makeCallback(+[](ActionHandler* record) { return handlerOf(record)->type_; });
        record_.canCopy = makeCallback(+[](ActionHandler*, PDAction) { return true; });
        record_.copy = makeCallback(copy);
        record_.canPaste = makeCallback(+[](ActionHandler*, PDDoc, void*) { return true; });
        record_.paste = makeCallback(paste);
        record_.destroyData
            = makeCallback(+[](ActionHandler*, void* data) { delete static_cast<CAgg*>(data); });
        record_.destroy = makeCallback(+[](ActionHandler* record) { delete handlerOf(record); });
        // The host gets the address of a member, so the object has to stay where it is until the
        // destroy callback deletes it.
        PDModel.registerActionHandler(&record_);
    }

private:
    static CPDFieldActionHandler* handlerOf(ActionHandler* record)
    {
        return static_cast<CPDFieldActionHandler*>(record->clientData);
    }

    static void* copy(ActionHandler*, PDAction action)
    {
        auto data = std::make_unique<CAgg>(PDModel.getActionCosObj(action));
        data->makeSelfContained();
        // Ownership passes to the host here; until then the unique_ptr frees the copy if an
        // exception is thrown.
        return data.release();
    }

    static PDAction paste(ActionHandler*, PDDoc document, void* data)
    {
        CosObj pasted = Cos.newDictionary(PDModel.getCosDoc(document), true, 2);
        // Works on a temporary CAgg, which lives until the enumeration is over; the host's data
        // remains for its destroyData call.
        Cos.enumerateEntries(CAgg{*static_cast<CAgg*>(data)}.asCosObj(nullptr),
            hostCallback<[](CosObj key, CosObj value, void* to) {
                CosObj dictionary = static_cast<CosObj>(to);
                // Values are copied into the document of the new dictionary, which may not be the
                // one they came from.
                Cos.putDictEntry(dictionary, Cos.getNameAtom(key),
                    CopyCosObject(Cos.getObjectDoc(dictionary), value, true, false));
                return true;
            }>(),
            pasted);
        return PDModel.actionFromCosObj(pasted);
    }

    Atom type_;
    ActionHandler record_;
};

}

void InstallFormActionHandlers()
{
    for (const Atom type :
        {"Hide"_atom, "SubmitForm"_atom, "ResetForm"_atom, "ImportData"_atom, "JavaScript"_atom})
        new CPDFieldActionHandler(type); // the host ends it
}
