/*
 * Answers questions about the three supported symbologies from two constant tables: one with their
 * names, dialogs and editors, one with the built-in parameter sets. Atoms and texts are looked up
 * by folded name, and most calls go through require, which throws for a symbology that isn't
 * listed. The rest turns stored numbers into texts for display, in the unit and number format of
 * the host.
 */
#include "forms/fields/kinds/barcode/paramsets/symbology_dispatcher.h"

#include "forms/fields/kinds/barcode/paramsets/number_locale.h"
#include "forms/fields/kinds/barcode/paramsets/params_editors.h"
#include "forms/host/resources/ui_strings.h"
#include "forms/host/tables/atoms.h"
#include "pellumo/api/as_extra.h"
#include "pellumo/api/pelu_view.h"

#include <algorithm>
#include <optional>

namespace {

// Gives a constructor the shape of a plain function, so the table can hold its address. Base and
// Arguments are deduced from the pointer type of the table's member, which lets one template serve
// both dialogs and editors.
template <class Class, class Base, class... Arguments>
std::unique_ptr<Base> make(Arguments... arguments)
{
    return std::make_unique<Class>(arguments...);
}

struct Symbology {
    const char* name;
    UIStringId displayName;
    std::unique_ptr<CSymbologyCustomParamsDialog> (*makeDialog)(const CAS::Cab&);
    std::unique_ptr<CSymbologyDispatcher::EditParamsHelper> (*makeEditor)();

    Atom atom() const { return Core.atomFromString(name); }
};
// The references below pick entries by position, so a change of order here must be made there as
// well.
constexpr Symbology registry[] = {
    {"PDF417", IDS_BARCODE_SYMB_PDF417, make<CPDF417CustomParamsDialog>,
        make<CPDF417EditParamsHelper>},
    {"QRCode", IDS_BARCODE_SYMB_QRCODE, make<CQRCodeCustomParamsDialog>,
        make<CQRCodeEditParamsHelper>},
    {"DataMatrix", IDS_BARCODE_SYMB_DATAMATRIX, make<CDataMatrixCustomParamsDialog>,
        make<CDataMatrixEditParamsHelper>},
};
constexpr const Symbology &pdf417 = registry[0], &qrCode = registry[1], &dataMatrix = registry[2];

// Refers to its symbology by reference into the registry, which lets rows be matched by address.
struct ReservedSet {
    UIStringId name;
    UIStringId description;
    const Symbology& symbology;
    std::int32_t width;
    std::optional<std::int32_t> height;
    std::optional<std::int32_t> level;

    // A number that the row lacks leaves its key untouched, so a QR Code set gets no XSymHeight
    // and an existing one stays.
    void putNumbers(CAS::Cab& set) const
    {
        set.putInt("XSymWidth", width);
        if (height)
            set.putInt("XSymHeight", *height);
        if (level)
            set.putInt("ECC", *level);
    }
};
// A name can occur under several symbologies, as the fax set does under all three, so it
// identifies a row only together with its symbology.
constexpr ReservedSet reservedSets[] = {
    {IDS_BARCODE_DCND_HANDHELD, IDS_BARCODE_DESC_HANDHELD, pdf417, 4, 12, 5},
    {IDS_BARCODE_DCND_FAX, IDS_BARCODE_DESC_FAX, pdf417, 4, 8, 6},
    {IDS_BARCODE_DCND_DOCSCANNER, IDS_BARCODE_DESC_DOCSCANNER, pdf417, 4, 8, 5},
    {IDS_BARCODE_DCND_DOCHANDHELD, IDS_BARCODE_DESC_DOCHANDHELD, qrCode, 6, {}, 1},
    {IDS_BARCODE_DCND_FAX, IDS_BARCODE_DESC_FAX, qrCode, 7, {}, 1},
    {IDS_BARCODE_DCND_DOCHANDHELD, IDS_BARCODE_DESC_DOCHANDHELD, dataMatrix, 6},
    {IDS_BARCODE_DCND_FAX, IDS_BARCODE_DESC_FAX, dataMatrix, 7},
};

CAS::Text nameOf(Atom atom)
{
    return CAS::Text::fromBytes(atom == Atom::none ? "" : Core.getAtomString(atom));
}

// Spelling is compared after folding, so "pdf417" finds the entry PDF417. Gives null when no entry
// matches.
const Symbology* find(const CAS::Text& name)
{
    for (const Symbology& symbology : registry)
        if (TextsMatchNormalized(name, CAS::Text::fromBytes(symbology.name)))
            return &symbology;
    return nullptr;
}

const Symbology& require(Atom atom)
{
    const Symbology* symbology = find(nameOf(atom));
    if (!symbology)
        throw CSymbologyDispatcher::UnknownSymbologyException{};
    return *symbology;
}

CAS::Text formatted(UIStringId format, std::int32_t number)
{
    CAS::Text text = MakeUIStringText(format);
    // The number goes where the interface text has its placeholder, so a translation can put it
    // anywhere.
    text.replaceCString("%d", CAS::Text::fromInt(number));
    return text;
}

}

std::array<Atom, 3> CSymbologyDispatcher::getSymbologies()
{
    return {pdf417.atom(), qrCode.atom(), dataMatrix.atom()};
}

Atom CSymbologyDispatcher::getDefaultSymbology()
{
    return pdf417.atom();
}

// Returns the atom in the registered spelling: "pdf417" comes back as "PDF417". Throws for an
// unlisted symbology, where findSymbology gives Atom::none.
Atom CSymbologyDispatcher::resolveSymbology(Atom symbology)
{
    return require(symbology).atom();
}

