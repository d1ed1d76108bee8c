/*
 * Adds document scripts that compare the viewer's version with the one a form requires, and takes
 * the script of a single field out again. InstallPMDVersionScripts asks the document which version
 * it demands already, keeps the higher one, fills the placeholders of the patterns and hands each
 * result to the Doc object's addScript. The numbers in the names put the strings and variables
 * before the check that reads them.
 */
#include "forms/document/scripts/field_scripts.h"
#include "forms/fields/above/scripts.h"
#include "forms/host/script_engine/ces.h"
#include "forms/host/tables/atoms.h"
#include "forms/host/values/host_memory.h"
#include "forms/util/strings/form_string.h"
#include "pellumo/api/pd_model.h"

#include <charconv>
#include <cstdio>

namespace {

// Both are patterns for fill. The first script in the table carries the field's name in its own,
// so each field gets one; the names of the others are the same whatever the field.
struct VersionScript {
    std::string_view name;
    std::string_view text;
};

// A document runs its scripts in the order of their names.
constexpr VersionScript versionScripts[] = {
    {"!ZRVK::0050_FieldInit_%field",
        R"(if (app.viewerVersion < 5 && app.viewerVersion > 0 && this.getField("%field") != null)
    this.getField("%field").value = "";
)"},
    {"!ZRVK::0100_VersChkStrings", R"(if (typeof(this.ZRVK) == "undefined")
    this.ZRVK = new Object();
ZRVK.LANGUAGE = "ENU";
ZRVK.Viewer_string_Title = "Zorvik Pellumo";

ZRVK.Ovelin_string_Need_New_Version_Msg = "This PDF form requires a newer version of Zorvik Ovelin. Without a newer version, the form may display, but may not work properly. Some form elements might not be visible at all. If an internet connection is available, clicking OK will open your browser to a web page where you can obtain the latest version.";
ZRVK.Viewer_string_PMD_Old = "A newer version of Zorvik software is required. For more information, copy and paste the URL below into a browser.";
ZRVK.Viewer_string_PMD = "This document requires a newer version of Zorvik Pellumo. Without a newer version, it might not work properly. Some elements might not be visible at all. Click OK to get more information to obtain the latest version of Zorvik Ovelin.";
ZRVK.Viewer_string_Update_Desc = "Zorvik Interactive Forms Update";
)"},
    {"!ZRVK::0100_VersChkVars", R"(ZRVK.PMD_Need_Version = %version;
if (app.platform == "UNIX" && ZRVK.PMD_Need_Version < 8)
    ZRVK.PMD_Need_Version = 8;
if (typeof(ZRVK.Ovelin_Value_Asked) == "undefined")
    ZRVK.Ovelin_Value_Asked = false;
if (typeof(ZRVK.Viewer_Value_Asked) == "undefined")
    ZRVK.Viewer_Value_Asked = false;

if (typeof(ZRVK.Ovelin_Need_Version) == "undefined" || ZRVK.Ovelin_Need_Version < ZRVK.PMD_Need_Version)
{
    ZRVK.Ovelin_Need_Version = ZRVK.PMD_Need_Version;
    ZRVK.Ovelin_Value_New_Version_URL = "%address";
    ZRVK.SYSINFO = "?p=" + app.platform + "&v=" + app.viewerVersion + "&l=" + app.language + "&c=" + app.viewerType + "&r=" + ZRVK.Ovelin_Need_Version;
}
if (typeof(ZRVK.Viewer_Need_Version) == "undefined" || ZRVK.Viewer_Need_Version < ZRVK.PMD_Need_Version)
{
    ZRVK.Viewer_Need_Version = ZRVK.PMD_Need_Version;
    ZRVK.Viewer_Value_New_Version_URL = "%address";
    ZRVK.SYSINFO = "?p=" + app.platform + "&v=" + app.viewerVersion + "&l=" + app.language + "&c=" + app.viewerType + "&r=" + ZRVK.Viewer_Need_Version;
}
)"},
    {"!ZRVK::0200_VersChkCode_PMD1", R"(if (app.viewerType == "Ovelin")
{
    if (app.viewerVersion < ZRVK.Ovelin_Need_Version && !ZRVK.Ovelin_Value_Asked)
    {
        if (app.alert(ZRVK.Ovelin_string_Need_New_Version_Msg, 1, 1) == 1)
            this.getURL(ZRVK.Ovelin_Value_New_Version_URL + ZRVK.SYSINFO, false);
        ZRVK.Ovelin_Value_Asked = true;
    }
}
else if (app.viewerVersion < ZRVK.Viewer_Need_Version && !ZRVK.Viewer_Value_Asked)
{
    if (app.viewerVersion > 7)
    {
        if (app.alert(ZRVK.Viewer_string_PMD, 1, 1) == 1)
            app.findComponent({cType: "Plugin", cName: "XFA", cDesc: ZRVK.Viewer_string_Update_Desc});
    }
    else if (app.viewerVersion > 6 && ZRVK.Viewer_Need_Version < 7)
    {
        if (app.alert(ZRVK.Viewer_string_PMD, 1, 1) == 1)
            app.findComponent({cType: "UDPatch", cName: "602Patch", cDesc: ZRVK.Viewer_string_Update_Desc});
    }
    else
        app.response({cQuestion: ZRVK.Viewer_string_PMD_Old, cDefault: ZRVK.Viewer_Value_New_Version_URL + ZRVK.SYSINFO, cTitle: ZRVK.Viewer_string_Title});
    ZRVK.Viewer_Value_Asked = true;
}
)"},
};

// In one pass, so that nothing that was put in is taken for a placeholder.
CAS::Text fill(std::string_view pattern, std::string_view field, std::string_view version)
{
    const std::pair<std::string_view, std::string_view> replacements[] = {{"%field", field},
        {"%version", version}, {"%address", viewerUpdateAddress}, {"\n", "\r\n"}};
    std::string filled;
    // Each turn takes one placeholder or one byte from the front. With the field "Sum", "%field"
    // and a line feed become "Sum", CR and LF in two turns. Bytes of longer UTF-8 characters pass
    // singly and unchanged. No placeholder begins another, so their order in the table doesn't
    // matter.
    while (!pattern.empty()) {
        std::pair next{pattern.substr(0, 1), pattern.substr(0, 1)};
        for (const auto& replacement : replacements)
            if (pattern.starts_with(replacement.first))
                next = replacement;
        pattern.remove_prefix(next.first.size());
        filled += next.second;
    }
    return CAS::Text::fromUTF8(filled);
}

// The text as it stands between the double quotes of a script.
std::string escaped(const CAS::Text& text)
{
    std::string result;
    for (const char16_t unit : text.units()) {
        char escape[8];
        if (unit >= ' ' && unit <= '~' && unit != '"' && unit != '\\')
            result += static_cast<char>(unit);
        else
            result.append(escape, std::snprintf(escape, sizeof escape, "\\u%04X", unit));
    }
    return result;
}

// 0 for what is no plain decimal number.
double versionNumber(std::string_view text)
{
    double number = 0;
    // Keeps out signs and exponents, which from_chars would accept: "-8" and "1e3" give 0.
    if (text.find_first_not_of("0123456789.") != text.npos)
        return 0;
    const char* end = text.data() + text.size();
    // The whole text must be used up. "8.1" gives 8.1, but in "8.1.2" the reading stops at the
    // second point, which gives 0. An empty text gives 0 as well.
    return std::from_chars(text.data(), end, number).ptr == end ? number : 0;
}

std::string askDocumentsVersion(PDDoc document)
{
    char* answer = nullptr;
    // In a document without these variables the script's own catch answers 0.0.
    ExecuteDocScript(document,
        "try {event.value = this.ZRVK.PMD_Need_Version;} catch (e) {event.value = 0.0;}", &answer,
        true);
    const HostMemory<char> owned{answer};
    // The version goes into a script without quotes, so what isn't a plain number above 0 is
    // replaced. The answer is copied into the string before owned frees it.
    return answer && versionNumber(answer) > 0 ? answer : "0.0";
}

}

