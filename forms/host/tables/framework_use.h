#pragma once

// Whether the host has a framework of shared interfaces. Each is asked for where it is used, so
// nothing is started or ended.
bool NEFStart();

// Whether the host can reach the service through which forms are distributed. Asked once.
bool IsWorkflowServiceAvailable();
