/*
 * Builds the two dictionaries that make an annotation play media: one says when and how it starts,
 * looks and stops, the other holds the files. Each file becomes a file specification around an
 * embedded stream, made from the resource's own bytes or found among the document's pictures.
 * Files that can't be had are logged and skipped, so the content may end up with fewer assets than
 * the description names, or with none.
 */
#include "forms/document/xfa_output/formfields/media/rich_media.h"

#include "forms/document/xfa_output/base/output_error_ids.h"
#include "forms/document/xfa_output/pdf/pdf_driver.h"
#include "forms/engine/base/at_end.h"
#include "forms/engine/base/messages.h"
#include "forms/util/pdf/pdf_objects.h"
#include "forms/util/strings/engine_strings.h"
#include "forms/xfa/template/properties/ex_object.h"
#include "pellumo/api/pd_model.h"
#include "pellumo/api/pelu_support.h"

#include <algorithm>

namespace {

using Media = xqExObjSwfData;

// A dictionary with its type.
class Entries {
public:
    // Makes the dictionary at once and, unless the type is none, enters it. An indirect one can be
    // referred to from several places; a direct one belongs to the single entry that it is put
    // into.
    Entries(CosDoc document, Atom type, bool isIndirect = false)
        : object(Cos.newDictionary(document, isIndirect, 5))
        , document_(document)
    {
        if (type != Atom::none)
            putName("Type"_atom, type);
    }

    // Returns itself, so that entries can be chained and the finished object be taken at the end
    // of the same expression, while the temporary still lives.
    Entries& put(Atom key, CosObj value)
    {
        Cos.putDictEntry(object, key, value);
        return *this;
    }
    Entries& putName(Atom key, Atom name) { return put(key, Cos.newName(document_, false, name)); }
    Entries& putBool(Atom key, bool value)
    {
        return put(key, Cos.newBoolean(document_, false, value));
    }
    template <class Number> Entries& putInteger(Atom key, Number value)
    {
        return put(key, Cos.newInteger(document_, false, static_cast<std::int32_t>(value)));
    }

    // Declared before `document_`, so it is initialised first: the constructor has to make it from
    // its parameter and not from the member.
    const CosObj object;

private:
    CosDoc document_;
};

CosObj newArrayOf(CosDoc document, CosObj item)
{
    const CosObj array = Cos.newArray(document, false, 1);
    Cos.putArrayItem(array, 0, item);
    return array;
}

// The three lengths have one type, so the compiler doesn't notice a swap: the order is default,
// greatest, least.
CosObj newLengths(CosDoc document, std::uint32_t standard, std::uint32_t most, std::uint32_t least)
{
    return Entries(document, Atom::none)
        .putInteger("Default"_atom, standard)
        .putInteger("Max"_atom, most)
        .putInteger("Min"_atom, least)
        .object;
}

Atom nameOf(Media::Align align)
{
    return align == Media::Align::near ? "Near"_atom
        : align == Media::Align::far   ? "Far"_atom
                                       : "Center"_atom;
}

Atom nameOf(Media::Kind kind)
{
    return kind == Media::Kind::video ? "Video"_atom
        : kind == Media::Kind::audio  ? "Sound"_atom
                                      : "Flash"_atom;
}

// When it starts and ends: by itself, with its page, or as soon as that is seen.
Atom conditionOf(Media::Activation activation, Atom explicitly, Atom current, Atom visible)
{
    // The caller brings the names, as starting and ending have their own: pageCurrent gives PO for
    // the start and PC for the end. What is tied to neither state of the page falls to the
    // explicit one, XA or XD.
    return activation == Media::Activation::pageCurrent ? current
        : activation == Media::Activation::pageVisible  ? visible
                                                        : explicitly;
}

CosObj newWindow(CosDoc document, const Media& media)
{
    const CosObj position = Entries(document, "RichMediaPosition"_atom)
                                .putName("HAlign"_atom, nameOf(media.hAlign))
                                .putName("VAlign"_atom, nameOf(media.vAlign))
                                .putInteger("HOffset"_atom, media.hOffset)
                                .putInteger("VOffset"_atom, media.vOffset)
                                .object;
    return Entries(document, "RichMediaWindow"_atom)
        .put("Width"_atom, newLengths(document, media.defaultWidth, media.maxWidth, media.minWidth))
        .put("Height"_atom,
            newLengths(document, media.defaultHeight, media.maxHeight, media.minHeight))
        .put("Position"_atom, position)
        .object;
}

CosObj newActivation(CosDoc document, const Media& media)
{
    const Atom animation = media.animationStyle == Media::Animation::linear ? "Linear"_atom
        : media.animationStyle == Media::Animation::oscillating             ? "Oscillating"_atom
                                                                            : "None"_atom;
    const bool isWindowed = media.presentationStyle == Media::Presentation::windowed;
    const CosObj speed = Cos.newFixed(document, false, PDFRDriverBase::toFixed(media.speed));
    return Entries(document, "RichMediaActivation"_atom)
        .putName("Condition"_atom, conditionOf(media.activation, "XA"_atom, "PO"_atom, "PV"_atom))
        .put("Animation"_atom,
            Entries(document, "RichMediaAnimation"_atom)
                .putName("Subtype"_atom, animation)
                .putInteger("PlayCount"_atom, media.playCount)
                .put("Speed"_atom, speed)
                .object)
        .put("Presentation"_atom,
            Entries(document, "RichMediaPresentation"_atom)
                .putName("Style"_atom, isWindowed ? "Windowed"_atom : "Embedded"_atom)
                .put("Window"_atom, newWindow(document, media))
                .putBool("Transparent"_atom, media.transparent)
                .putBool("PassContextClick"_atom, media.passContextClick)
                .object)
        .object;
}

// The bytes of a PDF text string. The same bytes serve as the key in the picture tree, for sorting
// the assets and as the text that is written, so the three agree.
std::string pdfTextOf(const xqString& text)
{
    return std::string(NewFormStringFromXQString(text).as(FormString::pdfText).bytes());
}

CosObj newText(CosDoc document, const std::string& bytes)
{
    const CosObj text = NewStringObject(document, bytes);
    // Bytes that start with FE FF are UTF-16 after its byte order mark. As hex they need no
    // escapes for brackets or control bytes.
    if (bytes.starts_with("\xFE\xFF"))
        Cos.setStringHex(text, true);
    return text;
}

bool isStream(CosObj object)
{
    return Cos.getObjectType(object) == CosKind::stream;
}

CosObj newFile(CosDoc document, const std::string& bytes)
{
    const ByteStream source
        = PeluSupport.openMemoryReadStream(bytes.data(), static_cast<std::uint32_t>(bytes.size()));
    if (!source)
        return Cos.getNullObject();
    // Closes the source on leaving, once newStream has been called with it still open. `bytes` has
    // to last until then, since the source is opened on its memory.
    const AtEnd close([&] { PeluSupport.closeStream(source); });
    return Cos.newStream(document, true, source, 0, true, Cos.newDictionary(document, false, 1),
        Cos.getNullObject(), static_cast<std::int64_t>(bytes.size()));
}

// Null once it has been logged that the file can't be had.
CosObj newFileSpec(PDFRDriverBase& driver, const Media::Resource& resource, const std::string& name)
{
    constexpr std::int32_t warning = 3;
    const CosDoc document = driver.getCosDocument();
    CosObj file;
    // A resource without bytes is only named by the form and is looked up in the document's
    // pictures under that name. A missing tree gives a null object, which fails the same check
    // below as a file that couldn't be stored, but with another message.
    if (resource.bytes.empty()) {
        const PDNameTree pictures = PDModel.getNameTree(driver.getPdfDocument(), "XFAImages"_atom);
        file = PDModel.isNameTreeValid(pictures) ? PDModel.getNameTreeEntry(
                   pictures, name.data(), static_cast<std::int32_t>(name.size()))
                                                 : Cos.getNullObject();
    } else {
        file = newFile(document, resource.bytes);
    }
    if (!isStream(file)) {
        driver.log(xqMessage(resource.bytes.empty() ? OutputError::fileMissing
                                                    : OutputError::cannotStoreImage,
                       resource.name),
            warning);
        return nullptr;
    }
    // Indirect, because the main file is referred to twice: among the names of the assets and as
    // the Asset of the instance.
    return Entries(document, "Filespec"_atom, true)
        .put("UF"_atom, newText(document, name))
        .put("F"_atom, newText(document, name))
        .put("EF"_atom, Entries(document, Atom::none).put("F"_atom, file).object)
        .object;
}

}

