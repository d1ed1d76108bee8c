/*
 * Searches JavaScript source for calls that take form fields by name, and rewrites those names.
 * visitNames scans a script once and hands the string literals in such calls to a routine, which
 * compares them with a set of names or replaces them. FindScriptsNamingFields applies the
 * comparison to the document's named scripts, to the actions that VisitDocumentActions yields and
 * to the fields' own triggers, and gathers the names of the owners in one set. RenameFieldsInCalls
 * joins the untouched stretches of the script with the new literals, and leaves names that are put
 * together at run time to addAffixes.
 */
#include "forms/fields/actions/scripts_naming_fields.h"

#include "forms/fields/actions/document_actions.h"
#include "forms/fields/actions/javascript_actions.h"
#include "forms/fields/actions/trigger_actions.h"
#include "forms/fields/base/field.h"
#include "forms/fields/formats/script_literals.h"
#include "forms/fields/tree/field_tree.h"
#include "forms/host/resources/ui_strings.h"
#include "forms/host/tables/host_callback.h"
#include "forms/host/tables/host_calls.h"
#include "forms/util/pdf/pdf_objects.h"
#include "pellumo/api/pd_model.h"

#include <algorithm>
#include <functional>
#include <optional>
#include <string_view>

namespace {

// Of the routines that take fields by name, the last word before the parenthesis.
constexpr std::u16string_view takers[] = {u"getField", u"removeField", u"resetForm", u"submitForm",
    u"mailForm", u"AFSimple_Calculate", u"Array"};

// Only ASCII counts, which is enough to match the takers; any other letter ends the word.
bool isWordUnit(char16_t unit)
{
    return unit == u'_' || unit == u'$' || (unit >= u'0' && unit <= u'9')
        || (unit >= u'a' && unit <= u'z') || (unit >= u'A' && unit <= u'Z');
}

// The end of the comment or literal that begins here; 0 for neither. A literal ends with its line,
// for an apostrophe in a regular expression begins none.
std::size_t lengthOfCommentOrLiteral(std::u16string_view script)
{
    // Without a line end the search gives npos, which the minimum turns into the whole rest. The
    // script must not be empty, since its first unit is read below.
    if (script.starts_with(u"//"))
        return std::min(script.find_first_of(u"\r\n"), script.size());
    if (script.starts_with(u"/*"))
        return std::min(script.find(u"*/", 2), script.size() - 2) + 2;
    if (script.front() != u'"' && script.front() != u'\'')
        return 0;
    // A backslash takes the next unit with it, so that neither an escaped quotation mark nor an
    // escaped line end closes the literal.
    for (std::size_t at = 1; at < script.size(); at += script[at] == u'\\' ? 2 : 1) {
        if (script[at] == script.front())
            return at + 1;
        if (script[at] == u'\r' || script[at] == u'\n')
            break;
    }
    return 0;
}

// Calls the routine for the literals in calls that take fields by name, with the call's last word.
void visitNames(std::u16string_view script,
    const std::function<void(std::u16string_view literal, std::u16string_view taker)>& routine)
{
    // `word` is the last word read, `taker` the word before the latest opening parenthesis. They
    // aren't stacked: in `getField(f(x) + "a")` the inner parenthesis has emptied `taker` before
    // "a" is reached.
    std::u16string_view word, taker;
    while (!script.empty()) {
        const std::size_t length = lengthOfCommentOrLiteral(script);
        if (length > 0 && script.front() != u'/' && std::ranges::count(takers, taker) > 0)
            routine(script.substr(0, length), taker);
        // Skipped as a whole, so that parentheses and words inside don't count. `word` is kept, so
        // a comment may stand between a routine's name and its parenthesis.
        if (length > 0) {
            script.remove_prefix(length);
            continue;
        }
        std::size_t end = 0;
        while (end < script.size() && isWordUnit(script[end]))
            ++end;
        if (end > 0) {
            word = script.substr(0, end);
        } else {
            if (script.front() == u'(')
                taker = word;
            else if (script.front() == u')')
                taker = {};
            // A space keeps the word, so `getField ("a")` counts as a call; any other sign drops
            // it. Brackets leave `taker` alone, which is how both names in `resetForm(["a", "b"])`
            // are found.
            if (script.front() != u' ')
                word = {};
            end = 1;
        }
        script.remove_prefix(end);
    }
}

bool getsAnyField(std::u16string_view script, const std::set<std::u16string>& fieldNames)
{
    // visitNames can't be stopped early, so a hit has to outlast the literals that follow it.
    bool isFound = false;
    visitNames(script, [&](std::u16string_view literal, std::u16string_view taker) {
        for (const FormString& text : ReadScriptStrings(literal))
            isFound = isFound || (taker == u"getField" && fieldNames.contains(text.units()));
    });
    return isFound;
}

// The order decides: a field goes by its full name, then whatever has a title by that, then the
// document itself. What is left counts as a page or as an annotation on one.
std::u16string nameOfOwner(CosObj owner, PDDoc document, CPDFieldTree& tree)
{
    if (CPDField* field = GetOrCreateFieldForDict(&tree, owner, true))
        return field->getFullName().units();
    if (const auto title = GetDictValueOfType(owner, "Title"_atom, CosKind::string))
        return FormString::fromCosObj(*title).units();
    if (owner == Cos.getDocRoot(PDModel.getCosDoc(document)))
        return std::u16string{
            MakeUIStringTextByKey("$$$/Dialogs/FieldProperties/Document").units()};
    CosObj page = owner;
    if (const CosObj ofAnnotation = Cos.getDictEntry(owner, "P"_atom); IsDict(ofAnnotation))
        page = ofAnnotation;
    CAS::Text label = MakeUIStringText(IDS_TREEVIEW_PAGE);
    label.append(CAS::Text::fromChar(' '));
    // Pages are counted from 0 here but shown from 1.
    label.appendInt(PDModel.pageFromCosObj(page) + 1);
    return std::u16string{label.units()};
}

// The argument that begins there; nothing where the parenthesis isn't closed.
std::optional<std::u16string_view> readArgument(std::u16string_view script)
{
    // The call's own parenthesis is already behind us, hence 1. From `"a" + f(1)).value` this
    // gives `"a" + f(1)`; parentheses within literals and comments don't count, and commas don't
    // end the argument.
    int depth = 1;
    for (std::size_t at = 0; at < script.size();) {
        const std::size_t literal = lengthOfCommentOrLiteral(script.substr(at));
        depth += literal ? 0 : script[at] == u'(' ? 1 : script[at] == u')' ? -1 : 0;
        if (depth == 0)
            return script.substr(0, at);
        at += literal ? literal : 1;
    }
    return std::nullopt;
}

// With the affixes around each name that the script puts together.
std::u16string addAffixes(std::u16string_view script, const NameAffixes& affixes)
{
    constexpr std::u16string_view call = u"getField(";
    const std::u16string prefix
        = affixes.prefix.empty() ? std::u16string() : QuoteForScript(affixes.prefix) + u" + ";
    const std::u16string suffix = affixes.suffix.empty()
        ? std::u16string()
        : u".replace(/^[^.]+/, " + QuoteForScript(u"$&" + affixes.suffix) + u")";
    std::u16string result;
    while (!script.empty()) {
        const bool isCall = script.starts_with(call);
        const std::size_t length
            = isCall ? call.size() : std::max<std::size_t>(lengthOfCommentOrLiteral(script), 1);
        result += script.substr(0, length);
        script.remove_prefix(length);
        const auto argument = isCall ? readArgument(script) : std::nullopt;
        // Left as they are: an empty argument, a single literal, and an argument that already has
        // the affixes, so that a second run doesn't add them again.
        if (!argument || argument->empty()
            || lengthOfCommentOrLiteral(*argument) == argument->size()
            || (argument->starts_with(prefix) && argument->ends_with(suffix)))
            continue;
        // With the prefix `P.` and the suffix `_2`, a name that comes out as `sum1.x` becomes
        // `P.sum1_2.x`. The replacement binds to String() before the prefix is added, so it
        // changes the first part of the old name; String() lets it work on numbers too.
        result += prefix + u"String(" + std::u16string{*argument} + u")" + suffix;
        script.remove_prefix(argument->size());
    }
    return result;
}

using NamedAction = std::pair<std::u16string, CosObj>;

bool addScript(CosObj name, CosObj action, void* scripts)
{
    // Only collects: `scripts` is the vector that the caller handed to the enumeration, and the
    // chains are walked after that has ended.
    static_cast<std::vector<NamedAction>*>(scripts)->emplace_back(
        FormString::fromCosObj(name).units(), action);
    return true;
}

}

