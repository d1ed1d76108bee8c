#pragma once

#include "pellumo/api/pd_model.h"
#include "pellumo/core/tables.h"
#include "pellumo/model/annot_order.h"
#include "pellumo/model/page_tree.h"
#include "pellumo/support/secret.h"

#include <map>
#include <memory>
#include <optional>
#include <set>
#include <string>
#include <unordered_map>
#include <unordered_set>

// What is behind the handles of documents and pages, for the files of this folder.

namespace pellumo::content {
struct KeptContent;
}
struct PermHandler;

namespace pellumo::model {
class AttachedFile;
}

struct PDPageRecord {
    PDDoc document; // null once it is closed
    CosObj dictionary; // reads as null once the page is deleted
    int references = 0;
};

struct PDDocRecord {
    PDDocRecord() = default;
    PDDocRecord(const PDDocRecord&) = delete;
    ~PDDocRecord();

    CosDoc cosDocument = nullptr;
    HostFile file = nullptr; // null for a document that was never in one
    // Out of another document; then `file` is a copy.
    std::shared_ptr<const pellumo::model::AttachedFile> attached;
    // Of the bytes of a copy that has taken the place of its file; nothing when none has.
    std::optional<std::size_t> hashOfCopyInPlace;
    std::uint32_t flags = 0; // without docModified, which is the state of the objects
    bool hasQuietChanges = false; // docModified was cleared over changes that are to be saved
    bool isLocked = false; // waits for its password
    bool isOfKnownOwner = false; // who has given his password for another with this encryption
    std::optional<pellumo::support::Secret> password;
    pellumo::model::PageTree pages;
    std::map<CosObj, PDPage> heldPages;
    std::unordered_map<CosObj, pellumo::model::AnnotOrder> annotOrders; // by page dictionary
    // Contents of pages that somebody reads, or has changed and not set yet; by page dictionary.
    std::unordered_map<CosObj, std::shared_ptr<pellumo::content::KeptContent>> pageContents;
    std::unordered_set<CosObj> flatNumberTrees; // one sorted leaf each, since their first change
    std::int32_t nextParentKey
        = 0; // of the structure tree's parents; none below was ever given out
    CosObj newOutline = nullptr; // as long as it has no items
    std::multiset<std::pair<std::int32_t, std::int32_t>> liftedPermissions; // object, operation
};

namespace pellumo::model {

// Sets the entry that saves a document. Everybody reaches it through the table.
void installSaving(TableBuilder<PDModelTable>& table);

enum DocFlag : std::uint32_t {
    isTemporaryFile = 8, // which goes when the document closes
};

void registerPermHandler(const PermHandler* handler, const char* name, std::int32_t reserved);
void liftDocPermission(PDDoc document, std::int32_t object, std::int32_t operation);
void restoreDocPermission(PDDoc document, std::int32_t object, std::int32_t operation);

// Stands after the annotation of that index: -1 puts it first, -2 last.
void addPageAnnot(PDPage page, std::int32_t after, PDAnnot annotation);

}
