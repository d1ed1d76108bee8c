/*
 * Keeps one cabinet in memory for each store file and shares it among all who ask for the same
 * folder and name. AcquireStoreCab loads or finds it and counts the share; each release takes one
 * share away, and the last one writes the file and drops the cabinet. Apart from that,
 * AddStoreUser and RemoveStoreUser count the stores as a whole, and the last to go saves and drops
 * whatever is left. Files are written only when the cabinet's bytes differ from those last read or
 * written.
 */
#include "forms/document/workflow/store/store_files.h"

#include "forms/document/workflow/state/idle_task.h"
#include "forms/host/files/path.h"
#include "forms/host/files/replacement.h"
#include "forms/host/tables/host_callback.h"
#include "forms/host/values/cab.h"
#include "forms/util/files/file_writing.h"
#include "forms/util/strings/form_string.h"
#include "forms/util/strings/numbers.h"
#include "pellumo/api/as_extra.h"
#include "pellumo/api/pelu_support.h"

#include <functional>
#include <list>

namespace {

// Lives in a list because its address has to stay the same while others come and go: the idle task
// holds a reference to it.
struct SharedCab {
    std::string folder;
    std::string name;
    CAS::Cab cabinet;
    std::string stored; // what the file held when it was read or written last
    std::uint32_t count = 0;
    IdleTask firstRelease;
};

// Not destroyed at the end of the process, when there is no host any more to write them.
std::list<SharedCab>& sharedCabs()
{
    static auto& cabinets = *new std::list<SharedCab>;
    return cabinets;
}

std::uint32_t storeUsers = 0;

SharedCab* findSharedCab(HostCab cabinet)
{
    for (SharedCab& shared : sharedCabs())
        if (shared.cabinet.handle() == cabinet)
            return &shared;
    return nullptr;
}

// No path when the person has no folder for data. With `create`, the file's own folder is there.
CAS::Path pathOfStore(const std::string& folder, const std::string& name, bool create)
{
    constexpr std::int32_t ofUser = 0, dataFolder = 0;
    CAS::Path path;
    if (path.fromHostFolder(ofUser, dataFolder, create) != 0)
        return {};
    path.appendNameString(EncodeStoreKey(folder));
    // Only saving creates folders; reading leaves the disk as it is.
    if (create && !path.isFolder() && !path.createFolder(true))
        return {};
    path.appendNameString(EncodeStoreKey(name));
    return path;
}

std::string readStoreFile(const std::string& folder, const std::string& name)
{
    constexpr std::uint32_t longestStore = 0x7FFFFFFF;
    const CAS::Path path = pathOfStore(folder, name, false);
    // A missing file, an empty one and one that can't be read all give an empty string.
    std::string bytes;
    if (path.hasPath() && path.isFile())
        tryHost([&] {
            const ASUtil::CMemBlob content = CAS::File::readAll(path, longestStore);
            bytes.assign(reinterpret_cast<const char*>(content.data()), content.size());
        });
    return bytes;
}

void loadSharedCab(SharedCab& shared)
{
    shared.stored = readStoreFile(shared.folder, shared.name);
    // The stream reads from the memory of `stored`, which must not change until the stream is
    // closed.
    const ByteStream stream = PeluSupport.openMemoryReadStream(
        shared.stored.data(), static_cast<std::uint32_t>(shared.stored.size()));
    // Emptied first, so that after a failed read ensure() finds no cabinet and makes an empty one.
    shared.cabinet = {};
    tryHost([&] { shared.cabinet = CAS::Cab::own(ASExtra.readCabFromStream(stream)); });
    PeluSupport.closeStream(stream);
    shared.cabinet.ensure(); // also in the place of a damaged file
}

std::uint32_t appendBytes(const void* bytes, std::uint32_t count, void* target)
{
    static_cast<std::string*>(target)->append(static_cast<const char*>(bytes), count);
    // The full count tells the stream that all bytes were taken.
    return count;
}

std::string bytesOfCab(HostCab cabinet)
{
    std::string bytes;
    const ByteStream stream = PeluSupport.newWriteProcsStream(hostCallback<appendBytes>(), &bytes);
    ASExtra.writeCabToStream(cabinet, stream);
    PeluSupport.closeStream(stream);
    return bytes;
}

// Nothing when there is no change of our own: another process may have written the file since.
void saveSharedCab(SharedCab& shared)
{
    // An empty cabinet counts as no bytes, which below means removing the file.
    const std::string bytes
        = shared.cabinet.numKeys() > 0 ? bytesOfCab(shared.cabinet.handle()) : "";
    if (bytes == shared.stored)
        return;
    CAS::Path path = pathOfStore(shared.folder, shared.name, true);
    if (!path.hasPath())
        raiseHostError(errFile);
    if (bytes.empty()) {
        path.removeFile();
    } else {
        // The bytes go to the replacement's path first. If writing raises an error, commit() isn't
        // reached.
        CAS::Replacement file{path};
        WriteWholeFile(file.path(), bytes);
        file.commit();
    }
    // Set last: after an error it still has the old bytes, so the next save sees the difference
    // and tries again.
    shared.stored = bytes;
}

// The cabinet goes with its last user.
void releaseSharedCab(HostCab cabinet, bool save)
{
    SharedCab* shared = findSharedCab(cabinet);
    if (!shared || --shared->count > 0)
        return;
    // The error is held back until the entry is out of the list; raised at once, it would leave
    // behind an entry with a count of 0.
    const std::int32_t error = save ? tryHost([&] { saveSharedCab(*shared); }) : 0;
    sharedCabs().remove_if([&](const SharedCab& each) { return &each == shared; });
    if (error)
        raiseHostError(error);
}

// An empty name would give no file name at all. No encoded name can equal this one, as an
// underscore from EncodeStoreKey is followed by hexadecimal digits.
constexpr const char* emptyStoreKey = "_sSs_";

}

