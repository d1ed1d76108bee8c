#pragma once

#include "pellumo/api/forms.h"
#include "pellumo/core/atoms.h"
#include "pellumo/core/plugin_loader.h"
#include "pellumo/model/model.h"
#include "pellumo/support/support.h"
#include "pellumo/testing/host_test.h"
#include "pellumo/view/input.h"
#include "pellumo/view/view.h"

#include <filesystem>
#include <string>
#include <vector>

namespace pellumo {

// A test with the forms plug-in loaded, once a process, through its own entry point.
class PluginTest : public HostTest {
protected:
    static void SetUpTestSuite()
    {
        HostTest::SetUpTestSuite();
        static const std::string failure = [] {
            struct Unload : ::testing::Environment {
                void TearDown() override { unloadPlugins(); }
            };
            ::testing::AddGlobalTestEnvironment(new Unload);
            return loadPlugin(PeluPluginMain);
        }();
        ASSERT_EQ(failure, "");
    }

    void TearDown() override
    {
        for (ViewDoc document : opened_)
            if (!view::isViewDocDead(document))
                view::closeDoc(document);
    }

    // Opens a file on the screen; it is closed when the test ends.
    ViewDoc open(const std::filesystem::path& file)
    {
        Path path = support::createPath(support::getDefaultFileSystem(), internAtom("POSIXPath"),
            std::filesystem::absolute(file).c_str(), nullptr);
        PDDoc document = model::openDoc(path, nullptr, nullptr, false);
        support::releasePath(nullptr, path);
        return show(document);
    }

    // The same for a document that the test has made.
    ViewDoc show(PDDoc document)
    {
        return opened_.emplace_back(view::openDocWindow(document, nullptr));
    }

private:
    std::vector<ViewDoc> opened_;
};

}
