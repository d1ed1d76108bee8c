#pragma once

#include "forms/document/workflow/doc_form_state.h"
#include "forms/host/files/path.h"

// What the host asks of files before they are distributed.

enum class PreparationResult { refused = 0, prepared = 1, hasNoFields = 2 };
// Leaves the form and a clean copy of it with the pending documents; see form_and_copy.h.
PreparationResult PrepareFormFileForDistribution(const CAS::Path& path);

SubmitKind GetEmailSubmitStateOfFile(const CAS::Path& path); // `none` for what can't be opened
bool IsDocumentInWorkflow(PDDoc document);

void ExportDistributionEntries(); // into the table FormsPrivate
