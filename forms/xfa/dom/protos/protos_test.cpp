/*
 * Loads small forms from strings and checks what nodes get from their prototypes, often saving and
 * loading again to see that the result survives. Besides plain inheritance it covers names, rings,
 * overlong chains and content from another document. Where an error may either be thrown or be
 * listed by the loaded document, the tests gather both into one list.
 */
#include "forms/xfa/dom/compare/comparison.h"
#include "forms/xfa/dom/names/xfa_error_ids.h"
#include "forms/xfa/dom/testing.h"
#include "pellumo/testing/host_test.h"

#include <gmock/gmock.h>

using namespace XFATesting;
using testing::Contains;
using testing::HasSubstr;
using testing::IsEmpty;
using testing::Not;

namespace {

using Protos = pellumo::HostTest;

XFAProtoableNodeImpl& protoable(XFANodeImpl& node)
{
    return *castObject<XFAProtoableNodeImpl>(&node);
}

// Field b reaches p through a, a chain of two links. The subform copy states a field "one" that
// its prototype has as well, so the two must be merged by name.
const std::string form = xdpOf(R"(<subform name="s">
    <field name="a" use="#p"/>
    <field name="b" use="$template.s.a" w="1in"/>
    <subform name="copy" use="#group"><field name="one" w="9pt"/></subform>
    <proto>
      <field id="p" w="3cm" relevant="-print"><border><edge thickness="2pt"/></border></field>
      <subform id="group"><field name="one" presence="hidden"/><field name="two"/></subform>
    </proto></subform>)");

}

TEST_F(Protos, GiveWhatANodeDoesNotStateItself)
{
    const Document document(form);
    EXPECT_THAT(document.errors(), IsEmpty());
    EXPECT_EQ(document["s.a"].getText(XFATag::w).view(), "3cm");
    EXPECT_EQ(document["s.b"].getText(XFATag::w).view(), "1in");
    // Comes from p by way of a, though b states a width of its own.
    EXPECT_EQ(document["s.b.border.edge"].getText(XFATag::thickness).view(), "2pt");
    EXPECT_EQ(document["s.copy.one"].getText(XFATag::presence).view(), "hidden");
    // One merged "one" and the inherited "two"; a third child would mean that the names were not
    // matched.
    EXPECT_EQ(document["s.copy"].getChildCount(), 2u);

    // A change goes to the user alone, and only that is saved.
    document["s.b.border.edge"].setText("5pt", XFATag::thickness);
    document["s.a"].setText("", XFATag::relevant);
    const Document loaded(document.save());
    // Field a is the prototype of b, and must not have taken the 5pt set on its user.
    EXPECT_EQ(loaded["s.a.border.edge"].getText(XFATag::thickness).view(), "2pt");
    EXPECT_EQ(loaded["s.b.border.edge"].getText(XFATag::thickness).view(), "5pt");
    EXPECT_EQ(loaded["s.a"].getText(XFATag::relevant).view(), "");
    EXPECT_EQ(loaded["s.copy"].getChildCount(), 2u);
    EXPECT_TRUE(CompareXFANodes(&document.model(), &loaded.model()));
}

TEST_F(Protos, AnInheritedNameFollowsThePrototypeAmongManySiblings)
{
    std::string fields;
    // Enough siblings for looking up names to matter: the scope may hold an index, which has to
    // notice a name that changes only through a prototype.
    for (int i = 0; i < 100; ++i)
        fields += "<field/>";
    const Document document(xdpOf("<subform name='s'>" + fields
        + "</subform><subform><field id='a' name='a'/><field id='b' name='b'/></subform>"));
    XFANodeImpl& field = *document["s"].getChildAt(50);
    field.setText("#a", XFATag::use);
    EXPECT_EQ(&document["s.a"], &field);
    field.setText("#b", XFATag::use);
    EXPECT_EQ(&document["s.b"], &field);
    // The name from the former prototype must be gone, not just joined by the new one.
    EXPECT_FALSE(document["s"].getChildByName("a"_xa));
}

