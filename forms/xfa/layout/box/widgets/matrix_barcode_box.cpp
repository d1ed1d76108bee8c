/*
 * Encodes a field's text as a two-dimensional symbol and makes the box large enough for it.
 * Preparing collects the parameters, encodes the data, and leaves the picture with the image
 * service and its size in symbol_. Placing uses that size alone, so a symbol that couldn't be made
 * leaves the box as the form states it.
 */
#include "forms/xfa/layout/box/widgets/matrix_barcode_box.h"

#include "forms/engine/barcodes/encoders/data_preparation.h"
#include "forms/engine/base/base64.h"
#include "forms/xfa/dom/queries/node_paths.h"
#include "forms/xfa/layout/environment/layout_env.h"
#include "forms/xfa/layout/images/image_service.h"
#include "forms/xfa/template/barcodes/barcode_attributes.h"
#include "forms/xfa/template/content/value.h"

#include <algorithm>

namespace {

// Each line ends with a single carriage return.
std::string normaliseLineEnds(std::string_view text)
{
    std::string normal;
    for (std::size_t i = 0; i < text.size(); ++i) {
        // In a pair the carriage return is skipped and the line feed then becomes one, so
        // a\r\nb\nc ends as a\rb\rc.
        if (text[i] == '\r' && i + 1 < text.size() && text[i + 1] == '\n')
            ++i;
        normal += text[i] == '\n' ? '\r' : text[i];
    }
    return normal;
}

PMPGenParamSet parametersOf(XFANodeImpl& field, XFANodeImpl& barcode, const XFAInsets& margin)
{
    const auto inchesOf = [](XFANodeImpl& node, XFATag tag) {
        return node.getMeasurement(tag).toUnits(MeasureUnit::point) / 72;
    };
    const auto roomOf = [&](XFATag side, const xqMeasurement& taken) {
        // Converts what the margins leave to inches: 144 points less margins of 36 give 1.5.
        // Margins larger than the side give 0, not a negative room.
        return std::max(0.0, inchesOf(field, side) - taken.toUnits(MeasureUnit::point) / 72);
    };
    PMPGenParamSet parameters = CollectXFABarcodeParameters(barcode);
    parameters.set("Symbology", std::string(GetXFASymbology(barcode).view()));
    parameters.set("Version", std::int32_t{1});
    parameters.set("Width", roomOf(XFATag::w, margin.getWidth()));
    parameters.set("Height", roomOf(XFATag::h, margin.getHeight()));
    // The grammar's own are those of a linear barcode: the encoder knows better.
    for (const auto& [name, tag] : {std::pair{"moduleWidth", XFATag::moduleWidth},
             std::pair{"moduleHeight", XFATag::moduleHeight}})
        parameters.set(name, barcode.isPropertySpecified(tag) ? inchesOf(barcode, tag) : 0.0);
    parameters.set("Resolution", 300.0);
    return parameters;
}

}

void XFABoxModelPMDBarcodeImpl::resetLayout()
{
    // With a width of zero growToSymbol() returns at once, so no old symbol can enlarge the box
    // before the next prepare().
    symbol_ = {};
    XFABoxModelSymbolImpl::resetLayout();
}

void XFABoxModelPMDBarcodeImpl::prepare()
{
    // The base notes the stated size here, which later tells how much room the caption may have.
    XFABoxModelSymbolImpl::prepare();
    XFANodeImpl* widget = PeekXFAWidget(*getFormNode());
    if (!widget || widget->getTag() != XFATag::barcode)
        return;
    XFAImageService* images = env_.getImageService();
    // The earlier picture and its size go before encoding, because encode() has several early
    // returns that would otherwise leave them beside a new failure.
    if (images && images->isRegistered(getFormNode()))
        images->removeImage(getFormNode());
    symbol_ = {};
    status_ = encode(*widget);
}

// Data that the form wants encrypted for somebody can't be, and so stay off the paper.
xqBcPMD::Result XFABoxModelPMDBarcodeImpl::encode(XFANodeImpl& barcode)
{
    XFANodeImpl& field = *getFormNode();
    auto* value = castObject<XFAContentImpl>(PeekXFAValueContent(field));
    xqString text = value ? value->getValue() : xqString();
    if (text.isEmpty())
        return xqBcPMD::failed;
    if (!field.hasCompatibilityFlag(XFACompatibilityFlag::barcodeDataNormalization))
        text = xqString(normaliseLineEnds(text.view()));

    // The form holds the certificate as Base64 text. Where it is empty, a null key goes to the
    // preparation below.
    const std::string certificate
        = DecodeBase64(PeekXFAText(&barcode, {XFATag::encrypt, XFATag::certificate}));
    RawMemKeyMaster key{certificate};
    const PMPGenParamSet parameters = parametersOf(field, barcode, settings().margin);
    // A parameter that is absent, or isn't a string, gives null here, and the data aren't
    // compressed.
    const auto* preparation = std::get_if<std::string>(parameters.find("dataPrep"));
    std::string data;
    try {
        data = PrepareBarcodeData(text.toEncodedArrayByName(barcode.getText(XFATag::charEncoding)),
            preparation && *preparation == "flateCompress", certificate.empty() ? nullptr : &key);
    } catch (const DataPrepCommon::Exception&) {
        return xqBcPMD::failed;
    }
    xqBcPMD encoder(parameters, std::move(data));
    const xqBcPMD::Result result = encoder.generate();
    if (result != xqBcPMD::generated)
        return result;
    // Set after success alone, so the box grows for a symbol that exists. Without an image service
    // the size is still kept, though no picture is registered.
    symbol_ = {GetXFABoxLength(encoder.getWidth()), GetXFABoxLength(encoder.getHeight())};
    if (XFAImageService* images = env_.getImageService())
        images->registerImageData(&field, encoder.getImage(), xqGfxImageSource::Encoding::base64);
    return result;
}

void XFABoxModelPMDBarcodeImpl::place()
{
    // Caption and content get their places at the present size first. They stay so if there is no
    // symbol; otherwise growToSymbol() enlarges the box and places them again.
    placeBesideCaption();
    growToSymbol(symbol_);
}
