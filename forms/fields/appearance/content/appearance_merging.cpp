/*
 * Combines a newly drawn appearance with one that exists, at the marked block that holds the
 * field's text. ReplaceVariableText keeps what surrounds the old text and puts the new text in its
 * place; ReplaceAppearanceFrame keeps the old text and puts a new frame behind it. Both find the
 * block by scanning tokens, work out a matrix between the two coordinate systems, splice the
 * content as text and build a new stream with copied resources. The last two functions add a form
 * and an overflow mark to a context's own content.
 */
#include "forms/fields/appearance/widget_appearance.h"

#include "forms/fields/appearance/content/content_scanner.h"
#include "forms/fields/appearance/content/geometry.h"
#include "forms/fields/appearance/content/pdf_text.h"
#include "forms/fields/appearance/fonts/default_resources.h"
#include "forms/fields/appearance/fonts/form_fonts.h"
#include "forms/host/tables/host_callback.h"
#include "forms/host/tables/host_calls.h"
#include "forms/host/values/stream_data.h"
#include "forms/util/pdf/pdf_objects.h"
#include "pellumo/api/errors.h"
#include "pellumo/api/pd_model.h"
#include "pellumo/api/pelu_support.h"

#include <algorithm>
#include <array>
#include <charconv>
#include <vector>

