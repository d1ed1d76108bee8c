/*
 * Turns the widget that is being written into an annotation that plays media. A poster, if the
 * description has one, is drawn first; then the annotation's dictionary gets its new kind,
 * settings, content and looks. Last, the annotation is put on the page unless it is there already,
 * and the field's exObject gets a handler for scripts.
 */
#include "forms/document/xfa_output/above/media.h"
#include "forms/document/xfa_output/formfields/fields/field_writer.h"
#include "forms/document/xfa_output/formfields/media/rich_media.h"
#include "forms/util/pdf/pdf_objects.h"
#include "forms/xfa/layout/images/image_service.h"
#include "forms/xfa/template/fields/field.h"
#include "forms/xfa/template/properties/ex_object.h"
#include "pellumo/api/pd_model.h"

// An object that plays media is no field: its widget becomes another kind of annotation.
bool AFDriver::FieldWriter::writeRichMediaObject()
{
    XFAImageService* const service = driver_.getOptions().imageService;
    const auto media = service ? service->getRichMediaDescription(&formNode_) : nullptr;
    if (!media)
        return false;
    HeldContent<ContentElement> poster;
    if (media->hasPoster) {
        driver_.images.isWantedAsForm = true;
        // Emptied first, so that a form left from an earlier object can't pass for this poster
        // when drawImage yields none.
        driver_.images.form.reset();
        driver_.drawImage();
        driver_.images.isWantedAsForm = false;
        poster = std::move(driver_.images.form);
    }

    const CosDoc document = driver_.getCosDocument();
    const CosObj dictionary = dictionary_;
    // The widget's old looks go even when there is no poster; otherwise they would stay on the new
    // kind of annotation.
    Cos.removeDictEntry(dictionary, "AP"_atom);
    Cos.putDictEntry(dictionary, "Subtype"_atom, Cos.newName(document, false, "RichMedia"_atom));
    Cos.putDictEntry(dictionary, "RichMediaSettings"_atom, NewRichMediaSettings(document, *media));
    Cos.putDictEntry(dictionary, "RichMediaContent"_atom, NewRichMediaContent(driver_, *media));
    if (poster) {
        const CosObj looks = Cos.newDictionary(document, false, 1);
        Cos.putDictEntry(looks, "N"_atom, PDFEditRead.getElementCosObj(poster.get()));
        Cos.putDictEntry(dictionary, "AP"_atom, looks);
    }
    constexpr std::int32_t last = -2;
    // A negative index means that the page doesn't list the annotation yet; adding it regardless
    // could list it twice.
    if (PDModel.getPageAnnotIndex(driver_.getCurrentPage(), annotation_) < 0)
        PDModel.addPageAnnot(driver_.getCurrentPage(), last, annotation_);
    // Scripts find the field's own exObject, and `ui_` may be the template's.
    if (auto* const field = castObject<XFAFieldImpl>(&formNode_))
        if (auto* const object
            = castObject<XFAExObjectImpl>(field->getElement(XFATag::ui)->getOneOfChild()))
            object->setHandler(MakeSWFHandler(annotation_, *field));
    return true;
}
