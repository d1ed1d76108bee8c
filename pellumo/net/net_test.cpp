/*
 * Tests the network code from addresses and consent up to whole requests, which run against a
 * local web server or bare sockets. Requests are made as files through the table that plug-ins
 * use, or directly as Transfer objects where a test sets limits or tries itself. What a person
 * would answer is set in ui::person().
 */
#include "pellumo/net/net.h"

#include "pellumo/api/readable_address.h"
#include "pellumo/core/atoms.h"
#include "pellumo/net/addresses.h"
#include "pellumo/net/transfer.h"
#include "pellumo/net/trust.h"
#include "pellumo/testing/host_test.h"
#include "pellumo/testing/web_server.h"
#include "pellumo/ui/dialogs.h"
#include "pellumo/view/input.h"

#include <netinet/in.h>
#include <thread>
#include <tuple>
#include <unistd.h>
#include <utility>

namespace pellumo::net {
namespace {

class Net : public HostTest {
protected:
    // ui::person() outlasts a test, so an answer set in one would otherwise reach the next.
    ~Net() override { ui::person() = {}; }

    static HostFile request(const std::string& address)
    {
        const FileSystem internet = InetAxes.getFileSystem();
        const Path path
            = PeluSupport.createPath(internet, "Cstring"_atom, address.c_str(), nullptr);
        HostFile file = nullptr;
        PeluSupport.openFile(internet, path, fileOpenRead, &file);
        PeluSupport.releasePath(internet, path);
        return file;
    }
};

TEST_F(Net, OriginsAreThoseThatARequestWouldReach)
{
    // Port 80 is dropped for http but kept for https, where it is not the default. What stands
    // before an at sign is no host, and neither is what follows a hash, so naming own.example
    // there does not make it the origin. A blank in the host, or ftp, gives no origin at all.
    for (auto [address, origin] : std::initializer_list<std::pair<const char*, const char*>>{
             {"HTTP://Own.example:80/a", "http://own.example"},
             {"https://own.example:80", "https://own.example:80"},
             {"http://own.example@evil.example/", "http://evil.example"},
             {"http://own.example\\@evil.example/", "http://evil.example"},
             {"http://evil.example#@own.example", "http://evil.example"},
             {"http://a b/", ""},
             {"ftp://own.example/", ""},
         })
        EXPECT_EQ(originOf(address), origin) << address;
    // The base loses its last segment and query, then ".." takes away "b". A fragment alone keeps
    // the query, and a base without a scheme resolves nothing.
    EXPECT_EQ(resolveAddress("http://a/b/c?q", "../d e\r\n"), "http://a/d%20e%0D%0A");
    EXPECT_EQ(resolveAddress("http://a/b?q#x", "#y"), "http://a/b?q#y");
    EXPECT_EQ(resolveAddress("/home/form.pdf", "x"), std::nullopt);
}

TEST_F(Net, AddressesAreReadInTheLettersOfTheirLanguage)
{
    // Letters beyond ASCII are shown, but "%20" and "%2F" stay escaped. So do "%FC" and a lone
    // "%C3", which are no valid UTF-8, and "%E2%80%AE", which would turn the direction of the
    // text. The host and a path without a scheme stay as they are.
    for (const auto& [address, shown] : std::initializer_list<std::pair<const char*, const char*>>{
             {"smb://files/%E5%85%A5%e4%bc%9a_1/a%20b%2Fc", "smb://files/\u5165\u4F1A_1/a%20b%2Fc"},
             {"http://%C3%BC.example/%C3%BC%FC%E2%80%AE%C3",
                 "http://%C3%BC.example/\u00FC%FC%E2%80%AE%C3"},
             {"/home/%C3%BC", "/home/%C3%BC"},
         })
        EXPECT_EQ(readableAddress(address), shown);
}

TEST_F(Net, ThePersonIsAskedOnceForADocumentAndAnOriginAndApartForScripts)
{
    int asked = 0;
    std::string question;
    ui::person().answerAlert = [&](const ui::Alert& alert) {
        ++asked;
        question = alert.message;
        return ui::AlertAnswer{alert.message.find("scripts") == std::string::npos ? 1 : 2};
    };
    PDDoc document = CoreTool.newScratchDoc();
    EXPECT_FALSE(isGranted({document, Wish::reach, "http://a/x"}));
    EXPECT_TRUE(askFor({document, Wish::reach, "http://a/x"}));
    EXPECT_TRUE(askFor({document, Wish::takeData, "http://A:80/y"}));
    EXPECT_EQ(asked, 1);
    EXPECT_FALSE(askFor({document, Wish::takeScripts, "http://a/x"}));
    EXPECT_FALSE(askFor({document, Wish::takeScripts, "http://a/y"}));
    EXPECT_EQ(asked, 2);
    EXPECT_FALSE(isGranted({document, Wish::reach, "https://a/x"}));
    // Without a document nothing is remembered, so both calls ask and the count goes from 2 to 4.
    askFor({nullptr, Wish::takeData, "http://a/x"});
    askFor({nullptr, Wish::takeData, "http://a/x"});
    EXPECT_EQ(asked, 4);
    askFor({nullptr, Wish::reach, "http://b%C3%BCcher.example:8080/a"}); // look-alikes are shown up
    EXPECT_NE(question.find("http://b\u00FCcher.example:8080 (xn--bcher-kva.example)."),
        std::string::npos)
        << question;
    PDModel.closeDoc(document);
    EXPECT_FALSE(isGranted({document, Wish::takeData, "http://a/x"}));
}

TEST_F(Net, ARequestReadsAsAFileUnlessItBreaksOff)
{
    const WebServer server;
    server.write("big", std::string(300000, 'x'));
    std::string buffer(200000, '\0');
    const auto read
        = [&](HostFile file) { return PeluSupport.readFile(file, buffer.data(), 200000); };

    HostFile file = request(server.url("/redirect/301//file/big"));
    EXPECT_EQ(PeluSupport.getFileSize(file), 300000);
    EXPECT_EQ(read(file), 200000);
    EXPECT_EQ(read(file), 100000);
    EXPECT_EQ(InetAxes.getURLChain(file)[1], server.url("/file/big"));
    PeluSupport.closeFile(file);

    file = request(server.url("/broken/big"));
    // Has to come before the read, which sends the request: after that, every header would raise
    // errBadParameter, not just one with a line end.
    EXPECT_EQ(
        catchError([&] { InetAxes.addRequestHeader(file, "A", "b\nC: d"); }), errBadParameter);
    EXPECT_EQ(catchError([&] { read(file); }), networkAborted);
    PeluSupport.closeFile(file);

    // Where the person lets it go no further, no login is missing.
    std::string elsewhere = server.url("/file/big");
    // Names the same server by another host, which makes it another origin, so that the redirect
    // proc is asked.
    elsewhere.replace(elsewhere.find("127.0.0.1"), 9, "localhost");
    file = request(server.url("/redirect/301/" + elsewhere));
    InetAxes.setRedirectProc(
        file, [](const char*, void*) { return false; }, nullptr);
    EXPECT_EQ(catchError([&] { read(file); }), networkAborted);
    PeluSupport.closeFile(file);
}

TEST_F(Net, ABusyServerIsAskedAgain)
{
    const WebServer server;
    server.write("a.txt", "whole");
    int before = 0;
    // 503, a hang-up and a broken answer are tried 3 times, while 404 counts as an answer. The
    // case named POST sets a body but no method and goes out once, since repeating a POST could do
    // its work twice.
    for (const auto& [path, method, tries] :
        std::initializer_list<std::tuple<std::string, std::string, int>>{
            {"/status/503", "", 3},
            {"/status/503", "PUT", 3},
            {"/status/503", "POST", 1},
            {"/status/404", "", 1},
            {"/hangup", "", 3},
            {"/broken/a.txt", "", 3},
            {"/file/a.txt", "", 1},
        }) {
        HTTPRequest request{.address = server.url(path), .tries = 3};
        if (!method.empty())
            request.body = "answers";
        if (method == "PUT")
            request.method = method;
        const auto transfer = std::make_shared<Transfer>(request);
        transfer->waitFor(100);
        EXPECT_EQ(server.requestCount() - std::exchange(before, server.requestCount()), tries)
            << method << path;
    }
}

TEST_F(Net, AnAbortedReadCompletesFromTheIdleLoop)
{
    const HostFile file = request("http://127.0.0.1:1/");
    char buffer[8];
    std::int32_t told = 0;
    InetAxes.readAsync(
        file, buffer, 0, sizeof buffer,
        [](HostFile, char*, std::uint32_t, std::uint32_t, std::uint32_t, std::int32_t error,
            void* told) { *static_cast<std::int32_t*>(told) = error; },
        &told);
    InetAxes.abortRead(file);
    // The proc is not called from within abortRead(); the idle loop does that.
    EXPECT_EQ(told, 0);
    view::runIdle();
    EXPECT_EQ(told, networkAborted);
    PeluSupport.closeFile(file);
}

TEST_F(Net, AServerThatSaysNothingTimesOut)
{
    const int listener = socket(AF_INET, SOCK_STREAM, 0);
    // No port is given, so the system picks one, which getsockname() then tells. The system also
    // completes connections without accept(), so the client gets through and waits for an answer
    // in vain.
    sockaddr_in address{.sin_family = AF_INET, .sin_addr = {htonl(INADDR_LOOPBACK)}};
    socklen_t size = sizeof address;
    ASSERT_EQ(bind(listener, reinterpret_cast<sockaddr*>(&address), size), 0);
    ASSERT_EQ(listen(listener, 1), 0);
    getsockname(listener, reinterpret_cast<sockaddr*>(&address), &size);
    const std::string server = "http://127.0.0.1:" + std::to_string(ntohs(address.sin_port));
    const HTTPRequest request{.address = server, .timeout = 1000};
    const auto transfer = std::make_shared<Transfer>(request);
    transfer->waitFor(1);
    EXPECT_EQ(transfer->error(), networkTimeout);

    // Takes the first client out of the queue, so that the next accept() gets the next one.
    close(accept(listener, nullptr, nullptr));

    // And one that never comes to an end: slowly, or steadily when there is no time for that or the
    // whole would take a day.
    HTTPRequest brief = request;
    brief.longest = std::chrono::seconds{1};
    const std::string head = "HTTP/1.1 200 OK\r\n", steady(1000, ' ');
    // One byte in 50 milliseconds is the slow case. 1000 bytes each time make about 20000 a
    // second, which runs into the limit of one second in the second case; in the third, 1000000000
    // bytes would take some 50000 seconds.
    for (const auto& [endless, lines, piece] :
        {std::tuple{request, head + "\r\n", std::string{" "}}, {brief, head + "\r\n", steady},
            {request, head + "Content-Length: 1000000000\r\n\r\n", steady}}) {
        const auto dripping = std::make_shared<Transfer>(endless);
        std::thread sender{[&] {
            const int client = accept(listener, nullptr, nullptr);
            send(client, lines.data(), lines.size(), MSG_NOSIGNAL);
            // Ends after 200 pieces, about ten seconds, or when sending fails. MSG_NOSIGNAL makes
            // a closed connection an error instead of a signal that would end the test program.
            for (int i = 0; i < 200 && send(client, piece.data(), piece.size(), MSG_NOSIGNAL) > 0;
                 ++i)
                std::this_thread::sleep_for(std::chrono::milliseconds{50});
            close(client);
        }};
        dripping->waitFor(10'000'000);
        EXPECT_EQ(dripping->error(), networkTimeout);
        dripping->abort();
        sender.join();
    }

    // Nor does what stands behind an answer go on for ever.
    const auto trailed = std::make_shared<Transfer>(request);
    std::thread trailing{[&] {
        const int client = accept(listener, nullptr, nullptr);
        // The chunk of size 0 ends the body, but the blank line that would end the trailer does
        // not come: up to 999 lines of 9005 bytes follow instead.
        std::string lines = "HTTP/1.1 200 OK\r\nTransfer-Encoding: chunked\r\n\r\n1\r\na\r\n0\r\n";
        for (int i = 0; i < 1000 && send(client, lines.data(), lines.size(), MSG_NOSIGNAL) > 0; ++i)
            lines = "X: " + std::string(9000, 'a') + "\r\n";
        close(client);
    }};
    trailed->waitFor(10);
    EXPECT_EQ(trailed->error(), networkAborted);
    trailed->abort();
    trailing.join();

    // Or leads on and on.
    const auto led = std::make_shared<Transfer>(request);
    // Each answer comes after 300 milliseconds and leads back to this server, so it is the chain
    // as a whole that has to time out.
    std::thread leading{[&] {
        for (int client; (client = accept(listener, nullptr, nullptr)) >= 0; close(client)) {
            std::this_thread::sleep_for(std::chrono::milliseconds{300});
            const std::string answer
                = "HTTP/1.1 302 Found\r\nContent-Length: 0\r\nLocation: " + server + "\r\n\r\n";
            send(client, answer.data(), answer.size(), MSG_NOSIGNAL);
        }
    }};
    led->waitFor(1);
    EXPECT_EQ(led->error(), networkTimeout);
    // Makes the waiting accept() fail, which ends the loop of the thread. The listener is closed
    // after join(), when the thread no longer uses it.
    shutdown(listener, SHUT_RDWR);
    leading.join();
    close(listener);
}

TEST_F(Net, CredentialsStayWithTheirOrigin)
{
    const WebServer server;
    server.write("a.txt", "a");
    // Both hosts reach the same server, but "localhost" is another origin, so login and cookie
    // must not go along there.
    for (auto [host, isKept] : {std::pair{"127.0.0.1", true}, {"localhost", false}}) {
        HTTPRequest request{server.url("/members/302/" + server.url("/file/a.txt", host))};
        request.addHeader("Cookie", "secret");
        request.askForLogin = [](auto&, auto&) { return Login{"ann", "sésame"}; };
        const auto transfer = std::make_shared<Transfer>(request);
        transfer->waitFor(1);
        EXPECT_EQ(transfer->take(1), "a");
        for (const char* header : {"Authorization:", "Cookie:"})
            EXPECT_EQ(server.lastRequest().find(header) != std::string::npos, isKept)
                << host << header;
    }
}

}
}
