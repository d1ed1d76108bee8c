/*
 * Tests the streams over files, memory and addresses by comparing what they read, write and raise
 * with the bytes that the files then hold. Failures of the host are made by putting another
 * routine behind a host call while a ReplacedEntry lives; such a routine reports an error or does
 * half the work. Addresses are served by a small protocol whose page is a static string, so a test
 * can see when something was sent. Each test gets a folder of its own from IoTest, so file names
 * may repeat between tests.
 */
#include "forms/engine/base/base64.h"
#include "forms/engine/base/char_sets.h"
#include "forms/engine/base/engine_error_ids.h"
#include "forms/engine/base/io/memory_stream.h"
#include "forms/engine/base/io/protocol.h"
#include "forms/engine/base/io/testing.h"
#include "forms/engine/base/io/url.h"

using namespace std::literals;

namespace {

using StreamTest = IoTest;
using Access = xqStreamOpenMode::Access;
using Existence = xqStreamOpenMode::Existence;
using Origin = xqStreamPos::Origin;

constexpr xqStreamOpenMode forWriting{.access = Access::write};
constexpr xqStreamOpenMode forBoth{.access = Access::readWrite};

// Asks once for more bytes than these tests store, so the answer falls short and the stream
// reaches its end. Content of more than 100000 bytes would be cut.
std::string readRest(xqStreamFile& stream)
{
    std::string bytes(100000, '\0');
    bytes.resize(stream.readBytes(bytes.data(), bytes.size()));
    return bytes;
}

// Passes on half of the count, so the number of bytes written falls short without an error being
// raised here: of the 6 bytes of "second" 3 go out.
std::uint32_t writeHalf(HostFile file, const void* bytes, std::uint32_t count)
{
    return pellumo::support::writeFile(file, bytes, count / 2);
}

// A failing read raises this code, while a failing flush or close returns it, so both ways for the
// host to tell an error are covered.
constexpr std::int32_t hostError = errFile | 5;

std::uint32_t failToRead(HostFile, void*, std::uint32_t)
{
    pellumo::raiseError(hostError);
}

std::int32_t failToFlush(HostFile)
{
    return hostError;
}

// Set it right before the close that is to fail: closeAtSecondTry clears it as it reports the
// error, and the file is really closed only by the call after that.
bool closeFails;
std::int32_t closeAtSecondTry(HostFile file)
{
    return std::exchange(closeFails, false) ? hostError : pellumo::support::closeFile(file);
}

}

// Mixes relative and absolute seeks with single reads over content longer than one buffer, with
// and without buffering; both must behave alike.
TEST_F(StreamTest, PositionsHoldAcrossBuffers)
{
    // The letters repeat every 23 bytes. As no power of two is a multiple of 23, a position that
    // is wrong by such a size gives another letter and is noticed.
    std::string content(50000, 'a');
    for (std::size_t i = 0; i < content.size(); ++i)
        content[i] = static_cast<char>('a' + i % 23);
    for (const bool isUnbuffered : {false, true}) {
        xqStreamFile stream(newFile("f", content), {.isUnbuffered = isUnbuffered});
        std::uint8_t byte = 0;
        // A 0 stands for the end, since the content has none.
        const auto next = [&] { return stream.readByte(byte) ? static_cast<char>(byte) : '\0'; };
        EXPECT_EQ(next(), content[0]);
        // One byte has been read, so this leads back to 0 and the next seek to 2000. Relative
        // seeks count from what the caller has read, not from how far the stream has read ahead.
        stream.seek({-1, Origin::current});
        stream.seek({2000, Origin::current});
        EXPECT_EQ(stream.tell(), 2000);
        EXPECT_EQ(next(), content[2000]);
        // The byte at 2000 has been read, so it is 2001 + 40000 = 42001.
        stream.seek({40000, Origin::current});
        EXPECT_EQ(next(), content[42001]);
        // Standing before the last byte isn't the end yet; only the read that finds nothing sets
        // isEndReached, and a seek clears it again.
        stream.seek({-1, Origin::end});
        EXPECT_FALSE(stream.isEndReached());
        EXPECT_EQ(next(), content.back());
        EXPECT_EQ(next(), '\0');
        EXPECT_TRUE(stream.isEndReached());
        stream.seek(1);
        EXPECT_FALSE(stream.isEndReached());
        EXPECT_EQ(readRest(stream), content.substr(1));
        EXPECT_EQ(stream.tell(), 50000);
    }
}

