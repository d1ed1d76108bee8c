#pragma once

#include <cstdint>
#include <map>
#include <string>
#include <string_view>

namespace pkg {

namespace zip {
class ZipPackage;
}

enum PackageProperty : std::int32_t {
    kPkgPropDate = 0, // of an entry, as toHex writes the 16 bits of MS-DOS
    kPkgPropTime = 1,
    kPkgPropExtra = 2, // eight bytes for clients, as bytesToHex writes them
    kPkgPropComment = 1000, // of the package, whose path is "/"
    // These are texts of clients and stand in a file of the package, the properties document.
    kPkgPropDateTime = 2000,
    kPkgPropMacType = 2001,
    kPkgPropMacCreator = 2002,
};

// The properties of a package and its entries, by the entries' names.
class PkgPropertyMgr {
public:
    explicit PkgPropertyMgr(zip::ZipPackage& package)
        : package_(package)
    {
    }

    // Empty when it isn't set. `isChanged` tells whether a client has set it; it stays as it is
    // when there is none.
    std::string getProperty(
        std::string_view path, std::int32_t id, bool* isChanged = nullptr) const;
    void setProperty(std::string_view path, std::int32_t id, std::string value, bool fromArchive);

    // These need a package with an XML parser, and setting them an update.
    std::string getExtendedProperty(
        std::string_view path, std::int32_t id, bool* isChanged = nullptr);
    void setExtendedProperty(
        std::string_view path, std::int32_t id, std::string value, bool fromDocument = false);

    // From here on, abandonUpdate brings back what there was.
    void beginUpdate();
    void endUpdate();
    void abandonUpdate();

    // Adds the properties that the document holds, unless it breaks its own rules.
    void loadDocument();
    // Removes the document when there is nothing to write into it.
    void writeDocument();

private:
    class MyEventHandler;
    struct PkgPropertyRecord {
        bool isChanged = false;
        std::string value;
    };
    using Properties = std::map<std::int32_t, PkgPropertyRecord>;
    struct Store {
        std::map<std::string, Properties, std::less<>> byPath;
        bool isLoaded = false; // with the document
    };

    std::string find(std::string_view path, std::int32_t id, bool* isChanged) const;
    void put(std::string_view path, std::int32_t id, std::string value, bool isChanged);
    std::string documentText() const; // empty when there is no extended property

    zip::ZipPackage& package_;
    Store store_;
    Store snapshot_;
    bool inUpdate_ = false;
};

}
