#pragma once

// The plug-in's use of the host's framework libraries. Each is started when it is first needed, and
// ended when the plug-in is unloaded.

// False when the host has none; the next call then tries again.
bool NEFStart();
void NEFStop();

// Whether the host can reach the service through which forms are distributed. Asked once.
bool IsWorkflowServiceAvailable();

void AcquireEngineFramework();
void ReleaseEngineFramework();
