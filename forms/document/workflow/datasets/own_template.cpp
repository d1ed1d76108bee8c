/*
 * Calculates the totals of a returned answer again with the form template of the data set, and
 * tells which of them differ. A copy of the answer gets that template and is loaded, and its
 * calculated fields are compared with those that were sent. If both templates have the same
 * scripts and field values, differing totals are replaced and the copy is saved; otherwise they
 * are only reported. Then the author's values are put in and the totals compared once more.
 */
#include "forms/document/workflow/datasets/own_template.h"

#include "forms/document/workflow/datasets/author_values.h"
#include "forms/document/workflow/datasets/form_data.h"
#include "forms/document/workflow/datasets/form_file.h"
#include "forms/document/workflow/datasets/returned_totals.h"
#include "forms/document/xfa_form/document_context.h"
#include "forms/document/xfa_form/packets/stored_form.h"
#include "forms/engine/base/io/memory_stream.h"
#include "forms/engine/xml/child_elements.h"
#include "forms/engine/xml/io/xml_writer.h"
#include "forms/fields/access/signature_locks.h"
#include "forms/host/tables/atoms.h"
#include "forms/util/files/file_names.h"
#include "forms/util/pdf/pdf_objects.h"
#include "forms/util/strings/engine_strings.h"
#include "forms/xfa/template/containers/excl_group.h"
#include "pellumo/api/errors.h"
#include "pellumo/api/pd_model.h"

#include <set>
#include <utility>
#include <vector>

namespace {

xqElementImpl* findTemplate(const xqDocument& xdp)
{
    return xdp ? FirstChildElementNamed(xdp->getDocumentElement(), "template"_xa) : nullptr;
}

std::string textOf(xqDocumentImpl& xdp, const xqNodeImpl* node = nullptr)
{
    xqMemoryStreamFile text;
    SaveXML(xdp, text, node, {.format = xqXMLSaveOptions::Format::compact});
    return std::string{text.getData()};
}

// What fields have before anybody fills them in may be a price. Scripts that run when a button is
// pressed say nothing: each copy that goes out has one more of them.
void addScripts(
    xqDocumentImpl& xdp, const xqElementImpl& parent, std::multiset<std::string>& scripts)
{
    // Goes down until it meets a script or a field's value and takes that as text, with what is in
    // it. An event with the activity "click" is skipped as a whole, while one with "exit" is
    // searched. As a multiset, the result ignores order but not how often a script occurs.
    for (const xqElement& child : GetChildElements(&parent))
        if (child->getLocalName() == "script"_xa
            || (child->getLocalName() == "value"_xa && parent.getLocalName() == "field"_xa))
            scripts.insert(textOf(xdp, child.get()));
        else if (child->getLocalName() != "event"_xa
            || child->getAttribute("activity"_xa) != "click"_xa)
            addScripts(xdp, *child, scripts);
}

std::multiset<std::string> scriptsIn(xqDocumentImpl& xdp, const xqElementImpl& content)
{
    std::multiset<std::string> scripts;
    addScripts(xdp, content, scripts);
    return scripts;
}

// In the file, and in what is known of it since it was opened. Answers with the scripts of the one
// that was there.
std::multiset<std::string> putTemplate(const xqElementImpl& own, PDDoc answer)
{
    piDocumentContext* const form = GetOrCreateDocumentContext(answer);
    xqElementImpl* const sent = form ? findTemplate(form->storedXDP) : nullptr;
    if (!sent)
        raiseHostError(errBadForm);
    xqDocumentImpl& xdp = *form->storedXDP;
    // Collected before the exchange, which takes `sent` out of the tree.
    std::multiset<std::string> scripts = scriptsIn(xdp, *sent);
    // A node belongs to its document, so a deep copy of `own` is imported first.
    sent->getParentNode()->replaceChild(xdp.importNode(own, true), sent);
    const CosDoc document = PDModel.getCosDoc(answer);
    Cos.putDictEntry(
        GetFormDict(document), "XFA"_atom, MakeCosStringOrStream(document, textOf(xdp), 0));
    return scripts;
}

}

namespace {

// The totals that the form has now and the answer hasn't, with those of the answer.
std::vector<std::pair<XFAOwnValue, CAS::Text>> compareTotals(PDDoc form, const DataValues& sent)
{
    // A total sent as 90 that the form now makes 100 gives the field with "90", paired with "100".
    // Fields that the answer lacks are passed over.
    std::vector<std::pair<XFAOwnValue, CAS::Text>> others;
    for (const auto& [field, value] : CollectDataValues(form)) {
        const auto before = sent.find(field);
        if (before != sent.end() && value.field.isCalculated()
            && !IsSameTotal(before->second.text, value.text))
            others.push_back({{field, before->second.text}, value.text});
    }
    return others;
}

// False where the answer has the same.
bool takeAuthorValues(PDDoc form, PDDoc answer)
{
    const AuthorValues values = FindOtherAuthorValues(form, answer);
    for (const auto& [name, value] : values)
        if (const FieldAdaptor field = FindFieldAdaptor(form, name)) {
            SetXFARawValue(
                *field.getXFANode(), XQStringFromFormString(FormString::fromText(value.handle())));
            // Done after each value, as totals may depend on the field just set.
            RecalculateReturnedForm(form, field);
        }
    return !values.empty();
}

}

TempFilePath CalculateByOwnTemplate(PDDoc dataSet, PDDoc answer, ReturnedTotals& totals)
{
    const xqDocument xdp = ParseStoredXDP(PDModel.getCosDoc(dataSet));
    const xqElementImpl* const own = findTemplate(xdp);
    // A cheap test before anything is copied: a template whose text lacks this word has no
    // calculations to repeat.
    if (!own || textOf(*xdp, own).find("calculate") == std::string::npos)
        return {};
    const CAS::Text name = GetFileName(GetPathOfDocument(answer));
    TempFilePath copy, calculated;
    // The template is exchanged in this copy, so the answer stays as it was sent.
    if (const std::int32_t error = copy.saveDoc(answer, name))
        raiseHostError(error);
    const FormFile form{copy.path()};
    const bool hasOwnScripts = putTemplate(*own, form.get()) == scriptsIn(*xdp, *own);
    LiftSignatureLocks(form.get()); // the answer itself is stored where it is signed
    LoadWithOldTotals(form.get());
    DataValues sent = CollectDataValues(answer);
    if (hasOwnScripts) {
        for (auto& [own, total] : compareTotals(form.get(), sent)) {
            // The new total takes the place of the sent one, so that the second comparison tells
            // only what the author's values change. If 90 became 100 here and they make it 120,
            // the field is reported there with 100. `own` is moved last because its field name is
            // needed until then.
            sent.at(own.field).text = total;
            totals.values.emplace(own.field, std::move(total));
            totals.replaced.push_back(std::move(own));
        }
        // Saved before takeAuthorValues changes the form, so the file has the new totals but not
        // the author's values.
        if (!totals.values.empty())
            if (const std::int32_t error = calculated.saveDoc(form.get(), name))
                raiseHostError(error);
    }
    // takeAuthorValues stands first so that it runs in either case. With other scripts, differing
    // totals go only into this list, and the returned path stays empty.
    if (takeAuthorValues(form.get(), answer) || !hasOwnScripts)
        for (auto& [own, total] : compareTotals(form.get(), sent))
            totals.ofOtherVersion.push_back(std::move(own));
    return calculated;
}