TEST_F(Protos, RingsAreRefused)
{
    const Document document(form);
    XFAProtoableNodeImpl& base = *protoable(document["s.a"]).getProto();
    // The base is p, and b already leads to it through a, so this would close a ring of three.
    EXPECT_EQ(errorOf([&] { base.setProto(protoable(document["s.b"])); }), XFAError::basedOnItself);
    // Reading an attribute that no node states walks the whole chain, and would not end if the
    // ring had been made.
    EXPECT_EQ(document["s.b"].getText(XFATag::presence).view(), "visible");

    for (const char* content :
        {"<subform name='s'><field id='a' use='#b'/><field id='b' use='#a'/></subform>",
            "<subform name='s' id='s'><subform use='#s'/></subform>"}) {
        std::vector<std::uint16_t> errors;
        // The lambda runs before push_back adds its code, so the list holds the document's own
        // errors and also whatever was thrown while loading.
        errors.push_back(errorOf([&] { errors = Document(xdpOf(content)).errors(); }));
        EXPECT_THAT(errors, Contains(XFAError::basedOnItself)) << content;
    }
}

TEST_F(Protos, ARefusedRingLeavesEverythingAsItWas)
{
    const Document document(form);
    const std::string before = document.save();
    XFANodeImpl& field = document["s.a"];
    EXPECT_EQ(
        errorOf([&] { field.setText("$template.s.b", XFATag::use); }), XFAError::basedOnItself);
    // This value comes from p through a, and shows that a has kept its old prototype.
    EXPECT_EQ(document["s.b"].getText(XFATag::relevant).view(), "-print");
    EXPECT_EQ(document.save(), before);
    // A refused reference left in the XML would raise the error again here.
    EXPECT_THAT(Document(document.save()).errors(), IsEmpty());
}

TEST_F(Protos, AChangedChildKeepsItsPlaceAmongInheritedOnes)
{
    const Document document(xdpOf("<subform name='s'><subform name='u' use='#g'/><proto>"
                                  "<subform id='g'><field name='x'/><field name='f'/>"
                                  "<field name='f'/></subform></proto></subform>"));
    // Only the second f changes. Saved alone, it would be matched with the first f on loading, and
    // the width would turn up on the wrong field.
    document["s.u.f[1]"].setText("5pt", XFATag::w);
    const Document loaded(document.save());
    EXPECT_EQ(loaded["s.u.f[1]"].getText(XFATag::w).view(), "5pt");
    EXPECT_TRUE(CompareXFANodes(&document.model(), &loaded.model()));
}

TEST_F(Protos, ChainsThatAreTooLongEnd)
{
    std::string content;
    // Each field uses the next, which makes 5000 links in a row. Merging recurses along them, so
    // an error has to stop it before the stack runs out.
    for (int i = 0; i < 5000; ++i)
        content += "<field id='f" + std::to_string(i) + "' use='#f" + std::to_string(i + 1) + "'/>";
    std::vector<std::uint16_t> errors;
    errors.push_back(errorOf([&] {
        errors = Document(xdpOf("<subform>" + content + "<field id='f5000'/></subform>")).errors();
    }));
    EXPECT_THAT(errors, Contains(XFAError::cannotBePlaced));
}

TEST_F(Protos, OtherDocumentsComeOnlyThroughAResolver)
{
    const Document fragment(xdpOf(
        "<subform name='lib'><subform name='address' w='5in'><field name='zip' id='z'/></subform>"
        "</subform>"));
    const std::string user
        = xdpOf("<subform name='s'><subform name='u' usehref='lib.xdp#som($template.lib.address)'/>"
                "</subform>");
    // This document has no resolver, so the reference brings in nothing.
    EXPECT_FALSE(Document(user)["s.u"].hasChildren());

    const XFAAppModel xfa = makeRef<XFAAppModelImpl>();
    xfa->addFactory(makeRef<Factory>());
    // Answers every request with the same model, whichever node asks.
    xfa->settings.fragmentResolver = [&](XFANodeImpl&) { return XFAModel(&fragment.model()); };
    xqFixedMemoryStreamFile stream(user);
    XFAXMLStorage().loadStream(*xfa, stream);
    xqMemoryStreamFile saved;
    XFAXMLStorage().saveStream(*xfa, saved);

    // Loaded without a resolver again, so the width and the child can only come from what was
    // saved.
    const Document loaded(saved.getData());
    EXPECT_EQ(loaded["s.u"].getText(XFATag::w).view(), "5in");
    // The copied id has been given a prefix, which keeps it apart from ids of the receiving
    // document.
    EXPECT_NE(loaded["s.u.zip"].getID().view(), "z");
    EXPECT_THAT(std::string(saved.getData()), Not(HasSubstr("usehref")));
}
