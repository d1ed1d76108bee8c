/*
 * Builds small forms from PDF dictionaries and checks what the adaptor says of their fields: first
 * the kind, taken from type, flags and format script, then the answers about use, the tab position
 * and the setting of a value.
 */
#include "forms/document/xfa_form/field_adaptor.h"

#include "forms/fields/testing.h"

namespace {

class FieldAdaptorTest : public FieldsTest {
protected:
    FieldAdaptor adaptorOf(const std::string& name)
    {
        return FindFieldAdaptor(document, CAS::Text::fromBytes(name.c_str()));
    }
};

// The script goes into a PDF string in parentheses, so callers escape the parentheses of their
// own.
std::string formattedBy(const std::string& name, const std::string& script)
{
    return "<< /T (" + name + ") /FT /Tx /Subtype /Widget /AA << /F << /S /JavaScript /JS ("
        + script + ") >> >> >>";
}

}

TEST_F(FieldAdaptorTest, TheFormatTellsWhatATextFieldHolds)
{
    using Kind = FieldAdaptor::Kind;
    newForm({formattedBy("date", "AFDate_FormatEx\\(\"yyyy\"\\)"),
        formattedBy("percent", "AFPercent_Format\\(2, 0\\)"),
        formattedBy("time", "AFTime_Format\\(0\\)"),
        "<< /T (secret) /FT /Tx /Ff 8192 /Subtype /Widget >>",
        "<< /T (sign) /FT /Sig /Subtype /Widget >>"});
    for (const auto& [name, kind] : std::initializer_list<std::pair<const char*, Kind>>{
             {"date", Kind::dateTime},
             {"percent", Kind::numeric},
             {"time", Kind::text},
             {"secret", Kind::password},
             {"sign", Kind::signature},
             {"missing", Kind::unknown},
         })
        EXPECT_EQ(adaptorOf(name).getKind(), kind) << name;
}

TEST_F(FieldAdaptorTest, FieldsTellHowTheyCanBeUsed)
{
    // 4103 is 4096 + 4 + 2 + 1: multiline, not exported, required and read-only. /F 2 hides the
    // widget.
    newForm({"<< /T (open) /FT /Tx /Subtype /Widget >>",
        "<< /T (closed) /FT /Tx /Ff 4103 /Subtype /Widget /F 2 >>"});
    const FieldAdaptor open = adaptorOf("open");
    const FieldAdaptor closed = adaptorOf("closed");
    const auto describe = [&](const FieldAdaptor& field) {
        std::string text;
        // One digit for each question, in this order, and then the tab position. "0010110 0" is
        // exported, visible, editable, and first on the page; "1101000 1" is read-only, required,
        // multiline, and second.
        for (const bool answer :
            {field.isReadOnly(), field.isRequired(), field.isExported(), field.isMultiline(),
                field.isVisible(document), field.isEditable(document), field.isSigned()})
            text += answer ? '1' : '0';
        return text + " " + std::to_string(field.getTabPosition({}));
    };
    EXPECT_EQ(describe(open), "0010110 0");
    EXPECT_EQ(describe(closed), "1101000 1");

    EXPECT_TRUE(adaptorOf("open").setValueText(CAS::Text::fromBytes("typed")));
    EXPECT_EQ(valueOf(find("open")), "typed");
}
