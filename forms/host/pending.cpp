#include "forms/host/forms_menus.h"

// The host's menus don't reach the forms layer yet.

void RegisterFormsMenusAndTools() { }
void CreateFormsMenuHolder() { }
void ForgetFormsMenuHolder() { }
