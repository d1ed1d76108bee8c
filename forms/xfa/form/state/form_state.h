#pragma once

#include "forms/xfa/form/model/form_model.h"

#include <array>
#include <functional>
#include <map>
#include <optional>
#include <set>
#include <string>
#include <vector>

class XFAContentImpl;
class XFAFormInstanceManagerImpl;

// What a form saves beside its data, and takes back: rows and values that no data has, and the
// properties that were changed. A checksum tells whether template and data are still the same.
class XFAFormState {
public:
    explicit XFAFormState(XFAFormModelImpl& form)
        : form_(form)
    {
    }

    // Marks what is to be written, until endSave: never a password, nor a value that the data has.
    void prepareSave();
    void endSave();
    // As versions of the writer have differed.
    struct Variant {
        bool sortsNamespaces = true;
        bool removesIdSuffixes = false;
        bool takesTemplateNamespace = false;
    };
    xqString computeChecksum(const Variant& variant) const; // empty without a digest service

    // For a form that is only compared: what it was saved with comes back whatever others have made
    // of its data since.
    bool restoresOutdated = false;
    // For the next merge, which opens a file: what scripts have shown, locked, asked for and
    // written there is so again.
    bool restoresUse = false;
    // And the pages stay as they were saved.
    bool keepsPages = false;
    // And for that merge alone: where its data come from. Answers have each row of their form, and
    // other files in the groups that say so.
    enum class Origin { form, file, answer } dataOrigin = Origin::form;

    // To be called before other data come, while somebody looks at the form: what scripts and
    // people have shown, locked or offered stays as it is now, and not as the form was opened.
    void keepPresentState();
    // Takes the "form" packet out of the document, and keeps it if it fits.
    void loadSavedForm(const XFAMergeOptions& options, XFANodeImpl& rootDesign);
    // Whether template and data are those that the form was saved with. Nothing for one that no
    // viewer has saved, and where no digest can be made.
    std::optional<bool> isAsSaved() const { return isAsSaved_; }
    // The root of a saved form whose data others have changed since, which is not restored. Null
    // where all fits.
    XFANode outdatedForm;
    XFANode getFormerForm() const { return savedForm_ ? savedForm_ : outdatedForm; }
    // While the form is merged with the data that it was saved with: nobody wants rows there.
    bool wasEmptied(XFAFormInstanceManagerImpl& rows);
    // False where the merge is to make rows that no data ask for. Where the data have all rows,
    // those that are bound to none may still have been there.
    bool leaveEmpty(XFAFormInstanceManagerImpl& rows);
    // Restores the root, or what the layout has asked for. Nobody is told of the changes.
    void restoreInstance(XFANodeImpl& node);
    // The layout makes pages anew. Values on them that stand in no data are kept for these: from a
    // root whose pages go, or that of a saved form. They are saved, too, while there are fewer
    // pages.
    void keepPageValues(XFANodeImpl& root);
    void forget(); // all that was saved or kept: the person has cleared the form
    // Hears of each that the layout has made, when it has its values and no script has run there.
    std::function<void(XFANodeImpl& pageArea)> pageMadeCallback;
    // The lists that scripts had filled, where none has filled them again, or what was chosen would
    // read otherwise: a form that doesn't restore its state shows the texts of its codes, too.
    // None is restored where it may be that of another choice. Returns those that aren't as the
    // document's fields have them.
    std::vector<XFANode> restoreLists(
        const std::function<bool(XFANodeImpl& list)>& mayBeOfOtherChoice);
    // Who may see, use and leave out a part, how it looks, and what is written there. These can be
    // set once more by a script that runs whenever the form is opened.
    static void restoreUse(XFANodeImpl& node, XFANodeImpl& saved);
    // The first scripts run whenever the form is opened, and many begin with the same each time.
    // What others have shown, locked, asked for and written since is so again behind them, as long
    // as the data are those of the form. To be called when the first ones have run, in the whole
    // form or in a new row,
    void noteFirstUse(XFANodeImpl& part);
    void restoreLaterUse(); // once the form is opened and that is noted,
    void noteLaterUse(); // and before the scripts that prepare the form for its file.
    // The file was saved with that part hidden, and with the answers in it that it has now:
    // somebody has taken them back.
    bool wasHiddenWithAnswers(XFANodeImpl& part) const;
    // Whether scripts that ran since have given the kept pages other texts than they were saved
    // with, or other parts to show. Tells it once.
    bool takePageChanges();
    XFAList getDeltas(XFANodeImpl& node);
    XFAObject createDelta(XFANodeImpl& node, const xqString& property);

