#include "pellumo/ui/distribution_wizard.h"

#include "pellumo/api/comments.h"
#include "pellumo/api/forms_private.h"
#include "pellumo/core/atoms.h"
#include "pellumo/model/model.h"
#include "pellumo/support/path_record.h"
#include "pellumo/support/support.h"
#include "pellumo/text/cab_record.h"
#include "pellumo/ui/dialog/dialog.h"
#include "pellumo/ui/dialogs.h"
#include "pellumo/ui/identity.h"
#include "pellumo/ui/ui.h"
#include "pellumo/ui/utf8.h"
#include "pellumo/view/call_out.h"
#include "pellumo/view/view.h"

#include <filesystem>

#define PELU_TABLE_TYPE COMMENTSTable
#define PELU_ENTRIES "pellumo/api/entries/COMMENTS.def"
#include "pellumo/core/table_builder.inc"

namespace pellumo::ui {
namespace {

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
    const PDDoc document = view::getPDFDocument(view::getActiveViewDoc());
    const HostFile file = document ? model::getDocFile(document) : nullptr;
    if (!file)
        return {};
    const Path path = support::getFilePath(file);
    const std::filesystem::path form = path->file;
    support::releasePath(nullptr, path);
    return form;
}

void put(HostCab settings, const char* key, const std::string& value)
{
    if (!value.empty())
        text::putCabText(settings, key, text::newTextFromString(value.c_str(), 2));
}

// What the plug-in says of the form: 0 refused, 1 prepared, 2 without fields.
std::int32_t prepare(const std::filesystem::path& form)
{
    const HostTable table = acquireHostTable(internAtom(FormsPrivate.name), 0x10000);
    const CabText path{text::newTextFromString(form.c_str(), 2)};
    const auto routine = reinterpret_cast<std::int32_t (*)(HostText, HostText)>(table[18]);
    return view::callOut([&] { return routine(path.get(), nullptr); });
}

class Wizard {
public:
    explicit Wizard(const std::filesystem::path& form)
        : dialog_{openDialog(nullptr, "distribution")}
    {
        const std::string name = form.filename();
        item("file"_id).setText(widen("Form: " + name));
        item("name"_id).setText(widen(getIdentity(fullName)));
        item("mail"_id).setText(widen(getIdentity(emailAddress)));
        item("subj"_id).setText(widen("Please fill in: " + form.stem().string()));
        item("mess"_id).setText(
            u"Please open the attached form, fill it in and click Submit Form.");
    }
    ~Wizard() { dialog_->destroy(); }

    // Without the author's address no response would arrive.
    bool run()
    {
        while (runModal(*dialog_) == okItemId) {
            if (valueOf("mail"_id).find('@') != std::string::npos)
                return true;
            item("prob"_id).setText(u"Enter your email address. All responses go there.");
        }
        return false;
    }

    void fillIn(HostCab settings)
    {
        constexpr std::int32_t byMail = 1, onlySave = 3;
        setIdentity(fullName, valueOf("name"_id));
        setIdentity(emailAddress, valueOf("mail"_id));
        put(settings, "invitees", valueOf("to"_id));
        put(settings, "subject", valueOf("subj"_id));
        put(settings, "body", valueOf("mess"_id));
        text::putCabInt(
            settings, "distributionMethod", item("save"_id).isMarked() ? onlySave : byMail);
    }

private:
    Control& item(ItemId id) { return *dialog_->root->find(id); }
    std::string valueOf(ItemId id) { return narrow(item(id).text()); }

    std::shared_ptr<DialogRecord> dialog_;
};

std::int32_t runDistributionWizard(HostCab settings)
{
    const std::filesystem::path form = chooseForm(settings);
    if (form.empty())
        return cancelled;
    Wizard wizard{form};
    if (!wizard.run())
        return cancelled;
    wizard.fillIn(settings);
    put(settings, "dataSetPath", form.parent_path() / (form.stem().string() + "_responses.pdf"));
    const std::int32_t prepared = prepare(form);
    return prepared == 2 ? detectFields : prepared == 1 ? distribute : cancelled;
}

std::int32_t runInvitationDialog(HostCab settings)
{
    const std::shared_ptr<DialogRecord> dialog = openDialog(nullptr, "invitation");
    const auto item = [&](ItemId id) -> Control& { return *dialog->root->find(id); };
    item("subj"_id).setText(widen(toUTF8(text::getCabText(settings, "subject"))));
    item("mess"_id).setText(widen(toUTF8(text::getCabText(settings, "body"))));
    const bool isSent = runModal(*dialog) == okItemId;
    for (const auto& [key, id] : {std::pair{"invitees", "to"_id}, std::pair{"subject", "subj"_id},
             std::pair{"body", "mess"_id}})
        text::putCabText(
            settings, key, text::newTextFromString(narrow(item(id).text()).c_str(), 2));
    dialog->destroy();
    return isSent;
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
    comments.set(COMMENTS.checkDocMode, [](ViewDoc, std::int32_t, bool) { return true; });
    comments.set(
        COMMENTS.checkDocumentForWorkflow, [](ViewDoc, std::int32_t, bool) { return true; });
}

}
