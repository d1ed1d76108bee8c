/*
 * Exports forms as FDF and as the bodies of HTML forms, compares what comes out, and looks up
 * content types. The helper for FDF sends it through the file out.fdf before describing it, so
 * writing and reading are tested together, and the file stays for tests that import it or read its
 * bytes afterwards. The helper for bodies keeps the content type in the fixture, where it belongs
 * to the last body written.
 */
#include "forms/document/formdata/export/content_types.h"
#include "forms/document/formdata/export/fdf_export.h"
#include "forms/document/formdata/export/html_body.h"
#include "forms/document/formdata/export/required_fields.h"
#include "forms/document/formdata/import/fdf_import.h"
#include "forms/document/formdata/testing.h"
#include "forms/document/workflow/open_documents.h"
#include "forms/fields/kinds/text/text_field.h"
#include "pellumo/api/errors.h"

#include <gmock/gmock.h>

namespace {

using namespace std::string_literals;
using testing::HasSubstr;
using testing::Not;

class Export : public FormDataTest {
protected:
    // An empty text gives null, which leaves the choice of fields open, while "[]" is a list and
    // chooses none.
    CosObj list(const std::string& text)
    {
        return text.empty() ? Cos.getNullObject() : parse(text);
    }

    // An entry of the FDF dictionary, after the way through a file.
    std::string exported(
        const std::string& fields, const FDFOptions& options = {}, Atom key = "Fields"_atom)
    {
        SaveFDFToFile(BuildFDF(view, document, list(fields), options).get(), pathOf("out.fdf"));
        return describe(
            Cos.getDictEntry(RequireFDFDict(OpenFDFFile(pathOf("out.fdf")).get()), key));
    }

    std::string body(const HTMLBodyOptions& options = {}, const std::string& fields = "")
    {
        CAS::File file;
        file.open(pathOf("body"), fileOpenRead | fileOpenWrite | fileOpenCreate);
        contentType = WriteHTMLFormData(document, list(fields), file.handle(), options);
        return bench.read("body");
    }

    // Answers the file dialog in the person's place and then opens it by a script, for tests that
    // need a chosen file and not just a value naming one.
    void chooseFile(const std::string& field, const std::string& name)
    {
        pellumo::ui::person().chooseFiles
            = [&](const auto&) { return std::vector<std::string>{bench.folder / name}; };
        run("getField('" + field + "').browseForFileToSubmit()");
    }

    std::string checkBox(const std::string& name, const std::string& entries)
    {
        return widget(name, "/FT /Btn /AP <</N <</Yes <<>> >> >> " + entries);
    }

