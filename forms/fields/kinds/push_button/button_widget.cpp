/*
 * Reads and changes the entries of a push button's MK dictionary that hold its captions, its icons
 * and their layout. The layout getters answer with a default when the dictionary or an entry is
 * missing or has the wrong type. A setter creates the dictionary if need be, writes its entry and
 * then tells the field which key changed. getProperties and setProperties carry the same entries
 * to and from a property record by way of these methods; in an XFA form they stop after the base
 * class's share.
 */
#include "forms/fields/kinds/push_button/button_widget.h"

#include "forms/fields/above/xfa_form.h"
#include "forms/fields/appearance/inherited_entries.h"
#include "forms/fields/kinds/push_button/button_field.h"
#include "forms/fields/kinds/push_button/icon_fit.h"
#include "forms/util/pdf/own_entries.h"
#include "forms/util/pdf/pdf_objects.h"
#include "forms/util/values/cagg.h"
#include "pellumo/api/pelu_support.h"

#include <array>

namespace {

// As an alignment this centres the icon; in getProperties it also rounds, being half a unit of
// 16.16 fixed point.
constexpr Fixed half = fixedOne / 2;

// In the order of dialogs.
CachedAtom highlightModes[] = {{"N"}, {"P"}, {"O"}, {"I"}};

}

std::uint32_t ButtonHighlightIndex(Atom mode)
{
    // The place of P in highlightModes, so a change to the order of that table must change this
    // too.
    constexpr std::uint32_t push = 1;
    for (std::uint32_t index = 0; index < std::size(highlightModes); ++index)
        if (highlightModes[index] == mode)
            return index;
    return push;
}

Atom ButtonHighlightAtom(std::uint32_t index)
{
    // An index past the end of the table gives P, so 7 turns into P and from there back into 1.
    return index < std::size(highlightModes) ? highlightModes[index] : "P"_atom;
}

CButtonWidget::CButtonWidget(CButtonField& field, PDAnnot annotation, std::uint32_t index)
    : CButtonBasedWidget(annotation, index)
    , field_(field)
{
}

CPDField* CButtonWidget::getField() const
{
    return &field_;
}

// Icons and how they are laid out

CosObj CButtonWidget::getIcon(Atom key)
{
    CosObj characteristics = getMK();
    return IsDict(characteristics) ? Cos.getDictEntry(characteristics, key) : Cos.getNullObject();
}

void CButtonWidget::setIcon(CosObj icon, Atom key)
{
    Cos.putDictEntry(getOrCreateMK(), key, icon);
    // Comes last because a listener may delete the widget, after which no member may be touched.
    field_.notifyAttributeChanged(key, this);
}

std::uint32_t CButtonWidget::getCaptionPosition()
{
    CosObj characteristics = getMK();
    const auto position = IsDict(characteristics)
        ? GetDictValueOfType(characteristics, "TP"_atom, CosKind::integer)
        : std::nullopt;
    return position ? Cos.getInteger(*position) : 0;
}

void CButtonWidget::setCaptionPosition(std::uint32_t position)
{
    CosObj characteristics = getOrCreateMK();
    // 0 is what a missing TP means, so it is put as the null object, which a PDF treats as no
    // entry.
    Cos.putDictEntry(characteristics, "TP"_atom,
        position ? Cos.newInteger(
            Cos.getObjectDoc(characteristics), false, static_cast<std::int32_t>(position))
                 : Cos.getNullObject());
    field_.notifyAttributeChanged("TP"_atom, this);
}

