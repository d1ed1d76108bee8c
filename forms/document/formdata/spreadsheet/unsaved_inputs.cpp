/*
 * Keeps one list, shared by all callers, of input files that are open with unsaved changes, and
 * swaps their paths for those of temporary copies. The constructor only notes the documents;
 * findCopy writes a copy when first asked for it, and findInput leads from that back to the file.
 */
#include "forms/document/formdata/spreadsheet/unsaved_inputs.h"

#include "forms/document/pageview/documents/documents.h"
#include "forms/fields/above/responses.h"
#include "forms/host/tables/host_calls.h"
#include "forms/util/files/file_names.h"
#include "forms/util/files/temp_files.h"

#include <algorithm>

namespace {

struct UnsavedInput {
    CAS::Path file;
    PDDoc shown;
    TempFilePath copy;
};

std::vector<UnsavedInput> unsaved;

}

UnsavedInputs::UnsavedInputs(const std::vector<CAS::Path>& inputs)
{
    // An input given twice gets two entries, but findCopy stops at the first, so there is still
    // one copy.
    for (const PDDoc shown : ListShownDocuments())
        if (HasUnsavedChanges(shown))
            for (const CAS::Path file = GetPathOfDocument(shown); const CAS::Path& input : inputs)
                if (input.isSame(file))
                    unsaved.push_back({file, shown, {}});
}

UnsavedInputs::~UnsavedInputs()
{
    // Also drops what another living object has added, so only one may exist at a time.
    unsaved.clear();
}

CAS::Path UnsavedInputs::findCopy(const CAS::Path& input)
{
    const auto found = std::ranges::find_if(
        unsaved, [&](const UnsavedInput& each) { return each.file.isSame(input); });
    if (found == unsaved.end())
        return input;
    if (!found->copy.path().hasPath()) {
        TempFilePath copy;
        if (const std::int32_t error = copy.saveDoc(found->shown, GetFileName(input)))
            raiseHostError(error);
        if (ListResponseFiles(found->shown))
            TakeOverIntoCopy(found->shown, copy.path());
        // Kept only once it is complete: after an error above, the entry still has no copy, and
        // the next call tries again.
        found->copy = std::move(copy);
    }
    return found->copy.path();
}

CAS::Path UnsavedInputs::findInput(const CAS::Path& copy)
{
    const auto found = std::ranges::find_if(unsaved, [&](const UnsavedInput& each) {
        return each.copy.path().hasPath() && each.copy.path().isSame(copy);
    });
    return found == unsaved.end() ? copy : found->file;
}
