#pragma once

#include "forms/document/workflow/workflow_store.h"
#include "forms/host/files/path.h"
#include "forms/host/values/text.h"
#include "pellumo/api/types.h"
#include "system/save_lock.h"

#include <memory>
#include <string>
#include <vector>

struct FormerRow;

// Keeps everybody else from a data set's file, from before a newer one is taken over until it is
// written: the person's own programs by his store of workflows, and those of other people who share
// the file. Raises errFileInUse when they keep it for a minute.
class DataSetLock {
public:
    explicit DataSetLock(PDDoc dataSet);

private:
    const WorkflowStoreLock store_;
    const os::SaveLock file_;
};

// Another program may have saved a data set's file since it was read here. Then the responses that
// are there hold, and those that were added here come on top. False when there is no newer file.
// Whoever gets true writes the file anew, for what is appended would belong to the old one. He has
// a DataSetLock.
bool TakeOverNewerFile(PDDoc dataSet, const std::vector<CAS::Text>& addedHere = {});
// The same for responses that have come from a server, under whose names each program adds them.
// Those that the newer file has are no longer in the list: their rows there hold.
bool TakeOverNewerFileWithArrived(PDDoc dataSet, std::vector<CAS::Text>& addedHere);
// The same for an open data set with changes of the person's own: what he has corrected or added
// comes on top, and so does his order of the rows where he has sorted them. `saved` gets it, which
// is that data set or a copy that is about to take the place of its file. Raises an error that
// names the answer where somebody else has changed it, too, or taken it out.
bool TakeOverBelowChanges(PDDoc dataSet, PDDoc saved);
// Either of them, and how the data set is to be saved now.
std::uint16_t CatchUpWithFile(PDDoc dataSet);
// To be called before a document is saved in its own file. When that was necessary, the document is
// to be written anew while the lock lives; else there is none.
std::unique_ptr<DataSetLock> TakeOverBeforeSave(PDDoc document);
// Whether no answer of the data set or archive in that file is lost when the document takes its
// place: it has them all, or they were taken out of it. Where both have an answer, the later file
// has what people have corrected.
bool MayReplaceAnswers(PDDoc document, const CAS::Path& file);
// What people correct in a row, as it is now.
FormerRow ReadFormerRow(PDDoc dataSet, PDFileSpec row);
// Brings an open data set without changes of its own up to date, and saves it.
void FollowNewerFile(PDDoc dataSet);
// Responses go meanwhile that others have taken out, or that a backup has never had.
bool IsTakingOverNewerFile();
