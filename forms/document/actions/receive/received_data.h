#pragma once

#include "forms/document/datafiles/data_formats.h"
#include "forms/document/datafiles/fdf_files.h"
#include "forms/host/values/text.h"

#include <cstdint>
#include <functional>

// What all roads of an answer share.

// FDF as it is, or a host error. XFDF as FDF, or null after the person has been told why not.
SharedFDF OpenReceivedFDF(const CAS::Path& path, DataFormat format);

// Tells the listeners. False when one of them is against the import.
bool AnnounceReceivedFDF(CosDoc data);

void ReportDataNotHandled(ViewDoc view); // which may be null

// Takes an answer into its form, and gives the error. It may be too much for the form's scripts or
// the memory: then that is told, and people keep what they have typed.
std::int32_t TakeAnswer(const std::function<void()>& take);
