/*
 * Holds the grammar of the connection set packet as one table: the elements that may stand in it,
 * what represents them, and their attributes, children and version ranges. The table is wrapped in
 * a schema that is made once and handed out by reference.
 */
#include "forms/xfa/config/connections/connection_set.h"
#include "forms/xfa/config/connections/effective_policy.h"
#include "forms/xfa/config/packets/packet_schema.h"

// The packet kind holds this function and not the schema, while the schema is built from the kind.
// Building it at the first call keeps the two from needing each other during static
// initialisation.
const XFASchema& GetXFAConnectionSetSchema()
{
    using namespace XFAGrammar;
    using enum XFATag;
    // The range for whatever is valid in all versions that this table covers; the effective
    // policies, in contrast, begin at 28.
    constexpr XFASince always{21, 63};
    // The text child that the six plain text elements below have in common.
    constexpr Row ownText = child(hashText, single, always);
    static constexpr Row rows[] = {
        // clang-format off
        element<XFAConnectionSetModelImpl>(connectionSet),
            child(xmlConnection, zeroOrMore, always),
            child(xsdConnection, zeroOrMore, always),
            child(wsdlConnection, zeroOrMore, always),
        element<XFAWSDLConnectionImpl>(wsdlConnection),
            attribute(name, always),
            attribute(dataDescription, always),
            child(soapAction, single, always),
            child(soapAddress, single, always),
            child(wsdlAddress, single, always),
            child(operation, single, always),
            child(effectiveInputPolicy, single, {28, 63}),
            child(effectiveOutputPolicy, single, {28, 63}),
        element<XFAXMLConnectionImpl>(xmlConnection),
            attribute(name, always),
            attribute(dataDescription, always),
            child(uri, single, always),
        element<XFAXSDConnectionImpl>(xsdConnection),
            attribute(name, always),
            attribute(dataDescription, always),
            child(uri, single, always),
            child(rootElement, single, always),
        genericText(rootElement, 21765, nameIdUse), ownText,
        genericText(uri, 21766, nameIdUse), ownText,
        genericText(soapAction, 21767, nameIdUse), ownText,
        genericText(soapAddress, 21768, nameIdUse), ownText,
        genericText(wsdlAddress, 21769, nameIdUse), ownText,
        genericText(operation, 21770, nameIdUse), ownText,
            attribute(input, always),
            attribute(output, always),
        element<XFAEffectiveInputPolicyImpl>(effectiveInputPolicy, nameIdUse),
        element<XFAEffectiveOutputPolicyImpl>(effectiveOutputPolicy, nameIdUse),
        // clang-format on
    };
    // `rows` is static like the schema, so it stays valid for as long as the schema may refer to
    // it.
    static const XFAPacketSchema schema(XFAConnectionSetModelImpl::kind, rows);
    return schema;
}
