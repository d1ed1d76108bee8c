/*
 * Lets scripts sign in three steps. `getHandler` makes a handler, its `login` opens one of the
 * digital IDs and keeps it in the handler's private data, and `signatureSign` of a field takes
 * that handler and passes the ID with its key to `signDocument`. So a script has to log in first,
 * and to sign with the same handler. Whatever tells of IDs or uses them asks `mayAsk` before
 * anything is given out. One flag, `isSignatureDue`, is set by a login and cleared by
 * `signatureSign`, and `tellOfMissedSignature` reads it afterwards.
 */
#include "pellumo/api/xfa.h"
#include "pellumo/model/model.h"
#include "pellumo/model/reading.h"
#include "pellumo/script/console.h"
#include "pellumo/script/engine.h"
#include "pellumo/security/document_signing.h"
#include "pellumo/security/openssl.h"
#include "pellumo/security/security.h"
#include "pellumo/ui/dialogs.h"
#include "pellumo/view/call_out.h"
#include "pellumo/view/view.h"

#include <algorithm>

// What scripts have for signing: the global object `security`, whose handler logs in with one of
// the person's digital IDs, and `signatureSign` of signature fields. Plug-ins use it, and the
// person himself on the console. No document's script ever learns who he is, or signs for him.

namespace pellumo::security {
namespace {

using namespace script;

// Private data of a handler, made empty in getHandler and deleted by its finalizer. Without an
// identity nobody is logged in. logIn sets both members together, so `own` counts only while there
// is an identity.
struct Login {
    std::optional<Identity> identity;
    PrivateKey own;
};

// The person's script has opened a digital ID, and goes on to sign with it.
bool isSignatureDue = false;

// Raises the script error itself when it refuses, so a caller only has to return false. Calls by
// the host pass, and those whose caller record fits Console and Exec.
bool mayAsk(ScriptObject object, const char* name, ScriptObject arguments)
{
    const ScriptCaller console[] = {{"Console"_atom, "Exec"_atom}, {}};
    return isCalledByHost(object->context) || checkCallerRecord(object->context, console, 0)
        || script::raiseError(object, name, arguments, ScriptError::notAllowed, {});
}

// Past all setters that a form may have put on the prototypes.
void put(ScriptObject object, const char* name, Value value)
{
    ScriptContext context = object->context;
    callIntrinsic(context, u"addMember",
        {Value{context, HeldObject{object}}, textValue(context, name), std::move(value)});
}

void put(ScriptObject object, const char* name, const std::string& text)
{
    put(object, name, textValue(object->context, text));
}

HeldObject newObject(ScriptContext context)
{
    return HeldObject{newObjectOfClass(context, true, "Object", nullptr)};
}

using NamePart = std::string (Certificate::*)(const char* attribute) const;

// `part` is either subjectPart or issuerPart, so one loop describes both names: with issuerPart,
// `cn` gets the CN of the issuer.
HeldObject describeName(ScriptContext context, const Certificate& certificate, NamePart part)
{
    HeldObject name = newObject(context);
    for (const auto& [member, attribute] :
        std::initializer_list<std::pair<const char*, const char*>>{
            {"cn", "CN"}, {"e", "E"}, {"o", "O"}, {"ou", "OU"}, {"c", "C"}})
        put(name, member, (certificate.*part)(attribute));
    return name;
}

// Callers have to check for null, which the finalizer in describeIdentity also leaves here.
Identity* identityOf(ScriptObject certificate)
{
    return static_cast<Identity*>(getPrivateData(certificate, "Identity"));
}

// The person's script may hand the object to a function that is the form's.
bool getCertificatePart(ScriptObject object, const char* name, ScriptValue result)
{
    if (!mayAsk(object, name, nullptr))
        return false;
    if (!identityOf(object))
        return true; // undefined
    ScriptContext context = object->context;
    const Identity& identity = *identityOf(object);
    const Certificate& certificate = identity.certificate;
    const std::string_view part = name;
    // One getter serves the five properties that describeIdentity defines and tells them apart by
    // name. The last branch is for subjectDN and issuerDN.
    if (part == "serialNumber" || part == "binary") {
        result->content = fromUTF8(
            (part == "binary" ? toHex(certificate.toDER()) : certificate.serialNumber()).c_str());
    } else if (part == "usage") {
        const HeldObject usage = newObject(context);
        // whyItCannotSign gives an empty text for an ID that can sign, and the functions below
        // count on that too.
        put(usage, "endUserSigning", Value{context, identity.whyItCannotSign().empty()});
        setObjectResult(result, usage);
    } else {
        setObjectResult(result,
            describeName(context, certificate,
                part == "subjectDN" ? &Certificate::subjectPart : &Certificate::issuerPart));
    }
    return true;
}

HeldObject describeIdentity(ScriptContext context, const Identity& identity)
{
    HeldObject described{newObjectOfClass(context, true, "Certificate", nullptr)};
    // The object owns a copy, since the list that getDigitalIDs goes through is gone by the time a
    // script reads the properties. The finalizer deletes the copy and puts null in its place, so
    // that no dangling pointer stays.
    setPrivateData(described, "Identity", new Identity{identity});
    setFinalizer(described, [](ScriptObject ended) {
        delete identityOf(ended);
        setPrivateData(ended, "Identity", nullptr);
        return true;
    });
    for (const char* part : {"subjectDN", "issuerDN", "serialNumber", "binary", "usage"})
        defineGetter(described, part, getCertificatePart);
    return described;
}

// One that signs is the default when the person has no other.
bool getDigitalIDs(ScriptObject handler, const char* name, ScriptValue result)
{
    if (!mayAsk(handler, name, nullptr))
        return false;
    ScriptContext context = handler->context;
    const HeldObject ids = newObject(context);
    std::vector<Value> certificates;
    std::vector<Value> signing;
    for (const Identity& identity : findIdentities()) {
        // IDs that can't sign are listed too. So `certs` keeps the order of findIdentities, and an
        // index that askToChoose names in its message means the same entry.
        certificates.emplace_back(context, describeIdentity(context, identity));
        if (identity.whyItCannotSign().empty())
            signing.push_back(certificates.back());
    }
    // These pointers go into `certificates`, so they are taken only when it has stopped growing:
    // another emplace_back could move its values.
    std::vector<ScriptValue> items;
    for (Value& certificate : certificates)
        items.push_back(&certificate);
    put(ids, "certs",
        Value{context,
            HeldObject{newValueList(
                context, items.data(), static_cast<std::int32_t>(items.size()), true)}});
    // With three IDs of which one can sign, `certs` has three entries and this member is that one.
    // With none or two that can sign, it is left out, and the script has to name one itself.
    if (signing.size() == 1)
        put(ids, "oEndUserSignCert", signing.front());
    setObjectResult(result, ids);
    return true;
}

// logIn and signField refuse an object for which this is null, while logOut passes over it.
Login* loginOf(ScriptObject handler)
{
    return static_cast<Login*>(getPrivateData(handler, "Login"));
}

bool agreesToSign(const Identity& identity)
{
    const ui::Alert question{"",
        "Do you want to sign with your digital ID \"" + identity.name() + "\"?", 2,
        {"Sign", "Cancel"}, {}, false, ui::Alert::other};
    // Buttons count from 1 in the order of their labels, so 1 is "Sign", and any other answer is
    // taken as a refusal.
    return ui::person().answerAlert(question).button == 1;
}

// Who has named no certificate has none that is the default.
std::string askToChoose(const std::vector<Identity>& identities)
{
    std::string choice;
    // IDs that can't sign are passed over but still counted: if the first of three can't, the
    // message offers digitalIDs.certs[1] and digitalIDs.certs[2].
    for (std::size_t i = 0; i < identities.size(); ++i)
        if (identities[i].whyItCannotSign().empty())
            choice += std::string{choice.empty() ? "" : ", "} + "digitalIDs.certs["
                + std::to_string(i) + "] is \"" + identities[i].name() + "\"";
    // If there are IDs here, each has a reason against signing, so the text of the first one isn't
    // empty. logIn needs that, as it takes an empty text for no problem.
    if (choice.empty())
        return identities.empty() ? "You have no digital ID." : identities[0].whyItCannotSign();
    return "You must choose one of your digital IDs as oEndUserSignCert: " + choice + ".";
}

// The parameters name the certificate, and may say for what the password is needed.
bool logIn(ScriptObject handler, const char* name, ScriptObject arguments, ScriptValue result)
{
    ScriptObject parameters = nullptr;
    Login* const login = loginOf(handler);
    if (!login || !mayAsk(handler, name, arguments)
        || !takeArguments(handler, name, arguments,
            {{"oParams", ParameterType::object, false, false, &parameters}}))
        return false;
    // Held until the end, since `wanted` points to the identity that this object owns.
    const HeldObject certificate{
        parameters ? getNamedProperty(parameters, "oEndUserSignCert") : nullptr};
    const Identity* const wanted = certificate ? identityOf(certificate) : nullptr;
    const std::vector<Identity> identities = findIdentities();
    // Compares the bytes of the certificates and goes on with the entry of the fresh list, not
    // with the copy in the script's object. An object without an identity leaves `wanted` null and
    // matches nothing.
    const auto identity = std::ranges::find_if(identities, [&](const Identity& each) {
        return wanted && each.certificate.toDER() == wanted->certificate.toDER();
    });
    *login = {};
    // The handler is logged out by now, so a login that fails leaves no earlier ID open. An ID
    // that was found says itself why it can't sign. A certificate that fits none of the person's
    // IDs gives false without a note. Without a certificate, or without any ID, askToChoose
    // explains what to do.
    const std::string problem = identity != identities.end() ? identity->whyItCannotSign()
        : certificate && !identities.empty()                 ? std::string{}
                                                             : askToChoose(identities);
    if (!problem.empty())
        ui::showNote(problem);
    else if (identity != identities.end() && agreesToSign(*identity)) {
        // Comes after the question, so the key of an ID that the person declines is not unlocked.
        // A failure that brings no text of its own ends without a note.
        const PrivateKey own = unlock(*identity);
        if (own.key) {
            *login = {*identity, own};
            // Only a script with signatureSign in its text is expected to sign. One that just logs
            // in is not told later that nothing was signed.
            isSignatureDue = consoleScript().find("signatureSign") != std::string::npos;
        } else if (!own.problem.empty())
            ui::showNote(own.problem);
    }
    // A failed login is no script error: the script gets false and goes on.
    setBoolResult(result, login->identity.has_value());
    return true;
}

// Gives true even if nobody was logged in. It needs no mayAsk, as it tells nothing of the person
// and only empties the login.
bool logOut(ScriptObject handler, const char*, ScriptObject, ScriptValue result)
{
    if (Login* const login = loginOf(handler))
        *login = {};
    setBoolResult(result, true);
    return true;
}

bool getHandler(ScriptObject object, const char* name, ScriptObject arguments, ScriptValue result)
{
    const char* wanted = "";
    if (!mayAsk(object, name, arguments)
        || !takeArguments(
            object, name, arguments, {{"cName", ParameterType::string, false, false, &wanted}}))
        return false;
    if (std::string_view{wanted} != signatureHandlerName)
        return true; // undefined
    const HeldObject handler{newObjectOfClass(object->context, true, "SecurityHandler", nullptr)};
    // Each call makes a handler with an empty Login of its own, so a login on one handler opens
    // nothing on another.
    setPrivateData(handler, "Login", new Login);
    setFinalizer(handler, [](ScriptObject ended) {
        delete loginOf(ended);
        setPrivateData(ended, "Login", nullptr);
        return true;
    });
    put(handler, "name", std::string{signatureHandlerName});
    defineGetter(handler, "digitalIDs", getDigitalIDs);
    defineMethod(handler, "login", logIn);
    defineMethod(handler, "logout", logOut);
    setObjectResult(result, handler);
    return true;
}

// What is being typed is signed too: in the form's data, and on the pages that show them.
void endEditing(PDDoc document)
{
    // Without a view there is no editing to end.
    const ViewDoc view = view::findViewDoc(document);
    if (!view)
        return;
    view::clearSelection(view, true);
    view::callOut([&] {
        // Leaving the field may have run a script that closed the document, so the view is checked
        // again before the form is rendered.
        if (XFA && !view::isViewDocDead(view))
            XFA.rerenderDynamicForm(document);
    });
}

// Of an object that may be null.
std::string textMember(ScriptObject object, const char* name)
{
    // Only the object's own members count. What a form has put on a prototype is not taken for a
    // reason or a location that the person gave.
    if (!object || !hasOwnProperty(object, name))
        return {};
    Value key = textValue(object->context, name), value{object->context};
    return getProperty(object, &key, &value) ? toUTF8(script::unitsOf(value)) : std::string{};
}

// Nothing for a word that says nothing.
std::optional<Certification> certificationOf(std::string_view word)
{
    // A missing `mdp` is allowed and certifies nothing. An unknown word, even "Default" with a
    // capital, ends in nullopt, and signField refuses it.
    if (word.empty())
        return Certification::none;
    for (const auto& [name, value] :
        std::initializer_list<std::pair<std::string_view, Certification>>{
            {"allowNone", Certification::forbidsChanges}, {"default", Certification::permitsFillIn},
            {"defaultAndComments", Certification::permitsFillInAndComments}})
        if (word == name)
            return value;
    return std::nullopt;
}

// A form can lead the person's script to another field than that asks for, by a `getField` of its
// own, for example. What he has typed himself it can't change.
bool agreesToField(const std::string& field)
{
    std::string script = consoleScript();
    // Spaces are taken out of both, so that `getField( "Sign here" )` in the script and the name
    // `Sign here` meet as `getField("Signhere")`. A name that the script puts together or keeps in
    // a variable is not found, and then the person is asked.
    std::erase(script, ' ');
    std::string name = field;
    std::erase(name, ' ');
    for (const char* const quote : {"\"", "'"})
        if (script.find("getField(" + (quote + name) + quote + ")") != script.npos)
            return true;
    const ui::Alert question{"",
        "Your script signs \"" + field + "\", which it does not ask for by this name. "
            + "Do you want to sign that?",
        2, {"Sign", "Cancel"}, {}, false, ui::Alert::other};
    return ui::person().answerAlert(question).button == 1;
}

void tellWhatIsSigned(
    const std::string& field, const std::string& identity, const SigningDetails& details)
{
    std::string message = "\"" + field + "\" is signed with your digital ID \"" + identity + '"';
    // Reason and file are told only if they were given, and the location and contact are not told
    // at all.
    if (!details.reason.empty())
        message += ", with the reason \"" + details.reason + '"';
    if (!details.file.empty())
        message += ", in " + details.file.string();
    constexpr std::int32_t noteIcon = 3;
    ui::person().answerAlert({{}, message + '.', noteIcon, {"OK"}, {}, false});
}

bool signField(ScriptObject object, const char* name, ScriptObject arguments, ScriptValue result)
{
    ScriptObject handler = nullptr, info = nullptr;
    const char* file = "";
    if (!mayAsk(object, name, arguments)
        || !takeArguments(object, name, arguments,
            {{"oSig", ParameterType::object, false, false, &handler},
                {"oInfo", ParameterType::object, false, true, &info},
                {"cDIPath", ParameterType::string, false, true, &file}}))
        return false;
    // The script did reach signatureSign, so tellOfMissedSignature has nothing to report, whatever
    // comes of this call.
    isSignatureDue = false;
    const SigningDetails details{textMember(info, "reason"), textMember(info, "location"),
        textMember(info, "contactInfo"), file ? file : ""};
    const PDDoc document = getObjectDoc(object);
    // Read before endEditing, so that scripts which run there can't put another name in its place.
    Value key = textValue(object->context, "name"), fieldName{object->context};
    if (!document || !getProperty(object, &key, &fieldName))
        return script::raiseError(object, name, arguments, ScriptError::deadObject, {});
    const Login* const login = handler ? loginOf(handler) : nullptr;
    const auto certification = certificationOf(textMember(info, "mdp"));
    if (!login || !certification)
        return script::raiseError(
            object, name, arguments, ScriptError::refusedArgument, login ? "oInfo" : "oSig");
    // Has to stay before endEditing, so that signDocument gets the values from before those
    // scripts ran.
    const FieldValues seen{document}; // leaving a field runs scripts
    if (login->identity)
        endEditing(document);
    if (!getObjectDoc(object)) // a script of the field that was left has closed it
        return script::raiseError(object, name, arguments, ScriptError::deadObject, {});
    const std::string signedName = toUTF8(script::unitsOf(fieldName));
    // Looked up only after endEditing, since its scripts can change the form.
    const CosObj field = findSignatureField(document, signedName);
    const bool isSignedAlready = field && isSigFieldSigned(document, field, nullptr);
    if (!login->identity)
        ui::showNote("This was not signed, since no digital ID is open for that.");
    else if (!field)
        ui::showNote("This was not signed: \"" + signedName + "\" is not a signature field.");
    else if (isSignedAlready)
        ui::showNote("This was not signed: the field has a signature already.");
    // A field that is signed already has had its note, so it gets neither the question nor the
    // second note, and signDocument returns false for it, as the tests expect. Calls by the host
    // are not asked about the name.
    const bool isWanted = login->identity && field
        && (isSignedAlready || isCalledByHost(object->context) || agreesToField(signedName));
    if (login->identity && field && !isWanted)
        ui::showNote("This was not signed.");
    // `isWanted` is true only with an identity, and an empty `certification` was refused above, so
    // both can be dereferenced here.
    const bool isSigned = isWanted
        && signDocument(
            document, field, *login->identity, login->own, *certification, seen, details);
    if (isSigned)
        tellWhatIsSigned(signedName, login->identity->name(), details);
    setBoolResult(result, isSigned);
    return true;
}

// Its one method is getHandler; the IDs and the login are reached through the handler which that
// returns.
bool addSecurityObject(ScriptContext context)
{
    const HeldObject security{newObjectOfClass(context, true, "Security", nullptr)};
    defineMethod(security, "getHandler", getHandler);
    put(context->global, "security", Value{context, security});
    return true;
}

// Not limited to signature fields: on a text field, signField ends in the note that it is no
// signature field, once an ID is open.
void addFieldMembers(ScriptContext, ScriptObject field)
{
    defineMethod(field, "signatureSign", signField);
}

}

void addScriptObjects()
{
    registerGlobalInitializer(addSecurityObject, 0, 0);
    registerDocObjectCreator(addFieldMembers, "Field", 0);
}

// To be called when the person's script has ended. If the form has put a function of its own in
// the place of signatureSign, signField never runs, and the flag from logIn is still set. The
// exchange clears it, so one login brings one such note at most.
void tellOfMissedSignature()
{
    if (std::exchange(isSignatureDue, false))
        ui::showNote("Nothing was signed, although your script has opened a digital ID: the form "
                     "may have functions of its own in the place of getField and signatureSign. "
                     "With --no-scripts it has none.");
}

}
