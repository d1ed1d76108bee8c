#pragma once

#include "forms/host/files/path.h"
#include "forms/host/values/cab.h"

#include <memory>
#include <string>

// What a server does for one form that people fill in. The form has a folder of its own there, its
// workspace, with what belongs to it in folders below that. What fails answers false, and leaves it
// to the caller to delete what was made.
class DocCtrWorkflow {
public:
    // By the "driver" in the settings, which are those of a distribution or the record of its
    // workflow. Null where there is no server.
    static std::unique_ptr<DocCtrWorkflow> make(CAS::Cab settings);
    explicit DocCtrWorkflow(CAS::Cab settings);
    virtual ~DocCtrWorkflow() = default;

    virtual bool prepareWorkspace() = 0; // "workspaceURL" then says where it is
    virtual bool upload() = 0; // the form at "localPath"
    virtual bool shareFiles() = 0; // lets those in who are to fill it in
    // No path when the folder can't be made.
    virtual CAS::Path createFolderRelative(const std::string& name) = 0;
    virtual bool deleteWorkspace() = 0; // with all that is in it; nothing where there is none

    CAS::Text getSetting(const char* key) const { return settings.getText(key); }
    void setSetting(const char* key, const std::string& value);

    CAS::Cab settings;
};

// A shared folder or a web server with folders: the workspace is made below "initiationURL".
class FDInternalSvrWorkflow final : public DocCtrWorkflow {
public:
    using DocCtrWorkflow::DocCtrWorkflow;

    bool prepareWorkspace() override;
    bool upload() override;
    bool shareFiles() override { return true; } // who reaches the folder may use it
    CAS::Path createFolderRelative(const std::string& name) override;
    bool deleteWorkspace() override;

private:
    CAS::Path workspace() const;
};

// The online service's; null while there is none.
std::unique_ptr<DocCtrWorkflow> MakeOnlineServiceWorkflow(CAS::Cab settings);
