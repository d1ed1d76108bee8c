/*
 * Gives a body to a number of functions of this namespace, and each body does nothing but pass a
 * group label and its own name to raiseMissingEntry, so callers link and a call tells which entry
 * was wanted. Those listed in Cos.def get theirs from the macro ENTRY, the rest are written out
 * below it; no document is touched in either case.
 */
#include "pellumo/core/tables.h"
#include "pellumo/cos/files.h"
#include "pellumo/cos/objects.h"

#pragma GCC diagnostic ignored "-Wunused-parameter"

namespace pellumo::cos {

// Includes of Cos.def turn each ENTRY line into a whole function: #entry makes the name a string,
// so the report can't drift from the function's name.
#define ENTRY(number, result, entry, parameters)                                                   \
    result entry parameters                                                                        \
    {                                                                                              \
        raiseMissingEntry("Cos", #entry);                                                          \
    }
#define NAMED(number, entry)
// clang-format off
#include "pellumo/api/entries/Cos.def"
// clang-format on
#undef ENTRY
#undef NAMED

OpenResult openFile(const std::string& path, CosDoc& document, const AskPassword& ask)
{
    raiseMissingEntry("cos", "openFile");
}
void saveWhole(CosDoc document, const std::string& path)
{
    raiseMissingEntry("cos", "saveWhole");
}
void saveIncrementally(CosDoc document, const std::string& path)
{
    raiseMissingEntry("cos", "saveIncrementally");
}
bool isDocDirty(CosDoc document)
{
    raiseMissingEntry("cos", "isDocDirty");
}
CosObj getTrailer(CosDoc document)
{
    raiseMissingEntry("cos", "getTrailer");
}
std::int32_t getGenerationNumber(CosObj object)
{
    raiseMissingEntry("cos", "getGenerationNumber");
}
DocumentId getDocumentId(CosDoc document)
{
    raiseMissingEntry("cos", "getDocumentId");
}
PdfVersion getVersion(CosDoc document)
{
    raiseMissingEntry("cos", "getVersion");
}
void setVersion(CosDoc document, PdfVersion version)
{
    raiseMissingEntry("cos", "setVersion");
}
bool isEncrypted(CosDoc document)
{
    raiseMissingEntry("cos", "isEncrypted");
}
bool isOpenedAsOwner(CosDoc document)
{
    raiseMissingEntry("cos", "isOpenedAsOwner");
}

}
