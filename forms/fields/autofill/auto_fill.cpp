// Each open document has one form of the engine.

#include "forms/fields/autofill/auto_fill.h"

#include "forms/fields/above/xfa_form.h"
#include "forms/fields/appearance/fonts/default_resources.h"
#include "forms/fields/appearance/text/text_measuring.h"
#include "forms/fields/autofill/engine/interface.h"
#include "forms/fields/base/text_attributes.h"
#include "forms/fields/base/widget.h"
#include "forms/fields/kinds/text/numeric_input_filter.h"
#include "forms/fields/kinds/text/text_field.h"
#include "forms/fields/support/doc_flags_guard.h"
#include "forms/fields/tree/field_tree.h"
#include "forms/host/files/path.h"
#include "forms/host/preferences/forms_preferences.h"
#include "forms/host/tables/atoms.h"
#include "forms/host/tables/host_callback.h"
#include "forms/host/tables/host_calls.h"
#include "forms/util/strings/engine_strings.h"
#include "forms/xfa/dom/model/app_model.h"
#include "forms/xfa/dom/queries/node_paths.h"
#include "forms/xfa/layout/traversal/traversal_service.h"
#include "forms/xfa/template/fields/field.h"
#include "forms/xfa/template/fields/typed_values.h"
#include "forms/xfa/template/queries/readable_letters.h"
#include "pellumo/api/core_tool.h"
#include "pellumo/api/cos.h"
#include "pellumo/api/notifications.h"
#include "pellumo/api/pd_model.h"
#include "pellumo/api/pelu_support.h"
#include "pellumo/api/pelu_view.h"
#include "pellumo/api/pelu_view_user_interface.h"

#include <algorithm>
#include <cmath>
#include <unicode/uchar.h>
#include <unicode/unistr.h>

