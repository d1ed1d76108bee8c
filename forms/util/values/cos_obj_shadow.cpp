/*
 * Gives each shadowed object a counted entry in one table, and lets handles point at the entry
 * rather than at the object. When the host announces that a document closes or is written, the
 * table copies the shadowed objects of that document into a scratch document and changes the
 * entries in place, so that the handles need not be told. A handle takes its entry through
 * `acquire`, and the last holder to let go calls `remove`. The table comes with the first use and
 * deletes itself with its last entry, while an unused scratch document goes at the next idle call.
 */
#include "forms/util/values/cos_obj_shadow.h"

#include "forms/host/tables/host_callback.h"
#include "forms/host/tables/host_calls.h"
#include "forms/util/pdf/release.h"
#include "pellumo/api/cos.h"
#include "pellumo/api/notifications.h"
#include "pellumo/api/pd_model.h"
#include "pellumo/api/pelu_support.h"
#include "pellumo/api/pelu_view.h"

#include <algorithm>
#include <iterator>
#include <memory>
#include <unordered_map>
#include <vector>

struct CosObjShadow::Entry {
    CosObj object;
    // Starts at 0, since `acquire` doesn't count its caller: `setObject` and the copy constructor
    // raise it, and `releaseEntry` removes the entry when it is back at 0.
    std::uint32_t holders = 0;
    bool isOwnCopy = false; // made for this entry, so that it goes with it
};

// The objects that handles point at. It exists while there are any, and moves them out of documents
// that close.
class CosObjShadowTable {
public:
    using Entry = CosObjShadow::Entry;

    static CosObjShadowTable& get();

    CosObjShadowTable();
    ~CosObjShadowTable();

    Entry* acquire(CosObj object);
    void remove(Entry* entry);

private:
    CosDoc getScratchDoc();
    void moveToScratchDoc(Entry& entry);
    bool isInScratchDoc(CosObj object) const;
    void rehomeDocObjects(PDDoc document);
    void closeIdleScratchDoc();

    static void documentWillClose(PDDoc document, void* table);
    static void documentWillBeReplaced(PDDoc document, void* other, void* table);
    static void onIdle(void* table);

    static inline CosObjShadowTable* instance = nullptr;

    Entry* add(std::unique_ptr<Entry> entry);

    // Numbers and names are values: once moved, those of two documents are one object.
    std::unordered_multimap<CosObj, std::unique_ptr<Entry>> entries_;
    // Their objects were lost with the document; the handles read the null object.
    std::unordered_map<Entry*, std::unique_ptr<Entry>> lostEntries_;
    CosDoc scratchDoc_ = nullptr;
    // Entries whose object lives in the scratch document, own copies and parts alike. The document
    // may be closed on its own only while this is 0.
    std::uint32_t scratchUsers_ = 0;
    std::uint32_t partUsers_ = 0; // those among them that point into the copy of another
};

namespace {

constexpr std::int32_t idlePeriod = 60; // ticks: one second
constexpr std::uint32_t fileStaysReadable = 0x1000;

bool isNull(CosObj object)
{
    return Cos.getObjectType(object) == CosKind::null;
}

}

CosObjShadowTable& CosObjShadowTable::get()
{
    if (!instance)
        instance = new CosObjShadowTable;
    return *instance;
}

CosObjShadowTable::CosObjShadowTable()
{
    // The host gets `this` as the data of each callback, so the destructor has to take back all
    // three registrations before the table is gone.
    PeluView.registerNotification(
        HostNotification::willCloseDoc, extensionID, hostCallback<documentWillClose>(), this);
    PeluView.registerNotification(
        HostNotification::willWriteDoc, extensionID, hostCallback<documentWillBeReplaced>(), this);
    PeluView.registerIdleProc(hostCallback<onIdle>(), this, idlePeriod);
}

CosObjShadowTable::~CosObjShadowTable()
{
    PeluView.unregisterNotification(
        HostNotification::willCloseDoc, extensionID, hostCallback<documentWillClose>(), this);
    PeluView.unregisterNotification(
        HostNotification::willWriteDoc, extensionID, hostCallback<documentWillBeReplaced>(), this);
    PeluView.unregisterIdleProc(hostCallback<onIdle>(), this);
    if (scratchDoc_)
        Cos.closeDocument(scratchDoc_);
}

// Returns the entry already known for the object, or makes one. The caller has to raise `holders`
// itself. An object of a document without a PDDoc is copied at once, and its entry is filed under
// the copy, so shadowing the same original again makes another copy.
CosObjShadowTable::Entry* CosObjShadowTable::acquire(CosObj object)
{
    if (const auto found = entries_.find(object); found != entries_.end())
        return found->second.get();
    auto entry = std::make_unique<Entry>(Entry{object});
    if (!isNull(object)) {
        PDDoc document = nullptr;
        // An error in the lookup leaves `document` null and so leads to a copy as well.
        tryHost([&] { document = PDModel.docFromCosDoc(Cos.getObjectDoc(object)); });
        // Nobody will tell when a document that is no PDF document closes.
        if (!document)
            moveToScratchDoc(*entry);
    }
    return add(std::move(entry));
}

CosObjShadowTable::Entry* CosObjShadowTable::add(std::unique_ptr<Entry> entry)
{
    // Files the entry under the object it has now. `remove` searches by `entry->object`, so
    // whoever changes that field must take the entry out of the map first and add it again.
    const CosObj object = entry->object;
    return entries_.emplace(object, std::move(entry))->second.get();
}

