/*
 * Works out which form fields a signature field locks, and passes such locks on to the forms
 * plug-ins and into new signatures. What a PDF itself says comes from its dictionaries: locksOf
 * gathers the locks, covers and leavesOpen judge a name against one, and endOfSigned puts
 * signatures in order of time. What an XFA form locks comes from the plug-ins, which are asked
 * inside view::callOut. isLockedBySignature joins both answers. Fields are matched by full name,
 * so fullNameOf and covers must agree on the dots between the parts.
 */
#include "pellumo/security/field_locks.h"

#include "pellumo/api/dig_sig.h"
#include "pellumo/api/form_flags.h"
#include "pellumo/api/forms.h"
#include "pellumo/api/xfa.h"
#include "pellumo/core/notifications.h"
#include "pellumo/model/model.h"
#include "pellumo/model/page_tree.h"
#include "pellumo/model/reading.h"
#include "pellumo/script/engine.h"
#include "pellumo/security/cabinets.h"
#include "pellumo/security/own_signatures.h"
#include "pellumo/security/security.h"
#include "pellumo/view/call_out.h"
#include "pellumo/view/view.h"

#include <algorithm>

namespace pellumo::security {
namespace {

// What applyFieldMDPAccess does to the fields.
enum Change : std::uint32_t { makeReadOnly = 1, restoreAccess = 2, addLock = 4, removeLock = 8 };

std::string textOfName(CosObj string)
{
    return script::toUTF8(script::fromTextString(model::bytesOf(string)));
}

// Null for one that locks nothing.
CPDField* findLockingField(PDDoc document, CosObj field)
{
    // Both plug-ins are needed: Forms turns the dictionary into its own field, and XFA answers
    // only for such a field.
    CPDField* const known = Forms && XFA ? Forms.getFieldFromCosObj(field) : nullptr;
    if (!known)
        return nullptr;
    const CabText method{text::newText()};
    ui::setUTF8(method.get(), "FieldMDP");
    return XFA.hasFieldMDPLock(document, known, method.get()) ? known : nullptr;
}

// Has a FieldMDP reference made for the lock and appends it to the signature's Reference array.
// When either step fails, it returns before that array is touched.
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
    // An array that is there already is kept with its entries; a missing one, or an entry of
    // another kind, is replaced by a new array.
    if (!model::isKind(references, CosKind::array)) {
        references = cos::newArray(document, false, 1);
        cos::putDictEntry(signature, key, references);
    }
    cos::insertArrayItem(references, model::lengthOf(references), reference);
}

}

// Works for a Lock dictionary and for the TransformParams of a reference, as both have Action and
// Fields. An action other than Include, Exclude and All locks nothing.
bool covers(CosObj lock, const std::string& name)
{
    const Atom action = model::nameOf(model::entryOf(lock, "Action"_atom));
    if (action != "Include"_atom && action != "Exclude"_atom)
        return action == "All"_atom;
    const CosObj fields = model::entryOf(lock, "Fields"_atom);
    bool isNamed = false;
    for (std::int32_t i = 0; i < model::lengthOf(fields); ++i) {
        const std::string listed = textOfName(model::itemOf(fields, i));
        // The dot behind both names keeps the match to whole parts: "form.a" speaks for "form.a"
        // and "form.a.b", but not for "form.ab". An empty entry is passed over, or it would match
        // a field without a name.
        isNamed |= !listed.empty() && (name + '.').starts_with(listed + '.');
    }
    // Include locks what is named, Exclude what isn't. For a named field the first gives true ==
    // true, the second true == false.
    return isNamed == (action == "Include"_atom);
}

// A lock with All never leaves a field open. Neither does Include with an empty list, which names
// nobody and so shows no purpose.
bool leavesOpen(CosObj lock, const std::string& name)
{
    const Atom action = model::nameOf(model::entryOf(lock, "Action"_atom));
    // Some programs write a lock for each signature, which locks nothing.
    const bool locksAny = action == "Exclude"_atom
        || (action == "Include"_atom && model::lengthOf(model::entryOf(lock, "Fields"_atom)) > 0);
    return locksAny && !covers(lock, name);
}

namespace {

// Takes any sum of the Change bits: locking passes 4 | 1 = 5, freeing 8 | 2 = 10. Without the
// plug-ins, or for a field they don't know, nothing happens.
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
    // Locking may set flags of the document, such as the one for unsaved changes. Clearing ~flags
    // afterwards removes those that weren't set before: with 0100 before and 0101 after, 0001 goes
    // and 0100 stays.
    const std::uint32_t flags = model::getDocFlags(opened);
    enumSigFields(
        opened,
        [](PDDoc document, CosObj field, void*) {
            if (isSigFieldSigned(document, field, nullptr))
                lockFields(document, field);
            return true;
        },
        nullptr);
    // Asked a second time, because the plug-ins have run since the first.
    if (!view::isViewDocDead(view))
        model::clearDocFlags(opened, ~flags);
}

}

