/*
 * Parses a subform whose presence is an empty keyword and checks that it reads as empty and
 * visible, while the unset presence of its field doesn't become empty too.
 */
#include "forms/xfa/dom/testing.h"
#include "pellumo/testing/host_test.h"

using namespace XFATesting;

using XFAValues = pellumo::HostTest;

TEST_F(XFAValues, AnEmptyKeywordLeavesTheSharedValueAlone)
{
    const Document document(xdpOf("<subform name='s' presence=''><field name='f'/></subform>"));
    EXPECT_TRUE(document["s"].getAttribute(XFATag::presence)->isEmpty());
    EXPECT_EQ(document["s"].getEnum<XFAPresence>(XFATag::presence), XFAPresence::visible);
    EXPECT_FALSE(document["s.f"].getAttribute(XFATag::presence)->isEmpty());
}