namespace {

constexpr std::uint64_t memoryBudget = 5'000'000;

// What is known of one open document. PrimeAutoFillForPageView creates it, and
// EndAutoFillForDocument takes it out of the map and gives the engine's form back.
struct CAutoFillDocState {
    // Zero until the engine has opened a form, which is how PrimeAutoFillForPageView knows that it
    // still has to.
    AFFormHandle form = 0;
    // A page is entered here before its fields are added, so it is gone through once. Fields
    // missed then are added when suggestions are asked for.
    std::set<std::int32_t> primedPages;
    bool recorded = false; // merely looking at a document teaches nothing
    bool hasGoneValues = false; // perhaps, until somebody asks for suggestions
    std::map<std::string, std::string> names; // by the keys of the document's fields
    std::map<std::string, std::set<std::string>> entered; // by the person, with the same keys
};

// Set at the first call of InitAutoFill and not reset, so loading and registering happen once.
bool isStarted = false;
bool needsSaving = false; // asking whether there are entries must not make the files
bool usesHierarchicalNames = false;
std::map<ViewDoc, CAutoFillDocState> states;

// The pointer stays good while other documents come and go, as a map doesn't move its entries, but
// not beyond EndAutoFillForDocument for this view.
CAutoFillDocState* findState(ViewDoc view)
{
    const auto found = states.find(view);
    return found == states.end() ? nullptr : &found->second;
}

CAutoFillDocState* findOrPrimeState(ViewDoc view)
{
    // Priming returns nothing and may create no state, for instance when the preference is off.
    // Hence the second search, whose result can still be null.
    if (!findState(view))
        PrimeAutoFillForPageView(PeluView.getPageView(view));
    return findState(view);
}

bool recordsEntries(PDDoc document)
{
    // Both preferences have to be on: the first is asked for this document, the second in general.
    return GetFormsBoolPreference(FormsPreference::InlineAutoComplete, document)
        && GetFormsBoolPreference(FormsPreference::RecordNewEntries);
}

// Who switches it off while a form is open doesn't want to find in the file what he typed before.
bool mayLearnFrom(ViewDoc view)
{
    // Remains false if the host call is cut short, and then nothing is learned.
    bool isOn = false;
    tryHost([&] { isOn = recordsEntries(PeluView.getPDFDocument(view)); });
    return isOn;
}

std::string storedFormOf(const CAS::Text& value)
{
    // A value that may not be stored is replaced by the marker here, so the text itself doesn't
    // reach the engine.
    return IsAutoFillStorableValue(value) ? value.utf8() : std::string{AUTOFILL_NO_VALUE};
}

std::string keyOf(XFAFieldImpl& field)
{
    // The SOM expression serves as the key because findLiveField can resolve it to the field again
    // later.
    return NewASTextFromXQString(field.getSOMExpression()).utf8();
}

// Written as a person would type it here. What the form keeps tells numbers and dates.
std::string storedValueOf(XFAFieldImpl& field)
{
    // Whether the value may be stored is judged by the raw value, but what gets stored is the edit
    // value. When the raw value is refused, storedFormOf supplies the marker.
    const CAS::Text raw = NewASTextFromXQString(field.getRawValueText());
    return IsAutoFillStorableValue(raw) ? NewASTextFromXQString(field.getEditValue()).utf8()
                                        : storedFormOf(raw);
}

std::string storedValueOf(CPDField& field)
{
    // Where an XFA field stands behind this one, its value counts, so both kinds of field store
    // the same text.
    if (XFAFieldImpl* const mirrored = AsXFAField(field.getXFANode(true)))
        return storedValueOf(*mirrored);
    return storedFormOf(GetPlainValueText(field, FormString::utf16).toText());
}

// Forms write an entry in capitals, or put marks into it.
icu::UnicodeString lettersOf(std::string_view text)
{
    // Reduces a text to its case-folded letters and digits for comparison: "AB-12" and "ab 12"
    // both become "ab12".
    const icu::UnicodeString folded
        = icu::UnicodeString::fromUTF8(icu::StringPiece{text.data(), static_cast<int>(text.size())})
              .foldCase();
    icu::UnicodeString letters;
    // Steps by whole code points, so that a character made of a surrogate pair is tested and
    // copied in one piece.
    for (std::int32_t i = 0; i < folded.length(); i = folded.moveIndex32(i, 1))
        if (u_isalnum(folded.char32At(i)))
            letters.append(folded.char32At(i));
    return letters;
}

// A stranger's form may bring an account number, or have a script write it where nobody looks. It
// is never offered in other forms: only what the person has entered in that field is.
std::string taughtValue(const CAutoFillDocState& state, const std::string& key, std::string held)
{
    const auto entered = state.entered.find(key);
    // An empty value passes, as does one entered under this key, either exactly or with the same
    // letters and digits. If "ab-12" was typed and the form made it "AB12", the latter is taught,
    // in the form's spelling. With nothing entered for the key, a value that isn't empty becomes
    // the marker.
    const bool isOwn = held.empty()
        || (entered != state.entered.end()
            && (entered->second.contains(held)
                || std::ranges::any_of(entered->second,
                    [&](const std::string& text) { return lettersOf(text) == lettersOf(held); })));
    return isOwn ? std::move(held) : std::string{AUTOFILL_NO_VALUE};
}

// Adding fields

void AddTextFieldToAutoFill(CAutoFillDocState& state, PDDoc document, CPDField& field)
{
    const std::string key = GetAutoFillFieldKey(field).utf8();
    // Stays empty for a field that doesn't qualify or while recording is off; the field is then
    // added without a value.
    std::string value;
    if (IsAutoFillTextField(&field) && recordsEntries(document))
        value = taughtValue(state, key, storedValueOf(field));
    // Keeps a name that is already there. findField needs it to get from the key back to the
    // field.
    state.names.try_emplace(key, field.getFullName().toText().utf8());
    // Too long a value isn't kept, but its field is there, or it would be added at each key.
    if (value.empty() || AFAddField(state.form, key, value) == AF_FAILURE)
        AFAddField(state.form, key, std::nullopt);
}

void AddXFAFieldToAutoFill(const CAutoFillDocState& state, PDDoc document, XFAFieldImpl& field)
{
    // A field that may not tell its value is still added, with an empty one, so that the engine
    // knows its key. No name is noted, since the key itself leads back to an XFA field.
    const bool tellsValue = IsAutoFillXFAField(XFANode{&field}) && recordsEntries(document);
    const std::string key = keyOf(field);
    AFAddField(state.form, key, tellsValue ? taughtValue(state, key, storedValueOf(field)) : "");
}

bool takesTyping(const XFANode& field)
{
    // An explicit widget decides alone. Only with the default one does the kind of the value
    // count: numbers, text, and exData of the two types below.
    const XFATag widget = GetXFATag(XFANode{PeekXFAChoice(field, XFATag::ui)});
    if (widget != XFATag::defaultUi)
        return widget == XFATag::numericEdit || widget == XFATag::passwordEdit
            || widget == XFATag::textEdit;
    const XFANode content{PeekXFAChoice(field, XFATag::value)};
    const XFATag kind = GetXFATag(content);
    if (kind != XFATag::exData)
        return kind == XFATag::decimal || kind == XFATag::float_ || kind == XFATag::integer
            || kind == XFATag::text;
    // The comparison ignores case, and 0 means equal.
    const xqString type = content->getText(XFATag::contentType);
    return type.compareNoCase("text/html") == 0 || type.compareNoCase("text/plain") == 0;
}

void addXFAFieldsOfPage(
    const CAutoFillDocState& state, PDDoc document, XFAFormOfFields& form, std::int32_t page)
{
    XFALayoutNodeList order;
    try {
        XFATraversalService(form.getLayout()).computeTraversalOrder(order, page, true);
    } catch (const xqExFull&) {
        // The order is good as far as it got.
    }
    // Pieces that belong to no field, and fields that nobody types into, are passed over. After an
    // exception, this loop works on the part of the order found so far.
    for (const XFALayoutNode& piece : order)
        if (XFAFieldImpl* field = AsXFAField(piece->getFormNode()); field && takesTyping(field))
            AddXFAFieldToAutoFill(state, document, *field);
}

void addTextFieldsOfPage(
    CAutoFillDocState& state, PDDoc document, PageView pageView, std::int32_t page)
{
    PDAnnot* lent = nullptr;
    const std::int32_t count = PeluViewUserInterface.getPageAnnots(pageView, page, &lent);
    // The host's list is copied and freed before any field is touched, so an exception further
    // down can't leak it.
    const std::vector<PDAnnot> annotations{lent, lent + count};
    PeluSupport.freeMemory(lent);
    for (const PDAnnot annotation : annotations)
        if (PDModel.getAnnotType(annotation) == "Widget"_atom)
            if (auto* field = dynamic_cast<CTextField*>(GetFieldFromAnnot(annotation)))
                AddTextFieldToAutoFill(state, document, *field);
}

// Suggesting

template <class AddField, class Fits>
std::vector<CAS::Text> suggest(const CAutoFillDocState& state, const std::string& key,
    std::size_t atMost, double minimumWeight, const CAS::Text& start, AddField addField, Fits fits)
{
    // Makes up for a field that was not added with its page. If the engine can't answer, nothing
    // is added.
    if (bool isAdded = false; AFHasField(state.form, key, isAdded) == AF_OK && !isAdded)
        addField();
    std::vector<AFSuggestion> suggestions;
    // The limit applies before the filter below, so fewer than atMost texts can come back even if
    // the engine has more. Their order is the engine's.
    AFGetSuggestions(state.form, key, atMost, suggestions, start.isEmpty() ? "" : start.utf8());
    std::vector<CAS::Text> texts;
    for (const AFSuggestion& suggestion : suggestions)
        if (CAS::Text text = CAS::Text::fromUTF8(suggestion.text);
            suggestion.weight >= minimumWeight && fits(text))
            texts.push_back(std::move(text));
    return texts;
}

bool isWithin(const CAS::Text& text, std::size_t length)
{
    // A length of 0 sets no limit. Otherwise units are counted, and a text of exactly that length
    // still fits.
    return length == 0 || text.units().size() <= length;
}

std::size_t findMaxChars(const XFANode& field) // 0 for any number
{
    // Accepts a null node. A negative maxChars is raised to 0 and so means no limit, like the
    // value of a field that isn't text.
    const XFANode content{field ? PeekXFAChoice(field, XFATag::value) : nullptr};
    return GetXFATag(content) == XFATag::text
        ? static_cast<std::size_t>(std::max(content->getInteger(XFATag::maxChars), 0))
        : 0;
}

// Fields for numbers are offered numbers alone, unless a picture says how theirs are written.
std::optional<NumericInputFilter> findNumericFilter(const XFANode& field)
{
    const XFANode content{field ? PeekXFAChoice(field, XFATag::value) : nullptr};
    const XFATag kind = GetXFATag(content);
    if ((kind != XFATag::decimal && kind != XFATag::float_ && kind != XFATag::integer)
        || !PeekXFAText(field, {XFATag::ui, XFATag::picture}).isEmpty())
        return std::nullopt;
    return NumericInputFilter(content, GetXFAPageLocale(static_cast<XFAFieldImpl&>(*field)));
}

PDFont findFont(CWidget& widget) // null when the form has none of that name
{
    PDFont font = nullptr;
    tryHost([&] {
        TextAttributes attributes;
        widget.getTextAttributes(attributes);
        // EndAutoFillForDocument takes docModified for abandoned entries, so looking up a font
        // must not leave that flag behind.
        const DocFlagsGuard unmodified{widget.getDocument()}; // the resources may have to be made
        const CosObj resources
            = GetZazoFormDefaultResources(Cos.getObjectDoc(widget.getAnnotDict()));
        font = PDModel.fontFromCosObj(LookupDRFont(resources, attributes.fontResource));
    });
    return font;
}

// At the size of the list's rows. What can't be measured fits.
bool fitsRect(const CAS::Text& text, PDFont font, const FixedRect& rect)
{
    // Zero is the width of a text without a font, or of one whose measuring was cut short, and
    // zero fits any rectangle.
    double width = 0;
    if (font)
        tryHost([&] {
            width = 12.0 * MeasureTextWidth(FormString::fromText(text.handle()), font, true);
        });
    // The sides are subtracted as doubles, which can't overflow, and the absolute value allows for
    // a rectangle whose sides are swapped.
    return width <= std::abs(static_cast<double>(rect.right) - rect.left);
}

}

