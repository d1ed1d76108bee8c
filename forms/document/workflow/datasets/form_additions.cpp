/*
 * Condenses what a form holds beyond its data into MD5 digests, so that two states of it can be
 * compared as short texts. When a form goes out, NoteOwnContent stores digests of its content,
 * look and scripts as workflow texts; DigestAdditions and HasMendedScripts later work them out
 * again and compare. DigestVersion and DigestBlankForm need no such note and describe the form
 * itself. Plain PDF fields and XFA nodes take separate paths in several of these steps.
 */
#include "forms/document/workflow/datasets/form_additions.h"

#include "forms/document/formdata/form_scripts.h"
#include "forms/document/formdata/spreadsheet/item_texts.h"
#include "forms/document/workflow/datasets/form_data.h"
#include "forms/document/workflow/distribution/distribution.h"
#include "forms/document/workflow/open_documents.h"
#include "forms/document/xfa_form/field_adaptor.h"
#include "forms/document/xfa_form/mirror/import_report.h"
#include "forms/document/xfa_form/packets/stored_form.h"
#include "forms/engine/xml/child_elements.h"
#include "forms/fields/above/xfa_form.h"
#include "forms/fields/access/edit_rights.h"
#include "forms/fields/access/signature_locks.h"
#include "forms/fields/appearance/inherited_entries.h"
#include "forms/fields/base/field.h"
#include "forms/fields/base/field_value.h"
#include "forms/fields/kinds/push_button/button_widget.h"
#include "forms/host/tables/host_callback.h"
#include "forms/host/tables/host_calls.h"
#include "forms/host/values/stream_data.h"
#include "forms/util/pdf/embedded_files.h"
#include "forms/util/pdf/held_page.h"
#include "forms/util/pdf/pdf_objects.h"
#include "forms/util/strings/identifiers.h"
#include "forms/util/values/md5.h"
#include "forms/xfa/dom/kinds/text_node.h"
#include "forms/xfa/form/nodes/field_data.h"
#include "forms/xfa/template/containers/container.h"
#include "forms/xfa/template/fields/results.h"
#include "pellumo/api/pd_model.h"

#include <algorithm>
#include <set>

