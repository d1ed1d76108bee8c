#pragma once

#include "forms/document/workflow/manager/workflow_info.h"
#include "forms/document/workflow/state/idle_task.h"
#include "forms/host/tables/notifications.h"

#include <map>
#include <memory>
#include <string>
#include <vector>

class ResponseArchiving; // moves responses into an archive, a few at a time

// Hears, as long as it lives, of changed fields in responses, and of responses that are saved or
// removed.
class ResponseListener {
public:
    explicit ResponseListener(PDDoc dataSet);
    ~ResponseListener();
    ResponseListener(const ResponseListener&) = delete;
    ResponseListener& operator=(const ResponseListener&) = delete;

private:
    static void OnResponseFieldChanged(FormsNotificationRecord* record, void* dataSet);
    static void OnEmbeddedFileRemoved(PDNameTree files, CosObj name, void* dataSet);
    static void OnResponseWillBeSaved(PDDoc saved, void* dataSet);
    static void OnResponseSaved(PDDoc saved, void* dataSet);

    const PDDoc dataSet_;
    const std::uint32_t id_;
};

struct FormerRow {
    std::string digest; // of the response's file, its sender and when it came
    std::map<Atom, std::string> cells; // its sender and values
};

// What is remembered of a document that is a data set, an archive or a response, while it is open.
struct TrackedDataSet {
    IdleTask opening;
    IdleTask task; // shows a data set with its new response, or closes the form that was added
    IdleTask update; // adds what has come from its server
    IdleTask refresh; // asks the server again
    IdleTask ownForm; // says that what somebody has entered there is no response
    bool isOwnFormTold = false;
    std::unique_ptr<ResponseListener> responses; // of a data set that a window shows
    std::shared_ptr<ResponseArchiving> archiving; // null unless responses are being moved out of it
    std::vector<RecordedResponse> uncounted; // in the table, and not in its file yet
    // Rows that the person has corrected, by their names, as they were before. His file has them so
    // as long as he doesn't save, unless they came after it was read.
    std::map<std::string, FormerRow> corrected;
    PDFileSpec lastFilledIn = nullptr; // one of them; a calculation changes hundreds of its cells
    std::map<std::string, double> places; // of the rows, as they were when nothing was changed
};