void InitAutoFill()
{
    // The flag is set before the work, so a failed start isn't repeated.
    if (std::exchange(isStarted, true))
        return;
    constexpr std::int32_t ofUser = 0, dataFolder = 2;
    tryHost([] {
        if (CAS::Path path; path.fromHostFolder(ofUser, dataFolder, true) == 0) {
            const std::string folder = path.toPathString();
            AFLoad(folder + "/AutoFillDefaults.dat", folder + "/defaultHeuristics.dat", false);
            std::optional<std::string> first;
            AFFirstValue(first);
            needsSaving = first.has_value(); // it may be deleted
        }
    });
    AFSetMemoryLimit(memoryBudget);
    PeluView.registerNotification(HostNotification::willLoseSelection, extensionID,
        hostCallback<CloseAutoFillListOnSelectionEvent>(), nullptr);
    // Read once and applied to each form that PrimeAutoFillForPageView opens.
    usesHierarchicalNames = CoreTool.isBehaviorSwitchOn("3488892", false);
}

void TermAutoFill()
{
    // True once entries were found at the start or a document was primed; otherwise no files are
    // written.
    if (needsSaving)
        AFSave();
}

bool HasAutoFillEntries()
{
    InitAutoFill();
    std::optional<std::string> text;
    AFFirstValue(text);
    // An empty text is no entry. With "" and "Ann" stored, the first call gives "", and the second
    // goes on to "Ann".
    if (text && text->empty()) // which sorts first
        AFNextValue("", text);
    return text.has_value();
}

