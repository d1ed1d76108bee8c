/*
 * Boils down what a page, an annotation or a form XObject shows to one number, so that two of them
 * can be compared without drawing them. Each public method of ShownLooks gathers the entries that
 * matter for its question into a string of bytes and hashes that. Objects go through add, which
 * walks arrays, dictionaries and streams recursively and keeps the hash of each indirect object in
 * shared_ for the next time. Resources count only if the content names them, and differences that
 * programs bring in when they write a file anew are removed first. The numbers come from
 * std::hash, so they may be compared within one run of the program but not stored.
 */
#include "pellumo/security/shown_look.h"

#include "pellumo/api/form_flags.h"
#include "pellumo/core/atoms.h"
#include "pellumo/core/errors.h"
#include "pellumo/cos/lexer.h"
#include "pellumo/cos/stream_data.h"
#include "pellumo/fonts/shown_text.h"
#include "pellumo/model/page_tree.h"
#include "pellumo/model/reading.h"
#include "pellumo/security/drawn_words.h"
#include "pellumo/support/byte_stream.h"
#include "pellumo/support/support.h"

#include <algorithm>
#include <cstdlib>
#include <functional>
#include <string_view>
#include <unordered_set>
#include <vector>

namespace pellumo::security {
namespace {

// Bounds the recursion of add; an object nested deeper is told apart by its object number alone.
constexpr int deepestObject = 60;

// Appends the bytes of the value as they lie in memory. It suits plain numbers, enums and handles,
// but not types that own memory or have padding, whose bytes can differ for equal values.
template <class Value> void write(std::string& look, const Value& value)
{
    look.append(reinterpret_cast<const char*>(&value), sizeof value);
}

// Forms leave their pages for what is no drawing. Only in a stream do these keys mean that: a
// dictionary may call a letter of its font so, or the rule by which its layers are shown.
bool isAside(Atom keyOfStream, bool isDecoded)
{
    static const Atom keys[] = {"FormType"_atom, "Length"_atom, "Name"_atom, "StructParent"_atom,
        "StructParents"_atom, "Type"_atom};
    // The filter is left out only once it has been undone. Otherwise the bytes are still the
    // stored ones, and the filter is part of what they mean.
    return std::ranges::find(keys, keyOfStream) != std::end(keys)
        || (isDecoded && (keyOfStream == "Filter"_atom || keyOfStream == "DecodeParms"_atom));
}

// Whoever writes them has an order of his own.
std::map<Atom, CosObj> sortedEntries(CosObj dictionary)
{
    // The map sorts by atom, so two dictionaries with the same entries in another order give the
    // same bytes.
    std::map<Atom, CosObj> entries;
    model::visitEntries(dictionary, [&](Atom key, CosObj value) { entries.emplace(key, value); });
    return entries;
}

struct StreamData {
    std::string bytes;
    bool isDecoded = false; // pictures have filters that nothing here undoes
};

StreamData readData(CosObj stream)
{
    StreamData data;
    // A stream that can't be decoded is no failure here. The flag is set last, so an error on the
    // way leaves it false and the stored bytes are taken instead.
    static_cast<void>(catchError([&] {
        if (const ByteStream decoded = cos::openStreamData(stream, CosData::decoded)) {
            data.bytes = readToEnd(decoded);
            support::closeStream(decoded);
            data.isDecoded = true;
        }
    }));
    if (!data.isDecoded)
        data.bytes = cos::storedBytes(stream);
    return data;
}

std::string dataOf(CosObj stream)
{
    return readData(stream).bytes;
}

std::string contentsOf(CosObj page)
{
    const CosObj contents = model::entryOf(page, "Contents"_atom);
    if (model::isKind(contents, CosKind::stream))
        return dataOf(contents);
    // The line break keeps the last token of one part from running into the first of the next,
    // since PDF lets a page split its content between tokens.
    std::string data;
    for (std::int32_t i = 0; i < model::lengthOf(contents); ++i)
        if (const CosObj part = model::itemOf(contents, i); model::isKind(part, CosKind::stream))
            data += dataOf(part) + '\n';
    return data;
}

// Who makes a form XObject of a page saves and restores the state of graphics around it.
std::string withoutSaving(std::string content)
{
    // Peels off one outer pair at a time until none is left: "q 0 g Q" becomes "0 g" and a line
    // break, and so does "q q 0 g Q Q". The size is tested first, so that the characters looked at
    // exist.
    for (;;) {
        while (!content.empty() && cos::isSpace(content.back()))
            content.pop_back();
        content.erase(0, content.find_first_not_of(" \t\r\n"));
        if (content.size() < 4 || content[0] != 'q' || !cos::isSpace(content[1])
            || content.back() != 'Q' || !cos::isSpace(content[content.size() - 2]))
            return content + '\n';
        content = content.substr(1, content.size() - 2);
    }
}

// Who draws letters that a field's own font lacks gives it another.
std::string withoutFont(std::string_view defaultAppearance)
{
    std::string rest;
    // Skips from the slash up to and including the next space, so "/Helv 12 Tf 0 g" becomes "12 Tf
    // 0 g". With no space left, the skip ends the loop.
    for (std::size_t i = 0; i < defaultAppearance.size(); ++i)
        if (defaultAppearance[i] == '/')
            i = std::min(defaultAppearance.find(' ', i), defaultAppearance.size());
        else
            rest += defaultAppearance[i];
    return rest;
}

// Layers are told apart by their objects alone: one that is off may look like one that is on.
void addLayers(std::string& look, CosObj rule)
{
    // Walks arrays, membership dictionaries and visibility expressions with a list of its own
    // instead of recursion. What has been opened is kept in seen, so a rule that leads back to
    // itself still ends.
    std::unordered_set<CosObj> seen;
    std::vector<CosObj> waiting{rule};
    while (!waiting.empty()) {
        const CosObj each = waiting.back();
        waiting.pop_back();
        const CosObj layers = model::entryOf(each, "OCGs"_atom),
                     expression = model::entryOf(each, "VE"_atom);
        // A dictionary with neither entry is taken for a layer itself, and its number is written.
        if (model::isDictionary(each) && model::isNull(layers) && model::isNull(expression)) {
            write(look, cos::getObjectNumber(each));
        } else if (seen.insert(each).second) {
            for (std::int32_t i = 0; i < model::lengthOf(each); ++i)
                waiting.push_back(model::itemOf(each, i));
            waiting.insert(waiting.end(), {layers, expression});
        }
    }
}

// However the text writes it.
bool isNamedIn(std::string_view text, Atom name)
{
    // The name has to end where the match ends: F1 is not found in "/F10 12 Tf", because a 0
    // follows, and the search goes on behind it.
    const std::string written = '/' + std::string{atomName(name)};
    for (std::size_t i = text.find(written); i != text.npos; i = text.find(written, i + 1))
        if (const std::size_t end = i + written.size();
            end == text.size() || cos::isSpace(text[end]) || cos::isDelimiter(text[end]))
            return true;
    return false;
}

std::string_view withoutSubsetTag(std::string_view fontName)
{
    // A tag is six characters and a plus, so "ABCDEF+Arial" becomes "Arial". With the plus
    // anywhere else, or none, the name stays whole.
    constexpr std::size_t length = 6;
    return fontName.substr(fontName.find('+') == length ? length + 1 : 0);
}

CosObj formOf(CosObj object)
{
    return model::entryOf(cos::getDocRoot(cos::getObjectDoc(object)), internAtom("AcroForm"));
}

// Browsers write two decimals.
void addColour(std::string& look, CosObj colour)
{
    // Rounds to hundredths, so 0.502 and 0.5 both give 50. The half is a little more than 0.5 so
    // that a value which fixed point keeps just below the middle still goes up.
    constexpr double hundredths = 100, half = 0.501;
    for (std::int32_t i = 0; i < model::lengthOf(colour); ++i)
        write(look,
            static_cast<int>(
                model::fixedOr(model::itemOf(colour, i), 0) * hundredths / fixedOne + half));
}

Atom fontNamedIn(std::string_view defaultAppearance)
{
    // The last name wins, as the last font set is the one in force. Without a name the result is
    // Atom::none.
    Atom name = Atom::none;
    cos::Lexer lexer{defaultAppearance};
    for (cos::Token token = lexer.next(); token.kind != cos::Token::Kind::end; token = lexer.next())
        if (token.kind == cos::Token::Kind::name)
            name = internAtom(cos::decodeName(token.text).c_str());
    return name;
}

// Whether every viewer has it, or one like it, and shows each letter as what it is. Programs add
// such fonts to a form as they need them.
bool isOrdinaryFont(CosObj font, bool isForTicks)
{
    const std::string_view name = atomName(model::nameOf(model::entryOf(font, "BaseFont"_atom)));
    // A font that brings its own description or widths may differ from the viewer's, whatever its
    // name.
    if (!model::isNull(model::entryOf(font, "FontDescriptor"_atom))
        || !model::isNull(model::entryOf(font, "Widths"_atom)))
        return false;
    if (isForTicks && name == "ZapfDingbats")
        return true;
    static constexpr std::string_view families[] = {"Helvetica", "Arial", "Times", "Courier"};
    if (std::ranges::none_of(
            families, [&](std::string_view family) { return name.starts_with(family); }))
        return false;
    // An encoding can make a code show another letter, so each code from * to z has to stand for
    // itself. The grave accent is left out because PDF's standard encoding has a curly quote
    // there. The list must reach at least to the code of z.
    const std::vector<std::u16string> texts = fonts::textsOfCodes(font);
    for (char16_t letter = u'*'; letter <= u'z'; ++letter)
        if (letter != u'`' && texts[letter] != std::u16string(1, letter))
            return false;
    return true;
}

}

bool isDrawn(CosObj annotation)
{
    return !model::isNull(model::entryOf(model::entryOf(annotation, "AP"_atom), "N"_atom));
}

bool isNear(const FixedRect& one, const FixedRect& other)
{
    // One whole unit apart still counts as near. The 64 bits keep the difference of two far
    // coordinates from overflowing.
    const auto areNear = [](std::int64_t a, std::int64_t b) { return std::abs(a - b) <= fixedOne; };
    return areNear(one.left, other.left) && areNear(one.top, other.top)
        && areNear(one.right, other.right) && areNear(one.bottom, other.bottom);
}

bool haveSamePaper(CosObj page, CosObj other)
{
    const auto sheetOf = [](CosObj each) {
        return model::rectOr(model::inheritedEntry(each, "MediaBox"_atom), {});
    };
    // A page without a crop box shows its whole sheet, so it equals one whose crop box repeats the
    // media box.
    const auto seenOf = [&](CosObj each) {
        return model::rectOr(model::inheritedEntry(each, "CropBox"_atom), sheetOf(each));
    };
    const auto turnOf = [](CosObj each) {
        return model::integerOr(model::inheritedEntry(each, "Rotate"_atom), 0);
    };
    // Unlike the other three, this entry is not inherited in PDF, so only the page itself is
    // asked.
    const auto unitOf = [](CosObj each) {
        return model::fixedOr(model::entryOf(each, internAtom("UserUnit")), fixedOne);
    };
    return isNear(sheetOf(page), sheetOf(other)) && isNear(seenOf(page), seenOf(other))
        && turnOf(page) == turnOf(other) && unitOf(page) == unitOf(other);
}

// Appends an object to the look. Simple values go in as they are, while arrays, dictionaries and
// streams go in as one hash of all they hold.
void ShownLooks::add(std::string& look, CosObj object)
{
    const CosKind kind = cos::getObjectType(object);
    // Numbers go in without their kind, so 1 and 1.0 look the same.
    if (model::isNumber(object))
        return write(look, cos::getFixed(object));
    write(look, kind);
    if (kind == CosKind::name)
        return write(look, cos::getNameAtom(object));
    if (kind == CosKind::boolean)
        return write(look, cos::getBoolean(object));
    if (kind == CosKind::string) {
        // The zero marks the end of the text, so that it doesn't run into whatever is added next.
        look.append(model::bytesOf(object)).append(1, '\0');
        return;
    }
    if (kind == CosKind::null)
        return;
    // Has to come before the cache and the descent, or the embedded font data would make two
    // subsets of one font differ.
    if (fonts_ == Fonts::byName
        && model::nameOf(model::entryOf(object, "Type"_atom)) == "Font"_atom) {
        // A Type 3 font has none, and looks as its own drawings do.
        if (const Atom name = model::nameOf(model::entryOf(object, "BaseFont"_atom));
            name != Atom::none) {
            look += withoutSubsetTag(atomName(name));
            return;
        }
    }
    if (depth_ == deepestObject)
        return write(look, cos::getObjectNumber(object));
    const bool isShared = cos::isIndirect(object);
    // The entry is made before the descent. An object that leads back to itself finds the 0 there
    // and stops, where it would otherwise recurse until the depth limit. The real hash replaces
    // the 0 at the end.
    if (isShared) // 0 within itself
        if (const auto [known, isNew] = shared_.try_emplace(object, 0); !isNew)
            return write(look, known->second);
    // Gathered apart from look, so that the hash depends on this object alone and can serve
    // wherever else it is used.
    std::string own;
    ++depth_;
    for (std::int32_t i = 0; i < model::lengthOf(object); ++i)
        add(own, model::itemOf(object, i));
    std::map<Atom, CosObj> entries = sortedEntries(object);
    if (kind == CosKind::stream) {
        const StreamData data = readData(object);
        std::erase_if(
            entries, [&](const auto& entry) { return isAside(entry.first, data.isDecoded); });
        // The bytes have to be in before the resources are added, because addUsedResources
        // searches them for names. The entry is then erased so that the loop below doesn't add the
        // unused resources after all.
        own += data.bytes;
        addUsedResources(own, entries["Resources"_atom]);
        entries.erase("Resources"_atom);
    }
    for (const auto& [key, value] : entries) {
        write(own, key);
        add(own, value);
        // The value was just added by what it holds, which can be equal for two layers; this adds
        // which layers they are.
        if (key == "OC"_atom)
            addLayers(own, value);
    }
    --depth_;
    const std::size_t hash = std::hash<std::string>{}(own);
    if (isShared)
        shared_[object] = hash;
    write(look, hash);
}

// A field that is drawn again may get fonts that it doesn't use.
void ShownLooks::addUsedResources(std::string& look, CosObj resources)
{
    // A decoded copy, so that a name written "/F#31" is found as F1. Being a copy, it also keeps
    // the names and hashes appended below from being searched.
    const std::string data = cos::decodeName(look);
    for (const auto& [key, kind] : sortedEntries(resources))
        for (const auto& [name, resource] : sortedEntries(kind))
            if (isNamedIn(data, name)) {
                write(look, key); // a font among the pictures is none
                write(look, name);
                add(look, resource);
                if (key == "Properties"_atom)
                    addLayers(look, resource);
            }
}

std::size_t ShownLooks::ofAnnotation(CosObj annotation)
{
    // Only these flags decide whether an annotation is seen on the screen or on paper; a change to
    // another one leaves the look as it was.
    constexpr std::int32_t seenFlags = annotHidden | annotNoView | annotPrint;
    const std::int32_t flags
        = model::integerOr(model::entryOf(annotation, "F"_atom), 0) & seenFlags;
    if (flags & annotHidden)
        return 0;
    std::string look;
    write(look, flags);
    const Atom kind = model::nameOf(model::entryOf(annotation, "Subtype"_atom));
    write(look, kind);
    for (const CosObj part : {model::entryOf(annotation, "Rect"_atom), drawingOf(annotation)})
        add(look, part);
    if (kind != "Widget"_atom && !isDrawn(annotation)) // its readers draw it from these
        for (const Atom key :
            {"Name"_atom, "Contents"_atom, "C"_atom, "IC"_atom, "L"_atom, "Vertices"_atom,
                "InkList"_atom, "QuadPoints"_atom, "DA"_atom, "BS"_atom, "Border"_atom})
            add(look, model::entryOf(annotation, key));
    return std::hash<std::string>{}(look);
}

std::size_t ShownLooks::ofDesign(CosObj annotation)
{
    // The font's name is dropped but its size and colour stay.
    std::string look = withoutFont(model::bytesOf(model::inheritedEntry(annotation, "DA"_atom)));
    // A missing entry still writes its kind, null, so it is not confused with the entry after it.
    for (const Atom key : {"F"_atom, "Rect"_atom, "MK"_atom, "BS"_atom, "Border"_atom, "Q"_atom})
        add(look, model::entryOf(annotation, key));
    return std::hash<std::string>{}(look);
}

void ShownLooks::addFontOfForm(std::string& look, CosObj widget, std::string_view defaultAppearance)
{
    const Atom name = fontNamedIn(defaultAppearance);
    const auto fontIn = [name](CosObj resources) {
        return model::entryOf(model::entryOf(resources, "Font"_atom), name);
    };
    // The fonts of the form come before those of the field or its parents. An ordinary font adds
    // nothing, so it makes no difference whether the form has it or lacks it.
    CosObj font = fontIn(model::entryOf(formOf(widget), "DR"_atom));
    if (model::isNull(font))
        font = fontIn(model::inheritedEntry(widget, "DR"_atom));
    const bool isForTicks = model::nameOf(model::inheritedEntry(widget, "FT"_atom)) == "Btn"_atom;
    if (model::isDictionary(font) && !isOrdinaryFont(font, isForTicks))
        add(look, font);
}

std::size_t ShownLooks::ofUndrawn(CosObj widget)
{
    constexpr std::int32_t drawnFlags
        = flagMultiline | flagPassword | flagCombo | flagComb | flagRichText;
    // Asks the field and its parents, then the form, and falls back on a fixed text if neither has
    // one.
    CosObj own = model::inheritedEntry(widget, "DA"_atom);
    if (model::isNull(own))
        own = model::entryOf(formOf(widget), "DA"_atom);
    const std::string_view appearance = model::isNull(own) ? "/Helv 0 Tf 0 g" : model::bytesOf(own);
    std::string look = withoutFont(appearance);
    // Trailing spaces draw nothing. A text of spaces alone becomes empty, since npos + 1 is 0.
    look.erase(look.find_last_not_of(' ') + 1);
    // Gets the appearance as it was, because look has lost the font's name by now.
    addFontOfForm(look, widget, appearance);
    write(look, model::integerOr(model::inheritedEntry(widget, "Ff"_atom), 0) & drawnFlags);
    for (const Atom key : {"MaxLen"_atom, "Q"_atom})
        add(look, model::inheritedEntry(widget, key));
    // Arrays in here are colours and are rounded; captions and other values are added exactly.
    for (const auto& [key, value] : sortedEntries(model::entryOf(widget, "MK"_atom))) {
        write(look, key);
        if (model::isKind(value, CosKind::array))
            addColour(look, value);
        else
            add(look, value);
    }
    for (const Atom key : {"BS"_atom, "Border"_atom, internAtom("PMD")})
        add(look, model::entryOf(widget, key));
    return std::hash<std::string>{}(look);
}

std::size_t ShownLooks::ofPage(CosObj page)
{
    std::string look;
    // No script changes what is in one of these.
    const CosObj contents = model::entryOf(page, "Contents"_atom);
    // Writes the handles of the content streams and not their bytes, which is quick but tells
    // pages apart only within the open document. The items are written too, since an array can
    // stay the same object while its parts are exchanged.
    write(look, contents);
    for (std::int32_t i = 0; i < model::lengthOf(contents); ++i)
        write(look, model::itemOf(contents, i));
    for (const Atom key : {"MediaBox"_atom, "CropBox"_atom, "Rotate"_atom})
        add(look, model::entryOf(page, key));
    write(look, ofComments(page));
    return std::hash<std::string>{}(look);
}

std::size_t ShownLooks::ofContents(CosObj page)
{
    std::string look = contentsOf(page);
    // Names are looked up in the page's inherited resources, so a resource that moves from a page
    // to its parent changes nothing.
    addUsedResources(look, model::inheritedEntry(page, "Resources"_atom));
    return std::hash<std::string>{}(look);
}

std::size_t ShownLooks::ofDrawing(CosObj drawing)
{
    // A page is a dictionary and a form XObject is a stream. Both pass through withoutSaving, so a
    // page and the form XObject made of it can give the same number.
    const bool isPage = model::isDictionary(drawing);
    std::string look = withoutSaving(isPage ? contentsOf(drawing) : dataOf(drawing));
    addUsedResources(look,
        isPage ? model::inheritedEntry(drawing, "Resources"_atom)
               : model::entryOf(drawing, "Resources"_atom));
    return std::hash<std::string>{}(look);
}

std::size_t ShownLooks::ofOnlyDrawing(CosObj page)
{
    const std::string contents = contentsOf(page);
    CosObj drawing = cos::getNullObject();
    Atom name = Atom::none;
    // Lets through only q, Q, cm and one Do, so "q 1 0 0 1 0 0 cm /Fm0 Do Q" gives the look of
    // Fm0.
    cos::Lexer lexer{contents};
    for (cos::Token token = lexer.next(); token.kind != cos::Token::Kind::end; token = lexer.next())
        if (token.kind == cos::Token::Kind::name) {
            name = findAtom(cos::decodeName(token.text));
        } else if (token.isKeyword("Do") && model::isNull(drawing)) {
            // The operand precedes its operator, so name holds what Do draws. Once a drawing is
            // found, a second Do falls through to the next branch and ends with 0.
            drawing = model::entryOf(
                model::entryOf(model::inheritedEntry(page, "Resources"_atom), "XObject"_atom),
                name);
        } else if (token.kind == cos::Token::Kind::keyword && token.text != "q" && token.text != "Q"
            && token.text != "cm") {
            return 0;
        }
    return model::isKind(drawing, CosKind::stream) ? ofDrawing(drawing) : 0;
}

std::size_t ShownLooks::ofComments(CosObj page)
{
    std::string look;
    const CosObj annotations = model::entryOf(page, "Annots"_atom);
    // The order of the annotations counts, as later ones cover earlier ones. A hidden one still
    // adds its 0, so it isn't the same as none at all.
    for (std::int32_t i = 0; i < model::lengthOf(annotations); ++i)
        if (const CosObj each = model::itemOf(annotations, i);
            model::nameOf(model::entryOf(each, "Subtype"_atom)) != "Widget"_atom)
            write(look, ofAnnotation(each));
    return std::hash<std::string>{}(look);
}

}
