/*
 * Writes the widget of an exObject as a RichMedia annotation, with an optional poster as its
 * appearance. The poster comes from drawImage, which leaves it in `images.form` while
 * `isWantedAsForm` is set. No field is created, so the steps that createField does for other
 * kinds, such as listing the annotation on the page, are partly repeated here.
 */
#include "forms/document/xfa_output/above/media.h"
#include "forms/document/xfa_output/pdf/fields/field_widget.h"
#include "forms/document/xfa_output/pdf/media/rich_media.h"
#include "forms/util/pdf/pdf_objects.h"
#include "forms/xfa/layout/images/image_service.h"
#include "forms/xfa/template/fields/field.h"
#include "forms/xfa/template/properties/ex_object.h"
#include "pellumo/api/pd_model.h"

// An object that plays media is no field: its widget becomes another kind of annotation.
bool PeluPDFRDriver::writeRichMediaObject(FieldWidget& widget)
{
    XFAImageService* const service = getOptions().imageService;
    const auto media = service ? service->getRichMediaDescription(&widget.formNode) : nullptr;
    if (!media)
        return false;
    HeldContent<ContentElement> poster;
    if (media->hasPoster) {
        images.isWantedAsForm = true;
        // Emptied first, so that a form left from another picture can't pass for the poster if
        // drawImage finds none.
        images.form.reset();
        drawImage();
        images.isWantedAsForm = false;
        poster = std::move(images.form);
    }

    const CosDoc document = getCosDocument();
    const CosObj dictionary = widget.dictionary;
    // The old appearance goes in any case; without a poster the annotation has none.
    Cos.removeDictEntry(dictionary, "AP"_atom);
    Cos.putDictEntry(dictionary, "Subtype"_atom, Cos.newName(document, false, "RichMedia"_atom));
    Cos.putDictEntry(dictionary, "RichMediaSettings"_atom, NewRichMediaSettings(document, *media));
    Cos.putDictEntry(dictionary, "RichMediaContent"_atom, NewRichMediaContent(*this, *media));
    if (poster) {
        const CosObj looks = Cos.newDictionary(document, false, 1);
        Cos.putDictEntry(looks, "N"_atom, PDFEditRead.getElementCosObj(poster.get()));
        Cos.putDictEntry(dictionary, "AP"_atom, looks);
    }
    constexpr std::int32_t last = -2;
    // Listed only once, even if the page has the annotation already.
    if (PDModel.getPageAnnotIndex(getCurrentPage(), widget.annotation) < 0)
        PDModel.addPageAnnot(getCurrentPage(), last, widget.annotation);
    // Scripts find the field's own exObject, and `widget.ui` may be the template's.
    if (auto* const field = castObject<XFAFieldImpl>(&widget.formNode))
        if (auto* const object
            = castObject<XFAExObjectImpl>(field->getElement(XFATag::ui)->getOneOfChild()))
            object->setHandler(MakeSWFHandler(widget.annotation, *field));
    return true;
}
