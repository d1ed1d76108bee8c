#pragma once

#include "forms/fields/testing.h"
#include "forms/host/values/text.h"
#include "pellumo/script/console.h"
#include "pellumo/testing/plugin_test.h"
#include "pellumo/ui/dialogs.h"

#include <initializer_list>
#include <map>
#include <string>
#include <vector>

// A form on the screen, with the plug-in loaded, whose scripts run.
//
//     showForm({textField("a", "/V (2)"), textField("b", actions({{"C", "event.value = 4"}}))});
//     EXPECT_EQ(run("getField('a').value"), "2");
class FormScriptTest : public pellumo::PluginTest {
protected:
    FormScriptTest()
    {
        pellumo::script::consoleOutput()
            = [this](const std::string& line) { console.push_back(line); };
        pellumo::ui::person().answerAlert = [this](const pellumo::ui::Alert& alert) {
            alerts.push_back(alert.message);
            return pellumo::ui::AlertAnswer{button, false};
        };
    }
    ~FormScriptTest() override
    {
        pellumo::script::consoleOutput() = printBefore_;
        pellumo::ui::person() = {};
    }

    // Fields as a file has them, each one dictionary with its widget, on one page. Dots in their
    // names make parents. Those with a calculation are calculated in this order.
    void showForm(const std::vector<std::string>& fields)
    {
        document = CoreTool.newScratchDoc();
        const PDPage page
            = PDModel.createPage(document, -1, {0, fixedFromInt(600), fixedFromInt(600), 0});
        const CosObj form = GetAllFields(document, true)->getFormDict();
        for (const std::string& text : fields) {
            const CosObj field = parse(text);
            append(PDModel.getPageCosObj(page), "Annots"_atom, field);
            Cos.putDictEntry(field, "P"_atom, PDModel.getPageCosObj(page));
            placeInTree(form, field);
            if (const CosObj triggers = Cos.getDictEntry(field, "AA"_atom);
                IsDict(triggers) && Cos.dictHasKey(triggers, "C"_atom))
                append(form, "CO"_atom, field);
        }
        PDModel.releasePage(page);
        view = show(document);
    }

    // One of resources/test-forms/.
    void openForm(const std::string& name)
    {
        view = open("resources/test-forms/" + name);
        document = PeluView.getPDFDocument(view);
    }

    // Each widget lies below the one before.
    std::string widget(const std::string& name, const std::string& entries)
    {
        const int top = 590 - 25 * (widgetCount_++ % 22);
        return "<</Type /Annot /Subtype /Widget /F 4 /DA (/Helv 10 Tf 0 g) /Rect [10 "
            + std::to_string(top - 20) + " 210 " + std::to_string(top) + "] /T (" + name + ") "
            + entries + ">>";
    }
    std::string textField(const std::string& name, const std::string& entries = "")
    {
        return widget(name, "/FT /Tx " + entries);
    }

    static std::string scriptAction(const std::string& script)
    {
        std::string action = "<</S /JavaScript /JS (";
        for (const char c : script)
            action += c == '(' || c == ')' || c == '\\' ? std::string{'\\', c} : std::string{c};
        return action + ")>>";
    }
    // The entry AA with scripts for these triggers.
    static std::string actions(std::initializer_list<std::pair<std::string, std::string>> scripts)
    {
        std::string entry = "/AA <<";
        for (const auto& [trigger, script] : scripts)
            entry += "/" + trigger + " " + scriptAction(script);
        return entry + ">>";
    }

    // The result of a script in the console as UTF-8, or "threw " and what it threw.
    std::string run(const std::string& script) { return runAs("Console", "Exec", script); }
    std::string runAs(const char* type, const char* name, const std::string& script)
    {
        const auto outcome = pellumo::script::runInEvent(document, script, type, name);
        return outcome.hasThrown ? "threw " + outcome.text : outcome.text;
    }
    // The number of the error that a script throws; -1 when it throws none, -2 for something else.
    int errorOf(const std::string& script)
    {
        return std::stoi(run("try { " + script + "\n; -1 } catch (e) { e.number ?? -2 }"));
    }

    CPDField* find(const std::string& name)
    {
        return FindFieldByName(GetAllFields(document, true), text(name));
    }
    std::string valueOf(const std::string& name)
    {
        return utf8(find(name)->getValueKey(FormString::utf16));
    }
    static FormString text(const std::string& utf8)
    {
        CAS::Text result;
        result.setFromUTF8(utf8);
        return FormString::fromText(result.handle());
    }
    static std::string utf8(const FormString& text) { return text.toText().utf8(); }

    // An indirect object of the document.
    CosObj parse(const std::string& text)
    {
        const CosDoc objects = PDModel.getCosDoc(document);
        return CopyCosObject(
            objects, pellumo::cos::ObjectParser{*objects, text, 0}.parse().handle(), false, true);
    }

    PDDoc document = nullptr;
    ViewDoc view = nullptr;
    std::vector<std::string> console; // what scripts printed, and their uncaught errors
    std::vector<std::string> alerts; // their messages
    std::int32_t button = 1; // that answers them

private:
    static void append(CosObj dictionary, Atom key, CosObj item)
    {
        const CosObj array = GetOrCreateArrayEntry(dictionary, key);
        Cos.insertArrayItem(array, Cos.getArrayLength(array), item);
    }

    void placeInTree(CosObj form, CosObj field)
    {
        std::string name = CAS::Text::fromCosObject(Cos.getDictEntry(field, "T"_atom)).utf8();
        const std::size_t dot = name.rfind('.');
        if (dot == std::string::npos)
            return append(form, "Fields"_atom, field);
        const std::string own = name.substr(dot + 1);
        Cos.putDictEntry(field, "T"_atom,
            Cos.newString(PDModel.getCosDoc(document), false, own.data(),
                static_cast<std::int32_t>(own.size())));
        name.resize(dot);
        CosObj& parent = parents_[{document, name}];
        if (!parent)
            placeInTree(form, parent = parse("<</T (" + name + ")>>"));
        Cos.putDictEntry(field, "Parent"_atom, parent);
        append(parent, "Kids"_atom, field);
    }

    std::function<void(const std::string&)> printBefore_ = pellumo::script::consoleOutput();
    std::map<std::pair<PDDoc, std::string>, CosObj> parents_;
    int widgetCount_ = 0;
};
