/*
 * Checks Cab with and without a host cabinet behind it: what reads answer, what puts copy, borrow
 * or remove, and how values come back. The last two tests turn to CAS::SmartPtr and Cab::Entry,
 * that is, to shared ownership and to errors. To provoke errors, the final test swaps single
 * routines of the host table through FailingEntry; the table is shared, so each swap lives in the
 * smallest scope that needs it.
 */
#include "forms/host/values/cab.h"

#include "forms/host/tables/host_calls.h"
#include "forms/host/values/counted_cab.h"
#include "pellumo/api/as_extra.h"
#include "pellumo/api/errors.h"
#include "pellumo/testing/host_test.h"

#include <cstring>

using CAS::Cab;
using CAS::Text;
using CabTest = pellumo::HostTest;

namespace {

// Makes one entry of a host table fail as long as it lives.
template <class Entry> class FailingEntry {
public:
    explicit FailingEntry(Entry)
        : before_(ASExtraTable::routines[Entry::number])
    {
        ASExtraTable::routines[Entry::number] = [] { Core.raiseError(errGeneral); };
    }
    // Runs during unwinding too, so the real routine is back before a catch block of the test
    // starts.
    ~FailingEntry() { ASExtraTable::routines[Entry::number] = before_; }

private:
    TableRoutine before_;
};

}

TEST_F(CabTest, HoldersWithoutACabinetAnswerDefaultsAndMakeOneToPut)
{
    Cab cab;
    // None of these reads makes a cabinet: the handle is still null after the put with a null key
    // below.
    EXPECT_EQ(cab.getInt("a", 5), 5);
    EXPECT_EQ(cab.getAtom("a", Atom{9}), Atom{9});
    EXPECT_EQ(cab.getString("a"), nullptr);
    EXPECT_EQ(cab.valueType("a"), CabType::none);
    EXPECT_EQ(cab.numKeys(), 0);
    EXPECT_TRUE(cab.equals(nullptr));
    EXPECT_EQ(cab.getBinary("a").size(), 0U);

    // A null key stores nothing, and doesn't make a cabinet either.
    cab.putInt(static_cast<const char*>(nullptr), 1);
    EXPECT_EQ(cab.handle(), nullptr);
    // A number used as key stands for its decimal text, so -5 is found again under "-5". This
    // first real put makes the cabinet.
    cab.putInt(-5, 1);
    EXPECT_EQ(cab.getInt("-5", 0), 1);
    EXPECT_FALSE(cab.equals(nullptr));
}

TEST_F(CabTest, TextsAreCopiedAndEmptyOnesRemoveTheirKey)
{
    Cab cab;
    cab.putText("t", Text::fromBytes("abc"));
    cab.putTextAdopt("u", Text::fromBytes("def"));
    EXPECT_EQ(cab.getText("t").utf8(), "abc");
    EXPECT_EQ(cab.getText("u").utf8(), "def");
    // Two kinds of nothing: a host text without content here, and no host text at all in the next
    // line. Both remove the key.
    cab.putText("t", Text{});
    cab.putTextAdopt("u", Text::fromTextHandle(nullptr));
    EXPECT_EQ(cab.numKeys(), 0);

    std::vector<Text> texts(251, Text::fromBytes("x"));
    cab.putTextList(texts);
    EXPECT_EQ(cab.getTextList(texts), 199U);
    // A gap ends the list: without key 1 only one text is read, though later keys are still there.
    cab.removeKey(1);
    EXPECT_EQ(cab.getTextList(texts), 1U);
}

