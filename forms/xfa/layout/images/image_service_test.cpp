/*
 * Runs the image service on small forms and compares sizes, keys, cache keys, pixels, errors and
 * media lists. A test builds a Form from XML text, registers a field's node and then asks for its
 * picture, since getImage() gives null for a node that isn't registered. The pictures lie in the
 * test folder and go in as Base64 inside the form, by name through FolderHandler, or over a web
 * server. The last test checks the placement arithmetic alone and needs no form.
 */
#include "forms/xfa/dom/names/xfa_error_ids.h"
#include "forms/xfa/layout/images/image_service.h"

#include "forms/document/net/host_protocol.h"
#include "forms/document/xfa_scripts/testing.h"
#include "forms/engine/base/base64.h"
#include "forms/xfa/dom/names/common_texts.h"
#include "forms/xfa/layout/images/href_service.h"
#include "forms/xfa/layout/images/image_placement.h"
#include "forms/xfa/template/properties/ex_object.h"
#include "pellumo/testing/host_test.h"
#include "pellumo/testing/web_server.h"

#include <fstream>
#include <gmock/gmock.h>

using namespace XFATesting;
using namespace testing;

namespace {

const std::filesystem::path folder = std::filesystem::absolute("resources/test-forms/images");

// A name that can't be opened gives an empty string and no error, so a missing picture shows only
// later, at the expectations.
std::string bytesOf(const char* name)
{
    return (std::ostringstream() << std::ifstream(folder / name).rdbuf()).str();
}

std::string base64Of(const char* name)
{
    return EncodeBase64(bytesOf(name)).c_str();
}

// Reports success whatever was read. The service keeps a clone, so a temporary will do as the
// argument.
struct FolderHandler : gfxImageHandler {
    xqString getName() const override { return "folder"_xq; }
    std::unique_ptr<gfxImageHandler> clone() const override
    {
        return std::make_unique<FolderHandler>();
    }
    bool loadImage(const xqString& name, xqStreamFile& file) override
    {
        file.writeBytes(bytesOf(name.c_str()));
        return true;
    }
};

// imageField() makes the field unbound unless the caller passes a binding. An empty one leaves the
// field to be bound by its name, as with "bound" below.
struct Images : pellumo::HostTest {
    static std::string imageField(const std::string& name, const std::string& attributes,
        const std::string& inside = {}, const std::string& binding = unbound)
    {
        return fieldOf(name,
            "<ui><imageEdit/></ui>" + binding + "<value><image " + attributes + ">" + inside
                + "</image></value>");
    }

    XFAImageService images{nullptr};
};

}

TEST_F(Images, HaveTheSizesThatAnotherProgramFinds)
{
    // The tolerance leaves room for resolutions stored as whole dots per metre, as PNG and BMP do.
    for (const char* name : {"sized.png", "sized.jpg", "sized.tif", "sized.bmp"}) {
        const Form form(imageField("a", {}, base64Of(name)));
        const XFANode node = &form.at("a");
        images.registerImage(node);
        EXPECT_NEAR(images.getImageWidth(node).toUnits(MeasureUnit::inch), 2, 0.01) << name;
        EXPECT_NEAR(images.getImageHeight(node).toUnits(MeasureUnit::inch), 0.5, 0.01) << name;
    }
}

