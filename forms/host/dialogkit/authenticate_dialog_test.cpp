#include "forms/host/dialogkit/authenticate_dialog.h"

#include "pellumo/ui/testing.h"

using namespace pellumo::ui;
using AuthenticateDialog = DialogTest;

TEST_F(AuthenticateDialog, MakesRoomForALongLabelAndHandsOverWhatWasTyped)
{
    CAuthenticateDialog dialog;
    dialog.setLabel(CAS::Text::fromBytes("The service that this form is connected to:"));
    dialog.offerRemember = true;
    inNextDialog([&] {
        const KWTRect label = UITCORE.getItemBounds(dialog.item("rsrc"_id));
        EXPECT_GT(label.right - label.left, 150);
        EXPECT_LE(label.right, UITCORE.getItemBounds(dialog.item("svr "_id)).left);
        setItem("unam", "ann");
        setItem("pswd", "пароль");
        setItem("cach", "on");
        clickItem("OK");
    });
    ASSERT_EQ(dialog.runModal(), okItemId);
    char *user = nullptr, *password = nullptr;
    dialog.getCredentials(&user, &password);
    EXPECT_STREQ(HostMemory<char>{user}.get(), "ann");
    EXPECT_STREQ(HostMemory<char>{password}.get(), "пароль");
    EXPECT_TRUE(dialog.remember);
}
