/*
 * Helpers for tests of the font code: reading files and command output, making a small embedded
 * font, a fixture with a prepared font service, and a guard that swaps an engine routine for a
 * while. The fixture's service belongs to one test, since the test framework constructs a new
 * fixture for each.
 */
#pragma once

#include "forms/engine/fonts/font_service.h"
#include "pellumo/model/testing.h"

#include <cstdio>
#include <fstream>
#include <sstream>

inline constexpr xqMeasurement tenPoints{MeasureUnit::point, 10000};
inline const std::string fontFolder = "/usr/share/fonts/";

// A command that fails marks the test as failed but does not end it; its output is still returned.
inline std::string outputOf(const std::string& command)
{
    std::string text;
    std::FILE* output = popen(command.c_str(), "r");
    // fread() returns 0 at the end of the output, which ends the loop; the last piece may be
    // shorter than 4096 bytes.
    for (char piece[4096]; const std::size_t count = std::fread(piece, 1, sizeof piece, output);)
        text.append(piece, count);
    EXPECT_EQ(pclose(output), 0) << command << '\n' << text;
    return text;
}

inline std::string contentOf(const std::string& file)
{
    // Binary mode keeps the bytes as they are. A file that cannot be opened gives an empty string.
    return (std::ostringstream() << std::ifstream(file, std::ios::binary).rdbuf()).str();
}

// A font dictionary in WinAnsiEncoding with this program, whatever that is.
inline CosObj newEmbeddedFont(
    CosDoc document, const std::string& name, const char* key, std::string_view program)
{
    // Widths count from FirstChar: code 65, "A", is 501 wide and code 66, "B", is 502.
    const CosObj font = pellumo::cos::parseInto(document,
        "<< /Type /Font /Subtype /TrueType /Encoding /WinAnsiEncoding /BaseFont /" + name
            + " /FirstChar 65 /Widths [501 502] /FontDescriptor << /Flags 32 >> >>");
    Cos.putDictEntry(Cos.getDictEntry(font, pellumo::cos::key("FontDescriptor")),
        pellumo::cos::key(key), pellumo::cos::streamOf(document, program));
    return font;
}

// With a service that is set up like one for a PDF form, but knows no document.
class FontServiceTest : public pellumo::ModelTest {
protected:
    FontServiceTest()
    {
        using enum FontEncodingId;
        for (const auto flag : {xqFontService::embedByDefault, xqFontService::fontLinking,
                 xqFontService::editable, xqFontService::writesPDF})
            service.setFlag(flag, true);
        // With utf16 in the list, findScriptEntry() has its fallback for encodings that are not.
        for (const auto id : {latin1, macRoman, shiftJIS, jis2004, gbk, fontSpecific, utf16})
            service.addSupportedEncoding(id);
        for (const char* technology : {"TrueType", "Type1", "CID"})
            service.allowEmbedTechnology(technology);
    }

    TpxRef<TpxFont> hostFont(const char* name)
    {
        return service.findHostFontByName(xqFontInfo({}, name, false, false), false);
    }
    xqFontItem& itemOf(const char* name, FontEncodingId id, EmbedMode mode = EmbedMode::whole)
    {
        // The result is dereferenced at once, so the named font must be installed and accepted by
        // the service.
        return *service.addHostFont({}, hostFont(name), id, mode, false);
    }

    xqFontService service;
};

// Another routine in an interface of the font engine, for as long as this lives.
template <class Routine> class ReplacedRoutine {
public:
    // type_identity_t keeps the second argument out of deduction, so a lambda without captures can
    // be passed and converts to the pointer type of the place.
    ReplacedRoutine(const Routine& place, std::type_identity_t<Routine> routine)
        : place_(const_cast<Routine&>(place))
        , before_(std::exchange(place_, routine))
    {
    }
    // Guards on the same place must end in reverse order, as nested scopes do, or a replaced
    // routine would be put back.
    ~ReplacedRoutine() { place_ = before_; }

private:
    Routine& place_;
    Routine before_;
};
