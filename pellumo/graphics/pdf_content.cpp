/*
 * Writes PDF files for the painting library from what the program holds in memory. formCall,
 * annotationCall and keepPage note what is to be shown in a PDFContent, from which writeAsFile
 * later makes a file of one page; writeForPainting makes one of a whole document for a given
 * medium. Both use a FileWriter: turning a value into text queues the references in it, and finish
 * writes the queued objects, those that they lead to, and the table of places. So finish has to
 * come last, and it gives the text of the file away.
 */
#include "pellumo/graphics/pdf_content.h"

#include "pellumo/content/elements.h"
#include "pellumo/cos/document.h"
#include "pellumo/cos/filters.h"
#include "pellumo/cos/object_writer.h"
#include "pellumo/cos/stream_data.h"
#include "pellumo/fonts/font_making.h"
#include "pellumo/fonts/font_program.h"
#include "pellumo/graphics/marked_texts.h"
#include "pellumo/graphics/right_to_left.h"
#include "pellumo/graphics/slanted_texts.h"
#include "pellumo/graphics/vast_pictures.h"
#include "pellumo/model/model.h"
#include "pellumo/model/optional_content.h"
#include "pellumo/model/page_tree.h"
#include "pellumo/model/reading.h"
#include "pellumo/support/support.h"

#include <algorithm>
#include <map>

