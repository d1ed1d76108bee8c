/*
 * Tests the font database, font info, extensions, locks and keyboards against a made-up font
 * access with three fonts. The fixture sets the font context and takes it away again, and also
 * destroys the shared database, so that no test sees the lines or records of another. Tests that
 * need their own database lines write them to a temporary file through loadDatabase. Many checks
 * depend on the state left by those before them, so their order matters.
 */
#include "forms/engine/shaping/fonts/font_database.h"
#include "forms/engine/shaping/fonts/font_info.h"
#include "forms/engine/shaping/fonts/keyboard_manager.h"
#include "forms/engine/shaping/fonts/library.h"
#include "forms/engine/shaping/testing.h"
#include "forms/engine/shaping/unicode/translators.h"

#include <filesystem>
#include <fstream>
#include <gtest/gtest.h>
#include <unistd.h>

using namespace shaping;
using enum ScriptCode;

namespace {

class FontServices : public ::testing::Test {
protected:
    FontServices()
    {
        naskh.script = arabic;
        naskh.codePage = 1256;
        // Null entries stand among the fonts, and searches still have to reach the fonts behind
        // them.
        fonts.installed = {nullptr, &dejaVu, &sans, nullptr, &naskh};
        WRSetFontContext(&fonts.context);
    }
    ~FontServices() override
    {
        // Whatever was handed out during the test must have been given back, which also checks the
        // enumerator's releases.
        EXPECT_EQ(fonts.unreleased, 0);
        WRSetFontContext(nullptr);
        WRDestroyFontDatabase();
        std::filesystem::remove(path);
    }

    // The built-in source, with these lines as the second one.
    IWRFontDatabase& loadDatabase(const std::string& lines)
    {
        std::ofstream(path) << lines;
        // Paths have no effect once findFont has run, so the old database must go before new ones
        // are set.
        WRDestroyFontDatabase();
        const WRWideString builtIn, second(path, 65001);
        WRGetFontDatabase().setDatabasePaths(&builtIn, &second);
        return WRGetFontDatabase();
    }