namespace {

// The marked content of an appearance that holds the field's text.
struct TextBlock {
    // Both views point into the scanned content and are valid until that string changes or goes
    // away.
    std::string_view whole;
    std::string_view inner; // without the operators that begin and end it
};

// Nothing when there is none. A block without an end goes as far as the content.
std::optional<TextBlock> findTextBlock(std::string_view content)
{
    // The tag stands before its operator, so the token before the current one is remembered.
    std::string_view previous;
    std::size_t start = 0, innerStart = 0;
    // Counts nested marked content, so that an inner EMC doesn't end the block: in "/Tx BMC /Span
    // BMC EMC EMC" it goes 1, 2, 1, 0.
    int depth = 0;
    for (ContentScanner scanner{content}; scanner.next(); previous = scanner.token()) {
        const std::string_view token = scanner.token();
        if (depth > 0 && (token == "BMC" || token == "BDC")) {
            ++depth;
        } else if (token == "BMC" && previous == "/Tx") {
            start = static_cast<std::size_t>(previous.data() - content.data());
            innerStart = scanner.end();
            depth = 1;
        } else if (token == "EMC" && depth > 0 && --depth == 0) {
            // In "/Tx BMC q Q EMC" the whole starts at 0, and the inner part runs from 7 to 12,
            // just before EMC.
            return TextBlock{content.substr(start, scanner.end() - start),
                content.substr(innerStart, scanner.start() - innerStart)};
        }
    }
    if (depth == 0)
        return std::nullopt;
    return TextBlock{content.substr(start), content.substr(innerStart)};
}

// From the coordinates in which the appearance draws to those of a form that exists. Authors give
// forms any box; what matters is how that fills the widget's rectangle.
FixedMatrix matrixToForm(const WidgetAppearanceContext& appearance, CosObj form)
{
    const FixedMatrix toWidget = appearance.getRotationMatrix();
    const FixedRect bounds = GetFormXObjectBounds(form);
    // An empty form can't be scaled to the widget, and dividing by its size would fail; the
    // identity is returned instead.
    if (widthOf(bounds) == 0 || heightOf(bounds) == 0)
        return {};
    FixedRect widget;
    PeluSupport.transformRect(&widget, &toWidget, &appearance.getBox());
    // Maps the bounds of the form to a rectangle at the origin with the widget's size. Bounds from
    // 10 to 60 in a widget 100 wide give a scale of 2 and an offset of -20, so 10 goes to 0 and 60
    // to 100.
    const Fixed x = PeluSupport.fixedDivide(widthOf(widget), widthOf(bounds));
    const Fixed y = PeluSupport.fixedDivide(heightOf(widget), heightOf(bounds));
    const FixedMatrix fit{x, 0, 0, y, -PeluSupport.fixedMultiply(x, bounds.left),
        -PeluSupport.fixedMultiply(y, bounds.bottom)};
    // The last argument of concatMatrix acts first. Here the form's own matrix is followed by the
    // fit; below, the box is turned into the widget's coordinates and then taken back into the
    // form's. If there is no inverse, the result stays the identity.
    FixedMatrix formToWidget = GetMatrixEntry(form, "Matrix"_atom);
    PeluSupport.concatMatrix(&formToWidget, &fit, &formToWidget);
    FixedMatrix result;
    if (PeluSupport.invertMatrix(&formToWidget, &formToWidget))
        PeluSupport.concatMatrix(&result, &formToWidget, &toWidget);
    return result;
}

// The coordinates in force at the end of the content, as a matrix to those at its start.
FixedMatrix matrixAfter(std::string_view content)
{
    FixedMatrix current;
    std::vector<FixedMatrix> saved;
    // A token is stored after it has been handled, so at a cm these are the six operands before
    // it.
    std::array<std::string_view, 6> operands; // the last tokens
    for (ContentScanner scanner{content}; scanner.next();) {
        const std::string_view token = scanner.token();
        if (token == "q") {
            // An unmatched Q is ignored, as there is no state to return to.
            saved.push_back(current);
        } else if (token == "Q" && !saved.empty()) {
            current = saved.back();
            saved.pop_back();
        } else if (token == "cm") {
            // std::from_chars refuses a leading plus, so it is cut off. An operand that can't be
            // read counts as 0.
            const auto number = [&](std::size_t index) {
                const std::string_view text
                    = operands[index].substr(operands[index].starts_with('+'));
                float value = 0;
                std::from_chars(text.data(), text.data() + text.size(), value);
                return PeluSupport.floatToFixed(value);
            };
            const FixedMatrix change{
                number(0), number(1), number(2), number(3), number(4), number(5)};
            // The new change acts before the earlier ones, as PDF defines cm: after "2 0 0 2 0 0
            // cm 1 0 0 1 5 0 cm" an x of 1 becomes 6 and then 12.
            PeluSupport.concatMatrix(&current, &current, &change);
        }
        std::shift_left(operands.begin(), operands.end(), 1);
        operands.back() = token;
    }
    return current;
}

// What stands before the block, or before the first text where another program has drawn some
// without marking it; all when there is neither.
std::string_view contentBefore(std::string_view content, const std::optional<TextBlock>& block)
{
    if (block)
        return content.substr(0, static_cast<std::size_t>(block->whole.data() - content.data()));
    // Text inside saved states is cut off from the outermost q, so that no q remains without its
    // Q. "1 g q 0 0 5 5 re W n BT" keeps "1 g ".
    std::size_t end = 0; // where no state is saved
    int depth = 0;
    for (ContentScanner scanner{content}; scanner.next();) {
        const std::string_view token = scanner.token();
        if (token == "BT")
            return content.substr(0, depth > 0 ? end : scanner.start());
        // The depth rises at each q, but just the outermost one sets the position.
        if (token == "q" && depth++ == 0)
            end = scanner.start();
        else if (token == "Q" && depth > 0)
            --depth;
    }
    return content;
}

// Where pdf-lib has drawn what a list had chosen: before the text, in a state of its own.
std::string_view findMark(std::string_view before)
{
    constexpr std::string_view colour = "0.6 0.7568627450980392 0.8549019607843137 rg";
    const std::size_t found = before.find(colour);
    // Steps back from the colour over white space to the q that should open the state; a missing
    // colour or q is passed on as npos or fails the test below.
    const std::size_t start
        = found == before.npos ? found : before.substr(0, found).find_last_not_of(" \r\n");
    const std::size_t end = found == before.npos ? found : before.find("\nQ", found);
    // The positions are tested before the index is used. The 2 added to the end takes in the line
    // break and the Q.
    return start == before.npos || end == before.npos || before[start] != 'q'
        ? std::string_view{}
        : before.substr(start, end + 2 - start);
}

// From the coordinates in which the appearance draws to those in force behind the start of a form's
// content, which its author may have moved.
FixedMatrix matrixToText(const FixedMatrix& toForm, std::string_view start)
{
    // Undoes what the start has moved: behind "1 0 0 1 5 5 cm" a point meant for 10 10 has to be
    // written as 5 5. A start that can't be inverted is left out of account.
    FixedMatrix result = matrixAfter(start);
    if (!PeluSupport.invertMatrix(&result, &result))
        return toForm;
    PeluSupport.concatMatrix(&result, &result, &toForm);
    return result;
}

// Whether it would move nothing that anybody sees.
bool isNearlyIdentity(const FixedMatrix& m)
{
    // Works in 64 bits, because subtracting from an extreme Fixed, or negating it, could overflow.
    // A scale of 1.005 passes, one of 1.02 doesn't.
    const auto isSmall = [](std::int64_t value) { return std::abs(value) < fixedOne / 100; };
    return isSmall(std::int64_t{m.a} - fixedOne) && isSmall(m.b) && isSmall(m.c)
        && isSmall(std::int64_t{m.d} - fixedOne) && isSmall(m.h) && isSmall(m.v);
}

// The block with its text drawn through the matrix.
std::string transformed(const TextBlock& block, const FixedMatrix& matrix)
{
    ContentWriter writer;
    writer.markedContent("Tx"_atom);
    // The saved state keeps the matrix from moving what follows the block.
    writer.saveState();
    writer.concatMatrix(matrix);
    writer.appendRaw(block.inner);
    // The inner part may end without white space, and the Q must not run into its last token.
    writer.appendRaw("\n");
    writer.restoreState();
    return writer.getContent() + "EMC";
}

// Another document's object can't be referred to directly, so it is copied; one of this document
// is shared as it is.
CosObj ofDocument(CosDoc document, CosObj object)
{
    return Cos.getObjectDoc(object) == document ? object : Cos.copyObject(object, document, true);
}

// The font as the document has it. One of the form's fonts, which may be large, isn't copied again.
CosObj fontOfDocument(CosDoc document, Atom name, CosObj font)
{
    const CosDoc itsDocument = Cos.getObjectDoc(font);
    if (itsDocument == document)
        return font;
    const auto formFont = [&](CosDoc of) {
        return LookupDRFont(Cos.getDictEntry(GetFormDict(of), "DR"_atom), name);
    };
    // The name alone isn't enough, since two documents may give it to different fonts. The
    // document's font is taken just when the one to copy equals the form font of that name in its
    // own document.
    const CosObj known = formFont(document);
    return IsDict(known) && Cos.objectsEqual(formFont(itsDocument), font)
        ? known
        : Cos.copyObject(font, document, true);
}

bool copyFont(CosObj name, CosObj font, void* fonts)
{
    const auto target = static_cast<CosObj>(fonts);
    const Atom key = Cos.getNameAtom(name);
    Cos.putDictEntry(target, key, fontOfDocument(Cos.getObjectDoc(target), key, font));
    return true;
}

// Fonts are entered one by one in a new dictionary, so each can be matched to one the document
// has, and addFonts can change entries there without touching those of the existing appearance.
// Other categories are copied whole.
bool copyResourceCategory(CosObj name, CosObj category, void* resources)
{
    const auto target = static_cast<CosObj>(resources);
    const CosDoc document = Cos.getObjectDoc(target);
    const Atom key = Cos.getNameAtom(name);
    if (key == "Font"_atom && IsDict(category))
        Cos.enumerateEntries(category, hostCallback<copyFont>(), GetOrCreateDictEntry(target, key));
    else
        Cos.putDictEntry(target, key,
            Cos.copyObject(category, document, Cos.getObjectDoc(category) != document));
    return true;
}

// The resources of the appearance for a new one in that document.
CosObj copyResources(CosDoc document, CosObj existing)
{
    // Without resources to copy this stays empty, and the caller adds what it needs.
    const CosObj copy = Cos.newDictionary(document, false, 3);
    const CosObj resources = Cos.getDictEntry(existing, "Resources"_atom);
    if (IsDict(resources))
        Cos.enumerateEntries(resources, hostCallback<copyResourceCategory>(), copy);
    return copy;
}

// Only a font that the form's author embedded, and that nothing here can stand for, stays as it is.
bool staysInResources(CosObj font)
{
    // Each condition has to hold; a font with a usable system match is replaced even if it is
    // embedded.
    return IsDict(font) && !IsIdentityHFont(font) && IsFontProgramEmbedded(font)
        && !HasUnrestrictedSysFontMatch(font);
}

// First makes sure that the font of the attributes is there, then goes through the fonts the new
// text has used and replaces those that needn't stay.
void addFonts(WidgetAppearanceContext& appearance, CosObj fonts, CosObj existing,
    const TextAttributes& attributes, CosObj formResources)
{
    const CosDoc document = appearance.getDocument();
    if (IsNull(Cos.getDictEntry(fonts, attributes.fontResource)))
        if (const CosObj font = LookupDRFont(formResources, attributes.fontResource); !IsNull(font))
            Cos.putDictEntry(fonts, attributes.fontResource, ofDocument(document, font));

    for (const ContentResource& used : appearance.getWriter().takeResources()) {
        // Entries are stored under the name as the content writes it, while the form's fonts are
        // looked up by the alias.
        const Atom key = GetWrittenName(used.alias);
        if (used.category != "Font"_atom || staysInResources(Cos.getDictEntry(fonts, key)))
            continue;
        // Tried in order: the writer's own object, the form's resources in the existing
        // appearance's document, and a font added to the target document. If all fail, the entry
        // stays as it was.
        CosObj font = used.object;
        if (IsNull(font))
            font
                = LookupDRFont(GetZazoFormDefaultResources(Cos.getObjectDoc(existing)), used.alias);
        if (IsNull(font))
            font = AddDRFont(GetZazoFormDefaultResources(document), used.alias);
        if (!IsNull(font))
            Cos.putDictEntry(fonts, key, ofDocument(document, font));
    }
}

}

