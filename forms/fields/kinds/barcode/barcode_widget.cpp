/*
 * Keeps a barcode widget's PMD dictionary in step with its rectangle and parameters, and has the
 * symbol measured and drawn. A new widget gets its first entries from InitBarcodeWidgetPMD, and a
 * changed rectangle rewrites Width and Height. setSymbology and setParameters only write entries,
 * so a new look needs buildAppearance afterwards. Parameters pass through a cabinet in both
 * directions, while the keys that every symbology shares stay in the dictionary.
 */
#include "forms/fields/kinds/barcode/barcode_field.h"

#include "forms/engine/barcodes/encoders/symbol_encoder.h"
#include "forms/fields/appearance/inherited_entries.h"
#include "forms/fields/kinds/barcode/paperform/pmd_barcode.h"
#include "forms/fields/support/doc_flags_guard.h"
#include "forms/host/tables/host_callback.h"
#include "forms/util/files/file_names.h"
#include "forms/util/pdf/pdf_objects.h"
#include "forms/util/values/cab_entries.h"
#include "forms/util/values/cagg.h"
#include "pellumo/api/errors.h"
#include "pellumo/api/pd_model.h"
#include "pellumo/api/pelu_support.h"

#include <algorithm>
#include <utility>

// The PMD dictionary

namespace {

constexpr Fixed inch = fixedFromInt(72);

CosObj getOrCreatePMD(CosObj annotation)
{
    return GetOrCreateDictEntry(annotation, "PMD"_atom, true);
}

}

// Both directions of the parameters depend on this list: putIntoCab skips these keys, and
// setParameters neither writes nor removes them. A key missing here would show up as a parameter
// and be deleted when a cabinet without it is set.
bool IsReservedBarcodeKey(Atom key)
{
    static CachedAtom reserved[] = {{"Type"}, {"Version"}, {"Resolution"}, {"Caption"}, {"Width"},
        {"Height"}, {"Name"}, {"Description"}, {"Symbology"}, {"PMA_Reserved"}, {"PMA_Custom"}};
    return std::ranges::any_of(reserved, [key](CachedAtom& each) { return each == key; });
}

void SetBarcodeSizeFromRect(CosObj annotation)
{
    CosObj description = getOrCreatePMD(annotation);
    const FixedRect rect = GetRectEntry(annotation, "Rect"_atom);
    const auto putInches = [&](Atom key, Fixed points) {
        // Both lengths are in points and PMD holds inches: a widget 144 points wide gets a Width
        // of 2.0.
        Cos.putDictEntry(description, key,
            Cos.newFixed(
                Cos.getObjectDoc(annotation), false, PeluSupport.fixedDivide(points, inch)));
    };
    putInches("Width"_atom, rect.right - rect.left);
    putInches("Height"_atom, rect.top - rect.bottom);
}

void InitBarcodeWidgetPMD(CosObj annotation)
{
    // A widget that brings its own PMD keeps it as it is, without missing entries being filled in.
    // This has to be asked before getOrCreatePMD, which would make the entry.
    if (Cos.dictHasKey(annotation, "PMD"_atom))
        return;
    CosDoc document = Cos.getObjectDoc(annotation);
    CosObj description = getOrCreatePMD(annotation);
    Cos.putDictEntry(description, "Type"_atom, Cos.newName(document, false, "PaperMetaData"_atom));
    Cos.putDictEntry(
        description, "Resolution"_atom, Cos.newFixed(document, false, fixedFromInt(300)));
    // A document without a file gets no Caption; otherwise it is the file's name.
    if (HostFile file = PDModel.getDocFile(PDModel.docFromCosDoc(document))) {
        CAS::Path path;
        path.fromFile(file);
        Cos.putDictEntry(description, "Caption"_atom,
            NewStringObject(document, GetFileName(path).getBytes(CAS::TextFormat::pdf)));
    }
    SetBarcodeSizeFromRect(annotation);
    Cos.putDictEntry(description, "Version"_atom, Cos.newInteger(document, false, 1));
}

void AddWidgetToBarcodeField(CosObj widgetDict, Atom fieldType)
{
    if (fieldType == "Barcode"_atom)
        InitBarcodeWidgetPMD(widgetDict);
}

// The widget

void CBarcodeWidget::getProperties(CAgg& properties, std::uint64_t forSubclasses)
{
    CTextWidget::getProperties(properties, forSubclasses);
    const DocFlagsGuard copiesDoNotCount{getDocument()};
    if (CosObj description = Cos.getDictEntry(getAnnotDict(), "PMD"_atom); !IsNull(description))
        properties.getEntry("PMD"_atom)
            = Cos.copyObject(description, Cos.getObjectDoc(description), false);
}

