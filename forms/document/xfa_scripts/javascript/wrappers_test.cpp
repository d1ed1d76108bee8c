/*
 * Checks what scripts see of a form's objects: names, assignments, stored state and script
 * objects, mostly on an order with two rows and a note. The fixture runs its scripts on the Total
 * field of the second row. The scripts of one list share the open form and run in order, so what
 * one changes the next ones meet. Versions 2.6 and 3.6 stand for the older and the strict scoping.
 */
#include "forms/document/xfa_scripts/javascript/script_objects.h"
#include "forms/document/xfa_scripts/testing.h"
#include "pellumo/script/registrations.h"

using namespace XFATesting;
using namespace testing;

namespace {

struct Wrappers : XFAScriptTest {
    // The rows have the quantities 2 and 3 and no total. Qty is an integer field, so Qty.rawValue
    // + 1 in the second row is the sum 4 and not a joined text.
    void openOrder(const std::string& version, const std::string& library = {})
    {
        openXFA("<variables>" + javaScript(library, "name='Lib'") + "</variables>"
                + rowsOf(fieldOf("Qty", "<value><integer/></value>") + fieldOf("Total"))
                + fieldOf("Note"),
            "<Row><Qty>2</Qty></Row><Row><Qty>3</Qty></Row>", version);
    }
    // The pattern must match the whole result. Its dots stand for the square brackets of [object
    // XFAObject], which a pattern would read as a set.
    void expectResults(std::initializer_list<std::pair<const char*, const char*>> cases)
    {
        for (const auto& [script, expected] : cases)
            EXPECT_THAT(js(script, "Row[1].Total"), MatchesRegex(expected)) << script;
    }
};

}

TEST_F(Wrappers, NamesAreFoundFromTheScriptsNodeUnderBothScopings)
{
    for (const char* version : {"2.6", "3.6"}) {
        SCOPED_TRACE(version);
        openOrder(version);
        // Null joins an array as nothing, hence the gap in 7,,7: f sees the script's own Note,
        // while the field is still empty. The last script keeps the wrapper of a row that it then
        // removes, and gets undefined from it.
        expectResults({
            {"Qty.rawValue + 1", "4"},
            {"[name, this.parent.index, form.Row.Qty.rawValue, this.Note.name] + ''",
                "Total,1,2,Note"},
            {"[Note.rawValue === null, resolveNode('none') === null, 1 + rawValue] + ''",
                "true,true,1"},
            {"[this == Row.all.item(1).Total, this === parent.Total, Qty == Note] + ''",
                "true,true,false"},
            {"[xfa === this.xfa, xfa.$form === xfa.form, xfa.this === this, xfa_version] + ''",
                "true,true,true,3.5"},
            {"[$ === this, $host === xfa.host, $record.name, typeof $none, typeof $1] + ''",
                "true,true,form,undefined,undefined"},
            {"[event.target === globalThis, event.type, event.name, numPages] + ''",
                "true,External,Exec,1"},
            {"'' + Qty + typeof missing + typeof this.missing + typeof this['a.b(']",
                ".object XFAObject.(undefined){3}"},
            {"var Note = 7; function f() { return Note } [f(), form.Note.rawValue, this.f()] + ''",
                "7,,7"},
            {"if (true) { function g() { return 1 } } g()", "1"},
            {"rawValue = 'Zoë 😀'; this.rawValue", "Zoë 😀"},
            {"this.rawValue = null; this.isNull + ''", "true"},
            {"try { this.resolveNode() } catch (e) { e.number }", "14"},
            {"try { this.className = 1 } catch (e) { e.number }", "14"},
            {"try { parent.nodes.item(99) } catch (e) { e.number }", "14"},
            {"resolveNode.call({}, 'Qty') + '' + this.resolveNode.call(xfa.host, 'Qty')",
                "(undefined){2}"},
            {"_Row.removeInstance(0); _Row.addInstance(); "
             "xfa.resolveNodes('$form.form.Row[*]').length",
                "2"},
            {"var row = parent; _Row.removeInstance(1); [typeof row.name, xfa.form.form.name] + ''",
                "undefined,form"},
        });
    }
}