CosObj ReplaceVariableText(WidgetAppearanceContext& appearance, CosObj existing,
    const TextAttributes& attributes, CosObj resources)
{
    // Raised outside tryHost, so wrong arguments reach the caller as an error, while a failure
    // during the merging gives the null object.
    if (Cos.getObjectType(existing) != CosKind::stream || !IsDict(resources))
        raiseHostError(errBadParameter);
    // When nothing was drawn, an empty text block is made, so that the old text is still removed.
    if (appearance.getWriter().getContent().empty()) {
        appearance.beginVariableText();
        appearance.endVariableText();
    }
    const std::optional<TextBlock> drawn = findTextBlock(appearance.getWriter().getContent());
    if (!drawn)
        return Cos.getNullObject();

    CosObj merged = nullptr;
    const std::int32_t error = tryHost([&] {
        const FixedMatrix toForm = matrixToForm(appearance, existing);
        const bool fits = isNearlyIdentity(toForm);
        std::string content = ReadStreamData(existing);
        // There can be several marks. Each erasure invalidates the view, so the search starts
        // again, and all are gone before the views below are taken.
        for (std::string_view mark = findMark(content); !mark.empty(); mark = findMark(content))
            content.erase(static_cast<std::size_t>(mark.data() - content.data()), mark.size());
        const std::optional<TextBlock> old = findTextBlock(content);
        const std::string_view before = contentBefore(content, old);
        const FixedMatrix toText = matrixToText(toForm, before);
        const std::string text
            = isNearlyIdentity(toText) ? std::string{drawn->whole} : transformed(*drawn, toText);
        // The old views are needed for nothing but their sizes now, as replacing changes the
        // string they point into. Without a marked block, everything from the first text on is
        // dropped; if there was no text either, the new block is appended.
        if (old)
            content.replace(before.size(), old->whole.size(), text);
        else
            content.replace(before.size(), content.npos, "\n" + text + "\n");

        const CosDoc document = appearance.getDocument();
        // The new stream is filtered if the old one was.
        merged = NewContentStream(
            document, content, !IsNull(Cos.getDictEntry(existing, "Filter"_atom)));
        // When the coordinates agree, the appearance's own box and matrix are used; otherwise the
        // text has been fitted to the old form, which has to keep its BBox and Matrix.
        if (fits)
            MakeFormXObject(merged, appearance.getBox(), appearance.getRotationMatrix());
        else
            MakeFormXObject(merged, GetRectEntry(existing, "BBox"_atom),
                GetMatrixEntry(existing, "Matrix"_atom));
        const CosObj copied = copyResources(document, existing);
        addFonts(
            appearance, GetOrCreateDictEntry(copied, "Font"_atom), existing, attributes, resources);
        Cos.putDictEntry(merged, "Resources"_atom, copied);
    });
    // An error can come after the stream was made, so the error decides and not the object.
    return error ? Cos.getNullObject() : merged;
}

