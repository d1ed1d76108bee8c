#include "pellumo/ui/preferences.h"

#include "pellumo/cos/safe_file.h"
#include "pellumo/support/memory.h"
#include "pellumo/support/support.h"
#include "pellumo/text/cab_changes.h"
#include "pellumo/text/cab_record.h"
#include "pellumo/text/text.h"
#include "pellumo/ui/ui.h"
#include "system/file_lock.h"
#include "system/folders.h"
#include "system/lasting_acts.h"
#include "system/replacement.h"

#include <array>
#include <cctype>
#include <chrono>
#include <cstdio>
#include <cstring>
#include <fstream>
#include <iterator>
#include <map>
#include <string>
#include <utility>
#include <variant>
#include <vector>

// Preferences are tables of named values. A value is a boolean, a number, a string, a text or a
// section: a cabinet of its own. Each table is a file, which several programs may have read: each
// changes there no more than what was set or removed in it.

namespace pellumo::ui {
namespace {

namespace fs = std::filesystem;

constexpr const char* alertChoices = "AlertChoices";
constexpr const char* appPreferences = "Application";

using Clock = std::chrono::steady_clock;

struct Table {
    CabCabinet values;
    CabCabinet stored; // the same as they were in the file
    // Sections that others have changed since, as those who have read them here know them.
    std::map<std::string, CabCabinet, std::less<>> former;
    bool changed = false;
    os::Replacement::Version file; // as it was read last
    Clock::time_point looked; // at the file
};

std::map<std::string, Table, std::less<>>& tables()
{
    static auto& all = *new std::map<std::string, Table, std::less<>>;
    return all;
}

bool isFailureTold = false; // once, whatever else can't be kept

fs::path fileOf(const std::string& table)
{
    std::string name;
    for (const unsigned char c : table) {
        char escaped[4];
        std::snprintf(escaped, sizeof escaped, std::isalnum(c) ? "%c" : "%%%02X", c);
        name += escaped;
    }
    return os::preferencesFolder() / "pellumo" / (name + ".preferences");
}

HostCab readTable(const std::string& name)
{
    std::ifstream file{fileOf(name), std::ios::binary};
    const std::string bytes{std::istreambuf_iterator<char>{file}, {}};
    if (bytes.empty())
        return text::newCab();
    ByteStream stream
        = support::openMemoryReadStream(bytes.data(), static_cast<std::uint32_t>(bytes.size()));
    HostCab values = text::readCabFromStream(stream);
    support::closeStream(stream);
    return values ? values : text::newCab();
}

bool writeTable(const std::string& name, Table& table)
{
    const fs::path file = fileOf(name);
    std::error_code error;
    fs::create_directories(file.parent_path(), error);
    const os::FileLock lock{file.string() + ".lock"};
    if (!lock)
        return false;
    CabCabinet values{readTable(name)};
    replayCabChanges(values.get(), table.stored.get(), table.values.get());

    std::string bytes;
    ByteStream stream = support::newWriteProcsStream(
        [](const void* more, std::uint32_t count, void* bytes) {
            static_cast<std::string*>(bytes)->append(static_cast<const char*>(more), count);
            return count;
        },
        &bytes);
    text::writeCabToStream(values.get(), stream);
    support::closeStream(stream);

    // Whoever reads meanwhile, or after a crash, finds the old file or the new one.
    if (!cos::replaceFile(file, std::array{std::string_view{bytes}}))
        return false;
    --os::lastingActs(); // to set it again changes nothing
    table.stored.reset(text::duplicateCab(table.values.get()));
    return true;
}

void noteFormerSections(Table& table, HostCabRecord& present)
{
    const auto note = [&](HostCabRecord& values) {
        for (const auto& [position, entry] : values.entries) {
            if (!std::holds_alternative<CabCabinet>(entry.value))
                continue;
            const HostCab known = text::getCabCab(table.values.get(), entry.key.c_str());
            const HostCab now = text::getCabCab(&present, entry.key.c_str());
            if (!known || !now || !text::cabsEqual(known, now))
                table.former.try_emplace(
                    entry.key, CabCabinet{known ? text::duplicateCab(known) : text::newCab()});
        }
    };
    note(*table.values);
    note(present);
}

// What the person has set in another window counts here as well.
void followFile(const std::string& name, Table& table)
{
    constexpr std::chrono::milliseconds interval{500};
    const Clock::time_point now = Clock::now();
    if (table.changed || now - table.looked < interval)
        return;
    table.looked = now;
    const auto version = os::Replacement::versionOf(fileOf(name));
    if (version == std::exchange(table.file, version))
        return;
    CabCabinet present{readTable(name)};
    noteFormerSections(table, *present);
    table.values = std::move(present);
    table.stored.reset(text::duplicateCab(table.values.get()));
}

Table& tableOf(const char* name)
{
    const auto [entry, isNew] = tables().try_emplace(name);
    Table& table = entry->second;
    if (isNew) {
        table.file = os::Replacement::versionOf(fileOf(name));
        table.looked = Clock::now();
        table.values.reset(readTable(name));
        table.stored.reset(text::duplicateCab(table.values.get()));
    } else {
        followFile(name, table);
    }
    return table;
}

HostCab valuesOf(const char* table)
{
    return tableOf(table).values.get();
}

// A string that starts with FE FF holds UTF-16 and ends with a zero unit.
bool isMarked(const char* string)
{
    return string[0] == '\xFE' && string[1] == '\xFF';
}

std::int32_t markedSize(const char* string)
{
    std::int32_t size = 2;
    while (string[size] || string[size + 1])
        size += 2;
    return size + 2;
}

void saveLater(void*)
{
    savePreferences();
}

// The values of a table that is about to change.
HostCab changeValuesOf(const char* name)
{
    Table& table = tableOf(name);
    table.changed = true;
    cancelDeferredCall(saveLater, nullptr);
    deferCall(saveLater, nullptr);
    return table.values.get();
}

// The same where one value is set or removed. That counts also when it is what was read here:
// another program may have set something else since.
HostCab setValueOf(const char* name, const char* key)
{
    const HostCab values = changeValuesOf(name);
    text::removeCabKey(tableOf(name).stored.get(), key);
    return values;
}

void removeValueOf(const char* name, const char* key)
{
    text::removeCabKey(changeValuesOf(name), key);
    text::putCabBool(tableOf(name).stored.get(), key, true);
}

}

bool savePreferences()
{
    bool areSaved = true;
    for (const auto& [name, table] : tables()) {
        commitPrefTable(name.c_str());
        areSaved &= !table.changed;
    }
    return areSaved;
}

void reloadPreferences()
{
    tables().clear();
}

void commitPrefTable(const char* name)
{
    Table& table = tableOf(name);
    if (!table.changed)
        return;
    table.changed = !writeTable(name, table);
    // Plug-ins store theirs while they end, and could not handle an error.
    if (table.changed && !std::exchange(isFailureTold, true))
        std::fprintf(stderr, "pellumo: cannot write %s\n", fileOf(name).c_str());
}

HostCab getPrefTable(const char* name, const char* section)
{
    Table& table = tableOf(name);
    if (const auto former = table.former.find(section); former != table.former.end())
        table.former.erase(former);
    const HostCab values = text::getCabCab(table.values.get(), section);
    return values ? text::duplicateCab(values) : nullptr;
}

// Whoever has read the section before others have changed it keeps what they have set.
void setPrefTable(const char* name, const char* section, HostCab values)
{
    const HostCab all = changeValuesOf(name);
    const HostCab present = text::getCabCab(all, section);
    const auto former = tableOf(name).former.find(section);
    if (!values || !present || former == tableOf(name).former.end())
        return text::putCabCab(all, section, values);
    replayCabChanges(present, former->second.get(), values);
    former->second.reset(values);
}

bool getBoolPref(const char* section, const char* key, bool fallback)
{
    return text::getCabBool(valuesOf(section), key, fallback);
}

std::int32_t getIntPref(const char* section, const char* key, std::int32_t fallback)
{
    return text::getCabInt(valuesOf(section), key, fallback);
}

char* getStringPref(const char* section, const char* key)
{
    HostCab values = valuesOf(section);
    std::int32_t size = 0;
    const void* value = text::getCabBinary(values, key, &size);
    if (!value) {
        value = text::getCabString(values, key);
        size = value ? static_cast<std::int32_t>(std::strlen(static_cast<const char*>(value))) + 1
                     : 0;
    }
    return value ? copyForCaller({static_cast<const char*>(value), static_cast<std::size_t>(size)})
                 : nullptr;
}

void setBoolPref(const char* section, const char* key, bool value)
{
    text::putCabBool(setValueOf(section, key), key, value);
}

void setStringPref(const char* section, const char* key, char* value)
{
    if (!value)
        removeValueOf(section, key);
    else if (isMarked(value))
        text::putCabBinary(setValueOf(section, key), key, value, markedSize(value));
    else
        text::putCabString(setValueOf(section, key), key, value);
}

HostText getPrefText(const char* section, const char* key)
{
    HostText value = text::getCabText(valuesOf(section), key);
    return value ? text::duplicateText(value) : nullptr;
}

void setPrefText(const char* section, const char* key, HostText value)
{
    if (value)
        text::putCabText(setValueOf(section, key), key, text::duplicateText(value));
    else
        removeValueOf(section, key);
}

void setIntPref(const char* section, const char* key, std::int32_t value)
{
    text::putCabInt(setValueOf(section, key), key, value);
}

std::intptr_t getAppPref(std::int32_t preference)
{
    return getIntPref(appPreferences, std::to_string(preference).c_str(), 0);
}

void setAppPref(std::int32_t preference, std::intptr_t value)
{
    const std::string key = std::to_string(preference);
    const auto number = static_cast<std::int32_t>(value);
    HostCab values = valuesOf(appPreferences);
    // Plug-ins set theirs at every start. One that isn't there reads 0.
    if (text::getCabInt(values, key.c_str(), 0) != number)
        text::putCabInt(changeValuesOf(appPreferences), key.c_str(), number);
}

std::int32_t getAlertChoice(const char* key)
{
    return text::getCabInt(valuesOf(alertChoices), key, 0);
}

void setAlertChoice(const char* key, std::int32_t choice)
{
    text::putCabInt(setValueOf(alertChoices, key), key, choice);
}

}
