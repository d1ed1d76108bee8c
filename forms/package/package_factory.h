#pragma once

#include "forms/package/package.h"

#include <cstdint>
#include <memory>
#include <string>
#include <string_view>

namespace pkg::zip {

// Opens packages. `mode` is a sum of OpenMode; without openRead, or with openTruncate, the package
// is new. Options and parser are not owned and must live as long as the package.
class ZipPackageFactory {
public:
    std::shared_ptr<ZipPackage> openPackage(const std::string& path, std::uint32_t mode,
        const IPkgOptions* options = nullptr, IXMLParser* parser = nullptr);
    std::shared_ptr<ZipPackage> openPackage(const std::shared_ptr<IPkgFSFileName>& name,
        std::uint32_t mode, const IPkgOptions* options = nullptr, IXMLParser* parser = nullptr);
    std::shared_ptr<ZipPackage> openPackage(std::shared_ptr<IPkgFSFile> file,
        const IPkgOptions* options = nullptr, IXMLParser* parser = nullptr);
    std::shared_ptr<ZipPackage> createPackage(const std::string& path, std::string_view mimeType,
        bool beginsUpdate, const IPkgOptions* options = nullptr, IXMLParser* parser = nullptr);

    // Whether the file starts as a package does. Parts of a split one throw.
    bool isPackage(const std::string& path);
    bool isPackage(const std::shared_ptr<IPkgFSFileName>& name);
    bool isPackage(IPkgFSFile& file);

    // For packages opened from now on; where paths lead, and who reads properties documents.
    void setFileSystem(IPkgFileSystem& fileSystem) { fileSystem_ = &fileSystem; }
    void setXMLParser(IXMLParser* parser) { parser_ = parser; }

private:
    IPkgFileSystem* fileSystem_ = &GetBasePkgFileSystem();
    IXMLParser* parser_ = nullptr;
};

ZipPackageFactory& GetPackageFactory();

}
