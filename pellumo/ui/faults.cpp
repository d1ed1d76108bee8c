/*
 * Keeps the one replaceable listener for faults, at first tellPerson.
 */
#include "pellumo/ui/faults.h"

#include "pellumo/ui/terminal.h"

namespace pellumo::ui {

std::function<void(const std::string&)>& faultListener()
{
    static std::function<void(const std::string&)> listener = tellPerson;
    return listener;
}

}
