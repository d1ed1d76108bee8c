/*
 * Runs scripts in the document of a form and compares the text of their results, or the error they
 * raise, with what is expected. The fixture opens a form with the text field `a` and gives scripts
 * `roundTrip`, which leads a value through a CAgg and back. Rows often use variables and pages
 * that earlier rows made, so their order counts. Some tests then look from C++ at what the scripts
 * left behind: a preference, written bytes or a file.
 */
#include "forms/document/scripts/objects/script_aggregates.h"
#include "forms/document/scripts/objects/stream_object.h"
#include "forms/document/scripts/objects/testing.h"
#include "forms/host/preferences/forms_preferences.h"
#include "forms/host/script_engine/brackets.h"
#include "forms/host/script_engine/script_values.h"
#include "forms/host/values/stream_data.h"
#include "forms/util/files/temp_files.h"
#include "forms/util/values/cagg.h"
#include "pellumo/api/pelu_support.h"

namespace {

class ScriptObjects : public ScriptObjectsTest {
protected:
    // Sets a property of the document's script object, which scripts then read as a plain global
    // variable.
    void setGlobal(const char* name, ScriptValue value)
    {
        const ScriptObject doc = ESHFT.getDocObject(document);
        ESHFT.setProperty(
            doc, ESHFT.newStringValue(ESHFT.getObjectContext(doc), true, name), value);
    }

    void SetUp() override
    {
        // The form comes first, because `roundTrip` is defined on the script object of its
        // document.
        showScriptedForm({textField("a")});
        defineRoundTrip();
    }

