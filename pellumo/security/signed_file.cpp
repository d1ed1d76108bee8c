#include "pellumo/security/signed_file.h"

#include "pellumo/model/signed_saving.h"
#include "pellumo/security/field_locks.h"

#include <algorithm>
#include <cstddef>
#include <cstdint>
#include <string>

namespace pellumo::security {

Revision openSigned(PDDoc document, CosObj signature, std::string_view file)
{
    return openRevisionUntil(document, endOfSigned(signature), file);
}

Revision openRevisionUntil(PDDoc document, std::int64_t end, std::string_view file)
{
    if (end <= 0 || end >= static_cast<std::int64_t>(file.size()))
        return nullptr;
    file = file.substr(0, static_cast<std::size_t>(end));
    if (file.find("%%EOF", file.size() - std::min<std::size_t>(file.size(), 8)) == file.npos)
        return nullptr;
    return Revision{model::openRevision(document, std::string{file})};
}

}
