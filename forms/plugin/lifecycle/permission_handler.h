#pragma once

// Refuses for documents with an XFA form what would break it: others may neither change its pages
// nor draw fields on them.
void RegisterXFAPermissionHandler();