namespace pellumo::graphics {

// Written out, for the objects of a form that is destroyed may soon be others.
struct KeptForm {
    std::string entries; // of its dictionary
    std::vector<cos::Value> references; // in them
    // As the stream holds them: the Filter among the entries still applies to them.
    std::string bytes;
};

// writeAsFile looks for an annotation first, then for a page, and takes the form if it finds
// neither. writeForPainting sets none of these three and uses blankPages, annotations and leftOut
// instead. Numbers are looked up in the document when the file is written, so what they name is
// read as it is then.
struct PDFContent {
    std::uint32_t document = 0; // its serial number
    CosObj page = nullptr;
    std::uint32_t form = 0; // its object number
    std::uint32_t annotation = 0; // likewise
    FixedRect box; // that is shown
    std::map<std::uint32_t, KeptForm> keptForms; // but for those that are still in their file
    std::set<std::uint32_t> blankPages; // object numbers
    // With a rectangle, the annotation is written with that as its Rect; without one, null is
    // written in its place.
    std::map<std::uint32_t, std::optional<FixedRect>> annotations; // likewise
    // With no number to find them by, they are known by their address, and taken out of the Annots
    // of their page.
    std::set<CosObj> leftOut; // annotations that have no number
};

namespace {

using cos::Value;
using model::entryOf;

// The box of a form where its Matrix puts it. A BBox of 0 0 10 20 with the Matrix 1 0 0 1 5 0
// gives 5 0 15 20. With fewer than six numbers in the Matrix, the BBox is returned as it is.
FixedRect boundsOf(CosObj form)
{
    FixedRect box = model::rectOr(entryOf(form, internAtom("BBox")), {});
    const CosObj numbers = entryOf(form, internAtom("Matrix"));
    if (model::lengthOf(numbers) < 6)
        return box;
    const auto at = [&](std::int32_t i) { return model::fixedOr(model::itemOf(numbers, i), 0); };
    const FixedMatrix matrix{at(0), at(1), at(2), at(3), at(4), at(5)};
    FixedRect bounds;
    support::transformRect(&bounds, &matrix, &box);
    return bounds;
}

std::string boxText(const FixedRect& box)
{
    std::string numbers;
    for (const Fixed side : {box.left, box.bottom, box.right, box.top}) {
        char digits[33];
        support::fixedToString(side, digits, sizeof digits, 4);
        numbers.append(" ").append(digits);
    }
    return "[" + numbers + "]";
}

// The painting library opens the file that a font's encoding names, from the folder where it has
// its own: no name may lead up from there.
void keepInFolder(std::string& written)
{
    // A slash in a name is written as #2F, so this finds "../" there. Putting "_" for the first
    // dot keeps the length and breaks the match, so the search can go on from the same place:
    // "..#2Fa" becomes "_.#2Fa".
    for (std::size_t at = 0; (at = written.find("..#2F", at)) != written.npos;)
        written[at] = '_';
}

// Gives the PDF text of a value and adds the references in it to the list, without following them.
// FileWriter passes its queue here, so whatever is written through it gets its objects written
// too.
std::string textOf(Value value, std::vector<Value>& references)
{
    const auto note = [&](Value inner) {
        if (inner.isReference())
            references.push_back(inner);
    };
    note(value);
    if (value.node())
        cos::visitDirectValues(value.node(), note);
    std::string written;
    cos::writeValue(written, value, {});
    keepInFolder(written);
    return written;
}

// The entries without the brackets around them, so that callers can add their own. What a caller
// writes itself has to be in leftOut, or the key would stand there twice; Length is left out by
// default because streamText counts anew.
std::string entriesOf(const cos::Dictionary& dictionary, std::uint32_t serial,
    std::vector<Value>& references, std::initializer_list<Atom> leftOut = {internAtom("Length")})
{
    std::string entries;
    for (std::size_t i = 0; i < dictionary.keys.size(); ++i)
        if (std::ranges::find(leftOut, dictionary.keys[i]) == leftOut.end())
            entries += textOf(Value::name(serial, dictionary.keys[i]), references) + " "
                + textOf(dictionary.values[i], references);
    return entries;
}

// Copies a form and the forms in its resources that are held in memory. The outermost has to be a
// stream. A list of what is waiting replaces recursion, and a form whose number is already kept is
// passed over, so forms that name each other don't keep the loop running. For a stream that is
// still in its file, the forms below it aren't visited either.
void keepForms(CosObj outermost, PDFContent& content)
{
    static const Atom resources = internAtom("Resources"), xObject = internAtom("XObject");
    for (std::vector<CosObj> waiting{outermost}; !waiting.empty();) {
        const CosObj form = waiting.back();
        waiting.pop_back();
        const cos::Stream* stream = cos::streamOf(form);
        if (stream->isInFile || content.keptForms.contains(form->number))
            continue;
        KeptForm& kept = content.keptForms[form->number];
        kept.entries = entriesOf(stream->dictionary, content.document, kept.references);
        kept.bytes = stream->bytes.view();
        // The BBox tells forms from images, which have none and aren't copied.
        model::visitEntries(entryOf(entryOf(form, resources), xObject), [&](Atom, CosObj inner) {
            if (model::isKind(inner, CosKind::stream)
                && !model::isNull(entryOf(inner, internAtom("BBox"))))
                waiting.push_back(inner);
        });
    }
}

// The objects keep the numbers that they have in their document.
class FileWriter {
public:
    // New objects get numbers beyond those of the document, so the two never meet. A table of 40
    // objects has the numbers 0 to 39, and the first new object is 41. The tagged marks are looked
    // up only for the medium that needs them.
    FileWriter(CosDocRecord& document, const PDFContent& content, Medium medium = Medium::paper)
        : document_(document)
        , content_(content)
        , medium_(medium)
        , taggedMarks_(medium == Medium::readerOfOrder ? findTaggedMarks(&document)
                                                       : decltype(taggedMarks_){})
        , nextNumber_(static_cast<std::uint32_t>(document.objects.size()) + 1)
    {
    }

    // Whatever it refers to is written too.
    std::string text(Value value) { return textOf(value, waiting_); }

    // A null object gives no text at all, so callers can add optional entries without a test. An
    // object with a number becomes a reference and is queued.
    std::string entry(const char* key, CosObj object)
    {
        if (model::isNull(object))
            return {};
        return std::string{" /"} + key + " " + text(referenceTo(object));
    }

    // A direct object stands for itself.
    Value referenceTo(CosObj object) const
    {
        const CosObj node = Value{object}.node();
        return node && node->number
            ? Value::reference(node->number, document_.objects[node->number].generation)
            : Value{object};
    }

    // What add will return next, or after so many more calls. With 41 as the next number, an ahead
    // of 1 gives "42 0 R". It holds only if nothing else is added in between.
    std::string nextReference(std::uint32_t ahead = 0) const
    {
        return std::to_string(nextNumber_ + ahead) + " 0 R";
    }

