/*
 * Checks title, icon, message and result of the alert from inside the open dialog.
 */
#include "forms/document/xfa_scripts/security/security_alert.h"

#include "forms/host/resources/ui_string_ids.h"
#include "pellumo/ui/testing.h"

namespace {

using namespace pellumo::ui;
using SecurityAlert = DialogTest;

TEST_F(SecurityAlert, ShowsTheOutcomeUntilItIsClosed)
{
    // Has to be set up first, since the call below returns only when the dialog has closed.
    inNextDialog([] {
        EXPECT_THAT(describeWindows(), testing::StartsWith("XML Signature"));
        EXPECT_EQ(valueOf("icon"), "A_SecurityValid_32x32_N.png");
        EXPECT_THAT(describeWindows(), testing::HasSubstr("The data was signed."));
        clickItem("OK");
    });
    EXPECT_TRUE(ShowSecurityInfoAlert(
        IDS_SIGNATURE_DIALOGTITLE, IDS_SIGNATURE_SIGN_SUCCESS, "A_SecurityValid_32x32_N.png"));

    for (const char* icon : {"Missing.png", static_cast<const char*>(nullptr)}) {
        // Presses nothing, so the alert closes without OK and the result is false.
        inNextDialog([] { EXPECT_EQ(valueOf("icon"), ""); });
        EXPECT_FALSE(ShowSecurityInfoAlert(
            IDS_ENCRYPTION_DIALOGTITLE, IDS_ENCRYPTION_DECRYPT_FAILURE, icon));
    }
}

}
