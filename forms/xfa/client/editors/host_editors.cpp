/*
 * Creates the button and check editors for a manager and hands their ownership to it.
 */
#include "forms/xfa/client/editors/host_editors.h"

#include "forms/xfa/client/editors/button_editors.h"
#include "forms/xfa/client/editors/host_manager.h"

void AddXFAHostEditors(piXFAClientManager& manager)
{
    manager.addEditor(std::make_unique<piXFAButtonEditor>(manager));
    manager.addEditor(std::make_unique<piXFACheckEditor>(manager));
}
