#pragma once

#include "forms/host/files/path.h"
#include "forms/host/values/cab.h"

#include <memory>
#include <string>
#include <vector>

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
    CAS::Path createFolderRelative(const std::string& name);
    bool deleteWorkspace(); // with all that is in it; nothing where there is none

    CAS::Text getSetting(const char* key) const { return settings.getText(key); }
    void setSetting(const char* key, const std::string& value);

    CAS::Cab settings;
    std::int32_t hostError = 0; // with which the server has refused a folder or file

protected:
    CAS::Path workspace() const;
    bool makeFolder(const CAS::Path& folder);
};

// A shared folder or a web server with folders: the workspace is made below "initiationURL".
class FDInternalSvrWorkflow final : public DocCtrWorkflow {
public:
    using DocCtrWorkflow::DocCtrWorkflow;

    bool prepareWorkspace() override;
    bool upload() override;
    bool shareFiles() override { return true; } // who reaches the folder may use it
};

// The online service, which knows who may do what, and invites people itself.
class FDDocCtrWorkflow final : public DocCtrWorkflow {
public:
    using DocCtrWorkflow::DocCtrWorkflow;

    bool prepareWorkspace() override;
    bool upload() override;
    bool shareFiles() override;

private:
    bool isTrue(const char* key) const { return getSetting(key).utf8() == "true"; }
    bool share(const std::vector<std::string>& users) const;
    bool grantAccess(const std::vector<std::string>& users) const;
};
