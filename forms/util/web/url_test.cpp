/*
 * Checks how URLs are split, normalized, resolved, compared and escaped, and how network shares
 * are found. Most tests walk a table of inputs and expected results and print the input of a row
 * that fails. The last test also writes a file into the configuration folder and replaces the
 * process-wide host name finder, so it has to put both back. The tests with CAS::Text run in the
 * HostTest fixture.
 */
#include "forms/util/web/url.h"

#include "forms/host/values/text.h"
#include "forms/util/files/network_volumes.h"
#include "forms/util/web/url_escape.h"
#include "pellumo/testing/host_test.h"
#include "system/network.h"

#include <array>
#include <filesystem>
#include <fstream>
#include <string>
#include <utility>

namespace {

std::string describe(const char* url)
{
    ParsedURL u;
    if (ParseURL(url, u) != urlOk)
        return "malformed";
    std::string text = std::to_string(u.kind);
    for (const std::string_view part : {u.user, u.password, u.host, u.path, u.query, u.fragment})
        text.append("|").append(part);
    return text + "|" + std::to_string(u.port);
}

constexpr std::uint32_t origin = compareScheme | compareHost | comparePort;

}

TEST(URL, IsSplitIntoItsParts)
{
    for (const auto& [url, expected] : std::initializer_list<std::pair<const char*, const char*>>{
             {"HTTP://Example:8080/a/b?x=1#f", "1|||Example|/a/b|?x=1|#f|8080"},
             {"https://h", "2|||h||||443"},
             {"http://h:/x", "1|||h|/x|||80"},
             {"http://me:secret@h/", "1|me|secret|h|/|||80"},
             {"http://@h/", "1|||h|/|||80"},
             {"http://[::1]:81/", "1|||::1|/|||81"},
             {"http://%5B::1%5d/", "1|||::1|/|||80"},
             {"file:///C:/x", "4||||/C:/x|||0"},
             {"file://localhost/etc", "4||||/etc|||0"},
             {"file://server/share", "4||||//server/share|||0"},
             {"file://C|/x", "4||||/C|/x|||0"},
             {"page.html?x", "5||||page.html|?x||0"},
             {"http:page", "5||||page|||0"},
             {"mailto:a", "0||||a|||0"},
             {"", "5|||||||0"},
             {"http://h:99999/", "malformed"},
             {"http://h:8a/", "malformed"},
             {"http://[::1/", "malformed"},
             {"http://::1/", "malformed"},
             {"http://", "malformed"},
             {"http://h/<script>", "malformed"},
             {"http://h#top", "malformed"},
             {"http://evil\\@good/", "malformed"},
             {"http://evil?@good/", "1|||evil||?@good/||80"},
         })
        EXPECT_EQ(describe(url), expected) << url;
}

TEST(URL, PathsLoseTheirDotSegments)
{
    // A ".." with nothing left to remove is dropped, and a final dot segment leaves its slash:
    // "a/b/.." becomes "a/". "..x" is an ordinary name. The escape in "/%2E" gets lower case but
    // isn't taken for a dot.
    for (const auto& [path, expected] : std::initializer_list<std::pair<const char*, const char*>>{
             {"./a/./b/../c", "a/c"}, {"a/b/..", "a/"}, {"/a/../b", "/b"}, {"a/../b", "b"},
             {"/../../x", "/x"}, {"../x", "x"}, {"/..x", "/..x"}, {"a/.", "a/"}, {"/%2E", "/%2e"}})
        EXPECT_EQ(NormalizeURLPath(path, true), expected) << path;
}

TEST(URL, OnlyTheNamedPartsAreCompared)
{
    // The cast lets the rows below state URLComparison by number, for instance 7 for sameFolder.
    const auto compare = [](const char* a, const char* b, std::uint32_t flags) {
        return static_cast<int>(CompareURLs(a, b, flags));
    };
    EXPECT_EQ(compare("http://h/a/b.pdf", "HTTP://H/a/c.pdf", origin), 1);
    EXPECT_EQ(compare("http://h/a/b.pdf", "HTTP://H/a/c.pdf", origin | comparePath), 7);
    EXPECT_EQ(compare("http://h/a/", "http://h/a/b/c", comparePath), 3);
    EXPECT_EQ(compare("http://h/a/b/c", "http://h/a/", comparePath), 5);
    EXPECT_EQ(compare("http://h/a/./b", "http://h/a/b", comparePath), 1);
    // The ignore flags work part by part: ignoring the user's case doesn't make "?Q" equal to
    // "?q".
    EXPECT_EQ(compare("http://h?Q", "http://h?q", compareUser | ignoreUserCase | compareQuery), 0);
    EXPECT_EQ(compare("http://h?Q", "http://h?q", compareQuery | ignoreQueryCase), 1);
    EXPECT_EQ(compare("http://[::1]/", "http://[0:0:0:0:0:0:0:1]/", origin), 1);
    EXPECT_EQ(compare("http://[fe80::1]/", "http://[fe80::2]/", origin), 0);
    EXPECT_EQ(compare("http://[1::2::3]/", "http://[1::2::3]/", origin), 0) << "no address";
    // The dotted tail fills the last two groups: 192.168 is c0a8 and 0.1 is 0001.
    EXPECT_EQ(ExpandIPv6Host("::ffff:192.168.0.1"), "0000:0000:0000:0000:0000:ffff:c0a8:0001");

    URLError error;
    EXPECT_EQ(CompareURLs("http://h", nullptr, origin, &error), URLComparison::failed);
    EXPECT_EQ(error, urlMissing);
}

