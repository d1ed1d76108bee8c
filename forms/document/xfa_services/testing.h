#pragma once

#include "forms/document/net/credentials.h"
#include "forms/document/xfa_scripts/testing.h"
#include "pellumo/net/net.h"
#include "pellumo/testing/web_server.h"
#include "pellumo/ui/hands.h"

// An XFA form and a server. The person allows what he is asked, unless `button` says otherwise, and
// `alerts` has none of those questions. He cancels a login unless he has a password.
class XFAWebTest : public XFAScriptTest {
protected:
    XFAWebTest()
    {
        pellumo::ui::person().answerAlert = [this](const pellumo::ui::Alert& alert) {
            (alert.purpose == alert.asksLeave ? questions : alerts).push_back(alert.message);
            return pellumo::ui::AlertAnswer{button, false};
        };
        pellumo::ui::person().workInDialog = [this] {
            dialogs.push_back(pellumo::ui::describeWindows());
            if (!password.empty()) {
                pellumo::ui::setItem("unam", "ann");
                pellumo::ui::setItem("pswd", password);
                pellumo::ui::clickItem("OK");
            }
            return false;
        };
    }
    void TearDown() override
    {
        pellumo::net::finishTransfers();
        DeleteServiceCredentials();
        XFAScriptTest::TearDown();
    }

    static std::string buttonOf(const std::string& name, const std::string& action)
    {
        return XFATesting::fieldOf(
            name, XFATesting::unbound + "<event activity='click'>" + action + "</event>");
    }
    void press(const std::string& name)
    {
        click(form->at(name));
        pellumo::net::finishTransfers();
    }

    const pellumo::WebServer server;
    std::vector<std::string> questions, dialogs;
    std::string password;
};
