/*
 * Drives the host calls that add signature fields, submit buttons and page subforms to an open XFA
 * form, and checks the answers. Results are read back by the expression that a call returns: from
 * the layout for the place, from the form node for its properties, or from the document's field
 * for its widget. Some tests save and open the file again, so that what was added must be in the
 * file and not just in memory. Rectangles go in with y counted from the bottom of the page, while
 * the layout counts from the top.
 */
#include "forms/document/xfa_form/mirror/field_author.h"

#include "forms/document/xfa_form/testing.h"
#include "forms/fields/access/edit_rights.h"
#include "forms/fields/base/field.h"
#include "forms/util/strings/engine_strings.h"
#include "pellumo/api/xfa.h"

#include <gmock/gmock.h>

using namespace testing;

namespace {

constexpr FixedPoint at(int x, int y)
{
    return {fixedFromInt(x), fixedFromInt(y)};
}

class FieldAuthor : public LiveXFATest {
protected:
    // Gives the name of the new field, or "no " before whatever name came back. A test for exactly
    // "no " therefore also checks that a refused request left the name empty.
    std::string add(const char* kind, FixedPoint corner, FixedPoint opposite)
    {
        const CAS::Text wanted = text(kind).toText();
        CAS::Text name;
        const bool isMade
            = XFA.syncWidgetToXFA(document, 0, corner, opposite, wanted.handle(), name.handle());
        return (isMade ? "" : "no ") + name.utf8();
    }
    // Asks the layout and not the widget, so it tells where the form itself puts the field.
    // Lengths are rounded to whole points, which hides the small loss of converting units.
    std::string place(const xqString& expression)
    {
        const XFALayoutNode piece
            = FindLayoutNode(context->getLayout(), FindXFAFieldNode(context.get(), expression));
        if (!piece)
            return "nowhere";
        const xqMeasurePoint corner = piece->getAbsolutePosition();
        const auto points = [](const xqMeasurement& length) {
            return std::to_string(std::lround(length.toUnits(MeasureUnit::point)));
        };
        return points(corner.x) + "," + points(corner.y) + " " + points(piece->getWidth()) + "x"
            + points(piece->getHeight());
    }
};

}

TEST_F(FieldAuthor, FieldsThatAreAddedStandWhereTheyWereDrawn)
{
    openLive("<subform name='S' x='100pt' y='100pt' w='200pt' h='100pt'/>");
    ASSERT_TRUE(context);
    const std::string signature = add("signature", at(150, 650), at(250, 600));
    EXPECT_THAT(signature, EndsWith("SignatureField1[0]"));
    // The top edge at 650 is 792 - 650 = 142 from the top of the page. The size is 250 - 150 by
    // 650 - 600.
    EXPECT_EQ(place(xqString(signature)), "150,142 100x50");
    // The first name is taken, so the number goes up.
    EXPECT_THAT(add("signature", at(120, 640), at(140, 630)), EndsWith("SignatureField2[0]"));
    EXPECT_EQ(add("button", at(0, 9), at(9, 0)), "no ");

    // Two corners at 0 stand for no place. The field is still made and can be found, but must not
    // show.
    const std::string unseen = add("signature", {}, {});
    EXPECT_EQ(
        FindXFAFieldNode(context.get(), xqString(unseen))->getEnum<XFAPresence>(XFATag::presence),
        XFAPresence::invisible);
    // Buttons are counted apart from signatures: this one gets number 1 although signature fields
    // were added before it.
    const std::string submit = add("submitButton", at(150, 650), at(250, 600));
    EXPECT_THAT(submit, EndsWith("ButtonField1[0]"));

    SaveParams params;
    params.flags = SaveParams::full;
    PDModel.saveWithParams(document, &params);
    // The expressions from before the save must still lead to the same fields.
    openFile("form.pdf");
    ASSERT_TRUE(context);
    EXPECT_EQ(place(xqString(signature)), "150,142 100x50") << "it is still there";
    EXPECT_TRUE(FindXFAFieldNode(context.get(), xqString(submit)));
}

