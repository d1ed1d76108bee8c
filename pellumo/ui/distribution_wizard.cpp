/*
 * Asks the person how a form is to be sent out and writes the answers into the caller's settings
 * cabinet. runDistributionWizard finds the form, runs the Wizard dialog, whose listener refuses OK
 * while an entry is wrong, fills in the cabinet and has the plug-in prepare the form, which
 * decides the result. runInvitationDialog is the smaller variant that asks for people, subject and
 * message. The functions at the end put these routines and some fixed answers into tables of host
 * entries.
 */
#include "pellumo/ui/distribution_wizard.h"

#include "pellumo/api/comments.h"
#include "pellumo/api/forms_private.h"
#include "pellumo/api/mail_address.h"
#include "pellumo/api/workflow_names.h"
#include "pellumo/core/atoms.h"
#include "pellumo/model/model.h"
#include "pellumo/net/addresses.h"
#include "pellumo/net/mail_addresses.h"
#include "pellumo/support/path_record.h"
#include "pellumo/support/support.h"
#include "pellumo/sync/places.h"
#include "pellumo/text/cab_record.h"
#include "pellumo/ui/controls/items.h"
#include "pellumo/ui/dialog/dialog.h"
#include "pellumo/ui/dialogs.h"
#include "pellumo/ui/identity.h"
#include "pellumo/ui/preferences.h"
#include "pellumo/ui/ui.h"
#include "pellumo/ui/utf8.h"
#include "pellumo/view/call_out.h"
#include "pellumo/view/view.h"

#include <openssl/evp.h>

#include <algorithm>
#include <cstring>
#include <filesystem>
#include <set>
#include <strings.h>

// Both names have to be defined before the include below, which builds the table from them.
#define PELU_TABLE_TYPE COMMENTSTable
#define PELU_ENTRIES "pellumo/api/entries/COMMENTS.def"
#include "pellumo/core/table_builder.inc"

