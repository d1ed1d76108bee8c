/*
 * Puts a picture from a file into a field of an XFA form. A button on the page takes the same way
 * as a field of the form itself: permission and widget are checked, the file is chosen and read,
 * and the engine decodes it once as a trial. Until that has succeeded nothing in the form changes,
 * so an early return leaves the former picture. Then the bytes go into the field's `value`, and
 * the document's context has to apply the changed data.
 */
#include "forms/document/xfa_form/mirror/image_button.h"

#include "forms/document/xfa_form/document_context.h"
#include "forms/engine/base/io/memory_stream.h"
#include "forms/engine/fonts/font_engine.h"
#include "forms/engine/graphics/images/image.h"
#include "forms/engine/graphics/images/image_data.h"
#include "forms/fields/access/form_permissions.h"
#include "forms/fields/base/field.h"
#include "forms/host/files/file.h"
#include "forms/host/tables/atoms.h"
#include "forms/host/tables/host_calls.h"
#include "forms/host/values/host_memory.h"
#include "forms/util/screen/error_reports.h"
#include "forms/util/screen/file_dialogs.h"
#include "forms/xfa/dom/model/model.h"
#include "forms/xfa/dom/queries/node_paths.h"
#include "forms/xfa/template/content/image.h"
#include "pellumo/api/picture_file.h"

#include <limits>

namespace {

std::string nameOf(const CAS::Path& file)
{
    // "/photos/house.png" gives "house.png". Without a slash rfind gives npos, which the addition
    // turns into 0, and nothing is erased.
    std::string name = file.toPathString();
    return name.erase(0, name.rfind('/') + 1);
}

bool canBeShown(std::string_view bytes)
{
    xqFixedMemoryStreamFile stream(bytes);
    xqGfxImageData image;
    try {
        xqGfxImage(stream, image).decode(false);
        return true;
    } catch (const xqException&) {
        return false;
    }
}

// By the extension, whatever the file holds.
xqString contentTypeOf(const CAS::Path& file)
{
    // "house.png" gives "image/png", and a name without a point gives "image/".
    const std::string name = nameOf(file);
    const std::size_t point = name.rfind('.');
    return xqString{"image/" + (point == std::string::npos ? "" : name.substr(point + 1))};
}

// The `image` element of the value, in place of any other content.
XFAImageImpl& imageOf(XFANode value)
{
    XFANode image = value->getOneOfChild();
    if (GetXFATag(image) != XFATag::image) {
        image = value->requireModel().createNode(XFATag::image);
        value->setOneOfChild(image.get());
    }
    return static_cast<XFAImageImpl&>(*image);
}

}

void PickImageForXFAButton(ViewDoc view, XFANode node, CPDField* field)
{
    if (field->getType() == "Button"_atom)
        PickXFAImage(view, node);
}

bool PickXFAImage(ViewDoc view, const XFANode& node)
{
    if (!CanFillInForm(nullptr, view)
        || GetXFATag(PeekXFAChoice(node, XFATag::ui)) != XFATag::imageEdit)
        return false;
    const CAS::Path file = ChooseImageFile(view);
    if (!file.hasPath())
        return false;
    ASUtil::CMemBlob bytes;
    // A failure of the host comes back as a number other than 0, and nothing has been changed by
    // then.
    if (const std::int32_t error = tryHost(
            [&] { bytes = CAS::File::readAll(file, std::numeric_limits<std::uint32_t>::max()); })) {
        ShowHostErrorAlert(error);
        return false;
    }
    // The view owns nothing: `bytes`, and later `upright`, have to live until setImageData has
    // been called.
    std::string_view picture(reinterpret_cast<const char*>(bytes.data()), bytes.size());
    if (!canBeShown(picture)) {
        ShowEngineAlert(xqString("The field keeps its picture, since the form can't show \""
                            + nameOf(file) + "\"."),
            EngineAlert::warning);
        return false;
    }
    // Forms and other viewers show the pixels as they are, whatever the photo says of its camera.
    static const auto* const files = static_cast<const TOQPictureFileInterface*>(
        FindHostInterface(TOQPictureFileInterface::name));
    std::size_t size = 0;
    const HostMemory<char> upright{
        files ? files->TurnUpright(picture.data(), picture.size(), &size) : nullptr};
    // Null means that there is no such host interface or that it has nothing to give; the bytes
    // are then used as they were read.
    if (upright)
        picture = {upright.get(), size};
    imageOf(node->getElement(XFATag::value)).setImageData(picture, contentTypeOf(file));
    if (piDocumentContext* form = FindDocumentContextForView(view))
        form->applyDataChanges(true);
    return true;
}
