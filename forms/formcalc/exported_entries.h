#pragma once

void ExportFormCalcEntries();
