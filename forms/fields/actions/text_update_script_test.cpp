/*
 * Checks on a scratch document with one page that the script gets into the name tree, and that a
 * second installation changes nothing.
 */
#include "forms/fields/actions/text_update_script.h"

#include "forms/fields/actions/javascript_actions.h"
#include "forms/host/tables/atoms.h"
#include "forms/host/values/text.h"
#include "pellumo/model/testing.h"
#include "pellumo/view/view.h"

#include <string>

using TextUpdateScriptTest = pellumo::ModelTest;

TEST_F(TextUpdateScriptTest, TheTextUpdateScriptIsAddedOnce)
{
    const PDDoc document = CoreTool.newScratchDoc();
    PDModel.releasePage(PDModel.createPage(document, -1, {0, fixedOne, fixedOne, 0}));
    const ViewDoc view = PeluView.openDocWindow(document, nullptr);
    // Looks the entry up anew each time; 20 is the length of the name.
    const auto script = [&] {
        const PDNameTree scripts = PDModel.getNameTree(document, "JavaScript"_atom);
        return PDModel.getNameTreeEntry(scripts, "!ZRVK::TextUpdate.js", 20);
    };
    InstallTextUpdateScript(view);
    const CosObj first = script();
    const std::string text = GetJavaScriptText(PDModel.actionFromCosObj(first)).utf8();
    // The script would be empty if its resource hadn't been loaded.
    EXPECT_NE(text.find("app.alert(\"This form"), text.npos) << text;
    InstallTextUpdateScript(view);
    // The same object as before, so the entry was neither replaced nor written again.
    EXPECT_EQ(script(), first);
    pellumo::view::closeDoc(view);
}