// Something that isn't a stream, or can't be read, counts as empty and gives false. Do is included
// because text may be drawn by a nested form.
bool HasUnmarkedText(CosObj appearance)
{
    std::string content;
    if (Cos.getObjectType(appearance) == CosKind::stream)
        tryHost([&] { content = ReadStreamData(appearance); });
    const auto has = [&](std::string_view text) { return content.find(text) != content.npos; };
    return !findTextBlock(content) && (has("Tj") || has("TJ") || has("Do"));
}

CosObj ReplaceAppearanceFrame(WidgetAppearanceContext& appearance, CosObj existing)
{
    std::string old;
    if (Cos.getObjectType(existing) == CosKind::stream)
        tryHost([&] { old = ReadStreamData(existing); });
    const std::optional<TextBlock> text = findTextBlock(old);
    // Without text to keep, the new frame is the whole appearance.
    if (!text)
        return appearance.finish();

    CosObj merged = nullptr;
    const std::int32_t error = tryHost([&] {
        // First leads from the box to the old text, and is then inverted in place to bring the
        // text into the box. The inversion runs just when the matrix isn't nearly the identity; if
        // it fails, the text is taken unchanged.
        FixedMatrix fromText
            = matrixToText(matrixToForm(appearance, existing), contentBefore(old, text));
        const bool fits
            = isNearlyIdentity(fromText) || !PeluSupport.invertMatrix(&fromText, &fromText);
        const CosDoc document = appearance.getDocument();
        const std::string& frame = appearance.getWriter().getContent();
        // The frame comes first, so that its background doesn't cover the text.
        merged = NewContentStream(
            document, frame + (fits ? std::string{text->whole} : transformed(*text, fromText)));
        MakeFormXObject(merged, appearance.getBox(), appearance.getRotationMatrix());
        const CosObj resources = copyResources(document, existing);
        // The frame may use graphics states that the old resources don't have.
        appearance.getWriter().writeExtGStates(document, resources);
        Cos.putDictEntry(merged, "Resources"_atom, resources);
    });
    return error ? Cos.getNullObject() : merged;
}

