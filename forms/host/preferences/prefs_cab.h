#pragma once

#include "forms/host/files/path.h"
#include "forms/host/values/cab.h"

#include <memory>
#include <string>

class CPrefsCabSync;

// Single values in one of the host's preference tables. A key names the section and, behind a
// colon, the value: "BarcodeTool:UserParamSets". Without a colon the value is in the section
// "Main". Nothing is stored under a null key.
class CPrefsCab {
public:
    // With `withSync`, other components hear of changes.
    explicit CPrefsCab(const char* tableName, bool withSync = false);
    virtual ~CPrefsCab();

    CAS::Cab getCab(const char* key) const; // a copy; no cabinet when there is none
    // The host's folder of that kind when no path is stored.
    void getPath(
        const char* key, CAS::Path& out, std::int32_t folderScope, std::int32_t folderKind) const;
    void putCab(const char* key, CAS::Cab value);
    void putPath(const char* key, const CAS::Path& path); // no path removes the value

private:
    struct Place {
        std::string section;
        std::string name;
    };
    static Place split(const char* key);
    // A copy of the section, or an empty one.
    CAS::Cab getSectionCab(const Place& place) const;
    void putSectionCab(const Place& place, CAS::Cab section);

    std::string tableName_;
    std::unique_ptr<CPrefsCabSync> sync_;
};