void PrimeAutoFillForPageView(PageView pageView)
{
    tryHost([&] {
        const ViewDoc view = PeluView.getPageViewDoc(pageView);
        const PDDoc document = PeluView.getPDFDocument(view);
        // Leaves without creating a state. The other functions then find none and do nothing for
        // this document.
        if (!document || !GetFormsBoolPreference(FormsPreference::InlineAutoComplete, document))
            return;
        InitAutoFill();
        needsSaving = true;
        // Creates the state at the first visit. The form is opened once, and its way of naming is
        // set before the first field is added.
        CAutoFillDocState& state = states[view];
        if (!state.form) {
            AFOpenForm(state.form);
            AFSetHierarchicalNames(state.form, usesHierarchicalNames);
        }
        XFAFormOfFields* form = FindXFAFormOfFields(PeluView.getPDFDocument(view));
        const std::int32_t last = PeluView.getLastShownPage(pageView);
        for (std::int32_t page = PeluView.getFirstShownPage(pageView); page <= last; ++page) {
            // Scrolling back to a page must not add its fields again.
            if (!state.primedPages.insert(page).second)
                continue;
            // followFields makes the same choice: with the XFA layout the keys are resolved in the
            // form, otherwise the fields are found by name.
            if (form && form->usesZazoFormLayout())
                addXFAFieldsOfPage(state, document, *form, page);
            else
                addTextFieldsOfPage(state, document, pageView, page);
        }
    });
}

