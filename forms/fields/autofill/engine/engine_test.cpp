/*
 * Tests the autofill engine from end to end: forms are opened, filled in and closed as learnt or
 * not, and then the offers, the model as text or the data file are compared with what is expected.
 * The fixture keeps the data and the rules in the folder of its workbench, and a restart replaces
 * the engine, so that what is still known afterwards has come from those files. Tests about
 * several programs put a second engine on the same files. The last test goes through the free
 * functions, which answer with statuses.
 */
#include "forms/fields/autofill/engine/data_file.h"
#include "forms/fields/autofill/engine/interface.h"
#include "pellumo/testing/workbench.h"

#include <gtest/gtest.h>
#include <random>

namespace {

using Filled = std::vector<std::pair<std::string, std::optional<std::string>>>;

class EngineTest : public testing::Test {
protected:
    EngineTest() { restart(); }

    void restart(bool appends = false)
    {
        // The old engine goes first, and its open forms with it, so no handle may be used across a
        // restart.
        engine.emplace();
        engine->load(data, heuristics, appends);
    }
    // Adds all the fields before it sets a value, so the form has its full order when the first
    // text arrives. A field without a value is never set, which is not the same as setting it to
    // an empty text.
    AFFormHandle open(const Filled& fields)
    {
        const AFFormHandle handle = engine->openForm();
        for (const auto& [name, value] : fields)
            form(handle).addField(name, std::nullopt);
        for (const auto& [name, value] : fields)
            if (value)
                form(handle).setFieldValue(name, *value);
        return handle;
    }
    // The handle must belong to a form that is still open.
    AFActiveForm& form(AFFormHandle handle) { return *engine->findForm(handle); }
    void learn(const Filled& fields) { engine->closeForm(open(fields), true); }
    // For the last of the fields.
    std::vector<AFSuggestion> suggestions(const Filled& fields)
    {
        const AFFormHandle handle = open(fields);
        auto result = engine->suggest(form(handle), fields.back().first);
        // Closed without learning, so that asking for suggestions does not change what later
        // checks see.
        engine->closeForm(handle, false);
        return result;
    }
    // Joins the texts in the order of the list, so that a comparison checks rank and number as
    // well as content.
    std::string offered(const Filled& fields)
    {
        std::string texts;
        for (const AFSuggestion& suggestion : suggestions(fields))
            texts += suggestion.text + ';';
        return texts;
    }
    std::string written() { return WriteAutoFillData(engine->model()); }

    // The order matters: the paths are made from the folder of the workbench, and the engine,
    // declared last, is destroyed before the workbench.
    pellumo::Workbench bench;
    const std::filesystem::path data = bench.folder / "data", heuristics = bench.folder / "rules";
    std::optional<AFEngine> engine;
};

}

TEST_F(EngineTest, WeighsByTheFormulas)
{
    learn({{"First", "Jane"}, {"City", "Oslo"}});
    learn({{"First", "Jane"}, {"City", "Oslo"}});
    const auto list = suggestions({{"First", "Jane"}, {"City", {}}});
    ASSERT_EQ(list.size(), 1u);
    // The terms that go into the weight of Oslo after two equal forms. Their factors below add up
    // to 0.999, hence the division.
    const float history = 4.f / (6 + 4), shared = 2.f / 3, words = 2 / 4.5f;
    const float predictable = 0.5f * (2.f / 12 * 0.5f) + 0.5f * words, session = 0.5f * 2 / 3;
    EXPECT_NEAR(list[0].weight,
        (0.3 * history + 0.3 * shared + 0.18 * predictable + 0.039 * session + 0.18 * words)
            / 0.999,
        1e-6);

    AFFieldSimilarNamesHeuristic names;
    names.setDefaults();
    // The longest common run is "rname" with 5 letters, the mean length is 7, and the damping of 1
    // turns 14 letters in all into 14 / 15.
    EXPECT_FLOAT_EQ(names.similarity("surname", "sirname"), 5.f / 7 * 14 / 15);
    // Three letters in common are below the minimum of 4, even when the names are equal.
    EXPECT_EQ(names.similarity("zip", "zip"), 0);
}

