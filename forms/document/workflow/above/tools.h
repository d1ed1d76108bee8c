#pragma once

#include "forms/host/files/path.h"
#include "forms/host/values/text.h"
#include "pellumo/api/types.h"

#include <vector>

class DocFormState;

// What workflows ask of the tools that people work with. forms/tools/ answers.

// The button with which a form that is sent out comes back as a whole. It is hidden, and submits to
// this address until the distribution puts the real one in its place.
inline constexpr char submitButtonPlaceholderURL[] = "mailto:responses@example.invalid";

// Near the top right corner, as the first page has it. The name, which may be null, gets that of
// the new field. False when no button could be made.
bool AddDistributionSubmitButton(PDDoc document, std::int32_t pageIndex, CAS::Text* name);

// Asks how a new form is to be made, and from what. The work follows when the host is idle.
void RunCreateFormWizard();

// The host finds places in a page that look like fields, and makes fields of them.

// A null view asks whether the host can do it at all.
bool CanRunFieldDetection(ViewDoc view);
// On the active document, as it is; nothing happens where the host has no such command.
void ExecuteFieldDetectionCommand();

// What will become of a form that can't be saved with its data. The warning has a box; once it is
// confirmed with that ticked, it counts as confirmed without being shown.
enum class NoSaveWarning { inPortfolio, inAttachment };
void RunNoSaveWarning(DocFormState& state, NoSaveWarning kind);

// Questions about data sets; no path when the person cancels.

std::vector<CAS::Path> RunAddReturnedFormsDialog();
struct DataSetChoice {
    CAS::Path path;
    bool isNew = false;
    PDDoc document
        = nullptr; // as its check has opened an archive that exists; the caller's to close
};
DataSetChoice RunAddToDataSetDialog(ViewDoc returnedForm);
DataSetChoice RunArchiveDialog(ViewDoc dataSet);
