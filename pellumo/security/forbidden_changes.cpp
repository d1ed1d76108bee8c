#include "pellumo/security/forbidden_changes.h"

#include "pellumo/api/direction_marks.h"
#include "pellumo/api/form_flags.h"
#include "pellumo/cos/objects.h"
#include "pellumo/model/model.h"
#include "pellumo/model/object_text.h"
#include "pellumo/model/page_tree.h"
#include "pellumo/model/reading.h"
#include "pellumo/model/signed_saving.h"
#include "pellumo/security/document_signing.h"
#include "pellumo/security/field_locks.h"
#include "pellumo/security/own_signatures.h"
#include "pellumo/security/security.h"
#include "pellumo/security/shown_look.h"
#include "pellumo/support/whole_file.h"

#include <algorithm>
#include <memory>
#include <type_traits>
#include <unordered_map>
#include <unordered_set>
#include <vector>

namespace pellumo::security {

using namespace model;

namespace {

bool isPage(CosObj node)
{
    return isDictionary(node) && cos::getObjectNumber(node) != 0;
}

// What a revision of the file shows, found by names and object numbers, which later ones keep.
class ShownForm {
public:
    ShownForm(CosDoc document, ShownLooks::Fonts fonts)
        : looks{fonts}
    {
        const CosObj form = entryOf(cos::getDocRoot(document), internAtom("AcroForm"));
        std::unordered_set<CosObj> seen;
        std::vector<CosObj> waiting;
        const auto addAll = [&](CosObj list) {
            for (std::int32_t i = lengthOf(list); i-- > 0;)
                if (const CosObj field = itemOf(list, i);
                    isDictionary(field) && seen.insert(field).second)
                    waiting.push_back(field);
        };
        addAll(entryOf(form, "Fields"_atom));
        while (!waiting.empty()) {
            const CosObj field = waiting.back();
            waiting.pop_back();
            const CosObj kids = entryOf(field, "Kids"_atom);
            if (isDictionary(itemOf(kids, 0)) && cos::dictHasKey(itemOf(kids, 0), "T"_atom)) {
                addAll(kids);
            } else if (const std::string name = fullNameOf(field);
                       fields.try_emplace(name, field).second) {
                names.push_back(name);
            }
        }
        PageTree tree;
        pages = tree.pages(document);
        std::erase_if(pages, [](CosObj page) { return !isPage(page); });
    }

    CosObj findField(const std::string& name) const
    {
        const auto found = fields.find(name);
        return found == fields.end() ? cos::getNullObject() : found->second;
    }

