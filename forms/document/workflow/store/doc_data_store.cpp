/*
 * Finds, adds and removes entries in a cabinet that lies either in a store file or in the host's
 * preferences. A cabinet from a file is borrowed from the shared ones in store_files, so stores on
 * the same file can work on the same entries; one from the preferences belongs to the store. The
 * constructor loads it and the destructor hands it back, which also saves it. Searches compare up
 * to three identifiers and add up a score, and the entry with the highest score is the match.
 */
#include "forms/document/workflow/store/doc_data_store.h"

#include "forms/document/workflow/store/store_files.h"
#include "forms/host/tables/host_calls.h"
#include "forms/util/files/file_names.h"
#include "forms/util/values/cab_entries.h"
#include "pellumo/api/as_extra.h"
#include "pellumo/api/pd_model.h"
#include "pellumo/api/pelu_view.h"
#include "pellumo/api/pelu_view_user_interface.h"

namespace {

struct IdentifierKeys {
    const char* id;
    const char* permanent;
    const char* instance;
};
constexpr IdentifierKeys localKeys{"localID", "localPermanentID", "localCurrentInstanceID"};
constexpr IdentifierKeys remoteKeys{"remoteID", "remotePermanentID", "remoteInstanceID"};

// Each value is a bit and outweighs the smaller ones together: instance and permanent identifier
// make 3, still below the 4 of an id.
constexpr int idMatches = 4, instanceMatches = 2, permanentMatches = 1;

// Entries with an id are found by their key; all others stand under numbers.
std::string keyOfId(const std::string& id)
{
    // The prefix keeps an id such as "7" apart from the entry that stands under the number 7.
    return "id" + EncodeNameChars(id);
}

std::string getBytes(const CAS::Cab& entry, const char* key)
{
    const ASUtil::CMemBlob bytes = entry.getBinary(key);
    return {reinterpret_cast<const char*>(bytes.data()), bytes.size()};
}

void putBytes(CAS::Cab& entry, const char* key, const std::string& bytes)
{
    // Empty identifiers are left out of the entry.
    if (!bytes.empty())
        entry.putBinary(key, bytes.data(), static_cast<std::int32_t>(bytes.size()));
}

std::string getFileId(PDDoc document, std::int32_t part)
{
    char bytes[256];
    const std::int32_t length = PDModel.getDocId(document, part, bytes, sizeof bytes);
    // The reported length is cut to 256, so that nothing behind the buffer is read.
    return {bytes, static_cast<std::size_t>(std::min<std::int32_t>(length, sizeof bytes))};
}

}

CDocDataStoreBase::CDocDataStoreBase(
    std::string section, std::string key, bool isRemote, Place place)
    : section_{std::move(section)}
    , key_{std::move(key)}
    , isRemote_{isRemote}
    , place_{place}
{
    // Registered before the first cabinet is acquired; the destructor takes the same steps in
    // reverse.
    if (place_ == inFile)
        AddStoreUser();
    reload();
}

CDocDataStoreBase::~CDocDataStoreBase()
{
    if (place_ == inHostPreferences) {
        PeluViewUserInterface.setPrefTable(section_.c_str(), key_.c_str(), cabinet_.release());
        return;
    }
    // A host error must not leave the destructor. The release comes before RemoveStoreUser, which
    // discards all shared cabinets with the last user.
    tryHost([&] { ReleaseStoreCab(cabinet_.handle()); });
    RemoveStoreUser();
}

void CDocDataStoreBase::save()
{
    if (place_ == inFile)
        return FlushStoreCab(cabinet_.handle());
    // Hands over a second CAS::Cab, because releasing cabinet_ itself, as the destructor does,
    // would leave the store without one.
    PeluViewUserInterface.setPrefTable(
        section_.c_str(), key_.c_str(), CAS::Cab{cabinet_}.release());
    PeluViewUserInterface.commitPrefTable(section_.c_str());
}

void CDocDataStoreBase::reload()
{
    if (place_ == inHostPreferences) {
        cabinet_ = CAS::Cab::own(PeluView.getPrefTable(section_.c_str(), key_.c_str()));
        cabinet_.ensure();
    } else {
        // The first call acquires a share, later ones reread under the same share, so that a
        // single release in the destructor is enough. Rereading makes a new cabinet, hence the new
        // borrow.
        const HostCab shared = cabinet_.handle();
        cabinet_
            = CAS::Cab::borrow(shared ? RereadStoreCab(shared) : AcquireStoreCab(section_, key_));
    }
}

