/*
 * Signs a field of a PDF document and saves the document with the signature in it. First come the
 * reasons to refuse: permissions, locks, the person's consent, the form's demands and the file to
 * write. Then the signature and its look are put into the document, listeners are told, and a CMS
 * message is made over the bytes being saved. Entries are recorded with their former values, so
 * that a signing that fails can take them back. Listeners can change, save or close the document
 * on the way, so the order of the steps matters, and document and field are looked up again after
 * some of them.
 */
#include "pellumo/security/document_signing.h"

#include "pellumo/api/ascii.h"
#include "pellumo/core/errors.h"
#include "pellumo/core/notifications.h"
#include "pellumo/model/attached_files.h"
#include "pellumo/model/model.h"
#include "pellumo/model/permission_changes.h"
#include "pellumo/model/reading.h"
#include "pellumo/model/signed_saving.h"
#include "pellumo/script/script.h"
#include "pellumo/security/cabinets.h"
#include "pellumo/security/field_locks.h"
#include "pellumo/security/field_values.h"
#include "pellumo/security/opening_changes.h"
#include "pellumo/security/openssl.h"
#include "pellumo/security/other_paper.h"
#include "pellumo/security/revision_form.h"
#include "pellumo/security/security.h"
#include "pellumo/security/seed_values.h"
#include "pellumo/security/signature_look.h"
#include "pellumo/security/signed_texts.h"
#include "pellumo/support/error_messages.h"
#include "pellumo/support/file_record.h"
#include "pellumo/support/path_record.h"
#include "pellumo/text/text_record.h"
#include "pellumo/ui/dialogs.h"
#include "pellumo/view/call_out.h"
#include "pellumo/view/saving.h"
#include "pellumo/view/undo.h"
#include "pellumo/view/view.h"
#include "system/clock.h"

#include <algorithm>
#include <ctime>
#include <filesystem>
#include <openssl/cms.h>
#include <unordered_set>

// Signatures of PDF documents, as ISO 32000-1, 12.8 has them.

