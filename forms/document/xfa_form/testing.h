/*
 * Builds XFA forms from template text, turns them into PDFs with a Python script and opens them
 * for tests. A test passes the content of the root subform to openXFA() or openLive(), which write
 * form.xdp, run to_pdf.py and load form.pdf; that sets the view, document and context the other
 * helpers read. Values are then entered through the document's fields, and read there or in the
 * form. Options and root attributes go into the file, so they have to be set before it is opened.
 * The table of typed entries belongs to the fields that typedFields() builds.
 */
#pragma once

#include "forms/document/scripts/testing.h"
#include "forms/document/xfa_form/display/xfa_display.h"
#include "forms/document/xfa_form/document_context.h"
#include "forms/document/xfa_form/editors/client_manager.h"
#include "forms/document/xfa_form/events/event_dispatch.h"
#include "forms/document/xfa_form/rendering/form_rendering.h"
#include "forms/xfa/layout/layout_queries.h"
#include "forms/xfa/template/containers/excl_group.h"
#include "pellumo/testing/workbench.h"

// What people type in their languages, and what the data then hold. Nothing for what is refused.
struct TypedEntry {
    // Both the name and the locale of a subform in typedFields(), so a new locale here needs a
    // subform there.
    const char* locale;
    const char* field; // of typedFields()
    std::u16string_view typed;
    const char* stored;
};
// A percentage is stored as a fraction: 12.345% would be 0.12345, five decimals where the field
// allows four, so nothing is stored. A picture that names a locale goes before the subform's own:
// 1,234 typed into "german" is 1.234, although that subform is en_US. The field with a text value
// keeps the leading zero of 01234.
inline constexpr TypedEntry typedEntries[] = {
    {"en_US", "number", u"1,234.5", "1234.5"},
    {"en_US", "edited", u"1,234.5", "1234.5"},
    {"en_US", "number", u".", ""},
    {"en_US", "percent", u"5%", "0.05"},
    {"en_US", "percent", u"12.345%", ""}, // with four decimals
    {"en_US", "date", u"1/5/2024", "2024-01-05"},
    {"en_US", "share", u"19%", "0.19"},
    {"en_US", "date", u"2024/1/5", "2024-01-05"},
    {"en_US", "date", u"February 1, 2024", "2024-02-01"},
    {"en_US", "date", u"soon", ""},
    {"en_US", "time", u"9:05", "09:05:00"},
    {"en_US", "time", u"2:30 PM", "14:30:00"},
    {"en_US", "time", u"8:00:00", "08:00:00"},
    {"de_DE", "number", u"1.234,5", "1234.5"},
    {"de_DE", "edited", u"1.500", "1500"},
    {"de_DE", "edited", u"0.500", "0.5"},
    {"en_US", "number", u"0,500", ""},
    {"en_US", "edited", u"0,500", ""},
    {"de_DE", "currency", u"12,50 €", "12.5"},
    {"de_DE", "percent", u"1200%", "12"},
    {"de_DE", "rate", u"12 %", "0.12"},
    {"de_DE", "share", u"5,5%", "0.055"},
    {"de_DE", "number", u"\u20136", "-6"},
    {"de_DE", "number", u"1/2", ""},
    {"en_US", "number", u"2x 50", ""},
    {"en_US", "number", u"5e3", ""},
    {"en_US", "number", u"1 234", "1234"},
    {"en_US", "german", u"1.234,5", "1234.5"}, // as its page shows it
    {"en_US", "german", u"1,234", "1.234"},
    {"en_US", "germanDate", u"2.1.2024", "2024-01-02"},
    {"en_US", "germanDate", u"2/1/24", ""},
    {"de_DE", "amountOfText", u"1234,5", "1234.5"},
    {"de_DE", "amountOfText", u"01234", "01234"},
    {"de_DE", "list", u"13,5", "13.5"},
    {"de_DE", "list", u"much", ""},
    {"de_DE", "dates", u"31.1.2024", "2024-01-31"},
    {"de_DE", "anyWidget", u"12,5", "12.5"},
    {"de_DE", "signed", u"12,50 CR", "-12.5"},
    {"de_DE", "date", u"5.1.2024", "2024-01-05"},
    {"de_DE", "date", u"1. Februar 2024", "2024-02-01"},
    {"fr_FR", "number", u"1 234,5", "1234.5"},
    {"fr_FR", "percent", u"12,5 %", "0.125"},
    {"fr_FR", "date", u"5/1/2024", "2024-01-05"},
    {"fr_FR", "date", u"01/02/24", "2024-02-01"},
    {"fr_FR", "date", u"1 février 2024", "2024-02-01"},
    {"ar_SA", "number", u"١٬٢٣٤٫٥", "1234.5"},
    {"ar_SA", "number", u"1,234.5", "1234.5"},
    {"ar_SA", "edited", u"١٢٣٤٫٥", "1234.5"},
    {"ar_SA", "number", u"١٬٢٣٫٥", ""},
    {"ar_SA", "currency", u"ر.س.٥٫٠٠", "5"},
    {"ar_SA", "percent", u"5%", "0.05"},
    {"ar_SA", "percent", u"٥٪", "0.05"},
    {"ar_SA", "date", u"٥/١/٢٠٢٤", "2024-01-05"},
    {"ar_SA", "time", u"9:05", "09:05:00"},
    {"ar_SA", "time", u"٩:٠٥", "09:05:00"},
    {"ja_JP", "number", u"1,234.5", "1234.5"},
    {"ja_JP", "currency", u"￥1,200", "1200"},
    {"ja_JP", "currency", u"¥1,234", "1234"},
    {"ja_JP", "currency", u"1,234円", "1234"},
    {"ja_JP", "percent", u"10％", "0.1"},
    {"ja_JP", "date", u"2024/1/5", "2024-01-05"},
    {"ja_JP", "date", u"2024年2月1日", "2024-02-01"},
    {"ja_JP", "time", u"14:05", "14:05:00"},
};
// A subform for each language.
inline std::string typedFields()
{
    // The second argument stands within ui, so a picture there is for editing; one within format
    // in the third is for display. The text goes in unescaped and has to be valid XML.
    const auto field = [](const std::string& name, const std::string& ui, const std::string& rest) {
        return "<field name='" + name + "' w='2in' h='0.3in'><ui>" + ui + "</ui>" + rest
            + "</field>";
    };
    const auto picture = [](const std::string& text) { return "<picture>" + text + "</picture>"; };
    const std::string number = "<numericEdit/>", date = "<dateTimeEdit/>",
                      list = "<choiceList textEntry='1'/>",
                      decimal = "<value><decimal fracDigits='4'/></value>";
    std::string all;
    // Each subform sets its own locale in place of the en_US of the root. The field names repeat
    // between them, so a test names the subform as well: inForm() turns "de_DE[0].number" into
    // "form[0].de_DE[0].number[0]".
    for (const std::string locale : {"en_US", "de_DE", "fr_FR", "ar_SA", "ja_JP"})
        all += "<subform layout='tb' name='" + locale + "' locale='" + locale + "'>"
            + field("number", number, decimal)
            + field("edited", number + picture("num{z,zzz,zz9.99}"), decimal)
            + field(
                "currency", number, decimal + "<format>" + picture("num.currency{}") + "</format>")
            + field(
                "signed", number, decimal + "<format>" + picture("num{zz,zz9.99 CR}") + "</format>")
            + field("share", number, decimal + "<format>" + picture("num.percent{}") + "</format>")
            + field("percent", number, decimal + "<format>" + picture("num{zz9.9%}") + "</format>")
            + field("rate", number + picture("num.percent{}"), decimal)
            + field("german", number + picture("num(de_DE){zz,zz9.99}"),
                decimal + "<format>" + picture("num(de_DE){zz,zz9.99}") + "</format>")
            + field("germanDate", date,
                "<value><date/></value><format>" + picture("date.short(de_DE){}") + "</format>")
            + field("amountOfText", number, "<value><text/></value>")
            + field("list", list, decimal + "<items><decimal>12.5</decimal></items>")
            + field("dates", list, "<value><date/></value><items><date>2024-01-01</date></items>")
            + field("anyWidget", "<defaultUi/>", decimal)
            + field("date", date, "<value><date/></value>")
            + field("time", date, "<value><time/></value>") + "</subform>";
    return all;
}

