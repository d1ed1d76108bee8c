/*
 * Gathers the JavaScript of a form, either as FormScripts, by which two files can be compared, or
 * as one text to look through. ReadFormScripts takes a digest of the template from a form in XFA,
 * and the field, document and opening scripts from any other. What programs alter when they save,
 * such as line ends, indentation and blanks between elements, is evened out before the comparison.
 * JoinScripts puts the scripts of fields, their widgets and the document one after another.
 */
#include "forms/document/formdata/form_scripts.h"

#include "forms/document/xfa_form/packets/stored_form.h"
#include "forms/engine/base/io/memory_stream.h"
#include "forms/engine/xml/child_elements.h"
#include "forms/engine/xml/io/xml_writer.h"
#include "forms/fields/above/xfa_form.h"
#include "forms/fields/actions/javascript_actions.h"
#include "forms/fields/actions/trigger_actions.h"
#include "forms/fields/base/field.h"
#include "forms/fields/tree/field_tree.h"
#include "forms/host/tables/atoms.h"
#include "forms/host/tables/host_callback.h"
#include "forms/util/values/md5.h"
#include "pellumo/api/cos.h"
#include "pellumo/api/pd_model.h"

#include <algorithm>
#include <array>
#include <string_view>
#include <unicode/uchar.h>

namespace {

// Programs have their own line ends and indentation. A line end itself may count, as behind a
// comment, and so may a blank.
std::u16string withoutLayout(std::u16string_view script)
{
    // A run of white space becomes a single line end if it holds one, and otherwise a single
    // blank. It is written only when something follows, so the start and the end of the script
    // lose theirs: "a \r\n  b" becomes "a\nb", and "a \t b" becomes "a b".
    std::u16string text;
    char16_t gap = 0;
    for (const char16_t unit : script) {
        if (unit == u'\n' || unit == u'\r')
            gap = u'\n';
        else if (u_isUWhiteSpace(unit))
            gap = gap ? gap : u' ';
        else {
            if (gap && !text.empty())
                text += gap;
            gap = 0;
            text += unit;
        }
    }
    return text;
}

std::u16string textOf(PDAction action)
{
    // A missing or invalid action gives an empty text, which is how a field without scripts is
    // recognised below.
    return PDModel.isActionValid(action) ? withoutLayout(GetJavaScriptText(action).units())
                                         : std::u16string{};
}

void readFieldScripts(PDDoc form, FormScripts& scripts)
{
    if (CPDFieldTree* const fields = GetAllFields(form, true))
        fields->forEachField(true, [&](CPDField* field) {
            FormScripts::OfField own;
            // The place in the array tells the trigger: calculate, format, keystroke, validate.
            // Changing the order would change what is compared with what.
            std::ranges::transform(
                std::array{"C"_atom, "F"_atom, "K"_atom, "V"_atom}, own.begin(), [&](Atom trigger) {
                    return textOf(GetTriggerAction(field->getDict(), trigger, false));
                });
            // Fields without any of the four scripts are left out, so two forms that differ just
            // in such fields count as the same.
            if (own != FormScripts::OfField{})
                scripts.ofFields.emplace(field->getFullName().units(), std::move(own));
            return true;
        });
}

void readDocumentScripts(PDDoc form, FormScripts& scripts)
{
    const PDNameTree tree = PDModel.getNameTree(form, "JavaScript"_atom);
    // The lambda is a template argument and can capture nothing, so the scripts reach it through
    // the pointer passed behind it.
    if (PDModel.isNameTreeValid(tree))
        PDModel.enumerateNameTree(tree, hostCallback<[](CosObj name, CosObj script, void* all) {
            static_cast<FormScripts*>(all)->ofDocument.emplace(
                CAS::Text::fromCosObject(name).units(), textOf(PDModel.actionFromCosObj(script)));
            return true;
        }>(),
            &scripts);
    const CosObj catalog = Cos.getDocRoot(PDModel.getCosDoc(form));
    scripts.atOpening
        = textOf(PDModel.actionFromCosObj(Cos.getDictEntry(catalog, "OpenAction"_atom)));
}

// Programs that save a form leave out the lines between its elements, or write them anew.
std::string withoutBlankTexts(std::string_view xml)
{
    std::string text;
    for (std::size_t at = 0; at < xml.size();) {
        // Copies up to and including the next '>', or the rest if there is none. The blanks behind
        // it are skipped only when a '<' or the end follows, since otherwise they belong to a
        // text: "<a>\n <b> x</b>" becomes "<a><b> x</b>".
        const std::size_t end = std::min(xml.find('>', at), xml.size() - 1) + 1;
        text.append(xml.substr(at, end - at));
        const std::size_t next = std::min(xml.find_first_not_of(" \t\r\n", end), xml.size());
        at = next == xml.size() || xml[next] == '<' ? next : end;
    }
    return text;
}

std::string digestTemplate(PDDoc form)
{
    const xqDocument xdp = ParseStoredXDP(PDModel.getCosDoc(form));
    xqElementImpl* const root = xdp ? xdp->getDocumentElement() : nullptr;
    xqElementImpl* const content = FirstChildElementNamed(root, "template"_xa);
    // Forms without a template get the empty digest and so compare as equal in this part.
    if (!content)
        return {};
    xqMemoryStreamFile text;
    // Saves the template element alone, so that the other packets, such as the data, do not count.
    // Compact format and no declaration keep the layout of the file out of the digest.
    SaveXML(*xdp, text, content,
        {.format = xqXMLSaveOptions::Format::compact, .hasDeclaration = false});
    const MD5Digest digest = ComputeMD5(withoutBlankTexts(text.getData()));
    // These are the raw bytes of the digest, not readable text.
    return {digest.begin(), digest.end()};
}

void addActions(CosObj dictionary, int first, int last, bool isWidget, std::string& scripts)
{
    for (int i = first; i <= last; ++i)
        if (const PDAction action = GetTriggerAction(dictionary, TriggerAtom(i), isWidget);
            PDModel.isActionValid(action))
            WalkActionChain(action, [&](PDAction each) {
                // The line end keeps the last word of one script from running into the first of
                // the next.
                scripts += GetJavaScriptText(each).utf8() + '\n';
                return true;
            });
}

}