void CBarcodeWidget::setProperties(const CAgg& properties)
{
    const WidgetGuard guard{*this};
    CTextWidget::setProperties(properties);
    if (!guard)
        return;
    CosDoc document = Cos.getObjectDoc(getAnnotDict());
    const CAgg* description = properties.find("PMD"_atom);
    // The dictionary is replaced as a whole and not merged: entries missing from the properties
    // are gone, and properties without a PMD clear it.
    Cos.putDictEntry(getAnnotDict(), "PMD"_atom,
        description ? Cos.copyObject(CAgg{*description}.asCosObj(document), document, false)
                    : Cos.getNullObject());
}

void CBarcodeWidget::setRect(const FixedRect& rect)
{
    // The base call may end the widget, so the guard is asked before the size is written. That
    // call has to come first, because the size is taken from the annotation's Rect and not from
    // the argument.
    const WidgetGuard guard{*this};
    CTextWidget::setRect(rect);
    if (guard)
        onRectChanged();
}

void CBarcodeWidget::onRectChanged()
{
    SetBarcodeSizeFromRect(getAnnotDict());
}

Atom CBarcodeWidget::getSymbology()
{
    // A PMD that is no dictionary, or a Symbology that is no name, counts as having none.
    const auto description = GetDictValueOfType(getAnnotDict(), "PMD"_atom, CosKind::dictionary);
    const auto name = description
        ? GetDictValueOfType(*description, "Symbology"_atom, CosKind::name)
        : std::nullopt;
    return name ? Cos.getNameAtom(*name) : Atom::none;
}

void CBarcodeWidget::setSymbology(Atom symbology)
{
    Cos.putDictEntry(getOrCreatePMD(getAnnotDict()), "Symbology"_atom,
        Cos.newName(Cos.getObjectDoc(getAnnotDict()), false, symbology));
}

// Drawing

bool CBarcodeWidget::getPreferredSize(Fixed& width, Fixed& height)
{
    constexpr Fixed margin = fixedOne;
    // Both operands have the same fixed-point scale, which cancels out, so the quotient is plain
    // inches.
    const auto toInches = [](Fixed points) { return points / double{inch}; };

    PMPGenParamSet parameters = PMDBarcode::readDictParameters(getAnnotDict());
    // At 90 or 270 degrees the symbol lies on its side. Width and height are therefore exchanged
    // on the way to the encoder and again when its dots come back.
    const bool isTurned = getRotation() % 180 != 0;
    parameters.set("Width", toInches(isTurned ? height : width));
    parameters.set("Height", toInches(isTurned ? width : height));
    auto* field = static_cast<CBarcodeField*>(getField());
    const EncodedSymbol symbol = EncodeSymbol(parameters, field->prepareData(getAnnotDict()));

    const double resolution = parameters.getNumber("Resolution", 0);
    const auto toPoints = [&](std::uint32_t dots) { return BarcodeDotsToPoints(dots, resolution); };
    // A size from a file may be the largest there is.
    const auto plus
        = [](Fixed length, Fixed more) { return std::min(length, INT32_MAX - more) + more; };
    // Only a length passed in as 0 is worked out; another one is kept. plus lowers the length
    // before it adds, so the sum stops at INT32_MAX instead of overflowing.
    if (width == 0)
        width = plus(toPoints(isTurned ? symbol.height : symbol.width), margin);
    if (height == 0) {
        height = toPoints(isTurned ? symbol.width : symbol.height);
        // The height grows only if there is a caption, by its band and the margin, whereas a
        // computed width gets the margin in any case.
        if (!PMDBarcode::getCaption(parameters).isEmpty())
            height = plus(height, PMDBarcode::captionBand + margin);
    }
    return true;
}

void CBarcodeWidget::buildAppearance(const FormString& value, bool)
{
    // The existing appearance stays as it is while drawing is put off.
    if (getField()->isAppearanceDeferred())
        return;
    // Drawn before the old entries are cleared, so a failure here leaves them in place.
    CosObj appearance
        = PMDBarcode{}.renderWidgetAppearance(getAnnot(), value.toText().handle(), getRotation());
    // Without entries for the pressed and the pointed-at state a PDF viewer shows the normal one,
    // so no old symbol can turn up under the mouse.
    setAppearance("D"_atom, Atom::none, Cos.getNullObject());
    setAppearance("R"_atom, Atom::none, Cos.getNullObject());
    setNormalAppearance(Atom::none, appearance);
}

// The mode makes no difference, since buildAppearance leaves only the normal appearance.
CosObj CBarcodeWidget::getStateAppearance(std::uint16_t)
{
    return getAppearanceEntry("N"_atom, Atom::none);
}

CAS::Text CBarcodeWidget::getEncodingError(const FormString& value)
{
    return PMDBarcode::getEncodingError(getAnnot(), value.toText().handle(), getRotation());
}

