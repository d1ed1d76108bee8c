#pragma once

// The action "ResetForm": the host learns how to perform and to edit it.
void RegisterResetFormAction();