    // The process id keeps parallel runs apart, and the letter outside ASCII checks that the path
    // survives its conversion from UTF-8, code page 65001. The members below depend on this order:
    // info is taken from fonts, which must exist by then.
    const std::string path = ::testing::TempDir() + "fönts" + std::to_string(getpid());
    FontRecord dejaVu{"DejaVuSans"}, sans{"NotoSans"}, naskh{"NotoNaskhArabic"};
    TestFonts fonts;
    IWRFontInfo& info = *fonts.context.getFontInfo();
};

TEST_F(FontServices, DatabaseReadsItsLines)
{
    // Gives platform, code page and variant, then " old" and the two other fonts with nothing
    // between. So "1 1250 0 CD" is Windows, 1250, variant 0, a complementary " C" with its blank
    // and a substitute "D".
    const auto describe = [](IWRFontDatabase& database, const char* name) -> std::string {
        for (const FontPlatform platform : {windowsPlatform, macPlatform}) {
            if (const WRFontRec* record = database.findFont(name, platform))
                return std::to_string(platform) + " " + std::to_string(record->codePage) + " "
                    + std::to_string(static_cast<int>(record->variant))
                    + (record->isWindows31 ? " old" : "") + record->complementaryFont
                    + record->substituteFont;
        }
        return "";
    };
    EXPECT_EQ(describe(WRGetFontDatabase(), "Espiago"), "") << "without paths";
    // A row has the lines of the second source, the name to look up and the result. The built-in
    // entry for "Espiago" holds against a second one, while `restoredefault` takes "Tasmeem" away.
    // Of two lines for "A" the last counts, and an open quote or a substitute of 64 letters loses
    // the line. After the version line the second source gives nothing, but the built-in one still
    // answers.
    for (const auto& [lines, name, expected] :
        std::initializer_list<std::tuple<std::string, const char*, const char*>>{
            {"", "Espiago", "2 10000 5"},
            {"", "ThuluthMT", "1 1256 7 old"},
            {"Espiago type=macce", "Espiago", "2 10000 5"},
            {"Tasmeem restoredefault", "Tasmeem", ""},
            {"A unicode=0 type=macgreek", "A", "2 10006 4"},
            {"A type=macroman unicode=1", "A", "2 10000 4"},
            {"A win31=1 type=1256", "A", "1 1256 0 old"},
            {"# A\r\n \t\"A B\" what type = wince complementary=\" C\" substitute=D\rB", "A B",
                "1 1250 0 CD"},
            {"A type=wince\nA type=1251", "A", "1 1251 0"},
            {"A type=10021", "A", ""},
            {"\"A type=wince", "A", ""},
            {"A type=wince substitute=" + std::string(64, 'x'), "A", ""},
            {"A type=wince" + std::string(250, ' ') + "unicode=0", "A", "1 1250 0"},
            {"#%VERSION 2\nA type=wince", "A", ""},
            {"#%VERSION 2\nA type=wince", "Tasmeem", "2 10103 2"},
        })
        EXPECT_EQ(describe(loadDatabase(lines), name), expected) << lines;
}

TEST_F(FontServices, FindAFontForAScript)
{
    EXPECT_EQ(info.getDefaultFontForScript(greek), &dejaVu);
    EXPECT_EQ(info.findFontForScript(arabic), &naskh) << "its own goes before one that supports it";
    EXPECT_EQ(info.findFontForScript(hebrew), &dejaVu);
    // 10004 is turned into script 4, while 1256 below is looked up among the code pages of the
    // fonts. That search has no Roman fallback, so 1255 gives null.
    EXPECT_EQ(info.findFontForCodePage(10004), &naskh);
    EXPECT_EQ(info.findFontForCodePage(1256), &naskh);
    EXPECT_EQ(info.findFontForCodePage(1255), nullptr);
    EXPECT_EQ(info.getDefaultFontForScript(tamil), &dejaVu) << "a Roman one at last";
    // The Greek default found above is kept in a table and would be returned again without this
    // reset.
    fonts.context.reset(true);
    EXPECT_EQ(info.getDefaultFontForScript(greek), &sans) << "once its name is known";
    // An Arabic font is completed by a Roman family, and a Roman one by a family for the
    // right-to-left keyboard script.
    EXPECT_EQ(info.findComplementaryFamily(&naskh), "NotoSans");
    EXPECT_EQ(info.findComplementaryFamily(&sans), "NotoNaskhArabic");

    info.setClientValue(&sans, 5);
    fonts.context.dropFont(&sans);
    EXPECT_EQ(info.getFontIdByName("NotoSans-Regular"), nullptr);
    // The value 5 went with the dropped record; the question makes a new one, which starts at
    // zero.
    EXPECT_EQ(info.getClientValue(&sans), 0u);
    EXPECT_EQ(info.getFontIdByName("NotoSans Regular"), &sans);
}

TEST_F(FontServices, FindAFontByItsNames)
{
    dejaVu.family = "Times";
    sans.family = "Times New Roman";
    naskh.styleName = "Bold";
    const auto find = [&](const char* family, const char* style) {
        MatchQuality quality;
        const FontID font = info.getFontIdByFamilyAndStyle(family, style, quality);
        return std::pair(font, quality);
    };
    using enum MatchQuality;
    using Found = std::pair<FontID, MatchQuality>;
    // Makes a record with the family "Times" but no font, which the search must pass over.
    info.getScriptByName("Times", macPlatform);
    EXPECT_EQ(find("Times", ""), Found(nullptr, none)) << "a name alone is no font";
    // From here on the fonts have records with the families set above, so the matches below come
    // from the record list.
    info.rescanFonts();
    EXPECT_EQ(find("notonaskharabic", "BOLD"), Found(&naskh, exact));
    // The PS MT name is tried first and reaches only the "Times" fallback, which is discarded. The
    // family itself has no bold font, so its regular one is taken.
    EXPECT_EQ(find("times new roman", "Bold"), Found(&sans, regularStyle));
    EXPECT_EQ(find("NotoNaskhArabic", "Italic"), Found(&naskh, anyStyle));
    // No font has this family, so the last round takes the one whose family is "Times".
    EXPECT_EQ(find("Other", ""), Found(&dejaVu, otherFamily));
}

TEST_F(FontServices, TellTheScriptFromAName)
{
    // With win31=1 these names don't count as plain, so their script is read from the ending and
    // not from the Roman code page.
    loadDatabase(
        "\"DejaVuSans Cyr\" type=macroman win31=1\n\"NotoNaskhArabic Cyr\" type=macroman win31=1\n"
        "CE type=macroman win31=1\nNotoSans type=machebrew unicode=0 complementary=DejaVuSans");
    // Forgets the records, so that the new ones are described from the lines just loaded.
    info.rescanFonts();
    // "Plain Cyr" isn't listed and stays Roman. The first " Cyr" name loses its suffix because the
    // base font has Cyrillic; the second keeps it because its font has not. "CE" is all suffix and
    // stays unknown, and 17920 gives (17920 - 16384) / 512 + 1 = 4.
    for (const auto& [name, script, expected] :
        std::initializer_list<std::tuple<const char*, int, const char*>>{
            {"Plain Cyr", 0, "Plain Cyr"}, {"DejaVuSans Cyr", 7, "DejaVuSans"},
            {"NotoNaskhArabic Cyr", 7, "NotoNaskhArabic Cyr"}, {"CE", -1, "CE"},
            {"Macintosh font 17920", 4, "Macintosh font 17920"}}) {
        std::string base;
        EXPECT_EQ(info.scriptFromFontName(unknown, name, &base, true), ScriptCode(script)) << name;
        EXPECT_EQ(base, expected);
    }
    EXPECT_TRUE(info.supportsScript(&sans, hebrew)) << "by its code page";
    EXPECT_FALSE(info.supportsScript(&sans, roman));
    // The complementary family from the loaded line is accepted because rescanFonts has made a
    // record with a font for it.
    EXPECT_EQ(info.findComplementaryFamily(&sans), "DejaVuSans");
}

TEST_F(FontServices, DecodeAFontsCodesByItsCodePage)
{
    struct : TestFonts {
        // Any map that isn't null will do, as mapCodes ignores it and adds one: 0xC6 becomes 0xC7,
        // the code of alef in the Mac Arabic code page.
        CMap getCMap(int) override { return reinterpret_cast<CMap>(this); }
        std::uint32_t mapCodes(CMap, std::uint32_t code) override { return code + 1; }
    } mapping;
    WRSetFontContext(nullptr); // or the first font access would stay
    WRSetFontContext(&mapping.context);
    loadDatabase("NotoNaskhArabic type=macarabic");
    EXPECT_EQ(WRGetToUnicodeTranslator().fontCodeToUTF16(0xC6, &naskh), u'\u0627');
    EXPECT_EQ(WRGetToUnicodeTranslator().fontCodeToUTF32('a', &sans), U'\0') << "it has none";
}

TEST_F(FontServices, AskTheExtensions)
{
    // Static, as a member function of a local struct can't use the automatic variables around it.
    static int invalidations;
    struct : IWRClient {
        static int answer(std::uint64_t, Tag selector, void* data, void*)
        {
            invalidations += selector == InvalidatedMessage::selector;
            if (auto* traits = static_cast<FontTraitsMessage*>(data);
                selector == FontTraitsMessage::selector)
                traits->script = thai, traits->mapsWordSpaces = true;
            if (auto* support = static_cast<IDSupportMessage*>(data);
                selector == IDSupportMessage::selector)
                support->isAnswered = support->isSupported = support->script == tamil;
            return 0;
        }
        void query(Tag, Tag key, void* data, std::size_t) override
        {
            if (auto* record = static_cast<WRExtensions::Record*>(data); key == "nxte"_tag)
                *record = {.cursor = !record->cursor, .extension = {answer}};
        }
    } client;
    fonts.context.setClient(&client);
    // The prefix marks cursive codes, and the Arabic that comes with it must win over the Thai of
    // the extension.
    naskh.keyName = "OMtNaskh";
    EXPECT_EQ(info.getScript(&sans), thai);
    EXPECT_TRUE(info.mapsWordSpaces(&sans) && !info.hasCursiveCodes(&sans));
    EXPECT_EQ(info.getScript(&naskh), arabic);
    EXPECT_TRUE(info.hasCursiveCodes(&naskh));
    EXPECT_TRUE(info.supportsScript(&sans, tamil) && info.supportsScript(&sans, greek));
    fonts.context.terminate();
    // The second call must not tell the extension again.
    fonts.context.terminate();
    EXPECT_EQ(invalidations, 1);
}

// Its locks can't be taken twice.
struct StrictLocks : IWRLockProvider {
    // A lock's entry is 0 when free, -1 when held exclusively and otherwise the number of shared
    // holders. Handles start at 1.
    Handle createLock() override { return holders[++made] = 0, made; }
    void destroyLock(Handle lock) override { EXPECT_EQ(holders.extract(lock).mapped(), 0); }
    void lock(Handle lock, const char* label) override
    {
        ++taken;
        // Fails if the lock has any holder, so taking it twice, or exclusively while it is shared,
        // shows up here with its label.
        EXPECT_EQ(std::exchange(holders.at(lock), -1), 0) << (label ? label : "");
    }
    void unlock(Handle lock) override { EXPECT_EQ(std::exchange(holders.at(lock), 0), -1); }
    Handle createSharedLock() override { return createLock(); }
    void destroySharedLock(Handle lock) override { destroyLock(lock); }
    void lockShared(Handle lock, const char*) override { EXPECT_GE(holders.at(lock)++, 0); }
    void unlockShared(Handle lock) override { EXPECT_GT(holders.at(lock)--, 0); }
    void lockExclusive(Handle handle, const char* label) override { lock(handle, label); }
    void unlockExclusive(Handle lock) override { unlock(lock); }

