/*
 * Chooses the class of box for an object of the form, lays the box out and answers questions about
 * it through a handle. Fields and draws are first sorted into a BoxKind by widget and value;
 * makeBox then turns the kind into an object, or into a proxy when the render cache may stand for
 * it. CreateXFABoxModel lays the result out before handing it on. The handle's methods here also
 * work without a box, and then return false, an empty text or nothing.
 */
#include "forms/xfa/layout/box/box_model.h"

#include "forms/xfa/dom/names/common_texts.h"
#include "forms/xfa/dom/queries/node_paths.h"
#include "forms/xfa/layout/box/content_box.h"
#include "forms/xfa/layout/box/plain_boxes.h"
#include "forms/xfa/layout/box/widgets/barcode_box.h"
#include "forms/xfa/layout/box/widgets/button_box.h"
#include "forms/xfa/layout/box/widgets/check_button_box.h"
#include "forms/xfa/layout/box/widgets/excl_group_box.h"
#include "forms/xfa/layout/box/widgets/image_box.h"
#include "forms/xfa/layout/box/widgets/matrix_barcode_box.h"
#include "forms/xfa/layout/environment/layout_env.h"
#include "forms/xfa/template/barcodes/barcode_resolver.h"
#include "forms/xfa/template/content/value.h"

namespace {

// Page areas and exclusion groups have no kind, because makeBox deals with them before it asks for
// one.
enum class BoxKind { plain, button, checkButton, content, barcode, matrixBarcode, image };

// The non-linear test comes first, so such a type gets the matrix box even if the other tests
// would accept it too. A type that the device does not support still gets a barcode box; one
// unknown to all the tests is plain, as is any type without a resolver.
BoxKind barcodeKind(const xqString& type, const XFABarcodeResolver* resolver)
{
    if (!resolver)
        return BoxKind::plain;
    if (resolver->isNonLinearType(type))
        return BoxKind::matrixBarcode;
    return resolver->isEngineDrawnType(type) || resolver->isDeviceNativeType(type)
            || resolver->isDeviceUnsupportedType(type)
        ? BoxKind::barcode
        : BoxKind::plain;
}

BoxKind kindOfField(XFANodeImpl& field, const XFABarcodeResolver* resolver)
{
    // May be null. The cases that read from the widget are reached by its tag, so it exists there,
    // while the code behind the switch has to test it.
    XFANodeImpl* widget = PeekXFAWidget(field);
    switch (GetXFATag(widget)) {
    case XFATag::checkButton:
        return BoxKind::checkButton;
    case XFATag::button:
        return BoxKind::button;
    case XFATag::barcode:
        return barcodeKind(widget->getText(XFATag::type), resolver);
    case XFATag::imageEdit:
        return BoxKind::image;
    case XFATag::exObject:
        // An embedded object is an image with this class id alone, and plain with any other.
        return widget->getText(XFATag::classId) == xfaSWFPlayerClassId ? BoxKind::image
                                                                       : BoxKind::plain;
    default:
        break;
    }
    // One without a widget has that which suits its value.
    const XFATag value = GetXFATag(PeekXFAValueContent(field));
    // A boolean value without a widget, or with the default one, gets a check button; with a text
    // widget it falls through and is shown as content.
    if (value == XFATag::boolean && (!widget || widget->getTag() == XFATag::defaultUi))
        return BoxKind::checkButton;
    return value == XFATag::image ? BoxKind::image : BoxKind::content;
}

// Differs from a field in its boolean, which is plain here because a draw has no check button.
BoxKind kindOfDraw(XFANodeImpl& draw)
{
    switch (GetXFATag(PeekXFAValueContent(draw))) {
    case XFATag::image:
        return BoxKind::image;
    case XFATag::arc:
    case XFATag::line:
    case XFATag::rectangle:
    case XFATag::boolean:
        return BoxKind::plain;
    default:
        return BoxKind::content; // an empty text, where there is no value
    }
}

xqRef<XFABoxModelLayoutImpl> makeBox(XFANodeImpl& formNode, XFALayoutEnv& env, bool usesRenderCache)
{
    if (formNode.getTag() == XFATag::pageArea)
        return makeRef<XFABoxModelPageImpl>();
    if (formNode.getTag() == XFATag::exclGroup)
        return makeRef<XFABoxModelExclGroupImpl>(env);
    const bool isDraw = formNode.getTag() == XFATag::draw;
    BoxKind kind = BoxKind::plain;
    if (isDraw)
        kind = kindOfDraw(formNode);
    else if (formNode.getTag() == XFATag::field)
        kind = kindOfField(formNode, env.barcodeResolver);
    // Decided before the classes are told apart, so the proxy takes the place of plain boxes and
    // of a draw's text. The text of a field keeps its real box, which is told of the cache
    // instead.
    if (usesRenderCache && (kind == BoxKind::plain || (kind == BoxKind::content && isDraw)))
        return makeRef<XFABoxModelRenderProxyImpl>(env);
    switch (kind) {
    case BoxKind::button:
        return makeRef<XFABoxModelButtonImpl>(env);
    case BoxKind::checkButton:
        return makeRef<XFABoxModelChkBttnImpl>(env);
    case BoxKind::content:
        return makeRef<XFABoxModelContentImpl>(env, usesRenderCache);
    case BoxKind::barcode:
        return makeRef<XFABoxModelBarcodeImpl>(env);
    case BoxKind::matrixBarcode:
        return makeRef<XFABoxModelPMDBarcodeImpl>(env);
    case BoxKind::image:
        return makeRef<XFABoxModelImageImpl>(env);
    default:
        return makeRef<XFABoxModelLayoutImpl>();
    }
}

}

XFABoxModel CreateXFABoxModel(XFANodeImpl& formNode, XFALayoutEnv& env, bool usesRenderCache)
{
    // This reference holds the box during its layout and until the returned handle has taken its
    // own.
    const xqRef<XFABoxModelLayoutImpl> box = makeBox(formNode, env, usesRenderCache);
    box->layout(formNode);
    return box.get();
}

bool XFABoxModel::hasText() const
{
    return box_ && box_->hasTextContent();
}

xqString XFABoxModel::getFormattedText(const char* format) const
{
    return box_ ? box_->getContentText(format) : xqString();
}

xqString XFABoxModel::getCaptionText(const char* format) const
{
    return box_ ? box_->getCaptionText(format) : xqString();
}

bool XFABoxModel::getTextRange(xqTextPosn& start, xqTextPosn& end) const
{
    auto* content = as<XFABoxModelContentImpl>();
    // False has two causes: the box is of another kind, or it is a content box without positions.
    const auto* positions = content ? content->peekTextPositions() : nullptr;
    if (!positions)
        return false;
    start = positions->start;
    end = positions->end;
    return true;
}

std::optional<FixedRect> XFABoxModel::getWidgetMargins() const
{
    // Draws and other objects have no widget margins, nor has a box that is not tied to a form
    // node.
    if (!box_ || box_->getFormNode() == nullptr || box_->getFormNode()->getTag() != XFATag::field)
        return std::nullopt;
    // Scales points to fixed-point numbers: 1.5 points become one and a half times fixedOne.
    const auto fixed = [](const xqMeasurement& length) {
        return static_cast<Fixed>(length.toUnits(MeasureUnit::point) * fixedOne);
    };
    const XFAInsets margins = box_->getWidgetMargins();
    return FixedRect{
        fixed(margins.left), fixed(margins.top), fixed(margins.right), fixed(margins.bottom)};
}
