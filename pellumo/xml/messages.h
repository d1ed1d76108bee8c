#pragma once

#include <array>
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

namespace pellumo::xml {

// What the program and its transformer say to each other over a socket. The program asks for
// something, answers each `read` with a `document` or `noDocument`, and is told when all is `done`
// or has `failed`.
struct Message {
    enum Kind : std::int32_t {
        compile,
        transform,
        document,
        noDocument,
        read,
        error,
        done,
        failed
    };
    // To `compile` or `transform`, the milliseconds that it may take, and the size of the largest
    // file that the program has read. In an `error`, its domain, code, line and column.
    using Numbers = std::array<std::int64_t, 4>;

    Kind kind;
    Numbers numbers;
    std::string text;
    std::string place; // the text's base, or where its error stands
};

// Both fail when the other side is gone.
bool send(int socket, Message::Kind kind, std::string_view text = {}, std::string_view place = {},
    const Message::Numbers& numbers = {});
std::optional<Message> receive(int socket);

}