    std::map<Handle, int> holders;
    Handle made = 0;
    int taken = 0;
};

TEST_F(FontServices, TakeTheirLocksInPairs)
{
    StrictLocks locks;
    {
        // The inner scope ends the context before the last checks, so that its locks have been
        // destroyed by then.
        TestFonts locked(&locks);
        locked.installed = fonts.installed;
        WRGetFontDatabase().setLockProvider(&locks);
        IWRFenlixPool& pool = *locked.context.getFenlixPool();
        auto engine = pool.acquireEngine();
        TestClient client;
        const StyleRecord style{&naskh};
        engine->setFontContext(&locked.context);
        engine->setClientControl(&client);
        engine->setText32(U"لا fi");
        // The text has five characters, and the style covers them all.
        engine->setCharStyle(&style, 0, 5);
        engine->shapeText(withMarkPass);
        // Kept as a plain pointer, since the engine is moved into the pool; the pool must then
        // hand out the same one again.
        const FenlixImpl* used = engine.get();
        pool.releaseEngine(std::move(engine));
        EXPECT_EQ(pool.acquireEngine().get(), used);
        locked.context.reset(true);
        // After the reset this mixes searches with the adding of records, so a lock still held
        // from one step would be caught in the next.
        EXPECT_EQ(locked.context.getFontInfo()->getDefaultFontForScript(arabic), &naskh);
        // The database outlives this scope, so its lock has to be given back to the provider here.
        WRGetFontDatabase().releaseLocks();
    }
    EXPECT_GT(locks.taken, 10);
    EXPECT_TRUE(locks.holders.empty());
}

TEST_F(FontServices, KeyboardsFollowScriptsAndFonts)
{
    const os::KeyboardSource english{"us", {"en_US"}}, french{"fr", {"fr"}},
        ofArabic{"ar", {"ar", "en"}}, ofHebrew{"he", {"he-IL"}};
    // With one keyboard alone, even a script it doesn't serve gets that one; with none there is no
    // result.
    os::setKeyboardSources({english});
    EXPECT_EQ(WRKeyboardMgr().getSourceForScript(arabic), english);
    os::setKeyboardSources({});
    EXPECT_EQ(WRKeyboardMgr().sourceForDirection(true), std::nullopt);

    os::setKeyboardSources({english, french, ofArabic, ofHebrew});
    // One manager serves the rest of the test, and the later results follow from what was selected
    // and remembered before.
    WRKeyboardMgr keyboards;
    EXPECT_EQ(keyboards.sourceForDirection(true), ofHebrew);
    keyboards.selectKeyboardForFont(&naskh);
    EXPECT_EQ(os::currentKeyboardSource(), ofArabic);
    EXPECT_EQ(keyboards.charFromKey('\xC7', nullptr), U'ا');
    EXPECT_EQ(keyboards.resolveLanguage(13, false), 1);
    // The search gives the first font that suits the Arabic keyboard, while the next line gives
    // the one selected with it.
    EXPECT_EQ(keyboards.findFontForCurrentSource(), &dejaVu);
    EXPECT_EQ(keyboards.getFontForCurrentSource(), &naskh);

    keyboards.markEvent1();
    keyboards.rememberFont(&sans, 16);
    EXPECT_EQ(keyboards.lastEvent(), 1) << "that font has no Arabic";
    keyboards.rememberFont(&dejaVu, 16);
    EXPECT_EQ(keyboards.lastEvent(), 3);
    keyboards.markAllEvents();
    EXPECT_EQ(keyboards.lastEvent(), 0);
    EXPECT_EQ(keyboards.sourceForDirection(false), english)
        << "it was used, and the French one never";
    // No source serves Thai, so the English one becomes current.
    keyboards.selectKeyboardForScript(thai);
    EXPECT_EQ(os::currentKeyboardSource(), english);
    // At first this gave the Hebrew source; by now the Arabic one has been used.
    EXPECT_EQ(keyboards.sourceForDirection(true), ofArabic);
    EXPECT_EQ(keyboards.getSourceForLanguage(16), ofArabic);
    EXPECT_EQ(keyboards.getSourceForFont(&dejaVu), ofArabic);
    // The tie between dejaVu and the Arabic source came from rememberFont and goes with this call.
    keyboards.forgetFonts();
    EXPECT_EQ(keyboards.getSourceForFont(&dejaVu), std::nullopt);
    EXPECT_FALSE(keyboards.supportsExactlyOneKeyboard(&sans));
}

}