    // The body is complete before this starts, so an add within the argument writes its whole
    // object first and takes the lower number. Objects never end up inside each other.
    std::string add(const std::string& body)
    {
        const std::string reference = nextReference();
        // The number goes up before write runs, which refuses numbers that haven't been given out
        // yet.
        write(Value::reference(nextNumber_++, 0), body);
        return reference;
    }

    static std::string streamText(const std::string& entries, std::string bytes)
    {
        // Counts the bytes before anything is put around them: the line break before "endstream"
        // isn't part of the Length.
        const std::string start
            = "<<" + entries + " /Length " + std::to_string(bytes.size()) + ">>\nstream\n";
        return std::move(bytes.insert(0, start).append("\nendstream"));
    }

    // The last reference queued is written first, which writeFormsNext relies on. bodyOf may queue
    // more while the loop runs. Whatever has a place is skipped, so shared objects are written
    // once and objects that refer to each other don't go round forever.
    std::string finish(const std::string& catalog)
    {
        while (!waiting_.empty()) {
            const Value reference = waiting_.back();
            waiting_.pop_back();
            if (!places_.contains(reference.referredNumber()))
                write(reference, bodyOf(reference));
        }
        // With a table in plain text, the painting library would search the file for an object that
        // isn't there, and find others that a stream only pretends to have.
        std::string index, rows;
        // Each object gets an Index pair of its own, as the numbers have gaps. A row has no field
        // for its type, which then counts as an object in use, five bytes for the offset and two
        // for the generation, high bytes first. Offset 258 with generation 0 gives 0 0 0 1 2 0 0.
        for (const auto& [number, place] : places_) {
            index += " " + std::to_string(number) + " 1";
            for (int shift = 32; shift >= 0; shift -= 8)
                rows += static_cast<char>(place.offset >> shift);
            rows += static_cast<char>(place.generation >> 8);
            rows += static_cast<char>(place.generation);
        }
        // Taken before the table is added, for startxref has to tell where its object begins. The
        // table takes the next number itself, so Size is one more than that: 51 for a table with
        // the number 50.
        const std::size_t table = file_.size();
        add(streamText("/Type /XRef /W [0 5 2] /Index [" + index + "] /Size "
                + std::to_string(nextNumber_ + 1) + " /Root " + catalog,
            std::move(rows)));
        return std::move(file_) + "startxref\n" + std::to_string(table) + "\n%%EOF\n";
    }

private:
    struct Place {
        std::size_t offset;
        std::uint16_t generation;
    };

    void write(Value reference, const std::string& body)
    {
        const std::uint32_t number = reference.referredNumber();
        if (number == 0 || number >= nextNumber_) // a reference to nothing
            return;
        // The offset is noted before the text is appended, so that it points to the object's
        // number.
        places_[number] = {file_.size(), reference.referredGeneration()};
        file_ += std::to_string(number) + " " + std::to_string(reference.referredGeneration())
            + " obj\n";
        file_.append(body).append("\nendobj\n");
    }

