/*
 * Tells the person what won't be readable on paper or in the saved file: texts that don't fit,
 * signs without a font, labels that are cut and barcodes that can't hold their value.
 * TellOfCutTexts gathers each kind from the XFA form if there is one, or else mostly from the
 * widgets of the field tree. Before a message appears, the finds pass through the set cutTexts in
 * the state of the view, so that each is told once. The kinds share this set and are told apart by
 * how their keys begin.
 */
#include "forms/document/xfa_form/above/cut_texts.h"

#include "forms/document/xfa_form/document_context.h"
#include "forms/document/xfa_form/loading/form_loading.h"
#include "forms/document/xfa_form/mirror/value_list.h"
#include "forms/document/xfa_form/rendering/paper_pages.h"
#include "forms/document/xfa_form/rendering/xfa_cut_texts.h"
#include "forms/engine/base/unicode.h"
#include "forms/fields/actions/trigger_actions.h"
#include "forms/fields/appearance/fonts/document/font_services.h"
#include "forms/fields/appearance/fonts/document/pelu_font_service.h"
#include "forms/fields/appearance/inherited_entries.h"
#include "forms/fields/appearance/text/glyph_texts.h"
#include "forms/fields/base/field.h"
#include "forms/fields/kinds/barcode/barcode_field.h"
#include "forms/fields/support/told_value.h"
#include "forms/fields/support/view_doc_state.h"
#include "forms/fields/tree/field_tree.h"
#include "forms/host/resources/ui_strings.h"
#include "forms/host/tables/atoms.h"
#include "forms/util/pdf/pdf_objects.h"
#include "forms/util/screen/alerts.h"
#include "forms/util/screen/name_notes.h"
#include "forms/util/strings/engine_strings.h"
#include "forms/xfa/template/queries/known_name.h"
#include "pellumo/api/form_flags.h"
#include "pellumo/api/pd_model.h"

#include <algorithm>
#include <iterator>
#include <set>
#include <string>
#include <utility>
#include <vector>

#include <unicode/uchar.h>