CosObj NewRichMediaSettings(CosDoc document, const Media& media)
{
    return Entries(document, "RichMediaSettings"_atom)
        .put("Activation"_atom, newActivation(document, media))
        .put("Deactivation"_atom,
            Entries(document, "RichMediaDeactivation"_atom)
                .putName("Condition"_atom,
                    conditionOf(media.deactivation, "XD"_atom, "PC"_atom, "PI"_atom))
                .object)
        .object;
}

CosObj NewRichMediaContent(PDFRDriverBase& driver, const Media& media)
{
    struct Asset {
        std::string name;
        CosObj file;
    };
    std::vector<Asset> assets;
    CosObj mainFile = nullptr;
    Media::Kind mainKind = media.mediaKind;
    for (const Media::Resource& resource : media.resources) {
        const std::string name = pdfTextOf(resource.name);
        const CosObj file = newFileSpec(driver, resource, name);
        if (!file)
            continue;
        assets.push_back({name, file});
        // The first file that could be had stands in until one marked as main comes; of several
        // marked ones the last wins. With a (missing), b and c (main) it is first b, then c; if c
        // is missing too, b stays.
        if (resource.isMain || !mainFile) {
            mainFile = file;
            mainKind = resource.kind;
        }
    }

    const CosDoc document = driver.getCosDocument();
    std::ranges::sort(assets, {}, &Asset::name); // as those who look names up expect them
    const CosObj names = Cos.newArray(document, true, 2);
    // Key and value take turns: assets a and b give a, file of a, b, file of b.
    for (std::int32_t i = 0; const Asset& asset : assets) {
        Cos.putArrayItem(names, i++, newText(document, asset.name));
        Cos.putArrayItem(names, i++, asset.file);
    }

    Entries parameters(document, Atom::none);
    parameters.putName("Binding"_atom, "None"_atom);
    if (!media.playerVariables.isEmpty())
        parameters.put("FlashVars"_atom, newText(document, pdfTextOf(media.playerVariables)));
    Entries instance(document, "RichMediaInstance"_atom);
    // The instance is named after the kind of the chosen file, the configuration after the media
    // as a whole; the two may differ when another file stands in for the main one.
    instance.putName("Subtype"_atom, nameOf(mainKind));
    if (mainFile)
        instance.put("Asset"_atom, mainFile);
    instance.put("Params"_atom, parameters.object);
    const CosObj configuration = Entries(document, "RichMediaConfiguration"_atom, true)
                                     .putName("Subtype"_atom, nameOf(media.mediaKind))
                                     .put("Instances"_atom, newArrayOf(document, instance.object))
                                     .object;
    return Entries(document, "RichMediaContent"_atom)
        .put("Assets"_atom, Entries(document, Atom::none, true).put("Names"_atom, names).object)
        .put("Configurations"_atom, newArrayOf(document, configuration))
        .object;
}