// A PDF with an XFA form, opened from its file as people open it. Its page has a field for each one
// of the template.
class StaticXFATest : public FormScriptTest {
protected:
    // What stands in the root subform, "form", and in its data. The configuration may be another
    // than one that makes the form interactive.
    void openXFA(
        const std::string& content, const std::string& data = {}, const std::string& config = {})
    {
        // The data stand in an element named like the root subform, so that they are matched with
        // its fields by name. Content, data and configuration are put in as they are; a bare & or
        // < in them would break the XML.
        bench.write("form.xdp",
            "<xfa>" + config + "<template xmlns='http://www.xfa.org/schema/xfa-template/3.6/'>"
                + "<subform name='form' locale='en_US' " + rootAttributes + ">" + content
                + "</subform></template>"
                + "<xfa:datasets "
                  "xmlns:xfa='http://www.xfa.org/schema/xfa-data/1.0/'><xfa:data><form>"
                + data + "</form></xfa:data></xfa:datasets></xfa>");
        makePDF();
        openFile("form.pdf");
    }
    void makePDF()
    {
        // Made absolute, so that the script is found whatever folder the command runs in.
        const std::string script
            = std::filesystem::absolute("resources/test-forms/xfa/to_pdf.py").string();
        const auto made = bench.run("python3 " + script + " form.xdp form.pdf" + pdfOptions);
        // A failed assertion leaves by a plain return, which is why this function has to return
        // void.
        ASSERT_TRUE(made.succeeded) << made.errors;
    }
    // Opens the last form once more, with its pages written into the document.
    void openWritten()
    {
        // This replaces the options, so --dynamic of the live tests is gone too, and it holds for
        // later calls of makePDF(). The form.xdp on disk is used again, so openXFA() must have run
        // before.
        pdfOptions = " --written";
        makePDF();
        openFile("form.pdf");
    }
    void openFile(const std::string& name)
    {
        // The document is got from the view and the context from the document, so the order
        // matters.
        view = open(bench.folder / name);
        document = PeluView.getPDFDocument(view);
        context = FindDocumentContext(document, true);
    }

