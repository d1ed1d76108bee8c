#include "forms/util/pdf/cut_off.h"

#include "forms/host/files/file.h"
#include "forms/host/tables/host_calls.h"
#include "pellumo/api/pelu_support.h"

#include <algorithm>

bool IsCutOff(const CAS::Path& path)
{
    constexpr std::uint32_t longestEnd = 1024;
    std::string end(longestEnd, '\0');
    const std::int32_t error = tryHost([&] {
        CAS::File file;
        file.open(path, fileOpenRead);
        file.seek(std::max(file.size(), longestEnd) - longestEnd);
        end.resize(file.read(end.data(), longestEnd));
    });
    // An update that was saved behind the file has an end of its own.
    const std::size_t found = end.rfind("%%EOF");
    return !error && (found == end.npos || end.find(" obj", found) != end.npos);
}
