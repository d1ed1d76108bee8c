// Opens FDF, which mostly has no cross-reference table, and copies all that its catalog leads to
// into another document, as an import does with values and actions. Seeds: what `./run FORM export`
// writes.
//
// Needs: pellumo/core/atoms.cpp pellumo/core/errors.cpp pellumo/cos pellumo/support/numbers.cpp
// Needs: pellumo/support/secret.cpp

#include "pellumo/core/errors.h"
#include "pellumo/cos/files.h"
#include "pellumo/cos/objects.h"

using namespace pellumo;
using namespace pellumo::cos;

// Atoms are never given back: with -fork=1 a new process takes over before they run out.
extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* bytes, std::size_t size)
{
    CosDoc data = nullptr;
    const CosDoc target = newDocument();
    catchError([&] {
        if (openBytes(std::string{reinterpret_cast<const char*>(bytes), size}, "%FDF-", data)
            == OpenResult::opened)
            copyObject(getDocRoot(data), target, true);
    });
    closeDocument(data);
    closeDocument(target);
    return 0;
}