TEST_F(CabTest, CabinetsInsideAreWorkedOnInPlace)
{
    Cab outer;
    Cab inner = Cab::create();
    inner.putBool("b", true);
    outer.putCab("inner", std::move(inner));
    // getCab lends the cabinet inside, so this put changes outer itself. The copy taken while the
    // value is 3 is deep and doesn't follow when outer goes on to 4.
    outer.getCab("inner").putInt("i", 3);
    const Cab copy = outer;
    outer.getCab("inner").putInt("i", 4);

    EXPECT_EQ(outer.getCab("inner").getInt("i", 0), 4);
    EXPECT_EQ(copy.getCab("inner").getInt("i", 0), 3);
    EXPECT_TRUE(copy.getCab("inner").getBool("b", false));
    // What was only borrowed is copied before it goes into another cabinet.
    Cab other;
    other.putCab("taken", outer.getCab("inner"));
    EXPECT_TRUE(other.getCab("taken").equals(outer.getCab("inner").handle()));
}

TEST_F(CabTest, BytesAndPathsComeBack)
{
    Cab cab;
    // The zero byte in front counts as data, since the length decides and not a terminator.
    cab.putBinary("b", "\0x", 2);
    EXPECT_EQ(cab.getBinary("b").size(), 2U);
    cab.putBinary("b", nullptr, 0);
    EXPECT_EQ(cab.getBinary("b").size(), 0U);
    EXPECT_EQ(tryHost([&] { cab.putBinary("b", "", -1); }), errBadParameter);

    CAS::Path path, read;
    path.fromString("/tmp/a file", CAS::PathSyntax::platform);
    cab.putPath("path", path);
    cab.putString("string", "/tmp/a file");
    cab.putText("text", Text::fromBytes("/tmp/a file"));
    for (const char* key : {"path", "string", "text"}) {
        cab.getPath(key, read);
        EXPECT_TRUE(read.isSame(path)) << key;
    }
    // The variable still holds the path from the loop; reading a value that is no path has to
    // clear it.
    cab.getPath("b", read);
    EXPECT_FALSE(read.hasPath());
    cab.putPath("path", CAS::Path{});
    EXPECT_FALSE(cab.hasKey("path"));
}

TEST_F(CabTest, TheLastOwnerOfACountedCabinetDestroysIt)
{
    static int destroyed = 0;
    // Kept on the heap so that the first owner can go in the middle of the test.
    auto cabinet = std::make_unique<CAS::SmartPtr>();
    Cab::Entry entry{*cabinet, "value"};
    entry.assignPointer(&destroyed, "int", [](void* count) { ++*static_cast<int*>(count); });
    const CAS::SmartPtr copy = *cabinet;
    cabinet.reset();
    // Two owners are left, the copy and the one inside the entry.
    EXPECT_EQ(destroyed, 0);
    // Replacing the value runs the pointer's destroy routine: the count goes from 0 to 1 while the
    // cabinet lives on.
    entry.assignBool(true);
    EXPECT_EQ(destroyed, 1);
    entry.assignAtom(Atom{5});
    EXPECT_EQ(ASExtra.getCabAtom(copy.cabinet(), "value", Atom::none), Atom{5});
}

TEST_F(CabTest, ErrorsOnCountedCabinetsArriveAsCabinets)
{
    CAS::SmartPtr cabinet;
    try {
        const FailingEntry failing{ASExtra.putCabBool};
        Cab::Entry{cabinet, "value"}.assignBool(true);
        ADD_FAILURE() << "the error was lost";
    } catch (const CAS::SmartPtr& description) {
        EXPECT_STREQ(ASExtra.getCabString(description.cabinet(), "text"), "Internal Exception");
    }

    // A host that makes no cabinets can't describe that either.
    try {
        const FailingEntry failing{ASExtra.newCab};
        CAS::SmartPtr another;
        ADD_FAILURE() << "the error was lost";
    } catch (const CAS::SmartPtr& description) {
        EXPECT_EQ(description.cabinet(), nullptr);
    }

    const HostCab kept = cabinet.cabinet();
    {
        // The deleter swallows this failure, so the last owner goes without an exception and the
        // old cabinet stays. That is why its handle was kept: the test destroys it once the real
        // routine is back.
        const FailingEntry failing{ASExtra.destroyCab};
        cabinet = {};
    }
    ASExtra.destroyCab(kept);
}
