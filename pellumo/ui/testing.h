#pragma once

#include "pellumo/testing/plugin_test.h"
#include "pellumo/ui/controls/window.h"
#include "pellumo/ui/dialogs.h"
#include "pellumo/ui/hands.h"

#include <gmock/gmock.h>

namespace pellumo::ui {

// A test of dialogs, bars or panels, which it uses with hands.h.
class DialogTest : public PluginTest {
protected:
    DialogTest()
    {
        person().workInDialog = [this] {
            try {
                if (const auto now = std::exchange(steps_, nullptr))
                    now();
            } catch (const Refused& refused) {
                ADD_FAILURE() << refused.what();
            }
            return false;
        };
    }

    void TearDown() override
    {
        person() = {};
        EXPECT_FALSE(steps_) << "no dialog came up";
        PluginTest::TearDown();
        closeAllWindows();
    }

    // What the person does in the next modal dialog. Unless that ends it, he cancels.
    void inNextDialog(std::function<void()> steps) { steps_ = std::move(steps); }

    // A resource of the test's own.
    static void defineDialog(const char* name, std::string_view text)
    {
        UITCORE.registerDialogResource(name, text.data(), static_cast<std::uint32_t>(text.size()));
    }

    // Why the person can't do it; empty when he could.
    static std::string refusalOf(const std::function<void()>& action)
    {
        try {
            refusingErrorAlerts(action);
            return {};
        } catch (const Refused& refused) {
            return refused.what();
        }
    }

    // One a line; they don't fail the test.
    static std::string faultsOf(const std::function<void()>& calls)
    {
        std::string faults;
        const auto former = std::exchange(
            faultListener(), [&](const std::string& fault) { faults += fault + "\n"; });
        calls();
        faultListener() = former;
        return faults;
    }

    static std::string valueOf(const std::string& item) { return findControl(item).value(); }

private:
    std::function<void()> steps_;
};

}
