/*
 * Tests the export of FDF to XFDF and the import of XML as FDF through the plug-in's XFA table,
 * with small files in a workbench folder. exported() writes and opens an FDF, exports it and
 * returns the XML inside the root; imported() writes XFDF and reads it with readBack(). Both
 * directions use data.xfdf, so a test makes a round trip by calling exported() and then
 * readBack(). The fixture keeps the last document of each direction and gathers the alerts that
 * were shown.
 */
#include "forms/document/datafiles/fdf_files.h"
#include "forms/document/datafiles/xfdf/xfdf.h"
#include "forms/document/xfa_form/fdf/xml_data_files.h"
#include "forms/engine/base/base64.h"
#include "forms/host/tables/host_calls.h"
#include "forms/host/values/stream_data.h"
#include "forms/plugin/plugin.h"
#include "forms/xfa/dom/names/namespaces.h"
#include "pellumo/api/xfa.h"
#include "pellumo/cos/filters.h"
#include "pellumo/cos/testing.h"
#include "pellumo/testing/plugin_test.h"
#include "pellumo/testing/workbench.h"
#include "pellumo/ui/dialogs.h"

#include <gmock/gmock.h>

namespace {

using namespace pellumo;
using cos::text;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::Not;

std::string repeated(const std::string& piece, int count)
{
    std::string result;
    while (count-- > 0)
        result += piece;
    return result;
}

std::string streamOf(const std::string& entries, const std::string& data)
{
    // The length is counted from the data itself, so binary data with zero bytes works too; the
    // entries must not bring a /Length of their own.
    return "<<" + entries + "/Length " + std::to_string(data.size()) + ">>stream\n" + data
        + "\nendstream";
}

class XFDFFiles : public PluginTest {
protected:
    using Cases = std::initializer_list<std::pair<std::string, std::string>>;

    void SetUp() override
    {
        XFATable::routines = findTable(XFATable::name, 2);
        // Alerts are answered at once and their texts kept, so a test can check what the person
        // would have seen.
        ui::person().answerAlert = [this](const ui::Alert& alert) {
            alerts.push_back(alert.message);
            return ui::AlertAnswer{};
        };
    }
    // The handler holds a pointer to this fixture, so it has to go before the fixture does.
    ~XFDFFiles() override { ui::person() = {}; }

    CAS::Path path(const std::string& name) const
    {
        CAS::Path result;
        result.fromPathValue(internAtom("POSIXPath"), (bench.folder / name).c_str());
        return result;
    }

    // What is exported of an FDF with these entries and further objects, from number 2 on: what
    // stands inside the root, with its attributes in apostrophes.
    std::string exported(const std::string& entries, const std::vector<std::string>& objects = {})
    {
        std::string file = "%FDF-1.2\n1 0 obj <</FDF <<" + entries + ">>>> endobj\n";
        for (std::size_t i = 0; i < objects.size(); ++i)
            file += std::to_string(i + 2) + " 0 obj " + objects[i] + " endobj\n";
        // The file has no cross-reference table, which FDF allows, so no offsets need to be worked
        // out for the objects.
        bench.write("in.fdf", file + "trailer <</Root 1 0 R>>\n%%EOF\n");
        original = OpenFDFFile(path("in.fdf"));
        const CAS::Path out = path("data.xfdf");
        if (!XFA.exportAnnotsAsXFDF(out.fileSystem(), out.handle(), original.get()))
            return "failed";
        std::string xml = bench.read("data.xfdf");
        // Drops a line break that stands before the end of a tag: end + 1 is the same text without
        // its first character.
        for (const char* end : {"\n>", "\n/>"})
            xml = xqString{xml}.replaceAll(end, end + 1).view();
        std::ranges::replace(xml, '"', '\'');
        // Relies on the apostrophes put in just above. The 11 is the length of the searched text,
        // so the result starts right behind the root's start tag.
        const std::size_t start = xml.find("'preserve'>") + 11;
        return xml.substr(start, xml.rfind("</xfdf>") - start);
    }

