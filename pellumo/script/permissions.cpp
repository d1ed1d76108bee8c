/*
 * Decides whether scripts may run, on whose behalf the present one runs, and which addresses and
 * export paths it may use. The engine counts as on when two switches kept here, one held by the
 * stopped form and a preference all agree. Who calls is judged by the line number that the calling
 * code reports: host code starts at hostFirstLine, console code at consoleFirstLine above it. The
 * type and name of the current event are weighed as well. Questions about rights that a document,
 * object or context might hold by itself are answered with no.
 */
#include "pellumo/core/atoms.h"
#include "pellumo/net/trust.h"
#include "pellumo/script/engine.h"
#include "pellumo/support/path_record.h"
#include "pellumo/text/text.h"
#include "pellumo/text/text_record.h"
#include "pellumo/ui/ui.h"

#include <algorithm>
#include <cctype>

namespace pellumo::script {
namespace {

bool isOffForGood = false;
bool isAwake = true;

std::string inLowerCase(std::string text)
{
    for (char& c : text)
        c = static_cast<char>(std::tolower(static_cast<unsigned char>(c)));
    return text;
}

// A script at the console may call functions of the file, knowingly or not, such as one that the
// file has put in the place of the host's. They must not borrow its rights.
bool isCalledByConsole(ScriptContext context)
{
    return callingLine(context) >= consoleFirstLine;
}

}

void switchOff()
{
    isOffForGood = true;
}

bool isEngineEnabled()
{
    return !isOffForGood && isAwake && !StoppedFormAsked::isOn
        && ui::getBoolPref("JSPrefs", "EnableJS", true);
}

void setEngineIdleState(bool enabled)
{
    isAwake = enabled;
}

bool isDocScriptingAllowed(PDDoc)
{
    return false;
}

bool isTrustedContext(ScriptObject)
{
    return false;
}

bool isPrivilegedContext(ScriptContext)
{
    return false;
}

bool checkCallerRecord(ScriptContext context, const ScriptCaller* callers, std::int32_t)
{
    // No list means that anyone may call. Otherwise the list ends at type none, a name of none
    // fits any event of that type, and the first entry that fits decides.
    if (!callers)
        return true;
    const auto cabinet = static_cast<HostCab>(getPrivateData(getCurrentContext(), "Event"));
    if (!cabinet)
        return false;
    const Atom type = text::getCabAtom(cabinet, "asType", Atom::none);
    const Atom name = text::getCabAtom(cabinet, "asName", Atom::none);
    for (; callers->type != Atom::none; ++callers)
        if (callers->type == type && (callers->name == Atom::none || callers->name == name))
            return type != "Console"_atom || isCalledByConsole(context);
    return false;
}

bool isCalledByHost(ScriptContext context)
{
    const int line = callingLine(context);
    return !getCurrentContext()
        && (line == 0 || (line >= hostFirstLine && line < consoleFirstLine));
}

bool checkURLAccess(PDDoc document, URLAccess kind, HostText address, bool mayAsk, bool)
{
    if (isForNobody())
        return false;
    const net::Wish wish{document, kind == URLAccess::file ? net::Wish::readFile : net::Wish::reach,
        utf8Of(address)};
    return mayAsk ? net::askFor(wish) : net::isGranted(wish);
}

bool checkContextURLAccess(ScriptContext, PDDoc, HostText address)
{
    // Browsers skip blanks and control characters in a scheme.
    std::string text = inLowerCase(utf8Of(address));
    // They go wherever they stand, so "Java\tScript:x" is compared as "javascript:x".
    std::erase_if(text, [](unsigned char c) { return c <= ' '; });
    return std::ranges::any_of(
        std::initializer_list<const char*>{"javascript:", "vbscript:", "data:"},
        [&](const char* scheme) { return text.starts_with(scheme); });
}

bool isDocBlockedFromNetwork(PDDoc)
{
    return false; // the person is asked instead
}

bool isSafeExportPath(FileSystem, Path path, const char* extension)
{
    std::error_code missing;
    // The extension is passed in lower case without its dot: "fdf" accepts "Form.FDF". The error
    // code keeps a file that does not exist yet from throwing here.
    return path && inLowerCase(path->file.extension()) == std::string{"."} + extension
        && !std::filesystem::is_symlink(path->file, missing);
}

}