TEST_F(EngineTest, GoesByNamesAndByWhatCameBefore)
{
    learn({{"GivenName", "Jane"}, {"Town", "Oslo"}, {"Zip", "N-1"}, {"Card", "3.291975"}});
    learn({{"GivenName", "Bob"}, {"Town", "Rome"}});
    // City finds Town because the default rules have both in one category. The later form comes
    // first as long as nothing else is filled in.
    EXPECT_EQ(offered({{"City", {}}}), "Rome;Oslo;");
    // Jane came before Oslo in a learnt form, and that outweighs the newer Rome although the field
    // is now called Who.
    EXPECT_EQ(offered({{"Who", "Jane"}, {"City", {}}}), "Oslo;Rome;");
    // Q resembles no learnt name, so the offer rests on Zip having followed Oslo.
    EXPECT_EQ(offered({{"Who", "Oslo"}, {"Q", {}}}), "N-1;");
    // An equal name counts in full before its length is looked at, so three letters are enough
    // here.
    EXPECT_EQ(offered({{"Who", {}}, {"Zip", {}}}), "N-1;");
    EXPECT_EQ(offered({{"Zip2", {}}}), "") << "too short for a name that is merely similar";
    EXPECT_EQ(offered({{"Card", {}}}), "");
    learn({{"Employer", "Kites"}});
    // The normalised names "employer" and "employerstreet" share a run of 8 letters. With
    // hierarchical names only "street" is compared, which has no such run, and the offer is gone.
    EXPECT_EQ(offered({{"Employer.Street", {}}}), "Kites;");
    EXPECT_EQ(offered({{"Employer[0].Street[0]", {}}}), "")
        << "the whole of an XFA form has a name, too";
    engine->setHierarchicalNames(true);
    EXPECT_EQ(offered({{"Employer.Street", {}}}), "");
}

TEST_F(EngineTest, OnlyWhatThePersonEnteredIntoALearntFormLeavesATrace)
{
    learn({{"Name", "Jane"}, {"City", "Oslo"}});
    const std::string before = written();
    const auto memory = engine->model().memoryInUse();
    offered({{"Name", "Bob"}, {"City", {}}, {"More", "x"}, {"Last", {}}});
    EXPECT_EQ(written(), before);
    EXPECT_EQ(engine->model().memoryInUse(), memory);

    // Nothing was typed here, so closing the form as learnt must leave the model as it was, even
    // though a suggestion was asked for.
    const AFFormHandle guessed = open({{"Name", {}}, {"City", {}}});
    EXPECT_EQ(engine->suggest(form(guessed), "City").size(), 1u);
    engine->closeForm(guessed, true);
    EXPECT_EQ(written(), before);
    EXPECT_EQ(before,
        "BEGIN MainSegment 2 2\n6\n0 1 .Jane\n0 1 .Oslo\n\n1\n\n3\n.Name\n3\n0 1 1\n"
        "\n2\n.City\n3\n1 1 2\n");
}

