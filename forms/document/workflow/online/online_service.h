#pragma once

#include <string>

// The online document service, which is whatever the settings of its agent name. Without them there
// is none, and nobody asks the network for it.
struct OnlineServiceSettings {
    std::string baseURL; // of its requests
    std::string hostURL; // of its folders
    std::string authenticationURL;

    static OnlineServiceSettings get();
    bool areComplete() const { return !baseURL.empty() && !hostURL.empty(); }
};

bool IsOnlineServiceURL(const std::string& url);

// Where people see it, which may be another host than that of its folders.
std::string GetServiceWebURL();
// Every folder and every file has an id there, a node's.
std::string GetNodeURLById(const std::string& nodeId); // with a slash at the end
std::string GetShareEndpoint(const std::string& nodeId);
std::string GetACLEndpoint(const std::string& nodeId);

// By the extension, as it is written.
bool IsUnsupportedFileType(const std::string& fileName);
