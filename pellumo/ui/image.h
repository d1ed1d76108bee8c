#pragma once

#include "pellumo/api/pelu_view.h"

#include <map>
#include <string>

// Whatever can stand behind a HostImage.
struct HostImageRecord {
    virtual ~HostImageRecord() = default;

    std::string name; // for those who can't see it; may be empty
};

namespace pellumo::ui {

// An icon as its files hold it, one file for each look that the plug-in gave.
struct IconImage : HostImageRecord {
    std::map<std::uint16_t, std::string> looks;
};

}