    // The first case that fits decides. Forms that were kept come before anything that is read
    // from the document, where the number may mean something else by now. Cases that return an
    // empty text let the next ones try, and what fits none is written unchanged.
    std::string bodyOf(Value reference)
    {
        const auto kept = content_.keptForms.find(reference.referredNumber());
        if (kept != content_.keptForms.end()) {
            const KeptForm& form = kept->second;
            // The text of a kept form was made earlier with a list of its own, so its references
            // have to be queued here.
            waiting_.insert(waiting_.end(), form.references.begin(), form.references.end());
            return streamText(form.entries, form.bytes);
        }
        const Value value = document_.resolve(reference);
        if (medium_ != Medium::paper && value.node())
            if (std::string readable = readableBody(value.node()); !readable.empty())
                return readable;
        if (const cos::Stream* stream = value.node() ? cos::streamOf(value.node()) : nullptr) {
            // Who reads asks where pictures are, and not for their pixels.
            if (medium_ != Medium::paper
                && model::nameOf(entryOf(value.node(), internAtom("Subtype")))
                    == internAtom("Image"))
                return streamText("/Type /XObject /Subtype /Image /Width 1 /Height 1"
                                  " /ColorSpace /DeviceGray /BitsPerComponent 8"
                        + entry("OC", entryOf(value.node(), internAtom("OC"))),
                    std::string(1, '\0'));
            // So it has to come before entriesOf, which then reads the Filter that belongs to
            // these bytes.
            std::string data = cos::storedBytes(value.node()); // it may change the dictionary
            // The rows come without a filter and with a size of their own, so the entries for
            // these are left out and the new size is added.
            if (auto thin = thinOut(value.node(), data))
                return streamText(
                    entriesOf(stream->dictionary, document_.serial, waiting_,
                        {internAtom("Length"), internAtom("Filter"), internAtom("DecodeParms"),
                            internAtom("Width"), internAtom("Height")})
                        + " /Width " + std::to_string(thin->width) + " /Height "
                        + std::to_string(thin->height),
                    std::move(thin->rows));
            return streamText(
                entriesOf(stream->dictionary, document_.serial, waiting_), std::move(data));
        }
        if (medium_ != Medium::paper && value.node())
            if (std::string font = sizedFont(value.node()); !font.empty())
                return font;
        // programEntry deals with font descriptors and textEntry with fonts. Either may add a
        // stream to the file right away. The old ToUnicode goes, as the new text may bring
        // another.
        if (const std::string more
            = value.node() ? programEntry(value.node()) + textEntry(value.node()) : "";
            !more.empty())
            return "<<"
                + entriesOf(*cos::dictionaryOf(value.node()), document_.serial, waiting_,
                    {internAtom("ToUnicode")})
                + more + ">>";
        // Parent would lead to the old page tree, while the page now hangs under a new node.
        // Atom::none fills the places in the list where nothing is to be left out.
        if (model::pageFromCosObj(value.node()) >= 0)
            return "<<"
                + pageEntries(value.node(),
                    {internAtom("Parent"),
                        content_.blankPages.contains(reference.referredNumber())
                            ? internAtom("Contents")
                            : Atom::none,
                        content_.leftOut.empty() ? Atom::none : internAtom("Annots")})
                + (content_.leftOut.empty() ? "" : annotationsEntry(value.node())) + ">>";
        if (const auto placed = content_.annotations.find(reference.referredNumber());
            placed != content_.annotations.end())
            return placed->second ? "<<"
                    + entriesOf(*cos::dictionaryOf(value.node()), document_.serial, waiting_,
                        {internAtom("Rect"), internAtom("P"), internAtom("AP")})
                    + looksEntry(value.node()) + " /Rect " + boxText(*placed->second) + ">>"
                                  : "null";
        // For each widget, the painting library reads the fields around it, which may have
        // thousands of rows, though it asks only what the widget inherits. And it searches all
        // pages for the one that an annotation names.
        const bool isField = value.node() && !model::isNull(entryOf(value.node(), internAtom("T")))
            && !model::isNull(entryOf(value.node(), internAtom("Kids")));
        // A field with a name and Kids loses its Kids, so a widget can still inherit from it
        // through Parent, but nothing leads from there to the other rows.
        if (isField || !model::isNull(entryOf(value.node(), internAtom("Rect"))))
            return "<<"
                + entriesOf(*cos::dictionaryOf(value.node()), document_.serial, waiting_,
                    {internAtom("P"), internAtom("AP"), isField ? internAtom("Kids") : Atom::none})
                + looksEntry(value.node()) + ">>";
        return text(value);
    }

    // The painting library shows nothing of a button whose states are an object of their own.
    std::string looksEntry(CosObj annotation)
    {
        // States in a dictionary are written out within AP, and then N is all that is taken over.
        // Otherwise AP is written as it is.
        const CosObj looks = entryOf(annotation, internAtom("AP")),
                     states = entryOf(looks, internAtom("N"));
        if (!model::isDictionary(states))
            return entry("AP", looks);
        return " /AP <</N <<"
            + entriesOf(*cos::dictionaryOf(states), document_.serial, waiting_, {}) + ">> >>";
    }

