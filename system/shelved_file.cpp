/*
 * Keeps open files in the descriptor tables of helper threads, so that they don't count against
 * the process's limit. ShelvedFile hands its descriptor to a Shelf, whose thread receives it over
 * a socket pair and answers with the number that it has there. Taking a file back asks for a copy
 * over the same socket and then has the shelf close its own. A request waits for its answer, and
 * one mutex around both keeps answers from reaching the wrong caller.
 */
#include "system/shelved_file.h"

#include <algorithm>
#include <cerrno>
#include <csignal>
#include <cstring>
#include <memory>
#include <mutex>
#include <optional>
#include <system_error>
#include <thread>
#include <utility>
#include <vector>

#include <sched.h>
#include <sys/resource.h>
#include <sys/socket.h>
#include <unistd.h>

namespace os {
namespace {

// Serves for requests and answers alike. `number` counts in the table of the shelf's thread and
// means nothing in that of the process.
struct Message {
    enum Wish { put, copy, close } wish;
    int number = -1; // of a file on the shelf
};

// `file` goes along, unless it is -1.
bool send(int socket, Message message, int file = -1)
{
    iovec content{&message, sizeof message};
    alignas(cmsghdr) char space[CMSG_SPACE(sizeof file)] = {};
    msghdr parcel{.msg_iov = &content, .msg_iovlen = 1};
    if (file >= 0) {
        parcel.msg_control = space;
        parcel.msg_controllen = sizeof space;
        cmsghdr* head = CMSG_FIRSTHDR(&parcel);
        head->cmsg_level = SOL_SOCKET;
        // This passes the open file itself, so that its position and flock locks stay, while the
        // receiver gets a number of its own for it.
        head->cmsg_type = SCM_RIGHTS;
        head->cmsg_len = CMSG_LEN(sizeof file);
        std::memcpy(CMSG_DATA(head), &file, sizeof file);
    }
    ssize_t sent;
    while ((sent = ::sendmsg(socket, &parcel, MSG_NOSIGNAL)) < 0 && errno == EINTR)
        ;
    return sent == sizeof message;
}

struct Received {
    Message message;
    int file = -1; // also when one more can't be open
};

std::optional<Received> receive(int socket)
{
    Received received;
    iovec content{&received.message, sizeof received.message};
    alignas(cmsghdr) char space[CMSG_SPACE(sizeof received.file)];
    msghdr parcel{
        .msg_iov = &content, .msg_iovlen = 1, .msg_control = space, .msg_controllen = sizeof space};
    ssize_t size;
    while ((size = ::recvmsg(socket, &parcel, MSG_CMSG_CLOEXEC)) < 0 && errno == EINTR)
        ;
    // SOCK_SEQPACKET keeps messages apart, so one call gets a whole one. Size 0 means that the
    // other end is closed, which ends the loop of keepFiles.
    if (size != sizeof received.message)
        return std::nullopt;
    const cmsghdr* head = CMSG_FIRSTHDR(&parcel);
    if (head && head->cmsg_type == SCM_RIGHTS && head->cmsg_len == CMSG_LEN(sizeof received.file))
        std::memcpy(&received.file, CMSG_DATA(head), sizeof received.file);
    return received;
}

// The thread of a shelf: it has descriptors of its own, and each answer says what it did.
void keepFiles(int socket)
{
    // Until this succeeds, the thread shares its table with the process, and closing descriptors
    // here would close them for everybody.
    if (::unshare(CLONE_FILES) != 0) {
        send(socket, {Message::close});
        return;
    }
    ::close_range(3, static_cast<unsigned>(socket) - 1, 0);
    ::close_range(static_cast<unsigned>(socket) + 1, ~0U, 0);
    send(socket, {Message::put});
    while (const std::optional<Received> order = receive(socket)) {
        const auto [wish, number] = order->message;
        if (wish == Message::close)
            ::close(number);
        // A put answers with the new number, or -1 when the table is full; a copy sends the file
        // back and keeps its own.
        send(socket, {wish, wish == Message::put ? order->file : number},
            wish == Message::copy ? number : -1);
    }
}

}

class Shelf {
public:
    // Null where threads may not have descriptors of their own, as in some containers.
    static std::unique_ptr<Shelf> make()
    {
        int ends[2];
        if (::socketpair(AF_UNIX, SOCK_SEQPACKET | SOCK_CLOEXEC, 0, ends) != 0)
            return nullptr;
        std::unique_ptr<Shelf> shelf;
        sigset_t all, former; // they are for the other threads
        ::sigfillset(&all);
        ::pthread_sigmask(SIG_SETMASK, &all, &former);
        try {
            std::thread keeper{keepFiles, ends[1]};
            // Once the answer is there, the thread has its own table. Closing ends[1] below any
            // earlier could take its socket away.
            const std::optional<Received> answer = receive(ends[0]);
            if (answer && answer->message.wish == Message::put) {
                shelf.reset(new Shelf{ends[0]});
                keeper.detach();
            } else {
                keeper.join();
            }
        } catch (const std::system_error&) {
        }
        ::pthread_sigmask(SIG_SETMASK, &former, nullptr);
        ::close(ends[1]);
        if (!shelf)
            ::close(ends[0]);
        return shelf;
    }