namespace {

// Gives a line even for no bytes: 32 hex digits and a line break. Callers rely on that, since to
// them an empty text means no addition or no note.
std::string digest(std::string_view bytes)
{
    return BytesToHexText(ComputeMD5(bytes)).utf8() + '\n';
}

std::string digestSignatures(PDDoc document)
{
    std::string digests;
    for (const CosObj field : FindSignedFields(document)) {
        const CosObj contents = Cos.getDictEntry(GetSignature(field), "Contents"_atom);
        // Stays 0 if the contents are no string, so that such a signature still gives a line and
        // counts.
        std::int32_t length = 0;
        const char* bytes = Cos.getObjectType(contents) == CosKind::string
            ? Cos.getStringBytes(contents, &length)
            : "";
        digests += digest({bytes, static_cast<std::size_t>(length)});
    }
    return digests;
}

// However a program has packed it.
void addStream(CosObj stream, std::string& content)
{
    // The text grows only once the stream has been read and digested, so a read that throws leaves
    // it as it was.
    if (Cos.getObjectType(stream) == CosKind::stream)
        tryHost([&] { content += digest(ReadStreamData(stream)); });
}

// Of what it shows.
void addPicture(CosObj picture, std::string& content)
{
    if (Cos.getObjectType(picture) != CosKind::stream)
        return;
    addStream(picture, content);
    const CosObj resources = Cos.getDictEntry(picture, "Resources"_atom);
    // A picture's own stream merely names the images that it draws. Without their streams, another
    // image under the same name would go unnoticed.
    const CosObj images
        = IsDict(resources) ? Cos.getDictEntry(resources, "XObject"_atom) : Cos.getNullObject();
    if (IsDict(images))
        Cos.enumerateEntries(images, hostCallback<[](CosObj, CosObj image, void* data) {
            addStream(image, *static_cast<std::string*>(data));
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

// Ends each value with a line break, an array after those of its items: the array of 1 and 2 gives
// 10, 20 and an empty line. A missing entry gives its line break, too, so a value that moves from
// one key to the next changes the text.
void addProperty(CosObj value, std::string& look, int depth = 0)
{
    // Three levels of nested arrays are read, and one further down gives just its line break. This
    // also ends the recursion for an array that contains itself.
    constexpr int deepest = 3;
    switch (Cos.getObjectType(value)) {
    case CosKind::integer:
        // In tenths, to match fixed numbers: 12 gives 120, and so does a fixed 12.04, while 12.06
        // gives 121. Ten times a large entry may not fit in 32 bits, hence the wider type.
        look += std::to_string(std::int64_t{Cos.getInteger(value)} * 10);
        break;
    case CosKind::fixed: // of which programs write more digits or fewer
        look += std::to_string((std::int64_t{Cos.getFixed(value)} * 10 + fixedOne / 2) / fixedOne);
        break;
    case CosKind::name:
    case CosKind::string:
        look += CAS::Text::fromCosObject(value).utf8();
        break;
    case CosKind::array:
        for (std::int32_t i = 0; depth < deepest && i < Cos.getArrayLength(value); ++i)
            addProperty(Cos.getArrayItem(value, i), look, depth + 1);
        break;
    default:
        break;
    }
    look += '\n';
}

// Of a widget, whatever its value doesn't bring back.
void addWidget(CosObj widget, std::string& look)
{
    for (const Atom key : {"Rect"_atom, "F"_atom})
        addProperty(Cos.getDictEntry(widget, key), look);
    // These may come from a parent field, so the widget's own dictionary alone could miss a
    // change.
    for (const Atom key : {"Ff"_atom, "DA"_atom, "Q"_atom, "Opt"_atom, "MaxLen"_atom})
        addProperty(GetInheritedEntry(widget, key, true), look);
    if (const CosObj colors = Cos.getDictEntry(widget, "MK"_atom); IsDict(colors))
        for (const Atom key : {"R"_atom, "BC"_atom, "BG"_atom, "CA"_atom})
            addProperty(Cos.getDictEntry(colors, key), look);
}

void addPages(PDDoc document, std::string& look)
{
    for (std::int32_t i = 0, pages = PDModel.getPageCount(document); i < pages; ++i) {
        const HeldPage page = HeldPage::own(PDModel.acquirePage(document, i));
        const CosObj contents
            = Cos.getDictEntry(PDModel.getPageCosObj(page.get()), "Contents"_atom);
        // Contents are one stream or an array of them. addStream passes over an array and the loop
        // over anything else, so no stream is added twice.
        addStream(contents, look);
        for (std::int32_t k = 0; IsArray(contents) && k < Cos.getArrayLength(contents); ++k)
            addStream(Cos.getArrayItem(contents, k), look);
    }
}

void addField(CPDField& field, std::string& look)
{
    look += field.getFullName().toText().utf8() + '\n';
    // Signed fields are left to digestSignatures. Appearances of other kinds of fields aren't read
    // at all, as they show the value and change with it.
    const bool isUnsigned = field.getType() == "Sig"_atom && IsNull(GetSignature(field.getDict()));
    for (std::uint32_t i = 0, count = field.getWidgetCount(); i < count; ++i) {
        const CosObj widget = field.getWidgetAnnotDict(nullptr, i);
        addWidget(widget, look);
        // Programs that can't sign draw a signature there.
        if (const CosObj looks = Cos.getDictEntry(widget, "AP"_atom); isUnsigned && IsDict(looks))
            addPicture(Cos.getDictEntry(looks, "N"_atom), look);
    }
}

// Empty for a field that data, the template and its scripts bring back.
std::string stateOfXFAField(const FieldAdaptor& field)
{
    XFANodeImpl& node = *field.getXFANode();
    // Comes before the other tests, so that a hidden field is reported even if data bring back its
    // value.
    if (node.getEnum<XFAPresence>(XFATag::presence) != XFAPresence::visible
        || GetXFAEffectivePresence(node) != XFAPresence::visible)
        return " is hidden";
    XFANodeImpl* value = node.peekElement(XFATag::value);
    // A calculation brings its result back, unless the value is marked as overridden. Then its
    // text counts like an entry.
    const bool isCalculated = IsXFACalculated(node) && !(value && value->getFlag(XFATag::override));
    if (HasXFAFieldData(node) || isCalculated || field.isReadOnly() || !field.isFilled()
        || field.getKind() == FieldAdaptor::Kind::password)
        return {};
    return " is " + GetDataText(field).value_or(CAS::Text{}).utf8();
}

// What the pages show beside the values: texts and pictures that other programs have drawn there,
// and fields that scripts have shown, hidden or coloured. Fields of an XFA form that are bound to
// no data have their values here, too.
std::string digestLook(PDDoc document)
{
    std::string look;
    // Pages of a form that renders dynamically are laid out from its template and data, so their
    // contents can change though nobody has drawn on them.
    if (XFAFormOfFields* form = OpenXFAFormOfFields(document);
        !form || !form->needsDynamicRender(true))
        addPages(document, look);
    std::set<std::string> ofXFAForm; // rows don't count: data bring them back
    VisitDocumentFields(document, [&](const FieldAdaptor& field) {
        // Plain fields go straight into the text, in the order of the visit. States of XFA fields
        // pass through the set, which sorts them and keeps equal lines of several rows once.
        if (CPDField* plain = field.getPDField())
            addField(*plain, look);
        else if (const std::string state = stateOfXFAField(field); !state.empty())
            ofXFAForm.insert(NameInAllXFARows(field.getName().toText().utf8()) + state);
        return true;
    });
    for (const std::string& state : ofXFAForm)
        look += state + '\n';
    return digest(look);
}

// Data have a value alone, which several items may share.
std::string digestItemsUnknownToData(PDDoc document)
{
    std::string items;
    if (!HasXFAForm(document))
        VisitDocumentFields(document, [&](const FieldAdaptor& field) {
            CPDField* const own = field.getPDField();
            if (const auto item = own ? FindItemUnknownToData(*own) : std::nullopt)
                items += own->getFullName().toText().utf8() + ' ' + std::to_string(*item) + '\n';
            return true;
        });
    // The digest of an empty text is a line, too, and DigestAdditions would hand it on as an
    // addition.
    return items.empty() ? items : digest(items);
}

// NoteOwnContent stores the digests under these names, and DigestAdditions looks them up. Another
// name would hide the notes of forms that are already out, and a digest that covers something else
// would make those forms seem to have additions.
constexpr std::pair<const char*, std::string (*)(PDDoc)> parts[]
    = {{"formContent", digestContent}, {"formLook", digestLook}};

// Not among the parts, because changed scripts are no addition: HasMendedScripts reports them.
constexpr const char* scriptsNote = "formScripts";

// Scripts, lists and what fields have before anybody fills them in, which may be a price. Buttons
// get other scripts when the form goes out.
void addOfTemplate(const xqElementImpl& parent, std::string& content)
{
    for (const xqElement& child : GetChildElements(&parent)) {
        const xqAtom name = child->getLocalName();
        // What is taken here isn't searched further. The zero byte keeps neighbours apart, so that
        // 1 and 23 don't read like 12 and 3. A value outside a field isn't taken itself, but is
        // still searched for scripts and lists.
        if (name == "script"_xa || name == "items"_xa
            || (name == "value"_xa && parent.getLocalName() == "field"_xa))
            content.append(CollectXMLValues(child.get()).view()).append(1, '\0');
        else if (name != "event"_xa || child->getAttribute("activity"_xa) != "click"_xa)
            addOfTemplate(*child, content);
    }
}

std::string digestXFAScripts(PDDoc document)
{
    std::string content;
    const xqDocument xdp = ParseStoredXDP(PDModel.getCosDoc(document));
    if (const xqElementImpl* const own
        = xdp ? FirstChildElementNamed(xdp->getDocumentElement(), "template"_xa) : nullptr)
        addOfTemplate(*own, content);
    // Spaces within scripts go as well, so one that was merely indented anew gives the same
    // digest. The zero bytes stay, as they aren't among these four characters.
    std::erase_if(content, // programs have their own layout
        [](char unit) { return std::string_view{" \t\r\n"}.find(unit) != std::string_view::npos; });
    return digest(content);
}

std::string digestScripts(PDDoc document)
{
    if (HasXFAForm(document))
        return digestXFAScripts(document);
    FormScripts scripts = ReadFormScripts(document);
    scripts.ofDocument.erase({returnScript.begin(), returnScript.end()}); // who has sent it
    std::u16string all = scripts.atOpening;
    // The zero unit in front keeps names and scripts apart, so text that moves from one script to
    // the next changes the digest.
    const auto add = [&](std::u16string_view text) { all.append(1, u'\0').append(text); };
    for (const auto& [field, own] : scripts.ofFields) {
        add(field);
        std::ranges::for_each(own, add);
    }
    for (const auto& [name, script] : scripts.ofDocument) {
        add(name);
        add(script);
    }
    // Counts bytes, not units: a text of two units gives four bytes.
    return digest({reinterpret_cast<const char*>(all.data()), all.size() * sizeof all[0]});
}

}

std::string DigestComments(PDDoc document)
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
            // The flags are single bits: 6 is hidden and printable and gets skipped, while 4 is
            // printable alone and counts.
            if (Cos.getObjectType(flags) == CosKind::integer && Cos.getInteger(flags) & hidden)
                continue;
            if (type != "Widget"_atom && type != "Link"_atom && type != "Popup"_atom)
                digests += digest(
                    CAS::Text::fromCosObject(Cos.getDictEntry(entries, "Contents"_atom)).utf8());
        }
    }
    return digests;
}

