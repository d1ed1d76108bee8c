/*
 * Builds three JavaScript texts from tables and puts them into the document's JavaScript name
 * tree. AddVersionCheckScripts picks the row for the form's version. From it writeMessages makes
 * the texts shown to the user, writeNeeds the version wanted and the update address, and
 * writeCheck the test that asks the user. In the viewer the scripts share the object ZRVK: the
 * first creates it, the second fills in what is needed, and the third reads both. They depend on
 * running in that order, which their names secure.
 */
#include "forms/document/xfa_output/pdf/entries/version_check.h"

#include "forms/document/xfa_output/pdf/entries/name_trees.h"
#include "forms/fields/above/scripts.h"
#include "forms/host/tables/atoms.h"
#include "forms/host/values/text.h"
#include "forms/util/pdf/pdf_objects.h"
#include "forms/util/strings/engine_strings.h"
#include "pellumo/api/pd_model.h"

#include <algorithm>
#include <span>
#include <string>

namespace {

// What a viewer does that is older than `below`, or any other where that is empty.
struct Step {
    // The values index the actions array in writeStep, so both must keep the same order.
    enum Kind { openPage, launchPage, showAddress, findUpdate };

    // Pasted without quotes as a number into a comparison with app.viewerVersion.
    std::string_view below;
    Kind kind;
    std::string_view message; // the variable that holds it
    // A JavaScript object literal, pasted as the argument of app.findComponent. Only findUpdate
    // uses it.
    std::string_view component = {};
    // When true, the step sets the viewer's _Value_Asked variable, which silences the check from
    // then on. When false, a later run of the check may ask again.
    bool isLast = true; // nobody is asked again
};

struct Requirement {
    std::int64_t since; // of the forms' versions
    std::string_view viewer, xfa;
    // With "XFA1_6" the address ends in "&w=XFA1_6". When empty it ends in "&r=" and the version
    // needed.
    std::string_view query; // which tells the page what is wanted; else it is the viewer's version
    std::span<const Step> freeViewer, otherViewers;
};

// Where cDesc names a ZRVK variable, the messages script must have defined it before the check
// runs.
constexpr std::string_view xfaUpdate
    = R"({cType:"Plugin", cName:"XFA", cDesc: ZRVK.Viewer_string_Update_Desc})",
    freeUpdate = R"({cType:"Plugin", cName:"XFA", cDesc: ZRVK.Viewer_string_Update_Ovelin_Desc})",
    freeViewer7 = R"({cType:"App", cName:"Ovelin7", cDesc: ZRVK.Viewer_string_Update_Ovelin_Desc})",
    xfa26 = R"({cType:"Plugin", cName:"XFA", cVer:"2.6"})",
    xfa28 = R"({cType:"Plugin", cName:"XFA", cVer:"2.8"})";

// In each of these tables the limits rise and the last one is empty. writeSteps turns the rows
// into an if/else chain, so a higher limit placed first would hide the lower ones, and an empty
// one before the end would break the chain.
constexpr Step free21[] = {{"6.01", Step::openPage, "Viewer_Form_string_Ovelin_Older"},
    {"", Step::findUpdate, "Viewer_Form_string_Ovelin_601", freeUpdate}};
constexpr Step other21[] = {{"6", Step::showAddress, "Viewer_Form_string_Viewer_Older"},
    {"6.01", Step::showAddress, "Viewer_Form_string_Viewer_60"},
    {"", Step::findUpdate, "Viewer_Form_string_Viewer_601", xfaUpdate}};
constexpr Step free22[] = {{"6.0", Step::openPage, "Viewer_Form_string_Ovelin_5x"},
    {"7.0", Step::findUpdate, "Viewer_Form_string_Ovelin_601", freeViewer7},
    {"", Step::findUpdate, "Viewer_Form_string_Ovelin_6_7x", freeUpdate}};
constexpr Step other22[] = {{"7.0", Step::showAddress, "Viewer_Form_string_Viewer_Older"},
    {"", Step::findUpdate, "Viewer_Form_string_Viewer", xfaUpdate}};
constexpr Step free25[] = {{"8.0", Step::openPage, "Ovelin_string_Need_New_Version_Msg"},
    {"", Step::findUpdate, "Viewer_Form_string_Viewer", xfaUpdate, false}};
constexpr Step other25[] = {{"7.0", Step::showAddress, "Viewer_Form_string_Viewer_Older"},
    {"8.0", Step::launchPage, "Viewer_Form_string_Viewer"},
    {"", Step::findUpdate, "Viewer_Form_string_Viewer", xfaUpdate}};
constexpr Step free26[] = {{"8.0", Step::openPage, "Ovelin_string_Need_New_Version_Msg"},
    {"", Step::findUpdate, "Viewer_Form_string_Viewer", xfa26, false}};
constexpr Step other26[] = {{"7.0", Step::showAddress, "Viewer_Form_string_Viewer_Older"},
    {"8.0", Step::launchPage, "Viewer_Form_string_Viewer"},
    {"", Step::findUpdate, "Viewer_Form_string_Viewer", xfa26}};
constexpr Step free28[] = {{"9.0", Step::openPage, "Ovelin_string_Need_New_Version_Msg"},
    {"", Step::findUpdate, "Viewer_string_Need_New_Version_Msg_Updater", xfa28, false}};
constexpr Step other28[] = {{"7.0", Step::showAddress, "Viewer_string_Need_New_Version_Msg_Old"},
    {"9.0", Step::launchPage, "Viewer_string_Need_New_Version_Msg"},
    {"", Step::findUpdate, "Viewer_string_Need_New_Version_Msg_Updater", xfa28}};

// The first whose version isn't above that of the form.
constexpr Requirement requirements[] = {{28, "9.0", "2.8", "", free28, other28},
    {26, "8.1", "2.6", "", free26, other26}, {25, "8.0", "2.5", "", free25, other25},
    {24, "7.0", "2.1", "XFA1_6", free22, other22}, {22, "7.0", "2.0", "XFA1_6", free22, other22},
    {21, "6.03", "1.2", "XFA1_5", free21, other21}};

// The variable becomes a member of ZRVK, so each name used by a Step or a component has to appear
// in the common table or in the one for that version.
struct Message {
    std::string_view variable;
    std::uint16_t id;
};
constexpr Message commonMessages[] = {{"LANGUAGE", 12613}, {"Viewer_string_Title", 12614},
    {"Viewer_string_Update_Desc", 12615}, {"Ovelin_string_Need_New_Version_Msg", 12616}};
constexpr Message messagesUntil27[] = {{"Viewer_string_Update_Ovelin_Desc", 12625},
    {"Viewer_Form_string_Ovelin_601", 12617}, {"Viewer_Form_string_Ovelin_Older", 12618},
    {"Viewer_Form_string_Viewer_601", 12619}, {"Viewer_Form_string_Viewer_60", 12620},
    {"Viewer_Form_string_Viewer_Older", 12621}, {"Viewer_Form_string_Ovelin_5x", 12622},
    {"Viewer_Form_string_Ovelin_6_7x", 12623}, {"Viewer_Form_string_Viewer", 12624}};
// Resource 12621 serves both tables, under a different variable in each.
constexpr Message messagesFrom28[] = {{"Viewer_string_Need_New_Version_Msg_Old", 12621},
    {"Viewer_string_Need_New_Version_Msg", 12626},
    {"Viewer_string_Need_New_Version_Msg_Updater", 12627}};

std::string writeMessages(std::int64_t version)
{
    // Keeps a ZRVK object that another script has already made, together with its members.
    std::string script = "if (typeof(this.ZRVK) == \"undefined\")\n   this.ZRVK = new Object();\n";
    const auto add = [&](std::span<const Message> messages) {
        for (const auto& [variable, id] : messages) {
            xqString text = xqString::fromResource(id);
            // Backslashes go first. The other way round, the backslash put before a quote would
            // itself be doubled, and the quote would end the JavaScript string early.
            text.replaceAll("\\", "\\\\").replaceAll("\"", "\\\"");
            script.append("ZRVK.").append(variable).append(" = \"");
            script.append(text.view()).append("\";\n");
        }
    };
    add(commonMessages);
    add(version < 28 ? std::span<const Message>(messagesUntil27) : messagesFrom28);
    return script;
}

// Replacements run one after another over the whole text, so a value put in early may hold
// placeholders that a later pair fills.
std::string replaced(std::string_view pattern,
    std::initializer_list<std::pair<std::string_view, std::string_view>> replacements)
{
    xqString text(pattern);
    for (const auto& [placeholder, replacement] : replacements)
        text.replaceAll(placeholder, replacement);
    return std::string(text.view());
}

std::string writeNeeds(const Requirement& needed)
{
    std::string script;
    // Only sets the flag where it is missing, so an answer given earlier isn't forgotten.
    for (const char* viewer : {"Ovelin", "Viewer"})
        script += replaced(R"(if (typeof(ZRVK.%viewer_Value_Asked) == "undefined")
   ZRVK.%viewer_Value_Asked = false;
)",
            {{"%viewer", viewer}});
    // The needed version can only go up. If another script has already asked for 9.0, one that
    // wants 8.0 leaves the version, address and query alone.
    for (const char* viewer : {"Ovelin", "Viewer"})
        script += replaced(
            R"(if (typeof(ZRVK.%viewer_Need_Version) == "undefined" || ZRVK.%viewer_Need_Version < %version)
{
   ZRVK.%viewer_Need_Version = %version;
   ZRVK.%viewer_Value_New_Version_URL = "%address";
   ZRVK.SYSINFO = "?p=" + app.platform + "&v=" + app.viewerVersion + "&l=" + app.language + "&c=" + app.viewerType + %query;
}
)",
            {{"%query",
                 needed.query.empty() ? "\"&r=\" + ZRVK.%viewer_Need_Version"
                                      : "\"&w=" + std::string(needed.query) + "\""},
                {"%viewer", viewer}, {"%version", needed.viewer},
                {"%address", viewerUpdateAddress}});
    return script;
}

