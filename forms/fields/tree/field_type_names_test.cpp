/*
 * Checks the translation from dictionaries to types, and the flags and sizes that new fields start
 * with. The expected values follow from the table of types and from the order in which
 * GetFieldTypeOfDict makes its tests.
 */
#include "forms/fields/tree/field_type_names.h"

#include "forms/fields/testing.h"
#include "forms/host/preferences/preferences.h"

using FieldTypeNamesTest = FieldsTest;

TEST_F(FieldTypeNamesTest, ADictionaryTellsItsType)
{
    newForm({});
    // 49152 is 32768 + 16384, radio and no toggle to off, here inherited from the parent. 98304 is
    // 65536 + 32768, where pushbutton wins over radio. The name with "signatureblock" also
    // contains "signature", so it depends on the order of the table.
    for (const auto& [dictionary, expected] :
        std::initializer_list<std::pair<const char*, const char*>>{
            {"<< /FT /Tx >>", "Tx"},
            {"<< /FT /Tx /PMD << >> >>", "Barcode"},
            {"<< /FT /Tx /T (1_sv_signer_signatureblock) >>", "ZqSigBlock"},
            {"<< /FT /Tx /T (1_sv_sender_signature) /PMD << >> >>", "ZqSig"},
            {"<< /Parent << /FT /Btn /Ff 49152 >> >>", "RadioButton"},
            {"<< /FT /Btn /Ff 98304 >>", "Button"},
            {"<< /FT /Btn >>", "CheckBox"},
            {"<< /FT /Ch /Parent << /Ff 131072 >> >>", "ComboBox"},
            {"<< /FT /Ch /Ff (no number) >>", "ListBox"},
            {"<< /FT /Other >>", "Other"},
        })
        EXPECT_STREQ(Core.getAtomString(GetFieldTypeOfDict(parse(dictionary))), expected);
    EXPECT_EQ(GetFieldTypeOfDict(parse("<< >>")), Atom::none);
}

TEST_F(FieldTypeNamesTest, NewFieldsStartWithWhatSuitsTheirType)
{
    // 0x1003 & 0xFFF leaves 0x003, and the radio button's own flags add 0xC000.
    EXPECT_EQ(FlagsForNewField("RadioButton"_atom, 0x1003), 0xC003u);
    Fixed width = 0, height = 0;
    GetDefaultWidgetSize("ListBox"_atom, width, height);
    EXPECT_EQ(std::pair(width, height), std::pair(fixedFromInt(100), fixedFromInt(72)));
    // The preference has the height as -80, which must come back as 80.
    WritePref("ListBox Properties", "WidgetSize", {120.0, -80.0});
    GetDefaultWidgetSize("ListBox"_atom, width, height);
    EXPECT_EQ(std::pair(width, height), std::pair(fixedFromInt(120), fixedFromInt(80)));
}
