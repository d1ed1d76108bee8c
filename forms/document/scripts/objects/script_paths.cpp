#include "forms/document/scripts/objects/script_paths.h"

#include "pellumo/api/pd_model.h"
#include "pellumo/api/pelu_support.h"

namespace {

CAS::Path resolve(FileSystem fileSystem, const FormString& name, Path base)
{
    if (!name)
        return {};
    return CAS::Path::own(
        PeluSupport.makePathFromText(fileSystem, name.toText().handle(), base), fileSystem);
}

bool isLocal(FileSystem fileSystem)
{
    return fileSystem == PeluSupport.getDefaultFileSystem()
        || fileSystem == PeluSupport.getUnicodeFileSystem();
}

}

CAS::Path ResolveScriptPath(PDDoc document, const FormString& name, PathBase base)
{
    CAS::Path file;
    file.fromFile(PDModel.getDocFile(document));
    if (base == PathBase::localFile && !isLocal(file.fileSystem()))
        file = {};
    return resolve(file.fileSystem(), name, file.handle());
}

CAS::Path ResolveScriptPath(FileSystem fileSystem, const FormString& name)
{
    return resolve(fileSystem, name, nullptr);
}