bool NamesAnyField(std::u16string_view script, const std::set<std::u16string>& fieldNames)
{
    bool isFound = false;
    visitNames(script, [&](std::u16string_view literal, std::u16string_view) {
        for (const FormString& text : ReadScriptStrings(literal))
            isFound = isFound || fieldNames.contains(text.units());
    });
    return isFound;
}

std::set<std::u16string> FindScriptsNamingFields(PDDoc document, CPDFieldTree& tree,
    const std::set<std::u16string>& fieldNames, const std::set<std::u16string>& groupNames)
{
    std::set<std::u16string> found;
    // Stops at the first action that names a field. When the chain can't be read to its end and
    // nothing was found before that, the answer stays false.
    const auto isFound = [&](PDAction first) {
        bool names = false;
        tryHost([&] {
            WalkActionChain(first, [&](PDAction action) {
                if (HasJavaScript(action)) {
                    const CAS::Text script = GetJavaScriptText(action);
                    names = NamesAnyField(script.units(), fieldNames)
                        || getsAnyField(script.units(), groupNames);
                }
                return !names;
            });
        });
        return names;
    };
    // An action may also be an array, that is a destination, which holds no script.
    const auto isFoundIn = [&](CosObj action) {
        return IsDict(action) && isFound(PDModel.actionFromCosObj(action));
    };

    std::vector<NamedAction> scripts;
    if (const PDNameTree names = PDModel.getNameTree(document, "JavaScript"_atom);
        PDModel.isNameTreeValid(names))
        PDModel.enumerateNameTree(names, hostCallback<addScript>(), &scripts);
    for (const auto& [name, action] : scripts)
        if (isFoundIn(action))
            found.insert(name);
    // The name is looked up under its own tryHost, so that one owner without a readable name
    // doesn't end the visit.
    VisitDocumentActions(document, [&](CosObj owner, CosObj action) {
        if (isFoundIn(action))
            tryHost([&] { found.insert(nameOfOwner(owner, document, tree)); });
    });
    // Only the triggers K, V, C and F are read here. A field with several matching scripts still
    // appears once, since `found` is a set.
    for (std::uint32_t i = 0; i < tree.getTerminalFieldCount(); ++i)
        if (const CPDField* field = tree.getTerminalField(i))
            for (int trigger = firstFieldTrigger; trigger <= lastFieldTrigger; ++trigger)
                if (isFound(GetTriggerAction(field->getDict(), TriggerAtom(trigger), true)))
                    found.insert(field->getFullName().units());
    return found;
}

