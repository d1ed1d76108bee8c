#include "forms/document/formdata/form_of_data.h"

#include "forms/document/datafiles/data_file_names.h"
#include "forms/document/datafiles/fdf_files.h"
#include "forms/document/datafiles/xfdf/xfdf.h"
#include "forms/document/formdata/form_scripts.h"
#include "forms/document/formdata/open/named_forms.h"
#include "forms/document/formdata/spreadsheet/form_of_copy.h"
#include "forms/document/formdata/spreadsheet/item_texts.h"
#include "forms/document/pageview/documents/documents.h"
#include "forms/document/xfa_form/xdp/xdp_forms.h"
#include "forms/engine/xml/child_elements.h"
#include "forms/fields/kinds/choice/choice_field.h"
#include "forms/fields/support/form_objects.h"
#include "forms/fields/tree/field_tree.h"
#include "forms/host/tables/atoms.h"
#include "forms/host/tables/host_calls.h"
#include "forms/util/files/file_names.h"
#include "forms/util/pdf/document_ids.h"
#include "forms/util/pdf/pdf_objects.h"
#include "forms/util/strings/identifiers.h"
#include "forms/util/values/md5.h"
#include "forms/util/web/mailto.h"
#include "pellumo/api/eshft.h"
#include "pellumo/api/pd_model.h"
#include "pellumo/api/xfa.h"

#include <cstdlib>
#include <set>

namespace {

std::string bytesOfHex(std::string_view digits)
{
    std::string bytes;
    for (std::size_t i = 0; i + 1 < digits.size(); i += 2)
        bytes += static_cast<char>(
            std::strtol(std::string{digits.substr(i, 2)}.c_str(), nullptr, 16));
    return bytes;
}

// The name alone, of an address, or of a path on whichever machine it was.
std::string fileOf(const CAS::Text& address)
{
    if (address.isEmpty())
        return {};
    const std::string whole = address.utf8();
    if (whole.starts_with("\\\\") || whole.substr(0, 3).ends_with(":\\"))
        return whole.substr(whole.rfind('\\') + 1);
    CAS::Text name;
    name.setFromUnicode(PercentDecodeText(GetURLLastComponent(whole).units()));
    return name.utf8();
}

FormIdentity identityOf(
    std::string id, std::string copy, const CAS::Text& address, std::string lists = {})
{
    return {std::move(id), std::move(copy), fileOf(address), address, {}, std::move(lists)};
}

bool haveOtherLists(const FormIdentity& named, const FormIdentity& form)
{
    return !named.lists.empty() && !form.lists.empty() && named.lists != form.lists;
}

std::string digestLists(PDDoc form)
{
    std::set<std::u16string> items; // programs may list the fields anew
    CPDFieldTree* const fields = XFA.isXFADocument(form) ? nullptr : GetAllFields(form, true);
    if (fields)
        fields->forEachField(true, [&](CPDField* field) {
            if (!dynamic_cast<CChoiceBasedField*>(field))
                return true;
            const std::u16string name{field->getFullName().units()};
            for (const auto& [code, text] : ReadListItems(*field))
                if (code != text)
                    items.insert(name + u'\0' + code + u'\0' + text);
            return true;
        });
    if (items.empty())
        return {};
    const std::string scripts = JoinScripts(form);
    for (const char* const change : {"setItems", "clearItems", "insertItemAt", "deleteItemAt"})
        if (scripts.find(change) != scripts.npos)
            return {};
    std::u16string all;
    for (const std::u16string& item : items)
        all += item + u'\0';
    return BytesToHexText(
        ComputeMD5({reinterpret_cast<const char*>(all.data()), all.size() * sizeof all[0]}))
        .utf8();
}

}

std::string DigestLists(PDDoc form)
{
    std::string digest;
    tryHost([&] { digest = digestLists(form); }); // a broken list keeps nobody from his data
    return digest;
}

FormIdentity GetFormIdentity(PDDoc form)
{
    return {GetDocIdBytes(form, DocIdPart::permanent), GetDocIdBytes(form, DocIdPart::changing),
        GetFileName(GetPathOfDocument(form)).utf8(), {}, GetPathOfDocument(form).toPathString(),
        DigestLists(form)};
}

