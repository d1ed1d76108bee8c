#pragma once

#include "forms/xfa/data/model/data_model.h"
#include "forms/xfa/form/merge/conditions.h"
#include "forms/xfa/form/model/form_model.h"
#include "forms/xfa/form/nodes/instance_manager.h"

#include <deque>
#include <optional>
#include <unordered_map>
#include <unordered_set>

// Makes the form's nodes of the template's, and finds or makes the data of each.
//
// Most forms consume their data: a node that one container has got is bound, and no other gets it
// by its name. In the others, which match the template, each of the template's nodes takes from a
// list of its own.
class XFAFormMerge {
public:
    explicit XFAFormMerge(XFAFormModelImpl& form)
        : form_(form)
    {
    }

    // While one lives, all that is made counts toward one limit: after so many containers in rows
    // that no data has asked for, XFAError::limitReached is raised.
    class Operation {
    public:
        explicit Operation(XFAFormMerge& merge);
        ~Operation() { --merge_.operations_; }
        Operation(const Operation&) = delete;

    private:
        XFAFormMerge& merge_;
    };
    std::size_t mostUnaskedContainers = 1'000'000;
    // Raises an error where nothing can show so many rows. Only scripts and people ask; may be
    // null.
    std::function<void(XFAFormInstanceManagerImpl& manager, std::size_t count)> requirePlaces;
    // And where one of these rows is to stay, in its place.
    std::function<void(XFAFormInstanceManagerImpl& manager, std::size_t from, std::size_t end)>
        requireMovable;

    void reset();
    // Chooses the record, or makes one, and gives the template's subform for it; else
    // XFAError::nothingToMerge.
    XFANodeImpl& prepareMerge(const XFAMergeOptions& options, bool lacksData);
    XFANodeImpl& mergeForm(); // the root, with all its bindings
    // The manager's new last one. Without `before` it ends the parent.
    XFANode addRow(XFAFormInstanceManagerImpl& manager, XFANodeImpl* before, bool merges);
    // For the layout and for authors: it binds nothing itself. Without a parent it makes no data
    // that is saved. What the layout repeats is no row, and gets no group of data.
    enum class Repeated : bool { no, yes };
    XFANode addInstance(XFANodeImpl& design, XFANodeImpl* parent, bool mergesChildren,
        Repeated repeated = Repeated::no);
    // After a row has gone: global fields whose data went with it get other data, for their value.
    void rebindLostGlobals();
    // Scripts that work on the data may take those of a field away, or rename or move them. What
    // stands in it gets data again that the form finds when it is opened.
    void rebindLostValues();

    // What the condition in the row's reference finds now; nothing where there is none.
    std::vector<XFANode> findByCondition(XFANodeImpl& row);

    // Into the data that the node is bound to. What the merge has made without being asked is saved
    // once somebody fills in any of it, and then as a whole.
    void saveValue(XFANodeImpl& node, XFADataNodeImpl& data);

    // The merge has found nothing in that data, and given it what its field begins with.
    bool hasFilled(const XFANodeImpl& data) const { return filled_.contains(&data); }

    bool isBuilding() const { return isBuilding_; }
    // Meanwhile containers can be made, and no reference to a prototype is followed.
    void runAsBuilding(const std::function<void()>& work);
    bool consumesData() const { return consumesData_; }
    bool createsData() const { return createsData_; }
    void setEmptyMerge(bool isEmpty) { isEmptyMerge_ = isEmpty; } // new pages then look for no data
    const xqExFull& getMessages() const { return messages_; } // each at most once
    XFAMatch getBindMatch(XFANodeImpl& node, const xqString& connection = {}) const;

    // The part of a connection's answer from which a container's references start.
    void setScopeRecord(XFANodeImpl& container, XFANodeImpl* data); // null drops it
    XFANodeImpl* findScopeRecord(XFANodeImpl& container) const; // its own, an ancestor's, or null
    void dropScopeRecords() { scopes_.clear(); }

private:
    class Building;

    // Where a new node goes.
    struct Place {
        XFANodeImpl* parent;
        XFAFormInstanceManagerImpl* manager = nullptr;
        XFANodeImpl* before = nullptr;
    };
    // From where data is looked for; either may be null.
    struct Context {
        XFANodeImpl* data;
        XFANodeImpl* scope = nullptr; // in the answer of a connection
    };

