#include "forms/document/workflow/tracker/tracker_values.h"

#include "forms/host/values/host_time.h"
#include "pellumo/api/ascii.h"
#include "pellumo/api/pelu_view.h"
#include "pellumo/api/workflow_names.h"

namespace {

// Ids of received forms come from their files, and must not add parameters to an address.
std::string escapeId(const CAS::Text& workflowId)
{
    std::string escaped;
    for (const char c : workflowId.utf8()) {
        const bool isPlain
            = isASCIILetterOrDigit(c) || std::string_view{"-_.:"}.find(c) != std::string_view::npos;
        escaped += isPlain ? std::string(1, c) : percentEscape(c);
    }
    return escaped;
}

}

std::int32_t TimeRecToSeconds(const HostTimeRec& time)
{
    return CAS::TimeSpan::between(CAS::Time{time}, CAS::Time{}).getValue();
}

FormString FormatTimeRec(const HostTimeRec& time)
{
    CAS::Text text;
    PeluView.formatDateText(&time, text.handle());
    return FormString::fromText(text.handle());
}

FormString MakeActionAddress(const char* action, const CAS::Text& workflowId)
{
    return FormString::plain(
        std::string{"pellumo:Forms?action="} + action + "&workflow=" + escapeId(workflowId));
}

FormString MakeItemAddress(const char* feed, const CAS::Text& workflowId, const char* options)
{
    return FormString::plain(std::string{"pellumo:Inbox?container="} + TrackerURN::forms
        + "&selectFeed=" + feed + "#" + escapeId(workflowId) + options);
}
