/*
 * Shows a modal warning with an icon, a message and a link, and returns when it is dismissed. The
 * texts and the icon are set in initItems; the link is handled in notify, which opens a web page
 * and doesn't end the dialog.
 */
#include "forms/host/dialogkit/dialog.h"
#include "forms/host/dialogkit/icon_items.h"
#include "forms/host/dialogkit/item_helpers.h"
#include "forms/host/resources/resource_images.h"
#include "forms/host/resources/ui_string_ids.h"
#include "pellumo/api/web_link_priv.h"

namespace {

constexpr const char* serverFormsPage = "https://www.example.com/forms/server";

// Why the fields of a form that a forms server has made can't be changed.
class kwtCirrovaneWarningDialog : public CPeluKWTDialog {
private:
    void initItems() override
    {
        SetDialogTextFromResource(dialog(), IDS_PRODUCT_NAME_PELLUMO);
        icon_.init(item("wnic"_id), GetResourceImage("QV_Alert_Xl_N.png"), false);
        SetItemTextFromResource(item("msg1"_id), IDS_CREATE_FORM_ERR_CANNOT_EDIT_XFA_FORM);
        UITCORE.activateItem(item(okItemId), true);
        UITCORE.relayoutView(UITCORE.getDialogRootView(dialog()));
    }

    void notify(Notifier notifier) override
    {
        // Everything but a change of the link item by the person goes to the base class. The page
        // is opened through an optional host table, so without that table a click on the link does
        // nothing.
        if (!UITCORE.isNotifierType(notifier, userChangedNotifier)
            || UITCORE.getItemId(UITCORE.getNotifierItem(notifier)) != "lnk1"_id)
            CPeluKWTDialog::notify(notifier);
        else if (WebLinkPriv)
            WebLinkPriv.openURL(nullptr, serverFormsPage, 0, nullptr);
    }

    bool onOK() override { return true; }
    void onDestroy() override { }

    CUITIconItem icon_;
};

}

void ShowCirrovaneFormwrightWarning()
{
    constexpr std::uint32_t dialogId = 9100;
    kwtCirrovaneWarningDialog{}.runModal(dialogId);
}
