/*
 * Checks which fields a signature field locks, when they open again, and what is written to the
 * PDF and digested for it. The tests build small templates from string helpers, open them, and
 * then either call the XFA host table or ask piFieldMDP directly. Signing is only imitated here,
 * by a /V entry in the field's dictionary, so a test has to call lock after sign and unlock after
 * clear itself. Opening another file replaces the document and context that the helpers work on.
 */
#include "forms/document/xfa_form/locks/field_lock.h"
#include "forms/document/xfa_form/testing.h"
#include "forms/host/values/host_memory.h"
#include "forms/host/values/text.h"
#include "pellumo/api/dig_sig.h"
#include "pellumo/api/xfa.h"
#include "pellumo/ui/ui.h"
#include "pellumo/view/input.h"

using namespace testing;

namespace {

class XFALocks : public StaticXFATest {
protected:
    // The manifest goes in as it is, so an empty string makes a signature without one. The type
    // matters as well: with "PDF1.3" a manifest locks nothing, which the field "old" below relies
    // on.
    static std::string signature(
        const std::string& name, const std::string& manifest, const std::string& type = "PDF1.6")
    {
        return "<field name='" + name + "'><ui><signature type='" + type + "'>" + manifest
            + "</signature></ui></field>";
    }
    static std::string include(const std::string& path)
    {
        return "<manifest action='include'><ref>" + path + "</ref></manifest>";
    }
    static std::string text(const std::string& name)
    {
        return "<field name='" + name + "'><ui><textEdit/></ui></field>";
    }

    // openXFA comes first because it leaves form.xdp in the bench's folder. The script makes
    // dynamic.pdf from that, and this file then takes the place of the static form.
    void openDynamic(const std::string& content)
    {
        openXFA("<pageSet><pageArea><contentArea w='200mm' h='200mm'/><medium short='210mm' "
                "long='297mm'/></pageArea></pageSet>"
            + content);
        // Commands run in the bench's folder, from where a relative path would not lead to the
        // script.
        const std::string script
            = std::filesystem::absolute("resources/test-forms/xfa/to_pdf.py").string();
        ASSERT_TRUE(bench.run("python3 " + script + " form.xdp dynamic.pdf --dynamic").succeeded);
        openFile("dynamic.pdf");
        // A failed ASSERT leaves only this helper, not the test that called it, so callers check
        // the context once more.
        ASSERT_TRUE(context) << ::testing::PrintToString(alerts);
    }

    XFANode node(const std::string& name)
    {
        // Unlike field(), which takes "a", this needs the index too: "a[0]" becomes
        // "form[0].a[0]".
        return FindXFAFieldNode(context.get(), xqString("form[0]." + name));
    }
    std::string lockedBy(const std::string& name)
    {
        std::string names;
        // Names are relative to the parent of a[0], so any form asked about here needs a field "a"
        // at its top. Each name ends in a space, and an empty result means that nothing is locked.
        for (const XFANode& locked : piFieldMDP(*context, node(name + "[0]")).getLockedNodes())
            names += std::string(locked->getSOMExpression(node("a[0]")->getParent()).view()) + " ";
        return names;
    }

