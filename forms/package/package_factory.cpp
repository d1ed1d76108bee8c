/*
 * Opens, creates and recognises packages. The overloads lead into each other: a path becomes a
 * file name, the name an open file, and the file a package.
 */
#include "forms/package/package_factory.h"

#include "forms/package/package_exception.h"

#include <utility>

namespace pkg::zip {

std::shared_ptr<ZipPackage> ZipPackageFactory::openPackage(
    const std::string& path, std::uint32_t mode, const IPkgOptions* options, IXMLParser* parser)
{
    return openPackage(fileSystem_->makeFileName(path), mode, options, parser);
}

std::shared_ptr<ZipPackage> ZipPackageFactory::openPackage(
    const std::shared_ptr<IPkgFSFileName>& name, std::uint32_t mode, const IPkgOptions* options,
    IXMLParser* parser)
{
    // The name brings its own file system, which needn't be the one of this factory.
    return openPackage(name->fileSystem().openFile(name, mode), options, parser);
}

std::shared_ptr<ZipPackage> ZipPackageFactory::openPackage(
    std::shared_ptr<IPkgFSFile> file, const IPkgOptions* options, IXMLParser* parser)
{
    // A parser given by the caller goes before the factory's. If open() throws, no package is
    // handed out.
    const auto package
        = std::make_shared<ZipPackage>(std::move(file), options, parser ? parser : parser_);
    package->open();
    return package;
}

std::shared_ptr<ZipPackage> ZipPackageFactory::createPackage(const std::string& path,
    std::string_view mimeType, bool beginsUpdate, const IPkgOptions* options, IXMLParser* parser)
{
    // The update has to begin before the MIME type is set, so that its entry belongs to the
    // update.
    auto package = openPackage(path, openWrite | openTruncate, options, parser);
    if (beginsUpdate)
        package->beginUpdate();
    package->setMimeType(mimeType);
    return package;
}

bool ZipPackageFactory::isPackage(const std::string& path)
{
    return isPackage(fileSystem_->makeFileName(path));
}

bool ZipPackageFactory::isPackage(const std::shared_ptr<IPkgFSFileName>& name)
{
    return isPackage(*name->fileSystem().openFile(name, openRead));
}

bool ZipPackageFactory::isPackage(IPkgFSFile& file)
{
    char start[4] = {};
    const std::uint32_t count = file.read(start, sizeof start);
    // A file of fewer than four bytes gives a shorter view, which equals neither mark.
    const std::string_view mark(start, count);
    if (mark == "PK\7\10")
        throw PackageException(PackageError::splitPackage);
    return mark == "PK\3\4";
}

ZipPackageFactory& GetPackageFactory()
{
    // Shared by all callers, and so are its file system and parser.
    static ZipPackageFactory factory;
    return factory;
}

}