TEST_F(EngineTest, WhatWasSavedIsLearntOnceWhateverIsTypedLater)
{
    const AFFormHandle handle = open({{"Name", "Jane"}, {"City", "Oslo"}, {"Zip", {}}});
    engine->keepForm(handle);
    // Keeping the form again after one more field must add A1 without counting Jane and Oslo a
    // second time.
    form(handle).setFieldValue("Zip", "A1"); // only more of the same
    engine->keepForm(handle);
    form(handle).setFieldValue("Name", "Bob");
    engine->keepForm(handle);
    // This text comes after the last keepForm and the form is closed without learning, so it must
    // not turn up in the counts. Clearing City does not take back Oslo, which was kept.
    form(handle).setFieldValue("Name", "Never saved");
    form(handle).setFieldValue("City", "");
    engine->closeForm(handle, false);
    std::map<std::string, std::uint32_t> counts;
    for (const auto& [text, value] : engine->model().values())
        for (const AFEntry* entry : value->entries())
            counts[std::string(text)] += entry->count();
    EXPECT_EQ(counts,
        (std::map<std::string, std::uint32_t>{{"A1", 1}, {"Bob", 1}, {"Jane", 1}, {"Oslo", 1}}));

    // Learning an open form makes it visible to a second engine before it is closed. Keeping,
    // learning and closing it afterwards must still leave each text with a count of 1.
    const AFFormHandle sent = open({{"Name", "Ann"}, {"City", "Rome"}});
    engine->learnOpenForm(sent);
    engine->storeChanges();
    AFEngine elsewhere;
    elsewhere.load(data, heuristics, false);
    EXPECT_TRUE(elsewhere.model().values().contains("Ann")) << "while it is still open here";
    form(sent).setFieldValue("City", "Bonn");
    engine->keepForm(sent);
    engine->learnOpenForm(sent);
    engine->closeForm(sent, true);
    for (const char* text : {"Ann", "Rome", "Bonn"}) {
        std::uint32_t count = 0;
        for (const AFEntry* entry : engine->model().values().at(text)->entries())
            count += entry->count();
        EXPECT_EQ(count, 1u) << text;
    }

    const AFFormHandle corrected = open({{"City", "Rmoe"}});
    // Each round keeps the text from before and then changes it: first Rmoe is kept and corrected
    // to Rome, then Rome is kept and cleared. The correction has to be offered ahead of the
    // mistake.
    for (const char* text : {"Rome", ""}) {
        engine->keepForm(corrected);
        form(corrected).setFieldValue("City", text);
    }
    EXPECT_EQ(engine->suggest(form(corrected), "City").front().text, "Rome") << "for the next one";

    // Forgetting must also reach what an open form has kept, or closing the form would bring the
    // text back.
    const AFFormHandle other = open({{"Name", "Secret"}});
    engine->keepForm(other);
    engine->forget(*engine->model().values().at("Secret"));
    engine->closeForm(other, false);
    EXPECT_FALSE(engine->model().values().contains("Secret"));
}

TEST_F(EngineTest, ForgettingMergesEntriesUnderAnOpenForm)
{
    learn({{"Name", {}}, {"City", "Oslo"}});
    learn({{"Name", "Jane"}, {"City", "Oslo"}});
    const AFFormHandle handle = open({{"Name", "Jane"}, {"City", "Oslo"}});
    // Without Jane the two learnt forms are alike, a blank Name followed by Oslo, so their entries
    // have to become one while a third form still holds both texts.
    engine->forget(*engine->model().values().at("Jane"));
    engine->closeForm(handle, false);
    EXPECT_EQ(written(),
        "BEGIN MainSegment 2 2\n3\n1 3 .Oslo\n\n1\n\n3\n.Name\n3\n0 2 0\n\n2\n.City\n3\n1 2 1\n");
}

TEST_F(EngineTest, CountsStayTrueWhileSeveralFormsAreOpen)
{
    // The generator has its default seed, so each run takes the same steps. Four names and four
    // texts make collisions between the forms frequent.
    std::mt19937 random;
    const auto pick = [&](std::string stem) { return stem + std::to_string(random() % 4); };
    std::map<std::string, std::uint32_t> learnt;
    std::map<AFFormHandle, std::map<std::string, std::string>> typed;
    for (int step = 0; step < 6'000; ++step) {
        // One form is opened at most in each step, but there is always at least one, which the
        // remainder by typed.size() below relies on.
        if (typed.size() < 3)
            typed[engine->openForm()];
        auto& [handle, entries] = *std::next(typed.begin(), random() % typed.size());
        const std::string name = pick("Name"), text = pick("text");
        // Of 40 draws, 0 to 2 close the form as learnt, 3 and 4 close it unlearnt, and 5 forgets a
        // text if the model has it. The others add the field if it is missing, and otherwise type
        // or ask.
        if (const auto what = random() % 40; what < 5) {
            if (what < 3)
                for (const auto& entry : entries)
                    ++learnt[entry.second];
            engine->closeForm(handle, what < 3);
            // The handle is a reference to the key inside the node that is erased, so erase is
            // given a copy.
            typed.erase(AFFormHandle{handle});
        } else if (what == 5 && engine->model().values().contains(text)) {
            engine->forget(*engine->model().values().at(text));
            // The expected counts drop the text, and so do the forms still open: closing them
            // later must not count what was forgotten while they held it.
            learnt.erase(text);
            for (auto& other : typed)
                std::erase_if(other.second, [&](auto& entry) { return entry.second == text; });
        } else if (!form(handle).hasField(name)) {
            form(handle).addField(name, std::nullopt);
        } else if (what < 25) {
            form(handle).setFieldValue(name, entries[name] = text);
        } else {
            engine->suggest(form(handle), name);
        }
    }
    // Some forms are still open here. Their texts are not in the expected counts, so saving must
    // not count them either.
    engine->save();
    std::map<std::string, std::uint32_t> counted;
    for (const auto& [text, value] : engine->model().values())
        for (const AFEntry* entry : value->entries())
            counted[value->text()] += entry->count();
    EXPECT_EQ(counted, learnt);
    restart();
    EXPECT_EQ(written(), bench.read("data"));
    // No form is open after the restart, so a limit of 0 must bring the model down to the size of
    // an empty one.
    engine->setMemoryLimit(0);
    EXPECT_EQ(engine->model().memoryInUse(), AFModel{}.memoryInUse());
}

