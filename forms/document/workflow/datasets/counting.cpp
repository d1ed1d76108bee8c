#include "forms/document/workflow/data_sets.h"
#include "forms/document/workflow/datasets/response_table.h"
#include "forms/document/workflow/manager/workflow_info.h"
#include "forms/host/values/host_time.h"
#include "forms/util/values/cab_entries.h"
#include "pellumo/api/core.h"

#include <set>

void CountResponsesOfDataSet(PDDoc dataSet, CAS::Cab& record)
{
    std::vector<RecordedResponse> responses;
    std::set<std::string> respondents;
    for (const CAS::Text& id : ListResponses(dataSet)) {
        const PDFileSpec row = FindResponse(dataSet, id);
        RecordedResponse response{.id = id,
            .name = GetTextCell(row, respondentNameColumn),
            .email = GetTextCell(row, respondentEmailColumn)};
        if (HostTimeRec date;
            Portfolio.getCollectionItemDate(row, Core.atomFromString(receivedDateColumn), &date))
            response.date = MakeRecordDate(date);
        respondents.insert(RespondentKey(response.email));
        responses.push_back(std::move(response));
    }
    // What was counted before is counted anew.
    CAS::Cab counts = GetOrCreateCab(record, "responses");
    for (const std::string& respondent : respondents)
        GetOrCreateCab(counts, respondent).putInt("numTotalResps", 0);
    record.removeKey("syncdDataList");
    record.putInt("numResponses", 0);
    CountResponses(record, responses);
}
