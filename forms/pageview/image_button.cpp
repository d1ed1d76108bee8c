#include "forms/pageview/image_button.h"

#include "forms/fields/base/field.h"
#include "forms/host/files/file.h"
#include "forms/host/tables/atoms.h"
#include "forms/host/tables/host_calls.h"
#include "forms/pageview/documents/form_permissions.h"
#include "forms/util/screen/file_dialogs.h"
#include "forms/xfa/client/document_context.h"
#include "forms/xfa/dom/tags.h"
#include "forms/xfa/template/field_values.h"

#include <limits>

namespace {

// By the extension, whatever the file holds.
xqString contentTypeOf(const CAS::Path& file)
{
    const std::string name = file.toPathString();
    const std::size_t point = name.rfind('.');
    return xqString{"image/" + (point == std::string::npos ? "" : name.substr(point + 1))};
}

// The `image` element of the value, in place of any other content.
XFANode imageOf(XFANode value)
{
    XFANode image = value.getOneOfChild(false);
    if (image.getTag() != XFATags::image) {
        image = value.createNode(XFATags::image);
        value.setOneOfChild(image);
    }
    return image;
}

}

void PickImageForXFAButton(ViewDoc view, XFANode node, CPDField* field)
{
    if (field->getType() != "Button"_atom || !CanFillInForm(nullptr, view)
        || node.getElement(XFATags::ui, true).getOneOfChild(false).getTag() != XFATags::imageEdit)
        return;
    const CAS::Path file = ChooseImageFile(view);
    if (!file.hasPath())
        return;
    ASUtil::CMemBlob bytes;
    if (tryHost(
            [&] { bytes = CAS::File::readAll(file, std::numeric_limits<std::uint32_t>::max()); }))
        return;
    SetXFAImageData(imageOf(node.getElement(XFATags::value, true)),
        {reinterpret_cast<const char*>(bytes.data()), bytes.size()}, contentTypeOf(file));
    if (piDocumentContext* form = FindDocumentContextForAVDoc(view))
        form->applyDataChanges(true);
}
