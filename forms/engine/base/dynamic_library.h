#pragma once

#include "forms/engine/base/xq_string.h"

#include <memory>

// A framework that the plug-in brings along, in the folder "Frameworks" beside its code. What can't
// be found raises EngineError::cannotLoadLibrary, or answers null when the caller asks to fail
// quietly.
class xqDynamicLibrary {
public:
    // Unless it is a file name, ".framework" is added to a name without an extension.
    explicit xqDynamicLibrary(const xqString& name, bool isFileName = false);

    const xqString& getFileName() const { return fileName_; }
    bool load(bool failsQuietly = false);
    void* getSymbol(const xqString& name, bool failsQuietly = false) const;

private:
    xqString fileName_;
    void* framework_ = nullptr;
};

std::unique_ptr<xqDynamicLibrary> LoadDynamicLibrary(
    const xqString& name, bool failsQuietly = false, bool isFileName = false);
