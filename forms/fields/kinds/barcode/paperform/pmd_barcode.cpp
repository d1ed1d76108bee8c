/*
 * Turns a barcode's value into a drawn symbol, or into a gray box when a step fails. A widget's
 * parameters come from its PMD dictionary and a layout's from XFABarcodeParams; both end in a
 * Picture, the encoded symbol with its size in points, which is packed into an image and written
 * through a ContentWriter. Steps report trouble by throwing, and failureOf is where that stops and
 * becomes a message for the person. getEncodingError goes as far as the Picture and no further, so
 * it writes nothing.
 */
#include "forms/fields/kinds/barcode/paperform/pmd_barcode.h"

#include "forms/engine/barcodes/encoders/data_preparation.h"
#include "forms/engine/barcodes/encoders/symbol_encoder.h"
#include "forms/engine/base/at_end.h"
#include "forms/fields/appearance/content/content_writer.h"
#include "forms/fields/appearance/content/geometry.h"
#include "forms/fields/appearance/fonts/default_resources.h"
#include "forms/fields/base/field.h"
#include "forms/fields/kinds/barcode/paperform/image_flate.h"
#include "forms/fields/tree/field_tree.h"
#include "forms/host/resources/ui_strings.h"
#include "forms/host/tables/host_calls.h"
#include "forms/util/pdf/pdf_objects.h"
#include "pellumo/api/pd_model.h"
#include "pellumo/api/pelu_support.h"
#include "pellumo/api/pmp_interface.h"

#include <optional>

namespace {

// What made the steps fail, in words for the person; nothing when they succeeded.
template <class Steps> std::optional<UIStringId> failureOf(Steps steps)
{
    // A host error makes tryHost return nonzero. That, a code without a message of its own and an
    // unknown exception all end at the general message below, so nothing the steps throw reaches
    // the caller.
    try {
        if (tryHost(steps) == 0)
            return std::nullopt;
    } catch (const PaperMetaData::Exception& error) {
        if (error.code == PaperMetaData::Exception::noEncoder)
            return IDS_ERLBL_MISSENCODER;
        if (error.code == PaperMetaData::Exception::tooMuchData)
            return IDS_ERLBL_TOOMUCHDATA;
    } catch (const PaperMetaPluginException& error) {
        if (error.code == pmpTooMuchData)
            return IDS_ERLBL_TOOMUCHDATA;
        if (error.code == pmpImageTooSmall)
            return IDS_ERLBL_IMAGETOOSMALL;
    } catch (const DataPrepCommon::Exception& error) {
        if (error.code == DataPrepCommon::Exception::cannotEncrypt)
            return IDS_VUV_18457;
    } catch (...) {
    }
    return IDS_ERLBL_RENDERERR;
}

CAS::Text describe(std::optional<UIStringId> failure)
{
    return failure ? MakeUIStringText(*failure) : CAS::Text{};
}

// A symbol that can be drawn. Its caption takes a band at the bottom of its box.
struct Picture {
    Picture(const PMPGenParamSet& parameters, std::string_view data)
        : symbol(EncodeSymbol(parameters, data))
        , caption(PMDBarcode::getCaption(parameters))
        , width(BarcodeDotsToPoints(symbol.width, parameters.getNumber("Resolution", 0)))
        , height(BarcodeDotsToPoints(symbol.height, parameters.getNumber("Resolution", 0)))
        , band(caption.isEmpty() ? 0 : PMDBarcode::captionBand)
    {
        // A size can round to zero in fixed point even when there are bits, and an image of no
        // width or height can't be shown.
        if (symbol.bits.empty() || width <= 0 || height <= 0)
            throw PaperMetaData::Exception{PaperMetaData::Exception::emptySymbol};
        if (height <= band)
            throw PaperMetaPluginException{pmpImageTooSmall};
    }

