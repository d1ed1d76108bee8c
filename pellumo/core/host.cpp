#include "pellumo/core/host.h"

#include "pellumo/core/core_table.h"
#include "pellumo/cos/cos_table.h"
#include "pellumo/model/model.h"
#include "pellumo/net/net.h"
#include "pellumo/script/script.h"
#include "pellumo/security/security.h"
#include "pellumo/speller/speller_tables.h"
#include "pellumo/support/support.h"
#include "pellumo/text/text.h"
#include "pellumo/ui/ui.h"
#include "pellumo/view/accessibility.h"
#include "pellumo/view/view.h"

#include <cstdlib>

namespace pellumo {

void startHost()
{
    static const bool started = [] {
        // Once it has seen a large block go, the allocator keeps that much, instead of giving pages
        // back and asking for them again at each key in a long text.
        void* volatile block = std::malloc(1 << 20);
        std::free(block);
        installCoreTable();
        installSupportTables();
        installTextTables();
        installCosTable();
        model::installTables();
        speller::installTables();
        ui::installInterfaceTables();
        view::installPeluViewTable();
        view::installAccessTable();
        installScriptTable();
        installSecurityTables();
        net::installTables();
        return true;
    }();
    static_cast<void>(started);
}

}
