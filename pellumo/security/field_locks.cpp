#include "pellumo/security/field_locks.h"

#include "pellumo/api/dig_sig.h"
#include "pellumo/api/form_flags.h"
#include "pellumo/api/forms.h"
#include "pellumo/api/xfa.h"
#include "pellumo/core/notifications.h"
#include "pellumo/model/model.h"
#include "pellumo/model/reading.h"
#include "pellumo/security/cabinets.h"
#include "pellumo/security/security.h"
#include "pellumo/view/call_out.h"
#include "pellumo/view/view.h"

namespace pellumo::security {
namespace {

// What applyFieldMDPAccess does to the fields.
enum Change : std::uint32_t { makeReadOnly = 1, restoreAccess = 2, addLock = 4, removeLock = 8 };

// Null for one that locks nothing.
CPDField* findLockingField(PDDoc document, CosObj field)
{
    CPDField* const known = Forms && XFA ? Forms.getFieldFromCosObj(field) : nullptr;
    if (!known)
        return nullptr;
    const CabText method{text::newText()};
    ui::setUTF8(method.get(), "FieldMDP");
    return XFA.hasFieldMDPLock(document, known, method.get()) ? known : nullptr;
}

void addReference(CosObj signature, CosObj lock)
{
    const CosDoc document = cos::getObjectDoc(signature);
    const Atom method = internAtom("FieldMDP"), key = internAtom("Reference");
    SigReferenceRequest request;
    request.document = document;
    request.catalog = cos::getDocRoot(document);
    request.signature = signature;
    request.method = method;
    request.lock = lock;
    CosObj reference = cos::getNullObject();
    if (requestSigReference(&request, nullptr) != 1
        || makeSigReference(method, signature, &reference) != 1)
        return;
    CosObj references = model::entryOf(signature, key);
    if (!model::isKind(references, CosKind::array)) {
        references = cos::newArray(document, false, 1);
        cos::putDictEntry(signature, key, references);
    }
    cos::insertArrayItem(references, model::lengthOf(references), reference);
}

void changeAccess(PDDoc document, CosObj field, std::uint32_t changes)
{
    view::callOut([&] {
        // What it locks, the form or the PDF says.
        if (CPDField* const locking = Forms && XFA ? Forms.getFieldFromCosObj(field) : nullptr)
            XFA.applyFieldMDPAccess(document, locking, changes, true);
    });
}

void onOpened(ViewDoc view, std::int32_t, void*)
{
    if (view::isViewDocDead(view))
        return;
    // Not a change of the document: its signatures would say that somebody has made one.
    const PDDoc opened = view::getPDFDocument(view);
    const std::uint32_t flags = model::getDocFlags(opened);
    enumSigFields(
        opened,
        [](PDDoc document, CosObj field, void*) {
            if (isSigFieldSigned(document, field, nullptr))
                lockFields(document, field);
            return true;
        },
        nullptr);
    if (!view::isViewDocDead(view))
        model::clearDocFlags(opened, ~flags);
}

}

void addFieldLock(PDDoc document, CosObj field, CosObj signature)
{
    bool isOfXFAForm = false;
    view::callOut([&] {
        if (CPDField* const locking = findLockingField(document, field)) {
            isOfXFAForm = true;
            XFA.addFieldMDPReference(document, locking, signature);
        }
    });
    const CosObj lock = model::entryOf(field, internAtom("Lock"));
    if (!isOfXFAForm && model::isKind(model::entryOf(lock, "Action"_atom), CosKind::name))
        addReference(signature, lock);
}

bool isFieldLocked(CosObj field)
{
    bool isLocked = false;
    view::callOut([&] {
        constexpr std::int32_t ownFlags = 1;
        CPDField* const known = Forms ? Forms.getFieldFromCosObj(field) : nullptr;
        isLocked = known && Forms.getFieldFlags(known, ownFlags) & flagReadOnly;
    });
    return isLocked;
}

void lockFields(PDDoc document, CosObj field)
{
    changeAccess(document, field, addLock | makeReadOnly);
}

void freeFields(PDDoc document, CosObj field)
{
    changeAccess(document, field, removeLock | restoreAccess);
}

void lockFieldsOfOpenedDocs()
{
    const TableRoutine routine = reinterpret_cast<TableRoutine>(onOpened);
    hostNotifications().remove(HostNotification::didOpenViewDoc, nullptr, routine, nullptr);
    hostNotifications().add(HostNotification::didOpenViewDoc, nullptr, routine, nullptr);
}

}
