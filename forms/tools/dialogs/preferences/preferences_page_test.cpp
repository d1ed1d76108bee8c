/*
 * Opens the preferences dialog, works its forms page as a person would and looks at the
 * preferences afterwards. The cases cover what OK and Cancel store, what must stay unwritten, a
 * forced message bar, the switches behind each mode of auto-complete, and the list of entries.
 * Steps for a dialog are queued before the click that opens it, also for a dialog opened from the
 * page.
 */
#include "forms/document/scripts/objects/script_members.h"
#include "forms/fields/autofill/auto_fill.h"
#include "forms/fields/autofill/engine/interface.h"
#include "forms/host/preferences/forms_preferences.h"
#include "pellumo/api/pelu_view_user_interface.h"
#include "pellumo/testing/replaced.h"
#include "pellumo/ui/testing.h"

using namespace pellumo::ui;
using testing::HasSubstr;

namespace {

struct PreferencesPage : DialogTest {
    void onPage(std::function<void()> steps)
    {
        // Handed over before the command, which opens the dialog that uses them.
        inNextDialog(std::move(steps));
        chooseCommand("Preferences");
    }
    // The six switches of auto-complete.
    static std::string switches()
    {
        std::string all;
        // The place of a digit is the id of its preference, so the first digit is id 0.
        for (int id = 0; id <= 5; ++id)
            all += GetFormsBoolPreference(FormsPreference{id}) ? '1' : '0';
        return all;
    }
    // Each value goes under a field name of its own, such as fieldAnn, within one form. Closing
    // the form is what hands them over.
    static void remember(std::initializer_list<const char*> values)
    {
        InitAutoFill();
        AFFormHandle form{};
        AFOpenForm(form);
        for (const char* value : values)
            AFAddField(form, std::string{"field"} + value, value);
        AFCloseForm(form, true);
    }
};

}

TEST_F(PreferencesPage, KeepsWhatAnotherProgramHasSetMeanwhile)
{
    onPage([&] {
        // Set behind the page's back, after its boxes were filled. The box still shows true, as it
        // did at first, so OK must not write that over the false.
        SetFormsBoolPreference(FormsPreference::FocusRect, false);
        setItem("oflw", "off");
        clickItem("OK");
    });
    EXPECT_FALSE(GetFormsBoolPreference(FormsPreference::FocusRect));
    EXPECT_FALSE(GetFormsBoolPreference(FormsPreference::RuntimeShowOverflow));
    SetFormsBoolPreference(FormsPreference::FocusRect, true);
    SetFormsBoolPreference(FormsPreference::RuntimeShowOverflow, true);
}

TEST_F(PreferencesPage, OnlyOKStoresWhatWasSet)
{
    // Cancel goes first, while the preferences still have the values that it must leave alone.
    for (const bool confirms : {false, true}) {
        onPage([&] {
            for (const char* box : {"auto", "tabo", "focs", "bgcr", "oflw", "appr"})
                setItem(box, "off");
            setItem("fdmb", "on");
            setItem("col1", "#00ff00");
            clickItem(confirms ? "OK" : "Cancel");
        });
        EXPECT_EQ(GetAppCalculate(), !confirms);
        // The ids of the five boxes that only show a preference.
        for (const int id : {7, 8, 9, 15, 25})
            EXPECT_EQ(GetFormsBoolPreference(FormsPreference{id}), !confirms) << id;
        EXPECT_EQ(GetFormsBoolPreference(FormsPreference::HideDocumentMessageBar), confirms);
    }
    // Green has 0 for red and one for green; blue is left out and so is 0. The second colour was
    // not touched and is still red.
    EXPECT_EQ(GetFormsColorPreference(FormsColorPreference::RuntimeBGIdleColor),
        (ColorSpec{ColorSpec::rgb, {0, fixedOne}}));
    EXPECT_EQ(GetFormsColorPreference(FormsColorPreference::RequiredFieldHLColor),
        (ColorSpec{ColorSpec::rgb, {fixedOne}}));
    // Calculation was turned off by the confirmed round, so it is turned on again here.
    SetAppCalculate(true);
}

TEST_F(PreferencesPage, WhatStaysIsNotSetAnew)
{
    // Reads the key with both defaults. A stored value comes back the same twice, while a missing
    // one gives back each default, and these differ.
    const auto isStored = [](const char* key) {
        return PeluView.getBoolPref("FormsPrefs", key, true)
            == PeluView.getBoolPref("FormsPrefs", key, false);
    };
    constexpr const char* switches[] = {"RuntimeHighlight", "RecordNewEntries", "ShowDropDown"};
    constexpr const char* colors[] = {"RuntimeBGIdleColor", "RequiredFieldHLColor"};
    // Takes the keys out, so that any write by the page would show.
    for (const char* key : switches)
        PeluViewUserInterface.setStringPref("FormsPrefs", key, nullptr);
    for (const char* key : colors)
        PeluViewUserInterface.setStringPref("FormsPrefs", key, nullptr);
    onPage([] {
        setItem("tabo", "off");
        clickItem("OK");
    });
    // The one box that was changed is written. The switches and colours that kept their value are
    // not, though the page showed them.
    EXPECT_TRUE(isStored("AutoCorrectTabOrder"));
    for (const char* key : switches)
        EXPECT_FALSE(isStored(key)) << key;
    for (const char* key : colors)
        EXPECT_EQ(PeluView.getPrefTable("FormsPrefs", key), nullptr) << key;
}

