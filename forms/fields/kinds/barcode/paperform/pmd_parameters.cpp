/*
 * Gathers the encoder's parameters as named values from either source, a widget's PMD dictionary
 * or an XFABarcodeParams record, and reads the caption back out of them. Dictionary entries are
 * added one by one through a host callback that gets the set as its untyped last argument.
 */
#include "forms/engine/barcodes/encoders/symbol_encoder.h"
#include "forms/fields/kinds/barcode/paperform/pmd_barcode.h"
#include "forms/host/tables/host_callback.h"
#include "forms/host/values/text.h"
#include "forms/util/pdf/pdf_objects.h"
#include "pellumo/api/pelu_support.h"

namespace {

bool addParameter(CosObj key, CosObj value, void* parameters)
{
    const auto set = [&](PMPGenParamSet::Value parameter) {
        static_cast<PMPGenParamSet*>(parameters)
            ->add(Core.getAtomString(Cos.getNameAtom(key)), std::move(parameter));
    };
    switch (Cos.getObjectType(value)) {
    case CosKind::integer:
        set(static_cast<std::uint32_t>(Cos.getInteger(value)));
        break;
    case CosKind::fixed:
        set(double{PeluSupport.fixedToFloat(Cos.getFixed(value))});
        break;
    case CosKind::boolean:
        set(std::int32_t{Cos.getBoolean(value)});
        break;
    case CosKind::name:
        set(std::string{Core.getAtomString(Cos.getNameAtom(value))});
        break;
    case CosKind::string: {
        std::int32_t length = 0;
        const char* bytes = Cos.getStringBytes(value, &length);
        set(std::string(bytes, length));
        break;
    }
    // Arrays, dictionaries and other kinds are left out without an error, and returning true goes
    // on to the next entry.
    default:
        break;
    }
    return true;
}

}

PMPGenParamSet PMDBarcode::readDictParameters(CosObj annotation)
{
    CosObj description = Cos.getDictEntry(annotation, "PMD"_atom);
    if (!IsDict(description))
        throw PaperMetaData::Exception{PaperMetaData::Exception::noPMD};
    PMPGenParamSet parameters;
    Cos.enumerateEntries(description, hostCallback<addParameter>(), &parameters);
    // Set after the entries are read, so a Type in the dictionary doesn't count.
    parameters.set("Type", std::string{"PaperMetaData"});
    return parameters;
}

void PMDBarcode::addDescriptionParameters(
    const XFABarcodeParams& params, PMPGenParamSet& parameters)
{
    const auto toInches = [](Fixed points) { return points / (72.0 * fixedOne); };
    const CAS::Text caption = CAS::Text::fromTextHandle(params.caption.handle());
    // A caption gets its band only when the box is higher than 6 points. A box of 78 asks the
    // encoder for (78 - 6) / 72 = 1 inch; one of 6 keeps its whole height.
    const Fixed band = !caption.isEmpty() && params.height > captionBand ? captionBand : 0;
    parameters.set("Symbology",
        CAS::Text::fromTextHandle(params.type.handle())
            .getBytesCopy(CAS::TextFormat::userInterface));
    parameters.set("Version", std::uint32_t{1});
    parameters.set("Caption", caption.getBytesCopy(CAS::TextFormat::pdf));
    parameters.set("Width", toInches(params.width));
    parameters.set("Height", toInches(params.height - band));
    parameters.set("Resolution", 300.0);
}

CAS::Text PMDBarcode::getCaption(const PMPGenParamSet& parameters)
{
    CAS::Text caption;
    // A missing entry and one that isn't a string both give null here, and so an empty caption.
    if (const auto* bytes = std::get_if<std::string>(parameters.find("Caption")))
        caption.setFromBytesEx(*bytes, CAS::TextFormat::pdf);
    return caption;
}
