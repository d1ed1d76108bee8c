#pragma once

#include "forms/fields/appearance/inherited_entries.h"
#include "forms/fields/appearance/testing.h"
#include "forms/fields/base/field.h"
#include "forms/fields/tree/field_tree.h"
#include "forms/fields/tree/field_tree_notifications.h"
#include "forms/host/tables/host_calls.h"
#include "forms/host/tables/notifications.h"
#include "forms/util/pdf/pdf_objects.h"
#include "pellumo/model/testing.h"

#include <functional>
#include <initializer_list>
#include <string>

// Hears a notification as long as it lives.
class TestListener {
public:
    using Routine = std::function<void(FormsNotificationRecord&)>;

    TestListener(FormsNotification notification, Routine routine)
        : notification_(notification)
        , routine_(std::move(routine))
        , id_(AddFormsNotificationListener(
              notification,
              [](FormsNotificationRecord* record, void* self) {
                  static_cast<TestListener*>(self)->routine_(*record);
              },
              nullptr, this))
    {
    }
    ~TestListener() { RemoveFormsNotificationListener(notification_, id_); }
    TestListener(const TestListener&) = delete;
    TestListener& operator=(const TestListener&) = delete;

private:
    FormsNotification notification_;
    Routine routine_;
    std::uint32_t id_;
};

class FieldsTest : public pellumo::ModelTest {
protected:
    static void SetUpTestSuite()
    {
        ModelTest::SetUpTestSuite();
        connectTextServices(); // widgets draw their texts
    }
    // From now on the field trees hear of what happens to pages.
    static void followPages()
    {
        static const bool once = (RegisterFieldTreeNotifications(), true);
        static_cast<void>(once);
    }
    void SetUp() override { CreateNotificationSlots(); }
    void TearDown() override { DestroyNotificationSlots(); }

    // A form with these fields, each written as in a file. Widgets lie on the one page.
    CPDFieldTree& newForm(std::initializer_list<std::string> fields)
    {
        return fillForm(newDocument(1), fields);
    }
    CPDFieldTree& fillForm(PDDoc empty, std::initializer_list<std::string> fields)
    {
        document = empty;
        tree = GetAllFields(document, true);
        for (const std::string& field : fields)
            addTo(GetOrCreateArrayEntry(tree->getFormDict(), "Fields"_atom), field);
        return *tree;
    }

    // The objects that a file would hold as references are put below their parents with this.
    CosObj addKid(CosObj parent, const std::string& text)
    {
        CosObj kid = addTo(GetOrCreateArrayEntry(parent, "Kids"_atom), text);
        Cos.putDictEntry(kid, "Parent"_atom, parent);
        return kid;
    }

    CosObj parse(const std::string& text)
    {
        CosDoc objects = PDModel.getCosDoc(document);
        return pellumo::cos::ObjectParser{*objects, text, 0}.parse().handle();
    }

    // One of the files in resources/.
    CPDFieldTree& openFields(const std::string& name)
    {
        document = openFile("resources/" + name);
        tree = GetAllFields(document, true);
        return *tree;
    }

    CPDField* find(const std::string& name)
    {
        return FindFieldByName(tree, FormString::plain(name));
    }

    std::string save() { return saveToNewFile(document, "saved.pdf"); }
    static std::string bytesOf(const FormString& text)
    {
        return std::string{text.as(FormString::pdfText).bytes()};
    }
    static std::string valueOf(CPDField* field)
    {
        return field ? bytesOf(field->getValueKey(FormString::pdfText)) : "no field";
    }
    static FormString plain(const std::string& text) { return FormString::plain(text); }

    PDDoc document = nullptr;
    CPDFieldTree* tree = nullptr;

private:
    CosObj addTo(CosObj array, const std::string& text)
    {
        CosObj object = CopyCosObject(PDModel.getCosDoc(document), parse(text), false, true);
        Cos.insertArrayItem(array, Cos.getArrayLength(array), object);
        if (Cos.dictHasKey(object, "Subtype"_atom)) {
            CosObj page = dictionaryOf(document, 0);
            CosObj annotations = GetOrCreateArrayEntry(page, "Annots"_atom);
            Cos.insertArrayItem(annotations, Cos.getArrayLength(annotations), object);
            Cos.putDictEntry(object, "P"_atom, page);
        }
        return object;
    }
};
