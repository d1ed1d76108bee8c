#include "forms/document/workflow/online/online_service.h"

#include "forms/document/workflow/online/agent_preferences.h"
#include "forms/document/workflow/support/uri.h"
#include "pellumo/api/workflow_names.h"

namespace {

constexpr const char* unsupportedTypes
    = "|mp3|aac|mov|wmv|ogg|flv|xvid|divx|ttf|dfont|otf|tgz|7z|sit|exe|dll|jar|war|cab|js|vb|bat|"
      "chm|cmd|com|cpl|crt|hlp|hta|inf|ins|isp|jse|lnk|mdb|ms|pcd|pif|retg|scr|sct|shs|vb|ws|sh|"
      "csh|tcsh|ksh|bash|zsh|";

// The agent keeps several sets of settings, one of which is in use.
RSAgentPrefs activeSettings(const std::string& service)
{
    const std::string active = RSAgentPrefs{service}.getString("ActiveSettings");
    return RSAgentPrefs{active.empty() ? "" : service + "/" + active};
}

std::string withEndSlash(const std::string& url)
{
    return url.empty() || url.ends_with('/') ? url : url + "/";
}

// "api.example.org" serves programs, and "example.org" people.
std::string withoutAPIPrefix(std::string host)
{
    constexpr std::size_t length = 4;
    if (host.size() > length && (host.starts_with("api.") || host.starts_with("api-")))
        host.erase(0, length);
    return host;
}

// Empty for what is no address, or has none.
std::string hostOf(const std::string& url)
{
    const auto address = URIReference::parse(url, true);
    return address ? withoutAPIPrefix(address->authority.value_or("")) : std::string{};
}

std::string requestAddress(const std::string& nodeId, const char* request)
{
    return OnlineServiceSettings::get().baseURL + "dc/" + URIEscape(nodeId) + "/" + request + "/";
}

}

OnlineServiceSettings OnlineServiceSettings::get()
{
    const std::string service = OnlineServiceName;
    const RSAgentPrefs settings = activeSettings(service);
    OnlineServiceSettings read{
        withEndSlash(settings.getString("BaseURL")), settings.getString("HostURL")};
    if (!read.areComplete())
        return {};
    const std::string login = activeSettings(service + ".v2").getString("TessoURL");
    if (!settings.getBool("UseTessoAuth", true))
        read.authenticationURL = read.baseURL + "auth/";
    else if (!login.empty())
        read.authenticationURL = URIAppendPath(login, "account/wsapi/auth/v1");
    return read;
}

bool IsOnlineServiceURL(const std::string& url)
{
    const OnlineServiceSettings service = OnlineServiceSettings::get();
    const std::string host = hostOf(url);
    return service.areComplete() && !host.empty()
        && (host == hostOf(service.hostURL) || host == hostOf(service.authenticationURL));
}

std::string GetServiceWebURL()
{
    const std::string url = OnlineServiceSettings::get().hostURL;
    auto address = URIReference::parse(url, true);
    if (!address || !address->authority)
        return url;
    const std::string host = withoutAPIPrefix(*address->authority);
    if (host == *address->authority)
        return url;
    address->authority = host;
    address->query = address->fragment = std::nullopt;
    return address->toString();
}

std::string GetNodeURLById(const std::string& nodeId)
{
    return URIAppendPath(URIAppendPath(GetServiceWebURL(), ".docid"), URIEscape(nodeId) + "/");
}

std::string GetShareEndpoint(const std::string& nodeId)
{
    return requestAddress(nodeId, "share");
}

std::string GetACLEndpoint(const std::string& nodeId)
{
    return requestAddress(nodeId, "acl");
}

bool IsUnsupportedFileType(const std::string& fileName)
{
    const std::string types
        = RSAgentPrefs{OnlineServiceName}.getString("UnsupportedFileTypes", unsupportedTypes);
    const std::size_t dot = fileName.rfind('.');
    return dot != fileName.npos && types.find("|" + fileName.substr(dot + 1) + "|") != types.npos;
}
