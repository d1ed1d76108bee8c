/*
 * Lets tests run scripts as if typed at the console, and collects what these print or show in
 * vectors. The constructor puts its own functions into the shared console and person hooks, and
 * the destructor takes them out again, so that no later test calls into a fixture that is gone.
 */
#pragma once

#include "pellumo/model/testing.h"
#include "pellumo/script/console.h"
#include "pellumo/ui/dialogs.h"

#include <string>
#include <vector>

namespace pellumo::script {

// The engine with one document and no plug-in.
class EngineTest : public ModelTest {
protected:
    EngineTest()
    {
        consoleOutput() = [this](const std::string& line) { console.push_back(line); };
        ui::person().answerAlert = [this](const ui::Alert& alert) {
            alerts.push_back(alert.message);
            return ui::AlertAnswer{button, false};
        };
    }
    ~EngineTest() override
    {
        consoleOutput() = printBefore_;
        ui::person() = {};
    }

    ScriptObject global() { return ESHFT.getDocObject(document); }
    ScriptContext context() { return ESHFT.getObjectContext(global()); }
    std::string run(const std::string& script) { return runAt(document, script); }
    // A script that throws gives its error text after "threw ", so cases can expect errors as
    // plain strings.
    static std::string runAt(PDDoc where, const std::string& script)
    {
        const Outcome outcome = runInConsole(where, script);
        return outcome.hasThrown ? "threw " + outcome.text : outcome.text;
    }

    using Cases = std::initializer_list<std::pair<std::string, std::string>>;
    void expectResults(Cases cases)
    {
        for (const auto& [script, result] : cases)
            EXPECT_EQ(run(script), result) << script;
    }

    PDDoc document = newDocument(3);
    std::vector<std::string> console;
    std::vector<std::string> alerts;
    // The answer to every alert; a test changes it before it runs the script.
    std::int32_t button = 1;

private:
    // Initialized before the constructor's body runs, and so still holds the earlier printer.
    std::function<void(const std::string&)> printBefore_ = consoleOutput();
};

}
