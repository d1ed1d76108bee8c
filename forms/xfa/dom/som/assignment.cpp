/*
 * Finds the nodes that a SOM expression names, makes those that are missing, and assigns values to
 * them. An expression is first resolved as a whole; only if that doesn't settle it does Creation
 * find the longest leading part that exists and build the remaining steps below it, one by one.
 * assignNode uses this and then sets a property of the result, while assignValues sets all matches
 * and leaves creation aside.
 */
#include "forms/xfa/dom/model/app_model.h"
#include "forms/xfa/dom/names/errors.h"
#include "forms/xfa/dom/names/xfa_error_ids.h"
#include "forms/xfa/dom/som/resolver.h"
#include "forms/xfa/dom/som/steps.h"

#include <cstdlib>

namespace {

using Mode = XFACreateByExpression::Mode;

// An index comes from a file, and all occurrences before it are made too.
constexpr std::size_t mostNodesOfExpression = 1'000'000;

// Among few children any may be a default; behind many, only those at the end are looked at.
constexpr std::size_t fewNamesakes = 64;

// Looking for what is to be made must make nothing itself, and "[*]" is the last occurrence.
constexpr SOMOptions forAssigning{.peekOnly = true, .starMeansLast = true};

XFANode findNode(XFANodeImpl& start, const xqString& expression, const SOMOptions& options)
{
    const XFATree tree = SOMResolver(options).resolveOne(start, expression);
    return castObject<XFANodeImpl>(tree.get());
}

// Goes from the last namesake to the first and returns the earliest default that it meets. Of
// three with defaults at 0 and 2 it gives 0. Of 100 with defaults at 0, 98 and 99 it gives 98,
// because it stops at 97.
XFANodeImpl* findDefaultChild(XFANodeImpl& parent, xqAtom name, std::size_t count)
{
    XFANodeImpl* first = nullptr;
    for (std::size_t i = count; i-- > 0;) {
        if (XFANodeImpl* child = parent.getChildByName(name, i); child->isDefault())
            first = child;
        else if (count > fewNamesakes)
            break;
    }
    return first;
}

class Creation {
public:
    // Keeps references to both arguments, so they must outlive the object. One object serves one
    // expression, as created_ counts over all its steps.
    Creation(const xqString& expression, const XFACreateByExpression& how)
        : expression_(expression)
        , how_(how)
        , options_{.peekOnly = true, .starMeansLast = true, .nodesOnly = how.nodesOnly}
    {
    }

    SOMResult run(XFANodeImpl& start);

private:
    [[noreturn]] void fail() const { ThrowXFAError(XFAError::invalidExpression, {expression_}); }
    XFANode findShortcut(XFANodeImpl& start) const;
    SOMResult create(XFANode current, std::size_t from);
    XFANode createOccurrence(
        XFANodeImpl& parent, xqAtom name, std::size_t missingBefore, bool isLeaf);

