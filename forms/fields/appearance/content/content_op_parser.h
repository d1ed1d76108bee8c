#pragma once

#include "forms/fields/base/text_attributes.h"
#include "pellumo/api/pd_model.h"

#include <variant>
#include <vector>

// Reads the operators of a default appearance and takes over what they say of text and colours. An
// operator takes its operands from the end; those before them wait for the next one.
class ContentOpParser {
public:
    // Raises errBadParameter when the object is no string or an operand has the wrong type, and the
    // errors below. What was read before an error stays.
    void parseInto(CosObj string, TextAttributes& attributes);

    enum Error : std::int32_t {
        unknownOperator = 0x2007000A,
        noNumber = 0x20070002, // or no operand at all
        wrongComponentCount = 0x20070040,
        dictionaryKeyIsNoName = 0x20010019,
    };

private:
    struct Other { }; // strings, booleans, dictionaries: nothing here looks into them
    struct Real {
        Fixed value;
    };
    using Operand = std::variant<Other, std::int32_t, Real, Atom>;
    struct Operator;

    void skipDictionary(ByteStream content, ContentToken& token);
    void apply(const char* name, TextAttributes& attributes);
    Operand take();
    Fixed takeNumber();
    void takeColor(ColorSpec& color, ColorSpec::Space space, int count);
    void takeComponents(ColorSpec& color);

    std::vector<Operand> operands_;
};