// Drops an entry that has no holders left, together with what the table owns for it. A lost entry
// has nothing in any document, so erasing it is enough.
void CosObjShadowTable::remove(Entry* entry)
{
    if (lostEntries_.erase(entry) == 0) {
        const auto [first, last] = entries_.equal_range(entry->object);
        // Several entries can have equal objects, so the pointer decides which one goes. The
        // extracted node keeps the entry alive for the lines below.
        const auto node = entries_.extract(std::find_if(
            first, last, [&](const auto& known) { return known.second.get() == entry; }));
        if (!isNull(entry->object) && isInScratchDoc(entry->object)) {
            // An entry that points into another's copy owns nothing and only gives up its count.
            // An own copy goes with its parts while no such entry exists; otherwise only the
            // object itself is destroyed, because a part of it may still be in use through another
            // handle.
            if (!entry->isOwnCopy)
                --partUsers_;
            else if (partUsers_ == 0)
                ReleaseWithParts(entry->object);
            else
                Cos.destroyObject(entry->object);
            --scratchUsers_;
        } else if (!Cos.isIndirect(entry->object)) {
            Cos.releaseObject(entry->object); // which may be a copy that stands nowhere else
        }
    }
    // Nothing may touch the table's members after this. `instance` is cleared first, so the next
    // `get` makes a new table.
    if (entries_.empty() && lostEntries_.empty())
        delete std::exchange(instance, nullptr);
}

CosDoc CosObjShadowTable::getScratchDoc()
{
    if (!scratchDoc_)
        scratchDoc_ = Cos.newDocument();
    return scratchDoc_;
}

void CosObjShadowTable::moveToScratchDoc(Entry& entry)
{
    if (!isInScratchDoc(entry.object)) {
        // The copy comes before any count. If it raises an error, the entry and the counters are
        // as they were, and `rehomeDocObjects` can treat the object as lost.
        entry.object = Cos.copyObject(entry.object, getScratchDoc(), true);
        entry.isOwnCopy = true;
    } else {
        ++partUsers_;
    }
    ++scratchUsers_;
}

bool CosObjShadowTable::isInScratchDoc(CosObj object) const
{
    return scratchDoc_ && Cos.getObjectDoc(object) == scratchDoc_;
}

// Moves the shadowed objects of one document to the scratch document. Handles keep their raw
// pointers throughout, because only the owning pointers travel between the containers and the
// entries stay at their addresses.
void CosObjShadowTable::rehomeDocObjects(PDDoc document)
{
    const CosDoc closing = PDModel.getCosDoc(document);
    const HostFile file = PDModel.getDocFile(document);
    // The mode bit is set while objects are copied, and the former mode is put back at the end.
    const std::uint32_t mode
        = file ? PeluSupport.setFileMode(file, fileStaysReadable, fileStaysReadable) : 0;

    std::vector<std::unique_ptr<Entry>> leaving;
    // Entries are collected before any is moved, since `add` inserts into this same map and could
    // upset the iteration. The iterator advances before `extract` makes the old one invalid.
    for (auto next = entries_.begin(); next != entries_.end();) {
        const auto entry = next++;
        if (!isNull(entry->first) && Cos.getObjectDoc(entry->first) == closing)
            leaving.push_back(std::move(entries_.extract(entry).mapped()));
    }
    for (std::unique_ptr<Entry>& entry : leaving) {
        // Kept because the move overwrites `entry->object`, while the direct original still has to
        // be released afterwards.
        const CosObj former = entry->object;
        if (tryHost([&] { moveToScratchDoc(*entry); }) == 0) {
            add(std::move(entry));
            if (!Cos.isIndirect(former)) // a document that is saved lives on
                Cos.releaseObject(former);
        } else {
            // One object that can't be copied doesn't stop the others. Its entry lives on under
            // its own address, as the null object could not tell lost entries apart.
            entry->object = Cos.getNullObject();
            lostEntries_[entry.get()] = std::move(entry);
        }
    }

    if (file)
        PeluSupport.setFileMode(file, mode, fileStaysReadable);
}

void CosObjShadowTable::closeIdleScratchDoc()
{
    // `remove` leaves an unused scratch document open, so shadows made before the next idle call
    // can still use it.
    if (scratchDoc_ && scratchUsers_ == 0)
        Cos.closeDocument(std::exchange(scratchDoc_, nullptr));
}

void CosObjShadowTable::documentWillClose(PDDoc document, void* table)
{
    static_cast<CosObjShadowTable*>(table)->rehomeDocObjects(document);
}

// A write is handled like a close, although the document may stay open: its shadows read their
// copies from then on.
void CosObjShadowTable::documentWillBeReplaced(PDDoc document, void*, void* table)
{
    static_cast<CosObjShadowTable*>(table)->rehomeDocObjects(document);
}

void CosObjShadowTable::onIdle(void* table)
{
    static_cast<CosObjShadowTable*>(table)->closeIdleScratchDoc();
}

CosObjShadow::CosObjShadow(const CosObjShadow& other)
    : entry_(other.entry_)
{
    if (entry_)
        ++entry_->holders;
}

void CosObjShadow::setObject(CosObj object)
{
    // The new entry is taken before the old one is let go. If both are the same and this is its
    // only handle, the other order would destroy the entry, and perhaps its copy, just before it
    // is needed.
    Entry* entry = CosObjShadowTable::get().acquire(object);
    ++entry->holders;
    releaseEntry();
    entry_ = entry;
}

void CosObjShadow::releaseEntry()
{
    // A handle with an entry implies that the table exists, so `get` doesn't create one here.
    if (entry_ && --entry_->holders == 0)
        CosObjShadowTable::get().remove(entry_);
    entry_ = nullptr;
}

CosObj CosObjShadow::getObject() const
{
    return entry_ ? entry_->object : Cos.getNullObject();
}