// Reads and writes share one position, though reading ahead moves the file further than the caller
// has got.
TEST_F(StreamTest, ReadingAndWritingTakeTurns)
{
    xqStreamFile stream(newFile("f", "0123456789"), forBoth);
    char two[2];
    stream.readBytes(two, 2);
    // Belongs at offset 2, behind the two bytes that were read, and leaves the position at 4; the
    // next read so gives "45" and "c" then replaces the 6.
    stream.writeBytes("ab");
    EXPECT_EQ(stream.tell(), 4);
    stream.readBytes(two, 2);
    EXPECT_EQ(std::string_view(two, 2), "45");
    stream.writeBytes("c");
    stream.seek(0);
    EXPECT_EQ(readRest(stream), "01ab45c789");
    // Reading the rest had led to 10. Cutting the file to "01ab4" brings the position to 5, and
    // the writes below continue there.
    stream.setSize({5});
    EXPECT_EQ(stream.tell(), 5);
    // A long write followed by a short one shows that what waits in the buffer keeps its order.
    stream.writeBytes(std::string(40000, 'x'));
    stream.writeBytes("y");
    stream.close();
    EXPECT_EQ(contentOf("f"), "01ab4" + std::string(40000, 'x') + "y");

    xqStreamFile copy(file("copy"), forWriting);
    xqStreamFile source(file("f"), {});
    copy.copyFrom(source);
    copy.close();
    EXPECT_EQ(contentOf("copy"), contentOf("f"));
}

// Joins the lines with "|" to compare them. A final line feed leaves one more empty line, "a|",
// while a final carriage return leaves none, "a||b".
TEST_F(StreamTest, AnyLineEndWillDo)
{
    const std::string longLine(40000, 'x');
    // In UTF-8 this puts the \r at offset 16383 and the \n at 16384. A pair must count as one line
    // end even where reading ahead parts it.
    const std::string toEdge(16383, 'x');
    for (const auto& [text, lines] : std::initializer_list<std::pair<std::string, std::string>>{
             {"a\rb\r\nc\nd", "a|b|c|d"},
             {"a\n", "a|"},
             {"a\n\n\nb", "a|||b"},
             {"a\r\rb\r", "a||b"},
             {"a\0b"s, "a|b"},
             {"", ""},
             {longLine + "\r\nb", longLine + "|b"},
             {toEdge + "\r\nb", toEdge + "|b"},
             {"\xEF\xBB\xBF\xC3\xA9", "\u00E9"},
         }) {
        for (const bool isUTF16 : {false, true}) {
            xqStreamFile stream(newFile("f", ""), forBoth);
            stream.setCharConverter(isUTF16 ? &GetUTF16BEConverter() : &GetUTF8Converter());
            if (isUTF16 && text.starts_with("\xEF"))
                continue; // such text is written as it is
            // The 0 is written as a UTF-16 unit by hand, high byte first and with the mark in
            // front, to have it end a line there as well.
            if (isUTF16 && text.find('\0') != std::string::npos)
                stream.writeBytes("\xFE\xFF\0a\0\0\0b"sv);
            else
                stream.writeText(text);
            // Back to the start, so in UTF-16 the mark comes before the first line and must not
            // show up in it.
            stream.seek(0);
            std::string read(stream.readLine());
            while (!stream.isEndReached())
                (read += '|') += stream.readLine();
            EXPECT_EQ(read, lines) << isUTF16;
        }
    }

    xqStreamFile stream(newFile("f", "a\r\nb\n\nc\n"), {});
    xqString text("start ");
    stream.readAllText(text);
    EXPECT_EQ(text, "start a\nb\n\nc");
}