void NoteOwnContent(DocFormState& form)
{
    for (const auto& [note, digestPart] : parts)
        form.setWorkflowText(note, CAS::Text::fromUTF8(digestPart(form.getPDDoc())));
    form.setWorkflowText(scriptsNote, CAS::Text::fromUTF8(digestScripts(form.getPDDoc())));
}

std::string DigestAdditions(PDDoc document)
{
    std::string additions = digestSignatures(document) + DigestComments(document)
        + digestItemsUnknownToData(document);
    const DocFormState* form = GetOpenDocuments().getDocStateForDocument(document);
    for (const auto& [note, digestPart] : parts) {
        // Without a note, or a state of an open document to read it from, there is nothing to
        // compare with, and the part is left out.
        const std::string own = form ? form->getWorkflowText(note).utf8() : std::string{};
        if (own.empty())
            continue;
        // Adds the present digest and not a mere flag, so that different changes give different
        // results. If the note was taken with three pages and a plain form now has four, the
        // content differs and its new digest is appended.
        if (const std::string content = digestPart(document); content != own)
            additions += content;
    }
    return additions;
}

bool HasMendedScripts(PDDoc document)
{
    const DocFormState* form = GetOpenDocuments().getDocStateForDocument(document);
    const std::string own = form ? form->getWorkflowText(scriptsNote).utf8() : std::string{};
    // A form without a note counts as not mended, and its scripts aren't digested.
    return !own.empty() && digestScripts(document) != own;
}

