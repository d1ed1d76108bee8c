#pragma once

#include "forms/host/preferences/prefs_cab.h"

// What the barcode tool keeps from one run to the next.
class CPMAPref : public CPrefsCab {
public:
    CPMAPref()
        : CPrefsCab("FormsPrefs")
    {
    }

    CAS::Cab getUserParamSets() const { return getCab(userSetsKey); } // none when none is stored
    void setUserParamSets(CAS::Cab collection) { putCab(userSetsKey, std::move(collection)); }

    // Where sets were last exported to or imported from.
    CAS::Path getExpImpPath() const
    {
        constexpr std::int32_t ofUser = 0, documents = 4;
        CAS::Path folder;
        getPath(folderKey, folder, ofUser, documents);
        return folder;
    }
    void setExpImpPath(const CAS::Path& folder) { putPath(folderKey, folder); }

    bool isMaskedFormatEnabled() const { return false; }

private:
    static constexpr const char* userSetsKey = "BarcodeTool:UserParamSets";
    static constexpr const char* folderKey = "BarcodeTool:ParamExpImpPath";
};
