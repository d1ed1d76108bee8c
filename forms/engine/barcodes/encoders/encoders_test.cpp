/*
 * Tests the encoders from several sides: the size in dots that parameters lead to, the engine's
 * bitmap as read by a scanner program, when plug-in libraries are loaded and closed, and how texts
 * are cut to a buffer. The size tests go through encode, which turns a result or an exception into
 * a short string. The loading rules are tested on FakeRegistry, which stands in for real libraries
 * and notes the calls it gets.
 */
#include "forms/engine/barcodes/encoders/bc_pmd.h"
#include "forms/engine/barcodes/encoders/host_env.h"
#include "forms/engine/barcodes/encoders/plugin_registry.h"
#include "forms/engine/base/base64.h"
#include "forms/engine/fonts/testing.h"
#include "pellumo/testing/plugin_test.h"
#include "pellumo/testing/workbench.h"

#include <gmock/gmock.h>

namespace {

using Parameters = std::initializer_list<std::pair<const char*, PMPGenParamSet::Value>>;

class EncodersTest : public pellumo::PluginTest {
protected:
    static PMPGenParamSet setOf(const char* symbology, Parameters parameters)
    {
        PMPGenParamSet set;
        // The symbology is an ordinary parameter of the set, next to those of the case.
        set.set("Symbology", symbology);
        for (const auto& [name, value] : parameters)
            set.set(name, value);
        return set;
    }
    // Its size in dots, or the encoder's code.
    static std::string encode(const char* symbology, Parameters parameters, std::size_t bytes = 5)
    {
        // Sizes and errors both become text, so that one table can hold the expected results of
        // either kind. The data are repeated bytes above ASCII.
        try {
            const EncodedSymbol symbol
                = EncodeSymbol(setOf(symbology, parameters), std::string(bytes, '\xE9'));
            return std::to_string(symbol.width) + "x" + std::to_string(symbol.height);
        } catch (const PaperMetaPluginException& error) {
            return "code " + std::to_string(error.code);
        } catch (const PaperMetaData::Exception& error) {
            return "no " + error.symbology;
        }
    }

    pellumo::Workbench bench;
};

// Its libraries are functions of the test.
class FakeRegistry : public PaperMetaPluginRegistry {
public:
    using PaperMetaPluginRegistry::PaperMetaPluginRegistry;
    // Static, because the functions in the table are plain pointers and can't carry an object with
    // them.
    static inline std::string calls;

private:
    // The state is a template argument so that lambdas without captures can use it, as function
    // pointers require.
    template <std::uint32_t state>
    static std::uint8_t entryPoint(std::uint32_t, std::int32_t, PMPFunctionTable* table)
    {
        table->getSoftwareName = table->getName = table->getDescription
            = [](char* buffer, std::uint32_t size, std::uint32_t* needed) {
                  CopyPMPText(state ? "vnd.zorvik.swname:ZRVK_Expired_BC"
                                    : "vnd.zorvik.swname:ZRVK_Good_BC",
                      buffer, size, needed);
                  return 0U;
              };
        table->getState = [] { return state; };
        // The comma notes the call and then returns 0.
        table->initialize = [](const PMPHostCallbacks*) { return calls += "initialize ", 0U; };
        table->terminate = [] { return calls += "terminate ", 0U; };
        return 1;
    }
    std::optional<Library> openLibrary(const std::string& path) const override
    {
        const std::filesystem::path file = path;
        EXPECT_EQ(file.parent_path().filename(), "PMP");
        // Refusing this name makes the registry go on to the ".so" one. The refusal isn't noted,
        // so calls lists just the libraries that were opened.
        if (file.extension() == ".pmp")
            return std::nullopt;
        calls += file.filename().string() + " ";
        return Library{{nullptr, [](void*) { calls += "close "; }},
            file.filename() == "libgoodpmp.so" ? entryPoint<0> : entryPoint<pmpStateUnusable>};
    }
};

}

