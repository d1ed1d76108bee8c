#pragma once

void ReleaseFormFontCache();
