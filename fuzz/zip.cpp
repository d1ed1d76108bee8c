// Opens a package and reads all its files.
//
// Needs: forms/host/tables/host_services.cpp forms/package forms/package/zip system

#include "forms/package/package_factory.h"
#include "fuzz/memory_file.h"

// Feeds raw bytes to the package reader as a file; a PackageException is an accepted outcome,
// while any other exception leaves the function.
extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* bytes, std::size_t size)
{
    try {
        const auto package
            = pkg::zip::GetPackageFactory().openPackage(fileWith(bytes, size), pkg::openRead);
        package->getMimeType();
        for (auto entries = package->getEntryIterator(); entries.isValid(); entries.next()) {
            if (entries.current()->getType() != pkg::EntryType::file)
                continue;
            const auto stream = entries.current()->asFile()->getStream(pkg::openRead);
            // The count ends the loop, not the stream's state, since a short last piece sets that
            // too: 20000 bytes come as 16384, 3616, then 0.
            for (char piece[16384]; stream->read(piece, sizeof piece), stream->gcount() > 0;) { }
        }
    } catch (const pkg::PackageException&) {
    }
    return 0;
}
