#include "pellumo/core/host.h"

#include "pellumo/core/core_table.h"

namespace pellumo {

void startHost()
{
    static const bool started = [] {
        installCoreTable();
        return true;
    }();
    static_cast<void>(started);
}

}
