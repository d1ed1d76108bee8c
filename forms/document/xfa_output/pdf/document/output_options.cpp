/*
 * Turns the render options into the settings the driver goes by: version and extension level,
 * whether objects become forms, what is tagged and how streams are packed. The version is chosen
 * when the driver is constructed, and both the choice of object forms and the extension level
 * follow from it. The level is written into the document's catalog at the start of each render
 * pass.
 */
#include "forms/document/xfa_output/pdf/pdf_driver.h"
#include "forms/util/pdf/pdf_objects.h"
#include "pellumo/api/pd_model.h"

#include <algorithm>
#include <array>

// What the file is to be like, as the template's version and the render options say.

void PDFRDriverBase::chooseTargetVersion()
{
    // By the template's version from 2.1 on. Older ones, and those that say nothing, get the
    // newest.
    constexpr std::array versions{150, 160, 160, 165, 170};
    constexpr std::int64_t first = 21, firstExtended = 26, highestLevel = 11;
    const std::int64_t code = getOptions().targetVersion;
    // The code is the version times ten: 21 gives 150, 22 and 23 give 160, 24 gives 165 and 25
    // gives 170. Both 20 and 26 fall outside the table and give 170.
    targetVersion_ = code >= first && code < firstExtended
        ? versions[static_cast<std::size_t>(code - first)]
        : 170;
    // Levels count from 1 at code 26 and stop at 11: 33 gives 8, 36 gives 11, and so does 40.
    extensionLevel_ = code < firstExtended
        ? 0
        : static_cast<std::int32_t>(std::min(code - firstExtended + 1, highestLevel));

    const RenderOptions& options = getOptions();
    // The three flags go together, so a driver that makes object forms also has isRelative and
    // isLocal set.
    usesObjectForms_ = targetVersion_ > 150 && options.isDynamic && !options.usesFormLayout;
    isRelative = usesObjectForms_;
    isLocal = usesObjectForms_;
}

void PDFRDriverBase::writeExtensionLevel()
{
    constexpr std::int64_t firstWritten = 28;
    // Codes 26 and 27 have the levels 1 and 2, but these aren't written. The first to appear in a
    // file is level 3, for code 28.
    if (getOptions().targetVersion < firstWritten || extensionLevel_ == 0)
        return;
    const CosDoc document = getCosDocument();
    // Existing dictionaries are used again, so entries of other extensions stay, and a second pass
    // merely puts the same values once more.
    const CosObj extensions = GetOrCreateDictEntry(Cos.getDocRoot(document), "Extensions"_atom);
    const CosObj ours = GetOrCreateDictEntry(extensions, "ZRVK"_atom);
    Cos.putDictEntry(ours, "BaseVersion"_atom, Cos.newName(document, false, "1.7"_atom));
    Cos.putDictEntry(ours, "ExtensionLevel"_atom, Cos.newInteger(document, false, extensionLevel_));
}

void PDFRDriverBase::applyOutputOptions()
{
    const RenderOptions& options = getOptions();
    isInteractive = options.isInteractive;
    tags.hasStaticFields = !options.isInteractive;
    tags.isOn = options.isTagged;
    tags.hasPageNames = !options.hasNoPagePrefix;
    // Another mode leaves the flag as it was.
    if (options.taggedMode == "custom"_xq)
        tags.isCustom = true;
    selectCompression();
}

void PDFRDriverBase::selectCompression()
{
    const std::pair<const char*, Atom> filters[]
        = {{"flate", "FlateDecode"_atom}, {"asciiHex", "ASCIIHexDecode"_atom},
            {"ascii85", "ASCII85Decode"_atom}, {"lzw", "LZWDecode"_atom},
            {"ccittfax", "CCITTFaxDecode"_atom}, {"runLength", "RunLengthDecode"_atom}};
    const RenderOptions& options = getOptions();
    // The record is made anew, so nothing of an earlier choice stays. The level is kept within 0
    // to 9: 12 becomes 9 and -1 becomes 0.
    compression_ = {.level
        = static_cast<std::int32_t>(std::clamp<std::int64_t>(options.compressionLevel, 0, 9))};
    const xqString& type = options.compressionType;
    // Without a type the level decides: 6 means flate, 0 means no compression. A type that is
    // named holds whatever the level is, and an unknown name chooses no filter.
    if (type.isEmpty() || type == "none"_xq) {
        if (compression_.level > 0)
            compression_.filter = "FlateDecode"_atom;
    } else if (const auto found = std::ranges::find_if(
                   filters, [&](const auto& filter) { return type.view() == filter.first; });
               found != std::end(filters)) {
        compression_.filter = found->second;
    }
    compression_.isOn = compression_.filter != Atom::none;
}
