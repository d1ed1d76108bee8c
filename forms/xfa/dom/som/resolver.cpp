/*
 * Follows an expression from left to right while holding a set of results, which each step
 * replaces with what it finds from them. The run method cuts the text into steps, resolveStep
 * parses one and looks its name up on each result, and the take methods then apply the index. The
 * first step may climb from the start to its parents until the name is found, and the trees it
 * left on the way give later steps their default index. A predicate then sifts what its step found
 * by running a script on each node. The resolver methods at the end start such a walk for every
 * call and reduce its results to trees.
 */
#include "forms/xfa/dom/som/resolver.h"

#include "forms/xfa/dom/model/app_model.h"
#include "forms/xfa/dom/names/errors.h"
#include "forms/xfa/dom/names/xfa_error_ids.h"
#include "forms/xfa/dom/script/script_class.h"
#include "forms/xfa/dom/tree/child_index.h"

namespace {

using Results = std::vector<SOMResult>;
using Kind = SOMIndex::Kind;

// Results may repeat, so each ".parent.*" of an expression from a file multiplies them.
constexpr std::size_t mostResults = 5'000'000;

// The empty property name marks the result as an object. Steps, predicates and the resolver tell
// objects from plain values by that name, and not by the value.
SOMResult resultOf(xqObjImpl* object)
{
    return {object, {}, 0, object};
}

XFATree onlyItemOf(const XFATreeListImpl& list)
{
    if (list.getLength() > 1)
        ThrowEngineError(XFAError::severalFound);
    return list.getLength() == 1 ? list.getItem(0) : nullptr;
}

XFATreeImpl& topOf(XFATreeImpl& tree)
{
    return tree.getParent() ? topOf(*tree.getParent()) : tree;
}

XFAAppModelImpl* appModelOf(xqObjImpl* object)
{
    const auto* node = castObject<XFANodeImpl>(object);
    return node ? node->getAppModel() : nullptr;
}

// Depth first, through all children. "*" finds the first tree that has none.
XFATreeImpl* findBelow(XFATreeImpl& tree, xqAtom name, XFABy by)
{
    for (XFATreeImpl* child : tree.children()) {
        // A child is tested before what is below it, and that before the next child, so the first
        // match in document order wins even if a later one lies higher up.
        if ((by == XFABy::name ? child->getName() : child->getClassName()) == name)
            return child;
        if (XFATreeImpl* found = findBelow(*child, name, by))
            return found;
        if (name == "*"_xa)
            return child;
    }
    return nullptr;
}

// A predicate may only read.
class ClosedToScripts {
public:
    // When access is already denied, nothing is remembered here. A predicate inside another one
    // thus doesn't reopen the app model at its end while the outer script is still running.
    explicit ClosedToScripts(XFAAppModelImpl* appModel)
        : appModel_(appModel && !appModel->isAccessDenied() ? appModel : nullptr)
    {
        if (appModel_)
            appModel_->setAccessDenied(true);
    }
    ~ClosedToScripts()
    {
        if (appModel_)
            appModel_->setAccessDenied(false);
    }
    ClosedToScripts(const ClosedToScripts&) = delete;

private:
    XFAAppModel appModel_;
};

// Serves one expression and one call of run, which moves the results out. The options, the context
// objects and the expression are only referred to, so they must outlive it.
class Resolution {
public:
    Resolution(const SOMOptions& options, std::span<const xqObjRef> contextObjects,
        const xqString& expression)
        : options_(options)
        , contextObjects_(contextObjects)
        , expression_(expression)
    {
    }

    Results run(XFAObjectImpl& start);

private:
    [[noreturn]] void malformed() const
    {
        // The message names the whole expression rather than the step that failed.
        ThrowXFAError(XFAError::malformedExpression, {expression_});
    }
    XFATreeImpl& requireTree(xqObjImpl* object) const;
    // A predicate always chooses among all.
    bool wantsLast(const SOMStep& step) const
    {
        // ParseSOMStep gives a predicate step Kind::all as well, so the kind alone doesn't tell it
        // from "[*]".
        return options_.starMeansLast && step.index.kind == Kind::all && !step.predicateLanguage;
    }

