/*
 * Looks an extension up in the system's list, which is read anew at each call. The first line that
 * has it wins, in whatever case; without the list the answer is empty.
 */
#include "system/media_types.h"

#include <fstream>
#include <sstream>
#include <strings.h>

namespace os {

std::string mediaTypeOfExtension(std::string_view extension)
{
    const std::string wanted{extension};
    std::ifstream list{"/etc/mime.types"};
    for (std::string line; std::getline(list, line);) {
        std::istringstream words{line.substr(0, line.find('#'))};
        std::string type;
        words >> type;
        for (std::string each; words >> each;)
            if (strcasecmp(each.c_str(), wanted.c_str()) == 0)
                return type;
    }
    return {};
}

}