FormScripts ReadFormScripts(PDDoc form)
{
    FormScripts scripts;
    // The two kinds exclude one another: for XFA the digest alone is filled and the maps stay
    // empty, for other forms the digest stays empty.
    if (HasXFAForm(form)) {
        scripts.xfaTemplate = digestTemplate(form);
    } else {
        readFieldScripts(form, scripts);
        readDocumentScripts(form, scripts);
    }
    return scripts;
}

std::string JoinScripts(CPDField& field)
{
    std::string scripts;
    // The scripts of the field come first, then those of its widgets, whose mouse and similar
    // triggers lie in the dictionary of the annotation.
    addActions(field.getDict(), firstFieldTrigger, lastFieldTrigger, false, scripts);
    field.forEachWidget([&](CWidget& widget) {
        addActions(widget.getAnnotDict(), triggerMouseUp, lastWidgetTrigger, true, scripts);
    });
    return scripts;
}

std::string JoinScripts(PDDoc form)
{
    std::string scripts;
    if (CPDFieldTree* const fields = GetAllFields(form, true))
        fields->forEachField(true, [&](CPDField* field) {
            scripts += JoinScripts(*field);
            return true;
        });
    FormScripts ofDocument;
    readDocumentScripts(form, ofDocument);
    // Goes by the names of the scripts, as the map sorts them, and not by their order in the file.
    // Their layout has already been evened out, unlike that of the field scripts above.
    for (const auto& [name, script] : ofDocument.ofDocument) {
        CAS::Text text;
        text.setFromUnicode(script);
        scripts += text.utf8() + '\n';
    }
    return scripts;
}
