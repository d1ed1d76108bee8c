/*
 * Turns cabinets into their text form and back. Writer walks the entries in order and appends to
 * one string, calling itself for inner cabinets. Reader takes the same grammar off the front of a
 * view and gives up the whole cabinet at the first thing that does not fit. Streams are touched
 * only at the edges: the text goes out in one write, and comes in completely before it is parsed.
 */
#include "pellumo/api/ascii.h"
#include "pellumo/core/atoms.h"
#include "pellumo/core/errors.h"
#include "pellumo/support/byte_stream.h"
#include "pellumo/support/file_errors.h"
#include "pellumo/support/memory.h"
#include "pellumo/text/cab_record.h"
#include "pellumo/text/encodings.h"
#include "pellumo/text/text_record.h"

#include <charconv>
#include <limits>
#include <optional>

// A cabinet in a stream is one line of text, because some callers keep it among their preferences:
//     cab1{4:name t5:Hello 5:count i3 5:inner {}}
// An entry is its key and its value. Strings carry their length; a letter tells the type of a
// value.

namespace pellumo {
namespace {

constexpr std::string_view mark = "cab1";
// The outermost cabinet has depth 0, so 251 levels can be read. The limit keeps deeply nested
// input from using up the stack.
constexpr int deepest = 250;

class Writer {
public:
    std::string text{mark};

    void write(const HostCabRecord& cabinet)
    {
        text += '{';
        for (const auto& [position, entry] : cabinet.entries) {
            // Skipped before the key is written, because a key without a value could not be read
            // back.
            if (std::holds_alternative<CabPointer>(entry.value))
                continue;
            writeString(entry.key);
            std::visit(*this, entry.value);
            // A string already ends in a space of its own, so an entry with a string value ends in
            // two. The reader expects both.
            text += ' ';
        }
        text += '}';
    }

    void operator()(bool value) { text += value ? "b1" : "b0"; }
    void operator()(std::int32_t value) { text += 'i' + std::to_string(value); }
    void operator()(std::uint32_t value) { text += 'u' + std::to_string(value); }
    void operator()(std::int64_t value) { text += 'l' + std::to_string(value); }
    void operator()(double value)
    {
        // Without a precision, to_chars gives the shortest digits that read back as the same
        // double, such as d0.1. That is at most 24 characters.
        char digits[32];
        text += 'd';
        text.append(digits, std::to_chars(digits, std::end(digits), value).ptr);
    }
    void operator()(Atom value)
    {
        const char* name = atomName(value);
        // An atom without a name is written as a null value and comes back as one.
        text += name ? 'a' : 'n';
        if (name)
            writeString(name);
    }
    void operator()(const CabString& value)
    {
        text += 's';
        writeString(value.characters.get());
    }
    void operator()(const CabText& value)
    {
        text += 't';
        writeString(utf8Of(value.get()));
    }
    void operator()(const CabBinary& value)
    {
        text += 'x';
        // Hex keeps zero bytes out of the text: the bytes 00 FF become x4:00ff.
        writeString(toLowerHex(value.view()));
    }
    // Not reached from write, but std::visit needs an overload for every alternative.
    void operator()(const CabPointer&) { }
    void operator()(const CabCabinet& value) { write(*value); }
    void operator()(std::monostate) { text += 'n'; }

private:
    void writeString(std::string_view string)
    {
        // The length counts bytes, so blanks, braces and colons need no escaping: "a} b" becomes
        // 4:a} b and a space.
        text.append(std::to_string(string.size())).append(":").append(string).append(" ");
    }
};

class Reader {
public:
    explicit Reader(std::string_view text)
        : rest_(text)
    {
    }

    // Null when the text is something else or ends too early.
    CabCabinet read() { return take(mark) ? readCabinet(0) : nullptr; }

private:
    // Leaves the rest as it was when the text differs, so that the caller can try something else.
    bool take(std::string_view expected)
    {
        if (!rest_.starts_with(expected))
            return false;
        rest_.remove_prefix(expected.size());
        return true;
    }