    struct Candidates {
        std::vector<XFANode> list; // the next one is the last
        // In place of a list: the children of that name that are not bound.
        XFANode parent;
        xqAtom name;
    };
    struct MatchRecord {
        XFANodeImpl* design = nullptr;
        XFANode dataParent, scope; // for which it was made
        XFAMatch match = XFAMatch::none;
        bool isFoundByAssociation = false;
        bool isConnectionScoped = false;
        bool isMultiple = false;
        Candidates first;
        Candidates ordinary; // of one that is scoped: what it would bind without the connection
    };
    // How far a search among many children has come. Both hold as long as no data is released.
    struct Cursor {
        std::size_t occurrence = 0;
        XFANode passed;
    };
    struct Attributes {
        XFANode passed;
        std::unordered_map<xqAtom, std::deque<XFANode>> byName; // of the values up to that one
    };
    // What stands right inside a subform that has a group of data is at home there. What stands
    // further in, and has found none of its own, only borrows what nobody else is to get.
    struct Claim {
        XFANodeImpl* design;
        std::size_t place; // in the template
        bool takesAll;
        bool isRepeating; // a reference, which shares what it names with others
    };
    struct Household {
        std::unordered_map<const XFANodeImpl*, std::size_t> places;
        std::unordered_map<xqAtom, std::vector<Claim>> byName;
    };
    struct Claims {
        bool isAtHome = true;
        std::vector<Claim> toCome; // on data of that name
    };
    struct Home {
        XFANodeImpl* design;
        XFANodeImpl* data;
    };
    using NodePair = std::pair<const XFANodeImpl*, const XFANodeImpl*>;
    struct PairHash {
        std::size_t operator()(const NodePair& pair) const
        {
            return std::hash<const void*>()(pair.first) * 31
                + std::hash<const void*>()(pair.second);
        }
    };

    // The nodes.
    enum class Pending : bool { no, yes };
    XFANode createFormNode(XFANodeImpl& design, Place place, Pending pending = Pending::yes);
    XFAFormInstanceManagerImpl* createInstanceManager(XFANodeImpl& design, XFANodeImpl& parent);
    bool repeats(XFANodeImpl& design) const;
    std::int32_t getOccurValue(XFANodeImpl& design, XFATag attribute) const;
    bool isMergeableChild(XFANodeImpl& design, XFANodeImpl& parent) const;
    XFANode findRecord(XFADataModelImpl& data);
    void makeRecord(XFADataModelImpl& data);
    void placeRecord(XFADataModelImpl& data); // before all others
    void forgetMatches();

    // The walk of the template.
    class Rows;
    bool makeInstance(bool isFirst, const std::function<void()>& make);
    void mergeTemplateNode(XFANodeImpl& design, XFANodeImpl& parent, Context context);
    void mergeChildren(XFANodeImpl& design, XFANodeImpl& node, Context context);
    void mergeField(XFANodeImpl& design, XFANodeImpl& parent, Context context);
    void mergeAnswer(XFANodeImpl& node, MatchRecord& record);
    void mergeExclGroup(XFANodeImpl& design, XFANodeImpl& parent, Context context);
    void mergeSubform(XFANodeImpl& design, XFANodeImpl& parent, Context context);
    void mergeBoundRow(MatchRecord& record, XFANodeImpl& data, Place place, Context context);
    void mergeSubformSet(XFANodeImpl& design, XFANodeImpl& parent, Context context);
    void mergeSetMembers(
        std::vector<XFANodeImpl*> members, XFANodeImpl* first, XFANodeImpl& set, Context context);
    XFANodeImpl* pickNextSetMember(
        std::span<XFANodeImpl* const> members, Context context, bool onlyFree);
    XFANodeImpl& instantiateTemplate(XFANodeImpl& design, Place place, XFANodeImpl* scope);
    void instantiateChildren(XFANodeImpl& design, XFANodeImpl& node, XFANodeImpl* scope);
    void instantiateRows(XFANodeImpl& design, Place place, std::int32_t count, XFANodeImpl* scope);
    bool opensScope(XFANodeImpl& design) const;
    bool isInsertedByLayout(XFANodeImpl& design);

