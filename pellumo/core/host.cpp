#include "pellumo/core/host.h"

#include "pellumo/core/core_table.h"
#include "pellumo/cos/cos_table.h"

namespace pellumo {

void startHost()
{
    static const bool started = [] {
        installCoreTable();
        installCosTable();
        return true;
    }();
    static_cast<void>(started);
}

}
