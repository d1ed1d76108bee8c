/*
 * Carries one Message at a time over a stream socket: a Head of fixed size with both lengths, then
 * the bytes of text and those of place. send and receive must keep to that order, since nothing
 * else marks where a part ends. sendAll and receiveAll go on until the whole count has passed, as
 * the system may move fewer bytes than asked.
 */
#include "pellumo/xml/messages.h"

#include <cerrno>
#include <cstddef>
#include <sys/socket.h>

namespace pellumo::xml {
namespace {

// Goes over the socket as it lies in memory, so both programs have to be built with the same
// layout.
struct Head {
    Message::Kind kind;
    Message::Numbers numbers;
    std::size_t text, place; // their lengths
};

bool sendAll(int socket, const void* bytes, std::size_t count)
{
    for (auto* next = static_cast<const char*>(bytes); count > 0;) {
        // With this flag a closed other side gives an error here, not a SIGPIPE that would end the
        // process.
        const ssize_t sent = ::send(socket, next, count, MSG_NOSIGNAL);
        if (sent < 0 && errno == EINTR)
            continue;
        if (sent <= 0)
            return false;
        next += sent;
        count -= static_cast<std::size_t>(sent);
    }
    return true;
}

bool receiveAll(int socket, void* bytes, std::size_t count)
{
    for (auto* next = static_cast<char*>(bytes); count > 0;) {
        const ssize_t received = ::recv(socket, next, count, 0);
        if (received < 0 && errno == EINTR)
            continue;
        // 0 means that the other side has closed.
        if (received <= 0)
            return false;
        next += received;
        count -= static_cast<std::size_t>(received);
    }
    return true;
}

}

bool send(int socket, Message::Kind kind, std::string_view text, std::string_view place,
    const Message::Numbers& numbers)
{
    const Head head{kind, numbers, text.size(), place.size()};
    return sendAll(socket, &head, sizeof head) && sendAll(socket, text.data(), text.size())
        && sendAll(socket, place.data(), place.size());
}

std::optional<Message> receive(int socket)
{
    Head head;
    if (!receiveAll(socket, &head, sizeof head))
        return std::nullopt;
    Message message{
        head.kind, head.numbers, std::string(head.text, '\0'), std::string(head.place, '\0')};
    if (!receiveAll(socket, message.text.data(), head.text)
        || !receiveAll(socket, message.place.data(), head.place))
        return std::nullopt;
    return message;
}

}
