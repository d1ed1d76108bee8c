#pragma once

#include "forms/document/xfa_form/mirror/own_value.h"

#include <string>
#include <vector>

// "price (12,50), count (many)": as many as an alert has room for, and how many there are beside
// them.
std::string ListXFAValues(const std::vector<XFAOwnValue>& values);