void AddDocFieldToAutoFill(ViewDoc view, CPDField* field)
{
    tryHost([&] {
        // Does nothing without a view or a field, or if priming gave no state.
        if (CAutoFillDocState* state = view && field ? findOrPrimeState(view) : nullptr) {
            AddTextFieldToAutoFill(*state, PeluView.getPDFDocument(view), *field);
            state->recorded = true;
        }
    });
}

// Tells whether the written text has letters or digits that can't be found in the typed one in the
// same order. "123456" for "1234-56" has none, and neither has "345" for "12345", but "1243" for
// "1234" has: after the 4 no 3 follows.
bool HasForeignLetters(std::string_view typed, std::string_view written)
{
    const icu::UnicodeString own = lettersOf(typed), all = lettersOf(written);
    std::int32_t at = 0;
    // Moving on after each match uses a typed letter only once, so "11" is foreign to "1".
    for (std::int32_t i = 0; i < all.length(); ++i, ++at)
        if (at = own.indexOf(all.charAt(i), at); at < 0)
            return true;
    return false;
}

void RecordAutoFillValue(ViewDoc view, const CAS::Text& key, const CAS::Text& value)
{
    tryHost([&] {
        if (!recordsEntries(PeluView.getPDFDocument(view)))
            return;
        if (CAutoFillDocState* state = findOrPrimeState(view)) {
            state->recorded = true;
            // Remembers each value entered, not just the latest, because taughtValue later
            // compares what the form holds with all of them.
            state->entered[key.utf8()].insert(storedFormOf(value));
            AFSetFieldValue(state->form, key.utf8(), storedFormOf(value));
        }
    });
}

void RecordTextFieldValueForAutoFill(ViewDoc view, CPDField* field, const CAS::Text& value)
{
    tryHost([&] {
        if (!IsAutoFillTextField(field))
            return;
        // Comes before findState, as this call may be the one that creates the state.
        RecordAutoFillValue(view, GetAutoFillFieldKey(*field), value);
        // Replaces the name, unlike AddTextFieldToAutoFill, so that the key leads to the field as
        // it is called now.
        if (CAutoFillDocState* const state = findState(view))
            state->names[GetAutoFillFieldKey(*field).utf8()] = field->getFullName().toText().utf8();
    });
}

