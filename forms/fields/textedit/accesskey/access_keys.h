#pragma once

// While it is installed, the access key of a field of an XFA form gives that field the focus.
void InstallAccessKeyHandler();
void RemoveAccessKeyHandler();
