#pragma once

#include "forms/package/zip/file_system.h"

#include <cstdint>
#include <memory>
#include <optional>

namespace pkg::zip {

// The file that an update writes. One that isn't committed is rolled back at the latest when the
// object is destroyed, then without a word about errors.
class UpdateTarget {
public:
    explicit UpdateTarget(std::shared_ptr<IPkgFSFile> file);
    virtual ~UpdateTarget() = default;

    const std::shared_ptr<IPkgFSFile>& file() const { return file_; }
    virtual void commit() = 0;
    virtual void rollBack() = 0;

protected:
    std::shared_ptr<IPkgFSFile> file_;
};

// The package's own file. The update writes behind all that is there, or from `cutAt` on; what
// stood there is kept in memory.
std::unique_ptr<UpdateTarget> updateInPlace(
    std::shared_ptr<IPkgFSFile> file, std::optional<std::uint64_t> cutAt);

// A file by that name, which comes into being with the commit. One that is there already, and be it
// the package's own, is replaced then.
std::unique_ptr<UpdateTarget> updateInto(
    const std::shared_ptr<IPkgFSFileName>& name, std::uint32_t mode);

}
