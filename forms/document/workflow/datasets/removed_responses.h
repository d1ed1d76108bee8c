#pragma once

#include "forms/host/values/text.h"

#include <set>
#include <string>

// A response file remembers which responses have left it, for an archive or for good: a server that
// doesn't let go of them offers them again.

void RememberRemovedResponse(PDDoc dataSet, const CAS::Text& name);
std::set<std::string> ListRemovedResponses(PDDoc dataSet);
void ForgetRemovedResponses(PDDoc dataSet);
