#include "forms/document/workflow/datasets/form_additions.h"

#include "forms/document/workflow/open_documents.h"
#include "forms/document/xfa_form/field_adaptor.h"
#include "forms/fields/above/xfa_form.h"
#include "forms/fields/access/edit_rights.h"
#include "forms/fields/access/signature_locks.h"
#include "forms/fields/base/field.h"
#include "forms/fields/kinds/push_button/button_widget.h"
#include "forms/host/tables/host_callback.h"
#include "forms/host/tables/host_calls.h"
#include "forms/host/values/stream_data.h"
#include "forms/util/pdf/embedded_files.h"
#include "forms/util/pdf/held_page.h"
#include "forms/util/pdf/pdf_objects.h"
#include "forms/util/strings/identifiers.h"
#include "forms/util/values/md5.h"
#include "pellumo/api/pd_model.h"

namespace {

constexpr const char* contentNote = "formContent";

std::string digest(std::string_view bytes)
{
    return BytesToHexText(ComputeMD5(bytes)).utf8() + '\n';
}

std::string digestSignatures(PDDoc document)
{
    std::string digests;
    for (const CosObj field : FindSignedFields(document)) {
        const CosObj contents = Cos.getDictEntry(GetSignature(field), "Contents"_atom);
        std::int32_t length = 0;
        const char* bytes = Cos.getObjectType(contents) == CosKind::string
            ? Cos.getStringBytes(contents, &length)
            : "";
        digests += digest({bytes, static_cast<std::size_t>(length)});
    }
    return digests;
}

std::string digestComments(PDDoc document)
{
    std::string digests;
    for (std::int32_t i = 0, pages = PDModel.getPageCount(document); i < pages; ++i) {
        const HeldPage page = HeldPage::own(PDModel.acquirePage(document, i));
        for (std::int32_t k = 0, count = PDModel.getPageAnnotCount(page.get()); k < count; ++k) {
            const PDAnnot annotation = PDModel.getPageAnnot(page.get(), k);
            const Atom type = PDModel.getAnnotType(annotation);
            const CosObj entries = PDModel.getAnnotCosObj(annotation);
            if (!IsDict(entries)) // a file that was cut off has lost it
                continue;
            // A hidden one tells older viewers that the form was sent out.
            constexpr std::int32_t hidden = 2;
            const CosObj flags = Cos.getDictEntry(entries, "F"_atom);
            if (Cos.getObjectType(flags) == CosKind::integer && Cos.getInteger(flags) & hidden)
                continue;
            if (type != "Widget"_atom && type != "Link"_atom && type != "Popup"_atom)
                digests += digest(
                    CAS::Text::fromCosObject(Cos.getDictEntry(entries, "Contents"_atom)).utf8());
        }
    }
    return digests;
}

// Of what it shows, however a program has packed it.
void addPicture(CosObj picture, std::string& content)
{
    if (Cos.getObjectType(picture) != CosKind::stream)
        return;
    tryHost([&] { content += digest(ReadStreamData(picture)); });
    const CosObj images
        = Cos.getDictEntry(Cos.getDictEntry(picture, "Resources"_atom), "XObject"_atom);
    if (IsDict(images))
        Cos.enumerateEntries(images, hostCallback<[](CosObj, CosObj image, void* data) {
            tryHost([&] { *static_cast<std::string*>(data) += digest(ReadStreamData(image)); });
            return true;
        }>(),
            &content);
}

// XFA forms have their pictures in their data, and their pages follow those.
std::string digestContent(PDDoc document)
{
    std::string content;
    for (int i = 0, count = CountEmbeddedFiles(document); i < count; ++i)
        content += GetEmbeddedFileName(document, i).toText().utf8() + '\n';
    if (!HasXFAForm(document)) {
        content += std::to_string(PDModel.getPageCount(document)) + '\n';
        VisitDocumentFields(document, [&](const FieldAdaptor& field) {
            if (field.getPDField() && field.getKind() == FieldAdaptor::Kind::pushButton)
                if (auto* button = dynamic_cast<CButtonWidget*>(field.getPDField()->getWidget(0)))
                    addPicture(button->getIcon("I"_atom), content);
            return true;
        });
    }
    return digest(content);
}

}

void NoteOwnContent(DocFormState& form)
{
    form.setWorkflowText(contentNote, CAS::Text::fromUTF8(digestContent(form.getPDDoc())));
}

std::string DigestAdditions(PDDoc document)
{
    std::string additions = digestSignatures(document) + digestComments(document);
    const DocFormState* form = GetOpenDocuments().getDocStateForDocument(document);
    const std::string own = form ? form->getWorkflowText(contentNote).utf8() : std::string{};
    if (!own.empty())
        if (const std::string content = digestContent(document); content != own)
            additions += content;
    return additions;
}
