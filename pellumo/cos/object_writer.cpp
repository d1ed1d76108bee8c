/*
 * Turns a value into PDF text at the end of a string. ValueWriter::write spells scalars itself and
 * hands nodes to writeNode, which calls write again for their parts, with the depth counted up at
 * each node. References are written as numbers and not followed, so loops through indirect objects
 * come to an end. Strings pass through the encryption function, if there is one, before they are
 * escaped.
 */
#include "pellumo/cos/object_writer.h"

#include "pellumo/api/ascii.h"
#include "pellumo/core/atoms.h"
#include "pellumo/core/errors.h"
#include "pellumo/cos/lexer.h"
#include "pellumo/cos/numbers.h"

#include <cstdlib>

namespace pellumo::cos {
namespace {

// What the reader takes; deeper nesting is a mistake of whoever built it.
constexpr int deepestObject = 500;

void writeName(std::string& out, Atom atom)
{
    out += '/';
    for (const char* at = atomName(atom); *at; ++at) {
        const auto byte = static_cast<unsigned char>(*at);
        // Printable ASCII stays as it is. A space, a delimiter or # becomes # and two hex digits,
        // so the name A B is written as /A#20B.
        if (byte > ' ' && byte < 0x7F && byte != '#' && !isDelimiter(*at))
            out += *at;
        else
            out += '#' + toHex({at, 1});
    }
}

void writeString(std::string& out, const std::string& bytes, bool hex)
{
    if (hex) {
        out.append("<").append(toHex(bytes)).append(">");
        return;
    }
    out += '(';
    for (const char c : bytes) {
        // A bare parenthesis could end the string too early or too late: a)b becomes (a\)b).
        if (c == '(' || c == ')' || c == '\\')
            out += {'\\', c};
        else if (c == '\r') // bare, it would be read as a line feed
            out += "\\r";
        else
            out += c;
    }
    out += ')';
}

class ValueWriter {
public:
    ValueWriter(std::string& out, const EncryptString& encrypt)
        : out_{out}
        , encrypt_{encrypt}
    {
    }

    void write(Value value, int depth)
    {
        switch (value.tag()) {
        case Value::Tag::null:
            out_ += "null";
            break;
        case Value::Tag::integer:
            out_ += std::to_string(value.number());
            break;
        case Value::Tag::fixed:
            out_ += formatFixed(value.number());
            break;
        case Value::Tag::decimal:
            out_ += formatDecimal({value.number(), value.places()});
            break;
        case Value::Tag::boolean:
            out_ += value.number() ? "true" : "false";
            break;
        case Value::Tag::name:
            writeName(out_, value.atom());
            break;
        case Value::Tag::reference:
            out_ += std::to_string(value.referredNumber()) + ' '
                + std::to_string(value.referredGeneration()) + " R";
            break;
        case Value::Tag::node:
            writeNode(value.node(), depth + 1);
        }
    }

private:
    void writeNode(CosObj node, int depth)
    {
        // The outermost node has depth 1, so 500 nested ones pass and the 501st raises.
        if (depth > deepestObject)
            raiseError(errBadParameter, "an object is nested too deep to be written");
        if (const auto dictionary = dictionaryOf(node)) {
            // The value of a signature is never encrypted: it must be found without a key.
            const bool isSignature
                = encrypt_ && dictionary->find(internAtom("ByteRange")).tag() != Value::Tag::null;
            out_ += "<<";
            for (std::size_t i = 0; i < dictionary->keys.size(); ++i) {
                // Three things stay out: the Length of a stream, keys flagged through
                // setDictKeyFlag, and references to objects that a repaired file lacks. In a
                // dictionary that is no stream, Length is a key like others.
                if ((streamOf(node) && dictionary->keys[i] == internAtom("Length"))
                    || !isWritten(node, dictionary->keys[i])
                    || isLost(*node->document, dictionary->values[i]))
                    continue;
                writeName(out_, dictionary->keys[i]);
                out_ += ' ';
                // The empty EncryptString turns encryption off for all that is below Contents. The
                // new writer refers to that temporary, which lives just to the end of this
                // statement, so the writer can't be kept in a variable.
                if (isSignature && dictionary->keys[i] == internAtom("Contents"))
                    ValueWriter{out_, {}}.write(dictionary->values[i], depth);
                else
                    write(dictionary->values[i], depth);
            }
            out_ += ">>";
        } else if (const auto array = arrayOf(node)) {
            out_ += '[';
            for (const Value item : *array) {
                // False for the first item alone: no written item ends in a bare bracket of this
                // kind, since names escape it and strings close with ) or >.
                if (out_.back() != '[')
                    out_ += ' ';
                write(item, depth);
            }
            out_ += ']';
        } else if (const auto string = std::get_if<std::string>(&node->content)) {
            writeString(out_, encrypt_ ? encrypt_(*string) : *string, node->isHex);
        } else if (const auto real = std::get_if<double>(&node->content)) {
            out_ += formatReal(*real);
        } else if (const auto wide = std::get_if<std::int64_t>(&node->content)) {
            out_ += std::to_string(*wide);
        } else {
            // A scalar that is an indirect object: its node holds a Value, which is written at the
            // same depth.
            write(std::get<Value>(node->content), depth);
        }
    }

    std::string& out_;
    const EncryptString& encrypt_;
};

}

void writeValue(std::string& out, Value value, const EncryptString& encrypt)
{
    ValueWriter{out, encrypt}.write(value, 0);
}

}
