/*
 * Runs the private field services against forms made for each test: creating a field by name,
 * type, page and rectangle, and deleting by name or by dictionary. The tests look at what is left
 * in the document, its fields and annotations, and not just at what the calls return. The last one
 * repeats a deletion with and without a permission grant.
 */
#include "forms/fields/undo/field_edit_undo.h"

#include "forms/document/pageview/documents/testing.h"
#include "forms/fields/access/form_permissions.h"
#include "forms/fields/testing.h"
#include "forms/host/values/text.h"
#include "pellumo/api/forms_private.h"

#include <cstdlib>

namespace {

constexpr FixedRect box(int left, int top, int right, int bottom)
{
    return {fixedFromInt(left), fixedFromInt(top), fixedFromInt(right), fixedFromInt(bottom)};
}

class FieldServicesTest : public FormFileTest {
protected:
    FieldServicesTest() { Core.getTable(Core.atomFromString(FormsPrivate.name), 0x10000); }

    CPDField* create(const char* name, const char* type, int page = 0)
    {
        // The rectangle is meant as the page is seen, from the lower left corner of its visible
        // part.
        const auto [left, top, right, bottom] = box(10, 40, 30, 5);
        return FormsPrivate.createField(
            document, CAS::Text::fromBytes(name).handle(), type, page, left, top, right, bottom);
    }
    void remove(const char* name)
    {
        FormsPrivate.deleteFieldByName(document, CAS::Text::fromBytes(name).handle());
    }
};

}

TEST_F(FieldServicesTest, NewFieldsLieWhereTheyAreSeenOnATurnedPage)
{
    // The crop box spans 20 to 180 across and 10 to 90 upwards. Unturned, the rectangle is moved
    // by 20 and 10, so left 10 becomes 30 and top 40 becomes 50. At 90 degrees the seen bottom is
    // the right edge of the page: the seen heights 5 and 40 become 180 - 5 = 175 and 180 - 40 =
    // 140, and the seen left 10 becomes the bottom at 10 + 10 = 20.
    for (auto [degrees, expected] : {std::pair{0, box(30, 50, 50, 15)}, {90, box(140, 40, 175, 20)},
             {180, box(150, 85, 170, 50)}, {270, box(25, 80, 60, 60)}}) {
        openForm("", {}, "/CropBox [20 10 180 90] /Rotate " + std::to_string(degrees));
        CPDField* field = create("a.b", "checkbox");
        ASSERT_TRUE(field && field == find("a.b"));
        EXPECT_EQ(field->getType(), "CheckBox"_atom);
        EXPECT_EQ(PDModel.getAnnotRect(field->getWidget(0)->getAnnot()), expected) << degrees;
        EXPECT_EQ(field->getWidget(0)->getRotation(), degrees);
    }
}

TEST_F(FieldServicesTest, WhatCantBeMadeLeavesNoWidget)
{
    openForm("", {});
    CPDField* field = create("a.b", "text");
    // In turn: a type in the wrong case, no name, an empty part in the middle and at the end, a
    // name that is already a parent, a name taken by another type, and a name below a field that
    // has a widget.
    for (auto [name, type] : {std::pair{"c", "Text"}, {"", "text"}, {"c..d", "text"},
             {"c.", "text"}, {"a", "text"}, {"a.b", "button"}, {"a.b.c", "text"}})
        EXPECT_EQ(create(name, type), nullptr) << name << ' ' << type;
    EXPECT_EQ(create("c", "text", 1), nullptr);
    EXPECT_EQ(annotationCount(), 1);
    // The same name and type is no failure: the existing field is returned with one more widget.
    EXPECT_EQ(create("a.b", "text"), field);
    EXPECT_EQ(field->getWidgetCount(), 2u);
}

TEST_F(FieldServicesTest, AFieldGoesWithAllWidgetsBelowIt)
{
    openForm("", {});
    PDModel.releasePage(PDModel.createPage(document, 0, box(0, 100, 100, 0)));
    for (const int page : {0, 1})
        for (const char* name : {"a.b", "a.c", "d", "e"})
            create(name, "text", page);
    bool wasMarked = false;
    const TestListener listener{FormsNotification::FieldWillBeRemoved,
        [&](FormsNotificationRecord&) { wasMarked = FieldDeletionMark::isSet(); }};
    // Removing the parent takes a.b and a.c along. A name that nobody has and an empty one must
    // leave the other fields alone.
    for (const char* name : {"a", "nobody", ""})
        remove(name);
    FormsPrivate.deleteFieldByDict(document, find("d")->getDict());
    EXPECT_FALSE(find("a") || find("a.b") || find("d"));
    EXPECT_EQ(annotationCount(), 1);
    EXPECT_TRUE(wasMarked && !FieldDeletionMark::isSet());
}

TEST_F(FieldServicesTest, WhatSecurityRefusesIsPermittedWithinAGrantAlone)
{
    ASSERT_EQ(std::system(("qpdf --encrypt '' owner 256 --modify=none -- resources/sample.pdf "
                  + file.string())
                              .c_str()),
        0);
    openFile();
    EXPECT_FALSE(CanEditFormFields(nullptr, view) || CanFillInForm(document, nullptr)
        || CanFillInSignatureFields(document));
    remove("name");
    EXPECT_NE(find("name"), nullptr);
    {
        const ScopedPermissionGrant outer{document, permissionForm, fillInOperation};
        {
            // A second grant of the same kind ends before the outer one does, and its end must not
            // take the outer one away.
            const ScopedPermissionGrant again{document, permissionForm, fillInOperation};
            const ScopedPermissionGrant other{document, permissionForm, removeOperation};
            remove("name");
        }
        EXPECT_EQ(find("name"), nullptr);
        EXPECT_TRUE(CanFillInForm(nullptr, view));
        EXPECT_FALSE(CanFillInSignatureFields(document));
    }
    EXPECT_FALSE(CanFillInForm(nullptr, view));
}