TEST_F(EncodersTest, ParametersDecideTheSize)
{
    const std::pair<const char*, PMPGenParamSet::Value> field{"Type", "PaperMetaData"};
    // The sizes can be worked out by hand. A QR code of 21 + 8 modules at 3 dots is 87 dots wide,
    // and at 0.508 mm, or 6 dots, 174. For PDF417, two inches are 600 dots, and seven columns take
    // (69 + 7 * 17 + 4) * 3 = 576. Thirty rows of 0.1 inch make 900 dots, and 912 with the
    // margins. A field of 0.28 inch has 84 dots, too few for those 87, hence code 10.
    const std::pair<std::string, const char*> cases[] = {
        // 21 modules and 4 on each side; 14 and 1.
        {encode("QRCode", {}), "87x87"},
        {encode("qrcode", {{"XSymWidth", 100U}, {"Unknown", 1}}), "348x348"},
        {encode("QRCode", {{"XSymWidth", 4.0}, {"Resolution", 600}}), "232x232"},
        {encode("QRCode", {{"Resolution", -300U}}), "87x87"},
        {encode("QRCode", {{"moduleWidth", "0.508mm"}}), "174x174"},
        {encode("QRCode", {{"ECC", 3}}, 10), "99x99"},
        {encode("QRCode", {{"ECC", 7}}, 10), "87x87"},
        {encode("DataMatrix", {{"XSymWidth", 2}}), "32x32"},
        // The bitmap fills a field, and only a field.
        {encode("QRCode", {field, {"Width", 2}, {"Height", 1.5}}), "600x450"},
        {encode("QRCode", {{"Caption", ""}, {"Width", 0}, {"Height", 1}}), "87x300"},
        {encode("QRCode", {{"Width", 0.1}, {"Height", 2}}), "87x87"},
        // 69 modules, 17 a column and 2 on each side.
        {encode("PDF417", {{"Width", 2}}), "576x48"},
        {encode(
             "PDF417", {{"dataColumnCount", "2"}, {"dataRowCount", "30"}, {"moduleHeight", 0.1}}),
            "321x912"},
        {encode("PDF417", {field, {"Height", 0.5}, {"ECC", 0}}, 40), "321x150"},
        {encode("PDF417", {field, {"Width", 6}, {"ECC", 0}}, 1100), "1800x204"},
        {encode("PDF417", {{"Width", 6}, {"nCodeWordRow", 60}}), "984x372"},
        {encode("PDF417", {field, {"Height", 2}, {"nCodeWordRow", 60}}, 1100), "code 9"},
        {encode("PDF417", {{"nCodeWordCol", 1}}, 200), "code 9"},
        {encode("PDF417", {{"nCodeWordCol", 2}, {"nCodeWordRow", 3}}), "code 9"},
        {encode("PDF417", {field, {"Width", 1}}, 200), "code 9"},
        {encode("QRCode", {field, {"Width", 0.3}}, 30), "code 9"},
        {encode("DataMatrix", {}, 100'000), "code 9"},
        {encode("QRCode", {field, {"Width", 0.28}}), "code 10"},
        {encode("PDF417", {field, {"Width", 1}, {"nCodeWordCol", 5}}), "code 10"},
        {encode("PDF417", {{"nCodeWordCol", 31}}), "code 7"},
        {encode("PDF417", {{"nCodeWordCol", 30}, {"nCodeWordRow", 31}}), "code 7"},
        {encode("QRCode", {}, 0), "code 7"},
        {encode("QRCode", {field, {"Width", -1.0}}), "code 7"},
        {encode("QRCode", {field, {"Width", 30}, {"Height", 30}}), "code 7"},
        {encode("QRCode", {{"moduleWidth", 200'000.0}}), "code 7"},
        {encode("QRCode", {{"Resolution", 1e300}}), "code 7"},
        {encode("DataGlyph", {}), "no DataGlyph"},
    };
    // The cases were encoded while the table was built; this just compares them, and the number in
    // the message counts from zero.
    for (const auto& each : cases)
        EXPECT_EQ(each.first, each.second) << "case " << &each - cases;
}

TEST_F(EncodersTest, TheEnginesImageIsABitmapFileThatScans)
{
    xqBcPMD barcode{setOf("DataMatrix", {{"moduleWidth", 0.0167}}), "Hello"};
    ASSERT_EQ(barcode.generate(), xqBcPMD::generated);
    // 0.0167 inch is 5 dots when rounded, and "Hello" takes 12 modules with 1 on each side. That
    // makes 70 dots, of 240 units each.
    EXPECT_EQ(barcode.getWidth(), xqMeasurement(MeasureUnit::inch, 14 * 5 * 240));
    bench.write("symbol.bmp", DecodeBase64(barcode.getImage()));
    // Needs the dmtxread program, which reads the symbol back from the file and so checks the row
    // order and the palette as well.
    EXPECT_EQ(outputOf("dmtxread " + (bench.folder / "symbol.bmp").string()), "Hello");

    // The largest QR code holds 2953 bytes, far fewer than these 9000.
    EXPECT_EQ(
        xqBcPMD(setOf("QRCode", {}), std::string(9000, 'x')).generate(), xqBcPMD::tooMuchData);
    EXPECT_EQ(xqBcPMD(setOf("QRCode", {}), "").generate(), xqBcPMD::badParameters);
    EXPECT_EQ(xqBcPMD(setOf("none", {}), "x").generate(), xqBcPMD::failed);
    EXPECT_EQ(xqBcPMD({}, "x").generate(), xqBcPMD::failed);
}

TEST_F(EncodersTest, EncodersAreLoadedForTheFirstSymbolAndUnloadedAtTheEnd)
{
    // Looks for a plug-in among the files mapped into the process, which works on Linux.
    const auto isLoaded
        = [] { return contentOf("/proc/self/maps").find(".pmp") != std::string::npos; };
    encode("QRCode", {});
    EXPECT_TRUE(isLoaded());
    // After the restart a document is opened but nothing is encoded, so no plug-in should be
    // mapped.
    StopPluginSystem();
    StartPluginSystem(std::make_unique<PMPPellumoEnv>());
    open("resources/sample.pdf");
    EXPECT_FALSE(isLoaded());
}

TEST_F(EncodersTest, ADocumentCannotNameALibraryOutsideTheFolder)
{
    const PMPPellumoEnv environment;
    const PMPHostCallbacks callbacks{};
    {
        // The inner block ends the registry's life before calls is compared, so that the closing
        // calls are in it.
        FakeRegistry registry{environment, callbacks};
        // The second round must add nothing to calls: a library is opened once, whether it proved
        // usable or not.
        for (int twice = 0; twice < 2; ++twice) {
            for (const char* name : {"/../../evil", "a.b", "", "Expired"})
                EXPECT_FALSE(registry.findBySymbology(name)) << name;
            EXPECT_TRUE(registry.findBySymbology("GOOD"));
        }
    }
    // The names with slashes or a dot and the empty one leave no trace here, so no library was
    // opened for them. The expired one was opened, yet there is one "initialize" and one
    // "terminate" for the two libraries.
    EXPECT_EQ(
        FakeRegistry::calls, "libexpiredpmp.so libgoodpmp.so initialize close terminate close ");
}

TEST_F(EncodersTest, TextsForEncodersAreCutToTheirBuffer)
{
    const PMPPellumoEnv environment;
    char encoded[8], text[8];
    std::uint32_t needed = 0;
    EXPECT_EQ(environment.convertFromTextForm("Zoë", 0, encoded, sizeof encoded, &needed), 0U);
    // Three characters of one byte and the closing zero.
    EXPECT_EQ(needed, 4U);
    EXPECT_EQ(environment.convertToTextForm(encoded, 1, text, sizeof text, &needed), 0U);
    EXPECT_STREQ(text, "Zoë");
    // Two bytes have room for the Z and the closing zero. needed still tells the full size, which
    // is 5 because the last letter takes two bytes in UTF-8.
    environment.convertToTextForm(encoded, 1, text, 2, &needed);
    EXPECT_STREQ(text, "Z");
    EXPECT_EQ(needed, 5U);
    // A form of 2 and a null text are both turned down with the same code.
    EXPECT_EQ(environment.convertToTextForm("a", 2, text, sizeof text, &needed), 23U);
    EXPECT_EQ(environment.convertToTextForm(nullptr, 0, text, sizeof text, &needed), 23U);
}
