#include "forms/document/xfa_form/mirror/image_button.h"

#include "forms/document/xfa_form/document_context.h"
#include "forms/fields/access/form_permissions.h"
#include "forms/fields/base/field.h"
#include "forms/host/files/file.h"
#include "forms/host/tables/atoms.h"
#include "forms/host/tables/host_calls.h"
#include "forms/util/screen/file_dialogs.h"
#include "forms/xfa/dom/model/model.h"
#include "forms/xfa/dom/queries/node_paths.h"
#include "forms/xfa/template/content/image.h"

#include <limits>

namespace {

// By the extension, whatever the file holds.
xqString contentTypeOf(const CAS::Path& file)
{
    std::string name = file.toPathString();
    name.erase(0, name.rfind('/') + 1);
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
    if (tryHost(
            [&] { bytes = CAS::File::readAll(file, std::numeric_limits<std::uint32_t>::max()); }))
        return false;
    imageOf(node->getElement(XFATag::value))
        .setImageData(
            {reinterpret_cast<const char*>(bytes.data()), bytes.size()}, contentTypeOf(file));
    if (piDocumentContext* form = FindDocumentContextForView(view))
        form->applyDataChanges(true);
    return true;
}
