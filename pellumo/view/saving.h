#pragma once

#include "pellumo/api/pelu_view.h"

#include <filesystem>

namespace pellumo::view {

// Ends what is being edited and saves, with SaveParams::Flags. A null path is the document's own
// file. 0, or the code of the error.
std::int32_t saveTo(ViewDoc document, FileSystem fileSystem, Path path, std::uint16_t flags);

// The document that is to be written where the person saves this one in that file. A response that
// was opened from the file's table goes back into its row, and the whole table is written. Raises
// cos::errFileOfOpenDoc for the file of any other document, and errFileHasAnswers for a
// response file of which this one is no state.
ViewDoc settleInFile(ViewDoc document, FileSystem fileSystem, Path path);

// Whether the document may take the place of what stands there. The person is asked, unless that is
// its own file, or the one that holds it.
bool mayReplace(PDDoc document, const std::filesystem::path& file);

// Where a plug-in writes. When a script has set that off, the person may take the
// dialog for another one, and have named a file that is to be read: he is asked before it goes.
bool saveFileDialog(
    FileDialogRecord* record, FileSystem* fileSystem, Path* path, std::int16_t* chosenFilter);

// As the form itself wants it. The person is asked where he would lose what he hasn't saved. A form
// may forget what its own scripts have changed.
void closeForForm(ViewDoc document, bool forgetsChanges = false);

}
