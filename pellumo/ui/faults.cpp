#include "pellumo/ui/faults.h"

#include <cstdio>

namespace pellumo::ui {

std::function<void(const std::string&)>& faultListener()
{
    static std::function<void(const std::string&)> listener
        = [](const std::string& fault) { std::fprintf(stderr, "pellumo: %s\n", fault.c_str()); };
    return listener;
}

}
