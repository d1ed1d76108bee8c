#pragma once

#include "forms/host/values/text.h"

#include <set>
#include <string>

// A response file remembers which responses have left it, for an archive or for good: a server that
// doesn't let go of them offers them again, and so do people who add all their mails each week.

void RememberRemovedResponse(PDDoc dataSet, const CAS::Text& name);
std::set<std::string> ListRemovedResponses(PDDoc dataSet);
// What known_answers.h keeps of them.
void RememberRemovedWords(PDDoc dataSet, const CAS::Text& words);
std::set<std::string> ListRemovedWords(PDDoc dataSet);

void AddRemovedResponses(PDDoc dataSet, PDDoc source); // that another copy remembers
void ForgetRemovedResponses(PDDoc dataSet);
