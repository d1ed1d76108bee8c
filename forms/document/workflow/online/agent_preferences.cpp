/*
 * Reads settings from nested sections of the preferences. The constructor walks a path to one
 * section, and the getters check a value's type there before reading it.
 */
#include "forms/document/workflow/online/agent_preferences.h"

#include "pellumo/api/as_extra.h"
#include "pellumo/api/pelu_view.h"

#include <algorithm>

namespace {

constexpr const char* agentTable = "CollabAgent";

}

RSAgentPrefs::RSAgentPrefs(const std::string& path)
{
    const std::size_t firstEnd = std::min(path.find('/'), path.size());
    // For Service/main this fetches the table Service, and the loop then steps into main. section_
    // starts as a borrowed view of outermost_, which must therefore stay alive.
    outermost_ = CAS::Cab::own(PeluView.getPrefTable(agentTable, path.substr(0, firstEnd).c_str()));
    section_ = CAS::Cab::borrow(outermost_.handle());
    for (std::size_t start = firstEnd + 1; start < path.size();) {
        const std::size_t end = std::min(path.find('/', start), path.size());
        section_ = section_.getCab(path.substr(start, end - start));
        start = end + 1;
    }
}

std::string RSAgentPrefs::getString(const char* key, const std::string& fallback) const
{
    const bool isText = section_.handle() && section_.valueType(key) == CabType::text;
    return isText ? section_.getText(key).utf8() : fallback;
}

bool RSAgentPrefs::getBool(const char* key, bool fallback) const
{
    const bool isBoolean = section_.handle() && section_.valueType(key) == CabType::boolean;
    return isBoolean ? section_.getBool(key, fallback) : fallback;
}
