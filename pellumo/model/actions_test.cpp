/*
 * Tests copying and pasting of actions with and without a handler, and what counts as a valid
 * action. One test follows a copy beyond the life of its source, one records the calls a handler
 * gets, and one reads the types of actions in their different forms.
 */
#include "pellumo/model/testing.h"

namespace pellumo {
namespace {

using ActionsTest = ModelTest;

TEST_F(ActionsTest, AreCopiedWithWhatTheyReferTo)
{
    const PDDoc source = CoreTool.newScratchDoc(), target = newDocument(1);
    const PDAction action = PDModel.newAction(source, internAtom("Sound"));
    const CosObj dictionary = PDModel.getActionCosObj(action);
    // The two dictionaries refer to each other, so a copy that simply followed references would
    // not come to an end.
    const CosObj next = Cos.newDictionary(PDModel.getCosDoc(source), true, 1);
    Cos.putDictEntryString(next, "Back", dictionary);
    Cos.putDictEntryString(dictionary, "Next", next);
    ASSERT_TRUE(PDModel.canCopyAction(action));
    const ActionClipboard copy = PDModel.copyAction(action);
    // Closed before pasting, to show that the copy lives without its source.
    PDModel.closeDoc(source);

    ASSERT_TRUE(PDModel.canPasteAction(target, copy));
    const PDAction pasted = PDModel.pasteAction(target, copy);
    PDModel.destroyActionCopy(copy);
    EXPECT_EQ(PDModel.getActionType(pasted), internAtom("Sound"));
    const CosObj entries = PDModel.getActionCosObj(pasted);
    EXPECT_EQ(Cos.getObjectDoc(entries), PDModel.getCosDoc(target));
    const CosObj follower = Cos.getDictEntry(entries, internAtom("Next"));
    // The circle must close on the pasted dictionary itself and not on a second copy of it.
    EXPECT_EQ(Cos.getDictEntry(follower, internAtom("Back")), entries);
}

TEST_F(ActionsTest, HandlersOfTheirTypeDecide)
{
    // Static, because lambdas that become plain function pointers can't capture a local variable.
    static std::string calls;
    calls.clear();
    struct Handler : ActionHandler {
        bool allows = true;
    };
    const auto newHandler = [] {
        auto* handler = new Handler;
        handler->getType = [](ActionHandler*) { return internAtom("TestType"); };
        handler->canCopy
            = [](ActionHandler* self, PDAction) { return static_cast<Handler*>(self)->allows; };
        // Any pointer but null will do as data, as null would mean that nothing was copied.
        handler->copy = [](ActionHandler*, PDAction) -> void* { return &calls; };
        handler->canPaste = [](ActionHandler*, PDDoc, void*) { return true; };
        handler->paste = [](ActionHandler*, PDDoc, void*) {
            calls += "paste ";
            // An action that the ordinary way would not yield here, so the result shows that the
            // handler pasted.
            return PDModel.actionFromCosObj(Cos.getNullObject());
        };
        handler->destroyData = [](ActionHandler*, void*) { calls += "destroyData "; };
        handler->destroy = [](ActionHandler* self) {
            calls += "destroy ";
            delete static_cast<Handler*>(self);
        };
        return handler;
    };
    auto* handler = newHandler();
    PDModel.registerActionHandler(handler);
    const PDDoc document = newDocument(0);
    const PDAction action = PDModel.newAction(document, internAtom("TestType"));
    const ActionClipboard copy = PDModel.copyAction(action);
    EXPECT_FALSE(PDModel.isActionValid(PDModel.pasteAction(document, copy)));
    PDModel.destroyActionCopy(copy);
    handler->allows = false;
    // The refusal comes before the handler's copy is called, so there is no data to destroy.
    EXPECT_EQ(PDModel.copyAction(action), nullptr);
    // Replacing destroys the first handler, and the next line the second, which accounts for the
    // two "destroy" at the end. It also leaves no test handler registered for later tests.
    PDModel.registerActionHandler(newHandler());
    model::destroyActionHandlers();
    EXPECT_EQ(calls, "paste destroyData destroy destroy ");
}

TEST_F(ActionsTest, AnythingButNullIsValid)
{
    const CosDoc objects = PDModel.getCosDoc(newDocument(0));
    // A dictionary gives the name in its S; an array and a name are destinations and give GoTo.
    for (auto [text, type] : std::initializer_list<std::pair<const char*, const char*>>{
             {"<< /S /URI >>", "URI"}, {"[null /Fit]", "GoTo"}, {"/Chapter", "GoTo"}}) {
        const PDAction action = PDModel.actionFromCosObj(cos::parseInto(objects, text));
        EXPECT_TRUE(PDModel.isActionValid(action)) << text;
        EXPECT_EQ(PDModel.getActionType(action), internAtom(type)) << text;
    }
    EXPECT_FALSE(PDModel.isActionValid(PDModel.actionFromCosObj(Cos.getNullObject())));
}

}
}
