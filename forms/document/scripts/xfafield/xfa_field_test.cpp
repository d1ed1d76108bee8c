/*
 * Runs scripts against small XFA forms and compares what they return, as text, with what is
 * expected. The fixture opens a form with one field of each widget kind, a radio group, a
 * signature and a hidden field, and keeps some field objects in script variables. Tests about rows
 * open a form of their own instead. Later cases in a list see the changes that earlier ones made,
 * so their order matters.
 */
#include "forms/document/scripts/xfafield/xfa_field.h"

#include "forms/document/xfa_scripts/testing.h"

using namespace XFATesting;

namespace {

struct XFAFieldObject : XFAScriptTest {
    // Nine of these fields are listed: five single ones, the two members of g and the two choice
    // lists. The signature and the hidden field are not counted. Values in the data replace those
    // in the template, as with n, where 8 stands over 7.
    void SetUp() override
    {
        const auto with
            = [](const char* name, const std::string& widget, const std::string& more = {}) {
                  return fieldOf(name, "<ui>" + widget + "</ui>" + more);
              };
        // A list with save='1' holds the saved values that belong to the texts shown: combo shows
        // Banana and saves B.
        const auto items
            = [](const std::string& first, const std::string& second, const char* save = "0") {
                  return "<items save='" + std::string(save) + "'><text>" + first + "</text><text>"
                      + second + "</text></items>";
              };
        openXFA(
            with("Größe", "<textEdit><border><edge/><edge thickness='2.5pt'/></border></textEdit>")
                + with("n", "<numericEdit/>", "<value><integer>7</integer></value>")
                + with("secret", "<passwordEdit/>") + with("go", "<button/>")
                + with("box", "<checkButton/>", items("on", "0"))
                + "<exclGroup name='g' access='readOnly'><validate nullTest='error'/>"
                + with("a", "<checkButton/>", "<items><text>A</text></items>")
                + with("b", "<checkButton/>", "<items><text>B</text></items>") + "</exclGroup>"
                + with("combo", "<choiceList/>", items("Apple", "Banana") + items("A", "B", "1"))
                + with("list", "<choiceList open='always'/>", items("x", "y"))
                + with("signed", "<signature/>") + "<field name='gone' presence='hidden'/>",
            "<Größe>4.5</Größe><n>8</n><box>on</box><g>B</g><secret>007</secret><combo>banana</"
            "combo>");
        // Without this setting GetXFAFieldDocContext gives null, and getField would find none of
        // the fields.
        context->setAnalysis({.usesZazoFormLayout = true});
        run("f = name => getField('form.' + name); t = f('Größe'); combo = f('combo'); list = "
            "f('list')");
    }
    // An error is its number.
    void expectResults(std::initializer_list<std::pair<std::string, const char*>> cases)
    {
        // Results are compared as strings. An array is joined with commas and null leaves an empty
        // place, so five missing fields at the start of an array read as ",,,,,".
        for (const auto& [script, expected] : cases)
            EXPECT_EQ(
                run("try { " + script + " } catch (e) { 'error ' + (e.number ?? e) }"), expected)
                << script;
    }
};

}

TEST_F(XFAFieldObject, IsFoundByNameAndTellsWhatItHolds)
{
    // The hidden field is found by name although it is not counted, and stray dots before g.1 are
    // normalized away. The value 5.5 shows that 4.5 arrives as a number, since a string would give
    // "4.51". For the group, g answers B because its second button holds that value, and
    // isBoxChecked gives 0 for button 0 and 1 for button 1.
    expectResults({
        {"[numFields, getNthFieldName(1), getNthFieldName(9)]", "9,xfa[0].form[0].form[0].n[0],"},
        {"[f('none'), f('signed'), f('g.7'), f('n.0'), f('a['), f('gone').name, f('..g.1').name]",
            ",,,,,form.gone,form.g.1"},
        {"['Größe', 'secret', 'go', 'box', 'g', 'combo', 'list'].map(name => f(name).type)",
            "text,text,button,checkbox,radiobutton,combobox,listbox"},
        {"[t.name, t.value + 1, t.doc === this, f('g').value, f('n').defaultValue, "
         "f('box').defaultValue]",
            "form.Größe,5.5,true,B,7,0"},
        {"[f('box').isBoxChecked(0), f('g').isBoxChecked(0), f('g').isBoxChecked(1), "
         "f('g.1').isBoxChecked()]",
            "1,0,1,1"},
        {"f('g').isBoxChecked()", "error 3"},
        {"f('secret').value", "007"},
        {"t.isDefaultChecked(0)", "error 14"},
        {"t.setFocus(); t.setFocus(1)", "error 5"},
    });
    // The object t was made before the setting went away. It stays usable, but its value is
    // undefined, which leaves the last place empty.
    context->setAnalysis({});
    expectResults({{"[numFields, f('n'), t.value]", "0,,"}});
}