TEST_F(Images, FollowTheirSources)
{
    const std::string picture = base64Of("lime.png");
    const Form form(imageField("bound", {}, {}, {}) + imageField("own", {}, picture)
            + imageField("bad", "transferEncoding='none'", "x") + imageField("broken", {}, "AAAA")
            + imageField("named", "href='lime.png'", "<?formServer normalizedFileName='a b.png'?>")
            + rowsOf(imageField("cell", {}, picture), "min='0' initial='1' max='-1'"),
        "<bound>" + picture + "</bound><Row/>");
    const auto at = [&](const char* name) { return XFANode(&form.at(name)); };
    images.setImageHandler(FolderHandler());
    // "bad" is left out, because its registration is what must fail further down.
    for (const char* name : {"bound", "own", "named", "broken", "Row.cell"})
        images.registerImage(at(name));
    EXPECT_EQ(images.getImageKey(at("bound")).text, images.getImageKey(at("$record.bound")).text);
    EXPECT_EQ(images.getCacheKey(at("$")), "");
    EXPECT_THAT(images.getCacheKey(at("own")).c_str(), StartsWith("2_8_"));
    // The cache key depends on the output settings: the same picture gets another one once both
    // colour flags are set.
    images.outputSettings.colourOutputA = images.outputSettings.colourOutputB = true;
    EXPECT_THAT(images.getCacheKey(at("own")).c_str(), StartsWith("3_8_"));
    EXPECT_EQ(images.getImageByCacheKey(images.getCacheKey(at("named")))->width, 3);

    xqString normalised;
    EXPECT_EQ(images.getImageHref(at("named"), &normalised), "lime.png");
    EXPECT_EQ(normalised, "a b.png");
    EXPECT_THAT(images.hrefImageNodes.list(), ElementsAre(at("named")));
    EXPECT_EQ(errorOf([&] { images.registerImage(at("bad")); }), XFAError::cannotLoadImage);
    // "broken" registers without complaint, since nothing is decoded by then. getImage() raises
    // the error, while the width answers with 0.
    EXPECT_EQ(errorOf([&] { images.getImage(at("broken")); }), XFAError::cannotLoadImage);
    EXPECT_EQ(images.getImageWidth(at("broken")), xqMeasurement());

    // The picture is shared with "own", and was never decoded for this one.
    form.type("bound", "");
    // Registering again with empty data takes the picture from "bound" alone; "own" has the same
    // content and must keep it.
    images.registerImage(at("bound"));
    EXPECT_FALSE(images.hasImage(at("bound")) || images.getImage(at("bound")));
    EXPECT_TRUE(images.hasImage(at("own")) && images.getImage(at("own")));

    // Each round drops a row and makes another, which may get the old one's address. Keys are
    // found by address, so a stale entry would make the new cell look registered; many rounds make
    // such a reuse likely.
    for (int round = 0; round < 20; ++round) {
        form.rows().removeInstance(0);
        images.clearNodeLists();
        form.rows().insertInstance(0, false);
        ASSERT_FALSE(images.isRegistered(at("Row.cell")));
        images.registerImage(at("Row.cell"));
    }
}

TEST_F(Images, NeverComeFromTheMachinesFiles)
{
    const std::string path = folder.string();
    // The folder is given both as base and as uri, and both fields name a picture that exists
    // there, so the errors below don't come from a missing file.
    const Form form(
        imageField("a", "href='lime.png'") + imageField("b", "href='file://" + path + "/lime.png'"),
        {},
        {{}, {}, "3.6",
            "<config><present><common><template><base>" + path + "</base><uri>" + path
                + "/form.xdp</uri></template></common></present></config>"});
    const XFAHrefService locations(&form.at("$config.present.common"));
    EXPECT_EQ(locations.base.view(), path);
    EXPECT_THAT(locations.uri.c_str(), AllOf(HasSubstr("images"), Not(HasSubstr("form.xdp"))));
    XFAImageService service(locations.common);
    for (const char* name : {"a", "b"}) {
        // Registration takes the reference as it is; the error comes when the picture is asked
        // for.
        service.registerImage(&form.at(name));
        EXPECT_EQ(errorOf([&] { service.getImage(&form.at(name)); }), XFAError::cannotLoadImage);
    }
    // Both readers answer with nothing instead of raising, so the two joined are empty.
    EXPECT_EQ(service.readImageBytes(xqString(path + "/lime.png"))
            + service.readImageText("lime.png").c_str(),
        "");
}

TEST_F(XFAScriptTest, AnImageComesFromAnAddressOnlyWithLeave)
{
    const pellumo::WebServer server;
    server.write("lime.png", bytesOf("lime.png"));
    // The refusal comes first, because the server's count runs on: 0 requests after the first
    // round, 1 after the second.
    for (const bool hasLeave : {false, true}) {
        // Button 1 grants the access and 2 refuses it. Both rounds ask, hence the two alerts at
        // the end.
        button = hasLeave ? 1 : 2;
        openXFA(Images::imageField("a", "href='" + server.url("/file/lime.png") + "'"));
        const piProtocol::ActingFor actingFor(GetHostProtocol(), document);
        XFAImageService images(nullptr);
        images.registerImage(&form->at("a"));
        EXPECT_EQ(images.getImageWidth(&form->at("a")) > xqMeasurement(), hasLeave);
        EXPECT_EQ(server.requestCount(), hasLeave ? 1 : 0);
    }
    EXPECT_EQ(alerts.size(), 2U);
}

TEST_F(Images, TurnGrayOnWhitePaper)
{
    images.outputSettings.grayPolarity = true;
    for (const auto& [name, gray] :
        {std::tuple{"lime.png", 150}, {"blue.png", 28}, {"shade.png", 127}}) {
        const Form form(imageField("a", {}, base64Of(name)));
        images.registerImage(&form.at("a"));
        const auto image = images.getImage(&form.at("a"));
        EXPECT_TRUE(images.convertToDeviceGray(*image, "a"));
        EXPECT_THAT(image->pixels, AllOf(SizeIs(6), Each(gray))) << name;
        // With the polarity turned round the gray is inverted: 150 becomes 255 - 150 = 105.
        images.outputSettings.grayPolarity = false;
        images.adaptImageToDevice(*image, "a");
        EXPECT_EQ(image->pixels[0], 255 - gray);
        images.outputSettings.grayPolarity = true;

        images.outputSettings.colourOutputA = images.outputSettings.colourOutputB = true;
        // A device with colour leaves the picture alone. The flags are set back afterwards, or the
        // next picture wouldn't be turned to gray.
        EXPECT_FALSE(images.convertToDeviceGray(*images.getImage(&form.at("a")), "a"));
        images.outputSettings.colourOutputA = images.outputSettings.colourOutputB = false;
    }
}

