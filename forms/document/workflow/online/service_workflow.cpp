/*
 * Hands a form to an online service in steps that pass their results on through settings.
 * prepareWorkspace makes a folder and stores its address as workspaceURL, upload sends the form
 * and stores the id it gets as docCtrNodeID, and shareFiles uses both: share names the uploaded
 * node, grantAccess the workspace. So the first two must have succeeded before shareFiles is
 * called. Each step reports failure as false.
 */
#include "forms/document/workflow/manager/invitees.h"
#include "forms/document/workflow/manager/workflow_info.h"
#include "forms/document/workflow/online/distribution_server.h"
#include "forms/document/workflow/online/online_service.h"
#include "forms/document/workflow/online/service_requests.h"
#include "forms/document/workflow/support/server_places.h"
#include "forms/document/workflow/support/uri.h"
#include "forms/host/tables/host_calls.h"
#include "forms/util/files/file_names.h"
#include "forms/util/strings/identifiers.h"

#include <map>

namespace {

constexpr std::uint32_t participantRights = ParticipantAccess::contribute;

// The id of the node that the service describes. Addresses are made of it, some to be deleted, so
// it must not lead elsewhere.
std::string idIn(const std::optional<std::string>& answer)
{
    const std::optional<DCNode> node = answer ? ReadNodeAnswer(*answer) : std::nullopt;
    // A missing or unreadable answer and an id such as "a/b" or ".." all give the empty text,
    // which both callers take as failure.
    const bool isSafe
        = node && node->id.find('/') == std::string::npos && node->id != "." && node->id != "..";
    return isSafe ? node->id : std::string{};
}

// The id in the address of a node.
std::string idOfNodeURL(const std::string& url)
{
    constexpr std::string_view mark = "/.docid/";
    const std::size_t start = url.find(mark);
    if (start == url.npos)
        return {};
    const std::size_t id = start + mark.size();
    // Cut first and unescaped afterwards, so that an escaped slash stays part of the id. In
    // "h/.docid/ab%20c/f" the id starts at 9 and the next slash is at 15, which gives "ab%20c" and
    // then "ab c". Without a further slash the rest of the address is taken.
    return URIUnescape(url.substr(id, url.find('/', id) - id)).value_or("");
}

bool sendRequest(const std::string& endpoint, const std::string& request)
{
    const CAS::Path place = PathOfServerURL(endpoint);
    // Having an answer is enough here; its text isn't looked at.
    return place.hasPath() && SendToServer(place, request);
}

}

bool FDDocCtrWorkflow::prepareWorkspace()
{
    const std::string root = OnlineServiceSettings::get().hostURL;
    CAS::Path folder = PathOfServerURL(URIAppendPath(root, "_" + NewUniqueIdText().utf8() + "/"));
    bool isMade = false;
    if (!root.empty() && folder.hasPath())
        tryHost([&] { isMade = folder.createFolder(false); });
    if (!isMade)
        return false;
    // The server made the folder under our name, but it is addressed by id from here on. Without
    // an id nobody could find it again, so it is removed.
    const std::string id = idIn(ReadServerFile(folder, longestServiceAnswer));
    if (id.empty()) {
        RemoveServerFolder(folder);
        return false;
    }
    setSetting("workspaceURL", GetNodeURLById(id));
    return true;
}

bool FDDocCtrWorkflow::upload()
{
    const CAS::Path form = ParseRecordPath(getSetting("localPath"));
    CAS::Path target = workspace();
    if (!form.hasPath() || !target.hasPath() || IsUnsupportedFileType(GetFileName(form).utf8()))
        return false;
    target.fromFolderAndName(GetFileName(form).handle());
    constexpr std::size_t longestForm = std::size_t{1} << 30;
    const std::optional<std::string> bytes = ReadServerFile(form, longestForm);
    const std::string id = bytes ? idIn(SendToServer(target, *bytes)) : "";
    // Stored even when empty, so that share() can't name the node of an earlier upload after this
    // one has failed.
    setSetting("docCtrNodeID", id);
    return !id.empty();
}

bool FDDocCtrWorkflow::shareFiles()
{
    std::vector<std::string> users;
    for (const char* key : {"invitees", "copyTo"})
        for (const Invitee& invitee : ParseInvitees(getSetting(key).utf8()))
            users.push_back(invitee.address);
    // Nobody to share with counts as success, and no request is sent. Access is granted only after
    // the sharing has worked.
    return users.empty() || (share(users) && grantAccess(users));
}

bool FDDocCtrWorkflow::share(const std::vector<std::string>& users) const
{
    // Keeps a text that was never set apart from one that was set to nothing.
    const auto textOf = [&](const char* key) {
        return settings.hasKey(key) ? std::optional{getSetting(key).utf8()} : std::nullopt;
    };
    const ShareRequest request{.users = users,
        .nodeId = getSetting("docCtrNodeID").utf8(),
        .subject = textOf("subject"),
        .message = textOf("body"),
        .isForThemAlone = isTrue("setACL"),
        .forcesEmail = isTrue("forceEmail")};
    return sendRequest(GetShareEndpoint(request.nodeId), request.text());
}

// In the workspace, where their answers go.
bool FDDocCtrWorkflow::grantAccess(const std::vector<std::string>& users) const
{
    const std::string id = idOfNodeURL(getSetting("workspaceURL").utf8());
    const std::string initiator = getSetting("initiatorEmail").utf8();
    std::vector<ParticipantAccess> accessList;
    if (isTrue("setACL")) {
        // Who can write there already still can.
        const auto answer
            = ReadServerFile(PathOfServerURL(GetACLEndpoint(id)), longestServiceAnswer);
        const auto current = answer ? ReadAccessList(*answer) : std::nullopt;
        if (!current)
            return false;
        // One entry for each user, however often he is named: listed with rights 1 and 2 he has 3,
        // and the participants' rights are added to that.
        std::map<std::string, std::uint32_t> rights;
        for (const ParticipantAccess& entry : *current)
            rights[entry.user] |= entry.rights;
        for (const std::string& user : users)
            rights[user] |= participantRights;
        // Assigned after the others and not added, so it holds even when the initiator is among
        // the invited.
        if (!initiator.empty())
            rights[initiator] = ParticipantAccess::full;
        for (const auto& [user, right] : rights)
            accessList.push_back({user, right});
    } else {
        if (!initiator.empty())
            accessList.push_back({initiator, ParticipantAccess::full});
        accessList.push_back({"anonymous", participantRights});
    }
    return sendRequest(GetACLEndpoint(id), BuildACLRequest(accessList));
}
