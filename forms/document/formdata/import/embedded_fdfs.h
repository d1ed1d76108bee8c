#pragma once

#include "forms/document/datafiles/fdf_files.h"
#include "forms/document/formdata/import/import_budget.h"

#include <optional>
#include <vector>

// FDF as the envelope of other FDF. What is wrong with it raises FormDataError::badFDF.

inline constexpr std::size_t maxEmbeddedFDFs = 1000;

// The file specifications of the FDF files in an envelope; nothing when the data is no envelope.
std::optional<std::vector<CosObj>> ListEmbeddedFDFs(CosDoc data);

// For an encrypted one the person is asked for the password, until it is right or he gives none.
OwnedFDF OpenEmbeddedFDF(PDDoc document, CosObj fileSpecification, ImportBudget& budget);
