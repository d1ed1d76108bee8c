/*
 * Translates between plain values and the annotation's entries MK, BS, Border, H and Q. The
 * getters put a default in place of what is missing or of the wrong type, and the setters mostly
 * remove an entry rather than store that default. MK is reached through getMK for reading and
 * getOrCreateMK for writing, so that a rotation known only from the appearance is written down
 * once an MK is needed. The setters tell the field which attribute was set, usually even if the
 * value was the same already.
 */
#include "forms/fields/base/widget.h"

#include "forms/fields/appearance/inherited_entries.h"
#include "forms/fields/base/field.h"
#include "forms/util/pdf/own_entries.h"
#include "forms/util/pdf/pdf_objects.h"
#include "pellumo/api/limits.h"

// What the annotation says of the look of a widget: turn, border, colours, highlighting, alignment.

namespace {

// In the order of BorderStyle::Style.
CachedAtom borderStyleNames[] = {{"S"}, {"D"}, {"B"}, {"I"}, {"U"}};

int toFullCircle(int degrees)
{
    // The remainder keeps the sign of a negative number, hence the second step: -90 gives 270, 450
    // gives 90 and 360 gives 0.
    return (degrees % 360 + 360) % 360;
}

int rotationOfMatrix(const FixedMatrix& matrix)
{
    // Only quarter turns are told apart. The first row of the matrix is (1 0) for 0, (0 1) for 90,
    // (-1 0) for 180 and (0 -1) for 270 degrees.
    if (matrix.a)
        return matrix.a > 0 ? 0 : 180;
    return matrix.b > 0 ? 90 : 270;
}

std::optional<std::int32_t> getInteger(CosObj dictionary, Atom key)
{
    // A real number counts as missing: a W of 0.5 leaves the caller with its default.
    const auto entry = GetDictValueOfType(dictionary, key, CosKind::integer);
    return entry ? std::optional{Cos.getInteger(*entry)} : std::nullopt;
}

CosObj newDash(CosDoc document)
{
    CosObj dash = Cos.newArray(document, false, 1);
    Cos.putArrayItem(dash, 0, Cos.newFixed(document, false, fixedFromInt(3)));
    return dash;
}

// The fourth item of a `Border`.
CosObj getDash(CosObj annotation)
{
    CosObj border = Cos.getDictEntry(annotation, "Border"_atom);
    // From [0 0 2 [1 4]] this takes [1 4]. Anything else than an array there leads to a new dash
    // of 3.
    CosObj dash = IsArray(border) ? Cos.getArrayItem(border, 3) : border;
    return IsArray(dash) ? dash : newDash(Cos.getObjectDoc(annotation));
}

}

Atom BorderStyleToName(std::uint32_t style)
{
    // Numbers beyond the table become "S", as unknown names become solid in the other direction.
    return style < std::size(borderStyleNames) ? borderStyleNames[style] : borderStyleNames[0];
}

std::uint32_t BorderStyleFromName(Atom name)
{
    for (std::uint32_t style = 0; style < std::size(borderStyleNames); ++style)
        if (name == borderStyleNames[style])
            return style;
    return BorderStyle::solid;
}

// A rotation that only the appearance tells isn't written down here: with an MK the widget would be
// drawn anew, without what the form's author drew.
int CWidget::getRotation()
{
    if (CosObj characteristics = getMK(); IsDict(characteristics))
        return toFullCircle(
            static_cast<std::int16_t>(getInteger(characteristics, "R"_atom).value_or(0)));

    CosObj appearance = getAppearanceEntry("N"_atom, Atom::none);
    // Where N has several states, the one called "Off" speaks for the widget.
    if (IsDict(appearance))
        appearance = Cos.getDictEntry(appearance, "Off"_atom);
    if (Cos.getObjectType(appearance) != CosKind::stream)
        return 0;
    return rotationOfMatrix(GetMatrixEntry(appearance, "Matrix"_atom));
}

void CWidget::setRotation(int degrees)
{
    // A rotation of 0 is stored by leaving R out, and no MK is created just for that.
    if (const int rotation = toFullCircle(degrees)) {
        CosObj characteristics = getOrCreateMK();
        Cos.putDictEntry(characteristics, "R"_atom,
            Cos.newInteger(Cos.getObjectDoc(characteristics), false, rotation));
    } else if (IsDict(getMK())) {
        Cos.removeDictEntry(getOrCreateMK(), "R"_atom);
    }
    getField()->notifyAttributeChanged("R"_atom, this);
}

bool CWidget::getBorderStyle(BorderStyle& border)
{
    border = {};
    CosObj dictionary = getAnnotDict();
    // A BS dictionary wins as a whole: with /BS << /W 2 >> and /Border [0 0 5 [3]] the border is
    // solid and 2 wide.
    if (CosObj style = Cos.getDictEntry(dictionary, "BS"_atom); IsDict(style)) {
        if (const auto name = GetDictValueOfType(style, "S"_atom, CosKind::name))
            border.style = BorderStyleFromName(Cos.getNameAtom(*name));
        border.width = limited(getInteger(style, "W"_atom).value_or(border.width), maxSize);
        return border.width > 0;
    }
    CosObj array = Cos.getDictEntry(dictionary, "Border"_atom);
    if (!IsArray(array))
        return false;
    // A fourth item is the dash pattern, and its presence alone makes the border dashed.
    if (Cos.getArrayLength(array) > 3)
        border.style = BorderStyle::dashed;
    if (CosObj width = Cos.getArrayItem(array, 2); Cos.getObjectType(width) == CosKind::integer)
        border.width = limited(Cos.getInteger(width), maxSize);
    return true;
}

