/*
 * Shows a modal box with title, icon and message, and tells whether OK closed it. The overload
 * that takes a message code only looks up the text and passes it to the other, which builds the
 * dialog and runs it.
 */
#include "forms/document/xfa_scripts/security/security_alert.h"

#include "forms/host/dialogkit/dialog.h"
#include "forms/host/dialogkit/icon_items.h"
#include "forms/host/dialogkit/item_helpers.h"
#include "forms/host/resources/resource_context.h"
#include "forms/host/resources/resource_images.h"
#include "forms/host/resources/ui_strings.h"

namespace {

constexpr std::uint32_t alertId = 8600;

class CKWTSecurityInfoAlert final : public CPeluKWTDialog {
public:
    CKWTSecurityInfoAlert(std::uint32_t titleCode, const CAS::Text& message, const char* iconName)
        : titleCode_(static_cast<std::uint16_t>(titleCode))
        , message_(message)
        , iconName_(iconName)
    {
    }

    void initItems() override
    {
        SetDialogTextFromResource(dialog(), titleCode_);
        // A null name, or one that yields no image, leaves the icon item empty; the message is
        // still set.
        if (const HostImage image = iconName_ ? GetResourceImage(iconName_) : nullptr)
            icon_.init(item("icon"_id), image, true);
        SetItemTextFromText(item("msg "_id), message_.handle());
    }
    bool validate() override { return true; }
    void onDestroy() override { }

private:
    std::uint16_t titleCode_;
    // Only a reference, so the text must outlive the dialog. Even the temporary from the overload
    // with a code does, for it lasts until the modal call has returned.
    const CAS::Text& message_;
    const char* iconName_;
    CUITIconItem icon_;
};

}

bool ShowSecurityInfoAlert(std::uint32_t titleCode, std::uint32_t messageCode, const char* iconName)
{
    return ShowSecurityInfoAlert(
        titleCode, MakeUIStringText(static_cast<std::int32_t>(messageCode)), iconName);
}

bool ShowSecurityInfoAlert(std::uint32_t titleCode, const CAS::Text& message, const char* iconName)
{
    CKWTSecurityInfoAlert alert(titleCode, message, iconName);
    const StKWTResourceContext resources;
    return alert.runModal(alertId) == okItemId;
}
