/*
 * Runs scripts against small forms and compares what they answer, as text, with what is expected.
 * A pair given to expect is a script and its result, where "error 7" stands for an exception with
 * that number. Variables and changes last until the end of a test, so later pairs build on earlier
 * ones and their order matters. What scripts can't see is checked in a widget's drawing or in its
 * dictionary entries. The later tests delete the field or close the document in the middle of a
 * call, which must end in an ordinary result or error.
 */
#include "forms/document/scripts/objects/testing.h"

#include "pellumo/view/drawing.h"

namespace {

using FieldObject = ScriptObjectsTest;

TEST_F(FieldObject, ValuesAreReadAsWhatTheyLookLike)
{
    showScriptedForm({textField("a")});
    // The helper assigns a text and reports the type and value that come back, so each line below
    // checks one reading rule.
    run("var a = getField('a'); function typed(text) { a.value = text; "
        "return typeof a.value + ' ' + a.value }");
    // Leading zeros, a trailing point, an exponent or a trailing space keep a text from being a
    // number, while a leading space does not. Month 13 with day 41 is no date and reads as
    // undefined. 10:15 at +05:30 is 04:45 in UTC, and a date without a zone is local midnight. The
    // limit counts whole characters: 4 keeps a😀cd, though that is five UTF-16 units. Lowering the
    // limit to 2 cuts the stored value as well.
    expect({
        {"typed('007') + '|' + a.valueAsString", "string 007|007"},
        {"typed(' -12.50')", "number -12.5"},
        {"typed('.5')", "number 0.5"},
        {"typed('-0.25')", "number -0.25"},
        {"typed('30000000000')", "number 30000000000"},
        {"typed('1.')", "string 1."},
        {"typed('1e3')", "string 1e3"},
        {"typed('12 ')", "string 12 "},
        {"typed('-')", "string -"},
        {"typed('false')", "boolean false"},
        {"typed('Ωμέγα 😀')", "string Ωμέγα 😀"},
        {"typed(null)", "string "},
        {"typed('D:20241341')", "undefined undefined"},
        {"a.value = \"D:20240305101500+05'30'\"; a.value.toISOString()",
            "2024-03-05T04:45:00.000Z"},
        {"a.value = 'D:20240305'; a.value - new Date(2024, 2, 5)", "0"},
        {"a.defaultValue = '5'; a.defaultValue + 1", "6"},
        {"a.charLimit = 4; a.value = 'a😀cdef'; a.value", "a😀cd"},
        {"a.charLimit = 2; a.value", "a😀"},
        {"a.charLimit = 0", "error 0"},
    });
}

TEST_F(FieldObject, AValueIsCheckedCalculatedWithAndShown)
{
    // The validating script refuses 13 through event.rc. It also tries to set the value of its own
    // field while that is being validated, and keeps the number of the error this raises in the
    // global variable own.
    showScriptedForm({
        textField("a",
            actions({{"V",
                "event.rc = event.value != 13; "
                "try { event.target.value = 1 } catch (e) { own = e.number }"}})),
        textField("twice", actions({{"C", "event.value = 2 * getField('a').value"}})),
    });
    // Assigning 21 makes the second field 42, and the nested assignment fails with 7. The refused
    // 13 leaves 21 in place. With delay on, the value 77 is taken but not yet drawn.
    expect({
        {"var a = getField('a'); a.value = 21; [getField('twice').value, own]", "42,7"},
        {"a.value = 13; a.value", "21"},
        {"a.delay = true; a.value = 77; a.delay", "true"},
    });
    // The drawing still shows the value from before the delay; only ending the delay below brings
    // in 77.
    EXPECT_NE(drawingOf("a").find("(21)"), std::string::npos);
    run("a.delay = false");
    EXPECT_NE(drawingOf("a").find("(77)"), std::string::npos);
}

TEST_F(FieldObject, StandsForAFieldAGroupOrOneWidget)
{
    showScriptedForm({textField("g.x.1"), textField("g.x.2"), textField("g.y")});
    // Adding the same name three times gives one field with three widgets, so m stands for the
    // whole field and m.0 to m.2 for its widgets. In contrast, g is a group without widgets of its
    // own.
    run("add('m', 'text'); add('m', 'text'); var m = add('m', 'text'), g = getField('g')");
    // A group can't answer textSize, yet assigning it reaches the fields below. On a field with
    // several widgets, lineWidth is read from the first, and rotation and rect are also set on the
    // first alone, so m.1 keeps its own. An index past the last widget gives null, and empty parts
    // of a name are skipped. After removal both the field's and the widget's objects are dead,
    // which is noticed before a surplus argument is. The prototype has no field behind it, and app
    // is no Field at all.
    expect({
        {"[m === getField('m'), m === getField('m.0'), m.doc === this]", "true,false,true"},
        {"[getField('m.2').name, getField('m.3'), getField('.g..y.').name]", "m.2,,g.y"},
        {"JSON.stringify([m.page, getField('m.1').page, g.page])", "[[0,0,0],0,[]]"},
        {"g.getArray().map(f => f.name) + '|' + m.getArray().length", "g.x.1,g.x.2,g.y|1"},
        {"g.getArray(1)", "error 5"},
        {"[g.type, m.type]", ",text"},
        {"g.textSize", "error 6"},
        {"g.textSize = 7; getField('g.x.2').textSize", "7"},
        {"getField('m.1').lineWidth = 3; [m.lineWidth, getField('m.1').borderWidth]", "1,3"},
        {"m.rotation = 90; [m.rotation, getField('m.1').rotation]", "90,0"},
        {"m.rect = [1, 40.5, 30, 2]; m.rect + '|' + getField('m.1').rect",
            "1,40.5,30,2|300,560,400,540"},
        {"m.rect = [1, 2, 3]", "error 7"},
        {"var third = getField('m.2'); removeField('m'); m.name", "error 13"},
        {"third.setFocus(1)", "error 13"},
        {"Object.getPrototypeOf(g).textSize", "error 6"},
        {"g.getItemAt.call(app, 0)", "error 14"},
    });
}

TEST_F(FieldObject, RectanglesAreThoseOfThePageAsItIsShown)
{
    // The page is turned by 90 degrees after the field is placed, so the shown coordinates no
    // longer equal the stored ones.
    showScriptedForm({textField("a")});
    const PDPage page = PDModel.acquirePage(document, 0);
    PDModel.setPageRotate(page, 90);
    PDModel.releasePage(page);
    expect({{"getField('a').rect", "570,590,590,390"},
        {"getField('a').rect = [0, 600, 10, 500]; 0", "0"}});
    // The shown x becomes the page's y, and the page's x is 600 less the shown y. So x from 0 to
    // 10 is stored as bottom 0 and top 10, and y from 600 to 500 as left 0 and right 100.
    EXPECT_EQ(PDModel.getAnnotRect(find("a")->getWidget(0)->getAnnot()),
        (FixedRect{0, fixedFromInt(10), fixedFromInt(100), 0}));
}

TEST_F(FieldObject, PropertiesReadBackOrRefuse)
{
    showScriptedForm();
    // One field of each kind serves all rows below, and some rows depend on earlier ones. Once
    // password is on, comb can no longer be assigned, and buttonFitBounds is refused until the
    // border colour is set to T. Colour parts are clamped, so 1.5 becomes 1 and -0.2 becomes 0,
    // and missing CMYK parts become 0. A line width of -1 reads back as 1. Assigning type raises
    // no error but has no effect.
    run("var text = add('t', 'text'), box = add('c', 'checkbox'), radio = add('r', 'radiobutton'), "
        "button = add('b', 'button'), list = add('l', 'listbox'), combo = add('o', 'combobox'), "
        "barcode = add('q', 'barcode')");
    // What is assigned, and what is read afterwards.
    for (const auto& [property, value, expected] :
        std::initializer_list<std::array<std::string, 3>>{
            {"text.alignment", "'right'", "right"},
            {"text.alignment", "'Center'", "error 7"},
            {"barcode.alignment", "'left'", "error 7"},
            {"text.fillColor", "['RGB', 1.5, -0.2, 0.5]", "RGB,1,0,0.5"},
            {"text.bgColor", "['nothing']", "T"},
            {"text.strokeColor", "['CMYK', 1, 0.25]", "CMYK,1,0.25,0,0"},
            {"text.borderColor", "'red'", "error 7"},
            {"text.textColor", "['G', 0.5]", "G,0.5"},
            {"text.fgColor", "['T']", "error 7"},
            {"text.borderStyle", "'Dashed'", "dashed"},
            {"text.borderStyle", "'dotted'", "error 7"},
            {"text.lineWidth", "-1", "1"},
            {"text.textFont", "'Courier'", "Courier"},
            {"text.textFont", "undefined", "error 7"},
            {"text.textSize", "8.5", "8.5"},
            {"text.rotation", "45", "error 6"},
            {"text.rotation", "'90'", "error 1"},
            {"text.display", "1", "1"},
            {"text.display", "3", "3"},
            {"text.display", "2", "2"},
            {"text.display", "-1", "error 0"},
            {"text.print", "1", "true"},
            {"text.hidden", "'yes'", "true"},
            {"text.userName", "'Größe ☃'", "Größe ☃"},
            {"text.submitName", "'other'", "other"},
            {"text.readonly", "true", "true"},
            {"text.required", "true", "true"},
            {"button.required", "true", "error 7"},
            {"text.comb", "true", "true"},
            {"text.password", "true", "true"},
            {"text.comb", "false", "error 7"},
            {"text.multiline", "true", "true"},
            {"text.doNotScroll", "false", "false"},
            {"barcode.multiline", "true", "error 7"},
            {"barcode.charLimit", "9", "9"},
            {"box.doNotSpellCheck", "true", "true"},
            {"box.style", "'square'", "square"},
            {"text.style", "'square'", "error 7"},
            {"radio.radiosInUnison", "true", "true"},
            {"text.radiosInUnison", "true", "error 6"},
            {"combo.editable", "true", "true"},
            {"list.editable", "true", "error 7"},
            {"list.commitOnSelChange", "true", "true"},
            {"combo.multipleSelection", "true", "error 7"},
            {"button.highlight", "'outline'", "outline"},
            {"text.highlight", "'push'", "error 7"},
            {"button.buttonPosition", "6", "6"},
            {"button.buttonPosition", "7", "error 7"},
            {"button.buttonScaleHow", "1", "1"},
            {"button.buttonScaleWhen", "3", "3"},
            {"button.buttonScaleWhen", "4", "error 7"},
            {"button.buttonAlignX", "33", "33"},
            {"button.buttonAlignY", "-1", "error 7"},
            {"button.strokeColor", "['G', 0]", "G,0"},
            {"button.buttonFitBounds", "true", "error 7"},
            {"button.strokeColor", "['T']", "T"},
            {"button.buttonFitBounds", "true", "true"},
            {"text.type", "'button'", "text"},
        })
        expect({{property + " = " + value + "; " + property, expected}});
    // Refused assignments must leave no trace: buttonAlignY is still 50 after -1 was rejected. The
    // display of 1 comes from the last row that set hidden, not from the rows that set display
    // itself.
    expect({
        {"[text.display, button.buttonAlignY, button.buttonScaleHow]", "1,50,1"},
        {"box.alignment", "error 6"},
        {"box.radiosInUnison", "error 6"},
        {"text.isSivornField", "false"},
    });
    // Q 2 is right alignment in PDF, so the refused 'Center' did not replace it. In F, 6 is 2 for
    // hidden plus 4 for print, as the rows for those two properties left it.
    EXPECT_EQ(entryOf("t", "Q"), "2");
    EXPECT_EQ(entryOf("t", "F"), "6");
}

TEST_F(FieldObject, OnlyTheConsoleMakesAFieldTakeFiles)
{
    // The field already holds a path, to show that such a value does not survive as the chosen
    // file.
    showScriptedForm({textField("a", "/V (/etc/passwd)")});
    // Run as a script of the document, both ways of choosing a file are refused.
    expect({{"getField('a').fileSelect = true", "error 11"},
               {"getField('a').browseForFileToSubmit()", "error 14"}},
        "Doc");
    // Turning fileSelect on empties the value, and a path assigned by a script afterwards is not
    // taken either.
    expect({{"var a = getField('a'); a.fileSelect = true; a.value", ""},
        {"a.value = '/etc/passwd'; a.value", ""}});
}

TEST_F(FieldObject, RichTextIsSpans)
{
    showScriptedForm({textField("a", "/V (12)")});
    // Without richText, spans can be neither read nor assigned. The plain 12 becomes a single span
    // while value still reads as a number, hence 13. A String object is accepted as the text of a
    // span, and a span without a weight reads back as undefined, which leaves the part after the
    // comma empty. Assigning the default style also changes the field's own textSize.
    expect({
        {"var a = getField('a'); a.richValue", "error 6"},
        {"a.richValue = []", "error 7"},
        {"a.richText = true; [a.richValue[0].text, a.value + 1]", "12,13"},
        {"a.richValue = 5", "error 7"},
        {"a.richValue = [{text: 'Fat ', fontWeight: 700}, {text: new String('Ω')}]; a.value",
            "Fat Ω"},
        {"a.richValue.map(span => span.fontWeight)", "700,"},
        {"var style = a.defaultStyle; style.textSize = 14; a.defaultStyle = style; "
         "[a.defaultStyle.textSize, a.textSize]",
            "14,14"},
    });
}

TEST_F(FieldObject, ChangingItemsLeavesTheDefaultSelected)
{
    showScriptedForm();
    // The helper joins the items and the current value, so that each line shows both; its argument
    // chooses between exported and shown texts.
    run("var l = add('l', 'listbox'); function items(exported) { var all = []; "
        "for (var i = 0; i < l.numItems; ++i) all.push(l.getItemAt(i, exported)); "
        "return all + '=' + l.value }");
    // A new item becomes the default and is selected, as δ and Four show; inserting the duplicate
    // 'Two' changes nothing. With Four as default at 3, deleting item 0 moves the default to 2,
    // and the reset selects Four again. Values are matched by what is exported, so 'One' is
    // refused where 1 is right. Once the default itself is deleted nothing is selected, and
    // deleteItemAt without an index then leaves both items. An editable combo box holding free
    // text has the index -1.
    expect({
        {"l.getItemAt(0) + l.currentValueIndices", "-1"},
        {"l.setItems([])", "error 5"},
        {"l.setItems([['One', 1], 'Two', ['a', 'b', 'c']]); items(false)", "One,Two,a,b,c=1"},
        {"[l.getItemAt(0), l.getItemAt(-1), l.getItemAt(9)]", "1,a,b,c,a,b,c"},
        {"l.deleteItemAt(2); l.insertItemAt('Drei', 'δ', -1); items(true)", "1,Two,δ=δ"},
        {"l.insertItemAt('Two'); l.insertItemAt({cName: 'Four', nIdx: 99}); items(true)",
            "1,Two,δ,Four=Four"},
        {"l.insertItemAt('')", "error 5"},
        {"l.value = 'One'", "error 7"},
        {"l.defaultValue = 'none'", "error 7"},
        {"l.value = 1; l.deleteItemAt(); items(true)", "Two,δ,Four=Four"},
        {"l.currentValueIndices = [0, 1]", "error 7"},
        {"l.currentValueIndices = 3", "error 7"},
        {"l.multipleSelection = true; l.currentValueIndices = [0, 2]; l.value", "Two,Four"},
        {"l.currentValueIndices = [2, 1]", "error 7"},
        {"l.currentValueIndices = [-1, 1]", "error 7"},
        {"l.value = ['δ', 'Two']; l.currentValueIndices", "0,1"},
        {"l.deleteItemAt(2); items(true) + l.defaultValue", "Two,δ="},
        {"l.deleteItemAt(); l.numItems", "2"},
        {"l.clear(); items()", "="},
        {"var o = add('o', 'combobox'); o.setItems(['x']); o.editable = true; o.value = 'free'; "
         "o.value + o.currentValueIndices",
            "free-1"},
        {"add('t', 'text').clearItems()", "error 14"},
    });
}

TEST_F(FieldObject, BoxesAreCheckedOneByOne)
{
    showScriptedForm();
    run("add('r', 'radiobutton'); add('r', 'radiobutton'); var r = add('r', 'radiobutton')");
    // The fourth export value has no widget and is dropped, and an empty one keeps the b given
    // before. Checking a box twice leaves it checked. A value that no box exports is ignored. An
    // index may be left out only where the object stands for one widget, as r.1 does, while r has
    // three. Marking a default does not change which box is checked now.
    expect({
        {"r.exportValues = ['a', 'b', 'c', 'd']; r.setExportValues(['x', '', 'Ω']); r.exportValues",
            "x,b,Ω"},
        {"r.checkThisBox(2); [r.value, r.isBoxChecked(2), r.isBoxChecked(0), r.isBoxChecked(7)]",
            "Ω,1,0,0"},
        {"r.checkThisBox(2); r.value", "Ω"},
        {"r.value = false; r.value", "Off"},
        {"r.value = 'b'; getField('r.1').isBoxChecked()", "1"},
        {"r.value = 'none'; r.value", "b"},
        {"r.isBoxChecked()", "error 3"},
        {"r.defaultIsChecked(0); [r.isDefaultChecked(0), r.isDefaultChecked(1), r.defaultValue]",
            "1,0,x"},
        {"var c = add('c', 'checkbox'); c.checkThisBox(0); c.checkThisBox(0, false); c.value",
            "Off"},
        {"add('t', 'text').setExportValues(['a'])", "error 7"},
    });
    // Box 1 exports b, the value last accepted, so it must be the one that is on in the file as
    // well.
    EXPECT_EQ(entryOf("r", "AS", 2), "Off");
    EXPECT_NE(entryOf("r", "AS", 1), "Off");
}

TEST_F(FieldObject, ButtonsHaveThreeFaces)
{
    showScriptedForm();
    // The icon comes from a page of an existing test form, and the path is made absolute so that
    // the script can name it. Two widgets of b allow different captions under one field.
    run("add('b', 'button'); var b = add('b', 'button'), other = add('o', 'button'), source = '"
        + std::filesystem::absolute("resources/test-forms/reportlab.pdf").string() + "'");
    // The up face is 0 and the down face 1; face 3 does not exist. Importing answers 0 on success
    // and -2 for a page or file that can't be found. The icon is then passed on to the other
    // button, whose position is first set so that it shows icons.
    expect({
        {"b.buttonSetCaption('Go'); getField('b.1').buttonSetCaption('Weiter →'); "
         "b.buttonSetCaption('Down', 1); "
         "[b.buttonGetCaption(), getField('b.1').buttonGetCaption(), b.buttonGetCaption(1)]",
            "Go,Weiter →,Down"},
        {"b.buttonGetCaption(3)", "error 5"},
        {"b.buttonSetIcon(null, 3)", "error 1"},
        {"add('c', 'checkbox').buttonGetCaption()", "error 14"},
        {"[b.buttonImportIcon(source, -1), b.buttonImportIcon(source, 99), "
         "b.buttonImportIcon('/no/such.pdf'), b.buttonImportIcon(source)]",
            "-2,-2,-2,0"},
        {"other.buttonPosition = 1; other.buttonSetIcon(b.buttonGetIcon()); 0", "0"},
    });
    EXPECT_NE(drawingOf("b").find("(Go)"), std::string::npos);
    // Do is the PDF operator that draws an external object, here the icon.
    EXPECT_NE(drawingOf("o").find(" Do"), std::string::npos);
    // Face 2 of b was given no icon, and setting that empty result takes the icon away again.
    run("other.buttonSetIcon(b.buttonGetIcon(2))");
    EXPECT_EQ(drawingOf("o").find(" Do"), std::string::npos);
    // A document's own script may not name a file to import, although the same call worked above.
    expect({{"b.buttonImportIcon(source)", "error 11"}}, "Doc");
}

TEST_F(FieldObject, ActionsAreSetAndRun)
{
    showScriptedForm({textField("a"), textField("sum")});
    run("var b = add('b', 'button'), a = getField('a'), log = []");
    // Setting an action again replaces the former script, so only "up" is logged, and running a
    // trigger without an action does nothing. The short name Fo reaches the action set as OnFocus.
    // Using splice(0) returns the log and empties it for the next line. A button takes no part in
    // the calculation order and keeps -1, while a moves ahead of sum. Focus is not set at once,
    // which is why the log is still empty at the end.
    expect({
        {"b.setAction('mouseup', '')", "error 14"},
        {"b.setAction('MouseUp', 'log.push(1)'); b.setAction('MouseUp', 'log.push(\"up\")'); "
         "b.setAction('MouseDown', 'log.push(\"down\")'); a.setAction('OnFocus', "
         "'log.push(\"in\")'); "
         "b.doAction('MouseUp'); b.doAction('MouseExit'); a.doAction('Fo'); log.splice(0)",
            "up,in"},
        {"b.buttonClick(); log.splice(0)", "down,up"},
        {"a.buttonClick()", "error 14"},
        {"getField('sum').setAction('Calculate', 'event.value = a.value + 1'); a.value = 1; "
         "getField('sum').value",
            "2"},
        {"a.setAction('Calculate', '0'); a.calcOrderIndex = 0; b.calcOrderIndex = 0; "
         "[a.calcOrderIndex, getField('sum').calcOrderIndex, b.calcOrderIndex]",
            "0,1,-1"},
        {"a.setFocus(); log", ""},
    });
    // The requested focus is given during idle time, and only then does the script log "in".
    pellumo::view::runIdle();
    // Here the button is removed between the request for focus and the idle time that would serve
    // it; the idle run below must cope with that.
    expect({{"log", "in"}, {"b.setFocus(); removeField('b'); numFields", "2"}});
    pellumo::view::runIdle();
}

TEST_F(FieldObject, FormsOfOtherProgramsKeepWhatIsReadAndWrittenBack)
{
    for (const char* name : {"libreoffice.pdf", "reportlab.pdf", "reportlab-buttons.pdf",
             "numbered-radio-buttons.pdf", "mixed-name-encodings.pdf", "kids-without-names.pdf",
             "widget-on-no-page.pdf", "same-name.pdf"}) {
        openForm(name);
        // Every readable property of every field is written back as it was read and must read the
        // same afterwards. A refused assignment is fine as long as it changed nothing. Two
        // differences are allowed: black given as RGB instead of grey, and line ends written
        // another way. A form without fields counts as a failure, so that one which did not open
        // can't pass unnoticed.
        EXPECT_EQ(run(R"(
            var plain = value => String(value).replace('RGB,0,0,0', 'G,0').replace(/\r\n/g, '\r');
            var changed = numFields ? [] : ['no fields'];
            for (var i = 0; i < numFields; ++i) {
                var field = getField(getNthFieldName(i));
                for (var key of Object.getOwnPropertyNames(Object.getPrototypeOf(field))) {
                    try { var before = field[key] } catch (e) { continue }
                    if (typeof before == 'function') continue;
                    try { field[key] = before } catch (e) { }
                    if (plain(field[key]) != plain(before))
                        changed.push(`${field.name}.${key}: ${before} to ${field[key]}`);
                }
            }
            changed.join('; '))"),
            "")
            << name;
    }
}

// Each is given a value whose conversion takes away what the member works on.
constexpr std::pair<const char*, const char*> converting[] = {
    {"text", "f.value = trap"},
    {"text", "f.defaultValue = trap"},
    {"text", "f.userName = trap"},
    {"text", "f.alignment = trap"},
    {"text", "f.fillColor = ['G', trap]"},
    {"text", "f.textSize = trap"},
    {"text", "f.lineWidth = trap"},
    {"text", "f.display = trap"},
    {"text", "f.charLimit = trap"},
    {"text", "f.calcOrderIndex = trap"},
    {"text", "f.rect = [0, 0, 0, trap]"},
    {"text", "f.setAction('Format', trap)"},
    {"text", "f.richText = true; f.richValue = [{get text() { return trap + '' }}]"},
    {"text", "f.richText = true; f.richValue = [{text: {read() { trap + ''; return '' }}}]"},
    {"listbox", "f.setItems([[trap, 1]])"},
    {"listbox", "f.insertItemAt(trap)"},
    {"listbox", "f.currentValueIndices = [trap]"},
    {"listbox", "f.multipleSelection = true; f.value = [trap, 1]"},
    {"checkbox", "f.exportValues = [trap]"},
    {"checkbox", "f.checkThisBox(trap)"},
    {"button", "f.buttonSetCaption(trap)"},
    {"button", "f.buttonAlignX = trap"},
};

TEST_F(FieldObject, SurvivesArgumentsThatDeleteTheFieldOrCloseTheDocument)
{
    for (const std::string attack : {"removeField('f')", "closeNow()"})
        for (const auto& [type, script] : converting) {
            attack == "closeNow()" ? makeUnseenForm() : showScriptedForm();
            // The trap removes the field or closes the document whichever way it is converted. It
            // then returns 1 or 'left', values that members such as alignment would accept, so the
            // error comes from the lost field and not from a bad argument.
            run(std::string{"var f = add('f', '"} + type + "'), trap = {valueOf() { " + attack
                + "; return 1 }, toString() { " + attack + "; return 'left' }}");
            const std::string outcome = outcomeOf(script);
            // Which error it is may differ from member to member; what counts is that the call
            // ends in one instead of going on with the field.
            EXPECT_TRUE(outcome.starts_with("error "))
                << attack << ": " << script << ": " << outcome;
        }
}

TEST_F(FieldObject, SurvivesEventsThatDeleteTheFieldOrCloseTheDocument)
{
    for (const std::string attack : {"removeField('g')", "closeNow()"})
        for (const std::string trigger : {"Validate", "Format", "Calculate", "OnBlur"})
            for (const auto& [type, script] :
                std::initializer_list<std::pair<std::string, std::string>>{
                    {"text", "f.value = 'long text'; f.charLimit = 2"},
                    {"text", "f.richText = true; f.richValue = [{text: 'x'}]"},
                    {"text", "getField('g').textColor = color.red"},
                    {"text", "getField('g.f.0').rotation = 90"},
                    {"text", "f.display = display.hidden"},
                    {"combobox", "f.setItems(['a', 'b']); f.deleteItemAt(0)"},
                    {"checkbox", "f.checkThisBox(0); f.exportValues = ['a', 'b']"},
                }) {
                showScriptedForm();
                // The field lies below g, so removing the group takes it along, and it is added
                // twice so that g.f.0 names one widget.
                run("add('g.f', '" + type + "'); var f = add('g.f', '" + type + "'); f.setFocus()");
                // The field must really have the focus before the action is set, or OnBlur would
                // have nothing to leave.
                pellumo::view::runIdle();
                run("f.setAction('" + trigger + "', \"" + attack + "\")");
                const std::string outcome = outcomeOf(script + "; 'done'");
                // Not every change sets off every trigger, so the script may simply finish. When
                // the deed was done, later uses of the object must report it dead.
                EXPECT_TRUE(outcome == "done" || outcome == "error 13")
                    << attack << " in " << trigger << ": " << script << ": " << outcome;
            }
}

TEST_F(FieldObject, SurvivesBeingDeletedWhileItsRichTextIsBroughtInStep)
{
    // V and RV disagree, so reading the spans has to bring them in step, and that runs the
    // validating script. It waits for armed, which is set only later, so that nothing is removed
    // while the form opens.
    showScriptedForm({textField("g.f",
        "/Ff 33554432 /V (new) /RV (<body><p>old</p></body>) "
            + actions({{"V", "if (this.armed) removeField('g')"}}))});
    // The read itself removes the field, and asking for the name afterwards shows that the object
    // knows it.
    expect({{"var f = getField('g.f'), armed = true; f.richValue; f.name", "error 13"}});
}

TEST_F(FieldObject, SurvivesSpansOfAnEventThatRunScriptsWhenTheyAreRead)
{
    // The calculation leaves spans whose text is an object with a method of its own. Reading them
    // after the event runs that method, which removes the field still being calculated.
    showScriptedForm({textField("g.f",
        "/Ff 33554432 "
            + actions(
                {{"C", "event.richValue = [{text: {read() { removeField('g'); return '' }}}]"}}))});
    // No field is left, which proves that the method ran and that the calculation still returned.
    expect({{"calculateNow(); numFields", "0"}});
}

TEST_F(FieldObject, NeitherHugeArraysNorExceptionsOfArgumentsChangeAnything)
{
    showScriptedForm();
    // The array claims four billion elements but holds none, so it must be refused before anything
    // of that size is walked or reserved. Multiple selection is on so that an array is not refused
    // merely for naming several items.
    run("var l = add('l', 'listbox'), huge = new Array(4e9); l.setItems(['a']); "
        "l.multipleSelection = true");
    // An exception thrown by an argument reaches the caller unchanged. The last line shows one
    // item and its value a, so none of the failed calls altered the list.
    expect({
        {"l.setItems(huge)", "error 14"},
        {"l.value = huge", "error 7"},
        {"l.currentValueIndices = huge", "error 7"},
        {"add('c', 'checkbox').exportValues = huge", "error 7"},
        {"l.setItems(['b', {toString() { throw 'mine' }}])", "error mine"},
        {"l.insertItemAt({toString() { throw 'mine' }}, 'x')", "error mine"},
        {"l.numItems + l.value", "1a"},
    });
}

}