    // As the signature service does it.
    CosObj sign(const std::string& name)
    {
        const CosObj signed_ = parse("<</Type /Sig /Contents <00> >>");
        Cos.putDictEntry(field(name).getDict(), "V"_atom, signed_);
        return signed_;
    }
    // Takes away the signature alone. The fields stay closed until unlock is called.
    void clear(const std::string& name) { Cos.removeDictEntry(field(name).getDict(), "V"_atom); }
    bool lock(const std::string& name)
    {
        // The flags go in pairs: 4 | 1 = 5 locks and makes read-only, while unlock passes 8 | 2 =
        // 10 to undo both.
        return XFA.applyFieldMDPAccess(
            document, &field(name), piFieldMDP::lock | piFieldMDP::makeReadOnly, true);
    }
    bool unlock(const std::string& name)
    {
        return XFA.applyFieldMDPAccess(
            document, &field(name), piFieldMDP::unlock | piFieldMDP::restoreAccess, true);
    }
    void save()
    {
        SaveParams params;
        params.flags = SaveParams::full;
        PDModel.saveWithParams(document, &params);
    }
    // Whether a person can.
    bool canType(const std::string& name)
    {
        // Types an "x" and compares what the page shows before and after. The focus is cleared
        // before the second look, so that the editing has ended by then. Where typing works, the
        // "x" stays in the field, so a test that compares values later has to reckon with it.
        const std::string before = onPage(name);
        const PageView pageView = PeluView.getPageView(view);
        PeluView.setFocusAnnot(pageView, field(name).getWidget(0)->getAnnot(), nullptr);
        pellumo::view::typeText(pageView, u"x");
        PeluView.clearFocusAnnot(pageView);
        return onPage(name) != before;
    }

    // Works for the entries of the table that hand out bytes and a length. The text is copied with
    // the length that was reported, so it needn't end in a zero, and "none" stands for an entry
    // that returned false.
    template <class Entry> std::string report(const Entry& entry, const std::string& name)
    {
        void* bytes = nullptr;
        std::int32_t length = -1;
        if (!entry(document, &field(name), &bytes, &length))
            return "none";
        const HostMemory<char> held(static_cast<char*>(bytes));
        return {held.get(), static_cast<std::size_t>(length)};
    }
};

}

TEST_F(XFALocks, CoverWhatTheManifestSays)
{
    const std::string box = "<ui><checkButton/></ui><items><text>1</text></items>";
    // References come in two spellings here, "$template.form.b" and the full path with indexes.
    // "twice" has no action, an empty reference, one that leads nowhere and a repeated one.
    openXFA(text("a") + text("b") + "<subform name='part'>" + text("c") + "<exclGroup name='g'>"
        + "<field name='x'>" + box + "</field></exclGroup></subform>"
        + signature("named", include("$template.form.part"))
        + signature("full", include("xfa[0].template[0].form[0].b[0]"))
        + signature("twice",
            "<manifest><ref>$template.form.b</ref><ref/><ref>$template.gone</ref>"
            "<ref>$template.form.b</ref></manifest>")
        + signature("others",
            "<manifest action='exclude'><ref>$template.form.part</ref>"
            "<ref>$template.form.a</ref></manifest>")
        + signature("old", include("$template.form.a"), "PDF1.3") + signature("none", ""));
    ASSERT_TRUE(context);
    // A reference to a subform stands for what is in it. The group g counts as one node, and its
    // member x isn't listed beside it.
    EXPECT_EQ(lockedBy("named"), "part[0].c[0] part[0].g[0] ");
    EXPECT_EQ(lockedBy("full"), "b[0] ");
    // A missing action works like "include", the empty and the lost reference are skipped, and b
    // is listed once though it is named twice.
    EXPECT_EQ(lockedBy("twice"), "b[0] ");
    // Excluding part takes c and g out with it. The rest follows in the template's order,
    // signature fields included, even "others" itself.
    EXPECT_EQ(lockedBy("others"), "b[0] named[0] full[0] twice[0] others[0] old[0] none[0] ");
    // Three reasons for no lock: a type that is too old, no manifest, and a field that isn't for
    // signatures.
    EXPECT_EQ(lockedBy("old") + lockedBy("none") + lockedBy("a"), "");

    CAS::Text method = CAS::Text::fromBytes("FieldMDP"), other = CAS::Text::fromBytes("fieldMDP");
    // The method's name is compared with its case, so "fieldMDP" finds nothing although the field
    // has a lock.
    EXPECT_TRUE(XFA.hasFieldMDPLock(document, &field("named"), method.handle()));
    EXPECT_FALSE(XFA.hasFieldMDPLock(document, &field("named"), other.handle()));
    EXPECT_FALSE(XFA.hasFieldMDPLock(document, &field("old"), method.handle()));
    EXPECT_FALSE(XFA.hasFieldMDPLock(document, &field("a"), method.handle()));
    EXPECT_FALSE(XFA.hasFieldMDPLock(document, nullptr, method.handle()));
}

