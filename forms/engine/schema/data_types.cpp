/*
 * Turns the names of XML Schema's built-in types into codes, and folds the codes of a union's
 * members into one. Both functions rest on the numeric order of xqASTypeCode, because ranges of
 * types are tested by comparing codes.
 */
#include "forms/engine/schema/data_types.h"

xqASTypeCode BuiltinTypeCodeOfName(xqAtom localName)
{
    // The position in this list is the code, less one: "string" at index 0 gives 1, "integer" at
    // index 31 gives 32. Inserting or reordering a name shifts the codes after it away from the
    // enum.
    static constexpr std::string_view names[] = {"string", "boolean", "float", "double", "decimal",
        "hexBinary", "base64Binary", "anyURI", "QName", "duration", "dateTime", "date", "time",
        "gYearMonth", "gYear", "gMonthDay", "gDay", "gMonth", "NOTATION", "normalizedString",
        "token", "language", "NMTOKEN", "NMTOKENS", "Name", "NCName", "ID", "IDREF", "IDREFS",
        "ENTITY", "ENTITIES", "integer", "nonPositiveInteger", "negativeInteger", "long", "int",
        "short", "byte", "nonNegativeInteger", "unsignedLong", "unsignedInt", "unsignedShort",
        "unsignedByte", "positiveInteger"};
    const auto* name = std::ranges::find(names, localName.view());
    return name == std::end(names) ? xqASTypeCode::unknown
                                   : static_cast<xqASTypeCode>(name - names + 1);
}

xqASTypeCode CombineUnionTypeCodes(xqASTypeCode soFar, xqASTypeCode member)
{
    using enum xqASTypeCode;
    const auto isWhole
        = [](xqASTypeCode code) { return code >= integer && code <= positiveInteger; };
    const auto isNumber = [&](xqASTypeCode code) {
        return isWhole(code) || (code >= floatNumber && code <= decimal);
    };
    // Unknown is the starting value of a fold, so the first member's code is taken as it is.
    if (soFar == member || soFar == unknown)
        return member;
    // Two different whole types meet in intNumber, such as long and byte; long with decimal gives
    // floatNumber.
    if (isNumber(soFar) && isNumber(member))
        return isWhole(soFar) && isWhole(member) ? intNumber : floatNumber;
    return soFar >= dateTime && soFar <= time ? dateTime : string;
}