namespace {

bool isSeen(const CWidget& widget, TextsOn target)
{
    const std::uint32_t flags = widget.getAnnotFlags();
    // A hidden widget is out for both. One that is merely not for printing still counts for the
    // file.
    return !(flags & annotHidden) && (target == TextsOn::file || (flags & annotPrint));
}

// What the file has brought, nobody has measured yet. A format script isn't run for that, and what
// the form begins with has always been like that.
bool mayBeCutInFile(CPDField& field)
{
    const bool hasText = field.getType() == "Tx"_atom || field.getType() == "ComboBox"_atom
        || field.getType() == "ListBox"_atom;
    // A field whose value equals its default, such as /V (a) with /DV (a), isn't measured.
    return hasText && !(field.getFlags() & flagReadOnly)
        && !PDModel.isActionValid(GetTriggerAction(field.getDict(), "F"_atom, true))
        && !CosObjectsEquivalent(GetInheritedEntry(field.getDict(), "V"_atom), field.getDVKey());
}

std::vector<XFAOwnValue> findCutInPlainForm(PDDoc document, TextsOn target)
{
    std::vector<XFAOwnValue> cut;
    CPDFieldTree* const tree = GetAllFields(document, true);
    for (std::uint32_t i = 0; tree && i < tree->getTerminalFieldCount(); ++i) {
        CPDField& field = *tree->getTerminalField(i);
        // For the file, only cuts noted earlier count. For paper, fields that may have come cut
        // with the file are measured as well.
        const bool isMeasured = target == TextsOn::paper && mayBeCutInFile(field);
        bool isCutAnywhere = false;
        field.forEachWidget([&](CWidget& widget) {
            // One seen widget with a cut is enough, even if another shows the whole text.
            // Measuring is done only where no cut is noted yet.
            isCutAnywhere |= isSeen(widget, target)
                && (widget.wasTextCut() || (isMeasured && widget.isTextCut()));
        });
        // The message quotes the value, so password fields are left out.
        if (isCutAnywhere && !(field.getType() == "Tx"_atom && field.getFlags() & flagPassword))
            cut.push_back({field.getFullName().toText(), GetToldValue(field)});
    }
    return cut;
}

void tellOnce(PDDoc document, std::vector<XFAOwnValue> cut)
{
    // Needs a document that has a view; both callers check this first.
    std::set<std::string>& told = GetViewDocState(PeluView.findViewDoc(document)).cutTexts;
    std::erase_if(cut, [&](const XFAOwnValue& each) {
        // Keyed by the path, or by the field name where there is no path, but not by the value: a
        // field that is cut again with another text isn't told a second time. Insertion fails for
        // known keys, which also removes repeats within the list.
        return !told.insert((each.path.isEmpty() ? each.field : each.path).utf8()).second;
    });
    TellXFAValues(document, cut, "$$$/Dialogs/Print/CutTexts");
}

// Who posts the paper counts on them.
void tellOfEmptyBarcodes(PDDoc document, std::vector<CAS::Text> names, std::set<std::string>& told)
{
    // The two bars keep a barcode apart from a field of the same name whose text was cut.
    std::erase_if(
        names, [&](const CAS::Text& name) { return !told.insert("||" + name.utf8()).second; });
    if (names.empty())
        return;
    CAS::Text message = MakeUIStringTextByKey("$$$/Dialogs/Print/EmptyBarcodes");
    message.replaceCString("%1",
        CAS::Text::fromUTF8(ListInSentence(
            names.size(), 20, [&](std::size_t i) { return '"' + names[i].utf8() + '"'; })));
    ShowNoteText(PeluView.findViewDoc(document), message);
}

std::vector<CAS::Text> findEmptyBarcodes(PDDoc document, TextsOn target)
{
    std::vector<CAS::Text> names;
    CPDFieldTree* const tree = GetAllFields(document, true);
    for (std::uint32_t i = 0; tree && i < tree->getTerminalFieldCount(); ++i) {
        CPDField& field = *tree->getTerminalField(i);
        if (field.getType() != "Barcode"_atom)
            continue;
        const FormString value = field.getValueKey(FormString::pdfText);
        bool isEmpty = false;
        field.forEachWidget([&](CWidget& widget) {
            auto* const barcode = dynamic_cast<CBarcodeWidget*>(&widget);
            // A field without a value isn't named: only a value that at least one seen widget
            // can't encode makes the barcode count as empty.
            isEmpty |= barcode && isSeen(widget, target) && !value.isEmpty()
                && !barcode->getEncodingError(value).isEmpty();
        });
        if (isEmpty)
            names.push_back(field.getFullName().toText());
    }
    return names;
}

CAS::Text nameOf(CPDField& field)
{
    const XFANode node = field.getXFANode(true);
    return node ? NewASTextFromXQString(GetXFAKnownName(node)) : field.getFullName().toText();
}

// Signs that no font here has: "yes" and "no" may be the same dot on the pages.
std::vector<XFAOwnValue> findUnshownSigns(PDDoc document, piDocumentContext* form, TextsOn target)
{
    std::vector<XFAOwnValue> found;
    PeluFontService& fonts = GetFontServiceForDocument(document, form);
    // Collects the signs of one text and adds an entry if there are any. The entry carries the
    // signs in place of the value.
    const auto look = [&](const CAS::Text& name, const CAS::Text& value) {
        constexpr std::size_t mostSigns = 100; // that anybody reads
        std::u32string signs;
        const xqString text(value.utf8());
        // The limit counts different signs, not characters read, so a long text is read to its end
        // unless 100 have been found.
        for (std::size_t at = 0; at < text.length() && signs.size() < mostSigns;) {
            const char32_t character = text.nextCodePoint(at);
            constexpr char32_t firstSign = 0x2000; // before them are the letters of most languages
            // The euro sign, U+20AC, is looked up in the fonts; "é", U+00E9, lies below the limit
            // and is passed over. The search in signs comes last and keeps each sign to one
            // mention.
            if (character >= firstSign && !IsInvisibleCharacter(character)
                && u_isgraph(static_cast<UChar32>(character)) && !fonts.hasFontFor(character)
                && signs.find(character) == signs.npos)
                signs += character;
        }
        if (!signs.empty())
            found.push_back({name, CAS::Text::fromUTF8(UCS4ToUTF8(signs))});
    };
    // A form that is laid out anew is asked for its own texts. The field tree is then left alone,
    // or the same text could be looked at twice.
    const bool isLive = form && form->needsDynamicRender(true);
    if (isLive)
        VisitXFATextsOnPaper(*form, look);
    CPDFieldTree* const tree = isLive ? nullptr : GetAllFields(document, true);
    for (std::uint32_t i = 0; tree && i < tree->getTerminalFieldCount(); ++i) {
        CPDField& field = *tree->getTerminalField(i);
        bool isShown = false; // and drawn here: another program may have the fonts
        field.forEachWidget(
            [&](CWidget& widget) { isShown |= isSeen(widget, target) && widget.wasDrawn(); });
        const bool hasText = field.getType() == "Tx"_atom || field.getType() == "ComboBox"_atom
            || field.getType() == "ListBox"_atom;
        if (isShown && hasText
            && !(field.getType() == "Tx"_atom && field.getFlags() & flagPassword))
            look(nameOf(field), GetToldValue(field));
    }
    return found;
}

void tellOfUnshownSigns(PDDoc document, std::vector<XFAOwnValue> found, std::set<std::string>& told)
{
    std::erase_if(found, [&](const XFAOwnValue& each) {
        // The signs are part of the key: if the same field later holds another sign without a
        // font, it is told again.
        return !told.insert("|" + each.field.utf8() + '|' + each.value.utf8()).second;
    });
    TellXFAValues(document, found, "$$$/Dialogs/Print/UnshownSigns");
}

void tellOfCutLabels(ViewDoc view, std::vector<CAS::Text> cut, std::set<std::string>& told)
{
    // The key is the full label, not the shortened one below, so two long labels with the same
    // beginning are both told.
    std::erase_if(
        cut, [&](const CAS::Text& text) { return !told.insert('"' + text.utf8()).second; });
    if (cut.empty())
        return;
    CAS::Text message = MakeUIStringTextByKey("$$$/Dialogs/Print/CutLabels");
    message.replaceCString(
        "%1", CAS::Text::fromUTF8(ListInSentence(cut.size(), 20, [&](std::size_t i) {
            constexpr std::size_t longest = 60;
            xqString text(cut[i].utf8());
            // A label of 75 characters keeps its first 60, and "..." takes the place of the other
            // 15.
            if (const std::size_t length = text.countCodePoints(); length > longest)
                text.replaceCodePoints("...", longest, length - longest);
            // The pair has to go first, or it would leave two blanks instead of one.
            for (const char* lineEnd : {"\r\n", "\r", "\n"})
                text.replaceAll(lineEnd, " ");
            return '"' + std::string(text.view()) + '"';
        })));
    ShowNoteText(view, message);
}

}

