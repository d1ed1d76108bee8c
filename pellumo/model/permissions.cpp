/*
 * Decides whether an operation on a document is granted, and keeps the handlers and listeners that
 * plug-ins register. A check goes through four stages in a fixed order: permissions lifted for the
 * document, refusals by handlers, the owner's standing, and last the rights bits of the encryption
 * dictionary. The first stage with an answer ends it. Handlers and listeners are shared by all
 * documents, while lifted permissions belong to one.
 */
#include "pellumo/api/core_tool.h"
#include "pellumo/cos/files.h"
#include "pellumo/cos/objects.h"
#include "pellumo/model/document.h"
#include "pellumo/model/model.h"
#include "pellumo/model/permission_changes.h"
#include "pellumo/model/reading.h"

#include <algorithm>
#include <set>
#include <vector>

// What the encryption of a document allows to those who don't know its owner's password.

namespace pellumo::model {
namespace {

constexpr std::int32_t granted = 0, refused = -1;

std::vector<const PermHandler*> handlers;
std::set<std::pair<void (*)(PDDoc, void*), void*>> listeners;

// ISO 32000-1, table 22.
enum AccessRight : std::int32_t {
    // The table counts bits from 1, so its bit 3 is 1 << 2 here.
    printing = 1 << 2,
    modifying = 1 << 3,
    copying = 1 << 4,
    annotating = 1 << 5,
    fillingIn = 1 << 8,
    assembling = 1 << 10,
    printingWell = 1 << 11,
};

// Up to revision 2 the higher bits say nothing, and are set: annotating includes filling in,
// modifying assembling, and every print is a good one.
std::int32_t rightsOf(CosObj encryption)
{
    // Without a P entry no right is granted.
    const std::int32_t rights = integerOr(entryOf(encryption, "P"_atom), 0);
    // The clearing matters where rights are alternatives. With revision 2 and P = -36, annotating
    // is off but bit 1 << 8 is set; left in, it would allow filling in forms. A missing R counts
    // as an old revision.
    return integerOr(entryOf(encryption, internAtom("R")), 0) > 2
        ? rights
        : (rights & ~(fillingIn | assembling)) | printingWell;
}

bool isChange(std::int32_t operation)
{
    return operation == createOperation || operation == removeOperation
        || operation == modifyOperation;
}

bool isPermitted(std::int32_t rights, std::int32_t object, std::int32_t operation)
{
    const auto any = [&](std::int32_t wanted) { return (rights & wanted) != 0; };
    // No bit can grant this one. It and the three operations below are decided before the object
    // is looked at.
    if (operation == changeSecurityOperation)
        return false;
    if (operation == copyOperation)
        return any(copying);
    if (operation == printWellOperation)
        return any(printing) && any(printingWell);
    if (operation == printOperation)
        return any(printing);
    switch (object) {
    case permissionDocument:
        return !isChange(operation) || any(modifying);
    case permissionPage:
        // For pages, the right to assemble is enough by itself; for the document as a whole it
        // isn't.
        return !isChange(operation) || any(modifying | assembling);
    case permissionAnnotation:
        return operation == exportDataOperation ? any(copying | annotating) : any(annotating);
    case permissionForm:
        if (isChange(operation))
            return any(modifying) && any(annotating);
        if (operation == exportDataOperation)
            return any(copying | annotating | fillingIn);
        if (operation == spawnTemplateOperation)
            return any(modifying | assembling);
        return any(annotating | fillingIn);
    case permissionSignature:
        return isChange(operation) ? any(modifying) && any(annotating)
                                   : any(annotating | fillingIn);
    default:
        return !isChange(operation) || any(modifying);
    }
}

}

bool isForbiddenToOwner(PDDoc document, std::int32_t object, std::int32_t operation, void* data)
{
    // The plug-in names a field that is still empty.
    const CosObj field = data ? static_cast<CosObj>(data) : cos::getNullObject();
    // One refusal is enough. Handlers that don't handle this document aren't asked, and answers
    // other than -1 count as no objection.
    return std::ranges::any_of(handlers, [&](const PermHandler* handler) {
        return handler->handlesDocument(document)
            && handler->query(document, object, operation, field) == refused;
    });
}

std::int32_t checkDocPermission(
    PDDoc document, std::int32_t object, std::int32_t operation, void* data)
{
    const CosDoc objects = document->cosDocument;
    // Comes first, so a lifted permission overrides even a handler's refusal.
    if (document->liftedPermissions.contains({object, operation}))
        return granted;
    // Stands before the owner test because handlers bind the owner too.
    if (isForbiddenToOwner(document, object, operation, data))
        return refused;
    if (document->isOfKnownOwner || cos::isOpenedAsOwner(objects))
        return granted;
    const CosObj encryption = entryOf(cos::getTrailer(objects), "Encrypt"_atom);
    return isPermitted(rightsOf(encryption), object, operation) ? granted : refused;
}

void registerPermHandler(const PermHandler* handler, const char*, std::int32_t)
{
    // Just the pointer is kept, and nothing here removes it, so the handler has to stay alive.
    handlers.push_back(handler);
}

void registerDocPermissionProc(
    std::int32_t, void (*routine)(PDDoc document, void* clientData), void* clientData)
{
    listeners.insert({routine, clientData});
}

void tellThatPermissionsChanged(PDDoc document)
{
    // Goes by the order of the set, which compares addresses, not by the order of registration.
    for (const auto& [routine, clientData] : listeners)
        routine(document, clientData);
}

Atom getCryptHandlerName(PDDoc document)
{
    const CosObj trailer = cos::getTrailer(document->cosDocument);
    // Without encryption each step reads as missing and the result is Atom::none.
    return nameOf(entryOf(entryOf(trailer, "Encrypt"_atom), "Filter"_atom));
}

void liftDocPermission(PDDoc document, std::int32_t object, std::int32_t operation)
{
    document->liftedPermissions.insert({object, operation});
}

void restoreDocPermission(PDDoc document, std::int32_t object, std::int32_t operation)
{
    // Takes out one entry at most, and does nothing when there is none.
    document->liftedPermissions.extract({object, operation});
}

}
