#pragma once

#include "forms/host/files/path.h"
#include "forms/package/zip/file_system.h"

#include <cstdint>
#include <exception>
#include <memory>

// Packages in the host's file systems.

// A host file call ended with this error.
class ASPkgException : public std::exception {
public:
    explicit ASPkgException(std::int32_t hostError)
        : hostError_(hostError)
    {
    }
    std::int32_t hostError() const { return hostError_; }

private:
    std::int32_t hostError_;
};

// There is one for each file system of the host. It makes no names of texts.
class ASPkgFileSystem final : public pkg::IPkgFileSystem {
public:
    explicit ASPkgFileSystem(FileSystem fileSystem)
        : fileSystem_(fileSystem)
    {
    }

    std::shared_ptr<pkg::IPkgFSFile> openFile(
        const std::shared_ptr<pkg::IPkgFSFileName>& name, std::uint32_t mode) override;
    std::shared_ptr<pkg::IPkgFSFile> createTempFile() override;
    std::shared_ptr<pkg::IPkgFSFile> reopenTempFile(
        const std::shared_ptr<pkg::IPkgFSFileName>& name, std::uint32_t mode) override;
    void deleteFile(const pkg::IPkgFSFileName& name) override;
    std::shared_ptr<pkg::IPkgFSFileName> makeFileName(const std::string& path) override;
    std::shared_ptr<pkg::IPkgFSFile> createReplacement(
        const std::shared_ptr<pkg::IPkgFSFileName>& name, std::uint32_t mode) override;

private:
    FileSystem fileSystem_;
};

ASPkgFileSystem& GetASPkgFileSystem(FileSystem fileSystem);
std::shared_ptr<pkg::IPkgFSFileName> MakeASPkgFSFileName(const CAS::Path& path);