    // The items that a server's "formState" packet gives; false when there is none, or it is empty.
    bool applyFormState();

    // Whether another program has written amounts into the data that the form had calculated. To be
    // asked before it does so again.
    bool haveResultsChanged() const;

    // The text of a draw, or the caption of anything else.
    static XFAContentImpl* peekPageText(XFANodeImpl& node); // or null
    static void setPageText(XFANodeImpl& node, const xqString& text);

private:
    struct Place {
        XFATag tag;
        xqAtom name;
        std::size_t index = 0; // among its siblings with both
        bool operator<(const Place& other) const;
    };
    using Path = std::vector<Place>; // from below the root
    struct PageValue {
        XFANode value;
        bool isSecret;
    };
    static Place placeOf(XFANodeImpl& node);
    static XFANodeImpl* findPlace(XFANodeImpl& parent, Place place); // or null
    Path pathTo(XFANodeImpl& pageArea) const;
    template <class Visit>
    static void visitFields(XFANodeImpl& container, Path& path, const Visit& visit);

    void addLostPages(XFANodeImpl& root);
    void markForSave(XFANodeImpl& node);
    void markValue(XFANodeImpl& field);
    void markProperty(XFANodeImpl& node);
    void leaveOut(XFANodeImpl* node);
    void leaveOutLostRows(XFANodeImpl& parent);
    // Null for an expression that is none.
    static XFANode findQuietly(
        XFANodeImpl& start, const xqString& expression, const SOMOptions& options);
    XFANode findCounterpart(XFANodeImpl& node);
    XFANode loadSavedRoot(xqElementImpl& element);
    void restoreSaved(XFANodeImpl& node);
    void restoreContent(XFANodeImpl& node, XFANodeImpl& saved, std::vector<XFANode>& validated);
    void restorePageValues(XFANodeImpl& pageArea);
    void notePageParts(XFANodeImpl& node, XFANodeImpl* saved);
    xqString digest(std::string_view text) const; // null without a service for that
    xqString describeHiddenAnswers(XFANodeImpl& part) const;
    xqString describeResults() const;
    std::vector<xqString> findLaterUse() const;
    void writeLaterUse();
    void removeLaterUse();
    void readLaterUse(XFANodeImpl& packet);

    XFAFormModelImpl& form_;
    XFANode savedForm_; // one that fits
    bool hasOtherData_ = false; // it is what the form was before these came
    std::optional<bool> isAsSaved_;
    bool restoresProperties_ = false;
    bool isMerging_ = false; // with the data that the saved form fits
    std::vector<XFANode> leftOut_, writtenAsNull_, addedForSave_;
    std::map<Path, PageValue> pageValues_;
    struct PagePart {
        XFANode node;
        std::optional<xqString> text; // of a draw or a caption
        std::optional<XFAPresence> presence;
    };
    std::vector<PagePart> pageParts_; // as the kept pages have them
    struct FirstUse {
        XFANode node;
        std::array<xqString, 6> values;
    };
    std::vector<FirstUse> firstUse_;
    std::optional<std::vector<xqString>> laterUse_; // as it is to be saved
    std::vector<xqString> savedUse_; // until it is restored
    std::set<std::string, std::less<>> hiddenAnswers_; // as the file has them
    xqString savedResults_; // so, too
};

// Pairs the parts of a form with those that it was saved with before its data became others. Its
// rows may be those of others now, unless there are as many as before.
void ForEachFormerXFAPart(XFANodeImpl& node, XFANodeImpl& saved,
    const std::function<void(XFANodeImpl& node, XFANodeImpl& saved)>& fits,
    const std::function<void(XFANodeImpl& saved)>& hasNoPartner = {});