namespace pellumo::ui {
namespace {

// Returned to the caller as plain numbers. detectFields says that the form has no fields yet.
enum Outcome : std::int32_t { cancelled = 0, distribute = 1, detectFields = 4 };

// The file of the active document, or one that the person chooses; empty when he doesn't.
std::filesystem::path chooseForm(HostCab settings)
{
    if (text::getCabBool(settings, "selectFile", false)) {
        const std::vector<std::string> chosen = person().chooseFiles
            ? person().chooseFiles({.title = "Choose the Form"})
            : std::vector<std::string>{};
        return chosen.empty() ? "" : chosen.front();
    }
    // Without an open document, or with one that has no file, the result is an empty path, just as
    // when the person chooses none.
    const PDDoc document = view::getPDFDocument(view::getActiveViewDoc());
    const HostFile file = document ? model::getDocFile(document) : nullptr;
    if (!file)
        return {};
    const Path path = support::getFilePath(file);
    // Copied before the record is released on the next line.
    const std::filesystem::path form = path->file;
    support::releasePath(nullptr, path);
    return form;
}

void put(HostCab settings, const char* key, const std::string& value)
{
    // An empty value leaves the key alone, so what the caller had put there stays. The new text is
    // left with the cabinet and not destroyed here.
    if (!value.empty())
        text::putCabText(settings, key, text::newTextFromString(value.c_str(), 2));
}

// With semicolons between the people, and quotes around names with such signs.
std::string tidyInvitees(const std::string& typed)
{
    std::string list;
    const auto isBefore = [](const std::string& a, const std::string& b) {
        return strcasecmp(a.c_str(), b.c_str()) < 0;
    };
    std::set<std::string, decltype(isBefore)> known; // nobody gets two letters
    // The set serves just to spot repetitions. The list grows in the order in which the people
    // were typed, not in that of the set.
    for (const net::MailAddress& address : net::parseMailAddresses(typed))
        if (known.insert(address.address).second)
            list += (list.empty() ? "" : ";") + address.asText();
    return list;
}

// Whom nobody could write to, since what stands there is no address, or several; empty when all is
// well.
std::string findWrongInvitee(const std::string& typed)
{
    // Stops at the first wrong one, so the person is told of one at a time.
    for (const net::MailAddress& invitee : net::parseMailAddresses(typed))
        if (!isMailAddress(invitee.address))
            return invitee.address;
    return {};
}

std::u16string proposeSubject(const std::filesystem::path& form)
{
    // For /tmp/order.pdf this is "Please fill in: order".
    return widen("Please fill in: " + form.stem().string());
}
constexpr std::u16string_view proposedMessage
    = u"Please open the attached form, fill it in and click Submit Form.";

// What the plug-in says of the form: 0 refused, 1 prepared, 2 without fields.
std::int32_t prepare(const std::filesystem::path& form)
{
    const HostTable table = acquireHostTable(internAtom(FormsPrivate.name), 0x10000);
    // Lives until the plug-in has returned and is freed with the scope.
    const CabText path{text::newTextFromString(form.c_str(), 2)};
    // The slot has no type of its own, so the cast states the signature. It must match the routine
    // that the plug-in has put there, since nothing checks it.
    const auto routine = reinterpret_cast<std::int32_t (*)(HostText, HostText)>(table[18]);
    return view::callOut([&] { return routine(path.get(), nullptr); });
}

// It is offered the next time, under the name that it has among the known ones, or else its
// address.
void rememberServer(const std::string& address)
{
    // Owned by known from here on, as is the new cabinet that takes its place when there are no
    // servers yet.
    CabCabinet known{getPrefTable("Collab", "ReviewServers")};
    if (!known)
        known.reset(text::newCab());
    std::string name;
    std::int32_t count = 0;
    // The servers have the keys "0", "1" and so on without a gap. The loop ends at the first
    // number that is missing, which is then the key for a new one: with "0" and "1" taken, count
    // ends at 2.
    for (HostCab server; (server = text::getCabCab(known.get(), std::to_string(count).c_str()));
         ++count)
        if (toUTF8(text::getCabText(server, "URL")) == address)
            name = toUTF8(text::getCabText(server, "UI"));
    if (name.empty()) {
        name = address;
        const HostCab server = text::newCab();
        put(server, "UI", name);
        put(server, "URL", address);
        text::putCabCab(known.get(), std::to_string(count).c_str(), server);
        // Written back only when a server was added, and the preferences then take the cabinet
        // over. Otherwise known frees it.
        setPrefTable("Collab", "ReviewServers", known.release());
    }
    const CabText shown{text::newTextFromString(name.c_str(), 2)};
    const CabText url{text::newTextFromString(address.c_str(), 2)};
    // Set for a server that was known already, too, since it may not be the one that was used
    // last.
    setPrefText("FormsPrefs", "LastUsedDistSeverUI", shown.get());
    setPrefText("FormsPrefs", "LastUsedDistSeverURL", url.get());
}

std::u16string describeWrongInvitee(const std::string& people) // empty when there is none
{
    const std::string wrong = findWrongInvitee(people);
    return wrong.empty() ? std::u16string{} : u"This is not one email address: " + widen(wrong);
}

// Owns the dialog from construction to destruction. The calls go in the order propose, run,
// fillIn: the last one relies on server_, which findProblem sets when OK is pressed.
class Wizard {
public:
    explicit Wizard(const std::filesystem::path& form)
        : dialog_{openDialog(nullptr, "distribution")}
    {
        const std::string name = form.filename();
        item("file"_id).setText(widen("Form: " + name));
        // Name and address start as what is known of the person, and fillIn stores them again with
        // any change.
        item("name"_id).setText(widen(getIdentity(fullName)));
        item("mail"_id).setText(widen(getIdentity(emailAddress)));
        item("subj"_id).setText(proposeSubject(form));
        item("mess"_id).setText(std::u16string{proposedMessage});
        // Returning false keeps the dialog open, and whatever isn't OK passes. The listener holds
        // this, so the object has to stay where it is while the dialog lives.
        dialog_->listener = [this](const Control& changed, Notifier notifier) {
            if (notifier->type != userChangedNotifier || changed.id != okItemId)
                return true;
            const std::u16string problem = findProblem();
            // Also set when it is empty, which wipes the message of an earlier attempt.
            item("prob"_id).setText(problem);
            if (!problem.empty())
                showNote(narrow(problem));
            return problem.empty();
        };
    }
    // The record is shared, so letting go of this pointer needn't end the dialog. It is destroyed
    // explicitly.
    ~Wizard() { dialog_->destroy(); }

    // With `isNeeded` the responses can't come by mail.
    void propose(const std::string& server, bool isNeeded)
    {
        // Just a proposal in the field. What counts is what stands there when OK is pressed.
        item("serv"_id).setText(widen(server));
        needsServer_ = isNeeded;
    }

