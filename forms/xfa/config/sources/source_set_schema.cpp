/*
 * Lays down the grammar of the `sourceSet` packet as one table: which elements there are, what may
 * stand in them, how often, and which defaults hold. The table is turned into a schema that the
 * packet's kind refers to by function. Code that reads a missing attribute gets its default from
 * here, so a changed default changes behaviour elsewhere.
 */
#include "forms/xfa/config/packets/packet_schema.h"
#include "forms/xfa/config/sources/source.h"
#include "forms/xfa/config/sources/source_set.h"
#include "forms/xfa/template/content/numbers.h"

// Returns the same schema at each call, by reference; callers don't own it.
const XFASchema& GetXFASourceSetSchema()
{
    using namespace XFAGrammar;
    using enum XFATag;
    constexpr XFASince always{10, 12};
    // The text content of an element, shared by the rows below that hold plain text or a typed
    // value.
    constexpr Row ownText = child(hashText, single, always);
    // The order of rows matters: attributes and children belong to the last element row above
    // them, and the indentation only shows this. Rows with `element` name a C++ class, the generic
    // ones a number instead. `source` opens at once unless told otherwise, because delayedOpen is
    // "0" here. `extras` may contain further `extras`, so they nest. `delete_` has its underscore
    // because the bare word is a C++ keyword.
    static constexpr Row rows[] = {
        // clang-format off
        element<XFASourceSetModelImpl>(sourceSet, nameIdUse),
            child(source, zeroOrMore, always),
        element<XFASourceImpl>(source, nameIdUse),
            attribute(name, always),
            attribute(db, XFASourceKind::ado, always),
            child(bind, zeroOrMore, always),
            child(command, zeroOrMore, always),
            child(connect, single, always),
        genericNode(bind, 32258, nameIdUse),
            attribute(ref, always),
            attribute(contentType, always),
            attribute(transferEncoding, XFATransferEncoding::none, always),
        genericNode(command, 32259, nameIdUse),
            attribute(root, always),
            attribute(timeout, integral("30"), always),
            child(query, single, always),
            child(update, single, always),
            child(insert, single, always),
            child(delete_, single, always),
        genericNode(connect, 32260, nameIdUse),
            attribute(delayedOpen, "0", always),
            attribute(timeout, integral("15"), always),
            child(connectString, single, always),
            child(extras, zeroOrMore, always),
            child(user, single, always),
            child(password, single, always),
        genericText(connectString, 32261, nameIdUse), ownText,
        genericText(delete_, 32262, nameIdUse), ownText,
        genericText(insert, 32263, nameIdUse), ownText,
        genericText(update, 32271, nameIdUse), ownText,
        genericText(select, 32269, nameIdUse), ownText,
        genericText(user, 32272, nameIdUse), ownText,
        genericText(password, 32266, nameIdUse), ownText,
        genericNode(query, 32267, nameIdUse),
            attribute(commandType, XFACommandType::unknown, always),
            child(select, single, always),
            child(recordSet, single, always),
            child(map, zeroOrMore, always),
        genericNode(recordSet, 32268, nameIdUse),
            attribute(cursorType, XFACursorType::forwardOnly, always),
            attribute(cursorLocation, XFACursorLocation::client, always),
            attribute(lockType, XFALockType::readOnly, always),
            attribute(max, integral("0"), always),
            attribute(bofAction, XFABofAction::moveFirst, always),
            attribute(eofAction, XFAEofAction::moveLast, always),
            child(extras, zeroOrMore, always),
        genericNode(map, 32264, nameIdUse),
            attribute(from, always),
            attribute(bind, always),
        genericNode(extras, 29331, nameIdUse),
            attribute(type, always),
            child(boolean, zeroOrMore, always),
            child(integer, zeroOrMore, always),
            child(text, zeroOrMore, always),
            child(extras, zeroOrMore, always),
        element<XFABooleanImpl>(boolean, nameIdUse), ownText,
        element<XFAIntegerImpl>(integer, nameIdUse), ownText,
        element<XFATextImpl>(text, nameIdUse), ownText,
        genericNode(param, 32265, nameIdUse),
        element<XFAProtoImpl>(proto),
        // clang-format on
    };
    // Built on the first call and kept until the program ends. The rows are static as well, so
    // they last as long as the schema does.
    static const XFAPacketSchema schema(XFASourceSetModelImpl::kind, rows);
    return schema;
}