TEST_F(Wrappers, FieldsNamedAsTheLanguagesOwnLeaveThatToScripts)
{
    for (const char* version : {"2.6", "3.6"}) {
        SCOPED_TRACE(version);
        openXFA(fieldOf("Date") + fieldOf("Number") + fieldOf("Math")
                + rowsOf(fieldOf("Qty") + fieldOf("Total")),
            "<Date>5</Date><Number>6</Number><Math>7</Math><Row/><Row/>", version);
        // Date and Number are functions of the language and Math is not, so their wrappers are
        // built in different ways; in each case the language's members and the field's must both
        // be found under the one name.
        expectResults({
            {"[new Date(2026, 0, 1).getFullYear(), typeof Date(), Date.UTC(1970, 0)] + ''",
                "2026,string,0"},
            {"[Number('4') * 2, Number.prototype === (1).constructor.prototype] + ''", "8,true"},
            {"[new Date instanceof Date, 1 instanceof Date, Math.max(1, 3)] + ''", "true,false,3"},
            {"[Date.rawValue, Number.rawValue, Math.rawValue] + ''", "5,6,7"},
            {"[Date === form.Date, xfa.form.form.Date.rawValue, Date.parent.name] + ''",
                "true,5,form"},
            {"try { new Date(Symbol()) } catch (e) { e.name }", "TypeError"},
            {"Date.rawValue = 8; '' + form.Date.rawValue + Date", "8.object XFAObject."},
        });
    }
}

TEST_F(Wrappers, MembersThatTakeATextTakeEveryValue)
{
    openOrder("3.6");
    // Undefined empties the field, while arrays and other objects become their text. An exception
    // from the script's own toString must reach its catch unchanged.
    expectResults({
        {"rawValue = 1; rawValue = undefined; this.isNull + ''", "true"},
        {"rawValue = [1, 'b']; this.rawValue", "1,b"},
        {"rawValue = {}; this.rawValue", ".object Object."},
        {"rawValue = parent; this.rawValue", ".object XFAObject."},
        {"rawValue = new Date(2024, 1, 29); this.rawValue", "Thu Feb 29 2024 .*"},
        {"rawValue = true; this.rawValue", "True"},
        {"formattedValue = 5; this.rawValue", "5"},
        {"parent.parent.Note = [7, 8]; Note.rawValue", "7,8"},
        {"var b = xfa.datasets.data.form.Row.Qty; b.value = 5; b.value = [b.value]; b.value", "5"},
        {"parent.occur.max = 5; parent.occur.max", "5"},
        {"this.ui.textEdit.multiLine = true; this.ui.textEdit.multiLine", "1"},
        {"fontColor = null; addItem(undefined, ['x', 1]); this.getSaveItem(0)", "x,1"},
        {"try { rawValue = {toString() { throw 'mine' }} } catch (e) { e }", "mine"},
    });
    js("xfa.host.messageBox(5); xfa.host.messageBox([1, 2])");
    EXPECT_THAT(alerts, ElementsAre("5", "1,2"));
}

TEST_F(Wrappers, WhatAScriptStoresLastsOnlyUnderTheOlderScoping)
{
    openOrder("2.6");
    // The first script leaves n at 2. more() then raises it to 3, which parent.Total.n shows too,
    // as scripts run on the object's own wrapper. In the third, var n without a value leaves the 3
    // alone, so 3 + 3 gives 6.
    expectResults({
        {"var n = 1; function more() { return ++n } this.mark = 5; Note.other = 6; more()", "2"},
        {"[more(), n, mark, Note.other, parent.Total.n, typeof Note.missing] + ''",
            "3,3,5,6,3,undefined"},
        {"var n; with (parent) Qty.rawValue + n", "6"},
    });
    openOrder("3.6");
    // Each script has a scope of its own here, so n and mark work within the first and are
    // undefined in the second. On another object an unknown name is an error, for reading as for
    // writing.
    expectResults({
        {"var n = 1; this.mark = 5; ++this.mark; ++this.n; [mark, n] + ''", "6,2"},
        {"typeof n + typeof this.mark", "(undefined){2}"},
        {"Note.missing", ".*missing.*"},
        {"try { Note.other = 6 } catch (e) { e.number }", "14"},
    });
}

