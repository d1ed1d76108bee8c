/*
 * Keeps the settings that new barcode fields start with, in two preferences. One holds the
 * compression and a text made of the symbology's name, a tab and the serialized parameters;
 * reading splits that text again and falls back to defaults by language when it cannot. The other
 * holds the encoding mode, from which a new field's calculate script is built over the document's
 * other fields. Setting that script also updates the viewer version recorded for the field.
 */
#include "forms/tools/dialogs/properties/barcode/barcode_defaults.h"

#include "forms/engine/base/at_end.h"
#include "forms/fields/above/scripts.h"
#include "forms/fields/base/script_record.h"
#include "forms/fields/kinds/barcode/barcode_field.h"
#include "forms/fields/kinds/barcode/paramsets/symbology_dispatcher.h"
#include "forms/fields/support/type_defaults.h"
#include "forms/fields/tree/field_tree.h"
#include "forms/host/resources/ui_language.h"
#include "forms/host/tables/atoms.h"
#include "forms/host/tables/host_callback.h"
#include "forms/tools/dialogs/properties/barcode/value_script.h"
#include "pellumo/api/as_extra.h"
#include "pellumo/api/pd_model.h"
#include "pellumo/api/pelu_support.h"

namespace {

std::string serialize(const CAS::Cab& cabinet)
{
    // Returning the full count tells the stream that all bytes were taken.
    constexpr auto append = [](const void* bytes, std::uint32_t count, void* text) {
        static_cast<std::string*>(text)->append(static_cast<const char*>(bytes), count);
        return count;
    };
    std::string text;
    {
        // The stream writes into text through a pointer, so the inner block closes it before text
        // is returned.
        const ByteStream stream = PeluSupport.newWriteProcsStream(hostCallback<append>(), &text);
        const AtEnd closed{[&] { PeluSupport.closeStream(stream); }};
        ASExtra.writeCabToStream(cabinet.handle(), stream);
    }
    return text;
}

// No cabinet when the text is none.
CAS::Cab deserialize(std::string_view text)
{
    const ByteStream stream
        = PeluSupport.openMemoryReadStream(text.data(), static_cast<std::uint32_t>(text.size()));
    CAS::Cab cabinet;
    // An error while reading is swallowed here, which leaves the cabinet without a handle and
    // still lets the stream be closed.
    tryHost([&] { cabinet = CAS::Cab::own(ASExtra.readCabFromStream(stream)); });
    PeluSupport.closeStream(stream);
    return cabinet;
}

CAS::Text pathOf(PDDoc document)
{
    CAS::Path path;
    if (const HostFile file = PDModel.getDocFile(document))
        path.fromFile(file);
    return path.getNameAsText(CAS::PathName::deviceIndependentString);
}

}

BarcodeOptions ReadBarcodeOptions(CBarcodeWidget& widget)
{
    // The cast relies on a barcode widget belonging to a barcode field.
    return {widget.getSymbology(), static_cast<CBarcodeField*>(widget.getField())->getDataPrep(),
        widget.getParameters()};
}

BarcodeOptions ReadBarcodeDefaults()
{
    if (const StoredDefault stored{"Barcode"_atom, "Barcode", "ls"}) {
        const std::string text{(stored.get<FormString>(1)).as(FormString::pdfDocEncoding).bytes()};
        // Splits at the first tab, so parameters may contain tabs but the name may not. In a text
        // that starts with "PDF417" and a tab, the tab is at 6 and the cabinet starts at 7.
        // Without a tab, or with a cabinet that can't be read, the defaults below apply.
        if (const std::size_t tab = text.find('\t'); tab != text.npos)
            if (CAS::Cab params = deserialize(std::string_view{text}.substr(tab + 1));
                params.handle())
                return {Core.atomFromString(text.substr(0, tab).c_str()),
                    stored.get<std::int32_t>(0), std::move(params)};
    }
    BarcodeOptions options{IsUILanguageJapanese() ? "QRCode"_atom : "PDF417"_atom};
    // Tried in this order; the first set that has defaults for the symbology wins.
    for (const std::int32_t set :
        {IDS_BARCODE_DCND_DOCSCANNER, IDS_BARCODE_DCND_DOCHANDHELD, IDS_BARCODE_DCND_FAX})
        if (CSymbologyDispatcher::applyReservedDefaults(
                options.symbology, set, options.renderParams))
            break;
    return options;
}

void SaveBarcodeDefaults(const BarcodeOptions& options)
{
    // Leaves the stored default alone when there is no symbology to name.
    if (options.symbology == Atom::none)
        return;
    const std::string text
        = Core.getAtomString(options.symbology) + ("\t" + serialize(options.renderParams));
    // The order must match ReadBarcodeDefaults, which takes the compression from position 0 and
    // the text from position 1.
    WritePref(TypeDefaultsSection("Barcode"_atom).c_str(), "Barcode",
        {options.compress, FormString::plain(text)});
}

void SetNewBarcodeFieldValueScript(CBarcodeField& field)
{
    const StoredDefault stored{"Barcode"_atom, "BarcodeValue", "d"};
    const std::int32_t mode = stored ? stored.get<std::int32_t>(0) : -1;
    // Covers both a missing preference, read as -1, and a stored number out of range: 7 would give
    // namesAndValues too.
    const BarcodeEncoding encoding
        = mode >= 0 && mode <= 3 ? BarcodeEncoding{mode} : BarcodeEncoding::namesAndValues;
    std::vector<FormString> names;
    // Skipping barcodes also keeps this field out of its own calculation.
    field.getTree().forEachField(true, [&](CPDField* other) {
        // A barcode is printed and saved, which a password never is.
        const bool isPassword = other->getType() == "Tx"_atom && other->getFlags() & flagPassword;
        if (other->getType() != "Barcode"_atom && !isPassword)
            names.push_back(other->getFullName());
        return true;
    });
    CAS::Text script;
    script.setFromUnicode(
        BuildBarcodeValueScript(encoding, names, pathOf(field.getDocument()).units()));
    SetFieldScriptText(&field, "C"_atom, script);
    UpdateBarcodeNeedVersion(field);
}

void SaveBarcodeValueDefaults(CBarcodeField& field)
{
    const BarcodeEncoding encoding
        = DetectBarcodeValueMode(LoadFieldScripts(&field).calculate.units());
    // Stored as a plain number, which SetNewBarcodeFieldValueScript accepts from 0 to 3.
    WritePref(TypeDefaultsSection("Barcode"_atom).c_str(), "BarcodeValue",
        {static_cast<std::int32_t>(encoding)});
}

void UpdateBarcodeNeedVersion(CBarcodeField& field)
{
    // One reason is enough for the newer version: a certificate, or a single widget whose
    // symbology is unset or not PDF417. A field without a certificate whose widgets are all PDF417
    // gets 6.02; one QRCode widget among them makes it 7.05.
    bool needsNewer = !field.getCertificate().empty();
    field.forEachWidget([&](CWidget& widget) {
        const Atom symbology = static_cast<CBarcodeWidget&>(widget).getSymbology();
        needsNewer |= symbology == Atom::none
            || !SymbologyTextMatchesAtom(
                CAS::Text::fromBytes(Core.getAtomString(symbology)), "PDF417"_atom);
    });
    InstallPMDVersionScripts(
        field.getDocument(), field.getFullName().toText(), needsNewer ? "7.05" : "6.02");
}