    void resolveStep(std::string_view text, bool isFirst, bool isDescendant);
    void resolveShortcut(const SOMStep& step, bool isFirst);
    void descendTo(const xqString& name);
    void filter(const SOMStep& step);

    void searchStep(xqObjImpl* object, const SOMStep& step, bool isFirst, Results& found);
    std::optional<XFAScriptValue> lookUp(xqObjImpl* object, const xqString& name);
    void climb(XFATreeImpl& tree, const SOMStep& step, Results& found);
    void takeChildren(XFATreeImpl& tree, const SOMStep& step, Results& found) const;
    void takeObject(XFAObjectImpl& object, const XFAScriptValue& value, const SOMStep& step,
        bool isFirst, Results& found);
    void takeItems(XFATreeListImpl& list, const SOMStep& step, Results& found) const;
    XFATreeImpl* findOccurrence(XFATreeImpl& first, const SOMIndex& index, XFABy by) const;

    const SOMOptions& options_;
    std::span<const xqObjRef> contextObjects_;
    const xqString& expression_;
    Results results_;
    // The trees through which the first step climbed. A step without an index takes that of the
    // tree at its own level, so that a row's script finds the fields of its own row.
    std::vector<XFATree> climbed_;
};

XFATreeImpl& Resolution::requireTree(xqObjImpl* object) const
{
    if (auto* tree = castObject<XFATreeImpl>(object))
        return *tree;
    // Reached when a step needs children or a parent but stands on something that is no tree. The
    // class name stays empty for an object that isn't even an XFAObjectImpl.
    const auto* named = castObject<XFAObjectImpl>(object);
    ThrowXFAError(XFAError::hasNoParts, {named ? named->getClassName().view() : "", expression_});
}

Results Resolution::run(XFAObjectImpl& start)
{
    std::string_view text = expression_.view();
    // In a text of blanks alone nothing is found and the position is npos, so it is capped at the
    // size. The empty text that remains then fails as a malformed first step.
    text.remove_prefix(std::min(text.find_first_not_of(" \t\n\v\f\r"), text.size()));
    if (text.starts_with('!')) {
        text.remove_prefix(1);
        auto* node = castObject<XFANodeImpl>(&start);
        // A node starts from the top above its model; another kind of start must be a tree itself.
        // "!data.x" thus goes from that top to "datasets", and from there to "data" and "x".
        results_ = {
            resultOf(&topOf(node && node->getModel() ? *node->getModel() : requireTree(&start)))};
        resolveStep("datasets", true, false);
    } else
        results_ = {resultOf(&start)};

    bool isDescendant = false;
    // The walk ends with the first step that finds nothing, so what follows it isn't parsed:
    // "nothing.a[" gives no results, although "a[" alone is an error.
    for (std::size_t from = 0; !results_.empty();) {
        const auto dot = FindNextSOMStep(text, from);
        // A dot right at the start of a step means an empty step, as between the dots of "a..b".
        // It marks the next step as a descendant search. A leading dot is malformed, and so is a
        // second empty step in a row, as in "a...b".
        if (dot == from) {
            if (from == 0 || std::exchange(isDescendant, true))
                malformed();
        } else
            resolveStep(text.substr(from, dot.value_or(text.size()) - from), from == 0,
                std::exchange(isDescendant, false));
        if (!dot)
            break;
        from = *dot + 1;
    }
    return std::move(results_);
}

void Resolution::resolveStep(std::string_view text, bool isFirst, bool isDescendant)
{
    // A bare "*" can't come first, since the children of what is meant has to be said, as in
    // "$.*".
    const auto step = ParseSOMStep(text);
    if (!step || (isFirst && step->name.view() == "*" && step->index.isAbsent()))
        malformed();
    // Replaces the start with the first context object, and so makes sense only as the first step.
    if (step->name.view() == "#0") {
        if (!isFirst || contextObjects_.empty())
            malformed();
        results_ = {resultOf(contextObjects_.front().get())};
        return;
    }
    if (step->name.view().starts_with('$'))
        return resolveShortcut(*step, isFirst);

    // Checked for the whole set before anything is searched, so one plain value among the results
    // fails the expression.
    for (const SOMResult& result : results_)
        if (!result.propertyName.isEmpty())
            ThrowXFAError(XFAError::followsPlainValue, {step->name, expression_});
    if (isDescendant)
        descendTo(step->name);
    Results found;
    for (const SOMResult& result : results_) {
        searchStep(result.node.get(), *step, isFirst, found);
        // Tested after each object, so the set can pass the limit by no more than one object adds.
        // With 2300 children each, the 2174th object brings 5,000,200 results and ends the search.
        if (found.size() > mostResults)
            throw xqExMemory();
    }
    results_ = std::move(found);
    if (step->predicateLanguage)
        filter(*step);
    // One level is dropped per step, so that back() is the tree at the level of the next step.
    // When "row.x" is resolved from field x in the second row, climbing leaves the field and then
    // its row. The row gives "row" the index 1, and after this pop the field gives "x" the index
    // 0.
    if (!climbed_.empty())
        climbed_.pop_back();
}

void Resolution::resolveShortcut(const SOMStep& step, bool isFirst)
{
    if (!step.index.isAbsent())
        malformed();
    // A "$" alone stands for what has been reached, so the results stay as they are.
    if (step.name.length() == 1)
        return;
    if (!isFirst || !step.name.isAllLetters(1))
        malformed();

    // Taken before the results are cleared, as front() is gone afterwards. From there on an
    // unknown shortcut, or a start without a model, finds nothing and raises no error.
    const XFANode node = castObject<XFANodeImpl>(results_.front().node.get());
    results_.clear();
    const xqAtom shortcut = FindAtom(step.name);
    auto* top = shortcut && node && node->getModel()
        ? castObject<XFAModelImpl>(&topOf(*node->getModel()))
        : nullptr;
    if (!top)
        return;
    // Models come before pseudo models. A pseudo model is replaced by its target, and without one
    // the step finds nothing.
    if (XFAModelImpl* model = top->findModelBySOMShortcut(shortcut))
        results_ = {resultOf(model->getAliasNode())};
    else if (XFAPseudoModelImpl* pseudoModel = top->getPseudoModel(shortcut))
        if (const XFAObject target = pseudoModel->getTarget())
            results_ = {resultOf(target.get())};
}

// To the parent, among whose children the step then finds the name by its index.
void Resolution::descendTo(const xqString& name)
{
    // The bool in substr below drops the "#" of a class name, since true counts as 1. Without an
    // atom for the name nothing can match, and the results become empty.
    const XFABy by = name.view().starts_with('#') ? XFABy::className : XFABy::name;
    const xqAtom atom
        = name.view() == "*" ? "*"_xa : FindAtom(name.view().substr(by == XFABy::className));
    Results parents;
    for (const SOMResult& result : results_) {
        XFATreeImpl& tree = requireTree(result.node.get());
        // Each result yields the parent of its first match at most. An index in "$..a[1]"
        // therefore counts from that parent, and not through everything below the start.
        if (const XFATreeImpl* found = atom ? findBelow(tree, atom, by) : nullptr)
            parents.push_back(resultOf(found->getParent()));
    }
    results_ = std::move(parents);
}

void Resolution::filter(const SOMStep& step)
{
    std::erase_if(results_, [&](const SOMResult& result) {
        auto* node
            = result.propertyName.isEmpty() ? castObject<XFANodeImpl>(result.node.get()) : nullptr;
        // Plain values and objects that aren't nodes can't be the context of a script, so a
        // predicate drops them without running it.
        if (!node)
            return true;
        // Lives until the lambda returns, so access is restored after each node, also when an
        // exception leaves the script.
        const ClosedToScripts closed(node->getAppModel());
        const XFAScriptValue verdict = node->evaluateScript(
            step.predicate, step.predicateLanguage, XFAActivityCode::predicate);
        if (!verdict.isError())
            return !verdict.isTrue();
        // A failing script isn't taken for false. Its messages are added to an error that names
        // the whole expression.
        xqExFull error = MakeXFAError(XFAError::malformedExpression, {expression_});
        error.appendMessages(verdict.getError(), true);
        throw error;
    });
}

void Resolution::searchStep(xqObjImpl* object, const SOMStep& step, bool isFirst, Results& found)
{
    if (step.name.view() == "*")
        return takeChildren(requireTree(object), step, found);
    // Compared with the size after the search, to notice a "[*]" that found nothing. The object
    // asked is then reported to the tracker.
    const std::size_t before = found.size();
    // A missing value and an error both mean that the name isn't here: the first step goes on to
    // the parent, a later one finds nothing. A value comes back only for an XFAObjectImpl, which
    // is why the static cast below holds.
    const auto value = lookUp(object, step.name);
    if (!value || value->isError()) {
        if (isFirst)
            climb(requireTree(object), step, found);
    } else if (value->getKind() == XFAScriptValue::Kind::object && value->getObject())
        takeObject(static_cast<XFAObjectImpl&>(*object), *value, step, isFirst, found);
    else if (!options_.nodesOnly) {
        // A plain property has no further occurrences, so an index that asks for others is
        // malformed rather than without result.
        if (!step.index.isOneOccurrence())
            malformed();
        found.push_back({object, step.name, static_cast<std::uint32_t>(step.index.value), *value});
    }
    // Those that come later are asked for, too.
    if (found.size() == before && step.index.kind == Kind::all && options_.tracker && !isFirst)
        if (auto* asked = castObject<XFAObjectImpl>(object))
            options_.tracker->hasRead(*asked);
}

// `page($)` asks where the field is, and not for its value.
void passNamedObjects(
    XFAObjectImpl& object, SOMMethodCall& call, std::span<const xqObjRef> namedObjects)
{
    const auto member = object.getScriptThis().lookupScriptMethod(call.name);
    // Limited by the parameters of the method, and zero if there is no such method. The caller has
    // made sure that there are as many named objects as arguments, so the index fits both.
    const std::size_t count
        = member ? std::min(namedObjects.size(), member->method->parameters.size()) : 0;
    for (std::size_t i = 0; i < count; ++i)
        if (namedObjects[i] && member->method->parameters[i] == XFAScriptValue::Kind::object)
            call.arguments[i] = namedObjects[i];
}

std::optional<XFAScriptValue> Resolution::lookUp(xqObjImpl* given, const xqString& name)
{
    auto* object = castObject<XFAObjectImpl>(given);
    if (!object)
        return std::nullopt;
    const XFAScriptAccess access{
        .tracker = options_.tracker, .specifiedOnly = options_.peekOnly, .isQuiet = true};
    // ParseSOMStep leaves parentheses in the name, and an open one outside quotes and brackets
    // makes it a method call.
    const auto open = FindSOMChar(name, '(');
    if (!open)
        return object->getScriptProperty(name, access);
    auto call = ParseSOMMethodCall(name, *open, contextObjects_);
    if (!call)
        malformed();
    // The first context object is skipped and the others are paired with the arguments in order.
    // With three context objects and two arguments, "#1" belongs to the first argument and "#2" to
    // the second.
    if (contextObjects_.size() == call->arguments.size() + 1)
        passNamedObjects(*object, *call, contextObjects_.subspan(1));
    auto result = object->callScriptMethod(call->name, call->arguments, access);
    // The error of a method is thrown, while that of a property is returned and read as not found.
    // Otherwise a failing call in the first step would be tried again on the parents.
    if (result && result->isError())
        throw result->getError();
    return result;
}

// Calls searchStep for the parent, which comes back here if the name is missing there too, until
// the top is reached.
void Resolution::climb(XFATreeImpl& tree, const SOMStep& step, Results& found)
{
    if (const XFATree parent = tree.getParent()) {
        // Recorded before the search, because findOccurrence takes the index from the tree just
        // left.
        climbed_.emplace_back(&tree);
        searchStep(parent.get(), step, true, found);
    } else if (step.index.isOneOccurrence()) {
        // The top has no parent, but the step may name it. The empty entry stands for that level:
        // for "xfa.template.form" from the form, the pop after "xfa" removes it and leaves the
        // template for the second step and the form for the third.
        climbed_.emplace_back();
        if (tree.getName().view() == step.name.view())
            found.push_back(resultOf(&tree));
    }
}

void Resolution::takeChildren(XFATreeImpl& tree, const SOMStep& step, Results& found) const
{
    const SOMIndex& index = step.index;
    // Children of all names have no common occurrence to count from, so "*[+1]" is malformed,
    // while "*" without an index passes as a relative 0.
    if (index.kind == Kind::relative && index.value != 0)
        malformed();
    // An absolute index is a position among all children, whatever their names. One beyond the
    // last finds nothing.
    if (index.kind == Kind::absolute || wantsLast(step)) {
        if (XFATreeImpl* child = index.kind == Kind::all
                ? tree.getLastChild()
                : tree.getChildAt(static_cast<std::size_t>(index.value)))
            found.push_back(resultOf(child));
        return;
    }
    // Reported before the children are taken, and so for a tree without children too.
    if (options_.tracker) {
        options_.tracker->hasRead(tree);
        options_.tracker->aboutToRead(tree, step.name);
    }
    for (XFATreeImpl* child : tree.children())
        found.push_back(resultOf(child));
}

void Resolution::takeObject(XFAObjectImpl& object, const XFAScriptValue& value, const SOMStep& step,
    bool isFirst, Results& found)
{
    auto* list = castObject<XFATreeListImpl>(value.getObject());
    auto* tree = castObject<XFATreeImpl>(value.getObject());
    // Compatibility flags come from the app model of the object asked. If that is no node but gave
    // a list with items, the first item supplies the app model.
    XFAAppModelImpl* appModel = appModelOf(&object);
    if (list && !object.isKindOf(XFANodeImpl::classId) && list->getLength() > 0)
        appModel = appModelOf(list->getItem(0));
    const auto isSet = [&](XFACompatibilityFlag flag) {
        return appModel && appModel->isCompatibilityFlagSet(flag);
    };

    // What is neither tree nor list ends here with its index unused. So does a list without an app
    // model or under v30Scripting, which counts as one object instead of as its items.
    if (!tree && (!list || !appModel || isSet(XFACompatibilityFlag::v30Scripting)))
        return found.push_back(resultOf(value.getObject()));
    if (options_.nodesOnly && value.hasNodeListMark() && !isSet(XFACompatibilityFlag::v32Scripting))
        return;
    if (value.hasDataLookupMark() && options_.passedDataLookup)
        *options_.passedDataLookup = true;
    if (list)
        return takeItems(*list, step, found);
    // The tree from a data lookup is taken as it is, without a search among its siblings, so no
    // index but 0 fits.
    if (value.hasDataLookupMark()) {
        if (step.index.value != 0)
            malformed();
        return found.push_back(resultOf(tree));
    }

    // Decides what the index counts. By name it counts namesakes; with a "#", or for a tree
    // without a name, it counts trees of the same class.
    const XFABy by
        = !step.name.view().starts_with('#') && tree->hasName() ? XFABy::name : XFABy::className;
    if (step.index.kind != Kind::all) {
        if (XFATreeImpl* occurrence = findOccurrence(*tree, step.index, by))
            found.push_back(resultOf(occurrence));
        return;
    }
    // The result depends on how many occurrences there are, so the object that holds them counts
    // as read.
    if (options_.tracker)
        options_.tracker->hasRead(object);
    if (wantsLast(step))
        return found.push_back(resultOf(tree->getLastSibling(by)));
    // Rows are counted through all sets, but each set that an expression names has its own.
    if (auto* set = castObject<XFATreeImpl>(&object);
        set && set->isTransparent() && !(isFirst && !climbed_.empty())) {
        // Walks within this one set and compares names, where getAll would start from the tree and
        // not from the set.
        for (XFATreeImpl* each = nullptr; (each = NextWithin(*set, XFAReach::scope, each));)
            if (tree->isSameName(*each, by))
                found.push_back(resultOf(each));
        return;
    }
    for (const XFATree& occurrence : tree->getAll(by)->snapshot())
        found.push_back(resultOf(occurrence.get()));
}

void Resolution::takeItems(XFATreeListImpl& list, const SOMStep& step, Results& found) const
{
    const SOMIndex& index = step.index;
    // Without an index the list itself is the result, and not its items. Other relative indices
    // have nothing to count from.
    if (index.kind == Kind::relative) {
        if (index.value != 0)
            malformed();
        found.push_back(resultOf(&list));
    } else if (index.kind == Kind::absolute)
        found.push_back(resultOf(list.getItem(static_cast<std::size_t>(index.value))));
    else if (wantsLast(step))
        found.push_back(resultOf(list.getItem(list.getLength() - 1)));
    else
        for (const XFATree& item : list.snapshot())
            found.push_back(resultOf(item.get()));
}

XFATreeImpl* Resolution::findOccurrence(XFATreeImpl& first, const SOMIndex& index, XFABy by) const
{
    // Has 64 bits, so that the largest index from a step, 2147483647, can be added to that of a
    // tree without overflow.
    std::int64_t wanted = index.value;
    // From a script in the second row, "row[-1]" becomes -1 + 1 = 0 and finds the first row. From
    // the first row it becomes -1, which finds nothing.
    if (index.kind == Kind::relative && !climbed_.empty()) {
        XFATreeImpl* reference = climbed_.back().get();
        wanted += reference ? static_cast<std::int64_t>(
                      reference->getIndex(reference->hasName() ? XFABy::name : XFABy::className))
                            : 1;
    }
    if (wanted < 0)
        return nullptr;
    // The tree itself is returned without asking for sibling 0. A step such as ".parent" from the
    // second row leads straight to that row, and counting again from 0 would lead to the first.
    if (wanted == 0 && !first.isTransparent())
        return &first;
    if (XFATreeImpl* occurrence = first.getSibling(static_cast<std::size_t>(wanted), by))
        return occurrence;
    // What doesn't repeat serves every row.
    const bool fallsBack = index.isAbsent() && (wanted == 1 || !first.getSibling(1, by));
    // If the fourth row asks for "note" without an index, wanted is 3. A single note is then found
    // for it, but with two notes the fourth row finds none. An explicit index has no such
    // fallback.
    return fallsBack ? first.getSibling(0, by) : nullptr;
}

}

