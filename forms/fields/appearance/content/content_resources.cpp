/*
 * Makes a form XObject out of what a ContentWriter has gathered. makeFormXObject turns the content
 * into a stream, gives it box and matrix, and then has writeResources enter the fonts, patterns
 * and other objects that the content names. A resource noted without an object is looked for in
 * the form's default resources. The graphics states come last, under the names that setExtGState
 * wrote into the content. Host errors on this path are caught in makeFormXObject and become a null
 * object.
 */
#include "forms/fields/appearance/content/content_writer.h"

#include "forms/fields/appearance/content/geometry.h"
#include "forms/fields/appearance/content/pdf_text.h"
#include "forms/fields/appearance/fonts/default_resources.h"
#include "forms/fields/base/fill_patterns.h"
#include "forms/host/tables/host_calls.h"
#include "forms/util/pdf/pdf_objects.h"
#include "pellumo/api/pelu_support.h"

#include <algorithm>

// From the content to the form XObject.

namespace {

// Content of more bytes than this is compressed even when the caller does not ask for it; exactly
// 256 bytes stay as they are.
constexpr std::size_t longestUncompressed = 256;

// Turns the box about its middle and moves its lower left corner to the origin.
FixedMatrix formMatrix(const FixedRect& box, int rotation)
{
    FixedMatrix matrix;
    if (rotation != 0) {
        // Two edges may add up to more than a Fixed holds, so the sum is made in 64 bits before it
        // is halved.
        const Fixed x = static_cast<Fixed>((std::int64_t{box.left} + box.right) / 2);
        const Fixed y = static_cast<Fixed>((std::int64_t{box.top} + box.bottom) / 2);
        TranslateFixedMatrix(matrix, -x, -y);
        RotateFixedMatrix(matrix, rotation);
        if (rotation % 180 == 0)
            TranslateFixedMatrix(matrix, x, y);
        else
            TranslateFixedMatrix(matrix, y, x);
    }
    TranslateFixedMatrix(matrix, -box.left, -box.bottom);
    return matrix;
}

// What the form's default resources have under the name, or make of it.
CosObj defaultResource(CosDoc document, Atom category, Atom name)
{
    // Other categories, such as XObject or Properties, have no default. They give a null object,
    // and writeResources then leaves the resource out.
    if (category != "Font"_atom && category != "Pattern"_atom)
        return Cos.getNullObject();
    const bool isFont = category == "Font"_atom;
    const CosObj resources = GetZazoFormDefaultResources(document);
    const CosObj known = isFont ? LookupDRFont(resources, name) : LookupPattern(resources, name);
    if (!IsNull(known))
        return known;
    return isFont ? AddDRFont(resources, name) : MakeBuiltInPattern(resources, name);
}

}

CosObj NewContentStream(CosDoc document, std::string_view content, bool compressed)
{
    const auto length = static_cast<std::uint32_t>(content.size());
    const ByteStream source = PeluSupport.openMemoryReadStream(content.data(), length);
    CosObj stream = nullptr;
    CosObj attributes = Cos.getNullObject(); // the stream has its own dictionary
    // tryHost hands the error back as a number, so the source stream and the dictionary are
    // released on both ways out before the error is raised again.
    const std::int32_t error = tryHost([&] {
        if (compressed || length > longestUncompressed) {
            attributes = Cos.newDictionary(document, false, 1);
            CosObj filters = GetOrCreateArrayEntry(attributes, "Filter"_atom);
            Cos.insertArrayItem(filters, 0, Cos.newName(document, false, "FlateDecode"_atom));
        }
        stream = Cos.newStream(
            document, true, source, 0, true, attributes, Cos.getNullObject(), length);
    });
    PeluSupport.closeStream(source);
    Cos.destroyObject(attributes);
    if (error)
        raiseHostError(error);
    return stream;
}

