#pragma once

#include "forms/engine/base/at_end.h"
#include "forms/engine/base/io/stream_file.h"
#include "forms/xfa/dom/node/node_ref.h"
#include "pellumo/api/types.h"

#include <map>
#include <memory>
#include <optional>
#include <string>
#include <unordered_map>
#include <unordered_set>
#include <vector>

class CPDField;
class CWidget;

// One diagnostic run over a document: it appends a dump of the page content, the annotations, the
// fields and the structure to the checker file, with what doesn't agree among them. That file is
// never created; without it the dump goes nowhere.
class CDynamicDocChecker {
public:
    CDynamicDocChecker(const xqString& checkerFileName, PDDoc document,
        const xqString& documentPath, const xqString& label, bool checksXFA);

    // The object list, NAME.afOut beside the document, has every indirect object that was met. An
    // error ends the run; what was written until then is in the file once the checker is gone.
    bool run(bool writesObjectList);

private:
    // Objects that contain themselves or are shared many times over would keep a walk going.
    static constexpr std::size_t maxLevels = 250;
    static constexpr std::size_t maxVisits = 2'000'000;
    static constexpr std::size_t bytesOfAVisit = 64; // long names count too

    // Objects that carry a structure parent number.
    struct StructParents {
        std::unordered_set<CosObj> objects;
        std::unordered_map<std::int32_t, CosObj> byNumber;

        void add(std::optional<std::int32_t> number, CosObj object);
    };
    struct Roles {
        std::vector<std::string> names, labels; // the oldest first, none empty
    };
    struct ContentReleaser {
        void operator()(PageContent content) const;
    };
    using Text = std::string_view;

    void writeHeader();
    void writeObjectList();
    void write(Text text);
    [[gnu::format(printf, 2, 3)]] void writeFormatted(const char* format, ...);
    void writeWithId(Text text, CosObj object);
    void registerObject(Text name, Text label, CosObj object);
    CosObj registerDictEntry(Text name, Text label, CosObj dictionary, Atom key);

    // Counts a visit; false once the run has had its share.
    bool mayVisit();
    // Walks what is inside the object, unless that is under way or it lies too deep.
    template <class Walk> void enter(CosObj object, Walk walk)
    {
        if (entered_.size() >= maxLevels || !entered_.insert(object).second)
            return;
        const AtEnd leave{[&] { entered_.erase(object); }};
        walk();
    }

    // Pages
    void walkPageContent();
    void walkAnnots();
    void walkPages(void (CDynamicDocChecker::*walk)(PDPage));
    void dumpPage(PDPage page);
    void walkContent(PageContent content, std::size_t depth, const FixedMatrix& matrix);
    void dumpForm(
        ContentElement form, Text name, bool isField, std::size_t depth, FixedMatrix matrix);
    PageContent contentOf(ContentElement form);
    bool scanMCIDs(PageContent content, std::size_t depth); // whether a caption has one
    std::optional<std::int32_t> writeStructParent(CosObj object);
    void checkPageAnnots(PDPage page);

    // Fields
    void walkFields();
    void dumpField(CPDField& field);
    void checkXFANode(CPDField& field, Text name);
    void checkExclusionGroup(CPDField& field, const XFANode& group);
    void registerField(CPDField& field, Text name);
    void registerWidgetAppearances(Text name, CWidget& widget);
    void registerAppearances(Text name, CosObj annotation, Text suffix);
    void registerAppearance(Text name, Atom key, CosObj annotation, Text label);
    void registerAppearanceState(CosObj key, CosObj value);
    void registerAppearanceStream(Text name, CosObj stream, Text label);
    void registerXObjectsOf(CosObj stream);
    void registerXObjectEntry(CosObj key, CosObj value);
    void registerXFAPackets();
    void registerDRFonts();
    void registerDRFont(CosObj key, CosObj font);

    // Structure
    void walkStructTree();
    void walkStructElem(CosObj element, std::size_t depth, Text parentPath, std::int32_t index);
    // With a parent number, also whether that leads back to the object. False when a check failed.
    bool checkStructKid(std::optional<std::int32_t> parentNumber, CosObj kid);
    bool checkObjectReference(std::optional<std::int32_t> parentNumber, CosObj object);
    bool checkContentReference(std::optional<std::int32_t> parentNumber, CosObj stream);
    void walkParentTree();
    void checkParentTreeEntry(CosObj key, CosObj value);
    bool checkObjectOwner(std::int32_t number, CosObj element);
    bool checkContentOwners(std::int32_t number, CosObj elements);
    void registerNamesJavaScript();

    // What the host calls for each entry of a dictionary or tree, with the checker as its data.
    template <void (CDynamicDocChecker::*visit)(CosObj, CosObj)>
    static bool entryCallback(CosObj key, CosObj value, void* data)
    {
        auto& checker = *static_cast<CDynamicDocChecker*>(data);
        if (!checker.mayVisit())
            return false;
        (checker.*visit)(key, value);
        return true;
    }

    PDDoc document_;
    xqString checkerFileName_, documentPath_, label_;
    bool checksXFA_;
    xqStreamFile output_;

    StructParents contentParents_, annotParents_;
    std::string stateName_, stateLabel_;
    std::string xObjectName_, xObjectLabel_;
    std::map<std::int32_t, Roles> registry_; // by object number
    std::uint32_t parentTreeErrors_ = 0, parentTreeEntries_ = 0;

    // A form that is drawn many times is read once.
    std::unordered_map<CosObj, std::unique_ptr<PageContentRecord, ContentReleaser>> formContents_;
    std::unordered_set<CosObj> entered_;
    std::size_t visits_ = 0;
    bool isCutShort_ = false;
};
