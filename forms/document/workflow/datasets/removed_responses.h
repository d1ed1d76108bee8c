#pragma once

#include "forms/host/values/text.h"
#include "pellumo/api/types.h"

#include <set>
#include <string>
#include <vector>

// A response file remembers which responses have left it, for an archive or for good: a server that
// doesn't let go of them offers them again, and so do people who add all their mails each week.

void RememberRemovedResponse(PDDoc dataSet, const CAS::Text& name);
std::set<std::string> ListRemovedResponses(PDDoc dataSet);
// What known_answers.h keeps of them.
void RememberRemovedWords(PDDoc dataSet, const CAS::Text& words);
std::set<std::string> ListRemovedWords(PDDoc dataSet);

void AddRemovedResponses(PDDoc dataSet, PDDoc source); // that another copy remembers
void ForgetRemovedResponses(PDDoc dataSet);

// Texts that a response file keeps under a key of its collection, for what else it has to remember.
void RememberText(PDDoc dataSet, Atom key, const CAS::Text& text);
std::vector<std::string> ListRememberedTexts(PDDoc dataSet, Atom key); // as they have come