// Tries the XFA form first and falls back on the field's own Lock entry, so that the signature
// doesn't get a reference from both. A Lock without a name for its Action adds none.
void addFieldLock(PDDoc document, CosObj field, CosObj signature)
{
    bool isOfXFAForm = false;
    view::callOut([&] {
        if (CPDField* const locking = findLockingField(document, field)) {
            // Set before the call, so that the PDF's way isn't taken as well, whatever comes of
            // it.
            isOfXFAForm = true;
            XFA.addFieldMDPReference(document, locking, signature);
        }
    });
    const CosObj lock = model::entryOf(field, internAtom("Lock"));
    if (!isOfXFAForm && model::isKind(model::entryOf(lock, "Action"_atom), CosKind::name))
        addReference(signature, lock);
}

// Goes by the flags the plug-in has now, not by those in the file. False when there is no plug-in
// or it doesn't know the field.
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

// ByteRange holds pairs of offset and length, and the second pair ends last: [0 1000 3000 500]
// gives 3000 + 500 = 3500. Without a signature both numbers are 0, so that any signed range counts
// as later.
std::int64_t endOfSigned(CosObj signature)
{
    const CosObj range = model::entryOf(signature, internAtom("ByteRange"));
    const auto number = [&](std::int32_t i) {
        return std::int64_t{model::integerOr(model::itemOf(range, i), 0)};
    };
    return number(2) + number(3);
}

// The first element is the field's own Lock entry, even where it has none; the others come from
// the FieldMDP references of its signature.
std::vector<CosObj> locksOf(CosObj signatureField)
{
    std::vector<CosObj> locks{model::entryOf(signatureField, internAtom("Lock"))};
    const CosObj references = model::entryOf(signatureOf(signatureField), internAtom("Reference"));
    for (std::int32_t i = 0; i < model::lengthOf(references); ++i)
        if (const CosObj reference = model::itemOf(references, i);
            model::nameOf(model::entryOf(reference, internAtom("TransformMethod")))
            == internAtom("FieldMDP"))
            locks.push_back(model::entryOf(reference, internAtom("TransformParams")));
    return locks;
}

namespace {

// Whether a signature that is later than that of the field, if it has one, locks the field.
bool isLockedSince(PDDoc document, CosObj signatureField, bool byOthers)
{
    // Goes through the enumeration as a void pointer, since the callback can't capture anything.
    struct Search {
        std::string name;
        std::int64_t end;
        bool byOthers;
        bool isLocked = false;
    } search{fullNameOf(signatureField), endOfSigned(signatureOf(signatureField)), byOthers};
    enumSigFields(
        document,
        [](PDDoc owner, CosObj field, void* data) {
            auto& own = *static_cast<Search*>(data);
            const CosObj signature = signatureOf(field);
            // The comparison is strict, so a signature never counts as later than itself.
            own.isLocked = isSigFieldSigned(owner, field, nullptr)
                && endOfSigned(signature) > own.end
                && std::ranges::any_of(
                    locksOf(field), [&](CosObj lock) { return covers(lock, own.name); })
                && !(own.byOthers && isOwnSignature(signature));
            // Stops at the first that locks; the next field would overwrite the result.
            return !own.isLocked;
        },
        &search);
    return search.isLocked;
}

}

bool isLockedByOthersSince(PDDoc document, CosObj signatureField)
{
    return isLockedSince(document, signatureField, true);
}

// The second test finds a field that is read-only for the plug-in although its Ff entry, its own
// or inherited, doesn't say so: something other than its author has locked it.
bool isLockedBySignature(PDDoc document, CosObj field)
{
    // What an XFA form locks, it alone knows; the field itself says only what its author wants.
    return isLockedSince(document, field, false)
        || (isFieldLocked(field)
            && !(model::integerOr(model::inheritedEntry(field, "Ff"_atom), 0) & flagReadOnly));
}

// Climbs from the field to its topmost parent and puts each name in front: "street", then
// "address.street", then "form.address.street". Levels without a name, such as mere widgets, add
// nothing. The limit ends the climb where damaged parents form a circle.
std::string fullNameOf(CosObj field)
{
    constexpr int deepestField = 250;
    std::string name;
    for (int depth = 0; model::isDictionary(field) && depth < deepestField; ++depth) {
        if (const std::string part = textOfName(model::entryOf(field, "T"_atom)); !part.empty())
            name = part + (name.empty() ? "" : "." + name);
        field = model::entryOf(field, "Parent"_atom);
    }
    return name;
}

// A field without kids is its own widget, so the result is never empty. Kids may also be fields of
// their own, which are not sorted out here.
std::vector<CosObj> widgetsOf(CosObj field)
{
    std::vector<CosObj> widgets;
    const CosObj kids = model::entryOf(field, "Kids"_atom);
    for (std::int32_t i = 0; i < model::lengthOf(kids); ++i)
        if (model::isDictionary(model::itemOf(kids, i)))
            widgets.push_back(model::itemOf(kids, i));
    if (widgets.empty())
        widgets.push_back(field);
    return widgets;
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
    // Removed first, so that a second call doesn't leave the routine registered twice.
    hostNotifications().remove(HostNotification::didOpenViewDoc, nullptr, routine, nullptr);
    hostNotifications().add(HostNotification::didOpenViewDoc, nullptr, routine, nullptr);
}

}