    // True after OK, which the listener lets through only when findProblem has nothing to say.
    bool run() { return runModal(*dialog_) == okItemId; }

    void fillIn(HostCab settings)
    {
        // The two values that distributionMethod can get here.
        constexpr std::int32_t byMail = 1, onlySave = 3;
        setIdentity(fullName, valueOf("name"_id));
        setIdentity(emailAddress, valueOf("mail"_id));
        // Without a server, "driver" and "initiationURL" keep what the caller had put there.
        if (!server_.empty()) {
            put(settings, "driver",
                server_.starts_with("smb:") ? WorkflowDriver::sharedFolder
                                            : WorkflowDriver::webDAV);
            put(settings, "initiationURL", server_);
            rememberServer(server_);
        }
        put(settings, "invitees", tidyInvitees(valueOf("to"_id)));
        put(settings, "subject", valueOf("subj"_id));
        put(settings, "body", valueOf("mess"_id));
        // The cast isn't checked, so this id has to belong to a button in the dialog's layout.
        const auto& saves = static_cast<const Button&>(item("save"_id));
        text::putCabInt(settings, "distributionMethod", saves.isOn() ? onlySave : byMail);
    }

private:
    // What find returns is used without a test, so the id must exist in the layout.
    Control& item(ItemId id) { return *dialog_->root->find(id); }
    std::string valueOf(ItemId id) { return narrow(item(id).text()); }

    // Without the author's address no response would arrive by mail, and none in a folder that
    // nobody else can reach.
    std::u16string findProblem()
    {
        // The first problem ends the checks, so there is one message for each press of OK. On the
        // way server_ is set from the field, for fillIn to use.
        if (valueOf("mail"_id).find('@') == std::string::npos)
            return u"Enter your email address. All responses go there.";
        if (std::u16string problem = describeWrongInvitee(valueOf("to"_id)); !problem.empty())
            return problem;
        server_ = valueOf("serv"_id);
        if (server_.starts_with("//"))
            server_ = net::resolveAddress({}, "smb:" + server_).value_or(std::string{});
        // Has to come before the return below, which would accept a web address with its login.
        if (net::loginIn(server_)) // the form has the address in it
            return u"Everybody who gets the form could read the password in this address. Leave it "
                   u"out; you are asked for it when the server wants it.";
        // An empty field is fine as long as responses can come by mail. Web and smb addresses are
        // taken as they stand, and the rest goes through addressOnShare.
        if ((server_.empty() && !needsServer_) || net::isWebAddress(server_)
            || server_.starts_with("smb://"))
            return {};
        // The field's text is replaced by an address here, so fillIn stores the address and not
        // what was typed. An empty result refuses OK.
        server_ = sync::addressOnShare(server_);
        return server_.empty() ? u"Enter a shared folder, or the address of one on a web server."
                               : std::u16string{};
    }

