#include "forms/document/workflow/manager/dialogs/choose_secure_id.h"

#include "forms/document/workflow/doc_form_state.h"
#include "forms/host/dialogkit/dialog.h"
#include "forms/host/dialogkit/item_helpers.h"
#include "forms/host/resources/ui_string_ids.h"
#include "forms/host/resources/ui_strings.h"
#include "forms/host/script_engine/ces.h"
#include "forms/util/screen/alerts.h"
#include "pellumo/api/as_extra.h"

namespace {

class CKWTChooseSecureID : public CPeluKWTDialog {
public:
    CKWTChooseSecureID(ViewDoc parent, const CAS::Cab& identities, bool toEncrypt)
        : CPeluKWTDialog(parent)
        , identities_(identities)
        , encrypts_(toEncrypt)
    {
    }

    std::int32_t selectedIndex = -1;

private:
    void initItems() override
    {
        CAS::Text explanation;
        LoadUIStringByKey(encrypts_ ? "$$$/Dialogs/DistFormPanel_ChooseSecureID/EncryptInfo"
                                    : "$$$/Dialogs/DistFormPanel_ChooseSecureID/CertifyInfo",
            explanation.handle());
        SetItemTextFromText(item("info"_id), explanation.handle());
        // What can't be read ends the list.
        try {
            for (std::int32_t i = 0; i < identities_.numKeys(); ++i)
                addIdentity(i);
        } catch (const CES::Val&) {
        }
    }

    // Identities that show the same name stand there once.
    void addIdentity(std::int32_t index)
    {
        const auto object = static_cast<ScriptObject>(
            ASExtra.getCabPointer(identities_.handle(), CAS::CabKey{index}.text(), "ESObject"));
        const CES::Val identity = CES::Val::fromObjectHandle(object);
        const CES::Val subject = identity.prop("subjectDN").get();
        if (identity.prop("issuerDN").get().typeCode() == ScriptType::undefined)
            return;
        std::string shown = subject.prop("cn").get().toStdString();
        if (const std::string email = subject.prop("e").get().toStdString(); !email.empty())
            shown += " <" + email + "> ";
        CAS::Text text = CAS::Text::fromUTF8(shown);
        const DialogItem list = item("list"_id);
        if (!UITCORE.findEntryByText(list, CopyTextObjectToHostString(text.handle()).c_str()))
            UITCORE.setEntryId(AddListEntry(list, text.handle()), index);
    }

    bool validate() override
    {
        const ListEntry chosen = GetSelectedListEntry(item("list"_id));
        if (chosen)
            selectedIndex = static_cast<std::int32_t>(UITCORE.getEntryId(chosen));
        else
            ShowAlertByCode(parentWindow, IDS_DIST_FORM_SECURE_CHOOSE_DIGITAL_ID_ERR);
        return chosen;
    }

    void onDestroy() override { }

    const CAS::Cab identities_;
    const bool encrypts_;
};

}

std::int32_t ChooseSecureID(const DocFormState& form, const CAS::Cab& identities, bool toEncrypt)
{
    constexpr std::uint32_t dialogId = 8150;
    if (identities.numKeys() == 0)
        return -1;
    CKWTChooseSecureID dialog{form.getViewDoc(), identities, toEncrypt};
    return dialog.runModal(dialogId) == okItemId ? dialog.selectedIndex : -1;
}
