#pragma once

#include "pellumo/api/inet_axes.h"

#include <chrono>
#include <ctime>
#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <vector>

struct curl_slist;

namespace pellumo::net {

struct Login {
    std::string user;
    std::string password;
};

struct HTTPRequest {
    using AskForLogin
        = std::function<std::optional<Login>(const std::string& server, const std::string& realm)>;

    // Raises a bad parameter for what would be no header, or more than one.
    void addHeader(std::string_view name, std::string_view value);
    void addHeaderLines(std::string_view lines); // "Name: value", up to an empty one

    std::string address;
    std::optional<std::string> body; // with one it is a POST, else a GET
    std::string method; // in place of those that go with that
    std::vector<std::string> headers;
    std::uint32_t timeout = InetSendOptions{}.timeout;
    // All in all, also while bytes come; more where much is sent. Without it, as long as a form of
    // some megabytes takes over a slow line.
    std::optional<std::chrono::milliseconds> longest;
    int tries = 1; // while the server is busy or hangs up; a POST has one
    AskForLogin askForLogin; // these four may be empty
    AskForLogin askForProxyLogin;
    std::function<bool(const std::string& address)> mayChangeOrigin;
    std::function<void(std::uint32_t sent, std::uint32_t total)> showProgress;
};

struct AnswerHead {
    std::string statusText;
    std::size_t size = 0; // with the lines that may come behind the answer
};

// One request over http or https, with its redirections and logins, and the answer in which they
// end. It moves only while somebody waits for it, so little of the answer is ever held.
class Transfer : public std::enable_shared_from_this<Transfer> {
public:
    explicit Transfer(HTTPRequest request); // in a shared pointer only
    ~Transfer();
    Transfer(const Transfer&) = delete;

    // Until the answer has begun and so many bytes of it are there, or no more will come.
    void waitFor(std::size_t count);
    // The same without waiting: `then` runs from the idle loop. One at a time.
    void whenThere(std::size_t count, std::function<void()> then);
    void abort(); // it fails; whoever waits is still told
    void close(); // nobody hears of it any more

    // Fewer bytes only at the end, where error() tells whether that is the true one.
    std::string take(std::size_t count);
    std::int32_t error() const { return error_; } // 0 or a NetworkError

    std::int32_t status() const { return status_; } // 0 while there is no answer
    bool wasRepeated() const { return wasRepeated_; } // the server may have heeded it before
    const std::string& statusText() const { return head_.statusText; }
    const std::string& contentType() const { return contentType_; }
    std::optional<std::int64_t> length() const; // as announced, or as it has turned out
    const char* const* addressChain(); // lent; ends with a null

    static bool anyExists();
    static void forgetAllWaiting();
    // For a moment at most. False when nobody waits.
    static bool sleepWhileAllWait();

private:
    struct Credentials {
        std::optional<Login> login;
        long methods = 0;
        int tries = 0;
    };

    void start();
    void stop(std::int32_t error);
    void advance();
    std::chrono::milliseconds timeToSend() const;
    std::chrono::milliseconds patience() const;
    std::chrono::milliseconds longest() const;
    bool isTooSlow();
    void reportProgress();
    void readHead();
    bool mayTryAgain() const;
    bool redirect();
    bool mayGoOnTo(const std::string& address, bool isDelivered);
    bool logIn(Credentials& credentials, bool toProxy);
    bool has(std::size_t count) const;
    static void serveWaiting(void*);

    HTTPRequest request_;
    void* multi_;
    void* easy_;
    curl_slist* headerList_ = nullptr;
    Credentials server_;
    Credentials proxy_;
    std::vector<std::string> chain_;
    std::vector<const char*> lentChain_;

    bool isAdvancing_ = false; // the idle loop goes on under a dialog that asks for the login
    bool isAnswered_ = false;
    bool wasRepeated_ = false;
    bool hasEnded_ = false;
    std::int32_t error_ = 0;
    std::int32_t status_ = 0;
    AnswerHead head_;
    std::string contentType_;
    std::int64_t announcedLength_ = -1;
    std::int64_t sent_ = -1;
    std::int64_t received_ = 0;
    // When more than a few bytes had last gone or come, and how many of this answer then.
    std::chrono::steady_clock::time_point movedAt_ = std::chrono::steady_clock::now();
    std::chrono::steady_clock::time_point startedAt_ = movedAt_;
    std::int64_t movedBefore_ = 0;
    std::clock_t workDone_ = 0; // for all addresses that it was sent on to
    std::chrono::steady_clock::time_point lookedAt_ = movedAt_;
    std::string arrived_;
    std::size_t taken_ = 0; // of those

    std::size_t wanted_ = 0;
    std::function<void()> then_;
};

}