    std::string annotationsEntry(CosObj page)
    {
        const CosObj annotations = entryOf(page, internAtom("Annots"));
        std::string list;
        for (std::int32_t i = 0; i < model::lengthOf(annotations); ++i)
            if (const CosObj each = model::itemOf(annotations, i); !content_.leftOut.contains(each))
                list += " " + text(referenceTo(each));
        return " /Annots [" + list + "]";
    }

    // With what it has from the nodes above it, for it stands without them.
    std::string pageEntries(CosObj page, std::initializer_list<Atom> leftOut)
    {
        // These four are the entries that a page may inherit. One is looked for above only if the
        // page lacks it and the caller doesn't leave it out, as readableBody does with Resources,
        // which it writes itself.
        std::string entries
            = entriesOf(*cos::dictionaryOf(page), document_.serial, waiting_, leftOut);
        for (const char* key : {"Resources", "MediaBox", "CropBox", "Rotate"}) {
            const Atom name = internAtom(key);
            if (std::ranges::find(leftOut, name) != leftOut.end()
                || !model::isNull(entryOf(page, name)))
                continue;
            if (const CosObj value = model::inheritedEntry(page, name); !model::isNull(value))
                entries += std::string{" /"} + key + " " + addOnce(value);
        }
        return entries;
    }

    // What many pages share is written for the first.
    std::string addOnce(CosObj object)
    {
        const Value value = referenceTo(object);
        if (!value.node())
            return text(value);
        // The address of the object is the key, so a hundred pages that inherit the same direct
        // dictionary share one copy. Neither text nor add touches this map, so the reference into
        // it stays good.
        std::string& reference = added_[object];
        if (reference.empty())
            reference = add(text(value));
        return reference;
    }

    // Of pages and forms; nothing for others, and where the contents can be read as they are.
    std::string readableBody(CosObj object)
    {
        const auto entries = [&](CosObj dictionary, std::initializer_list<Atom> leftOut) {
            return model::hasEntries(dictionary)
                ? entriesOf(*cos::dictionaryOf(dictionary), document_.serial, waiting_, leftOut)
                : std::string{};
        };
        const Atom pageContents = internAtom("Contents"), font = internAtom("Font");
        const Atom resources = internAtom("Resources");
        // Resources written out anew, for the document's own must not change. The Font entries are
        // followed by one more font, whose only character, code 32, has no width.
        const auto withGap = [&](CosObj own) {
            return " /Resources <<" + entries(own, {font}) + " /Font <<"
                + entries(entryOf(own, font), {}) + " /" + nameOfGap
                + " <</Type /Font /Subtype /Type1 /BaseFont /Helvetica /FirstChar 32 /LastChar 32"
                  " /Widths [0]>> >> >>";
        };
        // An empty result of a step means that it had nothing to change, so the next one works on
        // the text before it. For a plain reader, an empty end result lets bodyOf write the object
        // in its usual way. Otherwise colourMarks has the last word, and texts_ goes through all
        // calls so that the count runs on from one object to the next.
        const auto readable = [&](CosObj stream, CosObj own, CosObj form) {
            const std::string contents = content::readContents(stream);
            std::string straight = straightenTexts(contents, own);
            if (std::string other = disguiseSpokenTexts(straight.empty() ? contents : straight);
                !other.empty())
                straight = std::move(other);
            return medium_ == Medium::reader
                ? straight
                : colourMarks(straight.empty() ? contents : straight, own, form,
                    taggedMarks_.empty() ? nullptr : &taggedMarks_[object], texts_);
        };
        std::string body;
        CosObj own = nullptr;
        if (cos::streamOf(object) && content::isForm(object)) {
            own = entryOf(object, resources); // without any, it has those of its page
            std::string contents = readable(object, own, object);
            if (contents.empty())
                return {};
            body = streamText(entries(object,
                                  {internAtom("Length"), internAtom("Filter"),
                                      internAtom("DecodeParms"), resources})
                    + (model::hasEntries(own) ? withGap(own) : ""),
                std::move(contents));
        } else if (model::pageFromCosObj(object) >= 0) {
            // A page may have its resources from a node above it. Its contents become one new
            // stream, however many it had.
            own = model::inheritedEntry(object, resources);
            std::string contents = readable(entryOf(object, pageContents), own, nullptr);
            if (contents.empty())
                return {};
            body = "<<" + pageEntries(object, {internAtom("Parent"), pageContents, resources})
                + withGap(own) + " /Contents " + add(streamText({}, std::move(contents))) + ">>";
        }
        // Comes after everything else of this object has been queued, so that its forms are at the
        // end of the queue, where finish takes the next one.
        writeFormsNext(own);
        return body;
    }

