/*
 * Checks what the preferences answer when nothing has been stored or set for this run.
 */
#include "forms/host/preferences/forms_preferences.h"

#include "forms/fields/autofill/auto_fill.h"
#include "pellumo/model/testing.h"

using FormsPreferencesTest = pellumo::ModelTest;

TEST_F(FormsPreferencesTest, PreferencesHaveDefaults)
{
    EXPECT_EQ(GetFormsColorPreference(FormsColorPreference::RuntimeBGIdleColor),
        (ColorSpec{ColorSpec::rgb, {0xCCCD, 0xD7D8, fixedOne}}));
    // One switch falls back to on and the next to off, so a constant answer could not pass both.
    EXPECT_TRUE(GetFormsBoolPreference(FormsPreference::RuntimeHighlight));
    EXPECT_FALSE(GetFormsBoolPreference(FormsPreference::InlineAutoComplete, newDocument(0)));
    EXPECT_FALSE(GetFormsBoolPreference(FormsPreference::AutoFillIsLocked));
    EXPECT_EQ(GetLastExportedDocs(), "");
}
