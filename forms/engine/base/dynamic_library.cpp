/*
 * Loads frameworks from the plug-in's own folder and finds functions in them by name. The
 * constructor settles the file name, load must succeed before getSymbol can find anything, and
 * both report a failure through one helper that throws or stays silent. LoadDynamicLibrary joins
 * the first two steps and hands over a library only when it is loaded.
 */
#include "forms/engine/base/dynamic_library.h"

#include "forms/engine/base/engine_error_ids.h"
#include "forms/engine/base/exceptions.h"
#include "forms/engine/base/io/file_id.h"
#include "forms/engine/base/messages.h"
#include "system/bundle.h"

namespace {

xqString withExtension(const xqString& name)
{
    xqFileId file(name);
    file.setDefaultExtension("framework"_xq);
    return file.getNormalizedName();
}

void raiseLibraryError(const xqString& name, bool failsQuietly)
{
    if (failsQuietly)
        return;
    xqExFull error(xqMessage(EngineError::cannotLoadLibrary, name));
    // The loader's message goes behind, so the first id stays cannotLoadLibrary.
    error.appendMessages(xqExFull(xqMessage(EngineError::loaderText, xqString())), true);
    throw error;
}

}

xqDynamicLibrary::xqDynamicLibrary(const xqString& name, bool isFileName)
    : fileName_(isFileName ? name : withExtension(name))
{
}

bool xqDynamicLibrary::load(bool failsQuietly)
{
    // The address of a function in this code tells which bundle it belongs to.
    const os::Bundle& plugin = os::bundleOf(reinterpret_cast<const void*>(&LoadDynamicLibrary));
    framework_
        = os::loadFramework(plugin.executable.parent_path() / "Frameworks" / fileName_.c_str());
    if (!framework_)
        raiseLibraryError(fileName_, failsQuietly);
    return framework_;
}

void* xqDynamicLibrary::getSymbol(const xqString& name, bool failsQuietly) const
{
    // Without a loaded framework every name counts as missing.
    void* symbol = framework_ ? os::findFunction(framework_, name.c_str()) : nullptr;
    if (!symbol)
        raiseLibraryError(name, failsQuietly);
    return symbol;
}

std::unique_ptr<xqDynamicLibrary> LoadDynamicLibrary(
    const xqString& name, bool failsQuietly, bool isFileName)
{
    auto library = std::make_unique<xqDynamicLibrary>(name, isFileName);
    return library->load(failsQuietly) ? std::move(library) : nullptr;
}