TEST(URL, ReferencesStayWithTheirDocumentsServerOrAreFoundOut)
{
    const char* document = "https://good/forms/a.pdf";
    EXPECT_EQ(ResolveURL(document, "../submit?x"), "https://good/submit?x");
    EXPECT_EQ(ResolveURL(document, "//evil/x"), "https://evil/x");
    // One slash after the scheme names no host, so the document's host stays and "evil" becomes a
    // folder.
    EXPECT_EQ(ResolveURL(document, "https:/evil/x"), "https://good/evil/x");
    for (const char* reference : {"submit", "/x", "#f", "https://GOOD:443/y", "?q", "\\\\evil/x"})
        EXPECT_TRUE(IsSameOrigin(document, reference)) << reference;
    // "?", "#" and "/" end the authority, so "@good/" behind them doesn't make "good" the host.
    for (const char* reference :
        {"//evil/x", "https://evil?@good/", "https://evil/@good/", "http://good/",
            "https://good:444/", "https://good.evil/", "javascript:x", "https://evil#@good/"})
        EXPECT_FALSE(IsSameOrigin(document, reference)) << reference;
}

TEST(URL, EscapesAreWrittenAndReadOnce)
{
    // The space becomes "%20" and "%41" stays, but "%4" lacks a digit, so its "%" is escaped as
    // "%25".
    EXPECT_EQ(EscapeURL("a b%41%4"), "a%20b%41%254");
    EXPECT_EQ(EscapeURL("#\xE9", URLEscape::keepFragment), "#%E9");
    EXPECT_EQ(EscapeURL("#<\xE9", URLEscape::minimal), "%23<\xE9");
    EXPECT_EQ(UnescapeURL("%41%e9%4", true), "%41\xE9%4");
    EXPECT_EQ(UnescapeURL("%41%4", false, true), std::nullopt);
    // The last 0xC3 has no second byte, so the result ends after 0xE9.
    EXPECT_EQ(UTF8ToLatin1("a\xC3\xA9\xC3"), "a\xE9");
}

using URLTextTest = pellumo::HostTest;

TEST_F(URLTextTest, TextsBecomeLatin1OrEscapedUTF8)
{
    CAS::Text text;
    text.setFromUTF8("\xC3\xA9");
    EXPECT_EQ(TextToURLBytes(text), "\xE9");
    EXPECT_EQ(TextToEscapedURL(text), "%C3%A9");
    // The euro sign is U+20AC, beyond Latin-1, so both functions would have to escape it.
    text.setFromUTF8("\xE2\x82\xAC");
    EXPECT_EQ(TextToURLBytes(text), "%E2%82%AC");
}

TEST(NetworkVolumes, SharesAreNamedInThreeWays)
{
    for (const char* url : {"smb://server/share/a/b", "file://///server/share/a/b",
             "file://localhost///server/share/a/b", "file:\\\\\\\\\\server\\share\\a\\b"}) {
        const auto parsed = ParseShareURL(url);
        ASSERT_TRUE(parsed) << url;
        EXPECT_EQ(parsed->server + " " + parsed->share + " " + parsed->rest, "server share a/b");
    }
    // Refused are a share without a path behind it, another scheme, and paths with "..", also
    // where dots or slashes are escaped or a backslash separates.
    for (const char* url : {"smb://server/share", "http://server/share/x", "smb://s/h/../../etc",
             "smb://s/h/a/%2e%2E/%2E./x", "smb://s/h/..\\x", "smb://s/../x", "smb://s/h/..%2fx"})
        EXPECT_FALSE(IsNetworkShareURL(url)) << url;
    EXPECT_EQ(MapShareURLToLocalPath("smb://nowhere.invalid/share/x"), "");
}

// Where a server can't be found, each question stops the program for seconds.
TEST(NetworkVolumes, ServersAreAskedForOnlyWhenNoNameFits)
{
    // XDG_CONFIG_HOME must be set, because the result of getenv goes straight into a path.
    const std::filesystem::path folder
        = std::filesystem::path{std::getenv("XDG_CONFIG_HOME")} / "pellumo";
    std::filesystem::create_directories(folder);
    // The temporary stream closes at the end of the statement, so the file is complete before the
    // first lookup.
    std::ofstream{folder / "shares"}
        << "//files/other /mnt/other\n//FILES/team /mnt/other/../team/\n";
    std::string asked;
    const os::HostNameFinder system
        = std::exchange(os::hostNameFinder(), [&](const std::string& host) {
              asked += host + " ";
              return std::string{host == "gone" ? "" : "files.example.org"};
          });
    // The order of the rows matters, as answers are remembered between them. "files" fits by name,
    // and no server has a share "none", so neither asks. "gone" with "team" asks for both servers
    // once and, although one answer was empty, not again. "alias" then needs only its own
    // question, since the answer for FILES is known.
    for (const auto& [server, share, place, questions] :
        std::initializer_list<std::array<const char*, 4>>{
            {"files", "team", "file:///mnt/team/", ""},
            {"gone", "none", "", ""},
            {"gone", "team", "", "gone FILES "},
            {"gone", "team", "", ""},
            {"alias", "Team", "file:///mnt/team/", "alias "},
        }) {
        asked.clear();
        EXPECT_EQ(FindMountedShare(server, share), place) << server << share;
        EXPECT_EQ(asked, questions) << server << share;
    }
    // The checks in the loop are EXPECTs, which go on after a failure, so these two lines are
    // still reached.
    os::hostNameFinder() = system;
    std::filesystem::remove(folder / "shares");
}
