/*
 * Writes the two reports of a pair beside the first one's document. Between the calls a map from
 * the name to that folder remembers that the first has come.
 */
#include "forms/util/files/modification_log.h"

#include "forms/engine/base/io/stream_file.h"
#include "forms/host/files/path.h"
#include "forms/util/screen/error_reports.h"
#include "pellumo/api/pd_model.h"
#include "pellumo/api/pelu_view.h"

#include <map>

void LogModificationAnalysis(PDDoc document, const char* name, std::string_view report)
{
    if (!PeluView.getBoolPref("AVPrivate", name, false))
        return;
    static auto& firstHalves = *new std::map<std::string, std::string>;
    // Taking the entry out ends the pair, so a third report under this name starts a new one.
    const auto pending = firstHalves.extract(name);
    std::string folder;
    if (pending) {
        folder = pending.mapped();
    } else {
        CAS::Path path;
        path.fromFile(PDModel.getDocFile(document));
        if (!path.hasPath())
            return;
        folder = path.getNameAsText(CAS::PathName::posix).utf8();
        folder.resize(folder.rfind('/') + 1);
        // Noted before the writing, so the next report counts as the second even when this file
        // fails.
        firstHalves[name] = folder;
    }
    ReportingEngineErrors([&] {
        const std::string file = folder + name + (pending ? "_signed.xml" : "_current.xml");
        xqStreamFile stream(xqFileId(xqString(file)), {.access = xqStreamOpenMode::Access::write});
        stream.writeBytes(report);
        stream.close();
    });
}