namespace pellumo::security {

using namespace model;

namespace {

constexpr char notSigned[] = "This was not signed.";

// Entries that are put into the document, and taken back unless it is signed with them.
class Changes {
public:
    // Whatever keep() hasn't confirmed by then is undone.
    ~Changes() { takeBack(); }
    void takeBack()
    {
        // Backwards, because an entry may be put twice. If X is replaced by A and then by B, the
        // records are X and A: going back sets A, then X, while going forwards would leave A.
        for (auto change = former_.rbegin(); change != former_.rend(); ++change) {
            if (isNull(change->value))
                cos::removeDictEntry(change->dictionary, change->key);
            else
                cos::putDictEntry(change->dictionary, change->key, change->value);
        }
        // A second call, such as the destructor's after finish(), then has nothing to do.
        former_.clear();
    }
    // The former value has to be read before it is overwritten. What is put into a dictionary that
    // is new itself needs no record, since it goes when that dictionary does.
    void put(CosObj dictionary, Atom key, CosObj value)
    {
        former_.push_back({dictionary, key, entryOf(dictionary, key)});
        cos::putDictEntry(dictionary, key, value);
    }
    // Also right for a document that is closed, whose dictionaries must not be touched again.
    void keep() { former_.clear(); }

private:
    struct Entry {
        CosObj dictionary;
        Atom key;
        CosObj value;
    };
    std::vector<Entry> former_;
};

// Frees the list but not the certificates, which still belong to the PrivateKey they were taken
// from.
void freeCertificates(STACK_OF(X509) * list)
{
    sk_X509_free(list);
}

// Empty when the key can't sign.
std::string signPieces(const Certificate& signer, const PrivateKey& own, const EVP_MD* digest,
    std::span<const std::string_view> pieces)
{
    // CMS_PARTIAL keeps the message open, so that a signer with a chosen digest can be added and
    // the content fed in pieces. CMS_DETACHED leaves the content out of the message, and
    // CMS_BINARY keeps line ends from being translated, which would change the digest.
    constexpr unsigned flags = CMS_DETACHED | CMS_BINARY | CMS_PARTIAL | CMS_NOSMIMECAP;
    const Owned<STACK_OF(X509), freeCertificates> issuers{sk_X509_new_null()};
    for (const Certificate& issuer : own.issuers)
        sk_X509_push(issuers.get(), issuer.get());
    // Without a signer, this only sets up the message with the issuers' certificates.
    // CMS_add1_signer() adds the signer and its certificate.
    const Owned<CMS_ContentInfo, CMS_ContentInfo_free> message{
        CMS_sign(nullptr, nullptr, issuers.get(), nullptr, flags)};
    if (!message || !CMS_add1_signer(message.get(), signer.get(), own.key.get(), digest, flags))
        return {};
    const Owned<BIO, BIO_free_all> stream{CMS_dataInit(message.get(), nullptr)};
    // The pieces are digested one after the other, as if they were one. Without any, the message
    // covers empty content, which Signing::sign() uses to measure its length.
    for (const std::string_view piece : pieces)
        if (!stream
            || (!piece.empty()
                && BIO_write(stream.get(), piece.data(), static_cast<int>(piece.size()))
                    != static_cast<int>(piece.size())))
            return {};
    return BIO_flush(stream.get()) == 1 && CMS_dataFinal(message.get(), stream.get())
        ? encode(message.get(), i2d_CMS_ContentInfo)
        : std::string{};
}

CosObj newText(CosDoc document, const std::string& utf8)
{
    const CabText text{text::newText()};
    ui::setUTF8(text.get(), utf8);
    return newTextString(document, text.get());
}

CosObj nameIn(CosDoc document, const char* name)
{
    return cos::newName(document, false, internAtom(name));
}

// A result has to fit 63 characters and the final zero. The longest form used here gives 22.
std::string localTime(const char* form)
{
    const std::time_t now = os::now();
    std::tm parts{};
    localtime_r(&now, &parts);
    char text[64] = "";
    std::strftime(text, sizeof text, form, &parts);
    return text;
}

std::string pdfTimeNow()
{
    std::string zone = localTime("%z"); // "+0530"
    // PDF wants an apostrophe after the hours and one after the minutes of the zone: "+0530"
    // becomes "+05'30'".
    return localTime("D:%Y%m%d%H%M%S") + zone.substr(0, 3) + "'" + zone.substr(3) + "'";
}

// The enumerator's number goes into P as it is, so the values of Certification have to be the ones
// that DocMDP uses. The result is an array of one reference, as the signature's Reference entry
// needs it.
CosObj newCertificationReference(CosDoc document, Certification certification)
{
    const CosObj parameters = cos::newDictionary(document, false, 3);
    cos::putDictEntry(parameters, "Type"_atom, nameIn(document, "TransformParams"));
    cos::putDictEntry(parameters, "P"_atom,
        cos::newInteger(document, false, static_cast<std::int32_t>(certification)));
    cos::putDictEntry(parameters, "V"_atom, nameIn(document, "1.2"));
    const CosObj reference = cos::newDictionary(document, false, 3);
    cos::putDictEntry(reference, "Type"_atom, nameIn(document, "SigRef"));
    cos::putDictEntry(reference, internAtom("TransformMethod"), nameIn(document, "DocMDP"));
    cos::putDictEntry(reference, internAtom("TransformParams"), parameters);
    const CosObj references = cos::newArray(document, false, 1);
    cos::insertArrayItem(references, 0, reference);
    return references;
}

// For the field whose signature is to be the last change.
CosObj newLockOfDocument(CosDoc document)
{
    const CosObj lock = cos::newDictionary(document, true, 3);
    cos::putDictEntry(lock, "Type"_atom, nameIn(document, "SigFieldLock"));
    cos::putDictEntry(lock, "Action"_atom, nameIn(document, "All"));
    cos::putDictEntry(lock, "P"_atom,
        cos::newInteger(document, false, static_cast<std::int32_t>(Certification::forbidsChanges)));
    return lock;
}

// Contents isn't put in yet. Signing::sign() adds it when the field is to count as signed, after
// the listeners of didSign have had their turn.
CosObj newSignature(CosDoc document, const std::string& signer, const SigningDetails& details)
{
    const CosObj signature = cos::newDictionary(document, true, 8);
    cos::putDictEntry(signature, "Type"_atom, nameIn(document, "Sig"));
    cos::putDictEntry(signature, "Filter"_atom, nameIn(document, signatureHandlerName));
    cos::putDictEntry(signature, internAtom("SubFilter"), nameIn(document, signatureValueFormat));
    cos::putDictEntry(signature, "Name"_atom, newText(document, signer));
    cos::putDictEntry(signature, "M"_atom, newText(document, pdfTimeNow()));
    for (const auto& [key, text] : {std::pair{"Reason", &details.reason},
             {"Location", &details.location}, {"ContactInfo", &details.contactInfo}})
        if (!text->empty())
            cos::putDictEntry(signature, internAtom(key), newText(document, *text));
    return signature;
}

// The file that gets the signature; empty for the document's own. Nothing when the document needs a
// new one, and the person names none.
std::optional<std::filesystem::path> chooseFile(PDDoc document, const SigningDetails& details)
{
    // An empty name goes through unasked when the document already has a file of its own.
    if (!details.file.empty() || !isInTemporaryFile(document))
        return details.file;
    const std::vector<std::string> chosen = ui::person().chooseFiles(
        {.title = "Save the signed form as", .extensions = {"pdf"}, .toSave = true});
    return chosen.empty() ? std::nullopt : std::optional<std::filesystem::path>{chosen.front()};
}

bool agreesToChanges(const FieldValues& seen, CosObj signedField)
{
    const std::string changes = seen.describeChanges(signedField);
    return changes.empty()
        || agreesToSign("The form's scripts have changed what you are about to sign:\n" + changes);
}

// Whether the signature will be appended to the file, as cos::saveSigned does it.
std::uint16_t flagsOfSave(PDDoc document)
{
    // Writing everything anew would move the bytes that an earlier signature covers, and so break
    // it.
    return isSignedAnywhere(document) ? SaveParams::incremental : SaveParams::full;
}

// In files that others have joined, the form may list no fields or be missing, and most programs
// find a signature by that list alone.
CosObj formThatLists(CosObj field, Changes& changes)
{
    const CosDoc document = cos::getObjectDoc(field);
    const CosObj catalog = cos::getDocRoot(document);
    CosObj form = entryOf(catalog, internAtom("AcroForm"));
    const CosObj listed = entryOf(form, "Fields"_atom);
    std::vector<CosObj> roots;
    std::unordered_set<CosObj> known;
    // Fields holds only the topmost fields, so this climbs to the root and adds it once, in the
    // order found. The limit ends the climb where parents form a circle.
    const auto add = [&](CosObj each) {
        constexpr int deepest = 100;
        for (int depth = 0; depth < deepest && isDictionary(entryOf(each, "Parent"_atom)); ++depth)
            each = entryOf(each, "Parent"_atom);
        if (known.insert(each).second)
            roots.push_back(each);
    };
    for (std::int32_t i = 0; i < lengthOf(listed); ++i)
        add(itemOf(listed, i));
    // If the count doesn't grow, the field's root was listed already and nothing is changed. With
    // roots A and B listed, a field under B leaves it at 2, while one under C makes it 3.
    const std::size_t count = roots.size();
    add(field);
    if (roots.size() == count)
        return form;
    // Where one field is missing from the list others may be too, so those that RevisionForm finds
    // go in behind the listed ones.
    for (const auto& [name, each] : RevisionForm{document, ShownLooks::Fonts::byName}.fields)
        add(each);
    if (!isDictionary(form)) {
        form = cos::newDictionary(document, true, 2);
        changes.put(catalog, internAtom("AcroForm"), form);
    }
    // A new array, and not additions to the old one, so that putting back a single entry restores
    // the former list.
    const CosObj fields = cos::newArray(document, false, static_cast<std::int32_t>(roots.size()));
    for (std::size_t i = 0; i < roots.size(); ++i)
        cos::insertArrayItem(fields, static_cast<std::int32_t>(i), roots[i]);
    changes.put(form, "Fields"_atom, fields);
    return form;
}

PDDoc beingSigned = nullptr; // while its listeners may still end that

// For errors that come when the document is signed already, so the note must not say that it
// isn't.
void tellIfAny(std::int32_t error)
{
    if (const std::string reason = messageOfError(error); error && !reason.empty())
        ui::showNote(reason);
}

void tellWhyNotSigned(std::int32_t error)
{
    if (std::string reason = messageOfError(error); error && !reason.empty()) {
        // The reason follows a colon, so "The disk is full" starts with a small letter there. If
        // the second letter is a capital, the word is taken for an abbreviation and left alone.
        if (reason.size() > 1 && toASCIILower(reason[1]) == reason[1]) // "PDF"
            reason[0] = toASCIILower(reason[0]);
        ui::showNote("This was not signed: " + reason);
    }
}

// What the form's scripts do when a field is signed is what its signer sees, so it is signed too.
// When one of them saves or sends the document, it is signed by then.
class Signing {
public:
    // Apart from the document, these are kept as references and have to live as long as this
    // object.
    Signing(PDDoc document, const Identity& identity, const PrivateKey& own,
        const SeedValues& demands, const FieldValues& seen)
        : document_{document}
        , identity_{identity}
        , own_{own}
        , demands_{demands}
        , seen_{seen}
    {
    }

