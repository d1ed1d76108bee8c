#pragma once

#include "pellumo/app/refusal.h"
#include "pellumo/core/atoms.h"
#include "pellumo/support/support.h"

namespace pellumo {

// A file that the person has named, as the host's routines take it. Throws Refusal.
class OwnPath {
public:
    explicit OwnPath(const std::string& file)
        : path_{support::createPath(fileSystem(), internAtom("POSIXPath"), file.c_str(), nullptr)}
    {
        if (!path_)
            throw Refusal{inQuotes(file) + " names no file"};
    }
    ~OwnPath() { support::releasePath(fileSystem(), path_); }
    OwnPath(const OwnPath&) = delete;
    OwnPath& operator=(const OwnPath&) = delete;

    static FileSystem fileSystem() { return support::getDefaultFileSystem(); }
    Path get() const { return path_; }

private:
    Path path_;
};

}