    // So that their texts are counted where they are drawn: programs name forms in that order.
    void writeFormsNext(CosObj resources)
    {
        std::vector<Value> forms;
        model::visitEntries(entryOf(resources, internAtom("XObject")),
            [&](Atom, CosObj form) { forms.push_back(referenceTo(form)); });
        // Put in backwards, because finish takes from the end: with forms A and B, B goes in first
        // and A is written first. One that was queued before is written at this turn, and skipped
        // later.
        waiting_.insert(waiting_.end(), forms.rbegin(), forms.rend());
    }

    // Text that is being edited names the glyphs of installed fonts by their numbers, which only
    // the very same program gives a meaning to.
    std::string programEntry(CosObj descriptor)
    {
        const Atom name = model::nameOf(entryOf(descriptor, internAtom("FontName")));
        if (name == Atom::none)
            return {};
        // A descriptor that has a program embedded keeps it.
        for (const char* key : {"FontFile", "FontFile2", "FontFile3"})
            if (!model::isNull(entryOf(descriptor, internAtom(key))))
                return {};
        const fonts::InstalledFont* font = fonts::findInstalledFont(atomName(name));
        if (!font || !font->isTrueType || !font->ordering.empty())
            return {};
        return " /FontFile2 " + add(streamText({}, fonts::fontProgram(*font, {})));
    }

    // What is painted has other names for the glyphs of a Type 3 font, which may be all that tells
    // its text.
    std::string textEntry(CosObj font)
    {
        // A map that is there is decoded, reworked for the medium and written without a filter; if
        // it can't be decoded, there is no entry. A Type 3 font without a map gets one made from
        // the font. Other fonts get nothing.
        const CosObj text = entryOf(font, internAtom("ToUnicode"));
        if (model::isKind(text, CosKind::stream)) {
            std::string data = cos::storedBytes(text);
            if (!cos::decodeStreamData(text, data))
                return {};
            data = medium_ == Medium::paper ? orderLigatures(data) : disguiseLetters(data);
            return " /ToUnicode " + add(streamText({}, data));
        }
        if (model::nameOf(entryOf(font, internAtom("Subtype"))) != internAtom("Type3")
            || !model::isNull(text))
            return {};
        return " /ToUnicode " + add(streamText({}, fonts::textMapOfType3(font)));
    }