TEST_F(XFAFieldObject, PropertiesAreWrittenToTheNodesAndReadBack)
{
    // Most cases write a property and read it back. The limit case shows the two places for it: 9
    // goes to maxChars, 4 to the comb's cells, and 9 is back once the comb is gone. Setting
    // multiline on a numericEdit is ignored, while a comb on a password field is an error. The
    // line width of 9 reads back as a borderWidth of 3, though the node keeps 9pt.
    expectResults({
        {"[t.fillColor, t.strokeColor, t.textColor, t.borderStyle, t.lineWidth]",
            "T,T,G,0,solid,1"},
        {"t.bgColor = ['CMYK', 0, 1, 1, 0]; t.borderColor = ['G', 1]; t.fgColor = color.blue; "
         "[t.fillColor, t.strokeColor, t.textColor]",
            "RGB,1,0,0,RGB,1,1,1,RGB,0,0,1"},
        {"t.fillColor = color.transparent; t.fillColor", "T"},
        {"t.fillColor = 'red'", "error 7"},
        {"t.borderStyle = 'Beveled'; t.lineWidth = 9; [t.borderStyle, t.borderWidth]", "beveled,3"},
        {"t.borderStyle = 'dashed'; t.borderStyle", "solid"},
        {"t.alignment = 'right'; t.multiline = t.richText = t.doNotScroll = true; t.textFont = "
         "'Zoë'; t.textSize = 10.5;"
         "[t.alignment, t.multiline, t.richText, t.doNotScroll, t.textFont, t.textSize]",
            "right,true,true,true,Zoë,10.5"},
        {"t.charLimit = 9; t.comb = true; t.charLimit = 4; const both = [t.comb, t.charLimit]; "
         "t.comb = false; [both, t.comb, t.charLimit]",
            "true,4,false,9"},
        {"t.charLimit = 0", "error 0"},
        {"f('secret').comb = true", "error 7"},
        {"f('go').password", "error 6"},
        {"f('n').multiline = true; [f('n').multiline, f('secret').password]", "false,true"},
        {"t.print = false; d = [t.display]; t.hidden = true; d.push(t.display); t.print = true; "
         "[d, t.hidden, t.print, t.display]",
            "2,1,true,true,0"},
        {"t.display = 4", "error 0"},
        {"t.rotation = '90'", "error 1"},
        {"t.rotation = 45", "error 6"},
        {"t.rotation = 90; t.readonly = t.required = true; [t.rotation, t.readonly, t.required]",
            "90,true,true"},
        {"[f('g').readonly, f('g.0').required, f('n').required]", "true,true,false"},
        {"f('go').required", "error 6"},
        {"list.editable", "error 6"},
        {"t.style = 'star'", "error 7"},
        {"d = [f('go').highlight, f('box').style]; f('go').highlight = 'x'; f('box').style = "
         "'star'; combo.editable = true;"
         "[d, f('go').highlight, f('box').style, combo.editable]",
            "invert,circle,push,star,true"},
    });
    // The change must land in the form's copy of the edge. The template keeps its 2.5pt, so other
    // fields made from it are not affected.
    EXPECT_EQ(form->at("Größe.ui.#textEdit.border.edge[1]").getText(XFATag::thickness), "9pt");
    EXPECT_EQ(
        form->at("$template.form.Größe.ui.#textEdit.border.edge[1]").getText(XFATag::thickness),
        "2.5pt");
}

TEST_F(XFAFieldObject, TakesAwayWhatTheTemplateGives)
{
    // Both rows come from one template, which supplies the comb, the colors and the line width.
    openXFA(rowsOf(fieldOf("a",
                "<ui><textEdit multiLine='1'><comb/><border><edge thickness='2pt'><color/></edge>"
                "<fill><color/></fill></border></textEdit></ui>")),
        "<Row><a>1</a></Row><Row><a>2</a></Row>");
    context->setAnalysis({.usesZazoFormLayout = true});
    // Only the first row is changed. look then collects what was taken away next to what must
    // survive, multiline and the line width.
    run("a = getField('form.Row[0].a'); a.fillColor = a.strokeColor = ['T']; a.comb = false;"
        "look = a => [a.fillColor[0], a.strokeColor[0], a.comb, a.multiline, a.lineWidth]");
    // The second row still has its colors and its comb, which shows that removing them from the
    // first did not reach the template.
    expectResults({{"look(a)", "T,T,false,true,2"},
        {"look(getField('form.Row[1].a'))", "RGB,RGB,true,true,2"}});
}

