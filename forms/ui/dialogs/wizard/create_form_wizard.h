#pragma once

// Asks how a new form is to be made, and from what. The work follows when the host is idle.
void RunCreateFormWizard();
