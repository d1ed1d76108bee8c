#include "pellumo/api/ascii.h"
#include "pellumo/content/new_elements.h"
#include "pellumo/core/errors.h"
#include "pellumo/fonts/content_fonts.h"

#include <algorithm>

namespace pellumo::content {
namespace {

using fonts::PdfFont;

// As a string in parentheses where it is readable, else in hexadecimal.
void appendString(std::string& operators, std::string_view bytes)
{
    if (!std::ranges::all_of(bytes, [](char byte) { return byte >= ' ' && byte <= '~'; })) {
        operators.append("<").append(toHex(bytes)).append(">");
        return;
    }
    operators += '(';
    for (const char byte : bytes) {
        if (byte == '(' || byte == ')' || byte == '\\')
            operators += '\\';
        operators += byte;
    }
    operators += ')';
}

struct TextRun {
    std::string codes;
    Counted<PdfFont> font;
    DrawnState state;
    Matrix matrix;
    double letterSpacing = 0;
    std::optional<std::string> actualText;
};

struct TextElement final : NewElement {
    void drawInside(ContentWriter& writer) const override
    {
        std::string& operators = writer.operators;
        for (const TextRun& run : runs) {
            if (runs.size() > 1)
                operators += "q\n";
            run.state.write(writer);
            const Matrix placed = run.matrix * matrix;
            operators.append("BT\n/")
                .append(writer.resources.add("Font"_atom, run.font->dictionary))
                .append(" 1 Tf\n")
                .append(writeNumbers({placed.a, placed.b, placed.c, placed.d, placed.h, placed.v}))
                .append("Tm\n");
            if (run.letterSpacing != 0)
                operators.append(writeNumbers({run.letterSpacing})).append("Tc\n");
            // Right around the text: readers set it in the font that holds where it ends.
            if (run.actualText) {
                operators += "/Span <</ActualText ";
                appendString(operators, *run.actualText);
                operators += ">> BDC\n";
            }
            appendString(operators, run.codes);
            operators += " Tj\n";
            // Readers leave out the spacing that is set where the span ends, and would take what is
            // behind its last letter for the end of a word.
            if (run.actualText)
                operators += run.letterSpacing != 0 ? "0 Tc\nEMC\n" : "EMC\n";
            operators += "ET\n";
            if (runs.size() > 1)
                operators += "Q\n";
        }
    }
    Box ownBox() const override
    {
        Box all;
        for (const TextRun& run : runs) {
            const fonts::TextExtent extent = fonts::measureText(*run.font, run.codes);
            const double spacing = run.letterSpacing * static_cast<double>(extent.count);
            const Box line{0, extent.bottom, extent.width + spacing, extent.top};
            all.add(line.transformed(run.matrix * matrix));
        }
        return all;
    }
    ElementKind kind() const override { return ElementKind::text; }
    std::string textCodes() const override
    {
        std::string all;
        for (const TextRun& run : runs)
            all += run.codes;
        return all;
    }

    std::vector<TextRun> runs;
};

}

ContentElement newText()
{
    return new TextElement;
}

void addText(ContentElement text, const std::uint8_t* bytes, std::int32_t length, ContentFont font,
    const GraphicsState* state, const TextState* textState, const FixedMatrix* matrix)
{
    auto* element = dynamic_cast<TextElement*>(text);
    if (!element || !font)
        raiseError(errBadParameter, "a text element and a font were expected");
    std::string codes{reinterpret_cast<const char*>(bytes), static_cast<std::size_t>(length)};
    auto* shown = static_cast<PdfFont*>(font);
    fonts::noteShownText(*shown, codes);
    element->runs.push_back({std::move(codes), hold(shown), DrawnState{*state},
        matrixFromFixed(*matrix), Box::toDouble(textState->letterSpacing), {}});
    if (element->owner)
        element->owner->noteChange();
}

void setActualText(ContentElement text, const char* bytes, std::int32_t length)
{
    auto* element = dynamic_cast<TextElement*>(text);
    if (!element || element->runs.empty())
        raiseError(errBadParameter, "a text element that shows something was expected");
    element->runs.back().actualText.emplace(bytes, static_cast<std::size_t>(length));
    if (element->owner)
        element->owner->noteChange();
}

}