    std::shared_ptr<DialogRecord> dialog_;
    std::string server_; // the folder's address; empty when responses come by mail
    bool needsServer_ = false;
};

std::int32_t runDistributionWizard(HostCab settings)
{
    const std::filesystem::path form = chooseForm(settings);
    // Ends before any wizard is shown, whether the person chose no file or the active document has
    // none.
    if (form.empty())
        return cancelled;
    Wizard wizard{form};
    // Any driver other than email makes the server compulsory.
    wizard.propose(toUTF8(text::getCabText(settings, "initiationURL")),
        toUTF8(text::getCabText(settings, "driver")) != WorkflowDriver::email);
    if (!wizard.run())
        return cancelled;
    // Done before the plug-in judges the form, so the settings are filled in even when it refuses
    // and the result is cancelled.
    wizard.fillIn(settings);
    // The responses go beside the form: /tmp/order.pdf gets /tmp/order_responses.pdf.
    put(settings, "dataSetPath", form.parent_path() / (form.stem().string() + "_responses.pdf"));
    const std::int32_t prepared = prepare(form);
    // Whatever isn't 1 or 2 counts as a refusal.
    return prepared == 2 ? detectFields : prepared == 1 ? distribute : cancelled;
}

// Leaves out the server and the choice of a form, and reads from the settings what it proposes.
// Returns 1 after OK and 0 otherwise.
std::int32_t runInvitationDialog(HostCab settings)
{
    const std::shared_ptr<DialogRecord> dialog = openDialog(nullptr, "invitation");
    const auto item = [&](ItemId id) -> Control& { return *dialog->root->find(id); };
    // Whoever shares a response file doesn't know what the form's sender has written.
    const auto textOr = [&](const char* key, std::u16string otherwise) {
        const std::u16string text = widen(toUTF8(text::getCabText(settings, key)));
        return text.empty() ? otherwise : text;
    };
    item("subj"_id).setText(
        textOr("subject", proposeSubject(toUTF8(text::getCabText(settings, "formFileName")))));
    item("mess"_id).setText(textOr("body", std::u16string{proposedMessage}));
    const auto valueOf = [&](ItemId id) { return narrow(item(id).text()); };
    // Refers to locals of this function, so it mustn't be called after the return. The dialog is
    // destroyed before that.
    dialog->listener = [&](const Control& changed, Notifier notifier) {
        if (notifier->type != userChangedNotifier || changed.id != okItemId)
            return true;
        const std::u16string problem = describeWrongInvitee(valueOf("to"_id));
        if (!problem.empty())
            showNote(narrow(problem));
        return problem.empty();
    };
    const bool isSent = runModal(*dialog) == okItemId;
    // Unlike put, this stores empty values too, so a message that the person has cleared replaces
    // the one in the settings.
    const auto give = [&](const char* key, const std::string& value) {
        text::putCabText(settings, key, text::newTextFromString(value.c_str(), 2));
    };
    // Stored after cancelling as well, and before the dialog is destroyed, since the values are
    // read from its items.
    give("invitees", tidyInvitees(valueOf("to"_id)));
    give("subject", valueOf("subj"_id));
    give("body", valueOf("mess"_id));
    dialog->destroy();
    return isSent;
}

// As a plug-in reads it: base64 of the two texts and of twelve that nobody has asked for.
HostText packLogin(const std::string& user, const std::string& password)
{
    // A zero byte ends each text, and twelve more stand for the empty ones. User "ann" and
    // password "pw" make 3 + 1 + 2 + 1 + 12 = 19 bytes.
    std::string bytes = user + '\0' + password + '\0' + std::string(12, '\0');
    // Base64 turns each three bytes, or the rest of them, into four characters: 19 bytes give 21 /
    // 3 * 4 = 28. One more is for the zero byte that EVP_EncodeBlock writes at the end.
    std::string packed((bytes.size() + 2) / 3 * 4 + 1, '\0');
    EVP_EncodeBlock(reinterpret_cast<unsigned char*>(packed.data()),
        reinterpret_cast<const unsigned char*>(bytes.data()), static_cast<int>(bytes.size()));
    // Nobody reads bytes again, so a plain clearing could be optimised away. This one is not.
    explicit_bzero(bytes.data(), bytes.size());
    return text::newTextFromString(packed.c_str(), 2);
}

bool askServerCredentials(HostText server, HostText, HostText* packed)
{
    const std::string place = toUTF8(server);
    const auto user = person().answerQuestion({"Log In", "Your user name for " + place, "", false});
    // Asked only when there is a user name. Giving up either question ends with a null in packed
    // and false as the result, so packed is set in any case.
    const auto password = user
        ? person().answerQuestion({"Log In", "Your password for " + place, "", true})
        : std::nullopt;
    *packed = password ? packLogin(*user, *password) : nullptr;
    return password.has_value();
}

}

void setDistributionEntries(TableBuilder<SOAPTable>& table)
{
    table.set(SOAP.runDistributionWizard, runDistributionWizard);
    table.set(SOAP.runDistributionDialog, runInvitationDialog);
    table.set(SOAP.getHostDisplayName, [](HostText) -> HostText { return nullptr; });
}

void installReviewTable()
{
    // Nobody reviews documents here, so no review stands in the way.
    TableBuilder<COMMENTSTable> comments{0x10000};
    comments.set(COMMENTS.askServerCredentials, askServerCredentials);
    // This check and the next answer true whatever document and mode they are asked about.
    comments.set(COMMENTS.checkDocMode, [](ViewDoc, std::int32_t, bool) { return true; });
    comments.set(
        COMMENTS.checkDocumentForWorkflow, [](ViewDoc, std::int32_t, bool) { return true; });
}

}
