/*
 * Tests the script library from the outside, by running short scripts and comparing the text of
 * their results. The helpers defined by the fixture stand in for the events of a field, so most
 * tests need no real event. Arrays come back joined by commas, which is why cases whose values
 * contain commas join them with a space.
 */
#include "pellumo/script/testing.h"

namespace pellumo::script {
namespace {

// The functions get a plain object as their event.
class LibraryTest : public EngineTest {
protected:
    LibraryTest()
    {
        // `tryOn` puts a new `event` in the global scope on each call, which needs `configurable`,
        // and gives its value, or "refused" if `rc` was cleared. `commit` acts as if the field
        // were left. `key` types `change` at the end of `value`. `day` counts months from 1 and
        // passes null through.
        run(R"(
            function tryOn(entries, call) {
                Object.defineProperty(this, "event", {value: {rc: true, ...entries}, configurable: true});
                eval(call);
                return event.rc ? event.value : "refused";
            }
            commit = (value, call) => tryOn({value, willCommit: true, targetName: "it"}, call);
            key = (value, change, call) =>
                tryOn({value, change, selStart: value.length, selEnd: value.length}, call);
            day = date => date && [date.getFullYear(), date.getMonth() + 1, date.getDate(),
                date.getHours(), date.getMinutes()].join(" ");)");
    }
};

TEST_F(LibraryTest, FormatsNumbers)
{
    // Halves go away from zero, so -2.5 gives -3, and a result of zero loses its minus. Text that
    // is no number, such as "abc" or "1,23,4", comes back as it was. In style 2, "1.234" alone
    // gives 1,23, with a euro sign it gives 1.234,00, but "0.123 €" gives 0,12, since no group of
    // thousands starts with 0.
    expectResults({
        {"[0, 1, 2, 3, 4].map(s => commit('1234567.005', `AFNumber_Format(2, ${s})`)).join(' ')",
            "1,234,567.01 1234567.01 1.234.567,01 1234567,01 1'234'567.01"},
        {"[0, 1, 2, '\"ParensRed\"'].map(n => commit('-1,5', `AFNumber_Format(2, 0, ${n}, 0, '$', "
         "1)`))",
            "-$1.50,$1.50,($1.50),($1.50)"},
        {"['-0.004', '999.995', '1e21', 'abc', ''].map(v => commit(v, 'AFNumber_Format(2, 1)'))",
            "0.00,1000.00,1000000000000000000000.00,abc,"},
        {"['2.5', '-2.5', '0.04'].map(v => commit(v, 'AFNumber_Format(0, 0)'))", "3,-3,0"},
        {"[commit('0.145', 'AFPercent_Format(0, 0)'), commit('-1', 'AFPercent_Format(1, 0, "
         "true)')]",
            "15%,-%100.0"},
        {"[' 1,5 ', '-.5', '1e3', '1,2,3', '0x10', '', null, 7].map(AFMakeNumber)",
            "1.5,-0.5,1000,,,,,7"},
        {"['1,234.56', '1,234', '1,5', '$ -1,234.5', '(1,234)', 'Fr. 7', '1.234,56', '1,23,4', "
         "'-', '1.250,-', '1.250,- Fr.'].map("
         "v => commit(v, 'AFNumber_Format(2, 1, 0, 0, \"Fr.\", false)')).join(' ')",
            "1234.56Fr. 1234.00Fr. 1.50Fr. -1234.50Fr. -1234.00Fr. 7.00Fr. 1234.56Fr. 1,23,4 - "
            "1250.00Fr. 1250.00Fr."},
        {"['1.234,56 €', '1.234', '1.234 €', '0.123 €', '1.234.567', '1,234', '1,234.5', '1 "
         "234,5'].map("
         "v => commit(v, 'AFNumber_Format(2, 2)')).join(' ')",
            "1.234,56 1,23 1.234,00 0,12 1.234.567,00 1,23 1.234,50 1.234,50"},
        {"util.printf('%,2.2f|%+05d|%-4s|%#x|%.1s|%%|%f', 1234.567, 42.9, 'a', 255, 'xy', 1)",
            "1.234,57|+0042|a   |0xFF|x|%|1.000000"},
    });
}

TEST_F(LibraryTest, HasWhatOlderFormsCall)
{
    // With one pattern `AFExactMatch` answers true or false, with a list the position counted from
    // 1: the second pattern matches "aa", hence 2.
    expectResults({
        {"[AFExtractNums('.5 and 12').join(' '), AFExtractNums('none'), "
         "AFMakeArrayFromList('a, b,c').join('|')]",
            "0 5 12,,a|b|c"},
        {"[AFExactMatch(/a+/, 'aa'), AFExactMatch(/a+/, 'aab'), AFExactMatch([/b/, /a+/], 'aa')]",
            "true,false,2"},
        {"day(AFParseTime('9:30 pm')).endsWith(' 21 30')", "true"},
        {"[scaleHow.anamorphic, scaleWhen.tooSmall, zoomtype.fitW, cursor.delay]",
            "1,3,FitWidth,2"},
    });
}

TEST_F(LibraryTest, ChecksKeysAndValues)
{
    // An accepted key leaves `value` as it was, because the change is not merged in here; for an
    // empty value the cases therefore write "taken". A commit rewrites the value with a point:
    // "1.250,5" in style 2 becomes 1250.5. In style 0 "1,250" is taken, but "1,5" is refused, as
    // the comma does not part thousands. Both ends of a range belong to it, and an empty value
    // passes.
    expectResults({
        {"['-', '.', ',', 'e'].map(k => key('', k, 'AFNumber_Keystroke(2, 0)'))",
            ",,refused,refused"},
        {"['1', ',', '.'].map(k => key('1,', k, 'AFNumber_Keystroke(2, 2)')).join(' ')",
            "1, refused refused"},
        {"['', '1.5', '-', '1.250,5'].map(v => commit(v, 'AFNumber_Keystroke(2, 2)'))",
            ",1.5,refused,1250.5"},
        {"['5,', '5.', ' 7,5 ', '7.50 ', '1e3', '-2e-7', ',5', '100,'].map(v => commit(v, "
         "'AFNumber_Keystroke(2, 2)'))",
            "5,5,7.5,7.50,1000,-0.0000002,.5,100"},
        {"['80,50', '15%', '5'].map(v => commit(v, 'AFPercent_Keystroke(2, 2)'))", "80.50,0.15,5"},
        {"['15%', '0.15'].map(v => commit(v, 'AFPercent_Format(0, 0)'))", "15%,15%"},
        {"['1.500,00 €', '(5,00)', '1.500'].map(k => key('', k, 'AFNumber_Keystroke(2, 3)') || "
         "'taken')",
            "taken,taken,taken"},
        {"['1,250.00', '$1,250', '1,5', '0,500', '1.50'].map(v => commit(v, "
         "'AFNumber_Keystroke(2, 0)'))",
            "1250.00,1250,refused,refused,1.50"},
        {"[['', '('], ['(1.5', ')'], ['1', ')'], ['(1', '(']].map(([v, k]) => key(v, k, "
         "'AFNumber_Keystroke(2, 0)') || 'taken')",
            "taken,(1.5,refused,refused"},
        {"['1,250.00', '$1', '1x', ',1'].map(k => key('', k, 'AFNumber_Keystroke(2, 0)') || "
         "'taken')",
            "taken,taken,refused,refused"},
        {"['', '1', '9', '9.1', 'x'].map(v => commit(v, 'AFRange_Validate(true, 1, true, 9)'))",
            ",1,9,refused,refused"},
        {"['123-45-6789', '123456789', '1234'].map(v => commit(v, 'AFSpecial_Keystroke(3)'))",
            "123-45-6789,123456789,refused"},
        {"[key('12345', '6', 'AFSpecial_Keystroke(0)'), commit('555.123.4567', "
         "'AFSpecial_Format(2)')]",
            "refused,(555) 123-4567"},
        {"['ä-1x?', 'a1x?', 'a-1x', '1-1x?'].map(v => commit(v, "
         "'AFSpecial_KeystrokeEx(\"A-9OX\")'))",
            "ä-1x?,a-1x?,refused,refused"},
        {"util.printx('9 (999) 999-9999', 'aaa14159697489zzz')", "1 (415) 969-7489"},
        {"util.printx('>A?<X=*\\\\9', '1ab-CdE') + util.printx('99-99', '123')", "ABcdE912-3"},
        {"AFMergeChange({value: 'abcd', change: 'X', selStart: 1, selEnd: 3})", "aXd"},
    });
    // Stops the test here if there is none, since `front` needs an element.
    ASSERT_FALSE(alerts.empty());
    // Only `commit` names its target "it", so the keys refused before the first refused commit
    // have left no alert.
    EXPECT_EQ(alerts.front(), "The value of \"it\" must be a number.");
    // Otherwise the old alerts would hide whether the next call stays silent.
    alerts.clear();
    run("tryOn({value: 'x', willCommit: true, silenceErrors: true}, 'AFNumber_Keystroke()')");
    EXPECT_TRUE(alerts.empty());
}

TEST_F(LibraryTest, ReadsDates)
{
    // Two-digit years fall in both centuries: 24 is 2024, but 50 is 1950. With points the day
    // comes first, so "1.2.24" is 1 February under "mmm d, yyyy"; under "mm.dd.yy", which has
    // points itself, it is 2 January. What stays ambiguous or impossible gives null, such as "5
    // jui" or 30 February.
    for (const auto& [arguments, expected] : Cases{
             {"'2/29/24', 'mm/dd/yy'", "2024 2 29 0 0"},
             {"'30.2.2024', 'dd.mm.yyyy'", "null"},
             {"'1 2 50', 'dd.mm.yyyy'", "1950 2 1 0 0"},
             {"'5. März 2026', 'dd. mmmm yyyy'", "2026 3 5 0 0"},
             {"'Jeudi 1er août 26', 'd mmmm yyyy'", "2026 8 1 0 0"},
             {"'5 jui 2026', 'd mmmm yyyy'", "null"}, // juin or juillet
             {"'May 2026', 'mm/dd/yyyy'", "null"}, // which day?
             {"'May 2026 9:30', 'd-mmm-yy HH:MM'", "null"},
             {"'May 052026', 'mm/dd/yyyy'", "2026 5 5 0 0"},
             {"'Sept 3rd, 2001', 'dd-mm-yy'", "2001 9 3 0 0"},
             {"'20240229', 'yyyymmdd'", "2024 2 29 0 0"},
             {"'2024-03-04', 'm/d/yy'", "2024 3 4 0 0"},
             {"'1/2/03 12:30 AM', 'm/d/yy h:MM tt'", "2003 1 2 0 30"},
             {"'1/2/03 25:00', 'm/d/yy HH:MM'", "null"},
             {"'1.2.24', 'mmm d, yyyy'", "2024 2 1 0 0"}, // points: the day comes first
             {"'1.2.24 9:30', 'm/d/yy HH:MM'", "2024 2 1 9 30"},
             {"'1.2.24', 'mm.dd.yy'", "2024 1 2 0 0"},
             {"'24.2.1', 'yy.mm.dd'", "2024 2 1 0 0"},
             {"'1.2.2024', 'yyyy.mm.dd'", "2024 2 1 0 0"},
             {"'13.2.2024', 'mmmm yyyy'", "2024 2 13 0 0"}, // whole dates, of which a part is shown
             {"'2/1/2024', 'dddd'", "2024 2 1 0 0"},
             {"'1. Februar 2024', 'dddd'", "2024 2 1 0 0"},
             {"'10224', 'm/yyyy'", "null"},
             {"'昭和55年4月3日', 'yyyy/mm/dd'", "1980 4 3 0 0"},
             {"'令和元年5月1日', 'yyyy/mm/dd'", "2019 5 1 0 0"},
             {"'soon', 'm/d/yy'", "null"},
             {"'', 'm/d/yy'", "null"},
         })
        EXPECT_EQ(run("day(AFParseDateEx(" + arguments + "))"), expected) << arguments;
    // The text names no day, so only the last five characters, hour and minute, are compared.
    EXPECT_EQ(run("day(util.scand('HH:MM', '930 pm')).slice(-5)"), "21 30");
    // As a number the date has lost its leading zero: 1022024 has to be read as 01022024.
    EXPECT_EQ(run("day(util.scand('ddmmyyyy', 1022024))"), "2024 2 1 0 0");
}

TEST_F(LibraryTest, AppAndDocAskThePerson)
{
    std::string opened;
    // Records the address instead of opening it, and reports success.
    ui::person().openURL = [&](const std::string& url) { return !(opened = url).empty(); };
    // The simulated person's answer. With 2, alerts of type 0 to 3 give 1, 2, 3 and 3, and
    // `app.launchURL` throws error 11.
    button = 2;
    expectResults({
        {"[0, 1, 2, 3].map(nType => app.alert({cMsg: 'm', nType}))", "1,2,3,3"},
        {"try { app.launchURL('https://a.example') } catch (e) { e.number }", "11"},
        {"try { print() } catch (e) { e.number }", "9"}, // no window shows it
        {"[numPages, typeof app.setTimeOut, color.equal(color.white, ['CMYK', 0, 0, 0, 0])]",
            "3,undefined,true"},
        {"console.show(); console.hide(); console.clear(); [color.ltGray, highlight.p, style.ci, "
         "position.overlay, font.HelvB]",
            "G,0.75,push,circle,6,Helvetica-Bold"},
        {"addScript('s', 'added = event.name'); added", "Open"},
    });
    button = 1;
    // Error 11 comes even with the answer that lets the next address through. The blank, the tab
    // and the capital letter do not disguise the scheme, and nothing is opened.
    EXPECT_EQ(run("try { getURL(' Java\\tScript:1') } catch (e) { e.number }"), "11");
    EXPECT_EQ(opened, "");
    // Sets `added` to 0, so that "Open" further down can only come from the document script
    // running again.
    run("getURL('https://b.example'); added = 0");
    EXPECT_EQ(opened, "https://b.example");
    // Resetting the document's objects has to run the script added above once more, with an event
    // named "Open".
    ESHFT.resetDocObjects(document, nullptr);
    EXPECT_EQ(run("added"), "Open");
}

}
}