IconFit CButtonWidget::getIconFit()
{
    // Starts with the defaults; an entry replaces one only if it has the expected type.
    IconFit fit;
    CosObj characteristics = getMK();
    CosObj dictionary = IsDict(characteristics) ? Cos.getDictEntry(characteristics, "IF"_atom)
                                                : Cos.getNullObject();
    if (!IsDict(dictionary))
        return fit;
    if (const auto when = GetDictValueOfType(dictionary, "SW"_atom, CosKind::name))
        fit.scaleWhen = Cos.getNameAtom(*when);
    if (const auto how = GetDictValueOfType(dictionary, "S"_atom, CosKind::name))
        fit.scaleHow = Cos.getNameAtom(*how);
    if (const auto alignment = GetDictValueOfType(dictionary, "A"_atom, CosKind::array)) {
        // An item that is no number counts as centred: [0 /X] gives 0 and a half, an icon at the
        // left edge and midway up.
        const auto fraction = [&](std::int32_t index) {
            CosObj item = Cos.getArrayItem(*alignment, index);
            const CosKind kind = Cos.getObjectType(item);
            return kind == CosKind::fixed || kind == CosKind::integer ? Cos.getFixed(item) : half;
        };
        fit.horizontal = fraction(0);
        fit.vertical = fraction(1);
    }
    if (const auto ignores = GetDictValueOfType(dictionary, "FB"_atom, CosKind::boolean))
        fit.ignoresBorder = Cos.getBoolean(*ignores);
    return fit;
}

void CButtonWidget::setIconFit(const IconFit& fit)
{
    CosObj characteristics = getOrCreateMK();
    // The comparison includes `members`, so IF is dropped only for a record that names all four
    // and has their defaults. One that names just the alignment, with both fractions a half, goes
    // on and leaves S, SW and FB alone.
    if (fit == IconFit{}) {
        Cos.removeDictEntry(characteristics, "IF"_atom);
        return field_.notifyAttributeChanged("IF"_atom, this);
    }
    CosDoc document = Cos.getObjectDoc(characteristics);
    CosObj dictionary = GetOrCreateOwnDictEntry(characteristics, "IF"_atom);
    // A default name is put as the null object, which amounts to having no entry.
    const auto putName = [&](Atom key, Atom name, Atom normal) {
        Cos.putDictEntry(dictionary, key,
            name == normal ? Cos.getNullObject() : Cos.newName(document, false, name));
    };
    // A name other than P or A leaves S as it is.
    if (fit.members & IconFit::scaleHowMember
        && (fit.scaleHow == "P"_atom || fit.scaleHow == "A"_atom))
        putName("S"_atom, fit.scaleHow, "P"_atom);
    if (fit.members & IconFit::scaleWhenMember)
        putName("SW"_atom, fit.scaleWhen, "A"_atom);
    if (fit.members & IconFit::alignmentMember) {
        if (fit.horizontal == half && fit.vertical == half) {
            Cos.removeDictEntry(dictionary, "A"_atom);
        } else {
            CosObj alignment = GetOrCreateArrayEntry(dictionary, "A"_atom);
            // keepFraction leaves an item as it is, unless the array is too short to have one.
            // Setting 0 and keepFraction turns [0.25 0.75] into [0 0.75], but an empty array into
            // [0 0.5].
            const std::array fractions{fit.horizontal, fit.vertical};
            for (std::int32_t i = 0; i < 2; ++i)
                if (fractions[i] != keepFraction || Cos.getArrayLength(alignment) <= i)
                    Cos.putArrayItem(alignment, i,
                        Cos.newFixed(
                            document, false, fractions[i] != keepFraction ? fractions[i] : half));
        }
    }
    if (fit.members & IconFit::boundsMember)
        Cos.putDictEntry(dictionary, "FB"_atom,
            fit.ignoresBorder ? Cos.newBoolean(document, false, true) : Cos.getNullObject());
    field_.notifyAttributeChanged("IF"_atom, this);
}

// Properties