// Covers writing with each kind of converter, going on in a file that has a mark already, and
// reading where the mark overrules Latin-1.
TEST_F(StreamTest, TextHasACharacterSet)
{
    const auto latin = xqCharConverter::createConverter("latin1");
    const auto unordered = xqCharConverter::createConverter("utf-16");
    // UTF-16 text gets its mark in front. Without a stated order it is written low byte first, and
    // without a converter the two UTF-8 bytes of the letter stay as they are.
    for (const auto& [converter, expected] :
        std::initializer_list<std::pair<const xqCharConverter*, std::string>>{
            {latin.get(), "\xE9\n"},
            {&GetUTF16BEConverter(), "\xFE\xFF\0\xE9\0\n"s},
            {&GetUTF16LEConverter(), "\xFF\xFE\xE9\0\n\0"s},
            {unordered.get(), "\xFF\xFE\xE9\0\n\0"s},
            {nullptr, "\u00E9\n"},
        }) {
        xqStreamFile stream(file("f"), forWriting);
        stream.setCharConverter(converter);
        stream.writeText("\u00E9", true);
        stream.close();
        EXPECT_EQ(contentOf("f"), expected);
    }

    // The mark stands at the start alone, even when another stream goes on.
    xqStreamFile stream(newFile("f", "\xFE\xFF\0a"sv), forBoth);
    stream.setCharConverter(&GetUTF16BEConverter());
    // The file begins with a mark, so neither the text added at its end nor the text after the
    // flush may bring another one.
    stream.seek({0, Origin::end});
    stream.writeText("b");
    stream.flush();
    stream.writeText("c");
    stream.close();
    EXPECT_EQ(contentOf("f"), "\xFE\xFF\0a\0b\0c"s);

    // All of these are read with Latin-1 set. The first three have a mark that decides otherwise;
    // the last has none, so its byte E9 is the letter itself.
    for (const auto& [content, expected] :
        std::initializer_list<std::pair<std::string_view, const char*>>{
            {"\xFE\xFF\0a\0\r\0b"sv, "a\nb"},
            {"\xFF\xFE"
             "a\0\n\0b\0"sv,
                "a\nb"},
            {"\xEF\xBB\xBF\xC3\xA9", "\u00E9"},
            {"\xE9", "\u00E9"},
        }) {
        xqFixedMemoryStreamFile marked(content);
        marked.setCharConverter(&GetLatin1Converter());
        xqString text;
        marked.readAllText(text);
        EXPECT_EQ(text, expected);
    }
}

