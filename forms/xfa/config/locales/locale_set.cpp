/*
 * Reads the locales in a form's packet into records and registers them in the model's own locale
 * set. Loading the packet builds the nodes first; then each child is walked by tag into a fresh
 * record, checked, and handed over under its normalised name. A locale that raises an error on the
 * way is logged as a warning and left out, and the others still load. What the packet doesn't
 * state stays empty in the record.
 */
#include "forms/xfa/config/locales/locale_set.h"

#include "forms/engine/locale/locale_id.h"
#include "forms/xfa/dom/kinds/generic_node.h"
#include "forms/xfa/dom/names/errors.h"
#include "forms/xfa/dom/names/namespaces.h"
#include "forms/xfa/dom/names/xfa_error_ids.h"

#include <unicode/uchar.h>

namespace {

// The place of the attribute's keyword in its enumeration; nothing for a word that is none.
std::optional<std::size_t> findKeyword(XFANodeImpl& node, XFATag attribute)
{
    // The conversion is tried only to learn whether the stated word is a keyword, and its result
    // is dropped. An attribute that isn't stated goes straight to getEnumValue.
    if (const xqAttrImpl* stated = node.getXMLAttributeNode(GetXFATagAtom(attribute))) {
        try {
            node.createAttributeValue(attribute, stated->getNodeValue());
        } catch (const xqExFull&) {
            return std::nullopt; // loading has logged it
        }
    }
    const XFAEnumValue value = node.getEnumValue(attribute);
    return value - enumTypeOf(value);
}

void fillInOrder(XFANodeImpl& names, std::span<xqString> slots)
{
    // Children beyond the last slot are ignored, and slots without a child keep what they had.
    for (std::size_t i = 0; i < std::min(slots.size(), names.getChildCount()); ++i)
        slots[i] = GetXFANodeText(*names.getChildAt(i));
}

void fillNames(XFANodeImpl& names, std::span<xqString> full, std::span<xqString> abbreviated)
{
    // The first keyword of `abbr` selects the full names and a later one the abbreviated. With a
    // word that is none, neither list is touched.
    if (const auto isAbbreviated = findKeyword(names, XFATag::abbr))
        fillInOrder(names, *isAbbreviated ? abbreviated : full);
}

// Nothing reads a currency's own decimal symbol, which has no slot.
void fillByName(XFANodeImpl& list, std::span<xqString> slots)
{
    for (XFANodeImpl* item : list.children()) {
        const auto slot = findKeyword(*item, XFATag::name);
        if (!slot)
            return;
        // The slot follows from the keyword, not from the order of the items, and the last of two
        // items with the same name stays.
        if (*slot < slots.size())
            slots[*slot] = GetXFANodeText(*item);
    }
}

// With a digit as its decimal point, or another digit than 0 as its zero, a locale would show other
// numbers than the form has.
void dropMisleadingSymbols(std::array<xqString, 5>& symbols)
{
    for (xqString& symbol : symbols) {
        // The zero digit sits in the last slot and is told apart by its address.
        const bool isZero = &symbol == &symbols.back();
        bool hasDigit = false;
        for (std::size_t at = 0; at < symbol.length();) {
            // Gives -1 for a character that is no decimal digit, and knows the digits of other
            // scripts. nextCodePoint moves `at` on, which is why the loop has no step of its own.
            const std::int32_t digit
                = u_charDigitValue(static_cast<UChar32>(symbol.nextCodePoint(at)));
            hasDigit |= isZero ? digit == 0 : digit >= 0;
        }
        // The zero must have a digit of value 0 and the other symbols none: a zero of "1" is
        // cleared, and so is a decimal point of "5".
        if (hasDigit != isZero)
            symbol = xqString();
    }
}

// Only `locale` and `calendarSymbols` are descended into; the other tags known here fill their
// part of the record directly, and unknown ones are ignored.
void FillLocaleRecord(XFANodeImpl& node, LcRuntimeDataRecord& record)
{
    switch (node.getTag()) {
    case XFATag::locale:
    case XFATag::calendarSymbols:
        for (XFANodeImpl* child : node.children())
            FillLocaleRecord(*child, record);
        return;
    case XFATag::monthNames:
        return fillNames(node, record.monthNames, record.monthAbbrs);
    case XFATag::dayNames:
        return fillNames(node, record.dayNames, record.dayAbbrs);
    case XFATag::meridiemNames:
        return fillInOrder(node, record.meridiemNames);
    case XFATag::eraNames:
        return fillInOrder(node, record.eraNames);
    case XFATag::datePatterns:
        return fillByName(node, record.datePatterns);
    case XFATag::timePatterns:
        return fillByName(node, record.timePatterns);
    case XFATag::dateTimeSymbols:
        record.patternLetters[0] = GetXFANodeText(node);
        return;
    case XFATag::numberPatterns:
        return fillByName(node, record.numberPatterns);
    case XFATag::numberSymbols:
        fillByName(node, record.numberSymbols);
        return dropMisleadingSymbols(record.numberSymbols);
    case XFATag::currencySymbols:
        return fillByName(node, record.currency);
    case XFATag::typefaces:
        // Made even when no typeface follows, so that an empty list differs from one that isn't
        // stated.
        record.typefaces.emplace();
        for (XFANodeImpl* typeface : node.children())
            record.typefaces->push_back(typeface->getText(XFATag::name));
        return;
    default:
        return;
    }
}

void registerLocale(XFANodeImpl& locale, xqLocaleSet& locales)
{
    const xqString stated = locale.getText(XFATag::name);
    if (stated.isEmpty())
        ThrowXFAError(XFAError::cannotCreateLocale, {stated});
    LcRuntimeDataRecord record;
    FillLocaleRecord(locale, record);
    RegisterLocaleName(stated);
    const xqString name = NormaliseLocaleName(stated);
    // Comes after the record is filled, and so judges the symbols that dropMisleadingSymbols has
    // left. Raising here keeps the record out of the set.
    if (!NumberSymbolsDistinct(record))
        ThrowXFAError(XFAError::sameSeparators, {name});
    locales.registerRecord(name, std::move(record));
}

}