void AddStoreUser()
{
    ++storeUsers;
}

void RemoveStoreUser()
{
    if (--storeUsers > 0)
        return;
    // Each cabinet has its own tryHost, so one that can't be written doesn't keep the others from
    // being saved. Shares still counted don't matter here, and their handles are invalid
    // afterwards.
    for (SharedCab& shared : sharedCabs())
        tryHost([&] { saveSharedCab(shared); });
    sharedCabs().clear();
}

HostCab AcquireStoreCab(const std::string& folder, const std::string& name)
{
    for (SharedCab& shared : sharedCabs())
        if (shared.folder == folder && shared.name == name) {
            ++shared.count;
            return shared.cabinet.handle();
        }
    SharedCab& shared = sharedCabs().emplace_back();
    shared.folder = folder;
    shared.name = name;
    loadSharedCab(shared);
    // After the caller's release, the count goes from 2 to 1 and the cabinet stays. Whoever
    // acquires it before the host is idle gets it without another read of the file.
    shared.count = 2; // the caller, and the host until it is idle
    // The handle is asked for when the task runs, since RereadStoreCab may have put another
    // cabinet in its place by then.
    shared.firstRelease.schedule(0, [&shared] { ReleaseStoreCab(shared.cabinet.handle()); });
    return shared.cabinet.handle();
}

void ReleaseStoreCab(HostCab cabinet)
{
    releaseSharedCab(cabinet, true);
}

// Drops changes only with the last share. While others remain, the cabinet lives on with the
// changes, and a later release can save them.
void DiscardStoreCab(HostCab cabinet)
{
    releaseSharedCab(cabinet, false);
}

void FlushStoreCab(HostCab cabinet)
{
    // Raises a host error when the file can't be written; a handle that isn't shared is passed
    // over.
    if (SharedCab* shared = findSharedCab(cabinet))
        saveSharedCab(*shared);
}

HostCab RereadStoreCab(HostCab cabinet)
{
    SharedCab* shared = findSharedCab(cabinet);
    if (!shared)
        return cabinet;
    // Unsaved changes are lost and the old handle is no longer valid, so the caller goes on with
    // the one returned. The count stays as it was.
    loadSharedCab(*shared);
    return shared->cabinet.handle();
}

std::size_t GetStoreStamp(const std::string& folder, const std::string& name)
{
    // Looks at the file, not at the cabinet, so it notices what another process has written but
    // not changes that are still unsaved.
    const std::string bytes = readStoreFile(folder, name);
    // std::hash promises equal results only within one run of the program, so a stamp isn't for
    // keeping. 0 stands for a missing or empty file.
    return bytes.empty() ? 0 : std::hash<std::string>{}(bytes);
}

std::string EncodeStoreKey(const std::string& name)
{
    const FormString characters{name, FormString::detect};
    std::string key;
    int cursor = 0;
    for (char32_t c; characters.nextChar(c, cursor);) {
        const bool isPlain
            = (c >= U'0' && c <= U'9') || (c >= U'A' && c <= U'Z') || (c >= U'a' && c <= U'z');
        // "a b" becomes "a_0020b". The underscore itself isn't plain and becomes "_005f", so each
        // one in a key starts a code.
        key += isPlain ? std::string(1, static_cast<char>(c))
                       : FormatString("_%04x", static_cast<unsigned>(c));
    }
    return key.empty() ? emptyStoreKey : key;
}

std::string DecodeStoreKey(const std::string& key)
{
    if (key == emptyStoreKey)
        return {};
    std::string name;
    for (std::size_t i = 0; i < key.size(); ++i) {
        if (key[i] != '_') {
            name += key[i];
            continue;
        }
        // In "a_0020b" the four digits give a blank, and the loop goes on at "b". At the end of
        // the key fewer digits may be left, so the index moves by the number found.
        const std::string digits = key.substr(i + 1, 4);
        name += static_cast<char>(std::strtoul(digits.c_str(), nullptr, 16));
        i += digits.size();
    }
    return name;
}