    const xqString& expression_;
    const XFACreateByExpression& how_;
    SOMOptions options_;
    std::size_t created_ = 0;
};

SOMResult Creation::run(XFANodeImpl& start)
{
    const std::string_view text = expression_.view();
    std::vector<SOMResult> found = SOMResolver(options_).resolveExpression(start, expression_);
    // Results that aren't nodes must go first, since the number of the rest decides below between
    // returning and creating.
    std::erase_if(
        found, [](const SOMResult& result) { return !castObject<XFANodeImpl>(result.node.get()); });

    const std::size_t lastStar = text.rfind('*');
    // With createMissing, a star that finds its one last occurrence asks for another after it:
    // "item[*]" with two items makes a third. If nothing is found, the ordinary way of creating
    // makes the first.
    const bool isNew = how_.mode == Mode::createNew
        || (how_.mode == Mode::createMissing && lastStar != text.npos && found.size() == 1);
    if (!isNew && (how_.mode == Mode::resolveOnly || !found.empty())) {
        if (found.size() != 1)
            ThrowEngineError(XFAError::severalFound);
        return std::move(found.front());
    }

    // A shortcut such as "$data" may lead into another model. The whole expression then starts
    // again from that model's root, so that creation goes on there.
    if (text.starts_with('$') && text.size() > 1 && text[1] != '.')
        if (const XFANode root = findShortcut(start); root->getModel() != start.getModel())
            return root->resolveOrCreate(
                expression_, {.mode = how_.mode, .isLeaf = how_.isLeaf, .created = how_.created});

    XFANode base(&start);
    // Tries ever longer beginnings, each resolved from start. For "a.b.c" where only "a" exists,
    // "a" becomes the base, "a.b" fails, and creation begins at "b". The last step has no dot
    // behind it and so isn't tried. When a new node is wanted, a beginning that holds the last
    // star isn't looked up either, so "a[*].b" makes a new "a" instead of entering the old one.
    std::size_t from = 0;
    while (const auto dot = FindNextSOMStep(text, from)) {
        if (*dot == from)
            fail(); // ".." doesn't tell where
        const XFANode next = isNew && lastStar < *dot
            ? nullptr
            : findNode(start, expression_.substring(0, *dot), options_);
        if (!next)
            break;
        base = next;
        from = *dot + 1;
    }
    return create(base, from);
}

XFANode Creation::findShortcut(XFANodeImpl& start) const
{
    XFAAppModelImpl* appModel = start.requireModel().getAppModel();
    const xqString shortcut
        = expression_.substring(0, FindNextSOMStep(expression_, 0).value_or(xqString::toEnd));
    XFANode root = findNode(start, shortcut, options_);
    // The model may not have been made yet. The factory whose packet name equals the shortcut
    // without its "$" is asked for it, and the lookup is repeated.
    if (!root && appModel) {
        const auto factories = appModel->getFactories();
        const auto factory = std::ranges::find(factories, shortcut.view().substr(1),
            [](const XFAModelFactory& one) { return one->getPacketName().view(); });
        if (factory != factories.end() && appModel->ensureModel(**factory))
            root = findNode(start, shortcut, options_);
    }
    if (!root)
        fail();
    return root;
}

// Each round takes one step and moves current to the node for it. The loop also ends when current
// becomes null, and the result then holds no node, which callers must check.
SOMResult Creation::create(XFANode current, std::size_t from)
{
    for (bool isFirst = true, isLast = false; !isLast && current; isFirst = false) {
        const auto dot = FindNextSOMStep(expression_, from);
        xqString step = expression_.substring(from, dot ? *dot - from : xqString::toEnd);
        isLast = !dot;
        from = dot.value_or(0) + 1;
        // Stays at the same node, but uses up the first round: in "$.a" the search through the
        // parents below is off, and "a" can only go into that node itself.
        if (step.view() == "$")
            continue;

        std::size_t index = 0;
        if (const auto open = step.findChar('[')) {
            if (!step.findChar(']', *open))
                fail();
            // Text that isn't a number, such as "*", reads as 0, and negative indexes are raised
            // to 0.
            index = static_cast<std::size_t>(
                std::max(0LL, std::strtoll(step.c_str() + *open + 1, nullptr, 10)));
            step.truncate(*open);
        }
        if (step.isEmpty() || step.view().starts_with('$'))
            fail();
        const xqAtom name = InternAtom(UnescapeSOMName(step));
        const bool isLeaf = isLast && how_.isLeaf;

        // Only the first step may climb: it goes to the nearest node, from current upwards, that
        // can take such a child. Later steps belong to the node just reached.
        while (isFirst && current && !current->canCreateChildByName(isLeaf, name))
            current = current->getParent();
        if (!current)
            fail();

        const std::size_t count = current->countChildren(name, XFABy::name);
        // A default child already stands for content not yet given, so it is made real instead of
        // adding a namesake.
        if (XFANodeImpl* placeholder
            = how_.keepsDefault ? nullptr : findDefaultChild(*current, name, count)) {
            placeholder->makeNonDefault();
            current = placeholder;
            continue;
        }
        // From here on index is the number of nodes missing before the wanted one. "item[3]" with
        // one item leaves 2, so three are made and the last is number 3. "item[1]" with three
        // items leaves 0, and one is added at the end.
        index -= std::min(index, count);
        // Where no child can be made, the name may be an attribute. The result then names the
        // property on the current node, and nothing is created.
        if (const auto tag = LookupXFATagByName(name); tag && index == 0
            && !current->canCreateChildByName(isLeaf, name) && current->isValidAttribute(*tag))
            return {current, name};
        current = createOccurrence(*current, name, index, isLeaf);
    }
    return {current, {}, 0, current};
}

XFANode Creation::createOccurrence(
    XFANodeImpl& parent, xqAtom name, std::size_t missingBefore, bool isLeaf)
{
    // Checked before anything is made. The subtraction can't wrap, because a call that passes adds
    // at most missingBefore + 1, which keeps created_ within the limit. From zero, 999,999 missing
    // nodes pass and 1,000,000 fail.
    if (missingBefore >= mostNodesOfExpression - created_)
        fail();
    XFANode child;
    for (std::size_t i = 0; i <= missingBefore && parent.canCreateChildByName(isLeaf, name);
         ++i, ++created_) {
        child = castObject<XFANodeImpl>(parent.createChildByName(isLeaf, name));
        if (!child)
            fail();
        if (how_.created)
            how_.created->push_back(child);
        if (how_.keepsDefault)
            child->makeDefault();
    }
    // Null if the parent could take no such child at all.
    return child;
}

}

