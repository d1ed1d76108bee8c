#pragma once

#include "pellumo/api/types.h"
#include "pellumo/content/geometry.h"

#include <cstddef>
#include <memory>
#include <string>
#include <string_view>
#include <unordered_map>
#include <utility>
#include <vector>

namespace pellumo::graphics {
struct Ink;
}

namespace pellumo::security {

class LegibleFonts;

// What people read in one place, without blanks: no letters that are too pale or too small for
// that, cut off or covered, and those that are struck out as such.
struct LegibleWords {
    std::u16string text;
    std::u16string front, behind; // what others say so close to it that it is read as one
    int turn = 0; // by so many right angles
};

// A page as people see it, whatever has drawn it: each thing that is added lies on the others.
class LegiblePage {
public:
    explicit LegiblePage(std::shared_ptr<LegibleFonts> fonts); // of the document's pages
    ~LegiblePage();
    LegiblePage(LegiblePage&&) noexcept;

    static std::shared_ptr<LegibleFonts> newFonts();

    void addContents(CosObj page); // without its annotations
    // Each program has a sign of its own for a tick: whatever is drawn there reads "x".
    enum class Drawing : bool { ofLetters, ofTick };
    void addAnnotation(CosObj annotation, Drawing drawing = Drawing::ofLetters);
    void addInk(const graphics::Ink& ink); // in the units of the page, which grow upwards

    LegibleWords read(CosObj annotation) const; // one that was added
    LegibleWords read(const content::Box& place) const;

private:
    using Polygon = std::vector<content::Point>;
    struct Mark {
        content::Box box; // of a letter from its base line to the top of a capital
        double brightness = 0; // from 0 for black to 1 for white
        std::u16string letter; // none for a ground or a line
        content::Point along{1, 0}; // from a letter to the next
        bool isCut = false;
    };
    class Contents;
    class Grid;
    class Reader;

    // Fonts of pictures may say of each that it is a letter.
    static std::u16string shownIn(std::string_view font, std::u16string letter);
    void addLetter(std::u16string letter, const content::Box& box, const content::Matrix& matrix,
        const content::Box& clip, double brightness);
    void addGround(content::Box box, const content::Box& clip, double brightness);
    void fill(const std::vector<Polygon>& path, const content::Box& clip, double brightness);
    void stroke(const std::vector<Polygon>& path, double width, const content::Box& clip,
        double brightness);
    const Grid& grid() const;

    std::shared_ptr<LegibleFonts> fonts_;
    std::vector<Mark> marks_;
    std::unordered_map<CosObj, std::pair<std::size_t, std::size_t>> annotations_; // their marks
    mutable std::unique_ptr<Grid> grid_; // of all marks, from when somebody reads
};

}
