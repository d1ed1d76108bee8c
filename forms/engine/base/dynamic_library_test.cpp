/*
 * Checks how names get their extension, how a missing library fails in both ways, and that a
 * framework beside the plug-in's code loads and gives out its functions. For the last part the
 * test builds a framework folder itself and removes it at the end.
 */
#include "forms/engine/base/dynamic_library.h"
#include "forms/engine/base/engine_error_ids.h"

#include "forms/engine/base/exceptions.h"
#include "system/bundle.h"

#include <filesystem>
#include <gtest/gtest.h>

namespace fs = std::filesystem;

TEST(DynamicLibrary, IsFoundAmongTheFrameworksOfThePlugin)
{
    EXPECT_EQ(xqDynamicLibrary("finder"_xq).getFileName(), "finder.framework");
    EXPECT_EQ(xqDynamicLibrary("finder.bundle"_xq).getFileName(), "finder.bundle");
    EXPECT_EQ(xqDynamicLibrary("finder"_xq, true).getFileName(), "finder");

    EXPECT_EQ(LoadDynamicLibrary("missing"_xq, true), nullptr);
    try {
        LoadDynamicLibrary("missing"_xq);
        FAIL();
    } catch (const xqExFull& error) {
        EXPECT_TRUE(error.hasMessageId(EngineError::cannotLoadLibrary));
        EXPECT_EQ(error.getMessageId(1), EngineError::loaderText);
    }

    const auto codeOf = [](auto* function) {
        return os::bundleOf(reinterpret_cast<const void*>(function)).executable;
    };
    const fs::path framework
        = codeOf(&LoadDynamicLibrary).parent_path() / "Frameworks" / "test.framework";
    fs::create_directories(framework);
    // A link left by a run that broke off would make create_symlink throw.
    fs::remove(framework / "test");
    // The framework's binary is a link to the code that holds os::bundleOf, so loading it needs no
    // library built for the test.
    fs::create_symlink(codeOf(&os::bundleOf), framework / "test");
    const auto library = LoadDynamicLibrary("test"_xq);
    // C++ functions are looked up by their mangled names.
    EXPECT_NE(library->getSymbol("_ZN2os10mainBundleEv"_xq), nullptr);
    EXPECT_EQ(library->getSymbol("missing"_xq, true), nullptr);
    EXPECT_THROW(library->getSymbol("missing"_xq), xqExFull);
    fs::remove_all(framework);
}
