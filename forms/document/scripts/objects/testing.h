#pragma once

#include "forms/document/scripts/testing.h"
#include "forms/host/values/text.h"
#include "pellumo/api/eshft.h"

// Tests of script objects as tables: scripts that run one after the other, each with what it
// answers or "error" and the number of what it throws.
class ScriptObjectsTest : public FormScriptTest {
protected:
    using Cases = std::initializer_list<std::pair<std::string, std::string>>;

    std::string outcomeOf(const std::string& script, const char* type = "Console")
    {
        return runAs(
            type, "Exec", "try { " + script + "\n} catch (e) { 'error ' + (e.number ?? e) }");
    }
    void expect(Cases cases, const char* eventType = "Console")
    {
        for (const auto& [script, expected] : cases)
            EXPECT_EQ(outcomeOf(script, eventType), expected) << script;
    }

    // Their scripts have `add(name, type)`, which makes a field or gives it another widget, and
    // `closeNow()`. A window closes when the script is over, a document without one under its
    // hands.
    void showScriptedForm(const std::vector<std::string>& fields = {})
    {
        showForm(fields);
        defineHelpers();
    }
    void makeUnseenForm()
    {
        document = CoreTool.newScratchDoc();
        PDModel.releasePage(
            PDModel.createPage(document, -1, {0, fixedFromInt(600), fixedFromInt(600), 0}));
        defineHelpers();
    }

    // The entry of a field's widget, as a file has it.
    std::string entryOf(const std::string& name, const char* key, std::uint32_t widget = 0)
    {
        return utf8(FormString::fromCosObj(Cos.getDictEntry(
            find(name)->getWidget(widget)->getAnnotDict(), Core.atomFromString(key))));
    }
    // The content of its normal appearance.
    std::string drawingOf(const std::string& name)
    {
        return utf8(FormString::fromCosObj(find(name)->getWidget(0)->getCurrentAppearance()));
    }

private:
    void defineHelpers()
    {
        run("var top = 590; function add(name, type) { top -= 25; "
            "return addField(name, type, 0, [300, top + 20, 400, top]) }");
        ESHFT.defineMethod(ESHFT.getDocObject(document), "closeNow",
            [](ScriptObject doc, const char*, ScriptObject, ScriptValue) {
                const PDDoc document = ESHFT.getObjectDoc(doc);
                if (const ViewDoc view = PeluView.findViewDoc(document))
                    pellumo::view::closeDoc(view);
                else if (document)
                    PDModel.closeDoc(document);
                return true;
            });
    }
};