    // The field and path are stored, and the entries put in, before didSign is told, because a
    // listener that saves the document gets to finish() from inside that call.
    void run(CosObj field, const SigningDetails& details, Path path)
    {
        field_ = field;
        path_ = path;
        const CosDoc objects = getCosDoc(document_);
        const std::string signer = identity_.certificate.holder();
        signature_ = newSignature(objects, signer, details);
        changes_.put(field_, "V"_atom, signature_);
        if (demands_.locksDocument)
            changes_.put(field_, internAtom("Lock"), newLockOfDocument(objects));
        const std::vector<CosObj> widgets = widgetsOf(field_);
        for (const CosObj widget : widgets) {
            changes_.put(widget, "AP"_atom,
                newSignatureLook(
                    widget, {"Digitally signed by", signer, localTime("%Y-%m-%d %H:%M %z")}));
            if (widget != field_) // where some viewers look for it
                changes_.put(widget, "V"_atom, signature_);
        }
        cos::setDocDirty(objects, false); // until a script changes something
        const auto routine = reinterpret_cast<TableRoutine>(onSave);
        // Registered just for the time of didSign. A save that a listener starts then comes to
        // onSave() first, which makes the signature. It has to be removed again, since the
        // notification holds a pointer to this object.
        hostNotifications().add(HostNotification::willSaveDoc, nullptr, routine, this);
        tellOfSignature(SignatureEvent::didSign, document_, annotFromCosObj(widgets.front()));
        hostNotifications().remove(HostNotification::willSaveDoc, nullptr, routine, this);
        // Taking the entries back would reach into dictionaries of a closed document, so their
        // records are dropped.
        if (docFromCosDoc(objects) != document_) // one of them has closed it
            return changes_.keep();
        finish();
    }
    bool isSigned() const { return isSigned_; }

private:
    // The notification tells of saves of any document, so others are let pass.
    static void onSave(PDDoc document, void* signing)
    {
        if (auto& self = *static_cast<Signing*>(signing); document == self.document_)
            self.finish();
    }

