/*
 * Checks what happens to a value on its way into a field: what listeners hear, how they refuse,
 * replace or interrupt a commit, how long texts are stored, and whether another program finds the
 * text in a saved file. Most tests take a field with the value "old" from the fixture. Its commit
 * method writes the notifications and the result into one string, so that a single comparison also
 * covers their order.
 */
#include "forms/fields/testing.h"

#include "forms/host/values/text.h"

#include <array>
#include <cstdio>

namespace {

class FieldValueTest : public FieldsTest {
protected:
    CPDField* textField()
    {
        newForm({"<< /T (a) /FT /Tx /V (old) /Subtype /Widget >>"});
        return find("a");
    }

    // Commits, and tells what was heard: the proposed value, then the written one.
    std::string commit(CPDField* field, const std::string& text)
    {
        std::string heard;
        // Added after the listeners that a test has set up itself, so it hears the text as they
        // left it.
        const TestListener before{FormsNotification::FieldValueWillChange,
            [&](auto& record) { heard += "will " + bytesOf(record.value) + "; "; }};
        const TestListener after{FormsNotification::FieldValueDidChange,
            [&](auto& record) { heard += "did " + bytesOf(record.value) + "; "; }};
        // The listeners add to the string while setValueText runs, so yes or no comes last.
        heard += field->setValueText(plain(text)) ? "yes" : "no";
        return heard;
    }
};

// Catches standard output only. If the program can't be started, the text stays empty and a search
// in it finds nothing.
std::string outputOf(const std::string& command)
{
    std::string output;
    FILE* pipe = popen(command.c_str(), "r");
    std::array<char, 4096> part;
    while (const std::size_t count = fread(part.data(), 1, part.size(), pipe))
        output.append(part.data(), count);
    pclose(pipe);
    return output;
}

}

TEST_F(FieldValueTest, ACommitIsHeardOfBeforeAndAfterButOnlyWhenItChangesTheValue)
{
    CPDField* field = textField();
    EXPECT_EQ(commit(field, "new"), "will new; did new; yes");
    EXPECT_EQ(valueOf(field), "new");
    EXPECT_EQ(commit(field, "new"), "no");
    EXPECT_EQ(commit(field, ""), "will ; did ; yes");
    // The field is in no group with a value, so emptying it removes the entry instead of storing a
    // blank one.
    EXPECT_FALSE(Cos.dictHasKey(field->getDict(), "V"_atom));
    // A missing entry equals the null object made from an empty text, so nobody is told again.
    EXPECT_EQ(commit(field, ""), "no");
}

TEST_F(FieldValueTest, ListenersHaveTheirSayBeforeTheValueIsWritten)
{
    CPDField* field = textField();
    {
        // Each listener lives in a block of its own, so that it is gone before the next case.
        const TestListener refuses{
            FormsNotification::FieldValueWillChange, [](auto& record) { record.result = 1; }};
        EXPECT_EQ(commit(field, "refused"), "will refused; no");
        EXPECT_EQ(valueOf(field), "old");
    }
    {
        const TestListener replaces{FormsNotification::FieldValueWillChange, [&](auto& record) {
                                        // setValue compares this with the text it proposed, and
                                        // makes a new object to store from it.
                                        record.value = plain("12.00");
                                        record.changed = 1;
                                    }};
        EXPECT_EQ(commit(field, "12"), "will 12.00; did 12.00; yes");
        EXPECT_EQ(valueOf(field), "12.00");
    }
    {
        bool isFirst = true;
        const TestListener commitsToo{FormsNotification::FieldValueWillChange, [&](auto& record) {
                                          // The inner commit calls this listener again, which then
                                          // finds false and doesn't commit a third time. The inner
                                          // value is written first and the outer one over it.
                                          if (std::exchange(isFirst, false))
                                              record.field->setValueText(plain("inner"));
                                      }};
        EXPECT_TRUE(field->setValueText(plain("outer")));
        EXPECT_EQ(valueOf(field), "outer");
    }
}

TEST_F(FieldValueTest, ListenersMayDeleteTheField)
{
    for (const auto when :
        {FormsNotification::FieldValueWillChange, FormsNotification::FieldValueDidChange}) {
        CPDField* field = textField();
        const TestListener deletes{
            when, [&](auto& record) { tree->forgetFieldDict(record.field->getDict(), false); }};
        // Deleted before the change, the field gets no value and the commit answers false. Deleted
        // after it, the value was already written, so the answer is true.
        EXPECT_EQ(
            field->setValueText(plain("new")), when == FormsNotification::FieldValueDidChange);
    }
}

TEST_F(FieldValueTest, LongValuesBecomeCompressedStreams)
{
    CPDField* field = textField();
    // Each x takes one byte, so the first text is exactly as long as a string may be.
    for (const auto& [length, kind] :
        {std::pair{32765, CosKind::string}, {40000, CosKind::stream}}) {
        const std::string text(length, 'x');
        field->setValueText(plain(text));
        CosObj value = Cos.getDictEntry(field->getDict(), "V"_atom);
        EXPECT_EQ(Cos.getObjectType(value), kind);
        // The text reads back the same from either kind.
        EXPECT_EQ(valueOf(field), text);
    }
}

TEST_F(FieldValueTest, OtherProgramsReadWhatWasSaved)
{
    for (const auto& [file, name] : std::initializer_list<std::pair<const char*, const char*>>{
             {"test-forms/reportlab.pdf", "person.name"},
             {"test-forms/libreoffice.pdf", "remarks"},
             {"test-forms/object-streams.pdf", "first"},
             {"sample.pdf", "notes"},
         }) {
        openFields(file);
        CPDField* field = find(name);
        ASSERT_TRUE(field) << file;
        EXPECT_TRUE(field->setValueText(plain("typed just now")));
        const std::string saved = newFile("saved.pdf");
        // The parameters hold only the bare path, so its owner must live until the file is saved.
        const OwnedPath path = pathOf(saved);
        SaveCopyParams parameters;
        parameters.path = path.get();
        PDModel.saveDocWithParams(document, &parameters);
        // qpdf reads the file from disk on its own, so this doesn't rest on the code that wrote
        // it. The key limits its output to the form.
        EXPECT_NE(outputOf("qpdf --json --json-key=acroform " + saved).find("typed just now"),
            std::string::npos)
            << file;
    }
}
