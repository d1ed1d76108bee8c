#pragma once

#include "forms/formdata/data_formats.h"
#include "forms/formdata/files/fdf_files.h"

// What all roads of an answer share.

// FDF as it is, XFDF as FDF. Raises a host error for what is neither.
SharedFDF OpenReceivedFDF(const CAS::Path& path, DataFormat format);

// Tells the listeners. False when one of them is against the import.
bool AnnounceReceivedFDF(CosDoc data);

// The view may be null. Nothing happens for 0.
void ReportReceivedDataError(ViewDoc view, std::int32_t error);
void ReportDataNotHandled(ViewDoc view);
