#include "forms/engine/base/xml_text.h"

#include <gtest/gtest.h>
#include <string>

TEST(XMLText, PlainTextBecomesParagraphs)
{
    const std::string head = "<body xmlns=\"http://www.w3.org/1999/xhtml\">";
    for (const auto& [plain, expected] : std::initializer_list<std::pair<const char*, const char*>>{
             {"", "<p></p>"},
             {"a b", "<p>a b</p>"},
             {"a   b", "<p>a<span style=\"xfa-spacerun:yes\">&#160;&#160; </span>b</p>"},
             {"a\n", "<p>a</p><p></p>"},
             {"\t<&>\r", "<p><span style=\"xfa-tab-count:1\">&#160;</span>&lt;&amp;&gt;&#xD;</p>"},
             {"\x01"
              "a\xEF\xBF\xBF\xED\xA0\x80\xC3\xA4",
                 "<p>a\xC3\xA4</p>"},
         })
        EXPECT_EQ(PlainTextToXHTML(plain, false).view(), head + expected + "</body>");
    EXPECT_TRUE(PlainTextToXHTML("", true).view().starts_with("<?xml version=\"1.0\"?><body"));
}
