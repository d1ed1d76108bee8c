#include "forms/engine/base/exceptions.h"
#include "forms/xfa/client/fdf/fdf_xml.h"

// Data sets don't fill the fields of a document yet.

xqDocument ConvertXDPToCosXML(xqElementImpl&, bool)
{
    ThrowEngineText("The file holds no XFDF. Importing XDP and other XML data is not supported.");
}
