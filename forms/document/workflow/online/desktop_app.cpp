#include "forms/document/workflow/online/desktop_app.h"

#include "system/applications.h"
#include "system/bundle.h"

// The desktop application of the online service is installed beside the viewer.

bool FindDesktopApp(CAS::Text& path)
{
    constexpr const char* name = "Vellhub Forms.app";
    const std::filesystem::path folder = os::mainBundle().executable.parent_path() / name;
    path.setFromUTF8(folder.string());
    std::error_code error;
    return std::filesystem::is_directory(folder, error);
}

void LaunchDesktopApp(const CAS::Text& argument)
{
    if (CAS::Text path; FindDesktopApp(path))
        os::launchApplication(path.utf8(), argument.utf8());
}
