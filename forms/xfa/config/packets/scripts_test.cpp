/*
 * Runs FormCalc scripts against a document with four packets and compares each outcome as a text.
 * The scripts read and change values, call methods, and remove packets while a variable or a
 * running calculation still refers to them. Some of the values read are themselves calculated by
 * scripts in the packet, so one evaluation can start another.
 */
#include "forms/document/xfa_scripts/formcalc/formcalc_handler.h"
#include "forms/xfa/config/testing.h"
#include "pellumo/testing/plugin_test.h"

#include <gmock/gmock.h>

using namespace XFATesting;
using PacketScripts = pellumo::PluginTest;

namespace {

// A failure shows in two ways: as an error value, of which the message is returned, or as an
// exception, which gives "raised " and its id. The table can so expect either.
std::string outcomeOf(const Packets& document, const char* script)
{
    try {
        const XFAScriptValue result = document.xfa->evaluateScript(script, {});
        // The result is copied into the returned string before the temporary that c_str() points
        // into is gone.
        return (result.isError() ? result.getError().getMessageText() : result.getString()).c_str();
    } catch (const xqExFull& error) {
        return "raised " + std::to_string(error.getFirstMessageId());
    }
}

}

TEST_F(PacketScripts, FormCalcReachesThePacketsAndMayTakeThemAway)
{
    // Makes a seq that has the text "a", a variable v and a script that runs for renderCalc. The
    // script is put between single quotes, so it may not contain any itself.
    const auto calculated = [](const std::string& name, const std::string& script) {
        return "<seq name='" + name + "' xmlns:e='" + XFANamespace::events
            + "' e:event='renderCalc' e:script='" + script + "'>a<var name='v'/></seq>";
    };
    // The three calculations differ in what they do to their own surroundings: the first sets its
    // variable, the second removes its own element, and the third removes the whole packet that it
    // runs in.
    const std::string packets
        = packetOf<XFAConfigurationModelImpl>(
              "<present><copies>2</copies></present><pellumo><own x='y'>z</own></pellumo>")
        + packetOf<XFAConnectionSetModelImpl>("<wsdlConnection name='service'/>")
        + packetOf<XFASourceSetModelImpl>("<source name='table'/>")
        + packetOf<XDCModelImpl>("<pdl>" + calculated("fills", "$vars.v = 7")
            + calculated("leaves", "$.parent.nodes.remove(Ref($))")
            + calculated("ends", "xfa.nodes.remove(Ref($xdc))")
            + "</pdl><deviceInfo><option name='o'>1</option></deviceInfo>");

    // Reading "fills" gives "a7", the text followed by the variable that the calculation has just
    // set. In the line with appendVar both arguments are names of variables: w holds "b" and gets
    // its own value appended, hence "bb". The last rows keep a reference beyond the removal of its
    // packet; the configuration value and the connection still answer, the others raise an error.
    for (const auto& [script, expected] :
        std::initializer_list<std::pair<const char*, const char*>>{
            {"$config.present.copies = $config.present.copies + 1 $config.present.copies", "3"},
            {"Concat($config.pellumo.own.x, $config.pellumo.own)", "yz"},
            {"$connectionSet.service.execute(0)", "0"},
            {"$sourceSet.table.next()", "next"},
            {"$sourceSet.table.isEOF()", "isEOF"},
            {"$vars.w = \"b\" $vars.appendVar(\"w\", \"w\") $vars.w", "bb"},
            {"$xdc.deviceInfo.o.value = 5 $xdc.deviceInfo.o.value", "5"},
            {"$xdc.pdl.fills.value", "a7"},
            {"$xdc.pdl.leaves.value", "a"},
            {"$xdc.pdl.ends.value", "raised 16479"},
            {"var v = Ref($vars) xfa.nodes.remove(Ref($xdc)) v.w", "raised 16479"},
            {"var v = Ref($xdc.pdl.fills) xfa.nodes.remove(Ref($xdc)) v.value", "raised 16479"},
            {"var v = Ref($config.present.copies) xfa.nodes.remove(Ref($config)) v.value = 4 "
             "v.value",
                "4"},
            {"var v = Ref($sourceSet.table) xfa.nodes.remove(Ref($sourceSet)) v.next()",
                "raised 16479"},
            {"var v = Ref($connectionSet.service) xfa.nodes.remove(Ref($connectionSet)) "
             "v.execute(1)",
                "0"},
        }) {
        // Each script gets a document of its own, because many of them change or remove packets
        // that the next one needs.
        const Packets document(packets);
        document.xfa->addScriptHandler(XFAFormCalcScriptHandler(*document.xfa));
        // A part of the outcome is enough, so that a name such as "isEOF" can be found in a longer
        // message.
        EXPECT_THAT(outcomeOf(document, script), testing::HasSubstr(expected)) << script;
    }
}
