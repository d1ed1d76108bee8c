/*
 * Checks that a header value can't start a header line of its own, and that access without a
 * document is allowed.
 */
#include "forms/util/web/header_cab.h"

#include "forms/util/web/web_urls.h"
#include "pellumo/testing/host_test.h"

using WebTest = pellumo::HostTest;

TEST_F(WebTest, HeadersCanNotForgeOthers)
{
    HeaderCab header("\n");
    header.parse("a: 1\nb:2\nc\nd: ");
    // "c" has no colon and "d" no value, so both are left out.
    EXPECT_EQ(header.serialize(), "a:1\nb:2");
    header.entries().putText("b", CAS::Text::fromBytes("2\nBcc:x"));
    EXPECT_EQ(header.serialize(), "a:1\nb:2Bcc:x");
}

TEST_F(WebTest, WithoutADocumentNobodyIsAsked)
{
    EXPECT_TRUE(AreURLsAccessAllowed(nullptr, CAS::Text::fromBytes("http://x"), {}, true));
}
