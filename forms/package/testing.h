/*
 * Gives tests of packages a folder of their own and short ways to fill, read and list packages.
 * SetUp makes the folder and TearDown removes it with all that is in it, so a test needn't delete
 * its files there. The helpers put and get go through the streams of a package's entries, while
 * contentOf and writeFile work on plain files; list builds on get.
 */
#pragma once

#include "forms/host/tables/host_services.h"
#include "forms/package/package_factory.h"
#include "pellumo/testing/host_test.h"

#include <filesystem>
#include <fstream>
#include <functional>
#include <iterator>
#include <string>
#include <string_view>

namespace pkg {

inline std::string contentOf(const std::filesystem::path& file)
{
    std::ifstream stream(file, std::ios::binary);
    return {std::istreambuf_iterator<char>(stream), {}};
}

inline void writeFile(const std::filesystem::path& file, std::string_view content)
{
    std::filesystem::remove(file); // some file systems are slow with files that are written anew
    // The stream is a temporary and is closed with this statement, so the content can be read as
    // soon as the function returns.
    std::ofstream(file, std::ios::binary) << content;
}

// A folder for the files of one test.
class PackageTest : public pellumo::HostTest {
protected:
    void SetUp() override
    {
        // The process number keeps test programs that run at the same time out of each other's
        // folder.
        folder = std::filesystem::temp_directory_path() / ("packages-" + std::to_string(getpid()));
        std::filesystem::create_directories(folder);
    }
    void TearDown() override
    {
        // A test also fails when something is left in the folder for temporary items.
        EXPECT_TRUE(std::filesystem::is_empty(GetTemporaryItemsFolder()));
        std::filesystem::remove_all(folder);
    }

    std::string path(const char* name) const { return folder / name; }

    static std::shared_ptr<zip::ZipPackage> open(const std::string& path,
        std::uint32_t mode = openRead, const IPkgOptions* options = nullptr,
        IXMLParser* parser = nullptr)
    {
        return zip::GetPackageFactory().openPackage(path, mode, options, parser);
    }

    static void put(zip::ZipPackage& package, const char* name, std::string_view content)
    {
        const auto stream = package.getFile(name)->getStream(openWrite);
        stream->write(content.data(), static_cast<std::streamsize>(content.size()));
        stream->close();
    }

    static std::string get(zip::ZipPackage& package, const char* name)
    {
        const auto stream = package.getFile(name, true)->getStream(openRead);
        return {std::istreambuf_iterator<char>(*stream), {}};
    }

    // "name=content" of all files, in their order.
    static std::string list(zip::ZipPackage& package)
    {
        std::string result;
        for (auto entry = package.getEntryIterator(); entry.isValid(); entry.next()) {
            const std::string& name = entry.current()->getName();
            result += name;
            // Other entries have only their name in the line, without the "=".
            if (entry.current()->getType() == EntryType::file)
                result += "=" + get(package, name.c_str());
            result += "\n";
        }
        return result;
    }

    // The code of what the action throws; "none" is 0.
    static PackageError errorOf(const std::function<void()>& action)
    {
        // Exceptions other than PackageException pass through to the test.
        try {
            action();
        } catch (const PackageException& error) {
            return error.getCode();
        }
        return {};
    }

    std::filesystem::path folder;
};

}