    // The FDF dictionary that the last file gives.
    CosObj readBack()
    {
        // The returned object belongs to the document in data and is of use only until the next
        // import replaces that. A failed import gives the null object, which text() shows as
        // "null".
        const CAS::Path in = path("data.xfdf");
        data.reset(XFA.convertXMLFileToPDFTree(in.fileSystem(), in.handle()));
        return data ? RequireFDFDict(data.get()) : cos::getNullObject();
    }
    CosObj imported(const std::string& content, const std::string& prolog = {})
    {
        bench.write("data.xfdf",
            prolog + "<xfdf xmlns='" + GetXFDFNamespace().c_str() + "'>" + content + "</xfdf>");
        return readBack();
    }

    // "Annots/0/AP"
    static CosObj at(CosObj object, const std::string& steps)
    {
        // In an array a step is taken as an index, elsewhere as a key. "Annots/0/AP" thus goes
        // from the dictionary to its array, to the first annotation, to its appearance.
        std::istringstream rest{steps};
        for (std::string step; std::getline(rest, step, '/');)
            object = cos::getObjectType(object) == CosKind::array
                ? cos::getArrayItem(object, std::stoi(step))
                : cos::getDictEntry(object, internAtom(step));
        return object;
    }

    Workbench bench;
    // The helpers don't clear this, so a test that counts alerts for each case has to do so
    // itself.
    std::vector<std::string> alerts;
    // Declared after the workbench and so destroyed before it, as members go in reverse order.
    OwnedFDF original, data;
};

TEST_F(XFDFFiles, FieldsAreWritten)
{
    const std::string xhtml = "<body xmlns='http://www.w3.org/1999/xhtml'><p>a</p></body>";
    // A carriage return is written as a character reference, since a parser would turn a raw one
    // into a line feed. Control characters and the language mark between two 001B are left out,
    // and a surrogate pair becomes one character. A field with kids loses its own value, and a kid
    // without a name is skipped. Rich text goes before the value unless it is empty; when it is
    // malformed, as "a < b", it is written as plain text. Values may also be streams, which are
    // decoded.
    for (const auto& [field, expected] :
        Cases{
            {"/V (a\\r\\nb <&)", "<value>a&#xD;\nb &lt;&amp;</value>"},
            {"/V /Off", "<value>Off</value>"},
            {"/V [(a) /b <FEFF0416>]", "<value>a</value><value>Ж</value>"},
            {"/V <41018B0a>", "<value>A‰&#xD;</value>"},
            {"/V <feff001b656e001b00010416d83dde00>", "<value>Ж😀</value>"},
            {"/V (own) /Kids [2 0 R <</V (nameless)>> 2 0 R]",
                "<field name='k'><value>v</value></field><field name='k'><value>v</value></field>"},
            {"/V (a) /RV (<?xml version='1.0' encoding='UTF-16'?> <!--c-->" + xhtml + ")",
                "<value-richtext>" + xhtml + "</value-richtext>"},
            {"/RV (<body><p/></body>)", "<value-richtext><body><p/></body></value-richtext>"},
            {"/RV (a < b)", "<value-richtext>a &lt; b</value-richtext>"},
            {"/RV () /V (a)", "<value>a</value>"},
            {"/V 3 0 R", "<value>long</value>"},
            {"/RV 3 0 R", "<value-richtext>long</value-richtext>"},
        })
        EXPECT_EQ(
            exported("/Fields [<</T (f)" + field + ">>]",
                {"<</T (k) /V (v)>>", streamOf("/Filter /FlateDecode", cos::deflateBytes("long"))}),
            "<fields><field name='f'>" + expected + "</field></fields>");
    // /UF goes before /F. Both parts of the ID are written in hexadecimal, whichever way the FDF
    // spells them: (A) gives 41.
    EXPECT_EQ(exported("/UF <FEFF0416> /F (a.pdf) /ID [<0aff> (A)]"),
        "<f href='Ж'/><ids original='0AFF' modified='41'/>");
    // A name in /F is read in the host's encoding: byte 8E is é in Mac Roman, while a PDF text
    // string has é at E9.
    EXPECT_EQ(exported("/F (\x8E.pdf)"), "<f href='é.pdf'/>");
}

TEST_F(XFDFFiles, FieldsAreRead)
{
    // Text is joined across comments and CDATA. One value gives a string, several give an array,
    // and text beyond the PDF encoding becomes UTF-16 with a byte order mark. A field may keep a
    // value and kids together. Elements that don't belong there, such as the "x" and "value"
    // directly under "fields", are passed over.
    for (const auto& [content, expected] : Cases{
             {"<value>a<!--c--><![CDATA[<b]]>&#13;</value>", "/V (a<b\\r)"},
             {"<value/><value>Ж</value>", "/V [() (\xFE\xFF\x04\x16)]"},
             {"<value>v</value><other/><text/><field name='k'/>", "/V (v)/Kids [<</T (k)>>]"},
             {"<value-richtext> <body><p>a</p></body></value-richtext>",
                 "/RV (<body><p>a</p></body>)"},
         })
        EXPECT_EQ(
            text(imported("<fields><x/><value/><field name='f'>" + content + "</field></fields>")),
            "<</Fields [<</T (f)" + expected + ">>]>>");
    // A field without a name still counts, with an empty one, and the fields of two "fields"
    // elements end up in one array.
    EXPECT_EQ(text(imported("<fields><field/></fields><fields><field name='b'/></fields>")),
        "<</Fields [<</T ()>> <</T (b)>>]>>");
    // An ASCII name fills both /F and /UF, another one /UF alone. The file name brings an ID along
    // even where the XFDF has none, and a missing half of the ID is an empty string.
    EXPECT_EQ(text(imported("<f href='a.pdf'/>")), "<</F (a.pdf)/ID [() ()]/UF (a.pdf)>>");
    EXPECT_EQ(text(imported("<f href='é'/><ids original='0a'/><fields><field/></fields>")),
        "<</UF (\xE9)/ID [<0A> <>]/Fields [<</T ()>>]>>");

    // Reads the file that the last import left, this time with the annotations alone: its field
    // must not appear.
    const CAS::Path file = path("data.xfdf");
    data.reset(ConvertXMLFileToPDFTreeForSubmit(file.fileSystem(), file.handle()));
    EXPECT_EQ(text(at(RequireFDFDict(data.get()), "Fields")), "null");
}

TEST_F(XFDFFiles, DataOfXFAFormsFillFieldsToo)
{
    // The root form1 is the record, so its children are the top fields and it makes none itself.
    // The element n carries the field's real name, which has a blank and so could not be the name
    // of an element.
    const std::string data = "<form1><a>x&lt;y</a><g><b/></g><n xmlns:t='"
        + std::string(XFANamespace::xfdfTransition)
        + "' t:original='first name'>Ж</n><r><body xmlns='http://www.w3.org/1999/xhtml'><p>z</p>"
          "</body></r></form1>";
    const std::string fields = "/Fields [<</T (a)/V (x<y)>> <</T (g)/Kids [<</T (b)/V ()>>]>> "
                               "<</T (first name)/V (\xFE\xFF\x04\x16)>> <</T (r)/RV (<body "
                               "xmlns=\"http://www.w3.org/1999/xhtml\"><p>z</p></body>)>>]";
    bench.write("data.xfdf", data);
    EXPECT_EQ(text(readBack()), "<<" + fields + ">>");
    // The same data inside an XDP must give the same fields; the packets beside it add the file
    // name and an annotation.
    bench.write("data.xfdf",
        "<xdp:xdp xmlns:xdp='" + std::string(XFANamespace::xdp) + "'><xfa:datasets xmlns:xfa='"
            + XFANamespace::data + "'><xfa:data>" + data + "</xfa:data></xfa:datasets><xfdf xmlns='"
            + GetXFDFNamespace().c_str() + "'><annots><text/></annots></xfdf><pdf xmlns='"
            + XFANamespace::xdpPDF + "' href='a.pdf'/></xdp:xdp>");
    EXPECT_EQ(text(at(readBack(), "F")) + "/Fields " + text(at(readBack(), "Fields")),
        "(a.pdf)" + fields);
    const CAS::Path file = path("data.xfdf");
    // The local string hides the fixture's member of the same name, hence "this".
    this->data.reset(ConvertXMLFileToPDFTreeForSubmit(file.fileSystem(), file.handle()));
    EXPECT_EQ(text(at(RequireFDFDict(this->data.get()), "Annots/0/Subtype")), "/Text");
}

TEST_F(XFDFFiles, AnnotationsComeBackWithAllTheirEntries)
{
    // The values are chosen to survive the trip. 0.501961 is 128/255, so the colour passes through
    // #FF8000 unchanged, and 132 is 4 + 128, the flags for print and locked.
    const std::string common = "/Page 2/Rect [1 2.5 3 -4]/F 132/NM (n)/T (\xE9)/Subj (s)/M (D:2024)"
                               "/CreationDate (D:2023)/C [1 0.501961 0]/CA 0.5/Contents (a\\rb)";
    for (const auto& [subtype, entries] : Cases{
             {"Caret", "/Sy /P/RD [1 2 3 4]/CaretRect [1 2 3 4]/InlineTextRect [5 6 7 8]"},
             {"Circle", "/IC [0 0 1]/BE <</I 2/S /C>>"},
             {"FileAttachment", "/Name /Paperclip"},
             {"FreeText",
                 "/DA (0 g)/DS (a:b)/Q 1/CL [1 2 3 4]/LE /Slash/IT /FreeTextCallout/Rotate 90"},
             {"Highlight", "/QuadPoints [1 2 3 4 5 6 7 8]"},
             {"Ink", "/InkList [[1 2 3 4] [5 6]]/BS <</W 2/D [3 2]/S /D>>"},
             {"Line",
                 "/L [1 2 3 4]/LE [/Square /None]/Cap true/CO [1.5 2]/CP /Top/LL 1/LLE 2/LLO 3"},
             {"Polygon", "/Vertices [1 2 3 4]/BS <</S /B>>"},
             {"PolyLine", "/Vertices [1 2]"},
             {"Popup", "/Open false"},
             {"Projection", ""},
             {"Redact", "/OverlayText (x)/Repeat true"},
             {"Sound", ""},
             {"Square", "/BS <</W 1.5>>"},
             {"Squiggly", ""},
             {"Stamp", "/Name /Draft"},
             {"StrikeOut", "/RT /Group"},
             {"Text", "/IRT (other)/RT /R/State (Marked)/StateModel (Marked)/Open true"},
             {"Underline", ""},
         }) {
        // Only the written file matters here, so the returned text is dropped; exported() has also
        // left the FDF in original for the comparison.
        exported("/Annots [<</Subtype /" + subtype + common + entries + ">>]");
        const CosObj before = at(RequireFDFDict(original.get()), "Annots/0");
        const CosObj after = at(readBack(), "Annots/0");
        // Goes by the keys of the annotation before the trip, so entries that the import adds,
        // such as /Type, don't disturb the test.
        for (const Atom key : cos::dictionaryOf(before)->keys)
            EXPECT_EQ(text(at(after, atomName(key))), text(at(before, atomName(key)))) << subtype;
    }
}

TEST_F(XFDFFiles, EntriesAreWrittenAsReadersExpectThem)
{
    // Colours of one, three or four numbers all become RGB: gray 0.5 gives 80, and CMYK 0 1 1 0.5
    // gives 80 for red and 0 for the rest. Numbers outside 0 to 1 are clamped, and values without
    // a counterpart leave no attribute. Of the ten flags in 1023 nine have a name. /BS replaces
    // /Border as a whole: the inset style comes without the border's width of 2. A cloudy effect
    // goes before the style in /BS but keeps its width.
    for (const auto& [entries, expected] :
        Cases{
            {"/C [0.5] /IC [0 1 1 0.5]", " color='#808080' interior-color='#800000'/>"},
            {"/C [-1 2 0] /IC [] /Q 3 /S /X", " color='#00FF00'/>"},
            {"/F 1023",
                " flags='invisible,hidden,print,nozoom,norotate,noview,readonly,locked,"
                "togglenoview'/>"},
            {"/Border [0 0 2]", " width='2' style='solid'/>"},
            {"/Border [0 0 2 [3 1]]", " width='2' style='dash' dashes='3,1'/>"},
            {"/Border [0 0 2 3]", " width='2' style='dash' dashes='3'/>"},
            {"/Border [0 0 2] /BS 2 0 R /Rect 3 0 R", " style='inset' rect='1,2'/>"},
            {"/BE <</S /C>> /BS <</W 3 /S /S>>", " style='cloudy' width='3'/>"},
            {"/L [] /LE [/Butt] /Sy /None", " start='' end='' head='Butt' tail='' symbol='none'/>"},
            {"/DA (x) /Contents (a) /RC 4 0 R",
                "><contents-richtext><b/></contents-richtext><defaultappearance>x</"
                "defaultappearance></text>"},
            {"/Contents (a) /RC ()", "><contents>a</contents></text>"},
        }) {
        // An annotation of an unknown subtype and an empty dictionary stand between two good ones.
        // Both are skipped, and the one behind them must still be written.
        const std::string annotation = "<</Subtype /Text" + entries + ">>";
        EXPECT_EQ(exported("/Annots [" + annotation + "<</Subtype /3D>> <<>>" + annotation + "]",
                      {"<</S /I>>", "[1 2]", streamOf("", "<b/>")}),
            "<annots>" + repeated("<text" + expected, 2) + "</annots>");
    }
}

TEST_F(XFDFFiles, NoValueOfAnAnnotationIsAnError)
{
    // Each case starts inside the start tag of "line" and closes it itself. A bad number becomes
    // 0, an empty colour black, and 1e30 is written out in digits, as PDF knows no exponents. The
    // flag " nozoom" is not recognised because of its blank, so only print, 4, is left. Half a
    // pair, as "head" without "tail" or "start" without "end", gives no entry, but a lone caption
    // offset gets 0 for the other part.
    for (const auto& [rest, expected] : Cases{
             {"rect='2.0;1e3,,12px,\n2.50' page='1e30'>",
                 "/Rect [2 1000 0 2.50]/Page 1000000000000000019884624838656.0"},
             {"flags='print, nozoom' color='' name='' justification='x' open='true' "
              "xmlns:title='a'>",
                 "/F 4/C [0 0 0]/Open false"},
             {"style='solid' intensity='1'>", "/BE <</I 1/S /S>>/Border [0 0 1]/BS <</S /S>>"},
             {"head='Butt' start='1,2' caption-offset-v='5' symbol='none'>", "/CO [0 5]/Sy /"},
             {"><border width='2'/><data>00</data>", "/Border [0 0 2]/BS <</W 2>>"},
         })
        EXPECT_EQ(text(at(imported("<annots><line " + rest + "</line></annots>"), "Annots/0")),
            "<</Type /Annot/Subtype /Line" + expected + ">>");
}

TEST_F(XFDFFiles, PopUpsStayWithTheirHolders)
{
    // The pop-up is listed before its holder, and the holder twice. Each is written once, the
    // pop-up inside the ink annotation and not also beside it.
    EXPECT_EQ(exported("/Annots [2 0 R 3 0 R 4 0 R 4 0 R]",
                  {"<</Subtype /Text /IRT 4 0 R>>", "<</Subtype /Popup /Parent 4 0 R>>",
                      "<</Subtype /Ink /Popup 3 0 R>>"}),
        "<annots><text/><ink><popup/></ink></annots>");

    const CosObj list = at(
        imported(
            "<annots><ink><popup/></ink><text/></annots><annots><line><popup/></line></annots>"),
        "Annots");
    ASSERT_EQ(cos::getArrayLength(list), 5);
    for (const auto& [holder, popup] : Cases{{"0", "1"}, {"3", "4"}}) {
        // Compares the objects themselves, not their text: the links in both directions must lead
        // to the very entries of the list.
        EXPECT_EQ(at(list, holder + "/Popup"), at(list, popup));
        EXPECT_EQ(at(list, popup + "/Parent"), at(list, holder));
    }
}

TEST_F(XFDFFiles, FilesAndSoundsKeepTheirBytes)
{
    // The length is given because the text starts with a zero byte, where a plain C string would
    // end. These bytes could not stand in XML as they are.
    const std::string bytes{"\0\xFF\r\n<&", 6};
    const std::string packed = cos::deflateBytes(bytes);
    // The objects are numbered from 2: the file specification, the file's stream, the resource
    // fork, the sound. The fork is encoded twice, 3631 giving "61" and that "a". The sound uses a
    // predictor that stores differences, so "a" followed by 1 means "ab".
    exported(
        "/Annots [<</Subtype /FileAttachment /FS 2 0 R>> <</Subtype /FileAttachment /FS 2 0 R>>"
        "<</Subtype /Sound /Sound 5 0 R>>]",
        {"<</F (a.bin) /EF <</F 3 0 R /UF 3 0 R>>>>",
            streamOf(
                "/Subtype /text#2Fplain /Filter [/FlateDecode] /Params <</Size 6 /CheckSum (ab)"
                "/ModDate (D:1) /CreationDate (D:2) /Mac <</Creator 7 /Subtype 8 /ResFork 4 0 "
                "R>>>>",
                packed),
            streamOf("/Filter [/ASCIIHexDecode /ASCIIHexDecode]", "3631>"),
            streamOf("/R 8000 /B 8 /C 1 /E /muLaw /Filter /FlateDecode"
                     "/DecodeParms <</Predictor 2 /Columns 2>>",
                cos::deflateBytes("a\x01"))});
    const CosObj list = at(readBack(), "Annots");
    // Two annotations share one file, and both must come back with the whole of it.
    for (const CosObj file : {at(list, "0/FS"), at(list, "1/FS")}) {
        EXPECT_EQ(text(at(file, "F")) + text(at(file, "EF/F/Subtype")), "(a.bin)/text#2Fplain");
        EXPECT_EQ(ReadStreamData(at(file, "EF/F")), bytes);
        EXPECT_THAT(text(at(file, "EF/F/Params")),
            testing::StartsWith("<</CreationDate (D:2)/ModDate (D:1)/CheckSum <6162>/Size 6"
                                "/Mac <</Subtype 8/Creator 7/ResFork "));
        EXPECT_EQ(ReadStreamData(at(file, "EF/F/Params/Mac/ResFork")), "a");
    }
    // The sound returns decoded, without the filter and its parameters.
    EXPECT_EQ(text(at(list, "2/Sound")), "<</Type /Sound/E /muLaw/R 8000/B 8/C 1>>");
    EXPECT_EQ(ReadStreamData(at(list, "2/Sound")), "ab");
}

TEST_F(XFDFFiles, AppearancesComeBackAndStillShare)
{
    // Entries that a careless trip would change: names with bytes beyond ASCII, a number with a
    // trailing zero, a string in UTF-16 and a filter.
    const std::string entries = "/BBox [0 0 1.50 2]/#E9 /#FF/Table <FEFF0041>/Filter /FlateDecode";
    // Object 2 is an appearance used by two stamps, 3 its stream, which refers to itself, and 4 a
    // form that the ink's stream 5 uses as well. The loop must not keep the export from ending.
    exported("/Other 4 0 R /Annots [<</Subtype /3D /AP 2 0 R>> <</Subtype /Stamp /AP 2 0 R>>"
             "<</Subtype /Stamp /AP 2 0 R>> <</Subtype /Ink /AP <</N 5 0 R>>>>]",
        {"<</N 3 0 R>>", streamOf("/Resources <</XObject <</Popup 4 0 R /Self 3 0 R>>>>", "a"),
            streamOf(entries, cos::deflateBytes("0 0 m S")),
            streamOf("/Resources <</XObject <</X 4 0 R>>>>", "b")});
    const CosObj list = at(readBack(), "Annots");
    // The annotation of subtype /3D is dropped, so the stamps are at 0 and 1 and the ink is at 2.
    ASSERT_EQ(cos::getArrayLength(list), 3);
    EXPECT_EQ(at(list, "0/AP"), at(list, "1/AP"));
    EXPECT_EQ(at(list, "0/AP/N/Resources/XObject/Self"), at(list, "0/AP/N"));
    const CosObj shared = at(list, "2/AP/N/Resources/XObject/X");
    // One object before the trip must be one object after it, even when reached from the
    // appearances of two annotations.
    EXPECT_EQ(at(list, "0/AP/N/Resources/XObject/Popup"), shared);
    // The stream keeps its /Filter, so its data must still be packed; ReadStreamData unpacks it.
    EXPECT_EQ(text(shared), "<<" + entries + ">>");
    EXPECT_EQ(ReadStreamData(shared), "0 0 m S");
}

TEST_F(XFDFFiles, AnAppearanceBringsInNothingElse)
{
    const auto packet = [](const std::string& xml) {
        return "<appearance>" + std::string{EncodeBase64(xml).view()} + "</appearance>";
    };
    // This packet would be a good one inside an annotation. Here it stands under the root, a field
    // and "annots", where it must have no effect.
    const std::string own = packet("<DICT KEY='AP'/>");
    // Inside the annotation each packet has a flaw: another key, a KEYHEX of 41, which is "A" and
    // goes before KEY, a string in place of a dictionary, or no content.
    const CosObj fdf = imported(own + packet("<DICT KEY='JavaScript'/>") + "<fields><field>" + own
        + "</field></fields><annots>" + own + "<text>" + packet("<DICT KEY='A'/>")
        + packet("<DICT KEY='AP' KEYHEX='41'/>") + packet("<STRING KEY='AP'/>") + packet("")
        + "</text></annots>");
    EXPECT_EQ(text(fdf), "<</Fields [<</T ()>>]/Annots [2 0 R]>>");
    EXPECT_EQ(text(at(fdf, "Annots/0")), "<</Type /Annot/Subtype /Text>>");
}

TEST_F(XFDFFiles, OtherPlugInsConvertExtraData)
{
    // Static because the converters are plain functions for the host: a lambda that captured
    // something could not be passed as one.
    static std::string answer, question;
    const auto convert = [](HostText input, HostText output) {
        question = CAS::Text::fromTextHandle(input).utf8();
        ASExtra.setTextFromString(output, answer.c_str(), CAS::unicodeUTF8);
        return answer != "refused";
    };
    const std::string annotation = "/Annots [<</Subtype /Text /ExData <</A 1>>>>]";
    EXPECT_FALSE(XFA.registerExDataToXFDFProc(nullptr));
    ASSERT_TRUE(XFA.registerExDataToXFDFProc(convert));
    // The first element of an answer is taken and what follows it ignored. A refusal, an empty
    // answer and broken XML all leave the annotation without extra data.
    for (const auto& [text, expected] :
        Cases{{"<ex_data/><second/>", "><ex_data xmlns=''/></text>"}, {"refused", "/>"}, {"", "/>"},
            {"<broken", "/>"}}) {
        answer = text;
        EXPECT_EQ(exported(annotation), "<annots><text" + expected + "</annots>");
    }
    EXPECT_THAT(question, HasSubstr(R"(VAL="Text"/><DICT KEY="ExData"><INT KEY="A")"));
    // Of the four answers only the broken one is worth an alert.
    EXPECT_EQ(alerts.size(), 1);

    // The same converter now serves the import. Before it is registered for that direction
    // "ex_data" is ignored; afterwards its answer becomes the entry.
    answer = "<DICT KEY='ExData'/>";
    const std::string xfdf = "<annots><text name='n'><ex_data/></text></annots>";
    EXPECT_EQ(text(at(imported(xfdf), "Annots/0/ExData")), "null");
    XFA.registerXFDFToExDataProc(convert);
    EXPECT_EQ(text(at(imported(xfdf), "Annots/0/ExData")), "<<>>");
    EXPECT_THAT(question, HasSubstr(R"(name="n")"));
}

TEST_F(XFDFFiles, WhatCannotBeReadGivesOneAlertAndNoData)
{
    const auto nested = [](const std::string& name, int levels) {
        return repeated("<" + name + ">", levels) + repeated("</" + name + ">", levels);
    };
    // The file doesn't exist yet: that gives no data, and no alert either, as the check below
    // shows. The depth of 250 is the last one allowed.
    EXPECT_EQ(text(readBack()), "null");
    EXPECT_NE(imported("<fields>" + nested("field", 250) + "</fields>"), cos::getNullObject());
    EXPECT_THAT(alerts, ElementsAre());

    bench.write("secret", "secret");
    // An external entity that names a file in the folder. It is tried at the top of the XFDF and
    // inside an appearance packet, and either way the import must fail instead of reading that
    // file.
    const std::string entity
        = "<!DOCTYPE x [<!ENTITY e SYSTEM '" + (bench.folder / "secret").string() + "'>]>";
    const std::string packet{EncodeBase64(entity + "<DICT KEY='AP'>&e;</DICT>").view()};
    for (const auto& [content, prolog] : Cases{
             {"<fields>", ""},
             {"<fields>" + nested("field", 251) + "</fields>", ""},
             {"<annots>" + nested("text", 100'000) + "</annots>", ""},
             {nested("xfdf", 100'000), ""},
             {"<annots><ink><inklist><gesture>" + repeated("1,2;", 600'000)
                     + "</gesture></inklist></ink></annots>",
                 ""},
             {"<text><appearance>*</appearance></text>", ""},
             {"<text><appearance>" + packet + "</appearance></text>", ""},
             {"<fields><field><value>&e;</value></field></fields>", entity},
         }) {
        // Cleared for each case, since exactly one alert with some text is expected every time,
        // however deep or long the content is.
        alerts.clear();
        EXPECT_EQ(text(imported(content, prolog)), "null") << content.substr(0, 50);
        EXPECT_THAT(alerts, ElementsAre(Not(""))) << content.substr(0, 50);
    }

    // The style sheet exists and would replace the document with an empty "out". Getting the
    // fields shows that it was not applied.
    bench.write(
        "style.xsl", "<out xsl:version='1.0' xmlns:xsl='http://www.w3.org/1999/XSL/Transform'/>");
    EXPECT_EQ(text(imported("<fields/>", "<?xml-stylesheet type='text/xsl' href='style.xsl'?>")),
        "<</Fields []>>");
    // Without the XFDF namespace the root is taken for a form's own data, and that is empty. With
    // the namespace but another root, as below, the message is a different one.
    bench.write("data.xfdf", "<xfdf/>");
    EXPECT_EQ(text(readBack()), "null");
    EXPECT_THAT(alerts.back(), HasSubstr("holds no data"));
    for (const std::string root : {"data", "fields"}) {
        bench.write("data.xfdf", "<" + root + " xmlns='" + GetXFDFNamespace().c_str() + "'/>");
        alerts.clear();
        EXPECT_EQ(text(readBack()), "null");
        EXPECT_THAT(alerts, ElementsAre(HasSubstr("a piece of XFDF")));
    }
}

TEST_F(XFDFFiles, AFailedExportLeavesTheOldFile)
{
    bench.write("data.xfdf", "old");
    // Object i + 2 has object i + 3 as its kid, so the 251 fields from object 2 on are nested one
    // level deeper than allowed.
    std::vector<std::string> chain;
    for (int i = 0; i < 251; ++i)
        chain.push_back("<</T (a) /Kids [" + std::to_string(i + 3) + " 0 R]>>");
    EXPECT_EQ(exported("/Fields [2 0 R]", chain), "failed");
    EXPECT_EQ(bench.read("data.xfdf"), "old");
    // Just in.fdf and data.xfdf may be there: a failed export leaves no draft behind.
    EXPECT_EQ(std::distance(std::filesystem::directory_iterator(bench.folder), {}), 2);

    // Puts a shallow FDF into original, so that the next export can fail only because of its path,
    // whose folder doesn't exist.
    exported("/Fields []");
    const CAS::Path nowhere = path("missing/data.xfdf");
    EXPECT_FALSE(XFA.exportAnnotsAsXFDF(nowhere.fileSystem(), nowhere.handle(), original.get()));
    EXPECT_THAT(alerts, ElementsAre(HasSubstr("250"), HasSubstr("could not be opened")));
}

}
