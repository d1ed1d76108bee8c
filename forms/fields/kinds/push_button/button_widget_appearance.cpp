/*
 * Draws the normal, pressed and rollover appearances of a push button and picks the one to show
 * for a mode. buildAppearance takes what they show from the MK dictionary or, for a button of an
 * XFA form, from the form's texts. One FaceDrawing draws them in turn on a single context, which
 * startFace resets, so a face has to be finished before the next begins. Captions that an XFA form
 * lays out go through drawXFACaption as rich text, other faces through draw.
 */
#include "forms/fields/above/xfa_form.h"
#include "forms/fields/above/xfa_template.h"
#include "forms/fields/appearance/content/geometry.h"
#include "forms/fields/appearance/icon_layout.h"
#include "forms/fields/appearance/text/field_text.h"
#include "forms/fields/appearance/text/xfa_field_text.h"
#include "forms/fields/appearance/widget_appearance.h"
#include "forms/fields/kinds/push_button/button_field.h"
#include "forms/fields/kinds/push_button/button_widget.h"
#include "forms/fields/kinds/push_button/button_widget_xfa.h"
#include "forms/fields/kinds/push_button/icon_fit.h"
#include "forms/util/pdf/pdf_objects.h"
#include "forms/util/strings/engine_strings.h"
#include "forms/util/values/geometry.h"
#include "forms/xfa/dom/queries/node_paths.h"
#include "pellumo/api/pd_model.h"

// Draws the faces of a push button: as it is, while it is pressed, and under the pointer.
class CButtonWidget::FaceDrawing {
public:
    explicit FaceDrawing(CButtonWidget& widget)
        : widget_(widget)
        , appearance_(&rect_, widget.getRotation(), Cos.getObjectDoc(widget.getAnnotDict()),
              HasXFAForm(widget.getDocument()))
        , fit_(widget.getIconFit())
        , place_(widget.getCaptionPosition())
    {
        widget.getBorderStyle(border_);
        // A button that shows just its icon needs no text attributes of its own, so they aren't
        // looked up.
        if (place_ == iconOnly)
            attributes_.font = "Helvetica"_atom;
        else
            widget.getTextAttributes(attributes_);
    }

    struct Face {
        FormString caption;
        CosObj icon;

        bool isEmpty() const { return caption.isEmpty() && IsNull(icon); }
    };
    Face getFace(Atom captionKey, Atom iconKey)
    {
        return {widget_.getMKString(captionKey, FormString::pdfText), widget_.getIcon(iconKey)};
    }

    struct Look {
        bool pressed = false; // background and border
        bool shifted = false; // the rest
    };
    CosObj draw(const Face& face, Look look)
    {
        startFace(look.pressed);
        // An empty face still gets its background and border, which startFace has drawn by now.
        if (!face.isEmpty()) {
            const Fixed inset = BorderInset(border_);
            FixedRect room = appearance_.getBox();
            if (!fit_.ignoresBorder)
                InsetFixedRect(room, inset, inset);
            // The clip is set before the shift, so shifted content moves under a clip that stays
            // in place and is cut off at its edge.
            appearance_.clipToRect(room);
            if (look.shifted)
                shift();
            appearance_.drawIconAndCaption(
                fit_, inset, place_, face.icon, attributes_, face.caption, false);
            appearance_.restoreState();
        }
        return appearance_.finish();
    }

    // In the way that the XFA form lays out the button's caption.
    CosObj drawXFACaption(const xqString& caption, bool shifted)
    {
        startFace(false);
        if (!caption.isEmpty()) {
            if (shifted)
                shift();
            const XFANode node = widget_.getField()->getXFANode(true);
            TextEditAttrs attributes;
            // The caption's attributes are filled in after those of the field, so where both set
            // one, the caption's stands.
            GetFieldTextAttrs(widget_, attributes);
            GetXFACaptionTextAttrs(widget_.getDocument(), node, attributes);
            appearance_.drawRichText(
                NewFormStringFromXQString(caption), attributes, GetXFAMarginInsets(node), true);
        }
        return appearance_.finish();
    }

private:
    void startFace(bool pressed)
    {
        appearance_.reset();
        widget_.drawBackgroundAndBorder(appearance_, {.pressed = pressed});
    }
    void shift()
    {
        // To the right and down, as y grows upwards in a PDF: a border 2 wide moves the content by
        // 2 and -2.
        const Fixed distance = IntToFixed(border_.width);
        appearance_.concatMatrix({.h = distance, .v = -distance});
    }