void CDocDataStoreBase::clear()
{
    // For a store in a file, the next save of the empty cabinet removes the file.
    cabinet_.clear(true);
}

void CDocDataStoreBase::copyEntriesFrom(const CDocDataStoreBase& other)
{
    ASExtra.copyCabInto(cabinet_.handle(), other.cabinet_.handle());
}

std::size_t CDocDataStoreBase::getFileStamp() const
{
    return place_ == inFile ? GetStoreStamp(section_, key_) : 0;
}

CDocDataStoreBase::Identifiers CDocDataStoreBase::readIdentifiers(const CAS::Cab& entry) const
{
    const IdentifierKeys& keys = isRemote_ ? remoteKeys : localKeys;
    const char* id = entry.getString(keys.id);
    return {id ? id : "", getBytes(entry, keys.permanent), getBytes(entry, keys.instance)};
}

int CDocDataStoreBase::scoreOf(const Identifiers& entry, const Identifiers& wanted) const
{
    int score = 0;
    if (!entry.id.empty() && entry.id == wanted.id)
        score |= idMatches;
    if (!entry.instance.empty() && entry.instance == wanted.instance)
        score |= instanceMatches;
    // Two missing permanent identifiers count as equal only beside a matching id, which then
    // scores 5. Without that condition, entries without identifiers would fit any search that has
    // none.
    if (entry.permanent == wanted.permanent && (score & idMatches || !entry.permanent.empty()))
        score |= permanentMatches;
    return score;
}

CDocDataStoreBase::Match CDocDataStoreBase::findEntry(const Identifiers& wanted) const
{
    Match best;
    const auto consider = [&](std::string key) {
        CAS::Cab entry = cabinet_.getCab(key);
        const int score = entry.handle() ? scoreOf(readIdentifiers(entry), wanted) : 0;
        // Only a higher score replaces the best, so the first of equals stays and an entry with
        // score 0 is never the match.
        if (score > best.score)
            best = {std::move(entry), std::move(key), score};
    };
    if (!wanted.id.empty())
        consider(keyOfId(wanted.id));
    // All entries are gone through only when the id gave no match and there is another identifier
    // to compare.
    if (!(best.score & idMatches) && !(wanted.permanent.empty() && wanted.instance.empty()))
        for (std::string& key : CollectCabKeys(cabinet_.handle()))
            consider(std::move(key));
    return best;
}

CAS::Cab CDocDataStoreBase::findOrCreateEntry(const Identifiers& identifiers)
{
    if (Match match = findEntry(identifiers); match.score & idMatches)
        return std::move(match.entry);
    const IdentifierKeys& keys = isRemote_ ? remoteKeys : localKeys;
    CAS::Cab entry = CAS::Cab::create();
    entry.putString(keys.id, identifiers.id.c_str());
    putBytes(entry, keys.permanent, identifiers.permanent);
    putBytes(entry, keys.instance, identifiers.instance);
    const std::string key = identifiers.id.empty() ? "" : keyOfId(identifiers.id);
    // The store's cabinet takes over the new entry. The caller gets a borrowed handle to it, so
    // what he writes there is part of the store.
    const HostCab added = entry.release();
    ASExtra.putCabCab(cabinet_.handle(), key.empty() ? nullptr : key.c_str(), added);
    return CAS::Cab::borrow(added);
}

CDocDataStoreBase::Match CDocDataStoreBase::findEntryForDoc(PDDoc document, bool create)
{
    // No id is set, so the score of the match is at most 3.
    const Identifiers identifiers{
        .permanent = getFileId(document, 0), .instance = getFileId(document, 1)};
    Match match = findEntry(identifiers);
    if (create)
        match.entry = findOrCreateEntry(identifiers);
    return match;
}

bool CDocDataStoreBase::removeEntry(const Identifiers& identifiers, int threshold)
{
    const Match match = findEntry(identifiers);
    // With the default of 0 any fit is enough; a threshold of 3 demands the right id, since such
    // scores start at 4.
    if (match.score <= threshold)
        return false;
    cabinet_.removeKey(match.key);
    return true;
}

void CDocDataStoreBase::visitEntries(const std::function<bool(CAS::Cab entry)>& visitor) const
{
    // The keys are listed before the first visit, so a visitor that removes its entry doesn't
    // disturb the loop.
    for (const std::string& key : CollectCabKeys(cabinet_.handle()))
        if (CAS::Cab entry = cabinet_.getCab(key); entry.handle() && !visitor(std::move(entry)))
            return;
}
