#pragma once

#include "pellumo/api/types.h"

#include <map>
#include <string>

// A plain form's own scripts may fill it in anew whenever it is opened. Who has entered something
// else there hears what they have replaced, once they have run; but not of the day's date, which
// many forms write. An answer that was sent has its own values again.
void WatchEntriesWhileOpening(PDDoc document, bool isSent);

// What a form on the person's disk holds, before the data of a file fill it that may be anybody's.
class EntriesBeforeData {
public:
    explicit EntriesBeforeData(PDDoc document); // once it is open
    void tellOfReplaced(const char* message = "$$$/Dialogs/ImportData/Replaced") const;

private:
    PDDoc document_;
    std::map<std::u16string, std::string> entries_; // by the full names of their fields
};