FormIdentity GetIdentityOfNamedForm(CosObj fdf)
{
    const std::vector<CosObj> ids = GetArrayItems(Cos.getDictEntry(fdf, "ID"_atom));
    const auto bytesOf = [&](std::size_t part) {
        std::int32_t length = 0;
        const bool isThere = part < ids.size() && Cos.getObjectType(ids[part]) == CosKind::string;
        const char* const bytes = isThere ? Cos.getStringBytes(ids[part], &length) : "";
        return std::string{bytes, static_cast<std::size_t>(length)};
    };
    return identityOf(bytesOf(0), bytesOf(1), GetFDFTargetText(fdf),
        CAS::Text::fromCosObject(Cos.getDictEntry(fdf, "ZRVK_Lists"_atom)).utf8());
}

FormIdentity GetIdentityOfNamedForm(const xqDocumentImpl& xfdf)
{
    const auto attribute = [&](xqAtom element, xqAtom name) {
        const xqElementImpl* const found
            = FirstChildElementNamed(xfdf.getDocumentElement(), element);
        return std::string{found ? found->getAttribute(name).view() : ""};
    };
    const xqElementImpl* const root = xfdf.getDocumentElement();
    return identityOf(bytesOfHex(attribute("ids"_xa, "original"_xa)),
        bytesOfHex(attribute("ids"_xa, "modified"_xa)),
        CAS::Text::fromUTF8(attribute("f"_xa, "href"_xa)),
        root ? std::string{FindListsInXFDF(*root).view()} : std::string{});
}

FormIdentity GetIdentityOfFormInXDP(const CAS::Path& xdp)
{
    return identityOf({}, {}, FindFormNamedInXDP(xdp));
}

int CompareIdentities(const FormIdentity& named, const FormIdentity& form)
{
    // Each year's form is sent out under the same name.
    if (!named.id.empty() && !form.id.empty() && named.id != form.id)
        return 0;
    const int sameId = !named.id.empty() && named.id == form.id;
    const int sameFile = !named.file.empty() && named.file == form.file;
    return sameId && haveOtherLists(named, form) ? 1 : 2 * sameId + sameFile;
}

bool NameOtherForm(const FormIdentity& named, const FormIdentity& form)
{
    if (!named.id.empty())
        return named.id != form.id || haveOtherLists(named, form); // some programs copy all of it
    return named.path.empty() ? !named.file.empty() && named.file != form.file
                              : named.path != form.path;
}

SourceForm::SourceForm(const FormIdentity& named, const CAS::Path& dataFile, PDDoc target)
    : isNamed_{!named.id.empty() || !named.file.empty()}
{
    constexpr int sameCopy = sameIdentity + 1;
    // This year's form may have the name and the identifier of last year's, from which it was made.
    const auto compare = [&](PDDoc form) {
        const FormIdentity own = GetFormIdentity(form);
        const int likeness = CompareIdentities(named, own);
        return likeness == sameIdentity && named.copy == own.copy ? sameCopy : likeness;
    };
    int likeness = compare(target);
    bool isAtPlace = false; // the file that data without an identifier name
    const auto isLiker = [&](PDDoc form) {
        const int own = compare(form);
        return own > likeness && (likeness = own);
    };
    for (const PDDoc form : ListShownDocuments())
        if (isLiker(form))
            form_ = form;
    if (likeness < sameCopy)
        tryHost([&] {
            const CAS::Path path = FindNamedForm(named.address, dataFile);
            if (!path.hasPath())
                return;
            const bool isOnlyNamed = named.id.empty(); // then the place tells more than the name
            const bool isTarget = path.isSame(GetPathOfDocument(target));
            OwnedPDDoc file;
            if (!isTarget)
                file.reset(PDModel.openDoc(path.handle(), path.fileSystem(), nullptr, false));
            isAtPlace = isOnlyNamed && (isTarget || file);
            if (file && (isLiker(file.get()) || isOnlyNamed)) {
                opened_ = std::move(file);
                form_ = opened_.get();
                if (XFA.isXFADocument(form_)) // whose fields say nothing before it comes to life
                    form_ = alive_.emplace(form_).openAnew();
                else if (ChangesLists(ReadFormScripts(form_)))
                    ESHFT.fillLists(form_);
            }
        });
    // Translations share the identifier of the form from which they were made.
    isKnown_ = form_ || (likeness > 0 && likeness != sameIdentity - 1);
    isSameCopy_ = likeness == sameCopy;
    const PDDoc found = opened_ ? opened_.get() : form_ ? form_ : target;
    isOtherVersion_ = !isAtPlace && NameOtherForm(named, GetFormIdentity(found));
    isTranslation_ = form_ && !AreInOneLanguage(form_, target);
}