SOMResult XFANodeImpl::resolveOrCreate(const xqString& expression, const XFACreateByExpression& how)
{
    // "!a.b" is short for "xfa.datasets.a.b". The text needs a name of its own because Creation
    // only refers to it.
    const xqString whole = expression.view().starts_with('!')
        ? xqString("xfa.datasets.").append(expression.view().substr(1))
        : expression;
    return Creation(whole, how).run(*this);
}

XFANode XFANodeImpl::assignNode(
    const xqString& expression, const xqString& value, XFAAssignMode mode)
{
    if (mode > XFAAssignMode::createNew)
        return nullptr;
    // Both modes want a place that is still free: createOrFail raises an error for an existing
    // one, createIfMissing leaves it as it is and returns null.
    if ((mode == XFAAssignMode::createOrFail || mode == XFAAssignMode::createIfMissing)
        && !SOMResolver(forAssigning).resolveExpression(*this, expression).empty()) {
        if (mode == XFAAssignMode::createOrFail)
            ThrowXFAError(XFAError::alreadyExists, {expression});
        return nullptr;
    }
    const SOMResult target = resolveOrCreate(expression,
        {.mode = mode == XFAAssignMode::createNew ? Mode::createNew : Mode::createMissing,
            .isLeaf = true});
    auto* node = castObject<XFANodeImpl>(target.node.get());
    if (!node)
        ThrowXFAError(XFAError::cannotBePlaced, {expression});
    // An attribute or property comes with its name; a plain node takes the text as its "value".
    node->setScriptProperty(
        target.propertyName.isEmpty() ? "value"_xq : target.propertyName, value);
    return node;
}

// Without a value, each target is set to null. The result tells whether the expression found
// anything, not whether a property was set, since matches that aren't XFA objects are passed over.
// If one assignment raises, the targets before it keep their new values.
bool XFANodeImpl::assignValues(
    const xqString& expression, const std::optional<xqString>& value, const SOMOptions& options)
{
    requireModel();
    const std::vector<SOMResult> targets
        = SOMResolver(options).resolveExpression(*this, expression);
    for (const SOMResult& target : targets)
        if (auto* object = castObject<XFAObjectImpl>(target.node.get()))
            object->setScriptProperty(
                target.propertyName, value ? XFAScriptValue(*value) : XFAScriptValue(nullptr));
    return !targets.empty();
}