    // Poppler guesses how large the texts of a Type 3 font are: it takes the "m" for 0.6 of its
    // size, or the first letter for half of it. So an "m" of that width stands behind its letters.
    // And it takes them for much higher than those of other fonts. Nothing for these.
    std::string sizedFont(CosObj font)
    {
        if (model::nameOf(entryOf(font, internAtom("Subtype"))) != internAtom("Type3"))
            return {};
        constexpr double widthOfM = 0.6, widest = 2;
        constexpr const char* usualHeight
            = " /FontDescriptor <</Type /FontDescriptor /Flags 4 /Ascent 700 /Descent -200>>";
        const auto numberOf = [](CosObj object) {
            return static_cast<double>(model::fixedOr(object, 0)) / fixedOne;
        };
        const auto textOfItems = [&](CosObj array) {
            std::string items;
            for (std::int32_t i = 0; i < model::lengthOf(array); ++i)
                items += text(referenceTo(model::itemOf(array, i))) + " ";
            return items;
        };
        // How much of the font size one unit of a width is, such as 0.001.
        const double unit = numberOf(model::itemOf(entryOf(font, internAtom("FontMatrix")), 0));
        const CosObj widths = entryOf(font, internAtom("Widths"));
        const CosObj encoding = entryOf(font, internAtom("Encoding"));
        // The code after the last one that has a width: 97 as FirstChar with 26 widths gives 123.
        // The "m" is put there, so above 255 there is no room for it.
        const std::int64_t code
            = std::int64_t{model::integerOr(entryOf(font, internAtom("FirstChar")), 0)}
            + model::lengthOf(widths);
        if (unit <= 0 || code < 1 || code > 255 || !model::isDictionary(encoding))
            return {};
        // With a unit of 0.001, a width of 2500 comes to 2.5 times the size, which is more than
        // the 2 that is allowed.
        for (std::int32_t i = 0; i < model::lengthOf(widths); ++i)
            if (numberOf(model::itemOf(widths, i)) * unit > widest)
                return {}; // the size of the font is not that of its letters
        const std::string last = std::to_string(code);
        const bool hasHeight = !model::isNull(entryOf(font, internAtom("FontDescriptor")));
        // The widths and Differences are copied and the "m" is added at the end of both. With a
        // unit of 0.001 its width is 600, and with the code 123 the Differences end in "123 /m". A
        // font that has a descriptor keeps it.
        return "<<"
            + entriesOf(*cos::dictionaryOf(font), document_.serial, waiting_,
                {internAtom("ToUnicode"), internAtom("Encoding"), internAtom("LastChar"),
                    internAtom("Widths")})
            + textEntry(font) + (hasHeight ? "" : usualHeight) + " /LastChar " + last + " /Widths ["
            + textOfItems(widths) + std::to_string(widthOfM / unit) + "] /Encoding <</Differences ["
            + textOfItems(entryOf(encoding, internAtom("Differences"))) + last + " /m]>> >>";
    }