    // The constructor relies on this order: width and height are worked out from symbol, and band
    // from caption.
    EncodedSymbol symbol;
    CAS::Text caption;
    Fixed width;
    Fixed height;
    Fixed band;
};

Picture encodeWidget(PDAnnot annotation, HostText value, int rotation)
{
    const CosObj widget = PDModel.getAnnotCosObj(annotation);
    PMPGenParamSet parameters = PMDBarcode::readDictParameters(widget);
    // On a widget turned by 90 or 270 degrees the symbol is made for the swapped sides: 2 by 1
    // inches becomes 1 by 2.
    if (rotation % 180 != 0) {
        const double width = parameters.requireNumber("Width");
        parameters.set("Width", parameters.requireNumber("Height"));
        parameters.set("Height", width);
    }
    const CPDField* field = GetFieldFromAnnot(annotation);
    return {parameters, PrepareWidgetData(widget, field ? field->getDict() : widget, value)};
}

CosObj newImage(CosDoc document, Atom name, const EncodedSymbol& symbol)
{
    // Lines are padded to whole bytes: 87 dots take (87 + 7) / 8 = 11.
    const std::string packed = DeflateSymbolImage(symbol.bits, (symbol.width + 7) / 8);
    const ByteStream source = PeluSupport.openMemoryReadStream(packed.data(), packed.size());
    // Closes the stream before packed, whose bytes it was opened on, is destroyed, also when a
    // call below throws.
    const AtEnd close([&] { PeluSupport.closeStream(source); });
    const CosObj image = Cos.newStream(document, true, source, 0, false, Cos.getNullObject(),
        Cos.getNullObject(), std::ssize(packed));
    Cos.insertArrayItem(GetOrCreateArrayEntry(image, "Filter"_atom), 0,
        Cos.newName(document, false, "FlateDecode"_atom));
    const auto putName = [&](Atom key, Atom value) {
        Cos.putDictEntry(image, key, Cos.newName(document, false, value));
    };
    const auto putInteger = [&](Atom key, std::int32_t value) {
        Cos.putDictEntry(image, key, Cos.newInteger(document, false, value));
    };
    putName("Type"_atom, "XObject"_atom);
    putName("Subtype"_atom, "Image"_atom);
    putName("Name"_atom, name);
    putInteger("Width"_atom, symbol.width);
    putInteger("Height"_atom, symbol.height);
    putName("ColorSpace"_atom, "DeviceGray"_atom);
    putInteger("BitsPerComponent"_atom, symbol.bitsPerComponent);
    return image;
}

Atom nextImageName()
{
    // Each name is an atom for good, and there are only so many of those.
    constexpr std::uint32_t mostNames = 1000;
    // Names run from PmdIm0 to PmdIm999 and then start again, so a name marks an image only among
    // the last thousand made.
    static std::uint32_t counter = 0;
    return Core.atomFromString(("PmdIm" + std::to_string(counter++ % mostNames)).c_str());
}

void writeSymbolImage(CosDoc document, ContentWriter& writer, const Picture& picture)
{
    const Atom name = nextImageName();
    const CosObj image = newImage(document, name, picture.symbol);
    writer.saveState();
    // An image fills the unit square, so the matrix gives it its size and lifts it above the band:
    // 72 points with a band of 6 become 66 at height 6.
    writer.concatMatrix({picture.width, 0, 0, picture.height - picture.band, 0, picture.band});
    writer.addXObject(name, Atom::none, image);
    writer.drawXObject(name);
    Cos.releaseObject(image); // it goes with the appearance
    writer.restoreState();

    if (picture.band) {
        constexpr int centred = 1;
        const CosObj font = GetOrAddDRFont(GetZazoFormDefaultResources(document), "Helv"_atom);
        writer.beginText();
        writer.moveText(0, 0);
        writer.addFont("Helv"_atom, Atom::none, font);
        writer.drawFittedText(FormString::fromText(picture.caption.handle()), font,
            {0, picture.band, picture.width, fixedOne}, centred, false, fixedFromInt(4),
            fixedFromInt(144));
        writer.endText();
    }
    // The writer's box becomes the size of the symbol with its caption; a caller that needs the
    // old one has to keep it.
    writer.setBBox({0, picture.height, picture.width, 0});
}

// addDescriptionParameters sets Caption even when it is empty; this leaves the entry out
// altogether for the encoder.
PMPGenParamSet withoutCaption(const PMPGenParamSet& parameters)
{
    PMPGenParamSet others;
    for (const auto& [name, value] : parameters.parameters())
        if (name != "Caption")
            others.add(name, value);
    return others;
}

// Where the form's pages show it while they are drawn from the layout.
void writePlacedSymbol(
    CosDoc document, ContentWriter& writer, const Picture& picture, const TextEditAttrs& place)
{
    const FixedRect box = writer.getBBox();
    // A symbol larger than the box gets no negative shift and starts at the left or bottom edge.
    const Fixed across = std::max(widthOf(box) - picture.width, 0);
    const Fixed up = std::max(heightOf(box) - picture.height, 0);
    using enum TextEditAttrs::HorizontalAlign;
    writer.saveState();
    writer.concatMatrix({fixedOne, 0, 0, fixedOne,
        place.hAlign == right        ? across
            : place.hAlign == centre ? across / 2
                                     : 0,
        place.vAlign == TextEditAttrs::top          ? up
            : place.vAlign == TextEditAttrs::middle ? up / 2
                                                    : 0});
    writeSymbolImage(document, writer, picture);
    writer.restoreState();
    writer.setBBox(box);
}

void drawFallbackBox(ContentWriter& writer)
{
    writer.saveState();
    writer.rectangle(writer.getBBox());
    // Multiplied first, as fixed numbers are integers and 3 / 4 alone would be 0.
    writer.setFillGray(fixedOne * 3 / 4);
    writer.fill();
    writer.restoreState();
}

}

