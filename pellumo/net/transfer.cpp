#include "pellumo/net/transfer.h"

#include "pellumo/net/addresses.h"
#include "pellumo/net/curl_library.h"
#include "pellumo/net/trust.h"
#include "pellumo/ui/dialogs.h"
#include "pellumo/view/call_out.h"
#include "pellumo/view/view.h"
#include "system/lasting_acts.h"
#include "system/user_cancel.h"
#include "system/work_limit.h"

#include <algorithm>
#include <cstdlib>
#include <cstring>
#include <ctime>
#include <strings.h>
#include <utility>

namespace pellumo::net {
namespace {

constexpr std::size_t mostRedirections = 20;
constexpr int mostLogins = 3;
constexpr std::int64_t longestAnswer = std::int64_t{1} << 30;
constexpr int aMoment = 20; // milliseconds
constexpr std::chrono::seconds usualTime{600};
// Of the processor, which the longest answer needs for some seconds. A server can send any amount
// that belongs to none, such as extensions of chunks.
constexpr std::clock_t mostWork = std::clock_t{30} * CLOCKS_PER_SEC;

std::vector<Transfer*> transfers;

std::int32_t networkErrorOf(CURLcode code)
{
    switch (code) {
    case CURLE_OK:
        return 0;
    case CURLE_GOT_NOTHING:
    case CURLE_PARTIAL_FILE:
    case CURLE_RECV_ERROR:
    case CURLE_SEND_ERROR:
        return networkAborted;
    case CURLE_LOGIN_DENIED:
        return networkUnauthorized;
    case CURLE_OPERATION_TIMEDOUT:
        return networkTimeout;
    case CURLE_COULDNT_RESOLVE_HOST:
        return networkNotFound;
    case CURLE_COULDNT_RESOLVE_PROXY:
    case CURLE_PROXY:
        return networkProxy;
    case CURLE_COULDNT_CONNECT:
        return networkNoConnection;
    case CURLE_UNSUPPORTED_PROTOCOL:
    case CURLE_URL_MALFORMAT:
        return networkInvalidAddress;
    case CURLE_PEER_FAILED_VERIFICATION:
    case CURLE_SSL_CACERT_BADFILE:
    case CURLE_SSL_CIPHER:
    case CURLE_SSL_CLIENTCERT:
    case CURLE_SSL_CONNECT_ERROR:
        return networkInsecure;
    default:
        return networkFailed;
    }
}

template <class Value> Value infoOf(void* easy, CURLINFO info)
{
    Value value{};
    curl().easy_getinfo(easy, info, &value);
    return value;
}

std::string headerOf(void* easy, const char* name)
{
    curl_header* header = nullptr;
    return curl().easy_header(easy, name, 0, CURLH_HEADER | CURLH_CONNECT, -1, &header) == CURLHE_OK
        ? header->value
        : "";
}

// Many servers call every file that they hand out one of unknown bytes. Its name tells more: that
// of the address, or in a header, where it may stand in quotes.
constexpr std::string_view unknownBytes = "application/octet-stream";

bool isNamedPDF(std::string name)
{
    while (name.ends_with('"') || name.ends_with(' '))
        name.pop_back();
    return name.size() > 4 && strcasecmp(name.c_str() + name.size() - 4, ".pdf") == 0;
}

std::string realmOf(const std::string& challenge)
{
    constexpr std::string_view key = "realm=\"";
    const std::size_t at = challenge.find(key);
    const std::string rest = at == challenge.npos ? "" : challenge.substr(at + key.size());
    return rest.substr(0, rest.find('"'));
}

void removeHeaders(std::vector<std::string>& headers, std::string_view start)
{
    std::erase_if(headers, [&](const std::string& header) {
        return strncasecmp(header.c_str(), start.data(), start.size()) == 0;
    });
}

// These two are called by C code.

std::size_t appendBytes(char* bytes, std::size_t, std::size_t count, void* target) noexcept
try {
    static_cast<std::string*>(target)->append(bytes, count);
    return count;
} catch (const std::bad_alloc&) {
    return 0;
}

// A string that grows by itself would have room for twice as much as any answer may have.
std::size_t appendToAnswer(char* bytes, std::size_t, std::size_t count, void* target) noexcept
try {
    auto& answer = *static_cast<std::string*>(target);
    constexpr std::size_t most = longestAnswer + CURL_MAX_READ_SIZE;
    const std::size_t size = answer.size() + count, doubled = 2 * answer.capacity();
    if (size > answer.capacity()) // what isn't used of it takes no memory
        answer.reserve(std::max(size, doubled > most / 2 ? most : doubled));
    answer.append(bytes, count);
    return count;
} catch (const std::bad_alloc&) {
    return 0;
}

std::size_t readHeadLine(char* bytes, std::size_t, std::size_t count, void* target) noexcept
{
    // As long as curl lets the lines before an answer be. It keeps those behind one without end.
    constexpr std::size_t longestHead = 300 * 1024;
    auto& head = *static_cast<AnswerHead*>(target);
    head.size += count;
    if (head.size > longestHead)
        return 0;
    std::string_view line{bytes, count};
    if (!line.starts_with("HTTP/"))
        return count;
    line = line.substr(0, line.find_first_of("\r\n"));
    line.remove_prefix(std::min(line.size(), line.find(' ') + std::size("200 ")));
    head.statusText.clear();
    return appendBytes(const_cast<char*>(line.data()), 1, line.size(), &head.statusText)
            == line.size()
        ? count
        : 0;
}

}

void HTTPRequest::addHeader(std::string_view name, std::string_view value)
{
    const auto isOfToken = [](unsigned char byte) {
        return byte > ' ' && byte < 0x7F && !std::strchr("\"(),/:;<=>?@[\\]{}", byte);
    };
    if (name.empty() || !std::ranges::all_of(name, isOfToken)
        || value.find_first_of("\r\n") != value.npos)
        raiseError(errBadParameter);
    headers.push_back(std::string{name} + ": " + std::string{value});
}

void HTTPRequest::addHeaderLines(std::string_view lines)
{
    while (!lines.empty()) {
        std::string_view line = lines.substr(0, lines.find('\n'));
        lines.remove_prefix(std::min(lines.size(), line.size() + 1));
        if (line.ends_with('\r'))
            line.remove_suffix(1);
        if (line.empty())
            return;
        const std::size_t colon = line.find(':');
        if (colon == line.npos)
            raiseError(errBadParameter);
        addHeader(line.substr(0, colon),
            line.substr(std::min(line.find_first_not_of(' ', colon + 1), line.size())));
    }
}

Transfer::Transfer(HTTPRequest request)
    : request_(std::move(request))
    , multi_(curl().multi_init())
    , easy_(curl().easy_init())
{
    removeHeaders(request_.headers, "Content-Length:"); // a wrong one would smuggle a request
    chain_.push_back(resolveAddress({}, request_.address).value_or(request_.address));
    if (request_.body || !request_.method.empty()
        || request_.address.find('?') != std::string::npos)
        ++os::lastingActs();
    start();
    if (transfers.empty())
        view::registerIdleProc(serveWaiting, nullptr, 0);
    transfers.push_back(this);
}

Transfer::~Transfer()
{
    std::erase(transfers, this);
    if (transfers.empty())
        view::unregisterIdleProc(serveWaiting, nullptr);
    stop(0);
    curl().easy_cleanup(easy_);
    curl().multi_cleanup(multi_);
    curl().slist_free_all(headerList_);
}

// Anew for each redirection and login.
void Transfer::start()
{
    curl().multi_remove_handle(multi_, easy_);
    curl().easy_reset(easy_);
    arrived_.clear();
    head_.size = 0;
    movedBefore_ = 0;
    hasEnded_ = false;
    error_ = 0;
    if (!isWebAddress(chain_.back()))
        return stop(networkInvalidAddress);

    curl().slist_free_all(headerList_);
    headerList_ = curl().slist_append(nullptr, "Expect:");
    for (const std::string& header : request_.headers)
        curl().slist_append(headerList_, header.c_str());

    const auto set
        = [&](CURLoption option, auto value) { curl().easy_setopt(easy_, option, value); };
    set(CURLOPT_URL, chain_.back().c_str());
    set(CURLOPT_PROTOCOLS_STR, "http,https");
    set(CURLOPT_HTTPHEADER, headerList_);
    set(CURLOPT_NOSIGNAL, 1L);
    set(CURLOPT_CONNECTTIMEOUT_MS, long{request_.timeout});
    set(CURLOPT_SSL_VERIFYPEER, 1L);
    set(CURLOPT_SSL_VERIFYHOST, 2L);
    if (const char* authorities = std::getenv("SSL_CERT_FILE"); authorities && *authorities)
        set(CURLOPT_CAINFO, authorities);
    set(CURLOPT_WRITEFUNCTION, appendToAnswer);
    set(CURLOPT_WRITEDATA, &arrived_);
    set(CURLOPT_HEADERFUNCTION, readHeadLine);
    set(CURLOPT_HEADERDATA, &head_);
    if (request_.body) {
        set(CURLOPT_POSTFIELDSIZE_LARGE, static_cast<curl_off_t>(request_.body->size()));
        set(CURLOPT_POSTFIELDS, request_.body->data());
    }
    if (!request_.method.empty())
        set(CURLOPT_CUSTOMREQUEST, request_.method.c_str());
    if (server_.login) {
        set(CURLOPT_HTTPAUTH, server_.methods);
        set(CURLOPT_USERNAME, server_.login->user.c_str());
        set(CURLOPT_PASSWORD, server_.login->password.c_str());
    }
    if (proxy_.login) {
        set(CURLOPT_PROXYAUTH, proxy_.methods);
        set(CURLOPT_PROXYUSERNAME, proxy_.login->user.c_str());
        set(CURLOPT_PROXYPASSWORD, proxy_.login->password.c_str());
    }
    if (curl().multi_add_handle(multi_, easy_) != CURLM_OK)
        stop(networkFailed);
}

void Transfer::stop(std::int32_t error)
{
    curl().multi_remove_handle(multi_, easy_);
    hasEnded_ = true;
    error_ = error;
}

void Transfer::abort()
{
    stop(networkAborted);
    isAnswered_ = true;
    request_.tries = 0;
    arrived_.clear();
    taken_ = 0;
}

void Transfer::close()
{
    abort();
    then_ = nullptr;
    request_.showProgress = nullptr;
}

void Transfer::advance()
{
    if (isAdvancing_)
        return;
    isAdvancing_ = true;
    if (!hasEnded_) {
        arrived_.erase(0, std::exchange(taken_, 0));
        const std::size_t before = arrived_.size();
        int count = 0;
        const std::clock_t start = std::clock();
        const bool isRunning = curl().multi_perform(multi_, &count) == CURLM_OK;
        workDone_ += std::clock() - start;
        if (!isRunning)
            stop(networkFailed);
        else if (const CURLMsg* done = curl().multi_info_read(multi_, &count))
            stop(networkErrorOf(done->data.result));
        else if (isTooSlow() || workDone_ > mostWork)
            stop(networkTimeout);
        received_ = (isAnswered_ ? received_ : 0) + std::ssize(arrived_) - before;
        if (received_ > longestAnswer) {
            stop(networkFailed);
            arrived_.clear();
            arrived_.shrink_to_fit();
        } else
            os::noteFileSize(static_cast<std::uint64_t>(received_));
        reportProgress();
    }
    if (!isAnswered_ && (hasEnded_ || !arrived_.empty()))
        readHead();
    if (mayTryAgain()) {
        --request_.tries;
        wasRepeated_ = true;
        isAnswered_ = false;
        status_ = 0;
        start();
    }
    isAdvancing_ = false;
}

bool Transfer::mayTryAgain() const
{
    const bool isPost = request_.body && request_.method.empty();
    if (!isAnswered_ || isPost || request_.tries <= 1)
        return false;
    switch (status_) {
    case 408:
    case 425:
    case 429:
    case 500:
    case 502:
    case 503:
    case 504:
        return true;
    default:
        return status_ < 300 && error_ == networkAborted;
    }
}

std::chrono::milliseconds Transfer::timeToSend() const
{
    constexpr std::size_t bytesForEachMillisecond = 50;
    return std::chrono::milliseconds{
        request_.body ? request_.body->size() / bytesForEachMillisecond : 0};
}

// A server may think for a minute before it answers, and longer about a large form: the end of that
// is still on its way when nothing is seen to move.
std::chrono::milliseconds Transfer::patience() const
{
    return std::min<std::chrono::milliseconds>(
        std::chrono::milliseconds{std::int64_t{request_.timeout}},
        std::chrono::minutes{1} + timeToSend());
}

std::chrono::milliseconds Transfer::longest() const
{
    return request_.longest ? *request_.longest + timeToSend() : usualTime + 10 * timeToSend();
}

// Also when a byte comes now and then, or nothing but redirections. What would take more than twice
// its time at this speed is given up at once.
bool Transfer::isTooSlow()
{
    const std::int64_t leastForASecond = std::max<std::int64_t>(
        100, std::min(announcedLength_, longestAnswer) / (2 * usualTime.count()));
    const std::chrono::milliseconds period = patience();
    const auto now = std::chrono::steady_clock::now();
    if (const auto pause = now - std::exchange(lookedAt_, now); pause > std::chrono::seconds{1}) {
        movedAt_ += pause; // nobody waited, or the person was asked for a login
        startedAt_ += pause;
    }
    if (now - startedAt_ >= longest())
        return true;
    const std::int64_t moved = infoOf<curl_off_t>(easy_, CURLINFO_SIZE_DOWNLOAD_T)
        + infoOf<curl_off_t>(easy_, CURLINFO_SIZE_UPLOAD_T);
    if ((moved - movedBefore_) * 1000 < leastForASecond * period.count())
        return now - movedAt_ >= period;
    movedBefore_ = moved;
    movedAt_ = now;
    return false;
}

void Transfer::reportProgress()
{
    if (!request_.body || !request_.showProgress)
        return;
    const auto sent = infoOf<curl_off_t>(easy_, CURLINFO_SIZE_UPLOAD_T);
    if (sent > std::exchange(sent_, sent))
        catchError([&, show = request_.showProgress] {
            show(static_cast<std::uint32_t>(sent),
                static_cast<std::uint32_t>(request_.body->size()));
        });
}

void Transfer::readHead()
{
    constexpr long unauthorized = 401, unauthorizedAtProxy = 407;
    status_ = static_cast<std::int32_t>(infoOf<long>(easy_, CURLINFO_RESPONSE_CODE));
    const long tunnelStatus = infoOf<long>(easy_, CURLINFO_HTTP_CONNECTCODE);
    const bool proxyWantsLogin
        = status_ == unauthorizedAtProxy || tunnelStatus == unauthorizedAtProxy;
    if (redirect() || (status_ == unauthorized && !isAnswered_ && logIn(server_, false))
        || (proxyWantsLogin && logIn(proxy_, true))) {
        status_ = 0;
        return start();
    }
    if (tunnelStatus >= 300 && !isAnswered_) // the library calls that a broken connection
        stop(networkProxy);
    isAnswered_ = true;
    movedAt_ = lookedAt_; // the server may have thought for a while
    const auto* type = infoOf<const char*>(easy_, CURLINFO_CONTENT_TYPE);
    contentType_ = type ? type : "";
    const std::string& address = chain_.back();
    if (strncasecmp(contentType_.c_str(), unknownBytes.data(), unknownBytes.size()) == 0
        && (isNamedPDF(headerOf(easy_, "Content-Disposition"))
            || isNamedPDF(address.substr(0, address.find_first_of("?#")))))
        contentType_ = "application/pdf";
    announcedLength_ = infoOf<curl_off_t>(easy_, CURLINFO_CONTENT_LENGTH_DOWNLOAD_T);
}

bool Transfer::redirect()
{
    const bool keepsMethod = status_ == 307 || status_ == 308;
    if (!keepsMethod && (status_ < 301 || status_ > 303))
        return false;
    const bool leavesBody = !keepsMethod && (request_.method.empty() || status_ == 303);
    const std::string location = headerOf(easy_, "Location");
    if (location.empty())
        return false;
    if (chain_.size() > mostRedirections) {
        stop(networkFailed);
        return false;
    }
    std::string next = resolveAddress(chain_.back(), location).value_or("");
    if (originOf(next) != originOf(chain_.back())) {
        if (!mayGoOnTo(next, leavesBody && request_.body))
            return false;
        server_ = {};
        for (const char* name : {"Authorization:", "Cookie:", "Referer:"})
            removeHeaders(request_.headers, name);
    }
    chain_.push_back(std::move(next));
    if (leavesBody) {
        curl().multi_remove_handle(multi_, easy_); // it may still be sending the body
        request_.body.reset();
        request_.method.clear();
        removeHeaders(request_.headers, "Content-");
    }
    return true;
}

bool Transfer::mayGoOnTo(const std::string& address, bool isDelivered)
{
    const QuestionsAboutAnswer questions{isDelivered};
    bool isAllowed = !request_.mayChangeOrigin || !isWebAddress(address);
    if (!isAllowed)
        catchError([&] { isAllowed = request_.mayChangeOrigin(address); });
    if (isAllowed)
        return true;
    stop(isDelivered ? 0 : networkAborted);
    arrived_.clear();
    isAnswered_ = true;
    status_ = isDelivered ? 204 : 401;
    return false;
}

bool Transfer::logIn(Credentials& credentials, bool toProxy)
{
    const HTTPRequest::AskForLogin& ask
        = toProxy ? request_.askForProxyLogin : request_.askForLogin;
    const long offered
        = infoOf<long>(easy_, toProxy ? CURLINFO_PROXYAUTH_AVAIL : CURLINFO_HTTPAUTH_AVAIL);
    credentials.methods = offered & CURLAUTH_DIGEST ? CURLAUTH_DIGEST : offered & CURLAUTH_BASIC;
    if (!ask || !credentials.methods || ++credentials.tries > mostLogins)
        return false;
    const std::string server
        = toProxy ? infoOf<const char*>(easy_, CURLINFO_PRIMARY_IP) : originOf(chain_.back());
    const std::string realm
        = realmOf(headerOf(easy_, toProxy ? "Proxy-Authenticate" : "WWW-Authenticate"));
    credentials.login.reset();
    if (const auto given = ui::person().findLogin(server);
        given && !toProxy && credentials.tries == 1)
        credentials.login = Login{given->first, given->second};
    else
        catchError([&] { credentials.login = ask(server, realm); });
    return credentials.login && !isAnswered_; // it may have been aborted meanwhile
}

bool Transfer::has(std::size_t count) const
{
    return isAnswered_ && (hasEnded_ || arrived_.size() - taken_ >= count);
}

void Transfer::waitFor(std::size_t count)
{
    const auto held = shared_from_this();
    while (!has(count)) {
        if (isAdvancing_ || os::checkUserCancel())
            return abort();
        advance();
        if (!has(count))
            curl().multi_poll(multi_, nullptr, 0, aMoment, nullptr);
    }
    request_.tries = 0; // the caller has seen this answer begin
}

void Transfer::whenThere(std::size_t count, std::function<void()> then)
{
    wanted_ = count;
    then_ = std::move(then);
}

std::string Transfer::take(std::size_t count)
{
    if (taken_ == 0 && count >= arrived_.size())
        return std::exchange(arrived_, {});
    std::string bytes = arrived_.substr(taken_, count);
    taken_ += bytes.size();
    return bytes;
}

std::optional<std::int64_t> Transfer::length() const
{
    if (announcedLength_ >= 0)
        return announcedLength_;
    return isAnswered_ && hasEnded_ && !error_ ? std::optional{received_} : std::nullopt;
}

const char* const* Transfer::addressChain()
{
    lentChain_.clear();
    for (const std::string& address : chain_)
        lentChain_.push_back(address.c_str());
    lentChain_.push_back(nullptr);
    return lentChain_.data();
}

void Transfer::serveWaiting(void*)
{
    std::vector<std::shared_ptr<Transfer>> held;
    for (Transfer* transfer : transfers)
        held.push_back(transfer->shared_from_this());
    for (const auto& transfer : held) {
        if (transfer->then_ && !transfer->has(transfer->wanted_))
            transfer->advance();
        if (transfer->then_ && transfer->has(transfer->wanted_))
            view::callOut(std::exchange(transfer->then_, nullptr));
    }
}

bool Transfer::anyExists()
{
    return !transfers.empty();
}

// One may be held by nothing but what waits for it.
void Transfer::forgetAllWaiting()
{
    std::vector<std::function<void()>> waiting;
    for (Transfer* transfer : transfers)
        waiting.push_back(std::exchange(transfer->then_, nullptr));
}

bool Transfer::sleepWhileAllWait()
{
    Transfer* waiting = nullptr;
    for (Transfer* transfer : transfers) {
        if (!transfer->then_)
            continue;
        if (transfer->hasEnded_ || transfer->has(transfer->wanted_))
            return true;
        waiting = transfer;
    }
    if (waiting)
        curl().multi_poll(waiting->multi_, nullptr, 0, aMoment, nullptr);
    return waiting != nullptr;
}

}