// Parameters of the symbology

namespace {

// Called for each entry of PMD; true asks for the next one, so a reserved key is passed over
// without ending the enumeration.
bool putIntoCab(CosObj key, CosObj value, void* cabinet)
{
    const Atom name = Cos.getNameAtom(key);
    if (IsReservedBarcodeKey(name))
        return true;
    const char* cabKey = Core.getAtomString(name);
    const auto target = static_cast<HostCab>(cabinet);
    switch (Cos.getObjectType(value)) {
    case CosKind::integer:
        ASExtra.putCabInt(target, cabKey, Cos.getInteger(value));
        break;
    case CosKind::fixed:
        // Fixed numbers travel as doubles, and newParameter turns them back: an ECC of 2.5 returns
        // as 2.5.
        ASExtra.putCabDouble(target, cabKey, PeluSupport.fixedToFloat(Cos.getFixed(value)));
        break;
    case CosKind::boolean:
        ASExtra.putCabBool(target, cabKey, Cos.getBoolean(value));
        break;
    case CosKind::name:
        ASExtra.putCabAtom(target, cabKey, Cos.getNameAtom(value));
        break;
    case CosKind::string:
        // release gives up this side's hold on the text, because the cabinet keeps the handle
        // itself.
        ASExtra.putCabText(target, cabKey, CAS::Text::fromCosObject(value).release());
        break;
    // An array or a dictionary makes getParameters fail as a whole. Were it skipped, the caller
    // wouldn't know of it, and the next setParameters would remove it.
    default:
        raiseHostError(errBadParameter);
    }
    return true;
}

// The way back from putIntoCab. The objects are direct ones, and the text and string types of a
// cabinet both become PDF strings.
CosObj newParameter(CosDoc document, HostCab cabinet, const CabEntry& entry)
{
    const char* key = entry.key.c_str();
    switch (entry.type) {
    case CabType::boolean:
        return Cos.newBoolean(document, false, ASExtra.getCabBool(cabinet, key, false));
    case CabType::integer:
        return Cos.newInteger(document, false, ASExtra.getCabInt(cabinet, key, 0));
    case CabType::atom:
        return Cos.newName(document, false, ASExtra.getCabAtom(cabinet, key, Atom::none));
    case CabType::real:
        return Cos.newFixed(
            document, false, PeluSupport.floatToFixed(ASExtra.getCabDouble(cabinet, key, 0)));
    case CabType::string:
        return NewStringObject(document, ASExtra.getCabString(cabinet, key));
    case CabType::text:
        return NewStringObject(document,
            CAS::Text::fromTextHandle(ASExtra.getCabText(cabinet, key))
                .getBytes(CAS::TextFormat::pdf));
    default:
        raiseHostError(errBadParameter);
    }
}

}

CAS::Cab CBarcodeWidget::getParameters()
{
    CAS::Cab parameters = CAS::Cab::create();
    // Without a PMD dictionary the cabinet stays empty.
    if (CosObj description = Cos.getDictEntry(getAnnotDict(), "PMD"_atom); IsDict(description))
        Cos.enumerateEntries(description, hostCallback<putIntoCab>(), parameters.handle());
    return parameters;
}

void CBarcodeWidget::setParameters(const CAS::Cab& parameters)
{
    CosDoc document = Cos.getObjectDoc(getAnnotDict());
    CosObj description = getOrCreatePMD(getAnnotDict());
    // All values are made before the first one is replaced.
    std::vector<std::pair<Atom, CosObj>> made;
    for (const CabEntry& entry : ListCabEntries(parameters.handle()))
        if (const Atom key = Core.atomFromString(entry.key.c_str()); !IsReservedBarcodeKey(key))
            made.emplace_back(key, newParameter(document, parameters.handle(), entry));
    // The symbology comes from the dictionary, as the cabinet's is passed over. The zeros are
    // appended after the cabinet's entries, so they win when the list is written in order: an
    // nCodeWordRow of 4 is first put and then replaced by 0.
    if (getSymbology() == "PDF417"_atom) // the encoder finds the best
        for (const Atom key : {"nCodeWordRow"_atom, "nCodeWordCol"_atom})
            made.emplace_back(key, Cos.newInteger(document, false, 0));

    // Clears what isn't reserved, so that a parameter taken out of the cabinet disappears from the
    // dictionary, too.
    Cos.enumerateEntries(description, hostCallback<[](CosObj key, CosObj, void* from) {
        if (!IsReservedBarcodeKey(Cos.getNameAtom(key)))
            Cos.removeDictEntry(static_cast<CosObj>(from), Cos.getNameAtom(key));
        return true;
    }>(),
        description);
    for (const auto& [key, value] : made)
        Cos.putDictEntry(description, key, value);
}