TEST_F(EngineTest, PrunesTheOldestFirst)
{
    for (const char* text : {"m", "z", "a", "k", "b"})
        learn({{"Name", text}});
    // The limit leaves room for the two texts learnt last. Survivors chosen by alphabet would have
    // been other ones.
    engine->setMemoryLimit(800);
    EXPECT_EQ(offered({{"Name", {}}}), "b;k;");
}

TEST_F(EngineTest, AVastFormTakesNoRoomFromWhatOthersHaveTaught)
{
    learn({{"Name", "Jane"}});
    engine->setMemoryLimit(100'000);
    const AFFormHandle vast = engine->openForm();
    // Of 1500 fields only one gets a text. Pruning runs once with the form open and once after it
    // was learnt, and neither may cost Jane her place.
    for (int i = 0; i < 1500; ++i)
        form(vast).addField("field " + std::to_string(i), std::nullopt);
    form(vast).setFieldValue("field 700", "typed");
    engine->prune();
    engine->closeForm(vast, true);
    engine->prune();
    EXPECT_EQ(offered({{"Name", {}}}), "Jane;");
    EXPECT_EQ(offered({{"field 700", {}}}), "typed;");
}

TEST_F(EngineTest, SavesPrivatelyAndReadsTheSameBack)
{
    const std::string longText = std::string(510, 'x');
    // The texts differ only in their last character. After saving and loading both end before it,
    // at 510 letters, and so a single offer is left.
    learn({{"Name", longText + "é"}, {"City", "Oslo"}});
    learn({{"Name", longText + "ü"}, {"City", "Oslo"}});
    // A file that exists already must end up readable and writable by its owner alone, too.
    bench.write("data", "");
    engine->save();
    using std::filesystem::perms;
    EXPECT_EQ(std::filesystem::status(data).permissions(), perms::owner_read | perms::owner_write);
    const std::string rules = bench.read("rules");

    restart(true);
    EXPECT_EQ(offered({{"Name", {}}}), longText + ';');
    // With appending on, closing the form reaches the file without a save. The blank Name before a
    // filled field is written as #, the blank Rest at the end is left out, and the space before
    // Rome stays.
    learn({{"Name", {}}, {"City", " Rome"}, {"Rest", {}}});
    EXPECT_TRUE(bench.read("data").ends_with("BEGIN FormSegment 2 4\n.Name\n#\n.City\n. Rome\n"));
    const std::string learnt = written();
    restart(true);
    EXPECT_EQ(written(), learnt);
    engine->forget(*engine->model().values().at("Oslo"));
    engine->save();
    EXPECT_EQ(bench.read("data").find("Oslo"), std::string::npos);

    std::string own = rules;
    // The rules are written with normalised words, hence the small letters. Port now shares a
    // category with City and so finds its value.
    own.replace(own.find("town"), 4, "port");
    bench.write("rules", own);
    restart();
    EXPECT_EQ(offered({{"Port", {}}}), " Rome;");
    // Rules that are cut off or of an unknown name are replaced by the defaults, and the next save
    // writes these out.
    for (const std::string& damaged : {own.substr(0, own.size() / 2), std::string{"BEGIN x 2 3"}}) {
        bench.write("rules", damaged);
        restart();
        engine->save();
        EXPECT_EQ(bench.read("rules"), rules);
    }
}

TEST_F(EngineTest, ProgramsThatRunAtOnceKeepWhatEachWasTold)
{
    learn({{"Name", "Jane"}});
    learn({{"Name", "Bob"}});
    engine->storeChanges();
    AFEngine other;
    other.load(data, heuristics, false);
    // The helpers of the fixture work on its own engine only, so this form is handled through the
    // other one directly.
    const AFFormHandle open = other.openForm();
    other.findForm(open)->addField("Name", "Ann");

    // Jane stands in an open form of the other engine when she is forgotten here. Following the
    // file must take her out of that form as well, since it is learnt later.
    other.findForm(open)->addField("Guest", "Jane");
    engine->forget(*engine->model().values().at("Jane"));
    engine->storeChanges();
    EXPECT_TRUE(other.followDataFile());
    EXPECT_FALSE(other.followDataFile()) << "the file is the same";
    EXPECT_FALSE(other.model().values().contains("Jane"));
    learn({{"Name", "Eve"}, {"Guest", "Kim"}});
    engine->storeChanges();
    EXPECT_TRUE(other.followDataFile());
    EXPECT_EQ(other.suggest(*other.findForm(open), "Guest").front().text, "Kim")
        << "what others learn is offered in forms that are open, too";
    other.closeForm(open, true);
    other.storeChanges();
    // Both engines save in turn, each with a file the other has written to. Neither may drop Ann
    // or Bob or bring back Jane.
    engine->save();
    other.save();
    restart();
    EXPECT_FALSE(engine->model().values().contains("Jane"));
    EXPECT_TRUE(engine->model().values().contains("Bob"));
    EXPECT_TRUE(engine->model().values().contains("Ann"));
}

TEST_F(EngineTest, FormsGoBehindTheOthersUntilSomebodyElseWrites)
{
    const auto store = [&](const char* name) {
        learn({{"Name", name}});
        engine->storeChanges();
        return bench.read("data");
    };
    const std::string one = store("Jane"), two = store("Bob");
    EXPECT_EQ(two, one + "BEGIN FormSegment 2 2\n.Name\n.Bob\n");
    // Once the file is not as the engine left it, appending would build on a damaged start, so the
    // whole model has to be written again.
    bench.write("data", one.substr(0, one.size() / 2));
    EXPECT_EQ(store("Ann").find("FormSegment"), std::string::npos);

    // A folder that goes is made again. The file has an end, and each value as often as it was
    // used.
    std::filesystem::remove_all(bench.folder);
    std::size_t largest = 0;
    for (int i = 0; i < 4000; ++i)
        largest = std::max(largest, store(i % 2 ? "Bob" : "Eve").size());
    // One appended form takes 33 bytes here, so 4000 of them would come to 132,000. Staying below
    // the bound takes a rewrite of the whole in between.
    EXPECT_LT(largest, 70'000u);
    restart();
    // Even rounds store Eve, which makes 2000 of the 4000.
    EXPECT_EQ((*engine->model().values().at("Eve")->entries().begin())->count(), 2000u);
}

TEST_F(EngineTest, DamagedDataGivesWhatCanBeRead)
{
    learn({{"Name", "Jane"}, {"City", "Oslo"}});
    learn({{"Name", "Bob"}, {"City", {}}, {"Street", "Via 1"}});
    const std::string whole = written() + "BEGIN FormSegment 2 2\n.Name\nU004100C3009F\n";
    // Loading may fail with one of the two exceptions only. The engine exists before it loads, so
    // it must still offer, learn, write something readable and be emptied afterwards.
    const auto survive = [&](const std::string& text) {
        bench.write("data", text);
        try {
            restart();
        } catch (const std::ios_base::failure&) {
        } catch (const AFError&) {
        }
        const std::string texts = offered({{"Name", {}}});
        learn({{"Name", "Jane"}, {"City", "Rome"}});
        AFModel again;
        ReadAutoFillData(again, written());
        engine->setMemoryLimit(0);
        EXPECT_EQ(written(), "") << text;
        return texts;
    };
    EXPECT_EQ(survive(whole), "Bob;Jane;Aß;");
    // The cut also removes the form appended at the end, so only the two texts of the main segment
    // are left.
    EXPECT_EQ(survive(whole.substr(0, whole.find(".City"))), "Bob;Jane;");
    std::mt19937 random;
    for (std::size_t at = 0; at < whole.size(); ++at) {
        survive(whole.substr(0, at));
        for (const char* piece : {"4294967295", "0", "2", "#", "\n"})
            survive(std::string{whole}.replace(at, random() % 2, piece));
    }
}

TEST_F(EngineTest, AFormMayBeLongerThanTheStackIsDeep)
{
    for (const char* first : {"Jane", "Bob", "Ann"}) {
        const AFFormHandle handle = engine->openForm();
        for (int number = 0; number < 20'000; ++number)
            form(handle).addField(std::to_string(number), std::nullopt);
        // A text in the last field means that no blank is at the end, so all 20,000 fields count.
        // Learning, saving, loading and pruning must not recurse once per field.
        form(handle).setFieldValue("19999", "end");
        form(handle).setFieldValue("0", first);
        engine->closeForm(handle, true);
    }
    engine->save();
    restart();
    engine->setMemoryLimit(0);
    EXPECT_EQ(written(), "");
}

TEST(AutoFillInterface, AnswersWithStatuses)
{
    const pellumo::Workbench bench;
    bench.write("data", "");
    // An empty file is reported as a failure, yet the calls that follow have to work.
    EXPECT_EQ(AFLoad(bench.folder / "data", "", false), AF_IO_FAILURE);
    AFFormHandle form = 0;
    AFOpenForm(form);
    // The refused field must not be left behind: adding the same name with no value succeeds next,
    // and only the second time is it a duplicate.
    EXPECT_EQ(AFAddField(form, "Name", std::string(513, 'x')), AF_FAILURE);
    for (const char* name : {"Name", "Name2", "Name3", "Name4"})
        EXPECT_EQ(AFAddField(form, name, std::nullopt), AF_OK);
    EXPECT_EQ(AFAddField(form, "Name", std::nullopt), AF_NOT_FOUND);
    EXPECT_EQ(AFSetFieldValue(form, "Other", "x"), AF_FAILURE);
    EXPECT_EQ(AFSetFieldValue(form, "Name", "a\nb"), AF_FAILURE);
    std::vector<AFSuggestion> list;
    AFGetSuggestions(form, "Name4", 9, list);
    AFSetFieldValue(form, "Name", "Smith");
    AFSetFieldValue(form, "Name2", AUTOFILL_NO_VALUE);
    AFSetFieldValue(form, "Name3", "jones");
    AFGetSuggestions(form, "Name4", 9, list);
    // Both texts come from the form itself, which has not been learnt yet.
    EXPECT_EQ(list.size(), 2u);
    EXPECT_EQ(AFCloseForm(form, true), AF_OK);
    EXPECT_EQ(AFCloseForm(form, true), AF_FAILURE);
    EXPECT_EQ(AFGetSuggestions(form, "Name4", 9, list), AF_NOT_FOUND);

    std::string all;
    std::optional<std::string> text;
    for (AFFirstValue(text); text; AFNextValue(*text, text))
        all += *text + ';';
    // The order ignores case, as by bytes the capital S would come before j. Deleting does not
    // ignore it, so "smith" is not found.
    EXPECT_EQ(all, "jones;Smith;");
    EXPECT_EQ(AFDeleteValue("smith"), AF_NOT_FOUND);
    EXPECT_EQ(AFDeleteValue("Smith"), AF_OK);
    EXPECT_EQ(AFNextValue("Smith", text), AF_NOT_FOUND);
}
