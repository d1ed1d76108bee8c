/*
 * Looks up settings for forms in two layers. Values set for this run live in two maps and hide
 * what the host has stored; below them come the stored values, and then the fallbacks in the
 * tables. Switches are stored as the host's booleans, while colours and strings are stored as
 * binary data under the key "Data". Setting a value for good writes it to the host and drops the
 * one for this run.
 */
#include "forms/host/preferences/forms_preferences.h"

#include "forms/host/values/cab.h"
#include "pellumo/api/pelu_view.h"
#include "pellumo/api/pelu_view_user_interface.h"

#include <algorithm>
#include <cstring>
#include <map>

namespace {

constexpr const char* section = "FormsPrefs";

// A colour has to be listed here to be stored; the key is its name in the host's preferences.
constexpr struct {
    FormsColorPreference id;
    const char* key;
    ColorSpec fallback;
} colors[] = {
    {FormsColorPreference::RuntimeBGIdleColor, "RuntimeBGIdleColor",
        {ColorSpec::rgb, {0xCCCD, 0xD7D8, fixedOne}}},
    {FormsColorPreference::RuntimeBGFocusColor, "RuntimeBGFocusColor",
        {ColorSpec::gray, {fixedOne}}},
    {FormsColorPreference::RuntimeBorderIdleColor, "RuntimeBorderIdleColor",
        {ColorSpec::transparent}},
    {FormsColorPreference::RuntimeBorderFocusColor, "RuntimeBorderFocusColor", {}},
    {FormsColorPreference::RuntimeBorderRolloverColor, "RuntimeBorderRolloverColor", {}},
    {FormsColorPreference::RequiredFieldHLColor, "RequiredFieldHLColor",
        {ColorSpec::rgb, {fixedOne}}},
};

constexpr struct {
    FormsPreference id;
    const char* key;
    bool fallback;
} switches[] = {
    {FormsPreference::InlineAutoComplete, "InlineAutoComplete", false},
    {FormsPreference::RecordNewEntries, "RecordNewEntries", true},
    {FormsPreference::ShowDropDown, "ShowDropDown", true},
    {FormsPreference::StoreNumericEntries, "StoreNumericEntries", false},
    {FormsPreference::AutoCompleteOnTab, "AutoCompleteOnTab", false},
    {FormsPreference::UserAskedToEnableAutoComplete, "UserAskedToEnableAutoComplete", false},
    {FormsPreference::RuntimeShowOverflow, "RuntimeShowOverflow", true},
    {FormsPreference::FocusRect, "FocusRect", true},
    {FormsPreference::RuntimeHighlight, "RuntimeHighlight", true},
    {FormsPreference::ShowFieldAppearanceWhileAuthoring, "ShowFieldAppearanceWhileAuthoring", true},
    {FormsPreference::ImportLastExportedDocs, "ImportLastExportedDocs", false},
    {FormsPreference::HideDocumentMessageBar, "HideDocumentMessageBar", false},
    {FormsPreference::EditInFormwright, "EditInFormwright", false},
    {FormsPreference::DontShowCreateFormInfo, "DontShowCreateFormInfo", false},
    {FormsPreference::KeepToolSelected, "KeepToolSelected", false},
    {FormsPreference::ExpandTools, "ExpandTools", false},
    {FormsPreference::AutoCorrectTabOrder, "AutoCorrectTabOrder", true},
};

// These are lost when the run ends and are not written to the host.
std::map<FormsColorPreference, ColorSpec> colorsOfThisRun;
std::map<FormsPreference, bool> switchesOfThisRun;

std::string storedData(const char* key)
{
    const ASUtil::CMemBlob data
        = CAS::Cab::own(PeluView.getPrefTable(section, key)).getBinary("Data");
    // The length is passed along, so the data may contain zero bytes.
    return {reinterpret_cast<const char*>(data.data()), data.size()};
}

void storeData(const char* key, const std::string& data)
{
    CAS::Cab values;
    values.putBinary("Data", data.data(), data.size());
    PeluViewUserInterface.setPrefTable(section, key, values.release());
}

}

ColorSpec GetFormsColorPreference(FormsColorPreference id)
{
    if (const auto set = colorsOfThisRun.find(id); set != colorsOfThisRun.end())
        return set->second;
    for (const auto& color : colors) {
        if (color.id != id)
            continue;
        ColorSpec stored = color.fallback;
        const std::string data = storedData(color.key);
        // Stored data replaces the fallback byte by byte. No data leaves the fallback whole,
        // shorter data leaves its tail, and longer data is cut at the size of ColorSpec. Since the
        // bytes are the struct's own, a change to its layout would make colours stored earlier
        // come out wrong.
        std::memcpy(&stored, data.data(), std::min(data.size(), sizeof stored));
        return stored;
    }
    return {};
}

void SetFormsColorPreference(FormsColorPreference id, const ColorSpec& color, PreferenceLasts lasts)
{
    if (lasts == PreferenceLasts::forThisRun) {
        colorsOfThisRun[id] = color;
        return;
    }
    // Without this the value for this run would go on hiding the new one.
    colorsOfThisRun.erase(id);
    CAS::Cab values;
    values.putBinary("Data", &color, sizeof color);
    // The table lists an id once, so the values are handed to the host at most once. For an id
    // that is not listed they stay here and nothing is stored.
    for (const auto& item : colors)
        if (item.id == id)
            PeluViewUserInterface.setPrefTable(section, item.key, values.release());
}

std::string GetLastExportedDocs()
{
    return storedData("LastExportedDocs");
}

void SetLastExportedDocs(const std::string& documents)
{
    storeData("LastExportedDocs", documents);
}

std::string GetExportDigests()
{
    return storedData("ExportDigests");
}

void SetExportDigests(const std::string& digests)
{
    storeData("ExportDigests", digests);
}

bool GetFormsBoolPreference(FormsPreference id)
{
    if (const auto set = switchesOfThisRun.find(id); set != switchesOfThisRun.end())
        return set->second;
    // This one is in no table. It is the opposite of a permission that holds by default, so
    // without an entry the answer is !true, not locked. A value for this run still comes first, as
    // it was looked up above.
    if (id == FormsPreference::AutoFillIsLocked)
        return !PeluView.getBoolPref("FeatureLockdown", "AutoFill", true);
    // The fallback goes to the host with the question: FocusRect reads as true until something is
    // stored for it.
    for (const auto& item : switches)
        if (item.id == id)
            return PeluView.getBoolPref(section, item.key, item.fallback);
    return false;
}

void SetFormsBoolPreference(FormsPreference id, bool on, PreferenceLasts lasts)
{
    if (lasts == PreferenceLasts::forThisRun) {
        switchesOfThisRun[id] = on;
        return;
    }
    switchesOfThisRun.erase(id);
    // An id outside the table, such as AutoFillIsLocked, is not stored; for it the call only drops
    // the value for this run.
    for (const auto& item : switches)
        if (item.id == id)
            PeluViewUserInterface.setBoolPref(section, item.key, on);
}
