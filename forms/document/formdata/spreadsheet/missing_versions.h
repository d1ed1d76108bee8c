#pragma once

struct CollectedFiles;

// Among the data whose form isn't here, one code may stand for two items if they come from several
// versions of it. That is told once for each form. All other rows have been read before.
void TellOfMissingVersions(CollectedFiles& collected);
