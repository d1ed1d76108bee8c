#pragma once

// The commands of the forms layer in the host's menus, task pane and toolbars, which the host
// defines by name.

void RegisterFormsMenusAndTools();

// Once there is a holder, the tasks are set up as soon as the host has built its task pane.
void CreateFormsMenuHolder();
void ForgetFormsMenuHolder();