std::string DigestVersion(PDDoc document)
{
    std::set<std::string> values; // rows have equal ones
    // Indices are dropped, so that row[0].price[0] and row[1].price[0], both 5, leave one entry,
    // row.price=5. The set also sorts, which makes the order of fields irrelevant.
    const auto add = [&](const FieldAdaptor& field, const CAS::Text& value) {
        CAS::Text name;
        name.setFromUnicode(WithoutIndices(GetDataName(field).units()));
        values.insert(name.utf8() + '=' + value.utf8() + '\n');
    };
    for (const FieldAdaptor& field : CollectDataObjects(document)) {
        if (CPDField* const own = field.getPDField()) {
            const CosObj standard = own->getDVKey();
            add(field, IsBlankValue(standard) ? CAS::Text{} : CAS::Text::fromCosObject(standard));
            std::string items;
            addProperty(GetInheritedEntry(own->getDict(), "Opt"_atom, true), items);
            add(field, CAS::Text::fromUTF8(items));
        }
        // Texts of fields that people can't fill in, such as read-only or hidden ones, belong to
        // the version. IsForPeople is false for calculated fields, too, but their results follow
        // the answers and would differ between copies of one version, so they need a test of their
        // own.
        if (!field.isCalculated() && !IsForPeople(document, field))
            add(field, GetDataText(field).value_or(CAS::Text{}));
    }
    std::string version = digestScripts(document);
    for (const std::string& value : values)
        version += value;
    return digest(version);
}

// Gives three lines in a fixed order. The form has to be blank, because digestLook takes in
// drawings on pages and texts of unbound fields.
std::string DigestBlankForm(PDDoc document)
{
    return DigestVersion(document) + digestContent(document) + digestLook(document);
}