    // Scripts get `roundTrip(value)`, which goes through an aggregate.
    void defineRoundTrip()
    {
        ESHFT.defineMethod(ESHFT.getDocObject(document), "roundTrip",
            [](ScriptObject, const char*, ScriptObject arguments, ScriptValue result) {
                CAgg value;
                // Keys are read as text, which lets names such as 'Ω' come back unchanged.
                ScriptValueToCAgg(value, GetScriptElement(arguments, 0), true);
                CAggToScriptValue(result, value);
                return true;
            });
    }
};

TEST_F(ScriptObjects, AppKeepsThePreferencesOfForms)
{
    expect({
        {"app.formsVersion === 11.022", "true"},
        {"app.focusRect = 0; app.runtimeHighlight = false; [app.focusRect, app.runtimeHighlight]",
            "false,false"},
        {"app.runtimeHighlightColor = ['RGB', 1, 1, 0]; app.runtimeHighlightColor", "RGB,1,1,0"},
        {"app.runtimeHighlightColor = 'red'", "error 7"},
    });
    // Read from C++ to show that the script's assignment reached the preference itself.
    EXPECT_FALSE(GetFormsBoolPreference(FormsPreference::FocusRect));
}

TEST_F(ScriptObjects, DatesArePrinted)
{
    // Script months count from 0, so 2 is March.
    run("var day = new Date(2024, 2, 5, 14, 7, 9)");
    // In the row with escapes, \x41 and the octal \101 both stand for A, which is 65. The slice to
    // 16 characters keeps "D:" and the 14 digits, and cuts off whatever follows the seconds. The
    // form 5 gives an empty text, hence the comma at the end of that row.
    expect({
        {"util.printd('dddd, d mmm yyyy h:MM:ss tt', day)", "Tuesday, 5 Mar 2024 2:07:09 pm"},
        {"util.printd('yyyy年m月', day)", "2024年3月"},
        {R"(util.printd(String.raw`d\\n\\x41\\u{1F600}\\101"\\q`, day))", "5\nA😀A\"q"},
        {R"(util.printd(String.raw`d\\x4`, day))", ""},
        {"util.printd(0, day).slice(0, 16)", "D:20240305140709"},
        {"[0x8000, 0x8001, 0x8002, 5].map(form => util.printd(form, day))",
            "D:20240305,2024.03.05,2024-03-05,"},
        {"util.printd('date{MMMM D, YYYY} time{HH:MM}', day, true)", "March 5, 2024 14:07"},
        {"util.printd('num{9}', day, true)", "error 5"},
        {"util.printd('yyyy', '2024')", "error 1"},
    });
}

TEST_F(ScriptObjects, SpansBecomeXMLAndComeBack)
{
    // The '<' has to be escaped in the XML and come back whole. The number 1.5 returns as text,
    // and the second span, given no style, has none afterwards.
    expect({
        {"var xml = util.spansToXML([{text: 'a<Ω', fontStyle: 'italic'}, {text: 1.5}]); "
         "util.xmlToSpans(xml).map(span => span.text + ' ' + span.fontStyle)",
            "a<Ω italic,1.5 undefined"},
        {"util.xmlToSpans(xml, 1)", "error 5"},
        {"util.xmlToSpans('<body')", "error 14"},
        {"typeof util.spansToXML(5)", "undefined"},
    });
}

TEST_F(ScriptObjects, AggregatesAreBounded)
{
    // The loop's own entry is empty, and JSON.stringify leaves it out. For ValueReader `deep`
    // breaks the limit of 64 levels; `wide` nests just 41 arrays but repeats its 999 zeros 2^40
    // times, so the count stops it in the 33rd copy. 4e9 is below 2^32 and thus a legal array
    // length. What a getter throws reaches the script unchanged.
    expect({
        {"JSON.stringify(roundTrip({'Ω': [1.5, true, new String('ü☃'), null], d: {}}))",
            R"({"d":{},"Ω":[1.5,true,"ü☃",null]})"},
        {"var day = new Date(2023, 11, 31, 23, 59, 59, 500); roundTrip([day])[0] - day", "0"},
        {"roundTrip(new Date(NaN))", "null"},
        {"var loop = {n: 1}; loop.self = loop; JSON.stringify(roundTrip(loop))", R"({"n":1})"},
        {"var deep = []; for (var i = 0; i < 1e5; ++i) deep = [deep]; util.spansToXML(deep)",
            "error 14"},
        {"var wide = Array(999).fill(0); for (var i = 0; i < 40; ++i) wide = [wide, wide]; "
         "util.spansToXML(wide)",
            "error 14"},
        {"util.spansToXML(new Array(4e9))", "error 14"},
        {"util.spansToXML([{get text() { throw 'mine' }}])", "error mine"},
    });
}

TEST_F(ScriptObjects, StreamsMoveBytesAsHexadecimalText)
{
    // Static so that the lambda below can reach it without a capture; its data pointer is null.
    static std::string written;
    {
        // The inner block ends the context before `expect` runs scripts.
        const StScriptContext bracket{document};
        const ScriptContext context = bracket.get();
        const auto share = [&](const char* name, ByteStream stream) {
            setGlobal(name,
                ESHFT.newObjectValue(context, true, NewStreamObject(context, true, stream, true)));
        };
        // The length is given because the bytes are no text: 01, AB, FF and '!', which is 21.
        share("input", PeluSupport.openMemoryReadStream("\x01\xAB\xFF!", 4));
        share("output",
            PeluSupport.newWriteProcsStream(
                [](const void* bytes, std::uint32_t, void*) -> std::uint32_t {
                    // Takes one byte a call and returns 1. A zero byte is not stored and returns
                    // 0, which makes write('00') fail.
                    const char first = *static_cast<const char*>(bytes);
                    return first && (written += first, true);
                },
                nullptr));
    }
    // read(-1) gives nothing and moves nothing. The round trip shares the position of `input`: it
    // gets the last byte, 21, and the final read finds the end. In '0A-0b c' the separators are
    // skipped and the single digit at the end is dropped, leaving two bytes.
    expect({
        {"input.read(2e9)", "error 5"},
        {"[input.read(-1), input.read(3), roundTrip(input).read(), input.read()]", ",01abff,21,"},
        {"output.write('0A-0b c')", "2"},
        {"output.write('00')", "error 14"},
        {"var own = roundTrip({read: () => '41 4243'}); 0", "0"},
    });
    EXPECT_EQ(written, "\x0A\x0B");
    // The object with `read` is now held by nothing but the stream made from it, so the reads
    // below show that the stream keeps it alive.
    ESHFT.collectGarbage(ESHFT.getObjectContext(ESHFT.getDocObject(document)));
    expect({{"own.read(2)", "4142"}, {"roundTrip({read: () => 5}).read()", ""}});
}

TEST_F(ScriptObjects, AStreamTakesItsTemporaryFileWithIt)
{
    TempFilePath temporary;
    ASSERT_EQ(temporary.createEmpty({}), 0);
    const CAS::Path& path = temporary.path();
    makeUnseenForm();
    {
        HostFile file = nullptr;
        ASSERT_EQ(PeluSupport.openFile(path.fileSystem(), path.handle(), fileOpenRead, &file), 0);
        const StScriptContext bracket{document};
        const ScriptObject stream
            = NewStreamObject(bracket.get(), true, PeluSupport.openFileReadStream(file, 0), true);
        // The first entry ties the open file to the stream object; the second has the file deleted
        // along with it.
        ESHFT.setPrivateData(stream, "ASFile", file);
        ESHFT.setPrivateData(stream, "ASFileDELETE", file);
        setGlobal("kept", ESHFT.newObjectValue(bracket.get(), true, stream));
    }
    // Still there before the document closes, so it is the closing that removes it.
    EXPECT_TRUE(path.isFile());
    PDModel.closeDoc(document);
    EXPECT_FALSE(path.isFile());
}

TEST_F(ScriptObjects, TemplatesAreSpawnedWithTheirFields)
{
    expect({{"createTemplate('T')", "error 11"}, {"removeTemplate('T')", "error 11"}}, "Doc");
    // The first spawn adds page 1, whose number goes into the field name P1.Ω.a. The second
    // inserts a page at 0, which moves `a` from page 0 to 1. Spawning onto page 2 without renaming
    // adds no page but gives `a` a second place, hence "3:1,2". Hiding the template takes its page
    // out of the count, 3 to 2, and showing it brings it back.
    expect({
        {"[templates === null, numTemplates, getTemplate('T') === null]", "true,0,true"},
        {"createTemplate('', 0)", "error 1"},
        {"createTemplate('T', 1)", "error 1"},
        {"var t = createTemplate('Ω'); [t === getTemplate('Ω'), t === templates[0], t.hidden, t]",
            "true,true,false,[object Template=\"Ω\"]"},
        {"[getNthTemplate(), getNthTemplate(1) === null]", "Ω,true"},
        {"var content = t.spawn(); [numPages, getField('P1.Ω.a').page]", "2,1"},
        {"t.spawn({nPage: 0, bOverlay: false, oXObject: content}); "
         "[numPages, getField('P0.Ω.a').page, getField('a').page]",
            "3,0,1"},
        {"spawnPageFromTemplate('Ω', 2, false); numPages + ':' + getField('a').page", "3:1,2"},
        {"spawnPageFromTemplate('none')", "error 5"},
        {"t.hidden = true; [t.hidden, numPages]", "true,2"},
        {"t.hidden = false; removeTemplate('Ω'); [numPages, numTemplates]", "3,0"},
    });
}

TEST_F(ScriptObjects, OutliveTheirDocument)
{
    makeUnseenForm();
    // Needed again, as makeUnseenForm brings another document and `roundTrip` belongs to the first
    // one.
    defineRoundTrip();
    // The script goes on after closing its own document. own.read and roundTrip stand outside the
    // try, so an error from either would fail the row, while each of the five uses of the document
    // has to raise error 13.
    expect(
        {{"var t = createTemplate('T'), content = t.spawn(), field = add('b', 'button'), "
          "icon = field.buttonGetIcon(), own = roundTrip({read: () => '41'}); closeNow(); "
          "own.read(1); roundTrip([content, icon]); "
          "[() => t.name, () => field.doc, () => dirty, () => calculateNow(), () => numTemplates]"
          ".map(use => { try { use() } catch (e) { return e.number } })",
            "13,13,13,13,13"}});
}

}