// Gives one statement for the viewer. The message and component go in as script text, not as
// quoted strings.
std::string writeStep(const Step& step, std::string_view viewer)
{
    constexpr std::string_view actions[] = {
        "if (app.alert(ZRVK.%message, 1, 1) == 1)\n"
        "               this.getURL(ZRVK.%viewer_Value_New_Version_URL + ZRVK.SYSINFO, false);",
        "if (app.alert(ZRVK.%message, 1, 1) == 1)\n"
        "               app.launchURL(ZRVK.%viewer_Value_New_Version_URL + ZRVK.SYSINFO, true);",
        "app.response({cQuestion: ZRVK.%message, cDefault: ZRVK.%viewer_Value_New_Version_URL + "
        "ZRVK.SYSINFO, cTitle: ZRVK.Viewer_string_Title});",
        "if (app.alert(ZRVK.%message, 1, 1) == 1)\n"
        "               app.findComponent(%component);",
    };
    return replaced(actions[step.kind],
        {{"%message", step.message}, {"%viewer", viewer}, {"%component", step.component}});
}

// For free21 this gives "if (app.viewerVersion < 6.01) {...} else {...}". The row with the empty
// limit writes no condition and so becomes the final else.
std::string writeSteps(std::span<const Step> steps, std::string_view viewer)
{
    std::string script;
    for (const Step& step : steps) {
        script += &step == steps.data() ? "         " : "         else ";
        if (!step.below.empty())
            script.append("if (app.viewerVersion < ").append(step.below).append(")");
        script.append("\n         {\n            ").append(writeStep(step, viewer)).append("\n");
        if (step.isLast)
            script.append("            ZRVK.").append(viewer).append("_Value_Asked = true;\n");
        script += "         }\n";
    }
    return script;
}