// The last function maps versions: 25 and below become 21, 26 stays, and 30 becomes 27.
const XFAPacketKind XFALocaleSetModelImpl::kind{XFATag::localeSet, XFANamespace::localeSetBase,
    "2.7", 27, GetXFALocaleSetSchema,
    [](XFAVersion version) -> XFAVersion { return version >= 26 ? std::min(version, 27u) : 21; }};

void XFALocaleSetModelImpl::loadPacket(xqElementImpl& packet, const XFACreatorInfo& creator)
{
    // Must come first, since registerLocales goes through the children that this creates.
    XFAPacketModelImpl::loadPacket(packet, creator);
    registerLocales();
}

void XFALocaleSetModelImpl::registerLocales()
{
    for (XFANodeImpl* locale : children()) {
        // Inside the loop, so that an error costs one locale and not those after it.
        try {
            registerLocale(*locale, *locales_);
        } catch (xqExFull& error) {
            error.severity = xfaWarning;
            addError(error);
        }
    }
}

bool XFALocaleSetModelImpl::isVersionSupported(XFAVersion version, XFAVersion available)
{
    // Versions up to 25 pass whatever is available; 26 needs at least 26.
    return version <= std::max(available, 25u);
}

xqRef<XFALocaleSetModelFactoryImpl> NewXFALocaleSetModelFactory()
{
    return makeRef<XFALocaleSetModelFactoryImpl>();
}

XFALocaleSetModelImpl* GetXFALocaleSetModel(XFAAppModelImpl& appModel, XFACreate create)
{
    return GetXFAPacketModel<XFALocaleSetModelFactoryImpl>(appModel, create, XFAAmongSeveral::last);
}