TEST_F(XFAFieldObject, IsListedAsLongAsTheFormHasIt)
{
    // Two rows with two fields each give the four fields counted first.
    openXFA(rowsOf(fieldOf("a", "<ui><textEdit/></ui>") + fieldOf("b", "<ui><textEdit/></ui>")),
        "<Row><a>1</a></Row><Row><a>2</a></Row>");
    context->setAnalysis({.usesZazoFormLayout = true});
    // The row is resolved anew on each use, because its number changes when instances are added or
    // removed.
    run("row = n => xfa.resolveNode('xfa.form.form.Row[' + n + ']')");
    // Each step must mark the kept list as out of date. Hiding a field takes the count from 4 to
    // 3, and a new row adds two. Removing the first row takes two away again, so the row with the
    // hidden field becomes Row[0] and the list begins with its b.
    expectResults({{"numFields", "4"}, {"row(1).a.presence = 'hidden'; numFields", "3"},
        {"row(0).instanceManager.addInstance(true); numFields", "5"},
        {"row(0).instanceManager.removeInstance(0); [numFields, getNthFieldName(0)]",
            "3,xfa[0].form[0].form[0].Row[0].b[0]"}});
}

TEST_F(XFAFieldObject, ListsAreSelectedFromAndFilled)
{
    // Collects the items of a list in order, either the texts shown or, with saved set, the values
    // behind them.
    run("shown = (l, saved = false) => Array.from({length: l.numItems}, (_, i) => l.getItemAt(i, "
        "saved))");
    // The combo goes from Apple, Banana to Apple, Zoë, Banana. A second Apple is not added, c
    // lands at the end because 9 is past it, and deleting item 0 leaves Zoë, Banana, c. Without a
    // saved value of its own, c is saved as c. Reading item 99 gives the last item, while -1 gives
    // nothing. Selecting two items fails until multipleSelection is on, and a repeated or missing
    // index fails even then.
    expectResults({
        {"[combo.currentValueIndices, list.currentValueIndices, combo.getItemAt(99), "
         "combo.getItemAt(-1)]",
            "1,-1,B,"},
        {"combo.multipleSelection", "error 6"},
        {"t.numItems", "error 6"},
        {"t.clear()", "error 14"},
        {"combo.insertItemAt('Zoë', 'Z', 1); combo.insertItemAt('Apple'); combo.insertItemAt('c', "
         "'', 9); combo.deleteItemAt(0);"
         "[shown(combo), shown(combo, true)]",
            "Zoë,Banana,c,Z,B,c"},
        {"combo.insertItemAt('')", "error 5"},
        {"combo.deleteItemAt()", "error 14"},
        {"list.setItems([['one', 1], 2, 'three']); [shown(list), shown(list, true), list.value]",
            "one,2,three,1,2,three,one"},
        {"list.setItems([])", "error 5"},
        {"list.setItems(new Array(4e9))", "error 14"},
        {"list.currentValueIndices = [0, 2]", "error 7"},
        {"list.multipleSelection = true; list.currentValueIndices = [0, 2]; list.clearItems(); "
         "[list.currentValueIndices, list.numItems]",
            "0,2,3"},
        {"list.currentValueIndices = [1, 1]", "error 7"},
        {"list.currentValueIndices = 3", "error 7"},
        {"combo.commitOnSelChange = false; combo.clear(); [combo.commitOnSelChange, "
         "combo.numItems]",
            "false,0"},
    });
}

TEST_F(XFAFieldObject, IsDeadOnceItsDocumentHasClosed)
{
    // The alert is answered by closing the document, so it disappears in the middle of a running
    // script.
    pellumo::ui::person().answerAlert = [&](const pellumo::ui::Alert&) {
        pellumo::view::closeDoc(view);
        return pellumo::ui::AlertAnswer{};
    };
    // The alert opens while the new font is being converted to text, after the permission check
    // has passed. The lookup that follows must then fail with 13 and not use a node of the closed
    // form. Afterwards name fails the same way, while type is undefined.
    EXPECT_EQ(js("d = []; try { t.textFont = {toString: () => app.alert('')} } catch (e) { "
                 "d.push(e.number) }"
                 "try { t.name } catch (e) { d.push(e.number) } [d, typeof t.type] + ''"),
        "13,13,undefined");
}
