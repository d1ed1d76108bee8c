/*
 * Runs the checker's walks in a fixed order and holds what they share: the output stream, the
 * registry of roles by object number and the count of visits. The walk over the fields adds to
 * annotParents_, so it comes before the walks over the structure. The object list is written after
 * the walks because it is made from what they registered.
 */
#include "forms/tools/dialogs/checker/doc_checker.h"

#include "forms/tools/dialogs/checker/checker_text.h"
#include "forms/util/pdf/pdf_objects.h"

namespace {

using Access = xqStreamOpenMode::Access;

// Roles registered as "template", "F" and "go" come out as "go && F && template".
std::string joinNewestFirst(const std::vector<std::string>& texts)
{
    std::string joined;
    for (auto text = texts.rbegin(); text != texts.rend(); ++text)
        joined.append(joined.empty() ? "" : " && ").append(*text);
    return joined;
}

xqString objectListName(xqString path)
{
    // "doc.PdF" becomes "doc.afOut", and a path without that ending keeps its whole name. The
    // length test comes first because the subtraction would wrap for a shorter path.
    if (path.length() >= 4
        && xqString{".pdf"}.compareNoCase(path.view().substr(path.length() - 4)) == 0)
        path.truncate(path.length() - 4);
    return path.append(".afOut");
}

}

CDynamicDocChecker::CDynamicDocChecker(const xqString& checkerFileName, PDDoc document,
    const xqString& documentPath, const xqString& label, bool checksXFA)
    : document_{document}
    , checkerFileName_{checkerFileName}
    , documentPath_{documentPath}
    , label_{label}
    , checksXFA_{checksXFA}
{
}

bool CDynamicDocChecker::run(bool writesObjectList)
{
    writeHeader();
    walkPageContent();
    walkAnnots();
    walkFields();
    walkStructTree();
    walkParentTree();
    registerNamesJavaScript();
    if (writesObjectList)
        writeObjectList();
    if (output_.isOpen())
        output_.close();
    return true;
}

void CDynamicDocChecker::writeHeader()
{
    const xqFileId file{checkerFileName_};
    if (!file.fileExists())
        return;
    output_.open(
        file, {.access = Access::readWrite, .existence = xqStreamOpenMode::Existence::mustExist});
    // Earlier dumps stay in the file, and this one goes behind them.
    output_.seek({0, xqStreamPos::Origin::end});
    output_.writeText(std::string(65, '='), true);
    output_.writeText(documentPath_, true);
    output_.writeText(label_, true);
}

void CDynamicDocChecker::writeObjectList()
{
    // A stream that can't be opened raises.
    xqStreamFile list{xqFileId{objectListName(documentPath_)}, {.access = Access::write}};
    // Without this, the end of a longer, older list would remain behind the new lines.
    list.setSize({});
    for (const auto& [number, roles] : registry_)
        list.writeText(std::to_string(number) + "," + joinNewestFirst(roles.names) + ","
                + joinNewestFirst(roles.labels),
            true);
    list.close();
}

void CDynamicDocChecker::write(Text text)
{
    // Whole multiples of 64 bytes count: a text of 130 bytes adds 2 visits, one of 63 adds none.
    visits_ += text.size() / bytesOfAVisit;
    WriteCheckerText(output_, text);
}

void CDynamicDocChecker::writeFormatted(const char* format, ...)
{
    char buffer[512];
    std::va_list arguments;
    va_start(arguments, format);
    const std::int32_t length = FormatCheckerText(buffer, format, arguments);
    va_end(arguments);
    if (length > 0)
        write({buffer, static_cast<std::size_t>(length)});
}

void CDynamicDocChecker::writeWithId(Text text, CosObj object)
{
    write(text);
    WriteObjectId(output_, object);
}

void CDynamicDocChecker::registerObject(Text name, Text label, CosObj object)
{
    visits_ += (name.size() + label.size()) / bytesOfAVisit;
    // The registry is keyed by object number, which a direct object doesn't have.
    if (!Cos.isIndirect(object))
        return;
    Roles& roles = registry_[Cos.getObjectNumber(object)];
    if (!name.empty())
        roles.names.emplace_back(name);
    // Names and labels are kept apart and empty ones are left out, so an object may have more
    // labels than names.
    if (!label.empty())
        roles.labels.emplace_back(label);
}

CosObj CDynamicDocChecker::registerDictEntry(Text name, Text label, CosObj dictionary, Atom key)
{
    const CosObj entry = GetEntryOrNull(dictionary, key);
    if (IsDict(entry) || IsCosKind(entry, CosKind::stream))
        registerObject(name, label, entry);
    return entry;
}

bool CDynamicDocChecker::mayVisit()
{
    if (++visits_ <= maxVisits)
        return true;
    // The flag is set before the message is written, so the message appears once however often a
    // walk asks again.
    if (!std::exchange(isCutShort_, true))
        write("\nERROR: Too many objects visited, the rest is not checked\n");
    return false;
}

void CDynamicDocChecker::StructParents::add(std::optional<std::int32_t> number, CosObj object)
{
    if (!number)
        return;
    objects.insert(object);
    // A later object with the same number takes the place of the earlier one here, while the set
    // keeps both.
    byNumber[*number] = object;
}
