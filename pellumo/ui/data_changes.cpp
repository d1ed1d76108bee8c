/*
 * Tells subscribers that named data has changed, at once within the process and through small
 * files between processes. Publishing with the flag set leaves a note, and subscribing with it set
 * starts the idle look for notes of others. knownNotes holds the last text seen for each such
 * name, and a note that differs from it counts as a change.
 */
#include "pellumo/core/atoms.h"
#include "pellumo/core/errors.h"
#include "pellumo/ui/ui.h"
#include "pellumo/view/view.h"
#include "system/folders.h"
#include "system/replacement.h"

#include <algorithm>
#include <chrono>
#include <fstream>
#include <iterator>
#include <map>
#include <string>
#include <vector>

namespace pellumo::ui {
namespace {

namespace fs = std::filesystem;

struct Subscription {
    Atom channel;
    std::string name;
    DataChangeReceiver receiver;
    void* clientData;
    friend bool operator==(const Subscription&, const Subscription&) = default;
};

std::vector<Subscription> subscriptions;

void tell(Atom channel, const std::string& name, const std::string& section, bool flag)
{
    // Receivers come and go while they hear of a change; one that is gone hears nothing any more.
    for (const Subscription& each : std::vector{subscriptions})
        if (each.channel == channel && each.name == name
            && std::find(subscriptions.begin(), subscriptions.end(), each) != subscriptions.end())
            catchError([&] {
                each.receiver(channel, name.c_str(), section.c_str(), flag, each.clientData);
            });
}

// The person's processes leave each other a note for each name: the time in nanoseconds, a line
// feed and the section. They look for new ones when they are idle.

using Notes = std::map<std::pair<Atom, std::string>, std::string>;
Notes knownNotes; // of the names that somebody here wants to hear of

fs::path placeOfNote(Atom channel, const std::string& name)
{
    return os::dataFolder() / "pellumo" / ("change-" + std::string{atomName(channel)} + "-" + name);
}

std::string readNote(Atom channel, const std::string& name)
{
    std::ifstream file{placeOfNote(channel, name)};
    return {std::istreambuf_iterator<char>{file}, {}};
}

void writeNote(Atom channel, const std::string& name, const std::string& section)
{
    const auto now = std::chrono::system_clock::now().time_since_epoch();
    // The time makes two notes for the same section differ, so that a repeated change is noticed
    // too.
    const std::string note = std::to_string(std::chrono::nanoseconds{now}.count()) + "\n" + section;
    const fs::path place = placeOfNote(channel, name);
    std::error_code error;
    fs::create_directories(place.parent_path(), error);
    if (const auto file = os::Replacement::begin(place); file && file->append(note))
        file->commit();
    // Receivers here are told directly by publishDataChange. Without this the next idle look would
    // take the process's own note for news and tell them twice.
    if (const auto known = knownNotes.find({channel, name}); known != knownNotes.end())
        known->second = note;
}

void lookForNotes(void*)
{
    // Receivers may subscribe to more names while they are told, which adds to the map.
    for (const auto& [key, known] : Notes{knownNotes}) {
        const std::string note = readNote(key.first, key.second);
        // An empty text means that there is no note or that it could not be read, and is no
        // change.
        if (note == known || note.empty())
            continue;
        // Kept before anybody is told, so that another look during the telling does not find the
        // same note new.
        knownNotes[key] = note;
        // From "1700\nfields" this takes "fields". Without a line feed npos + 1 wraps to 0 and the
        // whole note is the section.
        tell(key.first, key.second, note.substr(note.find('\n') + 1), true);
    }
}

}

void publishDataChange(Atom channel, const char* name, const char* section, bool flag)
{
    if (flag)
        writeNote(channel, name, section);
    tell(channel, name, section, flag);
}

void subscribeDataChange(
    Atom channel, const char* name, DataChangeReceiver receiver, bool flag, void* clientData)
{
    constexpr std::int32_t everySecond = 60;
    // Names are added to knownNotes but not taken out, so it is empty only before the first such
    // subscription and the idle routine is registered once.
    if (flag && knownNotes.empty())
        view::registerIdleProc(lookForNotes, nullptr, everySecond);
    // Starts from the note as it stands, so a change from before the subscription is not told. A
    // name already known keeps its text.
    if (flag)
        knownNotes.try_emplace({channel, name}, readNote(channel, name));
    subscriptions.push_back({channel, name, receiver, clientData});
}

void unsubscribeDataChange(
    Atom channel, const char* name, DataChangeReceiver receiver, void* clientData)
{
    // Takes away one equal subscription, so whoever has subscribed twice has to do this twice.
    const Subscription gone{channel, name, receiver, clientData};
    if (const auto found = std::find(subscriptions.begin(), subscriptions.end(), gone);
        found != subscriptions.end())
        subscriptions.erase(found);
}

}