TEST_F(XFALocks, KeepPeopleOutUntilTheLastSignatureIsCleared)
{
    // c is protected by the template itself. Clearing a signature must give back that access and
    // not simply open the field.
    openXFA(text("a") + text("b") + "<field name='c' access='protected'/>"
        + signature("first", "<manifest action='all'/>")
        + signature("second", include("$template.form.a")));
    ASSERT_TRUE(context);
    sign("first");
    sign("second");
    EXPECT_TRUE(lock("first"));
    // The answer is true although the first signature has closed a already.
    EXPECT_TRUE(lock("second"));
    EXPECT_FALSE(canType("a"));
    EXPECT_FALSE(canType("b"));

    clear("first");
    // The signature has to be gone from /V by now, as fields that a signed field still covers stay
    // closed. That is why b opens and a doesn't.
    EXPECT_TRUE(unlock("first"));
    EXPECT_FALSE(canType("a")) << "the second signature covers it";
    EXPECT_TRUE(canType("b"));
    EXPECT_EQ(node("c[0]")->getText(XFATag::access), "protected");

    save();
    std::filesystem::copy(bench.folder / "form.pdf", bench.folder / "signed.pdf");
    openFile("signed.pdf");
    // No lock call has been made for the reopened copy yet, so the closed field comes from the
    // file and its signature.
    EXPECT_FALSE(canType("a"));
    EXPECT_TRUE(lock("second"));
    clear("second");
    EXPECT_TRUE(unlock("second"));
    EXPECT_TRUE(canType("a"));
}

TEST_F(XFALocks, StandInTheFileAsAReferenceOfTheSignature)
{
    // The umlaut shows that field names survive as Unicode on their way into the PDF.
    openXFA("<field name='ä'/>" + text("a") + signature("named", include("$template.form.ä"))
        + signature("all", "<manifest action='all'/>")
        + signature("empty", include("$template.gone")));
    ASSERT_TRUE(context);
    EXPECT_TRUE(XFA.addFieldMDPReference(document, &field("named"), sign("named")));
    EXPECT_TRUE(XFA.addFieldMDPReference(document, &field("all"), sign("all")));
    const CosObj signedWithout = sign("empty");
    // A lock that names no field is refused: one alert is shown, and the signature dictionary gets
    // no /Reference at all.
    EXPECT_FALSE(XFA.addFieldMDPReference(document, &field("empty"), signedWithout));
    EXPECT_EQ(alerts.size(), 1U);
    EXPECT_FALSE(Cos.dictHasKey(signedWithout, "Reference"_atom));

    // Follows /V, /Reference and the first item down to /TransformParams. It uses EXPECT because
    // ASSERT can't be used in a lambda that returns a value.
    const auto lockOf = [&](const char* name) {
        const CosObj references
            = Cos.getDictEntry(Cos.getDictEntry(field(name).getDict(), "V"_atom), "Reference"_atom);
        EXPECT_EQ(Cos.getArrayLength(references), 1);
        return Cos.getDictEntry(Cos.getArrayItem(references, 0), "TransformParams"_atom);
    };
    EXPECT_EQ(Cos.getNameAtom(Cos.getDictEntry(lockOf("named"), "Action"_atom)), "Include"_atom);
    const CosObj names = Cos.getDictEntry(lockOf("named"), "Fields"_atom);
    ASSERT_EQ(Cos.getArrayLength(names), 1);
    // The file gets the name of the PDF field, with indexes, and not the template path
    // "$template.form.ä".
    EXPECT_EQ(CAS::Text::fromCosObject(Cos.getArrayItem(names, 0)).utf8(), "form[0].ä[0]");
    EXPECT_EQ(Cos.getNameAtom(Cos.getDictEntry(lockOf("all"), "Action"_atom)), "All"_atom);
    // "All" needs no list of names, so /Fields has to be missing and not just empty.
    EXPECT_FALSE(Cos.dictHasKey(lockOf("all"), "Fields"_atom));

    save();
    const std::string file = bench.run("qpdf --json form.pdf").output;
    EXPECT_NE(file.find("/FieldMDP"), file.npos);
    EXPECT_NE(file.find("u:form[0].ä[0]"), file.npos);
}

