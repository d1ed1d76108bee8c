#include "forms/document/workflow/data_sets.h"
#include "forms/document/workflow/datasets/response_table.h"
#include "forms/document/workflow/manager/workflow_info.h"
#include "forms/host/values/host_time.h"
#include "forms/util/files/file_names.h"
#include "pellumo/api/core.h"

#include <map>

void CountResponsesOfDataSet(PDDoc dataSet, CAS::Cab& record)
{
    struct Answers {
        CAS::Text name, lastId;
        std::optional<HostTimeRec> last;
        std::int32_t count = 0;
    };
    std::map<std::string, Answers> answers; // by respondent
    CAS::Cab known = CAS::Cab::create();
    const std::vector<CAS::Text> responses = ListResponses(dataSet);
    for (const CAS::Text& id : responses) {
        const PDFileSpec row = FindResponse(dataSet, id);
        Answers& respondent = answers[RespondentKey(GetTextCell(row, respondentEmailColumn))];
        respondent.name = GetTextCell(row, respondentNameColumn);
        respondent.lastId = id;
        ++respondent.count;
        if (HostTimeRec date;
            Portfolio.getCollectionItemDate(row, Core.atomFromString(receivedDateColumn), &date))
            respondent.last = date;
        known.putInt(EncodeNameChars(id.utf8()), 1);
    }
    if (!record.getCab("responses").handle())
        record.putCab("responses", CAS::Cab::create());
    CAS::Cab respondents = record.getCab("responses");
    for (const auto& [key, answer] : answers) {
        CAS::Cab respondent = respondents.getCab(key);
        if (!respondent.handle()) {
            respondents.putCab(key, CAS::Cab::create());
            respondent = respondents.getCab(key);
        }
        respondent.putText("name", answer.name);
        respondent.putText("dataKey", answer.lastId);
        respondent.putInt("numTotalResps", answer.count);
        if (answer.last)
            respondent.putText(
                "lastRespTime", CAS::Text::fromBytes(CAS::Time{*answer.last}.toString().c_str()));
    }
    record.putCab("syncdDataList", std::move(known));
    record.putInt("numResponses", static_cast<std::int32_t>(responses.size()));
}
