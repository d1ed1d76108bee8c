/*
 * Derives names from the model's own file name and tries them in its folder, until neither a file
 * nor a folder bears one.
 */
#include "forms/document/workflow/unique_file_path.h"

#include "forms/util/files/file_names.h"

#include <algorithm>
#include <cstdio>

CAS::Path UniqueFilePath(const CAS::Path& model, const CAS::Text& suffix, const char* extension)
{
    if (!model.hasPath())
        return {};
    const std::string file = GetFileName(model).utf8();
    // rfind gives npos without a dot; min makes that the length, so the ending is empty.
    const std::size_t dot = std::min(file.rfind('.'), file.size());
    const std::string base = file.substr(0, dot) + (suffix.isEmpty() ? "" : "_" + suffix.utf8());
    const std::string ending = extension ? extension : file.substr(dot);
    for (unsigned count = 0;; ++count) {
        char counter[16] = "";
        // "a.b.pdf" with suffix "x" is tried as "a.b_x.pdf", then "a.b_x_0001.pdf".
        if (count > 0)
            std::snprintf(counter, sizeof counter, "_%04u", count);
        CAS::Text name = CAS::Text::fromUTF8(base + counter + ending);
        CAS::Path candidate = model.parent();
        candidate.fromFolderAndName(name.handle());
        if (!candidate.isFile() && !candidate.isFolder())
            return candidate;
    }
}
