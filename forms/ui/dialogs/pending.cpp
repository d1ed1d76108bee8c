#include "forms/ui/dialogs/dialogs.h"

// No dialog exists yet: each is cancelled as soon as it is asked for.

void StartCreateFormWizard(void*) { }