    CButtonWidget& widget_;
    // The order of these members matters: rect_ is read through widget_, and the constructor gives
    // appearance_ the address of rect_.
    FixedRect rect_ = PDModel.getAnnotRect(widget_.getAnnot());
    WidgetAppearanceContext appearance_;
    IconFit fit_;
    std::uint32_t place_;
    BorderStyle border_;
    TextAttributes attributes_;
};

// Neither argument affects the result. A button without an MK dictionary is passed over only if it
// has an appearance already; otherwise it is drawn like the rest.
void CButtonWidget::buildAppearance(const FormString&, bool)
{
    // A button that doesn't say what it shows keeps what its author drew.
    if (field_.isAppearanceDeferred()
        || (!IsDict(getMK()) && hasAppearance(Atom::none, Atom::none)))
        return;

    PDDoc document = getDocument();
    const XFAFormOfFields* context = FindXFAFormOfFields(document);
    const bool isXFAButton = context && !context->usesZazoFormLayout() && field_.getXFANode(true);
    // When this is false for an XFA button, its normal face goes through draw, and getMKString
    // still supplies the form's caption there.
    const bool hasXFACaption = isXFAButton && getCaptionPosition() != iconOnly
        && !HasTemplateFlag(document, XFACompatibilityFlag::legacyPositioning);
    const xqString caption = hasXFACaption ? GetXFACaptionText(*this, true) : xqString{};

    FaceDrawing drawing{*this};
    const FaceDrawing::Face normal = drawing.getFace("CA"_atom, "I"_atom);
    // Called a second time when an XFA button has no text for being pressed, so that face is then
    // the normal one, unshifted.
    const auto drawNormal = [&] {
        return hasXFACaption ? drawing.drawXFACaption(caption, false) : drawing.draw(normal, {});
    };
    setNormalAppearance(Atom::none, drawNormal());

    CosObj pressed = Cos.getNullObject();
    CosObj underPointer = Cos.getNullObject();
    if (getHighlightMode() == "P"_atom && isXFAButton) {
        const xqString down = GetXFAButtonItemText(*this, "down", true);
        pressed = down.isEmpty() ? drawNormal() : drawing.drawXFACaption(down, true);
        const xqString rollover = GetXFAButtonItemText(*this, "rollover", true);
        // Both texts are markup, so the same words in another style count as different. Without an
        // XFA caption to compare with, no rollover face is drawn.
        if (!rollover.isEmpty() && !caption.isEmpty() && rollover != caption)
            underPointer = drawing.drawXFACaption(rollover, false);
    } else if (getHighlightMode() == "P"_atom) {
        const FaceDrawing::Face down = drawing.getFace("AC"_atom, "IX"_atom);
        // With a caption CA alone, the pressed face is the normal content, shifted, on a pressed
        // background. An icon of its own (IX) keeps the background as it is, but is shifted too.
        pressed = drawing.draw(
            down.isEmpty() ? normal : down, {.pressed = IsNull(down.icon), .shifted = true});
        const FaceDrawing::Face rollover = drawing.getFace("RC"_atom, "RI"_atom);
        // A rollover face takes nothing over from the normal one: with its own RC but no RI, it
        // shows the text without the normal icon.
        const bool hasOwnCaption
            = !rollover.caption.isEmpty() && rollover.caption != normal.caption;
        const bool hasOwnIcon
            = !IsNull(rollover.icon) && !Cos.objectsEqual(rollover.icon, normal.icon);
        if (hasOwnCaption || hasOwnIcon)
            underPointer = drawing.draw(rollover, {});
    }
    // Both are passed on even when null, as they are for highlight modes other than push.
    setAppearance("D"_atom, Atom::none, pressed);
    setAppearance("R"_atom, Atom::none, underPointer);
}

CosObj CButtonWidget::getStateAppearance(std::uint16_t mode)
{
    constexpr std::uint16_t normalMode = 1;
    // Looked up only for modes other than the normal one. A button whose XFA node has an image
    // editor as its ui shows its current appearance in those as well.
    const auto showsImage = [&] {
        return GetXFATag(PeekXFAChoice(field_.getXFANode(true), XFATag::ui)) == XFATag::imageEdit;
    };
    return mode == normalMode || showsImage() ? getCurrentAppearance() : Cos.getNullObject();
}

FormString CButtonWidget::getMKString(Atom key, FormString::Kind kind)
{
    // Once the form has a caption, the key plays no part: CA, AC and RC read alike, so a
    // comparison of the normal and rollover captions finds no difference.
    const xqString caption = GetXFACaptionText(*this, false);
    return caption.isEmpty() ? CButtonBasedWidget::getMKString(key, kind)
                             : NewFormStringFromXQString(caption);
}