void InstallPMDVersionScripts(
    PDDoc document, const CAS::Text& fieldName, std::string_view requiredVersion)
{
    std::string version = askDocumentsVersion(document);
    // A document that asks for "8.1" keeps it when "7" is required and gets "9" when "9" is. A
    // required version that is no plain number counts as 0 and never wins.
    if (versionNumber(version) < versionNumber(requiredVersion))
        version = requiredVersion;

    const CES::Object doc{CES::GetDocObject(document)};
    const auto toValue
        = [&](const CAS::Text& text) { return CES::Val::fromText(doc.context(), text.handle()); };
    // The script's name takes the field's name as it is; its text takes the escaped one, since
    // there it stands between quotes.
    for (const VersionScript& script : versionScripts)
        doc.prop("addScript")
            .call3(toValue(fill(script.name, fieldName.utf8(), version)),
                toValue(fill(script.text, escaped(fieldName), version)),
                CES::Val::fromBool(doc.context(), true));
}

void RemovePMDFieldScript(PDDoc document, const CAS::Text& fieldName)
{
    const PDNameTree scripts = PDModel.getNameTree(document, "JavaScript"_atom);
    if (!PDModel.isNameTreeValid(scripts))
        return;
    // Must give the same name as the installation did. The pattern has no place for a version, so
    // an empty one does. The scripts shared by all fields stay in the document.
    const CAS::Text name = fill(versionScripts[0].name, fieldName.utf8(), {});
    const bool isASCII = name.utf8().size() == name.utf16Length(); // else it is kept as UTF-16
    const FormString key = FormString::fromText(name.handle())
                               .as(isASCII ? FormString::pdfDocEncoding : FormString::utf16);
    PDModel.removeNameTreeEntry(scripts, key.bytes().data(), key.length());
}
