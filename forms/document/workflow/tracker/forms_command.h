#pragma once

// The command "Forms", which stands behind the links of the tracker. Installed once a run.
void InstallFormsCommand();
