/*
 * Runs a script for other code in an `Exec` event of its own and gives back what the script leaves
 * in `event.value`. The two entry points differ in the event's type, the text's encoding and what
 * counts as success. The caller frees the text with PeluSupport.freeMemory.
 */
#include "forms/document/scripts/events/script_event.h"
#include "forms/document/scripts/field_scripts.h"
#include "forms/fields/above/scripts.h"
#include "forms/host/tables/atoms.h"
#include "forms/host/tables/host_calls.h"
#include "pellumo/api/errors.h"
#include "pellumo/api/pelu_support.h"

#include <cstring>

namespace {

char* copyForCaller(std::string_view bytes)
{
    // Enough to end UTF-16 text as well as text of single bytes.
    constexpr std::size_t zeroUnit = 2;
    auto* copy = static_cast<char*>(PeluSupport.allocMemory(bytes.size() + zeroUnit));
    if (!copy)
        raiseHostError(errOutOfMemory);
    std::memset(copy + bytes.copy(copy, bytes.size()), 0, zeroUnit);
    return copy;
}

struct ExecResult {
    bool isAccepted = false;
    bool hasRun = false;
};

ExecResult execute(
    PDDoc document, const char* script, char** out, Atom type, FormString::Kind outKind)
{
    if (out)
        *out = nullptr;
    // Keeps both answers false when something in the try fails, the copying included, since it is
    // set last.
    ExecResult result;
    tryHost([&] {
        FormString value("", FormString::pdfDocEncoding);
        ScriptEvent event{document, type, "Exec"_atom};
        event.lend("esValue", value);
        const bool hasRun = event.run(FormString(script, FormString::detect));
        if (event.isAccepted() && out && !value.isEmpty())
            *out = copyForCaller(value.as(outKind).bytes());
        result = {event.isAccepted(), hasRun};
    });
    return result;
}

}

bool ExecuteDocScript(PDDoc document, const char* script, char** out, bool asDocEvent)
{
    const Atom type = asDocEvent ? "Doc"_atom : "External"_atom;
    return execute(document, script, out, type, FormString::hostEncoding).isAccepted;
}

bool ExecuteInternalScript(PDDoc document, const char* script, char** out)
{
    // A script that throws can leave the event accepted, so here it must also have run.
    const ExecResult result = execute(document, script, out, "Internal"_atom, FormString::utf16);
    return result.isAccepted && result.hasRun;
}