namespace {

XFAFieldImpl* findLiveField(XFAFormOfFields& form, const std::string& key)
{
    // An exception while resolving counts as a field that is gone; followFields then treats its
    // value as empty.
    try {
        return castObject<XFAFieldImpl>(form.getAppModel()->resolveNode(xqString(key)).get());
    } catch (const xqExFull&) {
        return nullptr;
    }
}

CPDField* findField(CPDFieldTree* fields, const CAutoFillDocState& state, const std::string& key)
{
    // The tree is searched by full name, not by key. A key without a noted name finds no field.
    const auto name = state.names.find(key);
    return name == state.names.end()
        ? nullptr
        : FindFieldByName(fields, FormString::fromText(CAS::Text::fromUTF8(name->second).handle()));
}

// The form teaches what its fields hold now, and nothing that is gone: it may have been a password
// in the wrong field, or a field that has been hidden since.
void followFields(ViewDoc view, const CAutoFillDocState& state)
{
    tryHost([&] {
        const PDDoc document = PeluView.getPDFDocument(view);
        XFAFormOfFields* const form = FindXFAFormOfFields(document);
        const bool isLive = form && form->usesZazoFormLayout();
        CPDFieldTree* const fields = isLive ? nullptr : GetAllFields(document, true);
        std::map<std::string, std::string> values;
        // The values are a copy, so the engine can be changed while the loop runs over them.
        AFGetFields(state.form, values);
        for (const auto& [key, known] : values) {
            // Stays empty for a field that is gone or no longer qualifies. As that differs from
            // the known value, the engine's copy is overwritten with nothing.
            std::string held;
            if (XFAFieldImpl* const live = isLive ? findLiveField(*form, key) : nullptr) {
                if (IsAutoFillXFAField(XFANode{live}))
                    held = storedValueOf(*live);
            } else if (CPDField* const field = isLive ? nullptr : findField(fields, state, key)) {
                if (IsAutoFillTextField(field))
                    held = storedValueOf(*field);
            }
            // Filters here too, since a script may have changed the field after it was added.
            held = taughtValue(state, key, std::move(held));
            if (held != known && AFSetFieldValue(state.form, key, held) != AF_OK) // it is too long
                AFSetFieldValue(state.form, key, "");
        }
    });
}

void forgetGoneValues(ViewDoc view, CAutoFillDocState& state)
{
    // The mark is cleared even if nothing was recorded, as the exchange comes first in the
    // condition.
    if (std::exchange(state.hasGoneValues, false) && state.recorded)
        followFields(view, state);
}

}

void ForgetGoneAutoFillValues(ViewDoc view)
{
    if (CAutoFillDocState* const state = findState(view))
        state->hasGoneValues = true;
}

void SetAutoFillKeepEntries(ViewDoc view)
{
    const CAutoFillDocState* state = findState(view);
    if (!state || !state->recorded || !mayLearnFrom(view))
        return;
    // Brings the engine up to date first, or it would keep values that the fields no longer hold.
    followFields(view, *state);
    AFKeepForm(state->form);
    AFStoreChanges();
}

void LearnSentAutoFillEntries(ViewDoc view)
{
    const CAutoFillDocState* state = findState(view);
    // Needs an entry from this session, and the preferences as they are now, not as they were when
    // it was typed.
    if (!state || !state->recorded || !mayLearnFrom(view))
        return;
    followFields(view, *state);
    AFLearnForm(state->form);
    AFStoreChanges();
}

