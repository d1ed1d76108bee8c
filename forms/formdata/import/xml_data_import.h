#pragma once

#include "forms/host/files/path.h"

// XDP and XML data on its way into an open form. What fails raises a host error. Both answer
// whether the data was taken.

// Into an XFA form as it is, into any other as FDF.
bool ImportXMLDataIntoDoc(ViewDoc view, PDDoc document, const CAS::Path& path);

// Into the XFA form, and then what an XDP carries as FDF, such as its annotations.
bool ImportXDPDataIntoDoc(PDDoc document, const CAS::Path& path);
