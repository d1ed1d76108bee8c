#include "forms/xfa/client/fdf/xml_data_files.h"

// Nothing can be converted yet.

bool XFAExportAnnotsAsXFDF(FileSystem, Path, CosDoc)
{
    return false;
}
CosDoc XFAConvertXMLFileToPDFTree(FileSystem, Path)
{
    return nullptr;
}
CosDoc ConvertXMLFileToPDFTreeForSubmit(FileSystem, Path)
{
    return nullptr;
}
