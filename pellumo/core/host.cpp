#include "pellumo/core/host.h"

#include "pellumo/core/core_table.h"
#include "pellumo/cos/cos_table.h"
#include "pellumo/ui/ui.h"

namespace pellumo {

void startHost()
{
    static const bool started = [] {
        installCoreTable();
        installCosTable();
        ui::installInterfaceTables();
        return true;
    }();
    static_cast<void>(started);
}

}
