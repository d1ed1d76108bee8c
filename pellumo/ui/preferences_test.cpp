/*
 * Checks that preferences come back as they were set after a save and a reload, and that changes
 * several programs make to one table are merged and not overwritten. There is no second program: a
 * test saves a state of the file, moves it aside, and renames it into place when the other program
 * is to have written. Getters answer from memory, so reloadPreferences has to come between a save
 * and a check of what the file holds.
 */
#include "pellumo/ui/preferences.h"

#include "pellumo/support/support.h"
#include "pellumo/testing/host_test.h"
#include "pellumo/text/cab_record.h"
#include "pellumo/ui/ui.h"
#include "pellumo/ui/utf8.h"
#include "pellumo/view/view.h"
#include "system/folders.h"

#include <chrono>
#include <cstring>
#include <set>
#include <thread>

namespace pellumo::ui {
namespace {

using PreferencesTest = HostTest;

// Copies just the bytes of the view and adds no terminator. The caller includes the zeros by which
// setStringPref finds the end: one after a plain string, a zero unit after a marked one.
char* allocated(std::string_view bytes)
{
    void* copy = support::allocMemory(bytes.size());
    return static_cast<char*>(std::memcpy(copy, bytes.data(), bytes.size()));
}

TEST_F(PreferencesTest, SurviveARestart)
{
    using namespace std::string_view_literals;
    // Six bytes: the mark, one unit for A and the zero unit. markedSize starts at 2, steps over 00
    // 41 to 4, finds two zeros there and returns 6, where strlen would stop at 2.
    const std::string_view wide = "\xFE\xFF\0A\0\0"sv; // UTF-16, with zeros inside
    HostCab colors = text::newCab();
    text::putCabDouble(colors, "red", 0.5);
    PeluViewUserInterface.setPrefTable("FormsPrefs", "Colors", colors);
    PeluViewUserInterface.setStringPref("FormsPrefs", "Name", allocated("Zoë\0"sv));
    PeluViewUserInterface.setStringPref("FormsPrefs", "Wide", allocated(wide));
    setAlertChoice("Forms:Do not ask", 1);

    savePreferences();
    reloadPreferences();
    // getPrefTable returns a duplicate, so the test destroys it, unlike the section it handed to
    // setPrefTable.
    HostCab read = getPrefTable("FormsPrefs", "Colors");
    ASSERT_TRUE(read);
    EXPECT_EQ(text::getCabDouble(read, "red", 0), 0.5);
    text::destroyCab(read);
    // The key exists but holds a string, and only a cabinet counts as a section.
    EXPECT_EQ(getPrefTable("FormsPrefs", "Name"), nullptr) << "no section";
    for (const auto& [key, expected] : {std::pair{"Name", "Zoë\0"sv}, std::pair{"Wide", wide}}) {
        char* value = getStringPref("FormsPrefs", key);
        ASSERT_TRUE(value) << key;
        // The sizes include the closing zeros, so a lost terminator fails as well.
        EXPECT_EQ(std::memcmp(value, expected.data(), expected.size()), 0) << key;
        support::freeMemory(value);
    }
    EXPECT_EQ(getAlertChoice("Forms:Do not ask"), 1);
    EXPECT_EQ(getAlertChoice("another"), 0);
    EXPECT_TRUE(getBoolPref("FormsPrefs", "not stored", true));

    PeluViewUserInterface.setStringPref("FormsPrefs", "Name", nullptr);
    EXPECT_EQ(getStringPref("FormsPrefs", "Name"), nullptr);
}

TEST_F(PreferencesTest, ProgramsThatRunAtOnceKeepWhatEachWasTold)
{
    const auto folder = os::preferencesFolder() / "pellumo";
    const auto file = folder / "Both.preferences", first = folder / "first",
               other = folder / "other";
    // Reads a copy of the section, adds one key and sets the whole section again, as a program
    // does that knows only what it has read.
    const auto setInSection = [](const char* key) {
        HostCab section = getPrefTable("Both", "Section");
        section = section ? section : text::newCab();
        text::putCabBool(section, key, true);
        setPrefTable("Both", "Section", section);
    };
    setBoolPref("Both", "gone", true);
    setBoolPref("Both", "back", true);
    setInSection("old");
    savePreferences();
    // The state both programs start from: "gone" and "back" are true and the section holds "old".
    std::filesystem::copy_file(file, first);
    setBoolPref("Both", "theirs", true);
    setBoolPref("Both", "back", false);
    setInSection("theirs");
    savePreferences();
    std::filesystem::rename(file, other);

    std::filesystem::rename(first, file);
    reloadPreferences();
    // This read also loads the table, since reloadPreferences only forgets it. It must happen
    // before the other file is moved in, or there would be no older state to compare with.
    EXPECT_FALSE(getBoolPref("Both", "theirs", false));
    std::filesystem::rename(other, file);
    setBoolPref("Both", "ours", true);
    // It was true already when read, so comparing values would show no change. setValueOf takes
    // the key out of the stored copy, which makes it count against the false in the file.
    setBoolPref("Both", "back", true);
    setBoolPref("Both", "gone", false);
    // The set before this took "gone" out of the stored copy. removeValueOf puts it back there, as
    // a key missing from both copies would not show as removed.
    setStringPref("Both", "gone", nullptr);
    setInSection("ours");
    savePreferences();
    reloadPreferences();
    EXPECT_TRUE(getBoolPref("Both", "theirs", false) && getBoolPref("Both", "ours", false));
    EXPECT_FALSE(getBoolPref("Both", "gone", false));
    EXPECT_TRUE(getBoolPref("Both", "back", false)) << "who sets it last decides";
    HostCab section = getPrefTable("Both", "Section");
    // The keys are "old", "theirs" and "ours": sections are merged key by key.
    EXPECT_EQ(text::getCabKeyCount(section), 3);
    text::destroyCab(section);
}

TEST_F(PreferencesTest, WhatAnotherWindowSetsCountsHereAsWell)
{
    const auto file = os::preferencesFolder() / "pellumo" / "Follow.preferences",
               theirs = file.parent_path() / "theirs";
    const auto setInSection = [](CabCabinet section, const char* key, int value) {
        text::putCabInt(section.get(), key, value);
        setPrefTable("Follow", "Section", section.release());
    };
    const auto valueInSection = [](const char* key) {
        return text::getCabInt(CabCabinet{getPrefTable("Follow", "Section")}.get(), key, 0);
    };
    setBoolPref("Follow", "on", true);
    setInSection(CabCabinet{text::newCab()}, "theirs", 1);
    savePreferences();
    std::filesystem::copy_file(file, theirs);
    setBoolPref("Follow", "on", false);
    setInSection(CabCabinet{text::newCab()}, "ours", 1);
    savePreferences();
    // A copy that holds only "ours", read before the file changes. What is set from it later is
    // compared with this state.
    CabCabinet known{getPrefTable("Follow", "Section")};
    std::filesystem::rename(theirs, file);
    // followFile looks at the file at most every 500 ms, so a shorter wait could still show the
    // old values.
    std::this_thread::sleep_for(std::chrono::milliseconds{600});
    EXPECT_TRUE(getBoolPref("Follow", "on", false));
    // The section now holds "theirs", the former one "ours", and the one being set "ours" and
    // "new". Only "new" differs from the former, so it alone is added, and "ours" does not return.
    setInSection(std::move(known), "new", 1);
    EXPECT_EQ(valueInSection("theirs") + valueInSection("new"), 2)
        << "who has read a section before keeps what they have set";
    EXPECT_EQ(valueInSection("ours"), 0);
}

TEST_F(PreferencesTest, ListsOfProgramsThatRunAtOnceGrowTogether)
{
    using Items = std::set<int>;
    const auto file = os::preferencesFolder() / "pellumo" / "Lists.preferences",
               first = file.parent_path() / "first", other = file.parent_path() / "other";
    const auto setItems = [](const Items& items) {
        HostCab section = text::newCab(), list = text::newCab();
        for (const int item : items)
            text::putCabInt(list, nullptr, item);
        text::putCabCab(section, "List", list);
        setPrefTable("Lists", "Section", section);
        savePreferences();
    };
    const auto getItems = [] {
        reloadPreferences();
        const CabCabinet section{getPrefTable("Lists", "Section")};
        Items items;
        // Gaps between the keys do no harm, but 0 stands for a missing entry, so no item may be 0.
        for (int key = 0; key < 9; ++key)
            if (int item = text::getCabInt(
                    text::getCabCab(section.get(), "List"), std::to_string(key).c_str(), 0))
                items.insert(item);
        return items;
    };
    // Makes a file for the first round to copy, and gives each round a value that shows the
    // starting state was loaded.
    setBoolPref("Lists", "any", true);
    savePreferences();
    for (const auto& [theirs, ours, expected] : {
             // The second round starts from the {1, 2} that the first one left. Theirs adds 3,
             // ours drops 1 and adds 4, which gives {2, 3, 4}.
             std::tuple{Items{1}, Items{2}, Items{1, 2}}, // each the first of its list
             std::tuple{Items{1, 2, 3}, Items{2, 4}, Items{2, 3, 4}}, // without 1
         }) {
        // copy_file fails when its target exists. Both side files have been renamed away again by
        // the end of a round.
        std::filesystem::copy_file(file, first);
        setItems(theirs);
        std::filesystem::rename(file, other);
        std::filesystem::rename(first, file);
        reloadPreferences();
        EXPECT_TRUE(getBoolPref("Lists", "any", false));
        std::filesystem::rename(other, file);
        setItems(ours);
        EXPECT_EQ(getItems(), expected);
    }
}

TEST_F(PreferencesTest, ADamagedFileCountsAsEmpty)
{
    setAlertChoice("key", 1);
    PeluViewUserInterface.commitPrefTable("AlertChoices");
    const auto file = os::preferencesFolder() / "pellumo" / "AlertChoices.preferences";
    ASSERT_TRUE(std::filesystem::exists(file));
    // Half a cabinet can't be read, and readTable then starts from an empty one, so the choice
    // reads as its default 0.
    std::filesystem::resize_file(file, std::filesystem::file_size(file) / 2);
    reloadPreferences();
    EXPECT_EQ(getAlertChoice("key"), 0);
}

}
}
