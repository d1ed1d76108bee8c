#include "forms/fields/support/form_writing.h"

#include "forms/fields/testing.h"

using FormWritingTest = FieldsTest;

TEST_F(FormWritingTest, NobodyHearsOfWhatThePlugInWrites)
{
    const std::string widget = "/Type /Annot /Subtype /Widget /Rect [0 0 50 20] ";
    newForm({"<< /FT /Tx /T (text) " + widget + ">>", "<< /FT /Btn /T (box) " + widget + ">>",
        "<< /FT /Ch /Ff 131072 /T (list) /Opt [(a) (b)] " + widget + ">>"});
    int heard = 0;
    const auto count = [&](FormsNotificationRecord&) { ++heard; };
    const TestListener before(FormsNotification::FieldValueWillChange, count);
    const TestListener after(FormsNotification::FieldValueDidChange, count);
    const auto write = [&](const char* text, const char* choice) {
        find("text")->setValueText(plain(text));
        find("box")->setValueText(plain(text));
        find("list")->setValueText(plain(choice));
    };

    PDModel.clearDocFlags(document, ~0U);
    {
        const FormWriting writing(document);
        const FormWriting other(nullptr); // another document meanwhile
        write("On", "a");
        PDModel.setDocFlags(document, 1);
    }
    EXPECT_EQ(heard, 0);
    EXPECT_EQ(PDModel.getDocFlags(document), 0U);
    EXPECT_EQ(valueOf(find("text")) + valueOf(find("box")) + valueOf(find("list")), "OnOna");

    write("Off", "b");
    EXPECT_EQ(heard, 6);
}
