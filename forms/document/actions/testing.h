#pragma once

#include "forms/document/datafiles/fdf_files.h"
#include "forms/document/scripts/testing.h"
#include "forms/fields/above/submit_request.h"
#include "pellumo/net/net.h"
#include "pellumo/net/stand_ins/browser.h"
#include "pellumo/net/stand_ins/web_capture.h"
#include "pellumo/testing/web_server.h"

#include <gmock/gmock.h>

using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;
using testing::Not;
using testing::StartsWith;

// The sample form and a server. The host has a browser, and web capture for tests that ask for it.
// The person allows everything, and `alerts` has none of those questions.
class SubmitTest : public FormScriptTest {
protected:
    static void SetUpTestSuite()
    {
        HostTest::SetUpTestSuite();
        static const bool isOn
            = (pellumo::net::switchOnBrowser(), pellumo::net::switchOnWebCapture(), true);
        static_cast<void>(isOn);
        pellumo::connectTables();
        PluginTest::SetUpTestSuite();
    }

    SubmitTest()
    {
        PeluSpiderTable::routines = nullptr;
        pellumo::net::webCapture() = {};
        pellumo::ui::person().answerAlert = [this](const pellumo::ui::Alert& alert) {
            (alert.purpose == alert.asksLeave ? questions : alerts).push_back(alert.message);
            return pellumo::ui::AlertAnswer{button, false};
        };
        server.write("answer.fdf", fdfWith(setsName));
        server.write("thanks.txt", "Thanks");
        std::filesystem::copy("resources/sample.pdf", server.folder / "form.pdf");
    }
    void TearDown() override
    {
        while (const ViewDoc shown = PeluView.getActiveViewDoc())
            pellumo::view::closeDoc(shown);
        pellumo::net::finishTransfers();
        EXPECT_EQ(pellumo::net::webCapture().openConversions, 0);
    }

    static constexpr const char* setsName = "/Fields [<</T (name) /V (Ann)>>]";
    static std::string fdfWith(const std::string& entries)
    {
        return "%FDF-1.2\n1 0 obj <</FDF <<" + entries + ">> >> endobj trailer <</Root 1 0 R>>\n";
    }

    CAS::Path pathOf(const std::string& name)
    {
        CAS::Path path;
        path.fromPathValue(Core.atomFromString("POSIXPath"), (server.folder / name).c_str());
        return path;
    }

    // With an address, it is in the browser.
    void openSample(const std::string& address = "")
    {
        document = PDModel.openDoc(pathOf("form.pdf").handle(), nullptr, nullptr, true);
        if (!address.empty())
            pellumo::net::moveIntoBrowser(document, address);
        view = show(document);
    }
    void putIntoCatalog(const char* key, const std::string& object)
    {
        Cos.putDictEntryString(Cos.getDocRoot(PDModel.getCosDoc(document)), key, parse(object));
    }

    // The error that it raises, or 0.
    std::int32_t startSubmitting(const std::string& url, SubmitRequest request = {})
    {
        request.viewDoc = view;
        request.pdDoc = document;
        request.url.setFromUTF8(url.starts_with('/') ? server.url(url) : url);
        return tryHost([&] { SubmitFormData(request); });
    }
    void submit(const std::string& url, SubmitRequest request = {})
    {
        EXPECT_EQ(startSubmitting(url, std::move(request)), 0);
        pellumo::net::finishTransfers();
    }

    pellumo::WebServer server;
    std::vector<std::string> questions;
};
