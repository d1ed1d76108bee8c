/*
 * Finds the signature fields of a document, tells people what is known of their signatures, and
 * clears a person's own ones. The form's tree is walked first and the pages after it, and whether
 * a field is signed is decided by the value that signatureOf finds around it. Clicks, comments and
 * info texts all draw on describeSignature. A reset checks locks and permissions and asks the
 * person before anything is cleared, and listeners hear of it last. The listeners and the
 * reference that was asked for are static, and so shared by all documents.
 */
#include "pellumo/content/content_writer.h"
#include "pellumo/content/elements.h"
#include "pellumo/core/notifications.h"
#include "pellumo/model/document.h"
#include "pellumo/model/model.h"
#include "pellumo/model/permission_changes.h"
#include "pellumo/model/reading.h"
#include "pellumo/script/engine.h"
#include "pellumo/security/entries_since.h"
#include "pellumo/security/field_locks.h"
#include "pellumo/security/own_signatures.h"
#include "pellumo/security/security.h"
#include "pellumo/security/signature_check.h"
#include "pellumo/ui/dialogs.h"
#include "pellumo/ui/utf8.h"
#include "pellumo/view/call_out.h"
#include "pellumo/view/view.h"

#include <algorithm>
#include <memory>
#include <unordered_set>

// The signature fields of a document: they are found and cleared. Checking their signatures is
// beyond this host.