void WidgetAppearanceContext::drawExistingAppearance(CosObj form)
{
    writer_.addXObject(Atom::none, "Ap"_atom, form);
    writer_.drawXObject("Ap"_atom);
}

void WidgetAppearanceContext::drawOverflowIndicator(Fixed size, Fixed inset)
{
    constexpr Fixed side = fixedFromInt(5), half = side / 2, margin = fixedOne / 12;
    // With a box 100 wide and an inset of 1, the mark goes from about 94.08 to 99.08, and upwards
    // from about 0.92.
    const Fixed right = box_.right - inset + margin, left = right - side;
    const Fixed bottom = box_.bottom + inset - margin, top = bottom + side;

    ContentWriter mark;
    mark.setFillGray(0);
    mark.rectangle({left, top, right, bottom});
    mark.fill();
    mark.setStrokeGray(fixedOne);
    mark.setLineWidth(fixedOne / 2);
    // Both strokes of the plus stop 1 short of the square's edges, so each is 3 long.
    mark.moveTo(left + fixedOne, bottom + half);
    mark.lineTo(right - fixedOne, bottom + half);
    mark.stroke();
    mark.moveTo(left + half, bottom + fixedOne);
    mark.lineTo(left + half, top - fixedOne);
    mark.stroke();
    mark.setBBox(box_);

    const CosObj form = mark.makeFormXObject(document_, 0);
    // Scales about the lower right corner, which stays in place: for a size of 10 the scale is 2,
    // and the left edge moves from 94.08 to 89.08.
    const Fixed scale = PeluSupport.fixedDivide(size, side);
    PutMatrixEntry(form, "Matrix"_atom,
        {scale, 0, 0, scale, right - PeluSupport.fixedMultiply(right, scale),
            bottom - PeluSupport.fixedMultiply(bottom, scale)});
    writer_.addXObject(Atom::none, "Ind"_atom, form);
    writer_.drawXObject("Ind"_atom);
}
