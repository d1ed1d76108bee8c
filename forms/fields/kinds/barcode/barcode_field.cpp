/*
 * Keeps the DataPrep and Encrypt entries, which a barcode field has beyond those of a text field,
 * and makes the data of its symbol from them and the value. Properties, copying and removal run
 * the text field's part first and then treat these two entries. The getters read the dictionary at
 * each call, so what a setter wrote counts from the next prepareData on.
 */
#include "forms/fields/kinds/barcode/barcode_field.h"

#include "forms/engine/barcodes/encoders/data_preparation.h"
#include "forms/fields/above/xfa_form.h"
#include "forms/fields/appearance/inherited_entries.h"
#include "forms/fields/support/doc_flags_guard.h"
#include "forms/fields/tree/field_types.h"
#include "forms/host/values/stream_data.h"
#include "forms/util/pdf/pdf_objects.h"
#include "forms/util/values/cagg.h"
#include "pellumo/api/pelu_support.h"

std::unique_ptr<CPDField> NewBarcodeField(
    CPDFieldTree& tree, CosObj dictionary, const FormString& fullName)
{
    return std::make_unique<CBarcodeField>(tree, dictionary, fullName);
}

Atom CBarcodeField::getType() const
{
    return "Barcode"_atom;
}

void CBarcodeField::createWidget(PDAnnot annotation, std::uint32_t index)
{
    widgets_[index] = std::make_unique<CBarcodeWidget>(*this, annotation, index);
}

void CBarcodeField::getProperties(CAgg& properties)
{
    CTextField::getProperties(properties);
    if (HasXFAForm(getDocument()))
        return;
    // Copying Encrypt makes new objects in a document that is only being read, so the guard has to
    // live until the method returns.
    const DocFlagsGuard copiesDoNotCount{getDocument()};
    if (const std::int32_t mode = getDataPrep(); mode != noDataPrep)
        properties.getEntry("DataPrep"_atom) = mode;
    if (CosObj encryption = readEntry("Encrypt"_atom); !IsNull(encryption))
        properties.getEntry("Encrypt"_atom)
            = Cos.copyObject(encryption, Cos.getObjectDoc(encryption), false);
}

CPDField* CBarcodeField::setProperties(const CAgg& properties, PDAnnot widget)
{
    const FieldGuard guard{*this};
    CPDField* field = CTextField::setProperties(properties, widget);
    // The base call may have ended this field or put another in its place. The guard is asked
    // first, as nothing of this object may be touched once it is gone.
    if (!guard || field != this || HasXFAForm(getDocument()))
        return field;
    CosDoc document = Cos.getObjectDoc(getDict());
    for (const Atom key : {"DataPrep"_atom, "Encrypt"_atom}) {
        const CAgg* value = properties.find(key);
        // A key that the properties lack is set to null, which in PDF is the same as having no
        // entry. So getProperties may leave out what isn't there, and a round trip keeps it
        // absent.
        Cos.putDictEntry(getDict(), key,
            value ? Cos.copyObject(CAgg{*value}.asCosObj(document), document, false)
                  : Cos.getNullObject());
    }
    return this;
}

void CBarcodeField::copyKeysTo(CosObj destination, bool move, bool withName)
{
    CTextField::copyKeysTo(destination, move, withName);
    CopyDictEntry(getDict(), "DataPrep"_atom, destination, move);
    CopyDictEntry(getDict(), "Encrypt"_atom, destination, move);
}

void CBarcodeField::removeKeys(bool withName)
{
    CTextField::removeKeys(withName);
    Cos.removeDictEntry(getDict(), "DataPrep"_atom);
    Cos.removeDictEntry(getDict(), "Encrypt"_atom);
}

// What the symbol is made of

std::int32_t CBarcodeField::getDataPrep()
{
    // An entry of another type than integer counts as none.
    const auto mode = GetDictValueOfType(getDict(), "DataPrep"_atom, CosKind::integer);
    return mode ? Cos.getInteger(*mode) : noDataPrep;
}

void CBarcodeField::setDataPrep(std::int32_t mode)
{
    // Setting the mode that already holds leaves the dictionary untouched. Setting noDataPrep over
    // another mode stores -1, which getDataPrep can't tell from a missing entry.
    if (mode != getDataPrep())
        Cos.putDictEntry(
            getDict(), "DataPrep"_atom, Cos.newInteger(Cos.getObjectDoc(getDict()), false, mode));
}

std::string CBarcodeField::getCertificate()
{
    const auto certificate = FindBarcodeCertificate(getDict());
    return certificate ? ReadStreamData(*certificate) : std::string{};
}

void CBarcodeField::setCertificate(std::string_view certificate)
{
    // The stream reads from the caller's bytes and has to stay open until newStream has returned;
    // the destructor closes it on every way out, an exception included.
    struct Source {
        ByteStream stream;
        ~Source() { PeluSupport.closeStream(stream); }
    } const source{PeluSupport.openMemoryReadStream(certificate.data(), certificate.size())};
    Cos.putDictEntry(GetOrCreateDictEntry(getDict(), "Encrypt"_atom), "Certificate"_atom,
        Cos.newStream(Cos.getObjectDoc(getDict()), true, source.stream, 0, false,
            Cos.getNullObject(), Cos.getNullObject(), -1));
}

void CBarcodeField::removeCertificate()
{
    Cos.removeDictEntry(getDict(), "Encrypt"_atom); // other fields may share what it refers to
}

std::string CBarcodeField::prepareData(CosObj widget)
{
    // Without a widget the field's dictionary takes both places, so only the field's own entries
    // count.
    return PrepareWidgetData(widget ? widget : getDict(), getDict(),
        CAS::Text::fromCosObject(getEntry("V"_atom)).handle());
}
