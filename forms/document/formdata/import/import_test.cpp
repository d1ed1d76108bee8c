/*
 * Runs imports of form data against documents that the test bench builds, and checks what is left
 * in them. Tests show a form made of field dictionaries, hand over FDF entries as text, and then
 * look at the fields through scripts, dictionary entries, alerts or console lines. Data go in
 * either directly or as received from an origin, where the person's approval may be immediate or
 * postponed. The answers of that person are shared state that a test has to set before the call
 * that asks.
 */
#include "forms/document/datafiles/envelope.h"
#include "forms/document/formdata/import/fdf_import.h"
#include "forms/document/formdata/import/referenced_pdfs.h"
#include "forms/document/formdata/import/template_pages.h"
#include "forms/document/formdata/testing.h"
#include "forms/fields/kinds/push_button/button_widget.h"
#include "forms/fields/kinds/push_button/icon_fit.h"
#include "forms/host/tables/notifications.h"
#include "pellumo/api/errors.h"
#include "pellumo/net/trust.h"

#include <gmock/gmock.h>

namespace {

using testing::ElementsAre;
using testing::HasSubstr;

// Holds the shortcuts for entries. The objects passed along with them are numbered from 2, so "2 0
// R" in the entries means the first one.
class Import : public FormDataTest {
protected:
    bool import(const std::string& entries, const std::vector<std::string>& objects = {})
    {
        return ImportFDFIntoDoc(view, document, fdf(entries, objects));
    }
    bool receive(const char* origin, const std::string& entries,
        const std::vector<std::string>& objects = {})
    {
        return ImportReceivedFDF(view, document, fdf(entries, objects),
            {.checkOrigin = true, .origin = CAS::Text::fromBytes(origin)});
    }
    // For "a" and "1" this gives /Fields [<</T (a) /V (1)>>], ready to stand beside other entries.
    static std::string setting(const std::string& name, const std::string& value)
    {
        return "/Fields [<</T (" + name + ") /V (" + value + ")>>]";
    }

