#include "forms/document/xfa_form/packets/stored_form.h"
#include "forms/document/xfa_form/xdp/data_files.h"
#include "forms/document/xfa_form/xdp/xdp_forms.h"
#include "forms/document/xfa_scripts/testing.h"
#include "forms/engine/base/base64.h"
#include "forms/engine/base/char_sets.h"
#include "forms/host/tables/host_calls.h"
#include "forms/xfa/dom/names/namespaces.h"
#include "pellumo/testing/workbench.h"

#include <random>

namespace {

using testing::HasSubstr;
using testing::IsEmpty;

class XFADataFiles : public XFAScriptTest {
protected:
    CAS::Path pathOf(const std::string& name) const
    {
        CAS::Path path;
        path.fromString((bench.folder / name).c_str(), CAS::PathSyntax::platform);
        return path;
    }
    std::string run(const std::string& command) const { return bench.run(command).output; }

    // A package with a form, whose text has lines of that length.
    std::string packageOf(std::string_view pdf, std::size_t lineLength) const
    {
        const xqString base64 = EncodeBase64(pdf);
        std::string lines;
        for (std::size_t i = 0; i < base64.length(); i += lineLength)
            lines.append(base64.view().substr(i, lineLength)).append("\r\n");
        return "<xdp:xdp xmlns:xdp='" + std::string(XFANamespace::xdp) + "'>\n<pdf xmlns='"
            + XFANamespace::xdpPDF + "'><document> <?KeepOnDisk?><chunk>" + lines
            + "</chunk></document></pdf></xdp:xdp>";
    }

    pellumo::Workbench bench;
};

TEST_F(XFADataFiles, HaveTheDataThatOthersRead)
{
    using XFATesting::fieldOf;
    openXFA(fieldOf("who") + fieldOf("note"),
        "<who>Zoë &amp; Ann</who><note>1=2</note><tilde>~</tilde>");
    const CAS::Path path = pathOf("data");
    for (const char* encoding : {"", "utf-16", "Shift_JIS"}) {
        ASSERT_TRUE(ExportDataXML(*context, path, encoding));
        EXPECT_EQ(run("xmllint --xpath 'string(/form/note)' data"), "1=2\n") << encoding;
    }
    ASSERT_TRUE(ExportURLEncoded(*context, path, {}));
    EXPECT_EQ(bench.read("data"), "who=Zo%c3%ab%20%26%20Ann&note=1%3d2&tilde=%7e");
    ASSERT_TRUE(ExportDataXFD(*context, path));
    EXPECT_THAT(run("xmllint --xpath 'string(//note)' data"), HasSubstr("1=2"));
    EXPECT_EQ(form->value("who"), "Zoë & Ann");
    ASSERT_TRUE(ExportXDP(*context, path, path, std::vector<xqString>{"template", "datasets"}, {}));
    EXPECT_EQ(run("xmllint --xpath 'concat(count(/*/*), //who)' data"), "2Zoë & Ann\n");

    ASSERT_TRUE(ExportDataXML(*context, path, {}));
    for (const char* text : {"first", "second--"})
        EXPECT_TRUE(AddCommentToXMLFile(path, text, {}));
    EXPECT_THAT(run("xmllint --xpath '/form/comment()[1]' data"), HasSubstr("<!--second"));
    EXPECT_THAT(alerts, IsEmpty());
}

TEST_F(XFADataFiles, ThatCantBeWrittenAreToldOf)
{
    openXFA(XFATesting::fieldOf("who"), "<who>a</who>");
    EXPECT_FALSE(ExportURLEncoded(*context, pathOf("missing/data"), {}));
    EXPECT_FALSE(ExportDataXML(*context, pathOf("missing/data"), {}));
    EXPECT_EQ(alerts.size(), 2U);
    EXPECT_FALSE(AddCommentToXMLFile(pathOf("missing"), "a", {}));
}

TEST_F(XFADataFiles, PackagesGiveTheirFormsByteForByte)
{
    std::string pdf = "%PDF-";
    std::minstd_rand random(1);
    while (pdf.size() < 200'001)
        pdf += static_cast<char>(random());
    for (const std::size_t lineLength : {1, 63, 76, 65'536, 1'000'000})
        for (const xqCharConverter* encoding : {&GetUTF8Converter(), &GetUTF16BEConverter()}) {
            const std::string package = packageOf(pdf, lineLength);
            bench.write("form.xdp",
                encoding->isUTF16() ? "\xFE\xFF" + encoding->convert(GetUTF8Converter(), package)
                                    : package);
            const FormOfXDP form = OpenXDPAsPDF(pathOf("form.xdp"), pathOf("form.pdf"));
            EXPECT_TRUE(form.reference.isEmpty());
            EXPECT_EQ(bench.read("form.pdf") == pdf, true) << lineLength;
            std::filesystem::remove(bench.folder / "form.pdf");
        }

    std::string damaged = packageOf(pdf, 76);
    damaged[damaged.size() / 2] = '!';
    bench.write("form.xdp", damaged);
    EXPECT_NE(tryHost([&] { OpenXDPAsPDF(pathOf("form.xdp"), pathOf("form.pdf")); }), 0);
    EXPECT_FALSE(std::filesystem::exists(bench.folder / "form.pdf"));

    bench.write("form.xdp",
        "<xdp:xdp xmlns:xdp='" + std::string(XFANamespace::xdp) + "'><pdf xmlns='"
            + XFANamespace::xdpPDF + "' href='Ж.pdf' target='_top'/></xdp:xdp>");
    const FormOfXDP named = OpenXDPAsPDF(pathOf("form.xdp"), pathOf("form.pdf"));
    EXPECT_EQ(named.reference.utf8() + " " + named.frame.utf8(), "Ж.pdf _top");
}

TEST_F(XFADataFiles, PackagesOfTheOnlineServiceBecomeForms)
{
    const std::string package = "<?xfa generator='Vellhub' APIVersion='1'?><xdp:xdp xmlns:xdp='"
        + std::string(XFANamespace::xdp) + "'><template/></xdp:xdp>";
    bench.write("form.xdp", package);
    FormOfXDP form = OpenXDPAsPDF(pathOf("form.xdp"), pathOf("form.pdf"));
    ASSERT_TRUE(form.builtFile.hasPath());
    std::filesystem::rename(form.builtFile.toPathString(), bench.folder / "built.pdf");
    EXPECT_EQ(
        run("qpdf --check built.pdf >&2 && qpdf --json built.pdf | grep -c NeedsRendering"), "1\n");
    const FileSystem none = nullptr;
    const PDDoc built = PDModel.openDoc(pathOf("built.pdf").handle(), none, nullptr, false);
    EXPECT_TRUE(ReadCatalogXFA(PDModel.getCosDoc(built), true).isUsable);
    PDModel.closeDoc(built);
}

}