void MakeFormXObject(CosObj stream, const FixedRect& box, const FixedMatrix& matrix)
{
    // The new entries must belong to the same document as the stream they go into.
    const CosDoc document = Cos.getObjectDoc(stream);
    Cos.putDictEntry(stream, "Type"_atom, Cos.newName(document, false, "XObject"_atom));
    Cos.putDictEntry(stream, "Subtype"_atom, Cos.newName(document, false, "Form"_atom));
    Cos.putDictEntry(stream, "FormType"_atom, Cos.newInteger(document, false, 1));
    PutRectEntry(stream, "BBox"_atom, box);
    PutMatrixEntry(stream, "Matrix"_atom, matrix);
}

CosObj ContentWriter::makeFormXObject(CosDoc document, int rotation)
{
    if (content_.empty())
        return Cos.getNullObject();
    // A box that drawing has grown is widened on each side by half the widest stroke: a width of 2
    // adds 1. A box given by setBBox stays exact unless drawing has grown it since.
    FixedRect box = bbox_;
    if (bboxGrown_)
        InsetFixedRect(box, -maxStrokeWidth_ / 2, -maxStrokeWidth_ / 2);
    CosObj stream = nullptr;
    const std::int32_t error = tryHost([&] {
        stream = NewContentStream(document, content_);
        MakeFormXObject(stream, box, formMatrix(box, rotation));
        writeResources(document, GetOrCreateDictEntry(stream, "Resources"_atom));
    });
    // A failure in any of the three steps ends here, so callers have to check for a null object.
    return error ? Cos.getNullObject() : stream;
}

void ContentWriter::writeResources(CosDoc document, CosObj resources)
{
    const std::vector<ContentResource>& used = takeResources();
    CosObj procSets = GetOrCreateArrayEntry(resources, "ProcSet"_atom);
    Cos.insertArrayItem(procSets, 0, Cos.newName(document, false, "PDF"_atom));
    // The Text entry is needed just when a font is among the resources.
    if (std::any_of(used.begin(), used.end(),
            [](const auto& resource) { return resource.category == "Font"_atom; }))
        Cos.insertArrayItem(procSets, 1, Cos.newName(document, false, "Text"_atom));

    for (const ContentResource& resource : used) {
        // The alias, where there is one, is the name that the content uses. markedContent, for
        // example, notes its properties with no name and the alias P0.
        const Atom key = resource.alias != Atom::none ? resource.alias : resource.name;
        CosObj object = IsNull(resource.object) ? defaultResource(document, resource.category, key)
                                                : resource.object;
        if (IsNull(object))
            continue;
        // An object of another document cannot be entered here directly, so a copy made for this
        // document takes its place.
        if (Cos.getObjectDoc(object) != document)
            object = Cos.copyObject(object, document, true);
        // A default appearance, which is copied as it stands, may spell the whole name.
        const CosObj category = GetOrCreateDictEntry(resources, resource.category);
        Cos.putDictEntry(category, key, object);
        Cos.putDictEntry(category, GetWrittenName(key), object);
    }
    writeExtGStates(document, resources);
}

void ContentWriter::writeExtGStates(CosDoc document, CosObj resources) const
{
    if (extGStates_.empty())
        return;
    CosObj states = GetOrCreateDictEntry(resources, "ExtGState"_atom);
    // The index makes the name, R0 for the first state, and setExtGState has written the same
    // number into the content. Reordering extGStates_ would make gs operators pick the wrong
    // state.
    for (std::size_t i = 0; i < extGStates_.size(); ++i) {
        const ExtGState& state = extGStates_[i];
        CosObj dictionary = Cos.newDictionary(document, false, 5);
        const auto put = [&](Atom key, CosObj value) { Cos.putDictEntry(dictionary, key, value); };
        put("Type"_atom, Cos.newName(document, false, "ExtGState"_atom));
        put("AIS"_atom, Cos.newBoolean(document, false, false));
        if (state.blendMode != Atom::none)
            put("BM"_atom, Cos.newName(document, false, state.blendMode));
        // A negative alpha means that the state says nothing about it, so the entry is left out.
        if (state.fillAlpha >= 0)
            put("ca"_atom, Cos.newFixed(document, false, state.fillAlpha));
        if (state.strokeAlpha >= 0)
            put("CA"_atom, Cos.newFixed(document, false, state.strokeAlpha));
        Cos.putDictEntryString(states, ("R" + std::to_string(i)).c_str(), dictionary);
    }
}