    // The search for data.
    MatchRecord& getMatchRecord(XFANodeImpl& design, Context context);
    Candidates findByName(MatchRecord& record, XFANodeImpl* parent);
    Candidates findByReference(XFANodeImpl& base, const xqString& reference);
    std::vector<XFANode> resolveReference(XFANodeImpl& base, const xqString& reference);
    enum class For : bool { field, instance };
    XFANodeImpl* nextMatchCandidate(MatchRecord& record, For purpose);
    XFANodeImpl* nextOf(Candidates& candidates, MatchRecord& record);
    void consumeDataNode(XFANodeImpl& data, MatchRecord* record = nullptr);
    void dropChildMatchRecords(XFANodeImpl& design);
    void forgetStaleSearches();
    XFANodeImpl* findFreeChild(XFANodeImpl& design, XFANodeImpl& parent, xqAtom name);
    XFANodeImpl* passOverClaimed(
        XFANodeImpl& design, XFANodeImpl& parent, std::size_t index, XFANodeImpl* repeated);
    static std::vector<Home> homesAround(XFANodeImpl& container);
    Claims findClaims(XFANodeImpl& design, const XFANodeImpl& parent);
    void listClaims(XFANodeImpl& design, bool repeats, Household& household) const;
    void listRecordReferences(XFANodeImpl& design, Household& household) const;
    XFANodeImpl* findRepeatedValue(XFANodeImpl& design, XFANodeImpl& parent, std::size_t count);
    XFANodeImpl* findAttributeDataValue(XFANodeImpl& design, XFANodeImpl& parent);
    XFANodeImpl* findGlobalData(XFANodeImpl& node);
    struct Search {
        bool onlyFree; // data that is bound already doesn't count
        std::uint64_t* lowestOrder = nullptr; // without it, the first find ends the search
        bool isBound = false;
        bool ignoresRepeats = false; // nor does what a single reference would repeat
        bool ignoresReferences = false; // nor what any finds that starts in the container's data
    };
    bool isGroupOfItsOwn(const MatchRecord& record, Context context);
    bool hasFields(XFANodeImpl& design);
    bool hasDataBelow(XFANodeImpl& design, Context context, XFAMatch match, Search search);
    bool hasDataFor(XFANodeImpl& design, Context context, Search search);

    // Binding, and the making of data.
    enum class Takes : bool { dataValue, formValue };
    void bindFormNode(XFANodeImpl& node, XFANodeImpl& data, Takes takes, MatchRecord* record = {});
    void bindNewData(XFANodeImpl& node, XFANodeImpl* parent, XFAMatch match);
    XFANode createBindingData(XFANodeImpl& node, XFANodeImpl* parent, XFAMatch match);
    // An element without content is read as a value, also where it stands for a group that has yet
    // to get some.
    static XFANode takeEmptyElement(XFANodeImpl& parent, xqAtom name);
    XFANode createDataNamedLike(XFANodeImpl& node, XFANodeImpl* parent);
    xqString makeReference(XFANodeImpl& node, XFAMatch match) const;
    XFANode resolveDataRef(XFANodeImpl& node, xqString reference, XFANodeImpl* base);
    XFANode makeDataForCondition(XFANodeImpl& node, XFANodeImpl& base, const xqString& reference);
    XFANode resolveOrReport(XFANodeImpl& node, const xqString& reference, XFANodeImpl* base);
    XFANode createGlobalData(XFANodeImpl& node);
    void completeOnceBindings(XFANodeImpl& node, XFANodeImpl* dataParent);
    void rebindLostValues(XFANodeImpl& node, XFANodeImpl* dataParent);
    void completePendingBindings();
    void warnOfSharedData(XFANodeImpl& row);
    void repeatValues(XFANodeImpl& row, XFANodeImpl& copy);
    bool followsTableOfItsName(XFANodeImpl& row) const;
    // The node's children, or with `includesNode` the node itself.
    void finishMerge(XFANodeImpl& node, XFANodeImpl* dataParent, bool includesNode);