std::vector<SOMResult> SOMResolver::resolveExpression(
    XFAObjectImpl& start, const xqString& expression)
{
    // Each call gets a new Resolution, so nothing climbed or found is carried over. The context
    // objects are held as a span and must live as long as the resolver is used.
    return Resolution(options_, contextObjects_, expression).run(start);
}

XFATreeList SOMResolver::resolve(XFAObjectImpl& start, const xqString& expression)
{
    const auto trees = makeRef<XFATreeListImpl>();
    for (const SOMResult& result : resolveExpression(start, expression)) {
        // A plain value becomes null here, since the object that has the property isn't what the
        // expression leads to.
        xqObjRef object = result.propertyName.isEmpty() ? result.node : nullptr;
        if (auto* pseudoModel = castObject<XFAPseudoModelImpl>(object.get()))
            object = pseudoModel->getTarget();
        trees->append(castObject<XFATreeImpl>(object.get()));
    }
    return trees;
}

XFATree SOMResolver::resolveOne(XFAObjectImpl& start, const xqString& expression)
{
    return onlyItemOf(*resolve(start, expression));
}

XFATreeList XFATreeImpl::resolveNodes(const xqString& expression, const SOMOptions& options)
{
    // There are no context objects on this path, so "#0" and arguments such as "#1" are malformed.
    return SOMResolver(options).resolve(*this, expression);
}

XFATree XFATreeImpl::resolveNode(const xqString& expression, const SOMOptions& options)
{
    return onlyItemOf(*resolveNodes(expression, options));
}
