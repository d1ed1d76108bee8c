/*
 * Prepares a test process to call the host directly. Before the tests of a suite run,
 * SetUpTestSuite() redirects the user's folders, starts the host, fills the routine tables and
 * turns reported faults into test failures. The tables are static members of their types, so all
 * tests of the process share them, and Replaced swaps entries in these same arrays.
 */
#pragma once

#include "pellumo/core/host.h"
#include "pellumo/core/tables.h"
#include "pellumo/testing/surroundings.h"
#include "pellumo/ui/faults.h"

#include "pellumo/api/access.h"
#include "pellumo/api/as_extra.h"
#include "pellumo/api/comments.h"
#include "pellumo/api/core.h"
#include "pellumo/api/core_tool.h"
#include "pellumo/api/cos.h"
#include "pellumo/api/dig_sig.h"
#include "pellumo/api/dig_sig_priv.h"
#include "pellumo/api/doravizur_urovar.h"
#include "pellumo/api/eshft.h"
#include "pellumo/api/ewh_priv.h"
#include "pellumo/api/inet_axes.h"
#include "pellumo/api/macintosh.h"
#include "pellumo/api/page_pde_content.h"
#include "pellumo/api/pd3d.h"
#include "pellumo/api/pd_metadata.h"
#include "pellumo/api/pd_model.h"
#include "pellumo/api/pd_sys_font.h"
#include "pellumo/api/pdf_consultant.h"
#include "pellumo/api/pdf_edit_private.h"
#include "pellumo/api/pdf_edit_read.h"
#include "pellumo/api/pdf_edit_write.h"
#include "pellumo/api/pdfr_priv.h"
#include "pellumo/api/pds_read.h"
#include "pellumo/api/pds_write.h"
#include "pellumo/api/pelu_script_interface.h"
#include "pellumo/api/pelu_spider.h"
#include "pellumo/api/pelu_support.h"
#include "pellumo/api/pelu_view.h"
#include "pellumo/api/pelu_view_user_interface.h"
#include "pellumo/api/performance_timer.h"
#include "pellumo/api/pub_sec.h"
#include "pellumo/api/send_mail.h"
#include "pellumo/api/soap.h"
#include "pellumo/api/spell.h"
#include "pellumo/api/speller_private.h"
#include "pellumo/api/struct_lib.h"
#include "pellumo/api/uitcore.h"
#include "pellumo/api/virezize.h"
#include "pellumo/api/web_link.h"
#include "pellumo/api/web_link_priv.h"
#include "pellumo/api/zrvk_automation.h"

#include <cstdlib>
#include <filesystem>
#include <gtest/gtest.h>

namespace pellumo {

// Connects every table that the host serves, as the plug-in's import does at load time.
inline void connectTables()
{
    // The objects are passed only so that their types can be deduced; the fold then sets the
    // static routines of each type by its name. A table missing from the list below keeps the
    // routines it had.
    const auto connect = []<class... Tables>(const Tables&...) {
        ((Tables::routines = findTable(Tables::name, 0)), ...);
    };
    connect(Access, ASExtra, COMMENTS, Core, CoreTool, Cos, DigSigHFT, DigSigPrivHFT,
        DoravizurUrovar, ESHFT, EWHPrivHFT, InetAxes, Macintosh, PagePDEContent, PD3D, PDMetadata,
        PDModel, PDSysFont, PDFConsultant, PDFEditPrivate, PDFEditRead, PDFEditWrite, PDFRPriv,
        PDSRead, PDSWrite, PeluScriptInterface, PeluSpider, PeluSupport, PeluView,
        PeluViewUserInterface, PerformanceTimer, PubSecHFT, SendMail, SOAP, Spell,
        SpellerPrivateHFT, StructLib, UITCORE, Virezize, WebLink, WebLinkPriv, ZRVK_Automation);
}

// A test that calls the host with the plug-in not loaded.
class HostTest : public ::testing::Test {
protected:
    static void SetUpTestSuite()
    {
        // Being static, the folders are made for the first suite and serve all later ones until
        // the process exits. They come before startHost() so that the host already finds the
        // changed environment variables.
        static const FreshUserFolders folders;
        // The path is relative to the working directory, so tests must start at the root of the
        // source tree. The final 0 lets a FONTCONFIG_FILE that is already set win.
        const auto fonts = std::filesystem::absolute("pellumo/testing/fonts.conf");
        setenv("FONTCONFIG_FILE", fonts.c_str(), 0);
        startHost();
        connectTables();
        // ADD_FAILURE() does not stop the test; it runs on and is reported as failed.
        ui::faultListener() = [](const std::string& fault) { ADD_FAILURE() << fault; };
    }
};

}