    std::vector<std::string> names; // in the order of the form
    std::unordered_map<std::string, CosObj> fields;
    std::vector<CosObj> pages;
    ShownLooks looks;
};

Atom typeOf(CosObj field)
{
    return nameOf(inheritedEntry(field, "FT"_atom));
}

// A box that is off has many ways to say so.
std::string valueOf(CosObj field)
{
    const std::string value = toText(inheritedEntry(field, "V"_atom));
    return typeOf(field) == "Btn"_atom && value == "Off" ? "" : value;
}

// Nothing where the file leaves it to its readers to draw the field.
std::size_t lookOf(ShownForm& form, CosObj field)
{
    std::size_t look = 0;
    for (const CosObj widget : widgetsOf(field)) {
        if (!isDrawn(widget))
            return 0;
        look = look * 31 + form.looks.ofAnnotation(widget);
    }
    return look;
}

std::string describeFieldChange(
    const std::string& name, ShownForm& signedForm, ShownForm& presentForm)
{
    const CosObj before = signedForm.findField(name), now = presentForm.findField(name);
    const std::string quoted = '"' + escapeDirectionMarks(name) + '"';
    if (isNull(now))
        return quoted + " is gone\n";
    if (const std::string was = valueOf(before), is = valueOf(now); was != is)
        return quoted
            + (integerOr(inheritedEntry(before, "Ff"_atom), 0) & flagPassword
                    ? " has another password\n"
                    : " was \"" + was + "\" and is \"" + is + "\"\n");
    const std::size_t was = lookOf(signedForm, before), is = lookOf(presentForm, now);
    return was && is && was != is ? quoted + " looks different now\n" : "";
}

// New fields on pages that were there; who signs may bring his own.
std::string describeNewFields(CosObj page, const ShownForm& signedForm)
{
    std::string changes;
    const CosObj annotations = entryOf(page, "Annots"_atom);
    for (std::int32_t i = 0; i < lengthOf(annotations); ++i)
        if (const CosObj each = itemOf(annotations, i);
            nameOf(entryOf(each, "Subtype"_atom)) == "Widget"_atom && typeOf(each) != "Sig"_atom)
            if (const std::string name = fullNameOf(each); !signedForm.fields.contains(name))
                changes += '"' + escapeDirectionMarks(name) + "\" is new\n";
    return changes;
}

std::string describePageChanges(
    ShownForm& signedForm, ShownForm& presentForm, Certification certification)
{
    std::unordered_map<std::int32_t, CosObj> present;
    for (const CosObj page : presentForm.pages)
        present.emplace(cos::getObjectNumber(page), page);
    std::string changes;
    for (std::size_t i = 0; i < signedForm.pages.size(); ++i) {
        const CosObj before = signedForm.pages[i];
        const std::string name = "page " + std::to_string(i + 1);
        const auto now = present.find(cos::getObjectNumber(before));
        if (now == present.end()) {
            changes += name + " is gone\n";
            continue;
        }
        if (signedForm.looks.ofContents(before) != presentForm.looks.ofContents(now->second))
            changes += name + " looks different now\n";
        else if (certification != Certification::permitsFillInAndComments
            && signedForm.looks.ofComments(before) != presentForm.looks.ofComments(now->second))
            changes += name + " has other comments\n";
        changes += describeNewFields(now->second, signedForm);
    }
    return changes;
}

struct CloseDocument {
    void operator()(CosDoc document) const { cos::closeDocument(document); }
};
using Revision = std::unique_ptr<std::remove_pointer_t<CosDoc>, CloseDocument>;

// As it was signed. In a file that was written anew, the signature tells other places.
Revision openSigned(PDDoc document, CosObj signature, std::string_view file)
{
    const std::int64_t end = endOfSigned(signature);
    if (end <= 0 || end >= static_cast<std::int64_t>(file.size()))
        return nullptr;
    file = file.substr(0, static_cast<std::size_t>(end));
    if (file.find("%%EOF", file.size() - std::min<std::size_t>(file.size(), 8)) == file.npos)
        return nullptr;
    return Revision{openRevision(document, std::string{file})};
}

ShownLooks::Fonts fontsOf(CosDoc document)
{
    const CosObj form = entryOf(cos::getDocRoot(document), internAtom("AcroForm"));
    return isNull(entryOf(form, internAtom("XFA"))) ? ShownLooks::Fonts::byContent
                                                    : ShownLooks::Fonts::byName;
}

struct Search {
    const std::string file;
    ShownForm present;
    std::string changes;
};

std::string describeChangesSince(PDDoc document, CosObj signatureField, Search& search)
{
    const Revision revision = openSigned(document, signatureOf(signatureField), search.file);
    if (!revision)
        return "";
    ShownForm signedForm{revision.get(), fontsOf(getCosDoc(document))};

    // What it forbids stands in what was signed: later it may say something else.
    const std::string name = fullNameOf(signatureField);
    const CosObj field = signedForm.findField(name);
    const std::vector<CosObj> locks = locksOf(isNull(field) ? signatureField : field);
    const Certification certification
        = certificationBy(signatureOf(isNull(field) ? signatureField : field));
    std::string changes;
    for (const std::string& each : signedForm.names)
        if (typeOf(signedForm.findField(each)) != "Sig"_atom
            && (certification == Certification::forbidsChanges
                || std::ranges::any_of(locks, [&](CosObj lock) { return covers(lock, each); })))
            changes += describeFieldChange(each, signedForm, search.present);
    if (certification != Certification::none)
        changes += describePageChanges(signedForm, search.present, certification);
    return changes.empty() ? ""
                           : "since \"" + escapeDirectionMarks(name) + "\" was signed:\n" + changes;
}

}

std::string describeForbiddenChanges(PDDoc document)
{
    const HostFile file = getDocFile(document);
    if (!file || !isSignedAnywhere(document))
        return "";
    const CosDoc objects = getCosDoc(document);
    Search search{readWholeFile(file), ShownForm{objects, fontsOf(objects)}, ""};
    enumSigFields(
        document,
        [](PDDoc owner, CosObj field, void* data) {
            auto& own = *static_cast<Search*>(data);
            if (isSigFieldSigned(owner, field, nullptr))
                own.changes += describeChangesSince(owner, field, own);
            return true;
        },
        &search);
    if (!search.changes.empty())
        search.changes.pop_back(); // the end of the last line
    return search.changes;
}

}