TEST_F(Wrappers, ScriptObjectsKeepTheirStateAndSeeTheirContainer)
{
    for (const char* version : {"2.6", "3.6"}) {
        SCOPED_TRACE(version);
        // hidden comes second in its var statement, and only the first name is offered outside,
        // though next still adds it. The source ends in a comment without a line break, so code
        // joined straight on to it would become part of the comment.
        openOrder(version,
            "var count = 0, hidden = 1; var Row = 'own'\n"
            "function next() { return ++count + hidden }\n"
            "function note(text) { Note.rawValue = text; return arguments.length }\n"
            "function again(n) { return n ? Lib.again(n - 1) : 'end' }\n"
            "function fail() { throw 'oops' } // the end");
        // Two calls leave count at 2; once it is set to 10, next makes it 11 and returns 11 + 1 =
        // 12. again gets to its end through 50 nested calls but not through 120, which come back
        // empty.
        expectResults({
            {"Lib.next(); Lib.next(); [Lib.count, typeof Lib.hidden, Lib.Row] + ''",
                "2,undefined,own"},
            {"Lib.count = 10; Lib.next()", "12"},
            {"Lib.note(...Array(20).fill('x')) + Note.rawValue", "20x"},
            {"[Lib.again(50), Lib.again(120)] + ''", "end,"},
            {"try { Lib.fail() } catch (e) { e }", "oops"},
        });
        ESHFT.collectGarbage(ESHFT.getObjectContext(ESHFT.getDocObject(document)));
        EXPECT_EQ(run("xfa.form.form.Lib.count"), "11");
    }
}

TEST(ScriptDeclarations, OnlyThoseAtTheTopCount)
{
    // Functions are listed before variables, and of `var a, b` only a counts. Braces in strings,
    // comments, regular expressions and templates must not change the depth, or the names after
    // them would seem nested; surplus closing braces must not take it below the top.
    for (const auto& [text, expected] : std::initializer_list<std::pair<const char*, const char*>>{
             {"var a, b; var\nc=1;function f(){var d; function g(){}}", "f() a c "},
             {"x = function named() {}; (function () {})(); myvar = 1; o.var = 2", ""},
             {"s = '{\\''; /* { */ // {\n var a", "a "},
             {"r = /[/\"{]/; t = `{${ {a: `'`}.a }`; q = 4 / 2; var b = 6 / 3\nfunction f() {}",
                 "f() b "},
             {"s = 'a\\\r\n{'; var a", "a "},
             {"}} var a; function", "a "},
         }) {
        XFAScriptLibrary library{xqString(text), {}, {}};
        ScanXFAScriptDeclarations(library);
        std::string found;
        for (const std::string& name : library.functions)
            found += name + "() ";
        for (const std::string& name : library.variables)
            found += name + " ";
        EXPECT_EQ(found, expected) << text;
    }
}

TEST_F(Wrappers, TheEngineCanListAFormsJavaScript)
{
    openXFA(fieldOf("a",
        calculation("1") + "<validate>" + javaScript("1\n") + "</validate><event activity='exit'>"
            + javaScript("2") + "</event>"));
    // The second round shows that listing does not change what is listed. The calculation is
    // missing from the results because it is no JavaScript.
    for (int round = 0; round < 2; ++round) {
        std::string listed;
        for (const auto& script : pellumo::script::listScripts(document))
            listed += script.name + "=" + script.text + " ";
        EXPECT_EQ(listed, "XFA:form[0]:a[0]:validate=1\r\n XFA:form[0]:a[0]:exit=2 ");
    }
}
