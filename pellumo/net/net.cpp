/*
 * Connects the network code to the tables that plug-ins call: some tables are installed whole, and
 * entries are added to others that the caller is building. Both link tables lead to the person's
 * browser through openLink(). Before plug-ins are unloaded, their waiting callbacks are dropped,
 * and finishTransfers() keeps the idle loop going while transfers are under way.
 */
#include "pellumo/net/net.h"

#include "pellumo/api/web_link_priv.h"
#include "pellumo/net/addresses.h"
#include "pellumo/net/stand_ins/browser.h"
#include "pellumo/net/stand_ins/portfolios.h"
#include "pellumo/net/transfer.h"
#include "pellumo/net/trust.h"
#include "pellumo/net/web_folders.h"
#include "pellumo/ui/controls/window.h"
#include "pellumo/ui/dialogs.h"
#include "pellumo/ui/utf8.h"
#include "pellumo/view/input.h"
#include "pellumo/view/view.h"

#define PELU_TABLE_TYPE WebLinkTable
#define PELU_ENTRIES "pellumo/api/entries/WebLink.def"
#include "pellumo/core/table_builder.inc"

#define PELU_TABLE_TYPE WebLinkPrivTable
#define PELU_ENTRIES "pellumo/api/entries/WebLinkPriv.def"
#include "pellumo/core/table_builder.inc"

namespace pellumo::net {
namespace {

// The person's browser has no frames that could be named from here.
void openLink(ViewDoc, const char* address, std::int32_t, const WebLinkParams*)
{
    ui::person().openURL(address);
}

bool hasBrowser()
{
    // Looked up at each call, so the answer follows the tables that exist at that time.
    return findTable("EWHPrivHFT", 0) != nullptr;
}

void installWebLinkTables()
{
    TableBuilder<WebLinkTable> links{2};
    // This entry has no place for parameters, so null is passed on for them.
    links.set(WebLink.openURL, [](ViewDoc from, const char* address, std::int32_t) {
        openLink(from, address, 0, nullptr);
    });
    links.set(WebLink.openURLWithParams, openLink);
    TableBuilder<WebLinkPrivTable> privateLinks{2};
    privateLinks.set(WebLinkPriv.openAddress, openLink);
    privateLinks.set(WebLinkPriv.openURL, openLink);
}

}

void installTables()
{
    installInetAxesTable();
    installWebLinkTables();
    installSendMailTable();
    installWebFiles();
    forgetTrustOfClosedDocuments();
}

void addNetEntries(TableBuilder<PeluViewTable>& table)
{
    table.set(PeluView.registerDataHandler, registerDataHandler);
}

void addNetEntries(TableBuilder<PeluViewUserInterfaceTable>& table)
{
    table.set(PeluViewUserInterface.canSubmitToURL,
        [](const char* address) { return isWebAddress(address); });
    table.set(PeluViewUserInterface.openURLWithParams, openURLWithParams);
    table.set(PeluViewUserInterface.transferURL, transferURL);
    table.set(PeluViewUserInterface.ignoresExternalViews, [] { return !hasBrowser(); });
    table.set(PeluViewUserInterface.isBrowserIntegrated, hasBrowser);
    // The file is ignored; only the address is opened.
    table.set(PeluViewUserInterface.openWebTargetWithFile,
        [](HostText address, FileSystem, Path) { ui::person().openURL(ui::toUTF8(address)); });
}

void addNetEntries(TableBuilder<CoreToolTable>& table)
{
    table.set(CoreTool.isDocInPortfolio, isDocInPortfolio);
    table.set(CoreTool.getPortfolioDoc, getPortfolioDoc);
}

void announceToPlugins()
{
    view::sendNamedNotification("EFS", nullptr);
    view::sendNamedNotification("Ded2IVU:Handler", nullptr);
}

void releasePlugins()
{
    // Callbacks left by readAsync() point into the code of plug-ins, so they have to go while that
    // code is still loaded.
    Transfer::forgetAllWaiting();
}

void finishTransfers()
{
    constexpr std::int32_t aSecond = 60; // in ticks
    // Whoever holds a transfer for so long without waiting for it has put it aside.
    constexpr int longestPause = 10;
    if (ui::modalWindow())
        return;
    for (int pause = 0; Transfer::anyExists() && pause < longestPause;) {
        // Only pauses in a row count: after nine of them, one round in which all wait sets the
        // count back to 0, and ten more are needed to give up. The idle loop runs in each round,
        // as callbacks of finished reads come from there.
        pause = Transfer::sleepWhileAllWait() ? 0 : pause + 1;
        view::runIdle(aSecond);
    }
}

}