Atom CSymbologyDispatcher::findSymbology(const CAS::Text& name)
{
    const Symbology* symbology = find(name);
    return symbology ? symbology->atom() : Atom::none;
}

UIStringId CSymbologyDispatcher::getDisplayNameId(Atom symbology)
{
    return require(symbology).displayName;
}

std::unique_ptr<CSymbologyCustomParamsDialog> CSymbologyDispatcher::createCustomParamsDialog(
    Atom symbology, const CAS::Cab& set)
{
    return require(symbology).makeDialog(set);
}

auto CSymbologyDispatcher::createEditParamsHelper(Atom symbology)
    -> std::unique_ptr<EditParamsHelper>
{
    return require(symbology).makeEditor();
}

// Numbers the sets from 0 whatever the collection already holds. Names and descriptions are in the
// language of the interface, while the symbology is stored by its registered name.
void CSymbologyDispatcher::buildReservedSets(CAS::Cab& collection)
{
    for (std::int32_t index = 0; const ReservedSet& row : reservedSets) {
        CAS::Cab set;
        set.putText("Name", MakeUIStringText(row.name));
        set.putText("Description", MakeUIStringText(row.description));
        set.putText("Symbology", CAS::Text::fromBytes(row.symbology.name));
        row.putNumbers(set);
        // Marks the set as built-in; a file can't set this key by way of a parameter.
        set.putBool("PMA_Reserved", true);
        collection.putCab(index++, std::move(set));
    }
}

// Writes the numbers alone, without name or description. An unlisted symbology gives a null
// pointer, which equals no row's address, so the result is false and the set stays as it was.
bool CSymbologyDispatcher::applyReservedDefaults(Atom symbology, std::int32_t nameId, CAS::Cab& set)
{
    const Symbology* wanted = find(nameOf(symbology));
    for (const ReservedSet& row : reservedSets) {
        if (&row.symbology == wanted && row.name == nameId) {
            row.putNumbers(set);
            return true;
        }
    }
    return false;
}

void CSymbologyDispatcher::describeParams(
    Atom atom, const CAS::Cab& set, std::vector<ParamRow>& rows)
{
    // Throws before a row is added when the symbology is unlisted.
    const Symbology* symbology = &require(atom);
    const auto add = [&](ParamRow::Number number, UIStringId label, CAS::Text value) {
        rows.push_back({number, MakeUIStringText(label), std::move(value)});
    };
    // The values are shown as stored, without the bounds that the editors apply.
    const std::int32_t width = set.getInt("XSymWidth", 0);
    const std::int32_t level = set.getInt("ECC", -1);
    add(ParamRow::xDimension, IDS_BARCODE_XDIMENSION_NAME, FormatSymbolDimension(width));
    if (symbology == &pdf417) {
        // Held in 64 bits because dividing the smallest int32 by -1 would overflow in 32. A width
        // of 0 shows ratio 0 instead of dividing.
        const std::int64_t height = set.getInt("XSymHeight", 0);
        add(ParamRow::rowHeight, IDS_BARCODE_YXRATIO_NAME,
            formatted(IDS_BARCODE_YXRATIO_FORMAT, width ? height / width : 0));
        add(ParamRow::errorCorrection, IDS_BARCODE_ECC_NAME,
            formatted(IDS_BARCODE_ECC_FORMAT, level));
    } else if (symbology == &qrCode) {
        // A level outside the letters, or none at all, gives the message for a bad level.
        add(ParamRow::errorCorrection, IDS_BARCODE_ECC_NAME,
            level >= 0 && level < std::ssize(qrCodeLevels)
                ? CAS::Text::fromChar(qrCodeLevels[level])
                : MakeUIStringText(IDS_ERMSG_BADQRCODE_ECC));
    }
}

// Both texts go through the host's case folding first, which is why names from files and atoms
// match in any case.
bool TextsMatchNormalized(const CAS::Text& a, const CAS::Text& b)
{
    const auto folded = [](CAS::Text text) {
        constexpr std::int16_t foldCase = 2;
        text.ensure();
        ASExtra.filterText(text.handle(), foldCase);
        return text;
    };
    return folded(a).compare(folded(b)) == 0;
}

// Compares with the atom's own text and not the registry, so it also works for a symbology that
// isn't listed.
bool SymbologyTextMatchesAtom(const CAS::Text& text, Atom symbology)
{
    return TextsMatchNormalized(text, nameOf(symbology));
}

CAS::Text FormatSymbolDimension(std::int32_t value)
{
    struct Unit {
        double perInch;
        int decimals;
        UIStringId label;
    };
    constexpr Unit points{72, 2, IDS_BARCODE_PTS}, inches{1, 4, IDS_BARCODE_IN};
    // Indexed by the preference, so the order matters; the last setting shows points as well.
    constexpr Unit units[]
        = {points, inches, {25.4, 3, IDS_BARCODE_MM}, {2.54, 4, IDS_BARCODE_CM}, points};
    constexpr std::int32_t pageUnits = 39;
    const std::intptr_t setting = PeluView.getAppPref(pageUnits);
    // A setting outside the table falls back to inches.
    const Unit& unit = setting >= 0 && setting < std::ssize(units) ? units[setting] : inches;

    CAS::Text text = CAS::Text::fromUTF8(
        NumberLocale::ofHost().formatFixed(value * unit.perInch / 300, unit.decimals) + " ");
    text.append(MakeUIStringText(unit.label));
    return text;
}