Fixed BarcodeDotsToPoints(std::uint32_t dots, double resolution)
{
    constexpr double usualResolution = 300;
    // 87 dots at 300 an inch are 87 * 72 / 300 = 20.88 points. The comparison also sends a
    // negative resolution or NaN to the usual one.
    return PeluSupport.floatToFixed(dots * 72.0 / (resolution > 0 ? resolution : usualResolution));
}

void PMDBarcode::drawIntoAppearance(CosDoc document, ContentWriter& writer,
    const XFABarcodeParams& params, const PMPGenParamSet* options, const TextEditAttrs* place)
{
    // Operators written before a failure are taken back, so the gray box doesn't follow half a
    // symbol.
    const std::string before = writer.getContent();
    const auto failure = failureOf([&] {
        PMPGenParamSet parameters = options ? *options : PMPGenParamSet{};
        addDescriptionParameters(params, parameters);
        const bool compress
            = CAS::Text::fromTextHandle(params.dataPrep.handle()).utf8() == "flateCompress";
        RawMemKeyMaster certificate{{params.certificate, params.certificateLength}};
        // An empty certificate means no encryption, told by a null key; any other goes on to the
        // preparation, and if that throws, the gray box is drawn.
        KeyMaster* key = certificate.getKey().empty() ? nullptr : &certificate;
        const std::string data = params.encodedData
            ? PrepareBarcodeData({params.encodedData, params.encodedLength}, compress, key)
            : PrepareBarcodeText(params.data.handle(), compress, key);
        // A symbol with a caption fills the box even when a place is given.
        if (place && getCaption(parameters).isEmpty())
            writePlacedSymbol(document, writer, {withoutCaption(parameters), data}, *place);
        else
            writeSymbolImage(document, writer, {parameters, data});
    });
    if (failure) {
        writer.setContent(before);
        drawFallbackBox(writer);
    }
}

CosObj PMDBarcode::renderWidgetAppearance(
    PDAnnot annotation, HostText value, int rotation, CAS::Text* error)
{
    const CosDoc document = Cos.getObjectDoc(PDModel.getAnnotCosObj(annotation));
    CosObj appearance = nullptr;
    const auto failure = failureOf([&] {
        // The writer lives within the steps, so what it held at a failure is dropped and the gray
        // box starts from an empty one.
        ContentWriter writer;
        writeSymbolImage(document, writer, encodeWidget(annotation, value, rotation));
        appearance = writer.makeFormXObject(document, rotation);
    });
    if (error)
        *error = describe(failure);
    if (!failure)
        return appearance;

    const FixedRect rect = PDModel.getAnnotRect(annotation);
    ContentWriter writer;
    writer.setBBox({0, heightOf(rect), widthOf(rect), 0});
    drawFallbackBox(writer);
    return writer.makeFormXObject(document, 0);
}

CAS::Text PMDBarcode::getEncodingError(PDAnnot annotation, HostText value, int rotation)
{
    // Fails like the drawing as far as encoding goes; trouble while the image is written shows
    // only in renderWidgetAppearance.
    return describe(failureOf([&] { encodeWidget(annotation, value, rotation); }));
}
