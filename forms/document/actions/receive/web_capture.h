#pragma once

// The host's web capture hands FDF, XFDF and XDP that it has fetched to the plug-in.

// Nothing happens where the host has none.
void RegisterWebCaptureHandlers();
void EndAllWebCaptureConversions();