    // The number of the file there; -1 when there is no room.
    int put(int file)
    {
        if (isFull_)
            return -1;
        const int number = ask({Message::put}, file).message.number;
        // A failed exchange gives -1 as well and counts as full, until something is closed.
        isFull_ = number < 0;
        return number;
    }
    int copy(int number) { return ask({Message::copy, number}).file; }
    void close(int number)
    {
        ask({Message::close, number});
        isFull_ = false;
    }

private:
    explicit Shelf(int socket)
        : socket_{socket}
    {
    }

    Received ask(Message message, int file = -1)
    {
        const Received none{{message.wish}};
        return send(socket_, message, file) ? receive(socket_).value_or(none) : none;
    }

    const int socket_;
    bool isFull_ = false;
};

namespace {

std::mutex mutex;
// Never destroyed, so that a ShelvedFile that ends late in the exit still finds its shelf. The
// pointers keep each Shelf in place while the vector grows, as ShelvedFile holds its address.
std::vector<std::unique_ptr<Shelf>>& shelves = *new std::vector<std::unique_ptr<Shelf>>;

// Without a shelf, as many as the process may ask for.
void allowMoreFiles()
{
    rlimit limit{};
    if (::getrlimit(RLIMIT_NOFILE, &limit) == 0) {
        limit.rlim_cur = limit.rlim_max;
        ::setrlimit(RLIMIT_NOFILE, &limit);
    }
}

}

ShelvedFile::ShelvedFile(int descriptor)
    : number_{descriptor}
{
    if (descriptor < 0)
        return;
    const std::lock_guard guard{mutex};
    const auto putOn = [&](Shelf& shelf) {
        const int number = shelf.put(descriptor);
        if (number >= 0) {
            shelf_ = &shelf;
            number_ = number;
            ::close(descriptor);
        }
        return number >= 0;
    };
    if (std::ranges::any_of(shelves, [&](const auto& shelf) { return putOn(*shelf); }))
        return;
    // The first failure to make a shelf raises the limit instead; later files neither try again
    // nor raise it.
    static bool canMake = true;
    if (std::unique_ptr<Shelf> another = canMake ? Shelf::make() : nullptr)
        putOn(*shelves.emplace_back(std::move(another)));
    else if (std::exchange(canMake, false))
        allowMoreFiles();
}

ShelvedFile::~ShelvedFile()
{
    const std::lock_guard guard{mutex};
    if (shelf_)
        shelf_->close(number_);
    else if (number_ >= 0)
        ::close(number_);
}

int ShelvedFile::take()
{
    const std::lock_guard guard{mutex};
    if (!shelf_)
        return std::exchange(number_, -1);
    // Copied before it is closed, so that the file stays on the shelf when the process has no
    // room. recvmsg succeeds even then, only without a file, so errno is set by hand.
    const int descriptor = shelf_->copy(number_);
    if (descriptor < 0) {
        errno = EMFILE;
        return -1;
    }
    std::exchange(shelf_, nullptr)->close(std::exchange(number_, -1));
    return descriptor;
}

}
