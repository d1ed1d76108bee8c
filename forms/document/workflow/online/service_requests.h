#pragma once

#include "forms/document/workflow/online/service_answers.h"

#include <optional>
#include <string>
#include <vector>

// What the online service is asked: XML on one line.

struct ShareRequest {
    std::vector<std::string> users;
    std::string nodeId;
    std::optional<std::string> subject;
    std::optional<std::string> message;
    bool isForThemAlone = false; // and not for whoever has the address
    bool forcesEmail = false;

    std::string text() const;
};

std::string BuildACLRequest(const std::vector<ParticipantAccess>& accessList);
