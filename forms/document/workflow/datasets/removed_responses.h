#pragma once

#include "forms/host/files/path.h"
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

// People replace the file that they have put into a collection's folder, and several use the same
// name for theirs. So the response file also remembers what it has read there.
//
// Data without its form has names that programs never use twice, and no digest.
bool IsReturnedForm(const CAS::Text& name);
std::string DigestReturnedFile(const CAS::Text& name, const CAS::Path& path);
void RememberReadFile(PDDoc dataSet, const std::string& digest);
std::set<std::string> ListReadFiles(PDDoc dataSet);
// For a file whose name another one has had before: the same in all programs that gather.
CAS::Text NameLaterFile(const CAS::Text& name, const std::string& digest);

void AddRemovedResponses(PDDoc dataSet, PDDoc source); // that another copy remembers
void ForgetRemovedResponses(PDDoc dataSet);