void EndAutoFillForDocument(ViewDoc view)
{
    // Takes the state out of the map whatever follows, so a second call for the same view finds
    // nothing. The extracted node keeps it alive until the end of this function.
    const auto ended = states.extract(view);
    if (!ended)
        return;
    const CAutoFillDocState& state = ended.mapped();
    if (!mayLearnFrom(view)) {
        // With recording switched off, the form is given back without learning from it or storing
        // anything.
        AFDropForm(state.form);
        return;
    }
    // A document still marked as modified when it closes was not saved, so its entries don't
    // count.
    bool isAbandoned = false;
    tryHost(
        [&] { isAbandoned = PDModel.getDocFlags(PeluView.getPDFDocument(view)) & docModified; });
    const bool learns = state.recorded && !isAbandoned;
    // Works on the extracted state, which findState could no longer deliver.
    if (learns)
        followFields(view, state);
    // The form is closed in either case; the flag only says whether the engine learns from it.
    AFCloseForm(state.form, learns);
    AFStoreChanges();
}

// Neither of these offers what the field held before: whoever shortens that would get it back.
std::vector<CAS::Text> GetAutoFillSuggestions(
    ViewDoc view, CPDField* field, std::size_t atMost, double minimumWeight, const CAS::Text& start)
{
    std::vector<CAS::Text> texts;
    tryHost([&] {
        // Doesn't prime: a document without a state gets no suggestions.
        CAutoFillDocState* state = findState(view);
        if (!state || !IsAutoFillTextField(field) || !IsAutoFillFieldInSight(*field->getWidget(0)))
            return;
        // Has to come before suggest, or values that are gone could still be offered.
        forgetGoneValues(view, *state);
        const std::size_t length = static_cast<CTextField*>(field)->getMaxLen();
        CWidget& widget = *field->getWidget(0);
        const PDFont font = findFont(widget);
        const FixedRect rect = PDModel.getAnnotRect(widget.getAnnot());
        const XFANode node = field->getXFANode(true);
        // The field and its XFA node may each set a limit, and a suggestion has to respect both.
        const std::size_t lengthInXFA = findMaxChars(node);
        const auto numbers = findNumericFilter(node);
        const CAS::Text former = GetPlainValueText(*field, FormString::utf16).toText();
        texts = suggest(
            *state, GetAutoFillFieldKey(*field).utf8(), atMost, minimumWeight, start,
            [&] { AddTextFieldToAutoFill(*state, field->getDocument(), *field); },
            [&](const CAS::Text& text) {
                // The whole text must pass, as accepting a suggestion enters it in one go. The
                // last condition drops the value that the field already holds.
                return isWithin(text, length) && isWithin(text, lengthInXFA)
                    && (!numbers || numbers->acceptsWhole(text)) && fitsRect(text, font, rect)
                    && text.units() != former.units();
            });
    });
    return texts;
}

std::vector<CAS::Text> GetXFAAutoFillSuggestions(ViewDoc view, const XFANode& node,
    std::size_t atMost, double minimumWeight, const CAS::Text& start)
{
    std::vector<CAS::Text> texts;
    tryHost([&] {
        CAutoFillDocState* state = findState(view);
        if (!state || !IsAutoFillXFAField(node) || !AreXFALettersReadable(*node, false))
            return;
        // The node has passed the checks above, so the field can be dereferenced below.
        forgetGoneValues(view, *state);
        XFAFieldImpl& field = *AsXFAField(node);
        const std::size_t length = findMaxChars(node);
        const auto numbers = findNumericFilter(node);
        // The edit value is also what storedValueOf stores, so the two can be compared directly.
        const CAS::Text former = NewASTextFromXQString(field.getEditValue());
        texts = suggest(
            *state, keyOf(field), atMost, minimumWeight, start,
            [&] { AddXFAFieldToAutoFill(*state, PeluView.getPDFDocument(view), field); },
            [&](const CAS::Text& text) {
                // Unlike the other kind of field, this one has no check of the width and only the
                // limit from the node.
                return isWithin(text, length) && (!numbers || numbers->acceptsWhole(text))
                    && text.units() != former.units();
            });
    });
    return texts;
}
