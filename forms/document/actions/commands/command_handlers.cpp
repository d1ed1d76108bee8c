/*
 * Gives the host one handler for each command name; the way back only ends the notifications they
 * listen to, as the handlers themselves are static and outlast it.
 */
#include "forms/document/actions/commands/command_handlers.h"

#include "forms/document/actions/form_actions.h"
#include "forms/host/tables/atoms.h"
#include "pellumo/api/as_extra.h"

void RegisterFormCommands()
{
    PeluView.registerCommandHandler("DocHasFormInfo"_atom, &GetDocInfoCommandHandler());
    PeluView.registerCommandHandler("Submit"_atom, &GetSubmitCommandHandler());
}

void UnregisterFormCommands()
{
    ReleaseFormCommandState();
}

void CopyCommandParams(HostCommand command, HostCab into)
{
    ASExtra.clearCab(into);
    ASExtra.copyCabInto(into, PeluView.getCommandCab(command, commandParamsKey, true));
}
