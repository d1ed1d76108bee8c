#pragma once

// Sets up the host's toolbar "HiddenForms", whenever the host builds its toolbars.
void BuildHiddenFormsToolbar(void* clientData);
