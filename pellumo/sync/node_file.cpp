/*
 * Keeps the server nodes in memory and in a list file that several programs share. A Change takes
 * the lock, calls refresh, applies its edits in memory while it gathers their lines, and commit
 * appends these in one write. refresh needs no lock: it goes on from position_ and replays whole
 * lines through read, which calls apply or forget. If a Change ends with lines left over, it
 * closes the descriptor, and the next refresh reads the list from its start. Once the lines far
 * outnumber the nodes, commit has compact write a new list.
 */
#include "pellumo/sync/node_file.h"

#include "pellumo/core/errors.h"
#include "pellumo/support/file_errors.h"
#include "system/replacement.h"

#include <fcntl.h>
#include <sys/file.h>
#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <array>
#include <cerrno>
#include <charconv>

namespace pellumo::sync {
namespace {

namespace fs = std::filesystem;

// Each line is a node as it is from there on, with a tab behind each part. One that has gone leaves
// its id.

std::string writeLine(const ServerNode& node)
{
    std::string line;
    for (const std::int64_t number : std::initializer_list<std::int64_t>{node.id, node.parent,
             static_cast<std::int64_t>(node.kind), node.flags,
             static_cast<std::int64_t>(node.state), node.task, node.status, node.transfers})
        line += std::to_string(number) + '\t';
    // A tab or line break inside a text would split the line when it is read, so control
    // characters become spaces. The unsigned type keeps the bytes of UTF-8 letters from counting
    // as below a space.
    for (std::string text : {node.version, node.address}) {
        std::ranges::replace_if(
            text, [](unsigned char c) { return c < ' '; }, ' ');
        line += text + '\t';
    }
    return line + '\n';
}

std::string lineOfGone(TrackerNode id)
{
    return std::to_string(id) + "\t\n";
}

// False for a damaged line.
bool readLine(std::string_view line, ServerNode& node, bool& isGone)
{
    // A line that was cut off inside a part lacks its closing tab.
    if (!line.ends_with('\t'))
        return false;
    line.remove_suffix(1);
    std::array<std::string_view, 10> parts;
    std::size_t count = 0;
    // Leaves count at the index of the last part: 0 for the lone id of a node that has gone, 9 for
    // a whole node. With an eleventh part the loop runs out at 10, and the check below refuses the
    // line.
    for (; count < parts.size(); ++count) {
        const std::size_t tab = std::min(line.find('\t'), line.size());
        parts[count] = line.substr(0, tab);
        if (tab == line.size())
            break;
        line.remove_prefix(tab + 1);
    }
    std::array<std::int64_t, 8> numbers{};
    isGone = count == 0;
    // The number has to fill its part, so "12x" is refused. An empty part needs its own test,
    // because its start is already its end.
    for (std::size_t i = 0; i < (isGone ? 1 : numbers.size()); ++i)
        if (const char* end = parts[i].data() + parts[i].size();
            parts[i].empty() || std::from_chars(parts[i].data(), end, numbers[i]).ptr != end)
            return false;
    if (!isGone && count + 1 != parts.size())
        return false;
    // The task is used as an index into the four sets of withTask_.
    if (numbers[5] < ServerNode::none || numbers[5] > ServerNode::remove)
        return false;
    node = {.id = static_cast<TrackerNode>(numbers[0]),
        .parent = static_cast<TrackerNode>(numbers[1]),
        .kind = static_cast<TrackerNodeKind>(numbers[2]),
        .flags = static_cast<std::uint32_t>(numbers[3]),
        .state = static_cast<TrackerNodeState>(numbers[4]),
        .task = static_cast<ServerNode::Task>(numbers[5]),
        .status = static_cast<std::int32_t>(numbers[6]),
        .transfers = static_cast<std::uint32_t>(numbers[7]),
        .version = std::string{parts[8]},
        .address = std::string{parts[9]}};
    // The upper bound keeps nextId_, which read sets to one more than the id, within 0x7FFFFFFF.
    return node.id >= firstServerNode && node.id < 0x7FFFFFFF;
}

}

NodeFile::NodeFile(fs::path folder)
    : folder_{std::move(folder)}
{
    refresh();
    // Transfers found in the first reading ended before this object was there, so they aren't
    // news.
    answered_.clear();
}

NodeFile::~NodeFile()
{
    if (descriptor_ >= 0)
        close(descriptor_);
}

void NodeFile::refresh()
{
    const fs::path path = folder_ / "list";
    struct stat now, known;
    if (stat(path.c_str(), &now) != 0)
        return;
    std::map<TrackerNode, ServerNode> before;
    // While it is open, no other file has its number.
    if (descriptor_ < 0 || fstat(descriptor_, &known) != 0 || known.st_ino != now.st_ino
        || now.st_size < position_) {
        // The new file is opened before the old one is closed, so that a failure leaves the nodes
        // as they were.
        const int opened = open(path.c_str(), O_RDONLY | O_CLOEXEC);
        if (opened < 0)
            return;
        if (descriptor_ >= 0)
            close(descriptor_);
        descriptor_ = opened;
        position_ = 0;
        lineCount_ = 0;
        // nextId_ isn't reset with the rest, so ids that were given out before aren't given out
        // again.
        before = std::exchange(nodes_, {});
        children_.clear();
        byAddress_.clear();
        withTask_ = {};
    }
    if (now.st_size > position_) {
        std::string lines(static_cast<std::size_t>(now.st_size - position_), '\0');
        const ssize_t count = pread(descriptor_, lines.data(), lines.size(), position_);
        lines.resize(static_cast<std::size_t>(std::max<ssize_t>(count, 0)));
        // Without a line break, npos + 1 is 0 and nothing is taken. position_ moves by whole
        // lines, so the rest is read next time.
        lines.resize(lines.rfind('\n') + 1); // somebody is writing the rest
        const std::vector<TrackerNode> answered = answered_;
        read(lines);
        position_ += std::ssize(lines);
        if (before.empty())
            return;
        // Reading from the start replays old transfers, and apply notes them as new. So the
        // earlier list is put back, and a node is added if its count differs from the one known
        // before.
        answered_ = answered;
        for (const auto& [id, node] : nodes_)
            if (const auto old = before.find(id);
                old != before.end() && old->second.transfers != node.transfers)
                answered_.push_back(id);
    }
}

void NodeFile::read(const std::string& lines)
{
    for (std::string_view rest = lines; !rest.empty();) {
        // Found in each round, as refresh hands over text that ends with a line break.
        const std::size_t end = rest.find('\n');
        ServerNode node;
        bool isGone = false;
        if (readLine(rest.substr(0, end), node, isGone)) {
            // Also for a node that has gone: this is how the first line of a compacted list keeps
            // the counter.
            nextId_ = std::max(nextId_, node.id + 1);
            if (isGone)
                forget(node.id);
            else
                apply(node);
        }
        // Damaged lines count too, since they make the file longer.
        ++lineCount_;
        rest.remove_prefix(end + 1);
    }
}

void NodeFile::apply(const ServerNode& node)
{
    ServerNode& known = nodes_[node.id];
    // An entry that was just made still has the default id, so a node's first line isn't taken for
    // an ended transfer.
    if (known.id == node.id && known.transfers != node.transfers)
        answered_.push_back(node.id);
    // The old address and task are needed to clear the indexes, so this comes before known is
    // overwritten.
    if (known.address != node.address)
        byAddress_.erase(known.address);
    withTask_[known.task].erase(node.id);
    known = node;
    byAddress_[node.address] = node.id;
    children_[node.parent].insert(node.id);
    if (node.task != ServerNode::none)
        withTask_[node.task].insert(node.id);
}

void NodeFile::forget(TrackerNode id)
{
    const auto known = nodes_.find(id);
    if (known == nodes_.end())
        return;
    // Another node may have taken over the address since; its entry has to stay.
    if (const auto named = byAddress_.find(known->second.address);
        named != byAddress_.end() && named->second == id)
        byAddress_.erase(named);
    children_[known->second.parent].erase(id);
    withTask_[known->second.task].erase(id);
    nodes_.erase(known);
}

const ServerNode* NodeFile::find(TrackerNode id) const
{
    const auto found = nodes_.find(id);
    return found == nodes_.end() ? nullptr : &found->second;
}

const ServerNode* NodeFile::find(const std::string& address) const
{
    const auto found = byAddress_.find(address);
    return found == byAddress_.end() ? nullptr : find(found->second);
}

const std::set<TrackerNode>& NodeFile::childrenOf(TrackerNode id) const
{
    static const std::set<TrackerNode> none;
    const auto found = children_.find(id);
    return found == children_.end() ? none : found->second;
}

// With the last line of each node alone. The last id that was given away stays known.
void NodeFile::compact()
{
    // If nextId_ is 16777221, this writes 16777220, and a reader arrives at 16777221 again even if
    // that node has gone.
    std::string lines = lineOfGone(nextId_ - 1);
    for (const auto& [id, node] : nodes_)
        lines += writeLine(node);
    if (const auto file = os::Replacement::begin(folder_ / "list"); file && file->append(lines))
        file->commit();
}

NodeFile::Change::Change(NodeFile& file)
    : file_{file}
{
    std::error_code error;
    if (fs::create_directories(file_.folder_, error))
        fs::permissions(file_.folder_, fs::perms::owner_all, error);
    // The lock has a file of its own because compact replaces the list: a lock on the old list
    // wouldn't keep out those who open the new one.
    lock_ = open((file_.folder_ / "lock").c_str(), O_RDWR | O_CREAT | O_CLOEXEC, 0600);
    if (lock_ < 0)
        raiseError(fileErrorFrom(errno, errFileWrite));
    while (flock(lock_, LOCK_EX) != 0 && errno == EINTR) { }
    // Has to come after the lock: nextId_ and position_ must be up to date before an id is given
    // out or a line appended.
    file_.refresh();
}

NodeFile::Change::~Change()
{
    // Another one will find it as it is in the file.
    if (!lines_.empty() && file_.descriptor_ >= 0)
        close(std::exchange(file_.descriptor_, -1));
    flock(lock_, LOCK_UN); // also for a process that was started meanwhile
    close(lock_);
}

TrackerNode NodeFile::Change::add(ServerNode node)
{
    node.id = file_.nextId_++;
    std::error_code error; // nobody else's file is its content
    fs::remove(file_.copyOf(node.id), error);
    put(node);
    return node.id;
}

void NodeFile::Change::put(const ServerNode& node)
{
    lines_ += writeLine(node);
    // One node to be sent is enough for commit to bring the whole batch to the disk.
    isPrecious_ |= node.task == ServerNode::send;
    file_.apply(node);
}

void NodeFile::Change::remove(TrackerNode id)
{
    // Goes through a copy, because forget takes the child out of the original set.
    for (const TrackerNode child : std::set{file_.childrenOf(id)})
        remove(child);
    std::error_code error;
    fs::remove(file_.copyOf(id), error);
    lines_ += lineOfGone(id);
    file_.forget(id);
}

void NodeFile::Change::commit()
{
    const fs::path path = file_.folder_ / "list";
    const int list = open(path.c_str(), O_WRONLY | O_CREAT | O_APPEND | O_CLOEXEC, 0600);
    const off_t start = list < 0 ? -1 : lseek(list, 0, SEEK_END);
    // A program that was killed may have left half a line.
    const std::string bytes = (start > file_.position_ ? "\n" : "") + lines_;
    const bool isWritten = list >= 0 && write(list, bytes.data(), bytes.size()) == std::ssize(bytes)
        && (!isPrecious_ || fsync(list) == 0);
    // Kept now, as ftruncate and close may change errno.
    const int error = errno;
    if (!isWritten && start >= 0 && ftruncate(list, start) != 0) {
    } // half a line counts for nothing
    if (list >= 0)
        close(list);
    if (!isWritten)
        raiseError(fileErrorFrom(error, errFileWrite));
    if (file_.descriptor_ < 0)
        file_.descriptor_ = open(path.c_str(), O_RDONLY | O_CLOEXEC);
    // Steps over the lines just written, which put and remove have already applied.
    file_.position_ = start + std::ssize(bytes);
    file_.lineCount_ += static_cast<std::size_t>(std::ranges::count(lines_, '\n'));
    // Tells the destructor that nothing is left to undo.
    lines_.clear();
    constexpr std::size_t fewLines = 1000;
    // With 500 nodes, the list is rewritten once it has more than 3000 lines.
    if (file_.lineCount_ > fewLines + 4 * file_.nodes_.size()) {
        file_.compact();
        file_.refresh();
    }
}

}