// The form is not interactive, so its own fields get no counterpart in the document. Signature
// fields that are added must get one all the same, with a widget, whether they can be seen or not.
TEST_F(FieldAuthor, AFormThatNobodyFillsInCanBeSigned)
{
    openXFA("<pageSet><pageArea><contentArea w='580pt' h='700pt'/><medium short='612pt' "
            "long='792pt'/></pageArea></pageSet><subform w='500pt' h='500pt'/><field name='own' "
            "w='99pt' h='20pt'><ui><signature/></ui></field>",
        {},
        "<config xmlns='http://www.xfa.org/schema/xci/3.1/'><present><pdf><interactive>0"
        "</interactive></pdf></present><viewer><viewer7><dynamicRender>required</dynamicRender>"
        "</viewer7></viewer></config>");
    ASSERT_TRUE(context);
    const std::string unseen = add("signature", {}, {});
    const std::string seen = add("signature", at(150, 650), at(250, 600));
    for (const std::string& name : {unseen, seen}) {
        ASSERT_THAT(name, StartsWith("form[0]."));
        CPDField* const added = find(name);
        ASSERT_TRUE(added) << name;
        EXPECT_EQ(added->getType(), "Sig"_atom);
        EXPECT_TRUE(added->getWidget(0));
    }
    EXPECT_FALSE(find("form[0].own[0]")) << "it is as dead as the others";
    // A new merge and newly written pages must not lose the widget.
    GetXFAFormModel(context->getAppModel())->remerge();
    context->rendering().rerender();
    EXPECT_TRUE(find(seen)->getWidget(0));

    // Looks the field up on each call, since opening the file again leaves no old pointer that
    // could be used.
    const auto place = [&] { return PDModel.getAnnotRect(find(seen)->getWidget(0)->getAnnot()); };
    const FixedRect before = place();
    // A signature dictionary as the value makes the field count as signed. After the save it must
    // still be signed and stand in the same place.
    Cos.putDictEntry(find(seen)->getDict(), "V"_atom, parse("<</Type /Sig /Contents <00>>>"));
    PDModel.saveDoc(document, SaveParams::full, nullptr, nullptr);
    openFile("form.pdf");
    ASSERT_TRUE(find(seen));
    EXPECT_TRUE(IsFieldSigned(*find(seen)));
    EXPECT_EQ(place(), before);
}

// Each container is refused for a reason of its own: Row may repeat without limit, Screen is left
// out in print, and Flow places its content itself. The area inside Row does not help, as it would
// repeat with it.
TEST_F(FieldAuthor, OnlyContainersThatStandStillTakeFields)
{
    rootAttributes = "layout='tb'";
    const std::string others
        = "<subform name='Row' w='200pt' h='100pt'><occur max='-1'/><area name='a'/></subform>"
          "<subform name='Screen' relevant='-print' w='200pt' h='100pt'/>"
          "<subform name='Flow' layout='tb' w='200pt' h='100pt'/>";
    openLive(others);
    ASSERT_TRUE(context);
    EXPECT_FALSE(XFA.checkXFAContent(document));
    EXPECT_EQ(add("signature", at(20, 760), at(60, 740)), "no ");

    // The subforms are stacked, each 100pt high, so Still begins 300pt below the top of Row. The
    // point at y 760 falls in Row, and the one at 450 in Still.
    openLive(others + "<subform name='Still' w='200pt' h='100pt'/>");
    ASSERT_TRUE(context);
    EXPECT_TRUE(XFA.checkXFAContent(document));
    CAS::Text text;
    FixedRect rect, found;
    // Starts at a number that no page has, so that the 0 below must come from the call.
    std::int32_t page = -1;
    EXPECT_TRUE(XFA.findNextXFAContainer(document, 0, text.handle(), &rect, &page));
    EXPECT_THAT(text.utf8(), EndsWith("Still[0]"));
    EXPECT_EQ(page, 0);
    EXPECT_FALSE(
        XFA.findXFAContainerAt(document, 0, at(20, 760), at(60, 740), text.handle(), &found));
    EXPECT_TRUE(
        XFA.findXFAContainerAt(document, 0, at(20, 450), at(60, 440), text.handle(), &found));
    EXPECT_EQ(found, rect);
}

TEST_F(FieldAuthor, PagesComeAndGoAtBothEnds)
{
    openLive("<field name='f' w='99pt' h='20pt'><ui><textEdit/></ui></field>");
    ASSERT_TRUE(context);
    CAS::Text expression;
    FixedRect rect;
    std::int32_t page = -1;
    ASSERT_TRUE(XFA.insertPageSubform(
        document, fixedFromInt(700), fixedFromInt(650), 2, expression.handle(), &rect, &page));
    EXPECT_EQ(rect.right - rect.left, fixedFromInt(580)) << "as wide as the content area";
    EXPECT_EQ(rect.top - rect.bottom, fixedFromInt(650));
    std::int16_t isRemoved = 0;
    // The new subform has no field in it, so fitting it to its field takes it away instead, and
    // the call still succeeds.
    EXPECT_TRUE(XFA.updateXFANodeAttributes(document, expression.handle(), &isRemoved));
    EXPECT_TRUE(isRemoved);
    EXPECT_EQ(place(xqString(expression.utf8())), "nowhere");
    CAS::Text nothing;
    EXPECT_FALSE(XFA.updateXFANodeAttributes(document, nothing.handle(), &isRemoved));
}
