/*
 * These tests build small forms from template snippets, sometimes with data, and check the queries
 * that run on the merged result. They cover the guarded walk over fields, rich text values, copies
 * that no longer inherit, accessible names and the saving of nodes made by scripts. Forms are held
 * as const, but the nodes under them are still changed by scripts and by some of the calls tested.
 * Expected values are mostly compared as names or as saved XML.
 */
#include "forms/engine/base/engine_error_ids.h"
#include "forms/xfa/form/merge/form_merge.h"
#include "forms/xfa/form/nodes/proto_copy.h"
#include "forms/xfa/form/testing.h"
#include "forms/xfa/layout/layout_queries.h"
#include "forms/xfa/template/queries/field_visiting.h"
#include "forms/xfa/template/queries/rich_values.h"

#include <gmock/gmock.h>

using namespace XFATesting;
using testing::HasSubstr;

TEST(XFAFormQueries, FieldsAreVisitedInOrderAndByOneWalkAtATime)
{
    const Form form(fieldOf("a") + rowsOf(fieldOf("b"), "min='0' initial='3' max='-1'")
        + "<exclGroup>" + fieldOf("c") + "</exclGroup>" + fieldOf("d"));
    const XFANode model = &form.model();
    // A visitor that throws has to leave the guard released. Otherwise the walk below would be
    // refused and names would stay empty.
    EXPECT_EQ(errorOf([&] {
        VisitFormFieldsGuarded(
            model, [](XFANodeImpl&) -> bool { ThrowEngineError(EngineError::internal); });
    }),
        EngineError::internal);

    std::string names;
    EXPECT_FALSE(VisitFormFieldsGuarded(model, [&](XFANodeImpl& field) {
        // The inner visitor would accept every field, so false can only mean that the walk was
        // refused while the outer one runs.
        EXPECT_FALSE(VisitFormFieldsGuarded(model, [](XFANodeImpl&) { return true; }));
        names += nameOf(field);
        // Of the three rows, the second goes while the first is being visited. The walk must carry
        // on with the remaining one, which gives a, b, b, c. It stops at c, inside the exclGroup,
        // so d isn't reached.
        if (names == "ab")
            form.run("_Row.removeInstance(1)");
        return names.back() != 'c';
    }));
    EXPECT_EQ(names, "abbc");
}

TEST(XFAFormQueries, RichTextComesOnOneLine)
{
    const auto valueOf = [](const std::string& type, const std::string& content) {
        return "<ui><textEdit/></ui><value><exData contentType='" + type + "'>" + content
            + "</exData></value>";
    };
    const Form form(
        fieldOf("rich",
            valueOf("text/html",
                "<body xmlns='http://www.w3.org/1999/xhtml'>\n<p>a &amp;&#xD;\nb</p></body>"))
        + fieldOf("plain", valueOf("text/plain", "&lt;p/>"))
        + fieldOf("text", "<ui><textEdit multiLine='1'/></ui>"));
    const std::string markup = GetRichTextValueString(&form.at("rich")).c_str();
    // The raw line feed goes, while the escaped carriage return stays as a reference and the
    // ampersand stays escaped.
    EXPECT_THAT(markup, HasSubstr("<p>a &amp;&#xD;b</p>"));
    EXPECT_EQ(markup.find('\n'), markup.npos);
    // Once unescaped this content looks like markup, but its contentType says plain text, and that
    // decides.
    EXPECT_FALSE(GetRichTextValue(&form.at("plain")));
    EXPECT_FALSE(GetRichTextValue(&form.at("text")));

    const XFALayoutNode rich = makeRef<XFALayoutNodeImpl>(form.at("rich"));
    const XFALayoutNode text = makeRef<XFALayoutNodeImpl>(form.at("text"));
    EXPECT_TRUE(IsRichTextEdit(rich) && !IsMultiLineTextEdit(rich));
    EXPECT_TRUE(IsMultiLineTextEdit(text) && !IsRichTextEdit(text));
}

TEST(XFAFormQueries, ACopyOwnsWhatItsOriginalInherits)
{
    const Form form(subformOf("s",
                        "<field name='f' w='2in'><font size='7pt'/></field>"
                            + rowsOf(fieldOf("g"), "min='1' max='-1'")),
        "<s><f>typed</f></s>");
    const std::string before = form.save();
    // The field is copied once on its own and once as a child of its subform, so inherited values
    // must arrive at both depths.
    for (const char* expression : {"s.f", "s"}) {
        const XFANode copy = CreateProtoCopy(&form.at(expression));
        EXPECT_FALSE(castObject<XFAProtoableNodeImpl>(copy.get())->hasProto());
        for (const char* part : {"name='f'", "w='2in'", "size='7pt'", "locale='en_US'"})
            EXPECT_THAT(savedXML(*copy), HasSubstr(part));
        XFANodeImpl* field
            = copy->getTag() == XFATag::field ? copy.get() : copy->getChildByName("f"_xa);
        EXPECT_EQ(GetXFARawValueText(*field).view(), "typed");
    }
    // Making a copy must neither leave a merge open nor alter the form it was taken from.
    EXPECT_FALSE(form.model().merge().isBuilding());
    EXPECT_EQ(form.save(), before);
}

TEST(XFAFormQueries, ReadingAnEmptyTextDoesNotTakeAFieldsNameAway)
{
    const Form form(fieldOf("f", "<assist><speak/><toolTip>tip</toolTip></assist>"));
    // The call is made for its side effects alone: whatever it leaves under speak is empty, and
    // the toolTip must still supply the name.
    form.at("f.assist.speak").getOneOfChild();
    EXPECT_EQ(XFAFormModelImpl::getAccessibleName(&form.at("f")).view(), "tip");
}

TEST(XFAFormQueries, ContentThatAScriptMadeIsSavedAsXML)
{
    const Form form(fieldOf("f", "<value><exData/></value>"));
    for (const XFATag tag : {XFATag::hashXML, XFATag::hashXHTML}) {
        form.at("f.value.#exData").setOneOfChild(form.model().createNode(tag).get());
        // A tag that starts with a number sign is no valid element name in XML, so it must not
        // reach the saved text.
        EXPECT_THAT(savedXML(form.at("f")), testing::Not(HasSubstr("<#")));
    }
}
