#pragma once

#include "forms/util/values/color_spec.h"

#include <string>

// What the user has set for forms, or what something else has set in its place for this run.

enum class PreferenceLasts { forGood, forThisRun };

enum class FormsColorPreference {
    RuntimeBGIdleColor = 10,
    RuntimeBGFocusColor = 11,
    RuntimeBorderIdleColor = 12,
    RuntimeBorderFocusColor = 13,
    RuntimeBorderRolloverColor = 14,
    RequiredFieldHLColor = 18,
};
ColorSpec GetFormsColorPreference(FormsColorPreference id);
void SetFormsColorPreference(FormsColorPreference id, const ColorSpec& color,
    PreferenceLasts lasts = PreferenceLasts::forGood);

// The documents exported last, joined by "$$$"; empty when there are none.
std::string GetLastExportedDocs();
void SetLastExportedDocs(const std::string& documents);

// By what the exports of before are known that nobody has changed since; each has a line.
std::string GetExportDigests();
void SetExportDigests(const std::string& digests);

enum class FormsPreference {
    InlineAutoComplete = 0,
    RecordNewEntries = 1,
    ShowDropDown = 2,
    StoreNumericEntries = 3,
    AutoCompleteOnTab = 4,
    UserAskedToEnableAutoComplete = 5,
    AutoFillIsLocked = 6, // by the administrator
    RuntimeShowOverflow = 7,
    FocusRect = 8,
    RuntimeHighlight = 9,
    ShowFieldAppearanceWhileAuthoring = 15,
    ImportLastExportedDocs = 17,
    HideDocumentMessageBar = 19,
    EditInFormwright = 21,
    DontShowCreateFormInfo = 22,
    KeepToolSelected = 23,
    ExpandTools = 24,
    AutoCorrectTabOrder = 25,
};
bool GetFormsBoolPreference(FormsPreference id);
void SetFormsBoolPreference(
    FormsPreference id, bool on, PreferenceLasts lasts = PreferenceLasts::forGood);