TEST_F(Images, RichMediaAreDescribedByTheirSettingsAndAssets)
{
    const Form form(fieldOf("a")
        + fieldOf("film",
            std::string("<ui><exObject archive='z.swf' classId='") + xfaSWFPlayerClassId + R"('>
        <integer name='maxWidth'>99</integer><text name='hAlign'>left</text><text name='vAlign'>far</text>
        <float name='speed'>0.5</float><boolean name='transparent'>1</boolean><image name='x'>AAAA</image>
        <extras><extras name='assets'><exData href='sound' contentType='audio/mpeg'/>
        <exData name='b' contentType='video/mp4'>aGk=</exData><exData href='a'/></extras></extras>
        </exObject></ui>)"));
    const XFANode film = &form.at("film");
    EXPECT_FALSE(images.getRichMediaDescription(&form.at("a")));
    // Without a handler this notes three nodes: the object for its archive, and the two assets
    // with an href. The second call adds none. The film gets registered because in this pass an
    // image child of whatever name counts as a poster.
    images.prepareRichMediaPoster(film);
    images.prepareRichMediaPoster(film);
    EXPECT_TRUE(images.isRegistered(film));
    EXPECT_THAT(images.pendingRichMediaNodes.list(), SizeIs(3));

    images.setImageHandler(FolderHandler());
    const auto media = images.getRichMediaDescription(film);
    const auto assetsOf = [](const xqExObjSwfData& media) {
        std::string assets;
        for (const auto& asset : media.resources)
            assets += asset.name.c_str() + ("=" + asset.bytes) + (asset.isMain ? "! " : " ");
        return assets;
    };
    using Media = xqExObjSwfData;
    // Sorted by name, but z.swf keeps its mark as the main one, since it was added first.
    EXPECT_EQ(assetsOf(*media), "a= b=hi sound= z.swf=! ");
    // "left" is no known word, so hAlign keeps its default. The image is named x and not poster,
    // so hasPoster stays false, and the video comes after the audio and decides the kind.
    EXPECT_THAT(std::tie(media->maxWidth, media->hAlign, media->vAlign, media->speed,
                    media->transparent, media->hasPoster, media->mediaKind),
        FieldsAre(99, Media::Align::far, Media::Align::far, 0.5, true, false, Media::Kind::video));
    Media outline;
    images.collectRichMedia(film, outline, XFAImageService::MediaPass::description);
    // The embedded b appears as a nameless entry and ends the walk, so a, which stands after it,
    // is absent.
    EXPECT_EQ(assetsOf(outline), "= sound= z.swf=! ");
}

TEST(ImagePlacement, ScalesAlignsAndTurns)
{
    using enum XFAAspect;
    // A picture of 200 by 100 goes into 100 by 100. With none each side is scaled by itself,
    // 100/200 and 100/100; fit takes the smaller for both, height the vertical one for both, and
    // actual gives 72/288 and 72/144.
    for (const auto& [aspect, x, y] :
        {std::tuple{none, 0.5, 1.0}, {fit, 0.5, 0.5}, {height, 1, 1}, {actual, 0.25, 0.5}})
        EXPECT_THAT(
            computeAspectScale({200, 100}, aspect, {100, 100}, {288, 144}), FieldsAre(x, y));
    // At half size the picture is 150 by 50. Half the free height is (100 - 50) / 2 = 25; the
    // width has nothing free, and its offset is 0 and not -25.
    EXPECT_THAT(computeAlignmentOffset(
                    {300, 100}, XFAHAlign::center, XFAVAlign::middle, {0.5, 0.5}, {100, 100}),
        FieldsAre(0, 25));
    EXPECT_THAT(computeRotatedExtent({0, 0, 100, 50}, 90, {1, 1}), FieldsAre(0, -100, 50, 100));
    // Half of 101 is 50.5, which becomes 51.
    EXPECT_THAT(computeRotatedExtent({0, 0, 101, 50}, 0, {0.5, 0.5}), FieldsAre(0, 0, 51, 25));
    // A width beyond the 32-bit range stops at the greatest value instead of overflowing.
    EXPECT_EQ(computeRotatedExtent({0, 0, 100, 50}, 45, {1e30, 1e300}).width, INT32_MAX);
}
