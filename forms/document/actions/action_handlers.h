#pragma once

// The host learns how to perform and to edit each of these actions.
void RegisterSubmitFormAction();
void RegisterResetFormAction();
void RegisterImportDataAction();