// The user is asked only if xfa_installed or xfa_version is undefined, or the version is below the
// row's, such as 2.8. Which branch runs then depends on app.viewerType, and each branch has its
// own flag for having asked.
std::string writeCheck(const Requirement& needed)
{
    constexpr std::string_view frame
        = R"(if (typeof(xfa_installed) == "undefined" || typeof(xfa_version) == "undefined" || xfa_version < %xfa)
{
   if (app.viewerType == "Ovelin")
   {
      if (ZRVK.Ovelin_Value_Asked != true)
      {
%freeViewer      }
   }
   else
   {
      if (ZRVK.Viewer_Value_Asked != true)
      {
%otherViewers      }
   }
}
)";
    return replaced(frame,
        {{"%xfa", needed.xfa}, {"%freeViewer", writeSteps(needed.freeViewer, "Ovelin")},
            {"%otherViewers", writeSteps(needed.otherViewers, "Viewer")}});
}

}

void AddVersionCheckScripts(PDDoc document, std::int64_t templateVersion)
{
    // A version of 0 counts as 36 and so gets the newest row.
    const std::int64_t version = templateVersion == 0 ? 36 : templateVersion;
    // Rows go from newest to oldest and the first match wins: 33 takes the row of 28, 23 the row
    // of 22, and 20 finds none, so the document stays as it is.
    const auto needed = std::ranges::find_if(
        requirements, [&](const Requirement& row) { return version >= row.since; });
    if (needed == std::end(requirements))
        return;
    const CosDoc file = PDModel.getCosDoc(document);
    const PDNameTree scripts = PDModel.createNameTree(document, "JavaScript"_atom);
    // A barcode's own check has two of the names. Both texts are kept then.
    const auto add = [&](std::string_view name, std::string script) {
        const CosObj known = FindNameTreeEntry(scripts, name);
        if (IsDict(known)) {
            const CAS::Text text = CAS::Text::fromCosObject(Cos.getDictEntry(known, "JS"_atom));
            // Makes a second call with the same texts harmless: a script already contained in the
            // entry isn't added again.
            if (text.utf8().find(script) != std::string::npos)
                return;
            // The older text stays in front and runs first, with the new one on the next line.
            script.insert(0, std::string(text.utf8()) + "\n");
        }
        const CosObj action = Cos.newDictionary(file, true, 2);
        Cos.putDictEntry(action, "S"_atom, Cos.newName(file, false, "JavaScript"_atom));
        Cos.putDictEntry(action, "JS"_atom,
            MakeCosStringOrStream(
                file, NewASTextFromXQString(xqString(script)).getBytes(CAS::TextFormat::pdf), 0));
        PDModel.putNameTreeEntry(scripts, NewStringObject(file, name), action);
    };
    // They run in the order of their names.
    add("!ZRVK::0100_VersChkStrings", writeMessages(version));
    // "VersChkStrings" sorts before "VersChkVars", so ZRVK exists when this script uses it. The
    // check has 0200 in its name and comes after both.
    add("!ZRVK::0100_VersChkVars", writeNeeds(*needed));
    add("!ZRVK::0200_VersChkCode_XFACheck", writeCheck(*needed));
}
