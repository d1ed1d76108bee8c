/*
 * Gives the layout the pictures that the document stores in its name tree XFAImages, looking each
 * name up in up to two spellings.
 */
#include "forms/document/xfa_form/rendering/document_images.h"

#include "forms/document/xfa_output/base/output_error_ids.h"
#include "forms/engine/base/exceptions.h"
#include "forms/engine/base/io/stream_file.h"
#include "forms/host/tables/atoms.h"
#include "forms/host/values/stream_data.h"
#include "forms/util/pdf/pdf_objects.h"
#include "forms/util/strings/engine_strings.h"
#include "pellumo/api/pd_model.h"

std::unique_ptr<gfxImageHandler> PDFImageHandler::clone() const
{
    // The copy has the same document handle, so both read the same tree.
    return std::make_unique<PDFImageHandler>(document_);
}

bool PDFImageHandler::loadImage(const xqString& name, xqStreamFile& file)
{
    const PDNameTree images = PDModel.getNameTree(document_, "XFAImages"_atom);
    // False means that the document has no such picture; a broken entry throws instead.
    if (!PDModel.isNameTreeValid(images))
        return false;
    const auto find = [&](std::string_view key) {
        return PDModel.getNameTreeEntry(images, key.data(), static_cast<std::int32_t>(key.size()));
    };
    // A name tree goes by bytes, and a text can be written in two ways.
    CosObj image = find(NewASTextFromXQString(name).getBytesCopy(CAS::TextFormat::pdf));
    // The second spelling is tried only when the first finds nothing. A key for é.png may start
    // with the single byte E9 or be UTF-16 with FEFF 00E9, and the first wins if both are there.
    if (IsNull(image)) {
        FormString units = NewFormStringFromXQString(name);
        units.convertTo(FormString::utf16);
        image = find(units.bytes());
    }
    if (IsNull(image))
        return false;
    // The name is there but has no picture data, which is told apart from a missing name.
    if (Cos.getObjectType(image) != CosKind::stream)
        throw xqExFull(OutputError::fileMissing, name);
    file.writeBytes(ReadStreamData(image));
    return true;
}
