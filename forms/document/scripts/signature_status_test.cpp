#include "forms/document/scripts/testing.h"
#include "forms/fields/above/scripts.h"

using SignatureStatusTest = FormScriptTest;

TEST_F(SignatureStatusTest, SignaturesAreCheckedByTheViewerWhereItDoesThat)
{
    showForm({widget("s", "/FT /Sig")});
    EXPECT_EQ(ValidateSignature(document, find("s")), 1);
    run("Object.getPrototypeOf(getField('s')).signatureValidate = function (handler) {"
        " return this.name == 's' && handler ? 4 : 0; }");
    EXPECT_EQ(ValidateSignature(document, find("s")), 4);
}