void CButtonWidget::getProperties(CAgg& properties, std::uint64_t forSubclasses)
{
    CButtonBasedWidget::getProperties(properties, forSubclasses);
    if (HasXFAForm(getDocument()))
        return;
    for (const Atom key : {"CA"_atom, "AC"_atom, "RC"_atom})
        if (FormString caption = getMKString(key, FormString::pdfText); !caption.isEmpty())
            properties.getEntry(key) = std::move(caption);
    for (const Atom key : {"I"_atom, "IX"_atom, "RI"_atom})
        if (CosObj icon = getIcon(key); !IsNull(icon))
            properties.getEntry(key)
                = CopyCosObject(Cos.getObjectDoc(getAnnotDict()), icon, true, true);
    if (const std::uint32_t position = getCaptionPosition())
        properties.getEntry("TP"_atom) = static_cast<std::int32_t>(position);

    const IconFit fit = getIconFit();
    // Adding a half before the shift rounds to the nearest percentage: 0.29 is 19005 in fixed
    // point, and 1900500 >> 16 alone would give 28 rather than 29. The product is 64 bits wide so
    // that a large fraction can't overflow it. A centred fraction is left out.
    const auto putPercentage = [&](Atom key, Fixed fraction) {
        if (fraction != half)
            properties.getEntry(key)
                = static_cast<std::int32_t>((std::int64_t{fraction} * 100 + half) >> 16);
    };
    if (fit.scaleWhen != "A"_atom)
        properties.getEntry("SW"_atom) = fit.scaleWhen;
    if (fit.scaleHow != "P"_atom)
        properties.getEntry("S"_atom) = fit.scaleHow;
    putPercentage("AlignX"_atom, fit.horizontal);
    putPercentage("AlignY"_atom, fit.vertical);
    if (fit.ignoresBorder)
        properties.getEntry("FB"_atom) = true;
}

void CButtonWidget::setProperties(const CAgg& properties)
{
    // Made before the base class runs, since the widget may be gone by the time that returns. Once
    // the guard is false, no member may be used.
    const WidgetGuard guard{*this};
    CButtonBasedWidget::setProperties(properties);
    if (!guard || HasXFAForm(getDocument()))
        return;
    // Listeners to each of these may delete the widget.
    const auto valueOf = [&](Atom key) {
        // A missing key counts as an empty value, so captions, icons and TP are written even if
        // the record says nothing of them. The icon fit differs: there, members without a key stay
        // as they are.
        const CAgg* value = properties.find(key);
        return value ? *value : CAgg{};
    };
    for (const Atom key : {"CA"_atom, "RC"_atom, "AC"_atom})
        if (guard)
            setMKString(key, valueOf(key).asFormString());
    for (const Atom key : {"I"_atom, "IX"_atom, "RI"_atom})
        if (guard)
            setIcon(valueOf(key).asCosObj(Cos.getObjectDoc(getAnnotDict())), key);
    if (guard)
        setCaptionPosition(valueOf("TP"_atom).asInt());
    if (!guard)
        return;

    // No member is named yet, but the values are the defaults, so a record with AlignY alone sets
    // the horizontal fraction to a half.
    IconFit fit{.members = 0};
    const auto has = [&](Atom key, IconFit::Member member) {
        if (!properties.hasKey(key))
            return false;
        fit.members |= member;
        return true;
    };
    // The record holds whole percentages: 25 becomes 0.25, which is 16384 in fixed point.
    const auto fraction
        = [&](Atom key) { return PeluSupport.floatToFixed(valueOf(key).asInt() / 100.0); };
    if (has("SW"_atom, IconFit::scaleWhenMember))
        fit.scaleWhen = valueOf("SW"_atom).asAtom();
    if (has("S"_atom, IconFit::scaleHowMember))
        fit.scaleHow = valueOf("S"_atom).asAtom();
    if (has("AlignX"_atom, IconFit::alignmentMember))
        fit.horizontal = fraction("AlignX"_atom);
    if (has("AlignY"_atom, IconFit::alignmentMember))
        fit.vertical = fraction("AlignY"_atom);
    if (has("FB"_atom, IconFit::boundsMember))
        fit.ignoresBorder = valueOf("FB"_atom).asBool();
    // With SW as A, S as P, both alignments 50 and FB false, the bits add up to 15 and the record
    // equals a new one, so IF goes altogether.
    setIconFit(fit);
}
