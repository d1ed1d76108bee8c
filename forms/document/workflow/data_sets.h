#pragma once

#include "forms/host/files/path.h"
#include "forms/host/values/cab.h"

#include <chrono>
#include <vector>

class DocFormState;

// A data set collects the returned forms of a workflow; an archive takes responses out of it.

// Builds the file at "dataSetPath" of the distribution's settings: a portfolio without responses.
// The caller closes it. Raises what keeps it from being made, and then there is no file.
PDDoc BuildDataSetFile(DocFormState& form, CAS::Cab& distribution);

// Whether people have entered anything. What the form has that was sent out is no entry. Where that
// is null, choices alone are none if there are texts to write as well: many forms begin with some.
bool HasFilledFields(PDDoc form, PDDoc sent = nullptr);
// Some forms lock all of their fields once they are filled in.
bool IsLockedAnswer(PDDoc form);

// Asks into which data set a form goes that came back, and puts it there.
void AddReturnedFormToDataSet(DocFormState& returnedForm);
// Whether that data set doesn't know the form that was added to it: a backup may have been put
// back.
bool IsMissingInDataSet(DocFormState& returnedForm);

// Keeps a data set or an archive in step with its responses while a window shows it.
void TrackOpenDataSet(DocFormState& dataSet);

// Files that are no returned forms are named in alerts. The name of the last response, under which
// the data set has it; empty when there was none.
CAS::Text AddReturnedFormsToDataSet(PDDoc dataSet, const std::vector<CAS::Path>& forms);
bool MayAddResponses(PDDoc dataSet); // as its security says

// One that has come from a server: a returned form, or its data alone. The data set keeps it under
// the name that it has there.
struct ArrivedResponse {
    CAS::Text name;
    CAS::Path path;
    std::string known; // the id of the one that it is under another name; mostly empty
};
struct ImportedResponses {
    std::int32_t count = 0;
    std::vector<CAS::Text> waiting; // they aren't in the data set, and have to stay where they are
    std::int32_t unread = 0; // of those, for want of time
    bool areSaved
        = false; // else the data set has changes of the person's own, which he may discard
};
// What can't be added is named in alerts. What isn't in after `longest` waits.
ImportedResponses ImportArrivedResponses(DocFormState& dataSet,
    const std::vector<ArrivedResponse>& responses,
    std::chrono::seconds longest = std::chrono::hours{24});

// Has the workflow's record say who has answered, as the data set tells it: for one that was kept
// by somebody else before.
void CountResponsesOfDataSet(PDDoc dataSet, CAS::Cab& record);
// The person corrects in the table who has answered, and others who share the file add answers. The
// record says it, too, once the file does.
void FollowSenders(const CAS::Text& workflowId);
void FollowSendersOfDataSet(PDDoc dataSet, const CAS::Text& workflowId);
// Of the one who was invited under this name; empty where there is none, or several.
CAS::Text FindInvitedAddress(const CAS::Text& workflowId, const CAS::Text& person);

// Asks for a file, and writes the responses there as a table or as XML. They are named by their
// paths in the data set, here and below.
void ExportResponseData(DocFormState& dataSet, const std::vector<CAS::Path>& responses);
// Asks for an archive, and moves the responses there while the person goes on.
void StartArchiveResponses(DocFormState& dataSet, const std::vector<CAS::Path>& responses);

// The workflow's earlier archives, as device-independent paths under "0", "1" and so on. The
// cabinet is borrowed; there is none without a workflow.
CAS::Cab GetArchiveHistory(DocFormState& state);

// Whether the file may serve as the archive; tells the person when not. The caller closes what he
// gets in `opened`, which may be null.
bool ValidateArchiveFile(const CAS::Path& path, PDDoc* opened);