    CosDocRecord& document_;
    const PDFContent& content_;
    Medium medium_;
    std::map<CosObj, std::string> added_; // their references
    std::unordered_map<CosObj, Marks> taggedMarks_; // for who reads by the tags
    std::uint32_t texts_ = 0; // that have been given colours of their own
    std::uint32_t nextNumber_;
    // Offsets count from the start of this text, so the header has to be in it before the first
    // object.
    std::string file_ = "%PDF-1.7\n";
    // Also tells what has been written already; its order by number is that of the table.
    std::map<std::uint32_t, Place> places_;
    // May hold the same reference many times.
    std::vector<Value> waiting_;
};

}

// For anything but a stream, the call has no content. The forms in memory are copied now, so the
// call can still be drawn when they are gone.
DrawCall formCall(CosObj form, const DeviceRect& rect, std::int32_t pageRotation)
{
    DrawCall call{
        .kind = DrawKind::appearance, .rect = rect, .object = form, .rotation = pageRotation};
    if (!model::isKind(form, CosKind::stream))
        return call;
    PDFContent content{
        .document = form->document->serial, .form = form->number, .box = boundsOf(form)};
    keepForms(form, content);
    call.content = std::make_shared<PDFContent>(std::move(content));
    return call;
}

// Nothing is copied but the numbers. The annotation needs one of its own, since writeAsFile takes
// 0 for none.
DrawCall annotationCall(
    CosObj annotation, const FixedRect& box, const DeviceRect& rect, std::int32_t pageRotation)
{
    return {.kind = DrawKind::appearance,
        .rect = rect,
        .object = annotation,
        .content = std::make_shared<PDFContent>(PDFContent{.document = annotation->document->serial,
            .annotation = annotation->number,
            .box = box}),
        .rotation = pageRotation};
}

// Holds the page by its address and copies nothing of it. Null if the page isn't a dictionary.
std::shared_ptr<const PDFContent> keepPage(CosObj page, const FixedRect& crop)
{
    if (!model::isDictionary(page))
        return nullptr;
    return std::make_shared<PDFContent>(
        PDFContent{.document = page->document->serial, .page = page, .box = crop});
}

// Returns an empty text if the document can no longer be found or the box has no area. The box
// becomes the MediaBox, so the one page shows just that part.
std::string writeAsFile(const PDFContent& content, std::int32_t rotation)
{
    CosDoc document = cos::findDocument(content.document);
    const FixedRect& box = content.box;
    if (!document || box.left >= box.right || box.bottom >= box.top)
        return {};
    FileWriter file{*document, content};
    std::string entries = " /MediaBox " + boxText(box) + " /Rotate " + std::to_string(rotation);
    const auto numbered = [&](std::uint32_t number) {
        return file.text(Value::reference(number, document->objects[number].generation));
    };
    if (content.annotation) {
        entries += " /Annots [" + numbered(content.annotation) + "]";
    } else if (content.page) {
        // Annots isn't taken over, so this shows the page without its annotations.
        entries += file.entry(
            "Resources", model::inheritedEntry(content.page, internAtom("Resources")));
        for (const char* key : {"Contents", "Group"})
            entries += file.entry(key, entryOf(content.page, internAtom(key)));
    } else {
        // Painting the form applies its Matrix, which is why boundsOf has put the box through it.
        entries += " /Resources <</XObject <</Form " + numbered(content.form) + ">>>> /Contents "
            + file.add(FileWriter::streamText({}, "/Form Do"));
    }
    // The page names its parent before that is written: if the page is 41, the parent has to be
    // 42. So nothing may be added between this and the next object.
    const std::string page
        = file.add("<</Type /Page /Parent " + file.nextReference(1) + entries + ">>");
    const std::string pages = file.add("<</Type /Pages /Count 1 /Kids [" + page + "]>>");
    const CosObj layers = entryOf(cos::getDocRoot(document), internAtom("OCProperties"));
    return file.finish(
        file.add("<</Type /Catalog /Pages " + pages + file.entry("OCProperties", layers) + ">>"));
}

std::string writeForPainting(CosDoc document, const std::set<std::int32_t>& blankPages,
    const PlacedAnnotations& annotations, Medium medium)
{
    PDFContent content{.document = document->serial};
    // An annotation with a number is noted with its rectangle or with none. One without a number
    // is noted only if it has no rectangle, and otherwise written as it is.
    for (const auto& [annotation, rect] : annotations)
        if (annotation->number)
            content.annotations.emplace(annotation->number, rect);
        else if (!rect)
            content.leftOut.insert(annotation);
    for (const std::int32_t index : blankPages) {
        const PDPage page = model::acquirePage(model::docFromCosDoc(document), index);
        content.blankPages.insert(model::getPageCosObj(page)->number);
        model::releasePage(page);
    }
    FileWriter file{*document, content, medium};
    const CosObj root = cos::getDocRoot(document);
    const CosObj layers = entryOf(root, internAtom("OCProperties"));
    // A damaged tree may tell another number of pages than it has, or have one twice: the painting
    // library gets the pages that the program knows.
    const PDDoc owner = model::docFromCosDoc(document);
    const std::int32_t count = model::getPageCount(owner);
    std::string pages;
    for (std::int32_t index = 0; index < count; ++index) {
        const PDPage page = model::acquirePage(owner, index);
        // Only queues the page. finish writes it through bodyOf, where blankPages, annotations and
        // leftOut take effect.
        pages += " " + file.text(file.referenceTo(model::getPageCosObj(page)));
        model::releasePage(page);
    }
    std::string entries = " /Pages "
        + file.add("<</Type /Pages /Count " + std::to_string(count) + " /Kids [" + pages + "]>>");
    // For paper, all layers are off but those that groupsOnPaper returns, whatever state the
    // document gives them. Other media get the document's own settings, and without layers there
    // is no entry.
    if (medium != Medium::paper || model::isNull(layers)) {
        entries += file.entry("OCProperties", layers);
    } else {
        std::string shown;
        for (const CosObj group : model::groupsOnPaper(model::docFromCosDoc(document)))
            shown += " " + file.text(file.referenceTo(group));
        entries += " /OCProperties <<" + file.entry("OCGs", entryOf(layers, internAtom("OCGs")))
            + " /D <</BaseState /OFF /ON [" + shown + "]>>>>";
    }
    return file.finish(file.add("<</Type /Catalog" + entries + ">>"));
}

}