TEST_F(XFALocks, HaveACanonicalFormThatOthersMakeToo)
{
    // The manifest is written untidily on purpose. In canonical form, action comes before id, one
    // space stands between them, values are in double quotes, the comment is gone and "&amp;"
    // stays escaped.
    openXFA(text("a")
        + signature("s",
            "<manifest id='m'   action=\"include\"><!-- why --><ref>$template.form.a</ref>"
            "<ref>a &amp; b</ref></manifest>"));
    ASSERT_TRUE(context);
    // lxml makes the same canonical form independently, from the first manifest in form.xdp. The
    // empty end keeps print from adding a line break, which would make the texts differ.
    const auto expected = bench.run("/usr/bin/python3 -c \"from lxml import etree; "
                                    "tree = etree.parse('form.xdp'); "
                                    "print(etree.tostring(next(tree.iter('{*}manifest')), "
                                    "method='c14n', exclusive=True, with_comments=False)"
                                    ".decode(), end='')\"");
    ASSERT_TRUE(expected.succeeded) << expected.errors;
    EXPECT_EQ(report(XFA.getFieldMDPReport, "s"), expected.output);
    EXPECT_EQ(report(XFA.getFieldMDPReport, "a"), "none");
}

TEST_F(XFALocks, DigestTheFieldsAsTheyAreSaved)
{
    // Only "free" is excluded, so the digest covers a typed, a hidden and a calculated value as
    // well as the signature field.
    openXFA(text("a") + text("b") + text("free")
            + "<field name='secret'><ui><passwordEdit/></ui></field>"
            + "<field name='sum'><value><integer/></value><calculate override='disabled'>"
            + script("b.rawValue + 1") + "</calculate></field>"
            + signature(
                "s", "<manifest action='exclude'><ref>$template.form.free</ref></manifest>"),
        "<a>one</a>");
    ASSERT_TRUE(context);
    // Done before the first report, so that the sum calculated from b is part of what is compared
    // later.
    type("b", "2");
    const std::string before = report(XFA.getFieldMDPAnalysisLog, "s");
    EXPECT_NE(before.find("one"), before.npos);
    EXPECT_EQ(before.find("\"free\""), before.npos);
    type("free", "anything");
    EXPECT_EQ(report(XFA.getFieldMDPAnalysisLog, "s"), before);

    save();
    std::filesystem::copy(bench.folder / "form.pdf", bench.folder / "saved.pdf");
    openFile("saved.pdf");
    ASSERT_TRUE(context);
    // The form is built anew from the file, yet has to give the same bytes, or an untouched form
    // would look changed after signing.
    EXPECT_EQ(report(XFA.getFieldMDPAnalysisLog, "s"), before);
    type("a", "other");
    EXPECT_NE(report(XFA.getFieldMDPAnalysisLog, "s"), before);
    type("a", "one");
    // Only the present values count: typing the old one again brings the old report back.
    EXPECT_EQ(report(XFA.getFieldMDPAnalysisLog, "s"), before);

    pellumo::ui::setBoolPref("AVPrivate", "LogFieldMDPAnalysis", true);
    type("secret", "hush");
    // The digest must cover the password's value, but the log written to disk may only name the
    // field.
    EXPECT_NE(report(XFA.getFieldMDPAnalysisLog, "s").find("hush"), before.npos);
    pellumo::ui::setBoolPref("AVPrivate", "LogFieldMDPAnalysis", false);
    const std::string log = bench.read("LogFieldMDPAnalysis_current.xml");
    EXPECT_NE(log.find("secret"), log.npos);
    EXPECT_EQ(log.find("hush"), log.npos);
}

