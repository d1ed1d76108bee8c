#pragma once

#include "pellumo/api/pelu_view.h"
#include "pellumo/core/tables.h"

#include <functional>
#include <optional>
#include <string>

// From a file to a document on screen.

namespace pellumo::view {

// Calls the entry as it stands in the table, where a plug-in may have replaced it. Null when that
// one has opened nothing; raises what keeps a document from opening.
ViewDoc openFile(Path path, FileSystem fileSystem, HostText title = nullptr);

// The window that shows the file, or null.
ViewDoc findShownFile(Path path, FileSystem fileSystem);

// The name of its file, and of one in a table the first cell, such as who has sent it.
std::string describeFile(PDDoc document);

// Asked for the password of a document, and again while it is wrong, until there is no answer.
// Gets what `describeFile` says.
using PasswordQuestion = std::function<std::optional<std::string>(const std::string& name)>;
PasswordQuestion& documentPasswordQuestion();

void addOpeningEntries(TableBuilder<PeluViewTable>& table);

}