TEST_F(PreferencesPage, AForcedMessageBarCannotBeHidden)
{
    SetFormsBoolPreference(FormsPreference::HideDocumentMessageBar, true);
    // Stands in for the host's answer as long as this object lives, which covers both opening the
    // page and OK.
    const pellumo::Replaced forced{PeluViewUserInterface.isMessageBarForced, [] { return true; }};
    onPage([] {
        EXPECT_FALSE(findControl("fdmb").isEnabled());
        clickItem("OK");
    });
    // The box was off because the bar is forced, and OK stores that over the true set above.
    EXPECT_FALSE(GetFormsBoolPreference(FormsPreference::HideDocumentMessageBar));
}

TEST_F(PreferencesPage, AModeOfAutoCompleteIsSeveralSwitches)
{
    std::string former = "Off";
    // The fifth digit is on only in Advanced. The last one stays on after Off, and the fourth, for
    // numbers, goes with Off and does not come back with Basic.
    for (const auto& step : {std::pair{"Advanced", "111111"}, {"Basic", "111101"},
             {"Off", "000001"}, {"Basic", "111001"}}) {
        onPage([&] {
            // Expects the mode of the round before and puts the new one in its place, so the next
            // line already sees the mode of this round.
            EXPECT_EQ(valueOf("acpu"), std::exchange(former, step.first));
            if (former == "Advanced") {
                // On the way to Advanced the box is ticked, then turned off by Off. The fourth
                // digit of 111111 shows that the tick came back.
                setItem("acpu", "Basic");
                setItem("acc4", "on");
                setItem("acpu", "Off");
                EXPECT_FALSE(findControl("acc4").isEnabled());
            }
            setItem("acpu", step.first);
            clickItem("OK");
        });
        EXPECT_EQ(switches(), step.second) << step.first;
    }

    SetFormsBoolPreference(FormsPreference::StoreNumericEntries, true);
    PeluViewUserInterface.setBoolPref("FeatureLockdown", "AutoFill", false);
    // The page is confirmed with its controls locked. The digits must be those of the last round
    // with only the fourth set, as done above.
    onPage([] {
        for (const char* id : {"acpu", "acc4", "acb1"})
            EXPECT_FALSE(findControl(id).isEnabled()) << id;
        clickItem("OK");
    });
    EXPECT_EQ(switches(), "111101");
    // Unlocked again, since the lock is a preference and would outlast this case.
    PeluViewUserInterface.setBoolPref("FeatureLockdown", "AutoFill", true);
}

TEST_F(PreferencesPage, EntriesAreRemovedInAListThatKeepsALeastSize)
{
    // The third value has an ampersand and a tab, which a list may show differently. It can be
    // removed only by the value as it was remembered.
    remember({"Ann", "Bob", "R&D\tŁódź", "Zoë"});
    // Answers both questions with 1, the answer that askToRemove takes as consent.
    person().answerAlert = [](const Alert&) { return AlertAnswer{1, false}; };
    onPage([&] {
        inNextDialog([] {
            // Ann is selected from the start, so with the third entry added Delete removes two,
            // and Bob and Zoë stay.
            setItem("list:#3", "on");
            clickItem("Delete");
            EXPECT_THAT(describeWindows(), HasSubstr("Entries\t\n  Bob\n  Zoë\n"));

            // Exactly the least size, which is still accepted.
            resizeWindow(300, 200);
            const DeviceRect small = findControl("list").frame;
            // Each of the two is short by one in one direction, and each time the window has to
            // return to 300 by 200.
            resizeWindow(299, 500);
            resizeWindow(500, 199);
            EXPECT_EQ(findControl("list").window()->frame.bottom
                    - findControl("list").window()->frame.top,
                200);
            // 10 wider and 20 higher than the least size. The edges of the list move by just that,
            // so the refused sizes have left no trace.
            resizeWindow(310, 220);
            EXPECT_EQ(findControl("list").frame.right, small.right + 10);
            EXPECT_EQ(findControl("list").frame.bottom, small.bottom + 20);

            clickItem("Clear");
            EXPECT_FALSE(findControl("Clear").isEnabled());
        });
        clickItem("acb1");
        EXPECT_FALSE(findControl("acb1").isEnabled());
        // Nothing is done in this dialog; it only has to open and close from the page.
        inNextDialog([] {});
        clickItem("mbcp");
    });
    EXPECT_FALSE(HasAutoFillEntries());
}
