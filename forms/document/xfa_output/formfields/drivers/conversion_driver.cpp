/*
 * Makes an ordinary PDF form out of what AFDriver writes. The form's "docReady" event runs before
 * anything is drawn, and each group of radio buttons gets numbered states when it ends. Once the
 * pass is over, the XFA data go, the fields are flattened and the author's PDF entries are put
 * into the catalog. Entries for single fields and groups are put in along the way, through
 * widgetCreated().
 */
#include "forms/document/xfa_output/formfields/drivers/conversion_driver.h"

#include "forms/document/xfa_output/pdf/entries/document_entries.h"
#include "forms/fields/kinds/check_box/check_box_base.h"
#include "forms/fields/kinds/check_box/state_names.h"
#include "forms/fields/tree/doc_script_state.h"
#include "forms/fields/tree/field_tree.h"
#include "forms/host/resources/ui_language.h"
#include "forms/util/pdf/pdf_objects.h"
#include "forms/xfa/dom/host/host_pseudo_model.h"
#include "forms/xfa/dom/model/app_model.h"
#include "forms/xfa/form/model/form_model.h"
#include "forms/xfa/template/pdf/pdf_injection.h"
#include "pellumo/api/pd_model.h"

namespace {

void renameKey(CosObj dictionary, Atom from, Atom to)
{
    // A missing dictionary or key is no error: a button needn't have appearances for all the
    // states of the mouse.
    if (!IsDict(dictionary) || !Cos.dictHasKey(dictionary, from))
        return;
    Cos.putDictEntry(dictionary, to, Cos.getDictEntry(dictionary, from));
    Cos.removeDictEntry(dictionary, from);
}

void renameValue(CosObj dictionary, Atom key, Atom from, Atom to)
{
    // Only a name that equals the old one is replaced, so a button that is `Off` stays so.
    if (const auto value = GetDictValueOfType(dictionary, key, CosKind::name);
        value && Cos.getNameAtom(*value) == from)
        Cos.putDictEntry(dictionary, key, Cos.newName(Cos.getObjectDoc(dictionary), false, to));
}

// Each button's state gets the number of its widget, and what it exports goes into `Opt`.
void numberStates(CChkBxBasedField& field)
{
    const CosObj dictionary = field.getDict();
    const CosDoc document = Cos.getObjectDoc(dictionary);
    const auto count = static_cast<std::int32_t>(field.getWidgetCount());
    const CosObj options = Cos.newArray(document, false, count);
    const CosObj value = Cos.getDictEntry(dictionary, "V"_atom);
    // A value that isn't a name counts as no choice.
    const Atom chosen
        = Cos.getObjectType(value) == CosKind::name ? Cos.getNameAtom(value) : Atom::none;
    for (std::int32_t i = 0; i < count; ++i) {
        CChkBxBasedWidget& button = *field.getButton(static_cast<std::uint32_t>(i));
        // With the states "red", "green" and "blue" and "green" chosen, the second button gets the
        // atom for index 1, in its appearances and in `V`. What it exports stands at index 1 of
        // `Opt`.
        const Atom state = button.getOnState(), number = StateAtomForIndex(i);
        // Comes before the check for appearances: a button without them still fills its place, and
        // the indexes in `Opt` keep matching the widgets.
        Cos.putArrayItem(options, i, NewStringObject(document, button.getExportValue().bytes()));
        const CosObj appearances = Cos.getDictEntry(button.getAnnotDict(), "AP"_atom);
        if (!IsDict(appearances))
            continue;
        // The normal, rollover and down appearances name the state each for itself, and have to
        // agree with `AS`.
        for (const Atom key : {"N"_atom, "R"_atom, "D"_atom})
            renameKey(Cos.getDictEntry(appearances, key), state, number);
        renameValue(button.getAnnotDict(), "AS"_atom, state, number);
        if (state == chosen)
            Cos.putDictEntry(dictionary, "V"_atom, Cos.newName(document, false, number));
    }
    Cos.putDictEntry(dictionary, "Opt"_atom, options);
}

}

void FCDriver::newPdfDocument()
{
    // Sets the document or raises an error, so the version below is written only when there is
    // one. Minor version 7 stands for PDF 1.7.
    AFDriver::newPdfDocument();
    PDModel.setDocMinorVersion(getPdfDocument(), 7);
    writeExtensionLevel();
}

void FCDriver::beginRenderPass()
{
    AFDriver::beginRenderPass();
    // Without a form model no event is fired, and the pass goes on.
    if (XFAFormModelImpl* form = GetXFAFormModel(getAppModel()))
        form->executeEvent("docReady"_xq, form->getHost());
}

bool FCDriver::endRenderPass()
{
    // The result is kept and returned at the end; the steps below are taken even when it is false.
    const bool result = AFDriver::endRenderPass();
    const CosDoc document = getCosDocument();
    if (const CosObj form = GetFormDict(document); IsDict(form)) {
        Cos.removeDictEntry(form, "XFA"_atom);
        ReleaseCalcOrder(getPdfDocument());
        // The calculation order is released before the array is flattened, and the field objects
        // are forgotten after it, as they were made from the fields as they stood before.
        if (const CosObj fields = Cos.getDictEntry(form, "Fields"_atom); IsArray(fields))
            FlattenFieldArray(fields);
        ForgetAllFields(getPdfDocument());
    }
    XFAFormModelImpl* model = GetXFAFormModel(getAppModel());
    // The entries of the root go into the catalog after the form dictionary is done, so they are
    // the last word on it.
    if (XFANodeImpl* root = model ? model->getFormRoot() : nullptr)
        InjectPdfEntries(*root, Cos.getDocRoot(document));
    WriteXMPMetadata(*this);
    return result;
}

void FCDriver::endExclGroup(XFALayoutNodeImpl& node, const xqMeasurePoint& origin)
{
    AFDriver::endExclGroup(node, origin);
    // Looked up after the base class has ended the group. A group without a field needs nothing
    // more.
    CPDField* field = findField(*node.getFormNode());
    if (!field)
        return;
    // What the author has set for the group goes into the dictionary of the field, as the group
    // has no single annotation.
    widgetCreated(*node.getFormNode(), field->getDict());
    auto* buttons = dynamic_cast<CChkBxBasedField*>(field);
    // A field that has `Opt` keeps its states, so none is numbered twice. With Japanese as the
    // language of the interface or of the host's scripts, the states keep their names too.
    if (buttons && IsNull(buttons->getOpt()) && !IsUILanguageJapanese() && !IsHostScriptJapanese())
        numberStates(*buttons);
}

void FCDriver::finishExclGroup(XFALayoutNodeImpl& node)
{
    // Without interactive fields, widgets count only in tagged output for target versions up to
    // 160, and not for content of the page area: 160 passes, 170 doesn't.
    const bool hasWidgets
        = isInteractive || (tags.isOn && getTargetVersion() <= 160 && !node.isPageAreaContent());
    if (CPDField* field = hasWidgets ? findField(*node.getFormNode()) : nullptr)
        updateFieldAppearances(*field);
}

void FCDriver::widgetCreated(XFANodeImpl& formNode, CosObj annotation)
{
    InjectPdfEntries(formNode, annotation);
}