namespace pellumo::security {

using namespace model;

namespace {

NotificationHub<int>& signatureEvents()
{
    static NotificationHub<int> hub;
    return hub;
}

// Keeps what the hub needs to find the callback again when it is removed. The address of the
// record is the handle that the caller holds.
struct Registration {
    std::int32_t event;
    TableRoutine callback;
    void* clientData;
};

// Held by pointer, since the handles are addresses: the records have to stay where they are when
// the vector grows.
std::vector<std::unique_ptr<Registration>>& registrations()
{
    static std::vector<std::unique_ptr<Registration>> all;
    return all;
}

// The value and the type of a field may be its ancestors'.
constexpr int deepestField = 250;

// The nearest entry wins, that of the field itself first. The limit on the depth also ends the
// search where parents form a loop, and then, as where nobody has the entry, the result is the
// null object.
CosObj inheritedEntry(CosObj field, Atom key)
{
    for (int depth = 0; isDictionary(field) && depth < deepestField; ++depth) {
        if (const CosObj entry = entryOf(field, key); !isNull(entry))
            return entry;
        field = entryOf(field, "Parent"_atom);
    }
    return cos::getNullObject();
}

// Some programs sign in a field that stands on its page, and that the form doesn't list, and others
// leave such fields there when they join forms. Those of an XFA form that nobody has signed are its
// own.
void addFromPages(PDDoc document, bool isXFA, const std::unordered_set<CosObj>& listed,
    std::vector<CosObj>& found)
{
    // A field may have widgets on several pages, but is to be found once.
    std::unordered_set<CosObj> added;
    for (const CosObj page : document->pages.pages(getCosDoc(document))) {
        const CosObj annotations = entryOf(page, "Annots"_atom);
        for (std::int32_t i = 0; i < lengthOf(annotations); ++i) {
            // A widget without a name of its own belongs to the field above it, so that one is
            // looked at instead. Where field and widget are one dictionary, it has the name and is
            // taken as it is.
            CosObj field = itemOf(annotations, i);
            if (isDictionary(field) && !cos::dictHasKey(field, "T"_atom)
                && isDictionary(entryOf(field, "Parent"_atom)))
                field = entryOf(field, "Parent"_atom);
            // `listed` holds whatever the walk through the form has met, groups and other kinds of
            // fields included, so only what the form doesn't reach gets this far. The type may
            // come from an ancestor here, as there was no walk down to hand it on.
            if (isDictionary(field) && !listed.contains(field)
                && nameOf(inheritedEntry(field, "FT"_atom)) == "Sig"_atom
                && (!isXFA || isSigFieldSigned(document, field, nullptr))
                && added.insert(field).second)
                found.push_back(field);
        }
    }
}

CosObj formOf(PDDoc document)
{
    return entryOf(cos::getDocRoot(getCosDoc(document)), internAtom("AcroForm"));
}

// In the order of the form, whatever its fields say of their parents.
std::vector<CosObj> signatureFieldsOf(PDDoc document)
{
    struct Waiting {
        CosObj field;
        bool inheritsSignature;
    };
    // A stack of its own instead of recursion, so that deeply nested fields can't use up that of
    // the program.
    std::vector<Waiting> waiting;
    // Ends loops among the kids, and keeps a field that is listed twice from being found twice.
    std::unordered_set<CosObj> seen;
    // Pushed from the last to the first, because the last one pushed is taken first. Of the fields
    // A and B, A comes out first, and its kids go before B.
    const auto addAll = [&](CosObj fields, bool inheritsSignature) {
        for (std::int32_t i = lengthOf(fields); i-- > 0;)
            if (const CosObj field = itemOf(fields, i); isDictionary(field))
                waiting.push_back({field, inheritsSignature});
    };
    const CosObj form = formOf(document);
    addAll(entryOf(form, "Fields"_atom), false);

    std::vector<CosObj> found;
    while (!waiting.empty()) {
        const auto [field, inheritsSignature] = waiting.back();
        waiting.pop_back();
        if (!seen.insert(field).second)
            continue;
        // A type of the field's own goes before the inherited one: a text field in a group of
        // signatures isn't one of them. What is inherited comes down the path of the walk and not
        // from the Parent entry, which may be wrong.
        const Atom type = nameOf(entryOf(field, "FT"_atom));
        const bool isSignature = type == Atom::none ? inheritsSignature : type == "Sig"_atom;
        const CosObj kids = entryOf(field, "Kids"_atom);
        // Kids without a name are the field's widgets.
        const bool hasFields
            = isDictionary(itemOf(kids, 0)) && cos::dictHasKey(itemOf(kids, 0), "T"_atom);
        // A field with named kids is only a group and isn't reported itself; its type goes down to
        // them. The first kid decides for all.
        if (hasFields)
            addAll(kids, isSignature);
        else if (isSignature)
            found.push_back(field);
    }
    const bool isXFA = isDictionary(form) && cos::dictHasKey(form, internAtom("XFA"));
    addFromPages(document, isXFA, seen, found);
    return found;
}

// What was asked for last.
struct Reference {
    // The signature tells which request this is, the catalog becomes the data of the reference,
    // and the lock gives its parameters.
    CosObj signature = nullptr, catalog = nullptr, lock = nullptr;
    Atom method = Atom::none;
};
// There is one place, so a new request replaces one that wasn't used yet.
Reference& wantedReference()
{
    static Reference wanted;
    return wanted;
}

CosObj newNamed(CosDoc document, Atom type)
{
    const CosObj dictionary = cos::newDictionary(document, false, 4);
    cos::putDictEntry(dictionary, "Type"_atom, cos::newName(document, false, type));
    return dictionary;
}

// Clearing a form is done in a moment, and takes with it what others rely on.
bool agreesToTakeBack(CosObj field)
{
    const ui::Alert question{"",
        "You have signed \"" + fullNameOf(field)
            + "\". Do you want to take that back? It can't be undone.",
        2, {"Take Back", "Keep"}, {}, false, ui::Alert::other};
    // Only the first button takes the signature back. Any other answer keeps it, such as the 2
    // that comes from where the last button is chosen without asking.
    return ui::person().answerAlert(question).button == 1;
}

void tellThatItIsLocked()
{
    ui::person().answerAlert(
        {"", "Somebody else has signed this form after you, and locked your signature. It stays.",
            2, {"OK"}, {}, false, ui::Alert::other});
}

constexpr const char* nobodySigns = "Signatures are not available"; // by a click, that is

// Empty for a field that isn't signed. Anybody may write another name beside the certificate.
std::string describeSignature(PDDoc document, PDAnnot widget)
{
    const CosObj field = getAnnotCosObj(widget);
    if (!isSigFieldSigned(document, field, nullptr))
        return "";
    // Comes before any name is looked up, so a signature that isn't valid is never shown with a
    // signer.
    if (!isSoundlySigned(document, field))
        return "Signature, not valid";
    // The certificate alone names the signer where the signature could be checked. Below this, the
    // name may be what the file claims.
    const std::optional<Certificate> certificate = signerOf(signatureOf(field));
    const bool isChecked = isSignatureChecked(document, field);
    if (certificate && isChecked)
        return "Signed by " + certificate->holder();
    // Some programs write the name in UTF-8 without saying so.
    const std::string name{model::bytesOf(entryOf(signatureOf(field), "Name"_atom))};
    constexpr char16_t unknown = 0xFFFD;
    // A replacement character in the result is taken as the sign that the bytes weren't UTF-8, and
    // they are read again as a text string of PDF.
    const std::u16string text = script::fromUTF8(name.c_str());
    const std::string signer = certificate
        ? certificate->holder()
        : script::toUTF8(text.find(unknown) == text.npos ? text : script::fromTextString(name));
    // The name is given as the word of the file here, even when it comes from a certificate, since
    // nothing has confirmed it.
    if (!isChecked)
        return "Signature that can't be checked here"
            + (signer.empty() ? "" : ". The file says that it is by " + signer);
    return signer.empty() ? "Signed" : "Signed by " + signer;
}

bool answerClick(PDAnnot widget)
{
    const PDDoc document = docFromCosDoc(cos::getObjectDoc(getAnnotCosObj(widget)));
    const std::string signature = describeSignature(document, widget);
    // An empty description means that the field isn't signed, so there is nothing to tell but that
    // a click can't sign it.
    if (signature.empty()) {
        ui::showNote(nobodySigns);
    } else {
        const CosObj field = getAnnotCosObj(widget);
        std::string entries
            = isSoundlySigned(document, field) ? describeEntriesSince(document, field) : "";
        if (entries.empty() && isSignatureChecked(document, field))
            entries = "Its fields say what they said then.";
        // The descriptions have no full stop of their own, so it is added here, with a blank when
        // more follows.
        ui::showRemark(signature + (entries.empty() ? "." : ". ") + entries);
    }
    return true;
}

}

// The host's own scripts, certifications and locks are set up before the plugins hear that
// signatures are there, so they find them in place.
void announceToPlugins()
{
    addScriptObjects();
    enforceCertifications();
    lockFieldsOfOpenedDocs();
    view::sendNamedNotification("DigSig", nullptr);
}

// The locks are forgotten before anybody is told, so that a listener who asks for them gets what
// holds after the event. The record lives only as long as the call, and listeners mustn't keep its
// address.
void tellOfSignature(std::int32_t event, PDDoc document, PDAnnot annotation)
{
    forgetLocks(document);
    const SignatureEvent record{event, document, annotation};
    const view::CallScope scope;
    signatureEvents().send(event, &record);
}

// The hub holds callbacks of one general type, so the pointer is cast for it. The same cast
// pointer is kept in the record, because the removal has to name it again. The result is the
// handle for unregisterEventCallback.
void* registerEventCallback(std::int32_t event,
    void (*callback)(const SignatureEvent* event, void* clientData), void* clientData, std::int32_t)
{
    const auto& added = registrations().emplace_back(
        new Registration{event, reinterpret_cast<TableRoutine>(callback), clientData});
    signatureEvents().add(event, nullptr, added->callback, clientData);
    return added.get();
}

// The handle is only compared and never followed, so null or one that has ended already does
// nothing.
void unregisterEventCallback(void* handle)
{
    const auto ended
        = std::ranges::find(registrations(), handle, [](const auto& each) { return each.get(); });
    if (ended == registrations().end())
        return;
    // Has to come before the record is erased, which holds all that is passed here.
    signatureEvents().remove((*ended)->event, nullptr, (*ended)->callback, (*ended)->clientData);
    registrations().erase(ended);
}

// Looks at the field, then at its widgets, then at its parent in the same way, as programs put the
// value in any of these places. The first value found wins, and the null object means that there
// is none.
CosObj signatureOf(CosObj field)
{
    for (int depth = 0; isDictionary(field) && depth < deepestField; ++depth) {
        if (const CosObj value = entryOf(field, "V"_atom); !isNull(value))
            return value;
        const CosObj kids = entryOf(field, "Kids"_atom);
        for (std::int32_t i = 0; i < lengthOf(kids); ++i)
            if (const CosObj kid = itemOf(kids, i); isDictionary(kid)) {
                // Kids with names are fields of their own. Without this stop, an unsigned field
                // would get the signature of its neighbour once the search has gone up to their
                // group.
                if (cos::dictHasKey(kid, "T"_atom)) // a group, of thousands of fields perhaps
                    break;
                if (const CosObj value = entryOf(kid, "V"_atom); !isNull(value))
                    return value;
            }
        field = entryOf(field, "Parent"_atom);
    }
    return cos::getNullObject();
}

// A value alone isn't enough: a dictionary without Contents holds no signature yet.
bool isSigFieldSigned(PDDoc, CosObj field, void*)
{
    const CosObj value = signatureOf(field);
    return isDictionary(value) && cos::dictHasKey(value, "Contents"_atom);
}

bool isSignedAnywhere(PDDoc document)
{
    return std::ranges::any_of(signatureFieldsOf(document),
        [&](CosObj field) { return isSigFieldSigned(document, field, nullptr); });
}

// The fields are gathered before the first call, so a callback may change the form without
// upsetting the loop. It ends the loop by returning false.
void enumSigFields(PDDoc document, bool (*callback)(PDDoc document, CosObj field, void* clientData),
    void* clientData)
{
    for (const CosObj field : signatureFieldsOf(document))
        if (!callback(document, field, clientData))
            return;
}

HostText getSigFieldComment(PDDoc document, PDAnnot widget)
{
    const std::string signature = describeSignature(document, widget);
    const HostText comment = text::newText();
    ui::setUTF8(comment, signature.empty() ? nobodySigns : signature);
    return comment;
}

void getSigFieldInfoText(PDDoc document, PDAnnot widget, std::int32_t kind, HostText text)
{
    constexpr std::int32_t value = 1; // else what a click does
    const std::string signature = describeSignature(document, widget);
    ui::setUTF8(text, kind != value ? nobodySigns : signature.empty() ? "Not signed" : signature);
}

SignatureFieldState getSignatureFieldState(PDDoc, PDAnnot, std::int32_t)
{
    return SignatureFieldState::unverified;
}

// A form without content and with an empty rectangle, so the widget has an appearance that shows
// nothing.
CosObj getBlankSigAppearance(CosDoc document, std::int32_t)
{
    const CosObj form = content::newStreamOf(document, "");
    cos::putDictEntry(form, "Type"_atom, cos::newName(document, false, "XObject"_atom));
    cos::putDictEntry(form, "Subtype"_atom, cos::newName(document, false, "Form"_atom));
    cos::putDictEntry(form, "BBox"_atom, newRect(document, {}));
    return form;
}

// A form is reset with all its fields, and goes on when a signature stays.
void resetSigField(PDDoc document, CosObj field)
{
    // Nothing to clear, so nobody is asked and no permission is needed.
    if (!isSigFieldSigned(document, field, nullptr))
        return;
    // A lock is told to the person and isn't an error, so it is looked for before the permissions
    // are, which would raise one.
    const bool isOwn = isOwnSignature(signatureOf(field));
    if (isOwn && isLockedByOthersSince(document, field))
        return tellThatItIsLocked();
    if (isOwn ? !mayClearSignature(document, field)
              : checkDocPermission(document, permissionSignature, fillInOperation, nullptr) != 0)
        raiseError(errNotPermitted);
    // What somebody else has signed stays without a word, even where the permissions would allow a
    // change, so the reset of the other fields can go on.
    if (!isOwn)
        return;
    if (!agreesToTakeBack(field))
        return;
    // A certification holds for the whole document, and so has a way of its own.
    if (field == getCertificationField(document))
        removeCertification(document);
    else
        clearSignature(document, field);
}

// Asks nobody and checks no permission; resetSigField does both before it calls this.
void clearSignature(PDDoc document, CosObj field)
{
    // The value may be an ancestor's, as for signatureOf. Only the nearest one is removed.
    for (CosObj owner = field; isDictionary(owner); owner = entryOf(owner, "Parent"_atom))
        if (cos::dictHasKey(owner, "V"_atom)) {
            cos::removeDictEntry(owner, "V"_atom);
            break;
        }
    const CosDoc objects = cos::getObjectDoc(field);
    std::vector<CosObj> widgets;
    const CosObj kids = entryOf(field, "Kids"_atom);
    for (std::int32_t i = 0; i < lengthOf(kids); ++i)
        widgets.push_back(itemOf(kids, i));
    // Without kids, the field is its own widget.
    if (widgets.empty())
        widgets.push_back(field);
    for (const CosObj widget : widgets) {
        if (!isDictionary(widget))
            continue;
        // signatureOf finds a value in a widget, too, and the field would still count as signed if
        // it stayed.
        cos::removeDictEntry(widget, "V"_atom);
        const CosObj looks = cos::newDictionary(objects, false, 1);
        cos::putDictEntry(looks, "N"_atom, getBlankSigAppearance(objects, 0));
        cos::putDictEntry(widget, "AP"_atom, looks);
    }
    // Other programs only append to a file with this entry, and keep all that it has held.
    if (!isSignedAnywhere(document))
        cos::removeDictEntry(formOf(document), internAtom("SigFlags"));
    // The fields are free and the old locks forgotten before anybody hears of new permissions, so
    // nobody who asks then is told of a lock that has gone.
    freeFields(document, field);
    forgetLocks(document);
    {
        const view::CallScope scope;
        tellThatPermissionsChanged(document);
    }
    // Comes last, when the document is in its final state.
    tellOfSignature(SignatureEvent::didClear, document, annotFromCosObj(widgets.front()));
}

// No signature was verified, so none has a mark.
void drawSignatureWidget(PDAnnot, PageView, bool) { }

bool signatureKeyDown(PDAnnot widget, PageView, std::uint16_t, std::int16_t)
{
    return answerClick(widget);
}

bool signatureMouseDown(
    PDAnnot widget, PageView, std::int16_t, std::int16_t, std::int16_t, std::int16_t)
{
    return answerClick(widget);
}

// There is no menu for it.
bool signatureRightClick(PDAnnot, PageView, std::int16_t, std::int16_t, std::int16_t, std::int16_t)
{
    return false;
}

// Only notes what is wanted. makeSigReference builds it later, and has to be called with the same
// signature and method.
std::int32_t requestSigReference(const SigReferenceRequest* request, SigReferenceReply*)
{
    wantedReference() = {request->signature, request->catalog, request->lock, request->method};
    return 1;
}

std::int32_t makeSigReference(Atom method, CosObj signature, CosObj* reference)
{
    // Empties the place whether the request fits or not, so each request serves one call at most.
    // Where it doesn't fit, the result is 0 and `reference` stays untouched.
    const Reference wanted = std::exchange(wantedReference(), {});
    if (!wanted.signature || wanted.signature != signature || wanted.method != method)
        return 0;
    const CosDoc document = cos::getObjectDoc(signature);
    const CosObj parameters = newNamed(document, "TransformParams"_atom);
    // An entry that the lock lacks is left out and not written as null.
    for (const Atom key : {Atom{"Action"_atom}, Atom{"Fields"_atom}})
        if (const CosObj value = entryOf(wanted.lock, key); !isNull(value))
            cos::putDictEntry(parameters, key, cos::copyObject(value, document, false));
    // The version is a name in PDF, not a number.
    cos::putDictEntry(parameters, "V"_atom, cos::newName(document, false, internAtom("1.2")));

    *reference = newNamed(document, "SigRef"_atom);
    cos::putDictEntry(*reference, "TransformMethod"_atom, cos::newName(document, false, method));
    cos::putDictEntry(*reference, "TransformParams"_atom, parameters);
    cos::putDictEntry(*reference, "Data"_atom, wanted.catalog);
    return 1;
}

}
