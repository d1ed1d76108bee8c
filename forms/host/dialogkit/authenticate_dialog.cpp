#include "forms/host/dialogkit/authenticate_dialog.h"

#include "forms/host/dialogkit/item_helpers.h"
#include "pellumo/api/as_extra.h"

CAuthenticateDialog::~CAuthenticateDialog()
{
    if (password_.handle())
        ASExtra.makeTextEmpty(password_.handle());
}

void CAuthenticateDialog::setServerAndRealm(const CAS::Text& server, const CAS::Text& realm)
{
    server_ = server;
    realm_ = realm;
}

ItemId CAuthenticateDialog::runModal()
{
    return CPeluKWTDialog::runModal(8800);
}

void CAuthenticateDialog::getCredentials(char** user, char** password) const
{
    if (user && password)
        tryHost([&] {
            HostMemory<char> name{ASExtra.getTextString(userName_.handle(), CAS::unicodeUTF8)};
            *password = ASExtra.getTextString(password_.handle(), CAS::unicodeUTF8);
            *user = name.release();
        });
}

void CAuthenticateDialog::initItems()
{
    if (!label_.isEmpty())
        fitLabel();
    SetItemTextFromText(item("svr "_id), server_.handle());
    SetItemTextFromText(item("rlm "_id), realm_.handle());
    UITCORE.setItemVisible(item("cach"_id), offerRemember);
    if (!offerRemember)
        move({okItemId, cancelItemId}, 0,
            UITCORE.getItemBounds(item("pswd"_id)).bottom
                - UITCORE.getItemBounds(item("cach"_id)).bottom);
}

void CAuthenticateDialog::fitLabel()
{
    const DialogItem label = item("rsrc"_id);
    KWTRect bounds = UITCORE.getItemBounds(label);
    const std::int32_t excess
        = UITCORE.measureText(label, std::u16string{label_.units()}.c_str(), 0).x
        - (bounds.right - bounds.left);
    if (excess > 0) {
        bounds.right = static_cast<std::int16_t>(bounds.right + excess);
        UITCORE.setItemBounds(label, bounds);
        move({okItemId, cancelItemId, "svr "_id, "rlm "_id, "unam"_id, "pswd"_id, "cach"_id},
            excess, 0);
    }
    SetItemTextFromText(label, label_.handle());
}

// The dialog's lower right corner goes with them.
void CAuthenticateDialog::move(
    std::initializer_list<ItemId> ids, std::int32_t right, std::int32_t down)
{
    const auto shift = [&](std::int16_t& x, std::int16_t& y) {
        x = static_cast<std::int16_t>(x + right);
        y = static_cast<std::int16_t>(y + down);
    };
    for (const ItemId id : ids) {
        KWTRect bounds = UITCORE.getItemBounds(item(id));
        shift(bounds.left, bounds.top);
        shift(bounds.right, bounds.bottom);
        UITCORE.setItemBounds(item(id), bounds);
    }
    KWTRect frame = UITCORE.getDialogBounds(dialog());
    shift(frame.right, frame.bottom);
    UITCORE.setDialogBounds(dialog(), frame);
}

void CAuthenticateDialog::apply()
{
    userName_ = GetItemText(item("unam"_id));
    password_ = GetItemText(item("pswd"_id));
    remember = offerRemember && UITCORE.getItemBooleanValue(item("cach"_id));
}