// Each kind of wrong use has an error of its own, and a refused opening must leave the file as it
// was.
TEST_F(StreamTest, WrongUseAndMissingFilesRaise)
{
    const auto open = [&](const char* name, const xqStreamOpenMode& mode) {
        return errorOf([&] { xqStreamFile(file(name), mode); });
    };
    newFile("there", "content");
    // Without a demand on existence the failed opening itself is reported; with mustExist the more
    // exact fileMissing is.
    EXPECT_EQ(open("missing", {}), EngineError::cannotOpenFile);
    EXPECT_EQ(open("missing", {.existence = Existence::mustExist}), EngineError::fileMissing);
    EXPECT_EQ(open("there", {.access = Access::write, .existence = Existence::mustBeNew}),
        EngineError::fileExists);
    EXPECT_EQ(errorOf([] { xqStreamFile(xqFileId(), {}); }), EngineError::fileNameMissing);
    // The opening with mustBeNew was refused before it could empty the file.
    EXPECT_EQ(contentOf("there"), "content");
    // Opening for both creates a missing file; errorOf gives 0 when nothing was raised.
    EXPECT_EQ(open("new", forBoth), 0);
    EXPECT_EQ(contentOf("new"), "");

    char byte;
    xqStreamFile reader(file("there"), {});
    EXPECT_EQ(errorOf([&] { reader.writeBytes("x"); }), EngineError::fileIsReadOnly);
    EXPECT_EQ(errorOf([&] { reader.setSize({0}); }), EngineError::fileIsReadOnly);
    xqStreamFile writer(file("new"), forWriting);
    EXPECT_EQ(errorOf([&] { writer.readBytes(&byte, 1); }), EngineError::fileIsWriteOnly);
    // UTF-16 is refused when the converter is set, before any text is written.
    xqStreamFile direct(file("new"), {.access = Access::write, .isUnbuffered = true});
    EXPECT_EQ(errorOf([&] { direct.setCharConverter(&GetUTF16LEConverter()); }),
        EngineError::utf16NeedsBuffer);
    // A stream that was never opened has no source, so using it or putting a transformer on it
    // raises an internal error.
    EXPECT_EQ(errorOf([&] { xqStreamFile().readBytes(&byte, 1); }), EngineError::internal);
    EXPECT_EQ(errorOf([&] { xqStreamFile().pushTransformer(makeBase64StreamTransformer()); }),
        EngineError::internal);

    try {
        xqStreamFile(file("missing"), {});
    } catch (xqExFull& error) {
        // The engine's message comes with one that holds the host's own text, and the whole tells
        // the full path of the file.
        ASSERT_EQ(error.getMessageCount(), 2U);
        EXPECT_EQ(error.getMessageId(1), EngineError::hostText);
        EXPECT_TRUE(error.getMessageText().find((folder / "missing").c_str()));
    }
}

// Lets the calls of one stream fail in turn. It must stay usable after each of them until the file
// is given up in close.
TEST_F(StreamTest, ErrorsOfTheHostAreTold)
{
    xqStreamFile stream(newFile("f", "content"), forBoth);
    char byte;
    {
        const ReplacedEntry broken(PeluSupport.readFile, failToRead);
        EXPECT_EQ(errorOf([&] { stream.readBytes(&byte, 1); }), EngineError::cannotReadFile);
    }
    EXPECT_EQ(errorOf([&] { stream.seek(-1); }), EngineError::cannotSeekFile);
    EXPECT_EQ(errorOf([&] { stream.setSize({-1}); }), EngineError::cannotResizeFile);
    // The failed calls before this have left the position at 0, so the first letter is replaced.
    stream.writeBytes("C");
    {
        const ReplacedEntry broken(PeluSupport.flushFile, failToFlush);
        // A failed flush leaves the stream open, which is why the close below gets as far as
        // closing the file.
        EXPECT_EQ(errorOf([&] { stream.close(); }), EngineError::cannotFlushFile);
    }
    const ReplacedEntry broken(PeluSupport.closeFile, closeAtSecondTry);
    closeFails = true;
    // When closing itself fails, the error is told but the stream counts as closed. The content
    // had been written by then.
    EXPECT_EQ(errorOf([&] { stream.close(); }), EngineError::cannotCloseFile);
    EXPECT_FALSE(stream.isOpen());
    EXPECT_EQ(contentOf("f"), "Content");
}

TEST_F(StreamTest, AFailedWriteCanBeTriedAgain)
{
    xqStreamFile stream(file("f"), forWriting);
    stream.writeBytes("first ");
    stream.flush();
    // Still waits in the buffer when the first close is tried; "first " is in the file already.
    stream.writeBytes("second");
    {
        const ReplacedEntry half(PeluSupport.writeFile, writeHalf);
        EXPECT_EQ(errorOf([&] { stream.close(); }), EngineError::cannotWriteFile);
        EXPECT_TRUE(stream.isOpen());
    }
    // The failed try had passed on 3 of 6 bytes. This one must write all 6 over them from the same
    // place, or the file would read "first secsecond".
    stream.close();
    EXPECT_EQ(contentOf("f"), "first second");

    // Declared outside the block, so it is still in place when the destructor of the temporary
    // stream runs. That one must not raise, and must remove the file although its bytes can't be
    // written.
    const ReplacedEntry half(PeluSupport.writeFile, writeHalf);
    {
        xqStreamFile temporary(file("t"), {.access = Access::write, .removesOnClose = true});
        temporary.writeBytes("lost");
    }
    EXPECT_EQ(contentOf("t"), "(none)");
}