void TellOfCutTexts(PDDoc document, TextsOn target)
{
    const ViewDoc view = document ? PeluView.findViewDoc(document) : nullptr;
    piDocumentContext* const form = FindDocumentContext(document);
    // Without a view there is nowhere to show a message and no set to remember it in. An XFA form
    // that isn't watched is left alone altogether.
    if (!view || (form && !form->loading().isWatched))
        return;
    std::vector<XFAOwnValue> cut
        = form ? FindXFATextsCutByLayout(*form) : findCutInPlainForm(document, target);
    // Cuts in the existing pages matter for the file in any case, but for paper only if those
    // pages are the ones printed.
    if (form && (target == TextsOn::file || !IsXFAPrintedAnew(*form)))
        std::ranges::move(FindXFATextsCutByPages(*form), std::back_inserter(cut));
    tellOnce(document, std::move(cut));
    tellOfUnshownSigns(
        document, findUnshownSigns(document, form, target), GetViewDocState(view).cutTexts);
    // Labels are looked at in XFA forms only.
    if (form)
        tellOfCutLabels(view, FindXFALabelsCutByLayout(*form), GetViewDocState(view).cutTexts);
    tellOfEmptyBarcodes(document,
        form ? FindXFABarcodesWithoutRoom(*form) : findEmptyBarcodes(document, target),
        GetViewDocState(view).cutTexts);
}

void TellOfCutTextsOfOthers(PDDoc document, PDDoc copy)
{
    // The fields are those of the copy, but messages and memory belong to the view of the
    // document. With TextsOn::file nothing is measured: only cuts noted in the copy's widgets are
    // found.
    if (PeluView.findViewDoc(document))
        tellOnce(document, findCutInPlainForm(copy, TextsOn::file));
}
