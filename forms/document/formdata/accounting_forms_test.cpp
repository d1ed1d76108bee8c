/*
 * Checks that a form counts as a QBXML form by the file name of an XSD connection's schema,
 * matched from its start and without regard to case.
 */
#include "forms/document/formdata/accounting_forms.h"

#include "forms/xfa/config/testing.h"

#include <gtest/gtest.h>

TEST(AccountingForms, AreKnownByTheFileNameOfASchema)
{
    using namespace XFATesting;
    const auto schema = [](const std::string& uri) {
        return "<xsdConnection><uri>" + uri + "</uri></xsdConnection>";
    };
    // One match among several connections is enough, and an empty or missing address beside it
    // does no harm.
    for (const auto& [connections, expected] :
        std::initializer_list<std::pair<std::string, bool>>{
            {schema("C:\\schemas\\QBXMLOrders.xsd"), true},
            {schema("") + "<xsdConnection/>" + schema("a/qbxml-sales.xsd") + schema("b.xsd"), true},
            {schema("myqbxml.xsd"), false},
            {schema("qbxml/schema.xsd"), false},
            {"<xmlConnection><uri>qbxml.xml</uri></xmlConnection>", false},
        })
        EXPECT_EQ(
            IsQBXMLForm(*Packets{packetOf<XFAConnectionSetModelImpl>(connections)}.xfa), expected)
            << connections;
    EXPECT_FALSE(IsQBXMLForm(*Packets{""}.xfa));
}