namespace {

// A server with one page.
class Server : public xqProtocol {
public:
    const char* getName() const override { return "test"; }
    xqString getLocalCopy(const xqString& url) override
    {
        // Leaves the answer to the base class, by which such an address doesn't exist.
        if (url.find("missing"))
            return xqProtocol::getLocalCopy(url);
        if (url.find(":///"))
            return RestoreRoot(ParseUrl(url).path);
        xqFileId copy;
        copy.makeTemporary();
        xqStreamFile stream(copy, forWriting);
        stream.writeBytes(page);
        // Closed explicitly, so that an error in writing the copy is raised.
        stream.close();
        return lastCopy = copy.getName();
    }
    // Takes the page from the local file that a stream has written, and notes its name so that a
    // test can check that it is removed.
    void putFile(const xqString& localName, const xqString&) override
    {
        xqStreamFile stream(xqFileId(localName), {});
        page = readRest(stream);
        lastCopy = localName;
    }
    std::uint32_t checkAccess(const xqString&, std::uint32_t mode, std::uint32_t) override
    {
        // Grants whatever is asked for.
        return mode;
    }

    // Static, because RegisterProtocol takes the object over and the tests then have no hold on
    // it.
    static inline std::string page;
    static inline xqString lastCopy;
};

}

// A stream on an address works on a temporary copy. It must remove that at the end, and send it
// only after a close without errors.
TEST_F(StreamTest, AddressesAreFetchedAndSent)
{
    RegisterProtocol(std::make_unique<Server>());
    const xqFileId address("test://host/page"_xq);
    Server::page = "old";
    xqStreamFile stream(address, {});
    EXPECT_EQ(readRest(stream), "old");
    EXPECT_TRUE(xqFileId(Server::lastCopy).fileExists());
    stream.close();
    EXPECT_FALSE(xqFileId(Server::lastCopy).fileExists());
    EXPECT_TRUE(address.exists());
    EXPECT_FALSE(xqFileId("test://host/missing"_xq).exists());
    newFile("f", "kept");
    // Here the local copy is the file itself, so asking whether the address exists must not remove
    // it.
    EXPECT_TRUE(xqFileId(("test://" + (folder / "f").string()).c_str()).exists());
    EXPECT_EQ(contentOf("f"), "kept");
    EXPECT_EQ(address.checkAccess(3, 0), 3U);

    stream.open(address, forWriting);
    stream.writeBytes("new");
    // Written bytes stay in the copy until close sends them.
    EXPECT_EQ(Server::page, "old");
    stream.close();
    EXPECT_EQ(Server::page, "new");
    EXPECT_FALSE(xqFileId(Server::lastCopy).fileExists());

    // Half a page is never sent.
    {
        xqStreamFile unclosed(address, forWriting);
        unclosed.writeBytes("ha");
    }
    {
        xqStreamFile failing(address, forWriting);
        failing.writeBytes("half");
        // Destroyed before the stream, so writing works again by the time its destructor runs.
        // Even then nothing may be sent.
        const ReplacedEntry half(PeluSupport.writeFile, writeHalf);
        EXPECT_EQ(errorOf([&] { failing.flush(); }), EngineError::cannotWriteFile);
        EXPECT_EQ(errorOf([&] { failing.close(); }), EngineError::cannotWriteFile);
    }
    {
        xqStreamFile unclosed(address, forWriting);
        const ReplacedEntry broken(PeluSupport.closeFile, closeAtSecondTry);
        closeFails = true;
        // Nothing is sent either when the copy was written but couldn't be closed.
        EXPECT_EQ(errorOf([&] { unclosed.close(); }), EngineError::cannotCloseFile);
    }
    EXPECT_EQ(Server::page, "new");
}