    // Reached from onSave() when a listener saves, and from run() in any case; only the first call
    // signs. The mark is set before sign(), so a save begun inside that doesn't start it again.
    void finish()
    {
        if (std::exchange(isFinished_, true))
            return;
        // The error is held back until the entries are settled, then passed on. As sign() sets
        // isSigned_ in its last step, an error there means that they are taken back.
        const std::int32_t error = catchError([this] { sign(); });
        isSigned_ ? changes_.keep() : changes_.takeBack();
        if (error)
            raiseError(error);
    }

    void sign()
    {
        const CosDoc objects = getCosDoc(document_);
        const CosObj catalog = cos::getDocRoot(objects);
        // Read before the entries below go in, so that it tells of earlier changes, such as a
        // script's, and not of these. Listeners get willWriteDoc only if there were some.
        const bool isChanged = getDocFlags(document_) & docModified;
        SaveParams params{.flags = flagsOfSave(document_)};
        // From now on the field counts as signed: what it locks stays, and is read-only in the
        // revision that the signature covers.
        cos::putDictEntry(signature_, "Contents"_atom, cos::newString(objects, false, "", 0));
        forgetLocks(document_);
        lockFields(document_, field_);
        if (const std::int32_t error = isChanged
                ? hostNotifications().send(HostNotification::willWriteDoc, document_, &params)
                : 0)
            raiseError(error);
        // Asked after willWriteDoc, so that the question covers what its listeners have changed
        // too. A refusal raises no error, but leaves isSigned_ false, and finish() takes the
        // entries back.
        if (!agreesToChanges(seen_, field_))
            return ui::showNote(notSigned);
        // Bits of SigFlags, which together give 3.
        constexpr std::int32_t hasSignatures = 1, onlyAppend = 2;
        changes_.put(formThatLists(field_, changes_), internAtom("SigFlags"),
            cos::newInteger(objects, false, hasSignatures | onlyAppend));
        // Reference goes straight into the new signature, while Perms belongs to the catalog,
        // which stays, and so is recorded for taking back.
        if (demands_.certification != Certification::none) {
            cos::putDictEntry(signature_, internAtom("Reference"),
                newCertificationReference(objects, demands_.certification));
            const CosObj permissions = cos::newDictionary(objects, false, 1);
            cos::putDictEntry(permissions, "DocMDP"_atom, signature_);
            changes_.put(catalog, "Perms"_atom, permissions);
        }
        // Whatever the signature is to cover has to be in the document before saveSigned() writes
        // it.
        addFieldLock(document_, field_, signature_);
        keepTextsOfForm(document_, signature_);
        if (!script::isEngineEnabled()) // so that nobody could tell him of totals that don't fit
            cos::putDictEntry(
                signature_, internAtom("PelluNoScripts"), cos::newBoolean(objects, false, true));
        constexpr std::size_t slack = 64; // signatures of some keys differ in length
        // The space for the signature has to be known before the file is written, since the
        // signature covers the bytes around it. A trial over empty content measures it, as the
        // length doesn't depend on how much is digested: a message of 1500 bytes gets room for
        // 1564.
        const std::size_t room
            = signPieces(identity_.certificate, own_, demands_.digest, {}).size() + slack;
        // The callback signs the bytes covered with the same certificate, key and digest as the
        // trial, so that the result fits the room.
        isSigned_ = saveSigned(
            document_, path_, signature_, room, [this](std::span<const std::string_view> covered) {
                return signPieces(identity_.certificate, own_, demands_.digest, covered);
            });
    }

