#include "forms/document/workflow/support/server_credentials.h"
#include "forms/document/workflow/support/shares.h"
#include "forms/document/workflow/support/uri.h"
#include "system/volumes.h"

#include <cerrno>
#include <gmock/gmock.h>

namespace {

TEST(URIReference, HasOneForm)
{
    for (const auto& [text, expected] : std::initializer_list<std::pair<const char*, const char*>>{
             {"", ""},
             {"SMB://User@Server:8080/a/./b/../c", "smb://User@server:8080/a/c"},
             {"//Host", "//host"},
             {"a/b/../c", "a/b/../c"},
             {"/a%7eb%2fc", "/a~b%2Fc"},
             {"s://[::1]:80/..", "s://[::1]:80/"},
             {"s://h/a b%zz?q#", "s://h/a%20b%25zz?q#"},
             {"mailto:x@y", "mailto:x@y"},
             {"s:.//a", "s:/.//a"},
         }) {
        const auto parsed = URIReference::parse(text, true);
        ASSERT_TRUE(parsed) << text;
        EXPECT_EQ(parsed->toString(), expected) << text;
    }
    EXPECT_FALSE(URIReference::parse("s://h/a b", false));
    EXPECT_EQ(URIEscape("a b+c/%"), "a%20b%2bc/%25");
    EXPECT_EQ(URIUnescape("a%20b+"), "a b+");
    EXPECT_EQ(URIUnescape("a%2"), std::nullopt);
    EXPECT_EQ(URIAppendPath("s://h/dir?x=1", "/file"), "s://h/dir/file?x=1");
}

TEST(ServerCredentials, SurvivePackingAndNothingElseDoes)
{
    ServerCredentials credentials{.user = "Zoë", .password = "p:w", .authToken = "t"};
    credentials.others[8] = "last";
    const std::string packed = credentials.pack();
    const auto unpacked = ServerCredentials::unpack(packed);
    ASSERT_TRUE(unpacked);
    EXPECT_EQ(unpacked->user + unpacked->password + unpacked->authToken + unpacked->others[8],
        "Zoëp:wtlast");
    EXPECT_EQ(ServerCredentials{}.pack(), "AAAAAAAAAAAAAAAAAAA=");
    EXPECT_FALSE(ServerCredentials::unpack(packed.substr(0, 12)));
    EXPECT_FALSE(ServerCredentials::unpack("?"));
}

TEST(Shares, AreMountedWithTheLoginThatWasGoodLast)
{
    std::string asked;
    os::volumeMounter()
        = [&](const std::string& url, const std::string& user, const std::string& password) {
              asked += url + " " + user + " " + password + ";";
              return user == "ann" ? EIO : EACCES;
          };
    const ServerCredentials ann{.user = "ann", .password = "secret"};
    EXPECT_EQ(MountShare("smb://files/team/folder"), 401);
    EXPECT_EQ(MountShare("smb://files/team", &ann), 404);
    EXPECT_EQ(MountShare("smb://files"), 404);
    EXPECT_EQ(asked, "smb://files/team  ;smb://files/team ann secret;");
    os::volumeMounter() = nullptr;
}

}