    template <class Number> std::optional<Number> readNumber()
    {
        Number number{};
        const auto [end, error]
            = std::from_chars(rest_.data(), rest_.data() + rest_.size(), number);
        // Out of range is a failure too: i99999999999 does not fit into 32 bits, and a length of
        // -1 does not fit an unsigned type.
        if (error != std::errc{})
            return std::nullopt;
        rest_.remove_prefix(static_cast<std::size_t>(end - rest_.data()));
        return number;
    }

    std::optional<std::string> readString()
    {
        const auto length = readNumber<std::size_t>();
        // substr would silently shorten a string that is longer than the rest, so the length is
        // checked first.
        if (!length || !take(":") || rest_.size() < *length)
            return std::nullopt;
        std::string string{rest_.substr(0, *length)};
        rest_.remove_prefix(*length);
        return take(" ") ? std::optional{string} : std::nullopt;
    }

    CabCabinet readCabinet(int depth)
    {
        if (depth > deepest || !take("{"))
            return nullptr;
        CabCabinet cabinet{text::newCab()};
        // Each round takes a whole entry or returns, so the loop also ends when the text stops
        // before the closing brace.
        while (!take("}")) {
            std::optional<std::string> key = readString();
            std::optional<CabValue> value = key ? readValue(depth) : std::nullopt;
            if (!value || !take(" "))
                return nullptr;
            // If a key comes twice, the later value replaces the earlier one.
            cabinet->put(std::move(*key), std::move(*value));
        }
        return cabinet;
    }

    template <class Value> static std::optional<CabValue> some(std::optional<Value> value)
    {
        return value ? std::optional<CabValue>{*value} : std::nullopt;
    }

    std::optional<CabValue> readValue(int depth)
    {
        // The brace is only looked at here, since readCabinet takes it itself.
        if (rest_.starts_with('{')) {
            CabCabinet inner = readCabinet(depth + 1);
            return inner ? std::optional<CabValue>{std::move(inner)} : std::nullopt;
        }
        // At the end of the text the type is zero, nothing is removed, and the default case
        // answers.
        const char type = rest_.empty() ? '\0' : rest_.front();
        rest_.remove_prefix(type ? 1 : 0);
        switch (type) {
        case 'n':
            return std::monostate{};
        case 'b':
            return take("1") ? std::optional<CabValue>{true}
                : take("0")  ? std::optional<CabValue>{false}
                             : std::nullopt;
        case 'i':
            return some(readNumber<std::int32_t>());
        case 'u':
            return some(readNumber<std::uint32_t>());
        case 'l':
            return some(readNumber<std::int64_t>());
        case 'd':
            return some(readNumber<double>());
        case 'a':
        case 's':
        case 't':
        case 'x':
            if (const std::optional<std::string> string = readString())
                return valueFrom(type, *string);
            return std::nullopt;
        default:
            return std::nullopt;
        }
    }

    static std::optional<CabValue> valueFrom(char type, const std::string& string)
    {
        switch (type) {
        case 'a':
            return internAtom(string);
        case 's':
            return CabString{copyForCaller(string)};
        case 't':
            return CabText{newTextOf(decodeUnicode(string, 2))};
        // Only x is left here: readValue passes no letters but a, s, t and x.
        default:
            return binaryFrom(string);
        }
    }

    static std::optional<CabValue> binaryFrom(const std::string& digits)
    {
        std::string bytes;
        for (std::size_t i = 0; i + 2 <= digits.size(); i += 2) {
            const auto byte = readHex(std::string_view{digits}.substr(i), 2);
            if (!byte)
                return std::nullopt;
            bytes += static_cast<char>(*byte);
        }
        return CabBinary{std::unique_ptr<void, FreeMemory>{copyForCaller(bytes)},
            static_cast<std::int32_t>(bytes.size())};
    }

    std::string_view rest_;
};

}

namespace text {

void writeCabToStream(HostCab cabinet, ByteStream stream)
{
    Writer writer;
    writer.write(*cabinet);
    if (stream->write(writer.text.data(), writer.text.size()) != writer.text.size())
        raiseError(errFileWrite);
}

HostCab readCabFromStream(ByteStream stream)
{
    // Reader only looks at the text, so it needs a name that outlives the parsing.
    const std::string text = readToEnd(stream);
    return Reader{text}.read().release();
}

}

}