    // The form's own value, and that of the document's field.
    std::string inForm(const std::string& name)
    {
        // Reads the node of the form and not the field on the page, so comparing it with onPage()
        // shows whether both hold the same. A missing node gives "no field", which can be told
        // from an empty value.
        const XFANode node = FindXFAFieldNode(context.get(), xqString("form[0]." + name + "[0]"));
        return node ? std::string(GetXFARawValueText(*node).view()) : "no field";
    }
    std::string onPage(const std::string& name) { return valueOf("form[0]." + name + "[0]"); }
    // What is found is dereferenced at once, so the field has to exist.
    CPDField& field(const std::string& name) { return *find("form[0]." + name + "[0]"); }
    // As a person does it.
    void type(const std::string& name, const std::string& value)
    {
        // Goes in through the document's field, so inForm() shows afterwards whether the value has
        // reached the form.
        field(name).setValueText(text(value));
    }

    static std::string script(const std::string& text)
    {
        // CDATA lets the script hold < and & as they are, but it must not contain ]]>.
        return "<script contentType='application/x-javascript'><![CDATA[" + text + "]]></script>";
    }
    static std::string pushButton(const std::string& name, const std::string& scriptText)
    {
        // The script hangs on the click activity, which press() fires for a field of this name.
        return "<field name='" + name + "'><ui><button/></ui><event activity='click'>"
            + script(scriptText) + "</event></field>";
    }
    void press(const std::string& name)
    {
        const XFANode node = FindXFAFieldNode(context.get(), xqString("form[0]." + name + "[0]"));
        XFAEventInfo event;
        event.name = XFAActivityCode::click;
        event.target = node;
        // Fired at the node itself, without a mouse position, so the button needs no place on a
        // page. click() of the live tests goes through the page view instead.
        context->events().fireEvent(XFAActivity::click, node, event);
    }

    pellumo::Workbench bench;
    xqRef<piDocumentContext> context; // null while the document has no form that is loaded
    // Each option starts with a space, since the text is put straight behind form.pdf in the
    // command.
    std::string pdfOptions; // of to_pdf.py
    // Goes into the opening tag behind the locale, for example layout='tb'.
    std::string rootAttributes; // of the form's root subform
};

// A form whose pages are drawn live. The root subform places its content by its coordinates.
class LiveXFATest : public StaticXFATest {
protected:
    // Set on construction, so that it holds before a test opens its form.
    LiveXFATest() { pdfOptions = " --dynamic"; }

    void openLive(const std::string& content, const std::string& data = {})
    {
        // The content area begins at 10pt, 20pt, so a field at x='0pt' y='0pt' in the root shows
        // 10pt from the left and 20pt from the top of the page. The area ends at 590pt of 612pt
        // across and 720pt of 792pt down.
        openXFA("<pageSet><pageArea name='P'><contentArea x='10pt' y='20pt' w='580pt' h='700pt'/>"
                "<medium stock='letter' short='612pt' long='792pt'/></pageArea></pageSet>"
                + content,
            data);
    }
    XFANode node(const std::string& name)
    {
        // No [0] is added at the end, unlike in inForm(), so the name can carry an index of its
        // own, as in "row[1]".
        return FindXFAFieldNode(context.get(), xqString("form[0]." + name));
    }
    piXFADisplay& display() { return context->rendering().getClientManager()->getDisplay(); }
    // In the middle of its widget.
    void click(const std::string& name)
    {
        // The layout gives the piece that stands for the node, and the display gives its rectangle
        // in device coordinates. With left at 100 and right at 140 the click lands at 120. The
        // node must have been laid out, as the piece is dereferenced.
        const XFALayoutNode piece = FindLayoutNode(context->getLayout(), node(name));
        const DeviceRect rect = display().getNodeDeviceRect(*piece, true);
        pellumo::view::click(
            PeluView.getPageView(view), (rect.left + rect.right) / 2, (rect.top + rect.bottom) / 2);
    }
};