TEST_F(XFALocks, AreComparedBetweenTwoVersions)
{
    const std::string content = text("a") + text("b") + signature("s", include("$template.form.a"))
        + signature("other", include("$template.form.b"));
    openXFA(content);
    // document and field() follow the file opened last, so those of the first are kept for the
    // comparison.
    const PDDoc first = document;
    CPDField* const firstField = &field("s");
    std::filesystem::copy(bench.folder / "form.pdf", bench.folder / "copy.pdf");
    openFile("copy.pdf");
    // The first of the pair compares the manifests, the second the locked fields with their
    // values.
    const auto areEqual = [&](const char* name) {
        return std::pair(XFA.fieldMDPManifestsEqual(first, firstField, document, &field(name)),
            XFA.fieldMDPLockedNodesEqual(first, firstField, document, &field(name)));
    };
    EXPECT_EQ(areEqual("s"), std::pair(true, true));
    EXPECT_EQ(areEqual("other"), std::pair(false, false));
    EXPECT_FALSE(XFA.fieldMDPManifestsEqual(first, firstField, document, &field("a")));
    type("b", "changed");
    // b isn't covered by "s", so its new value makes no difference. A new value in a leaves the
    // manifests equal and only the locked fields different.
    EXPECT_EQ(areEqual("s"), std::pair(true, true));
    type("a", "changed");
    EXPECT_EQ(areEqual("s"), std::pair(true, false));
}

TEST_F(XFALocks, CanCoverTheirOwnSignature)
{
    openXFA(text("a") + signature("bare", "", "PDF1.3")
        + signature("has", include("$template.form.a")));
    ASSERT_TRUE(context);
    // "bare" starts with no manifest and the old type, yet locks itself afterwards.
    EXPECT_TRUE(XFA.updateFieldMDPNodes(document, &field("bare")));
    EXPECT_EQ(lockedBy("bare"), "bare[0] ");
    EXPECT_FALSE(XFA.updateFieldMDPNodes(document, &field("has"))) << "the pages are the file's";
    EXPECT_FALSE(XFA.updateFieldMDPNodes(document, &field("a")));

    openDynamic(text("a") + signature("has", include("$template.form.a"))
        + signature("rest", "<manifest action='exclude'/>"));
    ASSERT_TRUE(context);
    EXPECT_TRUE(XFA.updateFieldMDPNodes(document, &field("has")));
    EXPECT_EQ(lockedBy("has"), "a[0] has[0] ");
    // Asking again succeeds without adding a second reference: the manifest still has two
    // children, for a and for the field itself.
    EXPECT_TRUE(XFA.updateFieldMDPNodes(document, &field("has")));
    EXPECT_EQ(piFieldMDP(*context, node("has[0]")).getManifest()->getChildCount(), 2U);
    // A manifest that excludes is left as it is. With nothing excluded, it covers its own field
    // anyway.
    EXPECT_FALSE(XFA.updateFieldMDPNodes(document, &field("rest")));
}

TEST_F(XFALocks, NameTheWholeFormAThousandTimes)
{
    std::string fields, references;
    for (int i = 0; i < 300; ++i)
        fields += text("f" + std::to_string(i));
    for (int i = 0; i < 1000; ++i)
        references += "<ref>$template.form</ref>";
    openXFA(text("a") + fields + signature("s", "<manifest>" + references + "</manifest>"));
    ASSERT_TRUE(context);
    // 300 numbered fields, a and s make 302. The thousand references lead to 302,000 hits, which
    // have to shrink to one of each without taking forever.
    EXPECT_EQ(piFieldMDP(*context, node("s[0]")).getLockedNodes().size(), 302U);
    EXPECT_TRUE(lock("s"));
}