std::u16string RenameFieldsInCalls(std::u16string_view script,
    const std::unordered_map<std::u16string, std::u16string>& names, const NameAffixes& affixes)
{
    constexpr std::u16string_view getter = u"getField";
    // Starts as the number of times `getField` occurs at all, even in comments, and loses one for
    // each call whose whole argument was renamed. Above 0 at the end, some call asks for a field
    // that isn't known here.
    int unknown = 0;
    for (std::size_t at = 0; (at = script.find(getter, at)) != script.npos; at += getter.size())
        ++unknown;
    std::u16string result;
    std::size_t copied = 0;
    visitNames(script, [&](std::u16string_view literal, std::u16string_view taker) {
        const std::vector<FormString> text = ReadScriptStrings(literal);
        const auto found = text.empty() ? names.end() : names.find(text.front().units());
        if (found == names.end() || taker == u"AFSimple_Calculate") // whose first text is "SUM"
            return;
        // The literal is a view into `script` itself, so the distance of the pointers is its
        // position. In `getField("a")` that is 9, and copying goes on at 12.
        const std::size_t at = literal.data() - script.data();
        result.append(script.substr(copied, at - copied)).append(QuoteForScript(found->second));
        copied = at + literal.size();
        unknown -= script.substr(0, at).ends_with(u"getField(")
            && script.substr(copied).starts_with(u')');
    });
    // With `a` alone to be renamed, `getField("a").value + getField("b").value` leaves 1 here, and
    // the replacement already made is dropped with `result`.
    if (unknown && affixes == NameAffixes{})
        return std::u16string{script};
    result.append(script.substr(copied));
    return unknown ? addAffixes(result, affixes) : result;
}