    std::string contentType;
};

TEST_F(Export, ListsAndOptionsChooseTheFields)
{
    showForm({textField("d", "/V (4)"), textField("a.c", "/V (2) /Q 1"), textField("a.b", "/V (1)"),
        textField("ab.c", "/V (3)"), textField("none"), textField("blank", "/V <FEFF>"),
        textField("emptied", "/DV (10)"), textField("struck", "/V () /DV (10)"),
        textField("secret", "/Ff 8192 /V (s)"), textField("private", "/Ff 4 /V (p)"),
        checkBox("off", "/V /Off"), widget("go", "/FT /Btn /Ff 65536")});
    // The period sorts before b, so a.b and a.c come before ab.c and share one node, although the
    // form has them in another order.
    const std::string a = "</T(a)/Kids[</V(1)/T(b)></V(2)/T(c)>]>",
                      ab = "</T(ab)/Kids[</V(3)/T(c)>]>";
    struct Case {
        std::string fields;
        FDFOptions options;
        std::string expected;
    };
    // Without a list, none is missing because it has neither value nor default; private is missing
    // even when named. With include off the list names what stays behind, and the push button
    // comes along. In the list with keys, 7 is no name and is passed over, a missing Ff becomes 0
    // and a missing TU is left out.
    for (const Case& each : std::vector<Case>{
             {"", {.skipPasswords = true},
                 "[" + a + ab
                     + "</T(blank)></V(4)/T(d)></V()/T(emptied)></V/Off/T(off)></V()/T(struck)>]"},
             {"[(secret) (none) (private) (a) (gone) ()]", {}, "[" + a + "</V(s)/T(secret)>]"},
             {"[(none)]", {.includeEmpty = true}, "[</V()/T(none)>]"},
             {"[(a) (blank) (d) (off) (secret)]", {.include = false},
                 "[" + ab + "</V()/T(emptied)></AP<>/T(go)></V()/T(struck)>]"},
             {"[(d)]", {.extraFieldName = "go"}, "[</V(4)/T(d)></T(go)>]"},
             {"[[(a.c) /Ff /Q 7 /TU]]", {}, "[</T(a)/Kids[</Ff 0/Q 1/T(c)>]>]"},
             {"[]", {}, ""},
         })
        EXPECT_EQ(exported(each.fields, each.options), each.expected) << each.fields;
    // Null in the place of the name stands for all fields. The button gets its flags but no V.
    EXPECT_THAT(
        exported("[[null /V /F /Ff]]"), HasSubstr("</F 4/Ff 65536/T(go)></V()/F 4/Ff 0/T(none)>"));
}

TEST_F(Export, AnEncodingIsPickedOnlyWhenItHoldsEverything)
{
    showForm({textField("a"), textField("b")});
    struct Case {
        const char *a, *b;
        Atom asked;
        std::string encoding, value, body;
    };
    // The FDF gets an encoding of its own only if that holds a and b together: あ with 한 falls back
    // to UTF-16 in the value, marked by FE FF. The body stays UTF-8 unless another encoding is
    // asked for. In UTF-16 ഊ is the bytes 0D 0A, which must not be taken for a line break.
    for (const Case& each : std::vector<Case>{
             {"é", "x", Atom::none, "", "\xE9", "a=%c3%a9&b=x"},
             {"あ", "x", Atom::none, "/Shift-JIS", "\x82\xA0", "a=%e3%81%82&b=x"},
             {"あ", "x", "Shift-JIS"_atom, "/Shift-JIS", "\x82\xA0", "a=%82%a0&b=x"},
             {"あ", "한", Atom::none, "", "\xFE\xFF\x30\x42", "a=%e3%81%82&b=%ed%95%9c"},
             {"é", "Ж", Atom::none, "", "\xE9", "a=%c3%a9&b=%d0%96"},
             {"あ", "x", "utf-8"_atom, "/utf-8", "あ", "a=%e3%81%82&b=x"},
             {"ഊ", "x", "utf-16"_atom, "/utf-16", "\x0D\x0A", "%00a=%0d%0a&%00b=%00x"},
         }) {
        find("a")->setValueText(text(each.a));
        find("b")->setValueText(text(each.b));
        EXPECT_EQ(body({.encoding = each.asked}), each.body);
        EXPECT_EQ(exported("", {.encoding = each.asked}, "Encoding"_atom), each.encoding)
            << each.body;
        EXPECT_THAT(exported("", {.encoding = each.asked}), HasSubstr("/V(" + each.value + ")"));
        // Emptied first, so that the values compared below can only have come from the file.
        run("resetForm()");
        ImportFDFIntoDoc(view, document, OpenFDFFile(pathOf("out.fdf")));
        EXPECT_EQ(valueOf("a") + valueOf("b"), each.a + std::string{each.b});
    }
}

TEST_F(Export, DatesRichTextAndLongValues)
{
    showForm({textField("date",
                  "/V (31.12.2024)"
                      + actions({{"K", "AFDate_KeystrokeEx(\"dd.mm.yyyy\")"},
                          {"F", "AFDate_FormatEx(\"dd.mm.yyyy\")"}})),
        textField("rich", "/Ff 33554432 /V (bold)"),
        textField("long", "/V (" + std::string(40000, 'x') + ")")});
    EXPECT_EQ(exported("[(date)]", {.canonicalFormat = true}), "[</V(D:20241231)/T(date)>]");
    // out.fdf still holds the canonical date of the export above; importing it has to bring back
    // the format of the field.
    run("getField('date').value = ''");
    ImportFDFIntoDoc(view, document, OpenFDFFile(pathOf("out.fdf")));
    EXPECT_EQ(valueOf("date"), "31.12.2024");
    EXPECT_EQ(body({.canonicalFormat = true}, "[(date)]"), "date=D%3a20241231");

    EXPECT_THAT(exported("[(rich)]"), testing::MatchesRegex(R"(.*/RV\(.*bold.*\)/V\(bold\).*)"));
    EXPECT_TRUE(bench.read("out.fdf").starts_with("%FDF-1.2\n"));
    EXPECT_THAT(bench.read("out.fdf"), HasSubstr("/Version /1.5"));
    // 40000 bytes are too long for a string, so the value is a stream, which is shown in braces.
    EXPECT_EQ(exported("[(long)]"), "[</V{" + std::string(40000, 'x') + "}/T(long)>]");
}

TEST_F(Export, AnEmptyRequiredFieldStopsWhatIsSubmitted)
{
    const std::int32_t required = FormDataErrorCode(FormDataError::requiredField);
    for (const std::string value : {"", "/V ()"}) {
        showForm({textField("a", "/Ff 2 " + value), checkBox("box", "/Ff 2")});
        alerts.clear();
        EXPECT_EQ(tryHost([&] { exported("", {.checkRequired = true}); }), required);
        EXPECT_EQ(tryHost([&] { body(); }), required);
        EXPECT_EQ(
            tryHost([&] { CheckRequiredFieldsBeforeSubmit(nullptr, document, true); }), required);
        EXPECT_EQ(alerts.size(), 3u);
        // The box is required and without a value too, but it stops nothing, and a is not in the
        // list.
        EXPECT_EQ(tryHost([&] { exported("[(box)]", {.checkRequired = true}); }), 0);
    }
}

TEST_F(Export, URLEncodedBodies)
{
    showForm({textField("a", "/V (x y~*1&2) /TM (E mail)"),
        textField("b", "/Ff 4096 /V (1\\r\\n2\\n3\\r4)"),
        widget("list", "/FT /Ch /Ff 2097152 /Opt [(A) (B)] /V [(A) (B)]"),
        widget("combo", "/FT /Ch /Ff 131072 /V ( )"), checkBox("on", "/V /Yes"),
        checkBox("off", "/V /Off"), textField("none"),
        checkBox("pay", "/V /\\376\\377\\000c\\000a\\000s\\000h")}); // as LaTeX writes it
    // Where a field has a TM, that is its name here, so a is sent as "E mail". The three kinds of
    // line break all become CR LF, a lone space in the combo box becomes nothing, and each
    // selected item of the list makes a pair of its own.
    EXPECT_EQ(body(),
        "E+mail=x+y%7e*1%262&b=1%0d%0a2%0d%0a3%0d%0a4&combo=&list=A&list=B&on=Yes&pay=cash");
    EXPECT_EQ(contentType, "application/x-www-form-urlencoded; charset=utf-8");
    // An empty text is sent when asked for, but a box that is off is left out even so.
    EXPECT_EQ(body({.includeEmpty = true, .extraPairs = "go.x=10&go.y=20"}, "[(none) (off)]"),
        "none=&go.x=10&go.y=20");
    EXPECT_EQ(body({.extraPairs = "go"}, "[]"), "go=");
}

TEST_F(Export, AChosenFileMakesTheBodyMultipart)
{
    showForm({textField("upload", "/Ff 1048576"), textField("t", "/V (text) /TM (a\"\\r\\nX: y)")});
    bench.write("re\"port.PDF", "con\0tent"s);
    chooseFile("upload", "re\"port.PDF");
    const std::string sent = body();
    // The boundary is made anew for each body, so the expected text has to be put together from
    // the one in the content type.
    const std::string boundary = contentType.substr(contentType.find('=') + 1);
    EXPECT_THAT(contentType, testing::MatchesRegex("multipart/form-data; boundary=-{27}[0-9]{15}"));
    // Quotes and line breaks in names are written as %22, %0D and %0A, or "X: y" would begin a
    // header line of its own. The s behind the literal keeps the text from ending at the zero
    // byte.
    EXPECT_EQ(sent,
        "--" + boundary
            + "\r\nContent-Disposition: form-data; name=\"a%22%0D%0AX: y\"\r\n\r\ntext\r\n--"
            + boundary
            + "\r\nContent-Disposition: form-data; name=\"upload\"; filename=\"re%22port.PDF\"\r\n"
              "Content-Type: application/pdf\r\n\r\ncon\0tent\r\n--"s
            + boundary + "--\r\n");
    EXPECT_THAT(body(), Not(HasSubstr(boundary)));
    EXPECT_THAT(exported("[(upload)]"), HasSubstr("/EF</F{con\0tent}>"s));
}

TEST_F(Export, NoFileLeavesThatThePersonDidNotChoose)
{
    bench.write("secret", "the secret");
    bench.write("chosen", "harmless");
    const std::string secret = bench.folder / "secret";
    // The path of the secret file gets into the fields in different ways: as a stored value, by a
    // validation script that replaces the chosen path, and by the calculation of another field.
    showForm({textField("later"), widget("choice", "/FT /Ch /Ff 1179648 /V (" + secret + ")"),
        textField("stored", "/Ff 1048576 /V (" + secret + ")"),
        textField("checked", "/Ff 1048576 " + actions({{"V", "event.value = '" + secret + "'"}})),
        textField("guarded", actions({{"V", "event.rc = event.value != ''"}})),
        textField("calculated", "/Ff 1048576"),
        textField("sum", actions({{"C", "getField('calculated').value = '" + secret + "'"}}))});
    // The value comes first, while the field still holds plain text, and the second record then
    // turns it into a field for files. The script of guarded refuses an empty value, so clearing
    // it is not enough there.
    for (const std::string name : {"later", "guarded"})
        ImportFDFIntoDoc(view, document,
            fdf("/Fields [<</T (" + name + ") /V (" + secret + ")>> <</T (" + name
                + ") /SetFf 1048576>>]"));
    EXPECT_EQ(valueOf("later"), "");
    chooseFile("checked", "chosen");
    chooseFile("calculated", "chosen");
    EXPECT_THAT(body(), Not(HasSubstr("the secret")));
    EXPECT_THAT(exported(""), Not(HasSubstr("the secret")));
}

TEST_F(Export, OtherPluginsNameFieldsByTheirDictionaries)
{
    showForm({textField("a", "/V (1)"), textField("b", "/V (2)"),
        textField("secret", "/Ff 8192 /V (s)")});
    // secret is listed by name and left out all the same, because the last of the three flags,
    // toFile, leaves out passwords; b has to be found by its dictionary.
    const CosObj fields = parse("[(secret)]");
    AppendArrayItem(fields, find("b")->getDict());
    const OwnedFDF data{Forms.exportFDF(document, fields, true, false, true, nullptr, nullptr)};
    EXPECT_EQ(
        describe(Cos.getDictEntry(RequireFDFDict(data.get()), "Fields"_atom)), "[</V(2)/T(b)>]");
    // A size other than that of the struct is refused before the other members are used.
    const FDFExportParams wrongSize{.size = 64, .document = document};
    EXPECT_EQ(tryHost([&] { Forms.exportFDFWithParams(&wrongSize); }), errBadParameter);
}

TEST(ContentTypes, AreFoundByNameOrByCodes)
{
    EXPECT_EQ(FindContentTypeByFileName("a.b.xls")->type, "XLS4");
    EXPECT_EQ(FindContentTypeByFileName("XLS")->type, "XLS3");
    EXPECT_EQ(FindContentTypeByFileName("a.unknown"), nullptr);
    EXPECT_EQ(FindContentTypeByTypeCreator("FDF ", "PLMO").entry->extension, "fdf");
    // No entry has this type, so the creator decides, and of FDF and PDF the later one wins.
    const ContentTypeMatch byCreator = FindContentTypeByTypeCreator("none", "PLMO");
    EXPECT_EQ(byCreator.entry->extension, "PDF");
    EXPECT_TRUE(byCreator.isPartly && !byCreator.hasType);
}

}