    PDDoc document_;
    CosObj field_ = nullptr;
    const Identity& identity_;
    const PrivateKey& own_;
    const SeedValues& demands_;
    const FieldValues& seen_;
    Changes changes_;
    Path path_ = nullptr;
    CosObj signature_ = nullptr;
    // The first tells that finish() was entered, whatever came of it; the second, that the
    // signature was made.
    bool isFinished_ = false, isSigned_ = false;
};

}

CosObj findSignatureField(PDDoc document, const std::string& name)
{
    // The callback captures nothing, so the name and the result travel through its data pointer.
    // It returns false once a field matches. Without a match the result is null.
    struct Search {
        const std::string& name;
        CosObj field = nullptr;
    } search{name};
    enumSigFields(
        document,
        [](PDDoc, CosObj field, void* data) {
            auto& wanted = *static_cast<Search*>(data);
            if (fullNameOf(field) == wanted.name)
                wanted.field = field;
            return !wanted.field;
        },
        &search);
    return search.field;
}

// Works only while signDocument() tells the listeners of willSign for this document. At other
// times it changes nothing.
void cancelSigning(PDDoc document)
{
    if (document == beingSigned)
        beingSigned = nullptr;
}

// True means that the signature was made, even if a later save of the document or of its parent
// fails.
bool signDocument(PDDoc document, CosObj field, const Identity& signer, const PrivateKey& own,
    Certification certification, const FieldValues& seen, const SigningDetails& details)
{
    // Kept to notice when a listener closes the document: docFromCosDoc() then no longer gives the
    // same one.
    const CosDoc objects = getCosDoc(document);
    PDAnnot widget = annotFromCosObj(widgetsOf(field).front());
    // These cases return without a note to the person.
    if (!own.key || !getDocFile(document) || isSigFieldSigned(document, field, nullptr))
        return false;
    if (checkDocPermission(document, permissionSignature, fillInOperation, nullptr) != 0
        || isFieldLocked(field)) {
        // The most particular reason is told: first a lock by an earlier signature, then a
        // certification that binds even the owner, and otherwise the general error.
        if (isLockedBySignature(document, field))
            ui::showNote(
                "This was not signed: \"" + fullNameOf(field) + "\" is locked by a signature.");
        else if (isDocCertified(document)
            && isForbiddenToOwner(document, permissionSignature, fillInOperation, nullptr))
            ui::showNote("This was not signed: the document is certified, and may not be changed.");
        else
            ui::reportError(errNotPermitted);
        return false;
    }
    const std::string paper = describeOtherPaper(document);
    // Both questions come before willSign, so after a refusal there is nothing to undo and no
    // listener to tell.
    if (!agreesToOpeningChanges(document, field)
        || !(paper.empty()
            || agreesToSign(
                "On paper, this form says something else than on the screen:\n" + paper))) {
        ui::showNote(notSigned);
        return false;
    }
    // The save below may replace the field's object, and the name is how its successor is found.
    const std::string name = fullNameOf(field);
    beingSigned = document;
    tellOfSignature(SignatureEvent::willSign, document, widget);
    // Null here means that a listener called cancelSigning(). The exchange also ends the time in
    // which that has an effect.
    bool isCancelled = !std::exchange(beingSigned, nullptr);
    if (docFromCosDoc(objects) != document)
        return false;
    // An XFA form has said by now what it demands.
    const SeedValues demands{field, signer, own, details.reason, certification};
    std::optional<std::filesystem::path> file;
    // The first case that applies gives the reason, and an empty text means none. The person is
    // asked for a file only when nothing before speaks against signing. A missing file means that
    // none was named, while an empty one stands for the document's own, which needs no leave to be
    // replaced.
    const std::string refusal = isCancelled ? ""
        : !demands.refusal.empty()          ? demands.refusal
        // Nobody certifies what others have signed before.
        : demands.certification != Certification::none && isSignedAnywhere(document)
        ? "a form that has a signature can't be certified"
        : !(file = chooseFile(document, details))
        ? "the form needs a file for that, and has none yet"
        : !file->empty() && !view::mayReplace(document, *file) ? file->string() + " exists already"
                                                               : "";
    if (!refusal.empty())
        ui::showNote("This was not signed: " + refusal + ".");
    // Made even after a refusal: isSigned() is false then, and the steps below serve both cases.
    Signing signing{document, signer, own, demands, seen};
    // Separates failures before signingStarted from later ones, as only the later ones need
    // didClear and signingEnded.
    bool hasBegun = false;
    std::int32_t error = 0;
    if (!isCancelled && refusal.empty())
        error = catchError([&] {
            // Whoever listens to saves may still change the document: not once it is signed. The
            // file is written with the signature, and stays as it is without one.
            const std::unique_ptr<PathRecord> other{file->empty() ? nullptr : newPath(*file)};
            saveDoc(document, flagsOfSave(document) | withoutFile, other.get(), nullptr);
            // Pages that were written anew for that have new fields.
            field = findSignatureField(document, name);
            if (!field)
                return ui::showNote("This was not signed: the form has taken its field away.");
            // The variables of the outer function are renewed, so that the notifications after
            // this block name the present objects.
            widget = annotFromCosObj(widgetsOf(field).front());
            tellOfSignature(SignatureEvent::signingStarted, document, widget);
            hasBegun = true;
            signing.run(field, details, other.get());
        });
    const bool isSigned = signing.isSigned();
    // A signed document can come with an error, for instance when a listener saved it and then
    // failed. Error 0 shows nothing, so a cancelled signing stays silent and a refusal is told
    // just once, above.
    isSigned ? tellIfAny(error) : tellWhyNotSigned(error);
    if (docFromCosDoc(objects) != document)
        return isSigned;
    if (isSigned) { // what was signed can't be taken back
        view::clearUndoList(view::findViewDoc(document));
    } else {
        // The locks that sign() has set aren't among the entries that Changes takes back, so they
        // are lifted here, before listeners hear of it.
        if (hasBegun) {
            freeFields(document, field);
            tellOfSignature(SignatureEvent::didClear, document, widget);
        }
        // Told after a refusal or a cancelled signing too, since willSign was told before those.
        tellOfSignature(SignatureEvent::failedToSign, document, widget);
    }
    if (hasBegun)
        tellOfSignature(SignatureEvent::signingEnded, document, widget);
    if (docFromCosDoc(objects) != document)
        return isSigned;
    // What the form's scripts have filled in for a signature that is not made goes. Who cancels it
    // by a script may have left a word on why.
    if (!isSigned && !isCancelled)
        seen.putBack();
    // It may have been opened from a file that holds several, such as one with the answers of many,
    // and the values in its table.
    const PDDoc whole = isSigned ? getParentDocument(document) : nullptr;
    // A script may have gone on when it had saved the form.
    const bool isChanged = isSigned && (getDocFlags(document) & docModified);
    // The document comes before the file that holds it. If it is signed, unchanged since and has
    // no parent, both are null and nothing is saved. Each save catches its own error, so a failure
    // of the first doesn't stop the second. They append, because a full save would break the new
    // signature.
    for (const PDDoc saved : {isChanged || whole ? document : nullptr, whole})
        if (saved)
            tellIfAny(
                catchError([&] { saveDoc(saved, SaveParams::incremental, nullptr, nullptr); }));
    // A new signature may lock fields or certify the document, so what was known of its
    // permissions may no longer hold.
    if (isSigned) {
        const view::CallScope scope;
        tellThatPermissionsChanged(document);
    }
    return isSigned;
}

}