    void writeTemplates() { bench.write("templates.pdf", templatesPDF(textField("qty"))); }
    std::string templateFile() const
    {
        return "(" + (bench.folder / "templates.pdf").string() + ")";
    }
    // Names the template in a file that exists only once writeTemplates has run.
    std::string templateReference() const { return "<</Name (order) /F " + templateFile() + ">>"; }
};

TEST_F(Import, ValuesFindTheirFields)
{
    showForm({textField("a.b"), textField("short", "/MaxLen 5"), textField("kept", "/V (old)"),
        textField("emptied", "/V (old)"), textField("rich", "/Ff 33554432"), textField("plain"),
        textField("words"), widget("list", "/FT /Ch /Ff 2097152 /Opt [(A) (B) (C)]"),
        widget("box", "/FT /Btn /AP <</N <</Yes <<>> >> >>"), widget("signature", "/FT /Sig")});
    // The same pair goes to two fields: "rich" is expected to end up with the text of /RV, "plain"
    // with that of /V.
    const std::string both = "/V (plain) /RV (<body><p>rich</p></body>)";
    // The first value holds words of the file's own syntax, which must arrive as plain text.
    // "kept" gets flags but no /V and so keeps "old", while the empty /V of "emptied" clears it.
    // "gone" and the empty name match no field and don't make the import fail.
    EXPECT_TRUE(import("/Fields [<</T (a) /Kids [<</T (b) /V (see 1 0 obj <<>> trailer)>>]>> <</T "
                       "(short) /V (12345678)>> "
                       "<</T (kept) /SetF 2>> <</T (emptied) /V ()>> <</T (gone) /V (1)>> <</T () "
                       "/V (1)>> <</T (rich) "
        + both + ">> <</T (words) /RV (<body><p>a <b>b</b></p></body>)>> <</T (plain) " + both
        + ">> <</T (list) /Kids [(A) (C)]>> <</T (box) /V /Yes>> <</T (signature) /V (x)>>]"));
    // "12345678" is cut to the five characters that /MaxLen allows, and the limit itself stays.
    // "words" had no /V, so its value comes from the rich text without the markup. For "list" the
    // texts in /Kids are taken as its chosen items.
    expect(
        {{"['a.b', 'short', 'kept', 'emptied', 'rich', 'plain', 'words', 'list', 'box'].map(n => "
          "getField(n).value).join('|')",
             "see 1 0 obj <<>> trailer|12345|old||rich|plain|a b|A,C|Yes"},
            {"getField('short').charLimit", "5"}});
    EXPECT_EQ(entryOf("signature", "V"), "");
    // The drawing is checked too, since a field could hold the cut value and still show the old
    // one.
    EXPECT_THAT(drawingOf("short"), HasSubstr("(12345)"));
}

TEST_F(Import, AFieldKeepsItsAnswerWhereItCantHaveAnother)
{
    // "Japan" is ambiguous on purpose: it is what the first item shows and the export value of the
    // third. The row that gives it expects the export value to win.
    const std::string items = "/FT /Ch /V (J) /Opt [[(J) (Japan)] [(O) (Oz)] [(Japan) (old)]] ";
    showForm({widget("box", "/FT /Btn /V /Yes /AS /Yes /AP <</N <</Yes <<>> >> >>"),
        widget("bare", "/FT /Btn"), widget("drop", items + "/Ff 131072"),
        widget("free", items + "/Ff 393216"), widget("list", items + "/Ff 2097152"),
        textField("secret", "/Ff 8192 /MaxLen 2"), textField("text", "/V (kept)")});
    // The form is not shown anew between rows, so each row starts from what the earlier ones left.
    // "Atlantis" for "drop" has to come while J is still chosen. Of several texts for "list", O
    // and J are taken and x alone is refused; where none is known, J stays.
    for (const auto& [field, given, held, refused] : std::vector<std::array<std::string, 4>>{
             {"box", "(On)", "Yes", "On"}, {"box", "(no)", "Off", ""}, {"box", "/Yes", "Yes", ""},
             {"bare", "(Yes)", "On", ""}, {"drop", "(Atlantis)", "J", "Atlantis"},
             {"drop", "(Oz)", "O", ""}, {"drop", "(Japan)", "Japan", ""}, {"drop", "()", "", ""},
             {"free", "(Atlantis)", "Atlantis", ""}, {"free", "(Oz)", "O", ""},
             {"list", "[(x) (y)]", "J", "x), list (y"}, {"list", "[(O) (x) (J)]", "J,O", "x"},
             {"secret", "(123)", "12", "***"}, {"text", "[(Ann) [(b)]]", "kept", "[array]"}}) {
        alerts.clear();
        ImportFDFIntoDoc(view, document, fdf("/Fields [<</T (" + field + ") /V " + given + ">>]"),
            {.tellsOfRefusedValues = true});
        expect({{"String(getField('" + field + "').value)", held}});
        // One alert is expected however many values were refused, and none where nothing was.
        EXPECT_EQ(alerts.size(), refused.empty() ? 0u : 1u) << field << given;
        // For the row with x and y, the refused text "x), list (y" completes to "list (x), list
        // (y)", so both refusals are looked for in one message.
        for (const std::string& alert : alerts)
            EXPECT_THAT(alert, HasSubstr(field + " (" + refused + ")"));
    }
}

// Which their scripts would change while somebody fills in the form.
TEST_F(Import, ValuesStandThereInAnyOrderOfTheFields)
{
    // "day" begins with this single item, so "2 May" can't be chosen until the script of "country"
    // has filled the list.
    const std::string drop = "/FT /Ch /Ff 131072 /Opt [(-)] /V (-)";
    // "persons" accepts a value only when "trip" is no longer "-", and the script of "country"
    // empties "city" and "box".
    showForm({textField("city"), widget("box", "/FT /Btn /AP <</N <</Yes <<>> >> >>"),
        textField("persons",
            actions({{"V", "event.rc = getField('trip').value != '-' || !event.value"}})),
        widget("day", drop), widget("trip", "/FT /Ch /Ff 131072 /Opt [(-) (Sea)] /V (-)"),
        textField("country",
            actions({{"V",
                "getField('city').value = ''; getField('box').value = 'Off'; "
                "getField('day').setItems(['1 May', '2 May'])"}}))});
    // The order is the awkward one: "persons" comes before the "trip" it depends on, "day" before
    // the "country" that brings its items, and "country" last, where its script could undo values
    // already set.
    ImportFDFIntoDoc(view, document,
        fdf("/Fields [<</T (city) /V (Graz)>> <</T (box) /V /Yes>> <</T (persons) /V (4)>> <</T "
            "(day) /V (2 May)>> <</T (trip) /V (Sea)>> <</T (country) /V (Austria)>>]"),
        {.tellsOfRefusedValues = true});
    expect({{"['city', 'box', 'persons', 'day', 'trip', 'country'].map(n => "
             "getField(n).value).join('|')",
        "Graz|Yes|4|2 May|Sea|Austria"}});
    // A first attempt that fails for lack of items must not be told as a refusal when a later one
    // succeeds.
    EXPECT_THAT(alerts, testing::IsEmpty());
}

TEST_F(Import, NamesValuesAndOptionsAreDecoded)
{
    showScriptedForm({textField("p.z"), widget("list", "/FT /Ch /Opt [(A)]")});
    run("add('p.あ', 'text'); add('q.あ', 'text')");
    // Object 2 is a kid of both p and q, so the same entry must reach two fields with different
    // full names.
    EXPECT_FALSE(import("/Encoding /utf-8 /Fields [<</T (p) /Kids [2 0 R <</T (z) /V (é)>>]>> <</T "
                        "(q) /Kids [2 0 R]>> "
                        "<</T (list) /Opt [(Ж) [(e) (ö)]] /V (Ж)>>]",
        {"<</T (あ) /V (ü)>>"}));
    // The script appends the text shown by the second item to the last value, which is why the
    // result ends in "Жö": the value Ж and then ö.
    expect({{"['p.あ', 'p.z', 'q.あ', 'list'].map(n => getField(n).value) + "
             "getField('list').getItemAt(1, false)",
        "ü,é,ü,Жö"}});
    import("/Encoding /Shift-JIS /Fields [<</T <702E82A0> /V <82A2>>>]");
    // Here the full name with its dot stands in a single /T, and name and value are both written
    // in the other encoding.
    EXPECT_EQ(valueOf("p.あ"), "い");
}

TEST_F(Import, FlagsAreSetBeforeTheyAreCleared)
{
    showForm({textField("a", "/Ff 4")});
    // Each row works on the flags left by the row before. First 4 with 3 set is 7, and clearing 2
    // leaves 5. Then /Ff 2 replaces the flags and /SetFf 8 is ignored. Next, clearing 2 leaves no
    // /Ff, while /F goes from 4 to 6 by setting and to 2 by clearing. Last, /F 36 wins over /ClrF
    // 4, and a /SetFf that is no number changes nothing.
    for (const auto& [entries, flags] :
        Cases{{"/ClrFf 2 /SetFf 3", "5 4"}, {"/SetFf 8 /Ff 2", "2 4"},
            {"/ClrFf 2 /ClrF 4 /SetF 6", " 2"}, {"/ClrF 4 /F 36 /SetFf (x)", " 36"}}) {
        EXPECT_TRUE(import("/Fields [<</T (a) " + entries + ">>]"));
        EXPECT_EQ(entryOf("a", "Ff") + ' ' + entryOf("a", "F"), flags) << entries;
    }
}

TEST_F(Import, ButtonsGetActionsIconsAndTheirFit)
{
    showForm({widget("go", "/FT /Btn /Ff 65536")});
    writeTemplates();
    auto& button = dynamic_cast<CButtonWidget&>(*find("go")->getWidget(0));
    const std::string fit = "/Fields [<</T (go) /IF <</SW /N /S /A /A ";
    // The second position, 1.5, lies beyond 1. The fit is then expected to stay at its default as
    // a whole, even though its other entries are well formed, while icon and actions are still
    // taken over.
    EXPECT_FALSE(import(
        fit + "[0.5 1.5]>> /A <</S /ResetForm>> /AA <</Fo <</S /Hide>> >> /AP <</N 2 0 R>> >>]",
        {stream("icon", "/Subtype /Form /BBox [0 0 9 9]")}));
    EXPECT_EQ(button.getIconFit(), IconFit{});
    EXPECT_EQ(describe(button.getIcon("I"_atom)), "{icon}");
    EXPECT_EQ(describe(Cos.getDictEntry(button.getAnnotDict(), "A"_atom)), "</S/ResetForm>");
    EXPECT_EQ(describe(Cos.getDictEntry(button.getAnnotDict(), "AA"_atom)), "</Fo</S/Hide>>");
    import(fit + "[0 1]>> /APRef <</D " + templateReference() + " /R <</Name (none)>> >> >>]");
    EXPECT_EQ(button.getIconFit().vertical, fixedOne);
    // The page named by /APRef comes out of the template file and becomes the icon for the state
    // that /D stands for.
    EXPECT_THAT(describe(button.getIcon("IX"_atom)), HasSubstr("0 0 9 9 re"));
    // A reference to a template that isn't there leaves this icon empty without making the import
    // fail.
    EXPECT_TRUE(IsNull(button.getIcon("RI"_atom)));
}

TEST_F(Import, ScriptsRunAroundTheValuesAndOneCalculation)
{
    showForm({textField("a"), textField("b"),
        textField("sum",
            actions(
                {{"C", "console.println('sum ' + getField('a').value + getField('b').value)"}}))});
    // Leaves just the lines that the import itself prints to compare with.
    console.clear();
    import("/Status (Thanks) /JavaScript <</Doc [(lib) (function say(t) { console.println(t + "
           "getField('a').value) }) (odd)] "
           "/Before (say('before')) /After (say('after ')) /AfterPermsReady 2 0 R>> "
           "/Fields [<</T (a) /V (x)>> <</T (b) /V (y)>>]",
        {stream("say('ready ')")});
    // The order is the point: say comes from /Doc, so that has to run before /Before, which still
    // finds "a" empty. Two values lead to a single calculation, and it already sees both. The
    // scripts for afterwards follow it.
    EXPECT_THAT(console, ElementsAre("before", "sum xy", "after x", "ready x"));
    EXPECT_THAT(alerts, ElementsAre("The file says: Thanks"));
    alerts.clear();
    import("/Status (" + std::string(1'000'000, 'x') + ")");
    // A million characters are cut to 5000 with three dots after them, so that the alert stays of
    // a size that can be shown.
    EXPECT_THAT(alerts, ElementsAre("The file says: " + std::string(5000, 'x') + "..."));

    DataFile kept;
    ImportFDFIntoDoc(
        view, document, fdf("/Status (Thanks) " + setting("a", "1")), {.keptFile = &kept});
    // The copy that is kept holds the fields without the status.
    EXPECT_EQ(describe(RequireFDFDict(OpenFDFFile(*kept).get())), "</Fields[</T(a)/V(1)>]>");
}

TEST_F(Import, DamagedDataFailsAndLeavesCursorAndCalculationAsTheyWere)
{
    showForm({textField("a"), widget("list", "/FT /Ch /Opt [(A)]")});
    // Objects 2 to 58 each name the next one twice, so 57 levels lead to 2^57 paths through a
    // small file. Remembering the objects on the current path would not stop this, as there is no
    // cycle; the count of visits does.
    std::vector<std::string> doubling;
    for (int i = 3; i < 60; ++i)
        doubling.push_back(
            "<</T (k) /Kids [" + std::to_string(i) + " 0 R " + std::to_string(i) + " 0 R]>>");
    doubling.push_back("<</T (k)>>");
    const auto manyTimes = [](const std::string& item) {
        std::string items;
        for (int i = 0; i < 100; ++i)
            items += item;
        return items;
    };
    const std::string large(1 << 20, 'x');
    // A hundred references to a string of 400,000 bytes make 40,000,000, which fits into the 64
    // MiB of the budget. Two such files in an envelope make 80,000,000, so the test fails if each
    // gets a budget of its own.
    const std::string halfTooMuch
        = fdfText("/Fields [" + manyTimes("<</T (none) /Opt [2 0 R]>>") + "]",
            {"(" + large.substr(0, 400'000) + ")"});
    const std::int32_t bad = FormDataErrorCode(FormDataError::badFDF);
    const Cursor cursor = PeluView.getCursor();
    // Kinds of damage are told apart by their error: entries of the wrong type, a field that is
    // its own kid or unfolds without end, and data that are too large when unpacked.
    for (const auto& [entries, objects, error] :
        std::vector<std::tuple<std::string, std::vector<std::string>, std::int32_t>>{
            {"/Fields [5]", {}, bad},
            {"/Fields [<</T /a>>]", {}, bad},
            {"/Encoding /utf-8 /Fields [<</T (list) /V [1]>>]", {}, bad},
            {"/Fields [2 0 R]", {"<</T (a) /Kids [2 0 R]>>"}, errBadForm},
            {"/Fields [2 0 R]", doubling, errBadForm},
            {"/Fields [" + manyTimes("<</T (a) /V 2 0 R>>") + "]", {stream(large)}, errOutOfMemory},
            {"/EmbeddedFDFs [<</EF <</F 2 0 R>> >> <</EF <</F 2 0 R>> >>]", {stream(halfTooMuch)},
                errOutOfMemory},
            {"/EmbeddedFDFs [(name)]", {}, bad},
            {"/EmbeddedFDFs [<</EF <</F 2 0 R>> >>]", {stream("%PDF-1.4")}, bad},
        }) {
        EXPECT_EQ(tryHost([&] { ImportReceivedFDF(view, document, fdf(entries, objects)); }), error)
            << entries;
        // Calculation and cursor are checked after every failure, since an import that ends by an
        // error must still restore both.
        EXPECT_EQ(run("calculate"), "true");
        EXPECT_EQ(PeluView.getCursor(), cursor);
    }
}

TEST_F(Import, ScriptsMayDeleteFieldsAndImportMeanwhile)
{
    // The script of g.a removes a field whose value is still to come, and that of g.b starts a
    // second import inside the first.
    showForm(
        {textField("g.a", "/MaxLen 3 " + actions({{"V", "removeField('g.d')"}})), textField("g.d"),
            textField("g.b",
                actions({{"V", "importAnFDF('" + (bench.folder / "inner.fdf").string() + "')"}})),
            textField("g.c"), textField("inner")});
    writeFDF(setting("inner", "4"), {}, "inner.fdf");
    import("/Fields [<</T (g) /Kids [<</T (a) /V (1)>> <</T (b) /V (2)>> <</T (c) /V (3)>> <</T "
           "(d) /V (5)>>]>>]");
    // The removed field gives null, which an array joins as nothing, hence the leading comma.
    expect({{"[getField('g.d'), getField('g.b').value, getField('g.c').value, "
             "getField('inner').value]",
        ",2,3,4"}});
}

TEST_F(Import, LeaveIsAskedForScriptsWhereverTheyStand)
{
    const std::string script = scriptAction("1");
    // Object 2 names itself as its next action, so the search for scripts must end on cycles. An
    // empty /JavaScript counts as scripts, and so does a /Rendition action. The 5 in /Annots is no
    // dictionary and must be passed over without hiding the script behind it.
    for (const auto& [entries, hasScripts] : std::vector<std::pair<std::string, bool>>{
             {"/Fields [<</T (a) /V (1) /A 2 0 R>>]", false},
             {"/JavaScript <<>>", true},
             {"/Fields [<</T (a) /AA <</K " + script + ">> >>]", true},
             {"/Fields [<</T (g) /Kids [<</T (b) /AA <</Bl " + script + ">> >>]>>]", true},
             {"/Fields [<</T (a) /A <</S /Hide /Next [2 0 R <</S /Rendition>>]>> >>]", true},
             {"/Annots [5 <</A <</S /Hide /Next " + script + ">> >>]", true},
         }) {
        showForm({textField("a"), textField("g.b")});
        alerts.clear();
        // The person refuses, so the data are never imported and only the wording of the question
        // differs between rows.
        button = 2;
        EXPECT_FALSE(receive("http://a.test/x", entries, {"<</S /Hide /Next 2 0 R>>"}));
        ASSERT_EQ(alerts.size(), 1u) << entries;
        EXPECT_EQ(alerts[0].find("scripts") != std::string::npos, hasScripts) << entries;
        // Neither the value nor the actions may have got in after the refusal.
        EXPECT_EQ(valueOf("a") + entryOf("a", "A") + entryOf("a", "AA") + entryOf("g.b", "AA"), "");
    }
}

TEST_F(Import, ALaterApprovalHoldsForItsOriginAndKindAlone)
{
    showForm({textField("a")});
    pellumo::net::PostponedQuestions questions;
    // While the question is postponed the call answers false and the field stays empty.
    EXPECT_FALSE(receive("http://a.test/", setting("a", "waited")));
    EXPECT_EQ(valueOf("a"), "");
    questions.askNow();
    EXPECT_EQ(valueOf("a"), "waited");
    EXPECT_TRUE(receive("http://a.test/", setting("a", "at once")));
    // Scripts from the approved origin have to be asked for again, since the approval was for data
    // without them.
    EXPECT_FALSE(
        receive("http://a.test/", "/JavaScript <</Before (getField('a').value = 'script')>>"));
    EXPECT_FALSE(receive("http://b.test/", setting("a", "other")));

    // The older question is allowed; the data that waits belongs to the newer one.
    pellumo::ui::person().answerAlert = [](const pellumo::ui::Alert& alert) {
        return pellumo::ui::AlertAnswer{alert.message.find("a.test") != std::string::npos ? 1 : 2};
    };
    questions.askNow();
    EXPECT_EQ(valueOf("a"), "at once");
}

TEST_F(Import, ASecondApprovalOfOneOriginIsNoneOfAnother)
{
    // The alert of this script gives the test a moment in the middle of the import to let other
    // data arrive.
    showForm({textField("a", actions({{"V", "app.alert('set')"}}))});
    pellumo::net::PostponedQuestions questions;
    receive("http://a.test/", setting("a", "first"));
    receive("http://a.test/", setting("a", "second"));
    // Other data comes between the two calls of the host.
    pellumo::ui::person().answerAlert = [&](const pellumo::ui::Alert& alert) {
        if (alert.message == "set")
            receive("http://b.test/", setting("a", "other"));
        return pellumo::ui::AlertAnswer{};
    };
    questions.askNow();
    // Neither approval was given for b.test, so "other" must not get in with the second one.
    EXPECT_EQ(valueOf("a"), "second");
}

TEST_F(Import, ListenersMayTakeTheDataOrVetoIt)
{
    showForm({textField("a")});
    // Both answers keep the value out of the field, but with 0 the import counts as done and with
    // 3 as not done.
    for (std::uint32_t answer : {0, 3}) {
        const std::uint32_t listener = AddFormsNotificationListener(
            FormsNotification::FDFWillImportHaveDoc,
            [](FormsNotificationRecord* record, void* result) {
                record->result = *static_cast<std::uint32_t*>(result);
            },
            nullptr, &answer);
        EXPECT_EQ(import(setting("a", "1")), answer == 0);
        // The listener holds a pointer to the loop variable, so it must go before the next round.
        RemoveFormsNotificationListener(FormsNotification::FDFWillImportHaveDoc, listener);
    }
    EXPECT_EQ(valueOf("a"), "");
}

TEST_F(Import, AllOfAnEnvelopeIsImportedAlsoAfterALaterApproval)
{
    showForm({textField("a"), widget("list", "/FT /Ch /Opt [(A)]")});
    RememberEnvelopePassword("right");
    CAS::File file;
    file.open(writeFDF(setting("a", "secret")), fileOpenRead | fileOpenWrite);
    // Encrypts with the password remembered at this point, and must come before the file is read
    // into the envelope below.
    EncryptFileInPlace(file, DeriveEnvelopeKey());
    const std::string envelope = "/EmbeddedFDFs [<</EF <</F 2 0 R>> >> <</EF <</F 3 0 R>> >>]";
    const std::vector<std::string> files{
        stream(fdfText("/Fields [<</T (list) /Opt [(B)] /V (B)>>]")),
        stream(bench.read("data.fdf"), "/EncryptionRevision 1")};

    RememberEnvelopePassword("wrong");
    EXPECT_EQ(
        tryHost([&] { receive("", envelope, files); }), FormDataErrorCode(FormDataError::badFDF));
    // Taken from the back: "wrong again" is answered first and "right" second, so a wrong answer
    // has to lead to another question.
    std::vector<std::string> passwords{"right", "wrong again"};
    pellumo::ui::person().answerQuestion = [&](const auto&) {
        const std::string next = passwords.back();
        passwords.pop_back();
        return next;
    };
    pellumo::net::PostponedQuestions questions;
    EXPECT_FALSE(receive("http://a.test/", envelope, files));
    questions.askNow();
    // The second file is reached as well, and the list got its new item B before its value.
    EXPECT_EQ(valueOf("list") + valueOf("a"), "Bsecret");
}

TEST_F(Import, DataFromTheWebTakesNoPageOfALocalFile)
{
    showForm({widget("go", "/FT /Btn /Ff 65536")});
    writeTemplates();
    // The reference sits in a file inside the envelope, so the origin of the outer data must hold
    // for the inner ones too.
    const std::string icon = "/Fields [<</T (go) /APRef <</N " + templateReference() + ">> >>]";
    EXPECT_EQ(tryHost([&] {
        receive("http://127.0.0.1:1/", "/EmbeddedFDFs [<</EF <</F 2 0 R>> >>]",
            {stream(fdfText(icon))});
    }),
        FormDataErrorCode(FormDataError::formNotFound));
}

TEST_F(Import, TheAskFormAnswerIsNeverWrittenToTheDisk)
{
    openForm("plain.pdf");
    // Stands there beforehand, so that writing to the path would show even when the person agrees.
    bench.write("victim", "as it was");
    const std::string name = utf8(GetAllFields(document, true)->getTerminalField(0)->getFullName());
    for (const std::int32_t answer : {2, 1}) {
        button = answer;
        alerts.clear();
        import("/AskFormURL (" + (bench.folder / (answer == 1 ? "victim" : "other")).string()
            + ") /Fields [<</T (" + name + ") /AskForm [/V]>>]");
        EXPECT_EQ(alerts.size(), answer == 1 ? 2u : 1u); // the question, and that it can't be sent
    }
    EXPECT_EQ(bench.read("victim"), "as it was");
}

TEST_F(Import, PagesOfAnotherFileNeedLeave)
{
    showForm({textField("a")});
    writeTemplates();
    button = 2;
    const std::string pages = "/Pages [<</Templates [<</TRef " + templateReference() + ">>]>>]";
    const SharedFDF data = fdf(pages);
    // Once into the open document and once into a new one; each attempt asks, which makes the two
    // alerts below.
    for (const PDDoc target : {document, PDDoc{}})
        EXPECT_EQ(tryHost([&] { SpawnFDFTemplatePages(target, data.get(), target != nullptr); }),
            FormDataErrorCode(FormDataError::formNotFound));
    EXPECT_EQ(alerts.size(), 2u);
    EXPECT_EQ(run("numPages"), "1");

    // Now the data name as their own form the file that the template comes from, and no further
    // question is expected.
    const SharedFDF ofItsForm = fdf("/F " + templateFile() + pages);
    const OwnedPDDoc opened{SpawnFDFTemplatePages(nullptr, ofItsForm.get(), false).document};
    EXPECT_TRUE(opened);
    EXPECT_EQ(alerts.size(), 2u);
}

TEST_F(Import, TemplatesBecomePagesWithFieldsOfTheirOwn)
{
    showForm({textField("a")});
    writeTemplates();
    const auto entry = [&](const std::string& value, const std::string& more = "") {
        return "<</TRef " + templateReference() + setting("qty", value) + more + ">>";
    };
    // The first page asks for the template twice, the second once and with its field names left as
    // they are.
    const SharedFDF data = fdf("/Pages [<</Templates [" + entry("1") + entry("2")
        + "]>> <</Templates [" + entry("3", "/Rename false") + "]>>]");
    const std::string values = "[numPages].concat(['P0.order_0.qty', 'P0.order_1.qty', "
                               "'qty'].map(n => getField(n).value))";
    // One page was there and two are added. The renamed fields carry the page, the template and
    // its place on the page: P0.order_0.qty and P0.order_1.qty.
    EXPECT_EQ(Forms.spawnFDFTemplatePages(document, data.get(), true), document);
    EXPECT_EQ(run(values), "3,1,2,3");

    document = SpawnFDFTemplatePages(nullptr, data.get(), false).document;
    ShowSpawnedDocument(document);
    show(document);
    EXPECT_EQ(run(values + " + ' ' + brought"), "2,1,2,3 7");

    const std::int32_t bad = FormDataErrorCode(FormDataError::badFDF);
    // In the second row the template can't be found either, yet the damaged /Fields is what is
    // reported, so the data are checked before the template is sought.
    for (const auto& [page, error] : std::vector<std::pair<std::string, std::int32_t>>{{"5", bad},
             {"<</Templates [<</TRef <</Name (order)>> /Fields 5>>]>>", bad},
             {"<</Templates [<</TRef <</Name (order)>> >>]>>", errNoTemplate},
             {"<</Templates [<</TRef <</Name (order) /F (/no/such.pdf)>> >>]>>", errNoTemplate}})
        EXPECT_EQ(tryHost([&] {
            SpawnFDFTemplatePages(nullptr, fdf("/Pages [" + page + "]").get(), false);
        }),
            error)
            << page;
    EXPECT_EQ(run("1 + 1"), "2"); // scripts run again
}

}
