/*
 * Checks that sources refuse to work without asking anybody, that protected data stops the methods
 * that might change it, and that `extras` hold typed values. Packets are loaded from text, and
 * methods are called by name as a script would, so that the registered checks run too.
 */
#include "forms/xfa/config/sources/source.h"
#include "forms/xfa/dom/names/xfa_error_ids.h"

#include "forms/xfa/config/testing.h"
#include "forms/xfa/data/model/data_factory.h"
#include "forms/xfa/dom/script/script_class.h"

#include <gtest/gtest.h>

using namespace XFATesting;

TEST(Source, NoDatabaseIsOpenedAndNobodyIsAsked)
{
    // An error of 0 stands for none. The bare `<source/>` is refused because its missing `connect`
    // counts as not delayed.
    for (const auto& [sources, error] :
        {std::pair{"", 0}, {"<source><connect delayedOpen='1'/></source>", 0},
            {"<source/>", XFAError::notApplicable}}) {
        const Packets document(packetOf<XFASourceSetModelImpl>(sources));
        XFASourceSetModelImpl* model = GetXFASourceSetModel(*document.xfa);
        // Fails the test if it is called at all.
        model->setDataSourceCallback([](auto...) { return ADD_FAILURE(), true; });
        EXPECT_EQ(errorOf([&] { OpenImmediateXFASources(model); }), error) << sources;
    }
}

TEST(Source, DataThatIsClosedToScriptsStopsWhatWouldChangeIt)
{
    const Packets document(
        packetOf<XFASourceSetModelImpl>(
            "<source name='s'><command/><command><query><map from='b' bind='#x'/>"
            "<map from='c' bind='#lost'/><map/><map from='A' bind='#y'/></query>"
            "</command><bind id='x' ref='total'/><bind id='y' ref='gone'/></source>")
            + "<xfa:datasets xmlns:xfa='" + XFANamespace::data
            + "'><xfa:data><order><total>1</total><note/></order></xfa:data></xfa:datasets>",
        makeRef<XFADataModelFactoryImpl>());
    auto& source = document.at<XFASourceImpl>("s");
    // Of the four maps, the one with the unknown id and the empty one drop out. Sorted without
    // regard to case, "A" comes first, and its bind refers to "gone".
    ASSERT_EQ(source.getColumnBindings().size(), 2u);
    EXPECT_EQ(source.getColumnBindings()[0].reference, "gone");

    const auto call
        = [&](const char* name) { return errorOf([&] { source.callScriptMethod(name, {}); }); };
    // No column is bound to `note`, so closing it must not hold anything up: every method gets as
    // far as its own refusal.
    document["$data.order.note"].setAccessDenied(true);
    for (const XFAScriptMethodRecord& method : XFASourceImpl::scriptClass().methods())
        EXPECT_EQ(call(method.name), XFAError::notApplicable) << method.name;
    // `total` is bound through "#x". Now `next` fails in the check, while `isEOF`, which is
    // registered without one, still reaches its refusal.
    document["$data.order.total"].setAccessDenied(true);
    EXPECT_EQ(call("next"), XFAError::notAllowed);
    EXPECT_EQ(call("isEOF"), XFAError::notApplicable);

    // With no data there is no current record, so nothing forbids a change.
    EXPECT_TRUE(Packets(packetOf<XFASourceSetModelImpl>("<source name='s'/>"))
                    .at<XFASourceImpl>("s")
                    .checkBoundDataModifiable());
}

TEST(Source, ExtrasAreTypedValues)
{
    const Packets document;
    document.load(everyElement());
    XFANodeImpl& extras = document["$sourceSet.orders.connect.#extras"];
    // The value has the type of its element, hence the different getters below.
    const auto valueOf = [&](const char* name) {
        return extras.resolveNode(name)->getScriptProperty("value").value();
    };
    EXPECT_TRUE(valueOf("b").getBoolean());
    EXPECT_EQ(valueOf("i").getInteger(), 2);
    EXPECT_EQ(valueOf("t").getString(), "3");
    // Setting the property by the child's name on `extras` changes the value of that child.
    extras.setScriptProperty("t", "longer"_xq);
    EXPECT_EQ(valueOf("t").getString(), "longer");
}
