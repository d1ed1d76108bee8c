/*
 * Fills two function tables for the host. Most of the first comes from ASExtra.def, whose entries
 * are bound to the functions of the same names in namespace text; the two file system entries and
 * bestEncoding are written here by hand.
 */
#include "pellumo/api/file_operations.h"
#include "pellumo/api/pelu_script_interface.h"

#include "pellumo/core/tables.h"
#include "pellumo/support/path_record.h"
#include "pellumo/support/remote_files.h"
#include "pellumo/text/encodings.h"
#include "pellumo/text/text.h"

#define PELU_TABLE_TYPE ASExtraTable
#define PELU_ENTRIES "pellumo/api/entries/ASExtra.def"
#include "pellumo/core/table_builder.inc"

#define PELU_TABLE_TYPE PeluScriptInterfaceTable
#define PELU_ENTRIES "pellumo/api/entries/PeluScriptInterface.def"
#include "pellumo/core/table_builder.inc"

namespace pellumo {
namespace {

// The text must be in form 0, highest byte first, and length counts bytes, not characters.
std::int32_t bestEncoding(const void* text, std::int32_t length, std::int32_t wanted)
{
    const std::string_view bytes{static_cast<const char*>(text), static_cast<std::size_t>(length)};
    return suitableEncoding(decodeUnicode(bytes, 0), wanted);
}

// Null covers a null path, a path that is not remote and folders without this operation, so both
// callers need a single test.
const RemoteFolders* foldersOffering(Path path, const char* operation)
{
    const RemoteFolders* folders = path && path->remote ? path->remote->folders : nullptr;
    return folders && folders->offers(operation) ? folders : nullptr;
}

}

void installTextTables()
{
    TableBuilder<ASExtraTable> extra{0x50000};
// ASExtra.def is read again with this meaning of ENTRY, so an entry added there also needs its
// function in namespace text.
#define ENTRY(number, result, name, parameters) extra.set(ASExtra.name, text::name);
#define NAMED(number, name)
#include "pellumo/api/entries/ASExtra.def"
#undef ENTRY
#undef NAMED
    extra.set(queryFileSysOperation, [](FileSystem, Path path, const char* operation) {
        return foldersOffering(path, operation) ? 0 : errNotSupported;
    });
    extra.set(doFileSysOperation,
        [](FileSystem, Path path, const char* operation, HostCab parameters) -> std::int32_t {
            const RemoteFolders* folders = foldersOffering(path, operation);
            return folders ? folders->perform(operation, *path, parameters) : errNotSupported;
        });

    TableBuilder<PeluScriptInterfaceTable> scripts{0x70000};
    scripts.set(PeluScriptInterface.bestEncoding, bestEncoding);
}

}