    XFAFormModelImpl& form_;
    XFADataModel data_;
    XFANode record_;
    XFANode rootDesign_;
    xqString connection_; // while its answer is merged
    bool consumesData_ = true;
    bool createsData_ = false;
    bool isEmptyMerge_ = false;
    bool isAddingInstance_ = false; // as another page
    bool isInteractiveProfile_ = false;
    bool hasDescription_ = false;
    bool isBuilding_ = false;
    bool isMerged_ = false;
    bool isScoped_ = false; // names are looked for right below the data parent, and no further
    bool isNumbered_ = false;
    xqExFull messages_;

    // What lasts for one piece of building.
    std::unordered_map<const XFANodeImpl*, MatchRecord> records_;
    MatchRecord noRecord_;
    std::vector<XFANode> pending_;
    std::vector<Home> homes_; // whose children are being merged
    std::unordered_set<const XFANodeImpl*> answered_; // have their value from the connection
    std::unordered_set<const XFANodeImpl*> missingGlobals_;
    std::unordered_set<const XFANodeImpl*> malformed_; // whose reference has been reported
    std::unordered_map<const XFANodeImpl*, Household> households_; // by the subform of the template
    std::unordered_map<const XFANodeImpl*, bool> hasFields_; // by the container of the template
    std::optional<std::unordered_set<const XFANodeImpl*>> leaders_; // of the template; trailers too
    XFAComparedRecords comparedRecords_;
    std::unordered_set<NodePair, PairHash> matched_; // where nothing is consumed

    struct Global {
        XFANode data;
        bool standsNowhere;
    };
    std::unordered_multimap<xqAtom, Global> globals_;
    std::unordered_map<NodePair, Cursor, PairHash> cursors_; // by parent and seeker
    std::unordered_map<NodePair, Cursor, PairHash> lent_; // of those that borrow
    std::unordered_map<const XFANodeImpl*, Attributes> attributes_; // by the values' parent
    std::uint64_t releasesSeen_ = 0;
    std::unordered_map<const XFANodeImpl*, XFANode> unfilled_; // groups of data
    std::unordered_set<const XFANodeImpl*> filled_;
    std::vector<XFANode> consumedAlone_; // no listener will release them
    std::unordered_map<const XFANodeImpl*, XFANode> scopes_;

    std::size_t operations_ = 0;
    std::uint64_t taken_ = 0, newlyTaken_ = 0; // data, in all
    std::size_t rowContainers_ = 0, unaskedContainers_ = 0;
};

// A container, but neither a field nor a draw.
inline bool HasMergedChildren(const XFANodeImpl& node)
{
    return node.isContainer() && node.getTag() != XFATag::field && node.getTag() != XFATag::draw;
}
inline bool IsByName(XFAMatch match)
{
    return match == XFAMatch::once || match == XFAMatch::onceUnconsumed;
}
// Whether the data is of a kind that the container can have.
bool IsDataMatch(XFANodeImpl& container, XFANodeImpl& data);
bool IsMatchByName(XFANodeImpl& design, XFANodeImpl& data);
// An empty selection from elsewhere doesn't say that it is a group.
bool CanBecomeSelection(XFANodeImpl& data);
// In a list of several, a single one may stand in the element itself.
bool IsSelectedItem(XFANodeImpl& data);
// Such an element is read as a value, and is a group where a subform asks for it.
bool HasAttributesAlone(XFANodeImpl& data);
// The group in place of a value that can become one; else the data itself.
XFANode OpenEmptyElement(XFANodeImpl& data);
// Whether the data of the container is a value, not a group.
bool IsGlobalBindable(XFANodeImpl& container);
// An exclusion group whose members have no data of their own.
bool IsBoundAsWhole(XFANodeImpl& container);
bool HasMultiNodeStep(std::string_view reference);
std::size_t FindCondition(std::string_view reference); // the dot before the first; else npos
// The data that the reference names, and nothing of other packets.
std::vector<XFANode> ResolveBindingData(XFANodeImpl& base, const xqString& reference);

struct XFABindReference {
    xqString text;
    bool isOfConnection = false;
};
// The reference in its "connect" where it imports from the connection, else in its "bind".
XFABindReference GetBindRef(XFANodeImpl& container, const xqString& connection);
