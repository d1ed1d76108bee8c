#pragma once

#include "forms/host/values/cab.h"

#include <string>

// Settings of the agent that works for the online service beside the viewer. They stand in sections
// in sections, which a path such as "Service/main" names.
class RSAgentPrefs {
public:
    explicit RSAgentPrefs(const std::string& path);

    // The fallback for what is missing or is something else.
    std::string getString(const char* key, const std::string& fallback = {}) const;
    bool getBool(const char* key, bool fallback) const;

private:
    CAS::Cab outermost_;
    CAS::Cab section_; // in that
};
