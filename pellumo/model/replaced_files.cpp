#include "pellumo/model/replaced_files.h"

#include "pellumo/model/document.h"
#include "pellumo/support/file_record.h"

#include <sys/stat.h>

namespace pellumo::model {

// While the old file is open, no other one has its number.
bool isFileReplaced(PDDoc document)
{
    const HostFile file = document ? document->file : nullptr;
    struct stat own, now;
    return file && file->descriptor >= 0 && fstat(file->descriptor, &own) == 0
        && stat(file->path.file.c_str(), &now) == 0
        && (own.st_ino != now.st_ino || own.st_dev != now.st_dev);
}

}