// Follows one memory stream through writes, seeks and a change of size, then reads a fixed one,
// which can't be written.
TEST_F(StreamTest, MemoryIsAFileToo)
{
    xqMemoryStreamFile stream;
    EXPECT_EQ(stream.getData(), "");
    stream.writeText("a\r\nb");
    stream.seek(3);
    EXPECT_EQ(stream.getSize(), 4U);
    EXPECT_EQ(stream.tell(), 3);
    // getText turns \r\n into a line feed and leaves the position where it was, so the write below
    // starts at 3 and replaces the "b".
    EXPECT_EQ(stream.getText(), "a\nb");
    EXPECT_EQ(stream.tell(), 3);
    stream.writeBytes("cd");
    EXPECT_EQ(stream.getData(), "a\r\ncd");
    // Memory holds the position between 0 and its size, 5 here, where a file raises an error for a
    // negative one.
    stream.seek(-5);
    EXPECT_EQ(stream.tell(), 0);
    stream.seek(100);
    EXPECT_EQ(stream.tell(), 5);
    // One byte before the end: 5 - 1 = 4 bytes remain.
    stream.setSize({-1, Origin::end});
    EXPECT_EQ(stream.getData(), "a\r\nc");
    EXPECT_EQ(stream.getImplKind(), xqStreamFileImpl::Kind::memory);
    // Without a converter the text is the bytes as they are, with both characters of the line end.
    stream.setCharConverter(nullptr);
    EXPECT_EQ(stream.getText(), "a\r\nc");

    xqFixedMemoryStreamFile fixed("abc");
    EXPECT_EQ(readRest(fixed), "abc");
    EXPECT_TRUE(fixed.isEndReached());
    EXPECT_EQ(errorOf([&] { fixed.writeBytes("x"); }), EngineError::fileIsReadOnly);
}

// Compares text encoded bit by bit while reading with that of EncodeBase64, then checks how
// positions change as the transformer comes and goes.
TEST_F(StreamTest, Base64TextIsMadeWhileReading)
{
    const auto encode = [](std::string_view bytes) {
        xqFixedMemoryStreamFile stream(bytes);
        stream.pushTransformer(makeBase64StreamTransformer());
        xqString text;
        stream.readAllText(text);
        return std::string(text);
    };
    EXPECT_EQ(encode(""), "");
    EXPECT_EQ(encode("a"), "YQ==");
    EXPECT_EQ(encode("abc"), "YWJj");
    const std::string large(100000, 'a');
    // 57 bytes fill one line of 76 characters and 58 begin a second. 12288 is a multiple of 3 and
    // 12289 leaves one byte over.
    for (const std::size_t size : {57, 58, 12288, 12289, 100000}) {
        const std::string_view bytes = std::string_view(large).substr(0, size);
        EXPECT_EQ(encode(bytes), EncodeBase64(bytes, true)) << size;
    }

    xqStreamFile stream(newFile("f", "..abc"), {});
    char two[2];
    stream.readBytes(two, 2);
    stream.pushTransformer(makeBase64StreamTransformer());
    // Two bytes of the file were read before, but positions count from where the transformer was
    // attached.
    EXPECT_EQ(stream.tell(), 0);
    stream.readBytes(two, 2);
    EXPECT_EQ(std::string_view(two, 2), "YW");
    EXPECT_EQ(stream.tell(), 2);
    stream.popTransformer();
    // The transformer has moved the file on to make its text, so the place is set anew, now in the
    // file's own count.
    stream.seek(2);
    EXPECT_EQ(readRest(stream), "abc");
    stream.pushTransformer(makeBase64StreamTransformer());
    // Closing also takes down a transformer that is still on top.
    stream.close();
    EXPECT_FALSE(stream.isOpen());
}
