/*
 * Writes parameter sets to an XML file that the person chooses, and reads them back from one. The
 * exporter opens the root element in its constructor, takes sets through addSet, and closes the
 * root in finish, which has to come last. The importer does all its work in its constructor and
 * leaves a collection in result_. The locale's name is written to the root, so that the parser can
 * read the numbers by the same rules.
 */
#include "forms/fields/kinds/barcode/paramsets/param_set_file.h"

#include "forms/fields/kinds/barcode/paramsets/param_set_parser.h"
#include "forms/host/dialogkit/file_dialog_request.h"
#include "forms/host/resources/ui_string_ids.h"
#include "forms/util/values/cab_entries.h"

namespace {

using Kind = CFileDialogRequest::Kind;

template <class Canceled>
CAS::Path chooseFile(Kind kind, UIStringId title, HostText name, CPMAPref& preferences)
{
    CFileDialogRequest request{kind};
    request.setInitialLocation(preferences.getExpImpPath(), name);
    request.setTitle(title);
    request.addFilterWithType(IDS_BARCODEPARAMS_FILETYPEDESC, "bps");
    // Canceled is the caller's own type, so that a canceled export and import can be told apart.
    // The remembered folder changes only after a choice.
    if (!request.run())
        throw Canceled{};
    CAS::Path file = request.getResult(0);
    preferences.setExpImpPath(file.parent());
    return file;
}

std::optional<std::string> writtenForm(
    const CAS::Cab& set, const CabEntry& entry, const NumberLocale& locale)
{
    switch (entry.type) {
    case CabType::boolean:
        return locale.format(set.getBool(entry.key, false));
    case CabType::integer:
        return locale.format(set.getInt(entry.key, 0));
    case CabType::real:
        // Twelve significant digits leave a decimal separator in any finite number, so 2 becomes
        // 2.00000000000 in "C" and comes back as a real, not as an integer.
        return locale.formatSignificant(
            ASExtra.getCabDouble(set.handle(), entry.key.c_str(), 0), 12);
    case CabType::text:
        return set.getText(entry.key).utf8();
    default:
        return std::nullopt;
    }
}

}

CParamSetExporter::CParamSetExporter(const CAS::Text& suggestedName, CPMAPref& preferences)
    : writer_(chooseFile<Canceled>(
        Kind::save, IDS_EXPORT_PARAMS_TITLE, suggestedName.handle(), preferences))
{
    writer_.openElement("barcodeParameterList", {{"version", "1.0"}, {"locale", locale_.name()}});
}

void CParamSetExporter::addSet(const CAS::Cab& set)
{
    writer_.openElement("barcodeParameters",
        {{"name", set.getText("Name").utf8()}, {"symbology", set.getText("Symbology").utf8()}});
    writer_.openElement("description");
    if (const CAS::Text description = set.getText("Description"); !description.isEmpty())
        writer_.writeText(description.utf8());
    writer_.closeElement();

    for (const CabEntry& entry : ListCabEntries(set.handle())) {
        // Name, symbology and description are written above. PMA_Reserved is left out, so a
        // built-in set that is exported comes back as an ordinary one.
        if (IsNeverAParameter(entry.key))
            continue;
        if (const auto value = writtenForm(set, entry, locale_))
            writer_.openElement("parameter", {{"name", entry.key}, {"value", *value}});
        else
            writer_.openElement("parameter", {{"name", entry.key}});
        writer_.closeElement();
    }
    writer_.closeElement();
}

void CParamSetExporter::finish()
{
    writer_.closeElement();
    writer_.close();
}

CParamSetImporter::CParamSetImporter(CPMAPref& preferences)
{
    CParamSetParser{result_}.parse(
        chooseFile<Canceled>(Kind::open, IDS_IMPORT_PARAMS_TITLE, nullptr, preferences));
}
