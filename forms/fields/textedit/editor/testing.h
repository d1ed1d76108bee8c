/*
 * Builds a one-field form, opens the field with a simulated click and drives it by keys, menu
 * items and the pasteboard, as a person would. A test calls edit() or editRich() first; the
 * accessors then look up the live control each time and read its state back. Idle work runs only
 * when asked for, which suspects() does for the spelling.
 */
#pragma once

#include "forms/fields/base/in_place_edit.h"
#include "forms/fields/kinds/text/text_field.h"
#include "forms/fields/textedit/control/edit_control.h"
#include "forms/fields/textedit/editor/editor.h"
#include "forms/fields/textedit/editor/text_spelling.h"
#include "forms/fields/textedit/testing.h"
#include "pellumo/testing/workbench.h"
#include "pellumo/ui/dialogs.h"
#include "pellumo/ui/hands.h"
#include "pellumo/ui/menus.h"
#include "system/pasteboard.h"

#include <gmock/gmock.h>

// The field "a" of a form, while it is being edited.
class EditorTest : public FormFillingTest {
protected:
    using Id = TextAttributeId;
    using Value = TextAttributeValue;

    void TearDown() override
    {
        // This state isn't a member of the fixture, so it would carry over into the next test if
        // it were not reset.
        pellumo::ui::person() = {};
        FormFillingTest::TearDown();
    }

    // With the caret at its end.
    void edit(std::uint32_t flags, const std::string& entries = {})
    {
        showForm({{"a", "/FT /Tx /Ff " + std::to_string(flags) + " " + entries}});
        click("a");
        // The click may leave the caret anywhere in the text, so it is moved to the end
        // explicitly.
        press(endKey, controlKey);
    }
    void editRich(const std::string& body, std::uint32_t flags = flagMultiline,
        const std::string& entries = {})
    {
        showForm({{"a",
            "/FT /Tx /Rect [10 10 190 190] /DS (font: Helvetica 10pt) /Ff "
                + std::to_string(flagRichText | flags) + " " + entries}});
        const std::string value
            = "<body xmlns=\"http://www.w3.org/1999/xhtml\">" + body + "</body>";
        // The value has to be in the field before the click opens the editor on it.
        static_cast<CTextField*>(find("a"))->setRichValueFromText(
            CAS::Text::fromBytes(value.c_str()).handle());
        click("a");
        press(endKey, controlKey);
    }

    PeluTextEditCtrl& control() { return *FindInPlaceEdit(pageView, widgetOf("a")); }
    PeluTextEditor& editor() { return control().getEditor(); }
    std::string text() { return control().getText().utf8(); }
    std::string xhtml() { return control().getValueAsXML().utf8(); }
    std::string selected() { return std::string{editor().getSelection().getText().view()}; }
    std::optional<Value> attribute(Id id, std::uint32_t start, std::uint32_t end)
    {
        // False from the control becomes nullopt, so a test can tell it from a value of zero.
        Value value;
        return control().getRangeAttribute(id, value, start, end) ? std::optional{value}
                                                                  : std::nullopt;
    }

    static bool choose(const char* item)
    {
        return pellumo::ui::choose(pellumo::ui::findMenuItem(item));
    }
    static void paste(const std::string& string)
    {
        // Cleared first, so that no richer flavour of an earlier copy is pasted instead of the
        // string.
        os::generalPasteboard().clear();
        os::generalPasteboard().put(os::stringFlavour, string);
        choose("Paste");
    }

    // The marked words, once all have been checked.
    std::string suspects()
    {
        // An idle check takes one run between blanks, and a text has no more of those than
        // characters: "ab cd" has five characters and two runs.
        for (std::uint32_t i = control().getTextLength(); i > 0; --i)
            pellumo::view::runIdle();
        std::string words;
        for (const xqTextRange& word : editor().getSpelling().getSuspects())
            words += std::string{word.getText().view()} + "\n";
        return words;
    }

    // What another program makes of the input.
    static std::string filtered(const std::string& command, const std::string& input)
    {
        const pellumo::Workbench bench;
        bench.write("input", input);
        const auto outcome = bench.run(command + " <input");
        // ASSERT_TRUE can't stand in a function that returns a value, so after a failure the
        // output is still returned.
        EXPECT_TRUE(outcome.succeeded) << outcome.errors;
        return outcome.output;
    }
};
