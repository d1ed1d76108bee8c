/*
 * Reads and writes single values in the sections of a host preference table. Each call splits its
 * key, fetches a copy of the whole section and works on that; a write then hands the changed
 * section back to the host. With sync, a write also queues the section's name, and one deferred
 * call publishes the queued names later.
 */
#include "forms/host/preferences/prefs_cab.h"

#include "forms/host/tables/atoms.h"
#include "forms/host/tables/host_callback.h"
#include "pellumo/api/pelu_view.h"
#include "pellumo/api/pelu_view_user_interface.h"

#include <algorithm>
#include <cstring>
#include <utility>
#include <vector>

namespace {

constexpr char channelName[] = "DigSigCPrefsCab";

}

// An end of the channel on which components tell each other that settings have changed. It tells of
// changed sections, each once, when the host finds the time, and hears nothing.
class CPrefsCabSync {
public:
    // The host gets this object's address here and in deferCall, so the object must stay where it
    // is; that is why it can't be copied.
    CPrefsCabSync()
    {
        PeluViewUserInterface.subscribeDataChange(
            "CDataSync"_atom, channelName, hostCallback<ignore>(), false, this);
    }
    ~CPrefsCabSync()
    {
        // A pending flush would run on a destroyed object, so it is cancelled first. Names still
        // waiting are then not published.
        if (!waiting_.empty())
            PeluViewUserInterface.cancelDeferredCall(hostCallback<flush>(), this);
        PeluViewUserInterface.unsubscribeDataChange(
            "CDataSync"_atom, channelName, hostCallback<ignore>(), this);
    }
    CPrefsCabSync(const CPrefsCabSync&) = delete;
    CPrefsCabSync& operator=(const CPrefsCabSync&) = delete;

    // A call is deferred only when the list goes from empty to one name. Noting A, B and A again
    // gives one call and the list A, B.
    void noteChanged(const std::string& section)
    {
        if (section.empty()
            || std::find(waiting_.begin(), waiting_.end(), section) != waiting_.end())
            return;
        waiting_.push_back(section);
        if (waiting_.size() == 1)
            PeluViewUserInterface.deferCall(hostCallback<flush>(), this);
    }

private:
    static void ignore(Atom, const char*, const char*, std::uint32_t, void*) { }

    static void flush(void* sync)
    {
        // The list is emptied before the first name is published, so a section noted meanwhile
        // asks for a new call.
        for (const std::string& section :
            std::exchange(static_cast<CPrefsCabSync*>(sync)->waiting_, {}))
            PeluViewUserInterface.publishDataChange(
                "CDataSync"_atom, channelName, section.c_str(), true);
    }

    std::vector<std::string> waiting_;
};

CPrefsCab::CPrefsCab(const char* tableName, bool withSync)
    : tableName_(tableName)
    , sync_(withSync ? std::make_unique<CPrefsCabSync>() : nullptr)
{
}

CPrefsCab::~CPrefsCab() = default;

CPrefsCab::Place CPrefsCab::split(const char* key)
{
    // The first colon counts: "A:B:C" is the value "B:C" in the section "A".
    const char* colon = std::strchr(key, ':');
    return colon ? Place{{key, colon}, colon + 1} : Place{"Main", key};
}

CAS::Cab CPrefsCab::getSectionCab(const Place& place) const
{
    CAS::Cab section
        = CAS::Cab::own(PeluView.getPrefTable(tableName_.c_str(), place.section.c_str()));
    section.ensure();
    return section;
}

void CPrefsCab::putSectionCab(const Place& place, CAS::Cab section)
{
    PeluViewUserInterface.setPrefTable(
        tableName_.c_str(), place.section.c_str(), section.release());
    if (sync_)
        sync_->noteChanged(place.section);
}

CAS::Cab CPrefsCab::getCab(const char* key) const
{
    if (!key)
        return {};
    const Place place = split(key);
    // The section is a temporary that ends with this statement, so the value must be copied to
    // outlive it.
    return CAS::Cab::copyFrom(getSectionCab(place).getCab(place.name).handle());
}

void CPrefsCab::getPath(
    const char* key, CAS::Path& out, std::int32_t folderScope, std::int32_t folderKind) const
{
    if (key) {
        const Place place = split(key);
        const CAS::Cab section = getSectionCab(place);
        if (section.hasKey(place.name))
            return section.getPath(place.name, out);
    }
    out.fromHostFolder(folderScope, folderKind, true);
}

void CPrefsCab::putCab(const char* key, CAS::Cab value)
{
    if (!key)
        return;
    const Place place = split(key);
    CAS::Cab section = getSectionCab(place);
    section.putCab(place.name, std::move(value));
    putSectionCab(place, std::move(section));
}

void CPrefsCab::putPath(const char* key, const CAS::Path& path)
{
    if (!key)
        return;
    const Place place = split(key);
    CAS::Cab section = getSectionCab(place);
    section.putPath(place.name, path);
    putSectionCab(place, std::move(section));
}