void CWidget::setBorderStyle(const BorderStyle& border)
{
    BorderStyle present;
    getBorderStyle(present);
    // A style of keepStyle or a negative width means that this half stays as it is.
    const bool keepsStyle = border.style == BorderStyle::keepStyle;
    const bool keepsWidth = border.width < 0;
    const BorderStyle wanted{
        keepsStyle ? present.style : border.style, keepsWidth ? present.width : border.width};
    // An unchanged border returns before the notification, unlike the other setters here.
    if (wanted == present)
        return;

    CosObj dictionary = getAnnotDict();
    // A solid border of width 1 is what getBorderStyle assumes without entries, so nothing needs
    // to be stored.
    if (wanted == BorderStyle{}) {
        Cos.removeDictEntry(dictionary, "BS"_atom);
    } else {
        CosDoc document = Cos.getObjectDoc(dictionary);
        CosObj style = GetOrCreateOwnDictEntry(dictionary, "BS"_atom);
        // Kept values already in BS aren't rewritten, as reading may have changed them: a W of 1.5
        // reads as 1 but stays 1.5 in the file.
        const auto put = [style](Atom key, CosObj value, bool unlessThere) {
            if (!unlessThere || !Cos.dictHasKey(style, key))
                Cos.putDictEntry(style, key, value);
        };
        put("W"_atom, Cos.newInteger(document, false, wanted.width), keepsWidth);
        put("S"_atom, Cos.newName(document, false, BorderStyleToName(wanted.style)), keepsStyle);
        if (wanted.style == BorderStyle::dashed)
            put("D"_atom, keepsStyle ? getDash(dictionary) : newDash(document), keepsStyle);
    }
    // Has to come last, because getDash still reads the old pattern from this array.
    Cos.removeDictEntry(dictionary, "Border"_atom);
    getField()->notifyAttributeChanged("Border"_atom, this);
}

void CWidget::getBorderColor(ColorSpec& color)
{
    color = getMKColor("BC"_atom);
}

void CWidget::setBorderColor(const ColorSpec& color)
{
    setMKColor("BC"_atom, color);
}

void CWidget::getBackgroundColor(ColorSpec& color)
{
    color = getMKColor("BG"_atom);
}

void CWidget::setBackgroundColor(const ColorSpec& color)
{
    setMKColor("BG"_atom, color);
}

ColorSpec CWidget::getMKColor(Atom key)
{
    CosObj characteristics = getMK();
    return IsDict(characteristics) ? GetColorArray(Cos.getDictEntry(characteristics, key))
                                   : ColorSpec{ColorSpec::transparent};
}

void CWidget::setMKColor(Atom key, const ColorSpec& color)
{
    // A transparent colour is stored as a missing key. Comparing first also avoids creating an MK
    // only to remove something from it.
    if (color != getMKColor(key)) {
        if (color.isSpace(ColorSpec::transparent))
            Cos.removeDictEntry(getOrCreateMK(), key);
        else
            PutColorArray(getOrCreateMK(), key, color);
    }
    getField()->notifyAttributeChanged(key, this);
}

Atom CWidget::getHighlightMode()
{
    const auto mode = GetDictValueOfType(getAnnotDict(), "H"_atom, CosKind::name);
    // Without an H the mode is "I", which is why setHighlightMode removes the entry for that mode.
    return mode ? Cos.getNameAtom(*mode) : "I"_atom;
}

void CWidget::setHighlightMode(Atom mode)
{
    CosObj dictionary = getAnnotDict();
    if (mode == "I"_atom)
        Cos.removeDictEntry(dictionary, "H"_atom);
    else
        Cos.putDictEntry(
            dictionary, "H"_atom, Cos.newName(Cos.getObjectDoc(dictionary), false, mode));
    getField()->notifyAttributeChanged("H"_atom, this);
}

std::uint32_t CWidget::getAlignment()
{
    CosObj alignment = GetInheritedEntry(getAnnotDict(), "Q"_atom, true);
    return Cos.getObjectType(alignment) == CosKind::integer ? Cos.getInteger(alignment) & 3 : 0;
}

void CWidget::setAlignment(std::uint32_t alignment)
{
    const std::uint32_t wanted = alignment < 3 ? alignment : 0;
    CosObj dictionary = getAnnotDict();
    // Removing the widget's own entry may be enough to get 0. If a parent has 2, the alignment is
    // then 2, and the next step writes an explicit 0.
    if (wanted == 0 && getAlignment() != 0)
        Cos.removeDictEntry(dictionary, "Q"_atom);
    if (getAlignment() != wanted) // what is inherited may differ as well
        Cos.putDictEntry(dictionary, "Q"_atom,
            Cos.newInteger(Cos.getObjectDoc(dictionary), false, static_cast<std::int32_t>(wanted)));
    getField()->notifyAttributeChanged("Q"_atom, this);
}
