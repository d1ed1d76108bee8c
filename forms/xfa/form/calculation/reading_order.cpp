/*
 * Turns the relation of who reads whom into numbers by which nodes can be ordered. Each node given
 * starts a walk along its readers; the marks outlast the single walks, so a node met before isn't
 * entered again. Nodes that read each other are closed as one component when the walk leaves the
 * first of them, and the count is turned round at the end.
 */
#include "forms/xfa/form/calculation/reading_order.h"

namespace {

// Tarjan's search for strongly connected components. It keeps its own path, since a table may be
// deeper than the stack. Components are complete in the order from the last readers to the first.
class ReadingSearch {
public:
    explicit ReadingSearch(
        const std::function<std::vector<const XFANodeImpl*>(const XFANodeImpl&)>& getReaders)
        : getReaders_(getReaders)
    {
    }

    void visit(const XFANodeImpl& first)
    {
        enter(first);
        while (!path_.empty()) {
            Step& step = path_.back();
            // The place is moved on before enter() is called, since a longer path may move its
            // steps in memory and leave this reference dangling.
            if (step.next < step.readers.size())
                enter(*step.readers[step.next++]);
            else
                leave();
        }
    }

    std::unordered_map<const XFANodeImpl*, std::size_t> getNumbers() const
    {
        std::unordered_map<const XFANodeImpl*, std::size_t> numbers;
        // With A read by B and B by C, C is complete first: the components are C 1, B 2, A 3, and
        // the numbers become A 0, B 1, C 2.
        for (const auto& [node, mark] : marks_)
            numbers[node] = components_ - mark.component;
        return numbers;
    }

private:
    struct Step {
        const XFANodeImpl* node;
        std::vector<const XFANodeImpl*> readers;
        std::size_t order;
        std::size_t lowest;
        std::size_t next = 0;
    };
    struct Mark {
        std::size_t order;
        std::size_t component = 0; // none yet
    };

    void enter(const XFANodeImpl& node)
    {
        const std::size_t order = marks_.size();
        const auto [known, isNew] = marks_.try_emplace(&node, Mark{order});
        if (isNew) {
            open_.push_back(&node);
            path_.push_back({&node, getReaders_(node), order, order});
        } else if (known->second.component == 0 && !path_.empty()) {
            path_.back().lowest = std::min(path_.back().lowest, known->second.order);
        }
    }

    void leave()
    {
        const Step done = std::move(path_.back());
        path_.pop_back();
        if (!path_.empty())
            path_.back().lowest = std::min(path_.back().lowest, done.lowest);
        // Something entered earlier can be reached from here; the step of that one will close the
        // component.
        if (done.lowest != done.order)
            return;
        ++components_;
        for (const XFANodeImpl* member = nullptr; member != done.node; open_.pop_back()) {
            member = open_.back();
            marks_.at(member).component = components_;
        }
    }

    const std::function<std::vector<const XFANodeImpl*>(const XFANodeImpl&)>& getReaders_;
    std::unordered_map<const XFANodeImpl*, Mark> marks_;
    std::vector<const XFANodeImpl*> open_;
    std::vector<Step> path_;
    std::size_t components_ = 0;
};

}

std::unordered_map<const XFANodeImpl*, std::size_t> NumberInReadingOrder(
    const std::vector<const XFANodeImpl*>& nodes,
    const std::function<std::vector<const XFANodeImpl*>(const XFANodeImpl&)>& getReaders)
{
    ReadingSearch search(getReaders);
    for (const XFANodeImpl* node : nodes)
        search.visit(*node);
    return search.getNumbers();
}
