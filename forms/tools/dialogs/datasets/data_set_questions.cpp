/*
 * Runs the dialogs on response files for callers that want just the outcome. A cancelled dialog
 * gives an empty list or a default choice, so callers need no item ids.
 */
#include "forms/document/workflow/above/tools.h"
#include "forms/tools/dialogs/datasets/add_to_data_set_dialog.h"
#include "forms/tools/dialogs/datasets/archive_dialog.h"
#include "forms/tools/dialogs/datasets/returned_forms_dialogs.h"

std::vector<CAS::Path> RunAddReturnedFormsDialog()
{
    CAddReturnedFormsDialog dialog;
    return dialog.runModal() == okItemId ? dialog.getPaths() : std::vector<CAS::Path>{};
}

DataSetChoice RunAddToDataSetDialog(ViewDoc returnedForm)
{
    CAddToDataSetDialog dialog{returnedForm};
    if (dialog.runModal() != okItemId)
        return {};
    return {dialog.dataSetPath, dialog.mode == CAddToDataSetDialog::Mode::create};
}

DataSetChoice RunArchiveDialog(ViewDoc dataSet)
{
    CArchiveDialog dialog{dataSet};
    if (dialog.runModal() != okItemId)
        return {};
    // An open document goes along with the choice, and closing it passes to the caller.
    DataSetChoice choice{.isNew = dialog.newArchive, .document = dialog.archiveInfo};
    dialog.getResultPath(choice.path);
    return choice;
}
