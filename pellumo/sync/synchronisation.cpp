#include "pellumo/sync/synchronisation.h"

#include "pellumo/api/server_answers.h"
#include "pellumo/api/workflow_names.h"
#include "pellumo/core/errors.h"
#include "pellumo/net/addresses.h"
#include "pellumo/net/web_folders.h"
#include "pellumo/support/memory.h"
#include "pellumo/support/support.h"
#include "pellumo/sync/node_file.h"
#include "pellumo/sync/places.h"
#include "pellumo/text/cab_record.h"
#include "pellumo/text/text_record.h"
#include "pellumo/tracker/nodes.h"
#include "pellumo/ui/controls/window.h"
#include "pellumo/view/call_out.h"
#include "pellumo/view/input.h"
#include "pellumo/view/view.h"
#include "system/folders.h"

#include <fcntl.h>
#include <sys/file.h>
#include <unistd.h>

#include <algorithm>
#include <cctype>
#include <cerrno>
#include <chrono>
#include <deque>
#include <fstream>
#include <functional>
#include <map>
#include <optional>
#include <sstream>
#include <thread>

namespace pellumo::sync {
namespace {

namespace fs = std::filesystem;
using net::WebItem;

// How long a server may let the program wait: when the person has asked for something there, and
// when the program goes on by itself with what an earlier run has left.
constexpr std::chrono::milliseconds patienceOfPerson{20'000};
constexpr std::chrono::milliseconds patienceByItself{5'000};
constexpr std::chrono::milliseconds leastPatience{100};
constexpr int mostPatience = 3; // times as long, for a file that comes slowly
// One that takes requests and never answers would hold up every run, whatever that is for.
constexpr std::chrono::minutes restAfterSilence{10};

// Anybody may have put thousands of files into a folder. What has come in this time is what the
// person sees; the others come when he opens it again. Of those, each other run fetches a few.
constexpr std::chrono::seconds longestFetching{15};
constexpr int mostFetchedByItself = 20;

constexpr std::int32_t fetched = 200;

constexpr std::int32_t tooLarge = 413;
constexpr std::int32_t senseless = 502; // an answer that is none, or without end

bool isGood(std::int32_t status)
{
    return status >= 200 && status < 300;
}

// A server that can't be reached now may be there later.
std::int32_t statusOf(const net::Transfer& transfer)
{
    switch (transfer.error()) {
    case 0:
        return transfer.status();
    case networkAborted:
    case networkTimeout:
    case networkNotFound:
    case networkProxy:
    case networkNoConnection:
        return trackerNoConnection;
    default:
        return senseless;
    }
}

// "fair" for ".../Responses/fair_ID.xml"
std::string formOf(const std::string& address)
{
    const std::string name = net::unescapeAddress(address.substr(address.rfind('/') + 1));
    return name.substr(0, std::min(name.rfind('_'), name.rfind('.')));
}

// One program of the person's goes to servers at a time.
class Turn {
public:
    explicit Turn(const fs::path& file)
        : lock_{open(file.c_str(), O_RDWR | O_CREAT | O_CLOEXEC, 0600)}
        , isTaken_{lock_ >= 0 && flock(lock_, LOCK_EX | LOCK_NB) == 0}
    {
    }
    ~Turn()
    {
        // A process that was started meanwhile has the lock, too, until it is given back.
        if (isTaken_)
            flock(lock_, LOCK_UN);
        if (lock_ >= 0)
            close(lock_);
    }
    Turn(const Turn&) = delete;
    Turn& operator=(const Turn&) = delete;
    explicit operator bool() const { return isTaken_; }

private:
    const int lock_;
    const bool isTaken_;
};

class Synchroniser {
public:
    NodeFile nodes{os::dataFolder() / "pellumo" / "nodes"};
    std::vector<std::pair<TrackerCallback, void*>> listeners;

    Synchroniser() { view::registerIdleProc(serve, this, 1); }

    // What was given up is tried again.
    void ask(TrackerNode id)
    {
        const ServerNode* node = nodes.find(id);
        if (!node)
            return;
        setAside_.erase(id);
        patience_[net::originOf(node->address)] = patienceOfPerson;
        if (isUnder(*node, WorkflowGroup::submit))
            sendCopy(id);
        else if (node->kind == TrackerNodeKind::remote && node->task == ServerNode::none
            && node->state != TrackerNodeState::deleted
            && std::ranges::find(wanted_, id) == wanted_.end())
            wanted_.push_back(id);
    }

    bool isBusy() const { return running_ || nodes.hasAnswered() || nextTask(); }
    bool hasTurn() const { return turn_.has_value(); }
    std::uint64_t toldCount() const { return toldCount_; } // of answers, to those who wait for them

    bool isUnder(const ServerNode& node, std::string_view group) const
    {
        for (const ServerNode* above = &node; above; above = nodes.find(above->parent))
            if (above->address == group)
                return true;
        return false;
    }

    // An answer, and not the description of a workflow, which stands beside the folder of those.
    bool isInFolder(const ServerNode& node) const
    {
        const ServerNode* folder = nodes.find(node.parent);
        return !node.address.ends_with('/') && folder && folder->address.ends_with('/');
    }

private:
    // Another program may have sent it meanwhile, and then removes the copy.
    void sendCopy(TrackerNode id)
    {
        NodeFile::Change change{nodes};
        const ServerNode* known = nodes.find(id);
        if (!known || isGood(known->status) || !fs::exists(nodes.copyOf(id)))
            return;
        ServerNode node = *known;
        node.task = ServerNode::send;
        node.status = trackerNoAnswerYet;
        change.put(node);
        change.commit();
    }

    static void serve(void* self) { static_cast<Synchroniser*>(self)->serveOnce(); }

    void serveOnce()
    {
        nodes.refresh();
        if (ui::modalWindow())
            return;
        if (nodes.hasAnswered())
            return announce();
        if (running_)
            return;
        if (!nextTask()) {
            if (!othersWait_) {
                fetchingEnd_.reset();
                fetchedCount_ = 0;
            }
            return turn_.reset();
        }
        if (!turn_ && !turn_.emplace(nodes.folder() / "turn"))
            return turn_.reset();
        nodes.refresh(); // another program may have done it
        if (const auto id = nextTask())
            catchError([&] { begin(*nodes.find(*id)); });
    }

    void announce()
    {
        for (const TrackerNode id : nodes.takeAnswered()) {
            const ServerNode* node = nodes.find(id);
            if (!node)
                continue;
            tell(describe(*node));
        }
    }

    void tell(const TrackerNodeInfo& info)
    {
        ++toldCount_;
        for (const auto& [callback, clientData] : std::vector{listeners})
            view::callOut([&] { callback(0, &info, clientData); });
    }

    // What can't be written here is told at once: no program will find it in the list.
    template <class Work> void record(TrackerNode id, const Work& work)
    {
        if (catchError(work) == 0)
            return;
        if (const ServerNode* node = nodes.find(id)) {
            TrackerNodeInfo info = describe(*node);
            info.status = ownDiskIsFull;
            tell(info);
        }
    }

    std::optional<TrackerNode> nextTask() const
    {
        // What the person sends goes first, and folders before the files in them.
        const auto firstWith = [&](ServerNode::Task task) -> std::optional<TrackerNode> {
            for (const TrackerNode id : nodes.withTask(task))
                if (!setAside_.contains(id))
                    return id;
            return std::nullopt;
        };
        if (const auto sent = firstWith(ServerNode::send))
            return sent;
        for (const TrackerNode id : wanted_)
            if (const ServerNode* node = nodes.find(id);
                node && !(othersWait_ && isInFolder(*node)))
                return id;
        const auto removed = firstWith(ServerNode::remove);
        return removed || othersWait_ ? removed : firstWith(ServerNode::fetch);
    }

    void begin(const ServerNode& node)
    {
        const TrackerNode id = node.id;
        const bool isUnchanged = std::exchange(unchanged_, noTrackerNode) == id;
        std::erase(wanted_, id);
        std::error_code error;
        if (node.task == ServerNode::send && (fs::file_size(nodes.copyOf(id), error) == 0 || error))
            return finish(id, ownDiskIsFull);
        if (node.address.starts_with("smb:"))
            return workOnShare(node, findOnShare(node.address));
        if (!net::isWebAddress(node.address))
            return finish(id, 400);
        const std::string address = net::resolveAddress({}, node.address).value_or(node.address);
        if (patienceWith(address) < leastPatience)
            return finish(id, trackerNoConnection);
        if (node.task == ServerNode::remove && !isUnchanged)
            return lookBeforeRemoval(id, address);
        const bool isFolder = address.ends_with('/');
        const bool isSent = node.task == ServerNode::send;
        net::HTTPRequest request = isFolder && node.task == ServerNode::none
            ? net::makeListingRequest(address, true)
            : net::makeOwnRequest(address,
                isSent                                ? "PUT"
                    : node.task == ServerNode::remove ? "DELETE"
                                                      : "",
                isSent ? ", to send your answers in " + formOf(address) : "");
        if (isSent)
            request.body = readCopy(id);
        const std::size_t longest = isFolder ? net::longestListing : longestServerFile;
        start(std::move(request));
        running_->whenThere(longest + 1, [this, id, longest] { takeAnswer(id, longest); });
    }

    std::chrono::milliseconds& patienceWith(const std::string& address)
    {
        const std::string origin = net::originOf(address);
        if (const auto known = patience_.find(origin); known != patience_.end())
            return known->second;
        std::error_code error;
        const auto silentSince = fs::last_write_time(noteOfSilence(address), error);
        const bool isSilent
            = !error && fs::file_time_type::clock::now() < silentSince + restAfterSilence;
        return patience_[origin] = isSilent ? std::chrono::milliseconds{} : patienceByItself;
    }

    // A file that is there once the server has let a run wait in vain, as old as that is.
    fs::path noteOfSilence(const std::string& address) const
    {
        std::string name = net::originOf(address);
        std::ranges::replace_if(
            name, [](unsigned char c) { return !std::isalnum(c); }, '-');
        return nodes.folder() / ("silent-" + name);
    }

    void start(net::HTTPRequest request)
    {
        const std::chrono::milliseconds patience = patienceWith(request.address);
        request.timeout = static_cast<std::uint32_t>(patience.count());
        request.longest = mostPatience * patience;
        running_ = std::make_shared<net::Transfer>(std::move(request));
    }

    // A server that hangs would hold up the program for each file. One that can't send a single
    // file still sends the others in the time that is left to it.
    std::int32_t takeStatus(net::Transfer& transfer)
    {
        const std::string& address = transfer.addressChain()[0];
        std::error_code error;
        if (transfer.error() == networkTimeout) {
            patienceWith(address) /= 4;
            std::ofstream{noteOfSilence(address)} << '\n';
        } else {
            fs::remove(noteOfSilence(address), error);
        }
        return statusOf(transfer);
    }

    // Somebody may have put another file there under that name.
    void lookBeforeRemoval(TrackerNode id, const std::string& address)
    {
        start(net::makeListingRequest(address, false));
        running_->whenThere(net::longestListing + 1, [this, id, address] {
            const auto transfer = std::exchange(running_, nullptr);
            const std::int32_t status = takeStatus(*transfer);
            const std::string body = transfer->take(net::longestListing + 1);
            transfer->close();
            const ServerNode* node = nodes.find(id);
            if (!node)
                return;
            if (!isGood(status))
                return finish(id, status);
            const auto items = net::readListing(body, address);
            if (!items || items->empty())
                finish(id, senseless);
            else if (items->front().version == node->version)
                unchanged_ = id;
            else
                fetchInstead(id, items->front().version);
        });
    }

    // What is there now is not what was to be removed.
    void fetchInstead(TrackerNode id, const std::string& version)
    {
        setAside_.insert(id);
        record(id, [&] {
            NodeFile::Change change{nodes};
            const ServerNode* known = nodes.find(id);
            if (!known)
                return;
            ServerNode node = *known;
            node.version = version;
            node.task = ServerNode::fetch;
            node.state = TrackerNodeState::unknown;
            change.put(node);
            change.commit();
            setAside_.erase(id);
        });
    }

    // A server whose disk is full may keep what it has got of the file so far, and some then refuse
    // to list the folder with everybody else's.
    void removeRest(TrackerNode id, const std::string& address, std::int32_t status)
    {
        net::HTTPRequest request = net::makeListingRequest(address, false);
        request.tries = 1; // an error is what is expected of these
        running_ = std::make_shared<net::Transfer>(std::move(request));
        running_->whenThere(net::longestListing + 1, [this, id, address, status] {
            const auto look = std::exchange(running_, nullptr);
            const auto items = isGood(look->status())
                ? net::readListing(look->take(net::longestListing + 1), address)
                : std::nullopt;
            const bool isThere = look->status() >= 500 || (items && !items->empty());
            look->close();
            std::error_code error;
            const bool isWhole = items && !items->empty()
                && items->front().size == fs::file_size(nodes.copyOf(id), error);
            if (!isThere || isWhole)
                return finish(id, status);
            running_ = std::make_shared<net::Transfer>(net::makeOwnRequest(address, "DELETE"));
            running_->whenThere(net::longestListing, [this, id, status] {
                std::exchange(running_, nullptr)->close();
                finish(id, status);
            });
        });
    }

    void takeAnswer(TrackerNode id, std::size_t longest)
    {
        const auto transfer = std::exchange(running_, nullptr);
        const ServerNode* node = nodes.find(id);
        std::int32_t status = takeStatus(*transfer);
        const std::string body = transfer->take(longest + 1);
        transfer->close();
        if (!node)
            return;
        constexpr std::int32_t notWritten = 405, isFull = 507;
        if (node->task == ServerNode::send && (status == notWritten || status == isFull))
            return removeRest(id, transfer->addressChain()[0], status);
        if (body.size() > longest)
            status = node->address.ends_with('/') ? senseless : tooLarge;
        if (status == 409) // the folder around the file is gone
            status = 404;
        if (node->task != ServerNode::none || !isGood(status))
            return finish(id, status, node->task == ServerNode::fetch ? &body : nullptr);
        if (!node->address.ends_with('/'))
            return finish(id, status, &body);
        bool isWhole = true;
        if (const auto items = net::readListing(body, node->address, &isWhole))
            finishListing(*node, *items, isWhole ? fetched : senseless);
        else
            finish(id, senseless);
    }

    void workOnShare(const ServerNode& node, const std::optional<fs::path>& place)
    {
        const TrackerNode id = node.id;
        if (!place)
            return finish(id, trackerNoConnection);
        if (node.task == ServerNode::send)
            return finish(id, putOnShare(nodes.copyOf(id), *place));
        if (node.task == ServerNode::remove) {
            if (const std::string version = versionOfFile(*place);
                !version.empty() && version != node.version)
                return fetchInstead(id, version);
            std::error_code error;
            fs::remove(*place, error);
            return finish(id, statusOfError(error.value()));
        }
        if (!node.address.ends_with('/')) {
            std::error_code error;
            const auto size = fs::file_size(*place, error);
            if (!error && size > longestServerFile)
                return finish(id, tooLarge);
            constexpr std::int32_t isFull = 507;
            const std::int32_t status = copyFile(*place, nodes.copyOf(id));
            return finish(id, status == isFull ? ownDiskIsFull : status);
        }
        std::int32_t status = 0;
        const std::vector<WebItem> items = listFolder(*place, status);
        if (isGood(status))
            finishListing(node, items, fetched);
        else
            finish(id, status);
    }

    std::string readCopy(TrackerNode id) const
    {
        return (std::ostringstream{} << std::ifstream{nodes.copyOf(id), std::ios::binary}.rdbuf())
            .str();
    }

    // With what a web server has sent of the file, if anything.
    void finish(TrackerNode id, std::int32_t status, const std::string* content = nullptr)
    {
        if (content && isGood(status)) {
            // What is lost in a crash can be fetched again.
            const fs::path part = nodes.copyOf(id).string() + ".part";
            std::ofstream file{part, std::ios::binary};
            const bool isWritten
                = !file.write(content->data(), std::ssize(*content)).flush().fail();
            std::error_code error;
            if (isWritten)
                fs::rename(part, nodes.copyOf(id), error);
            else
                fs::remove(part, error);
            status = isWritten && !error ? fetched : ownDiskIsFull;
        }
        // The copy tells when the file was put there, and not only when somebody has fetched it.
        if (const auto found = putTimes_.find(id); isGood(status) && found != putTimes_.end()) {
            std::error_code error;
            fs::last_write_time(nodes.copyOf(id),
                std::chrono::file_clock::from_sys(
                    std::chrono::sys_seconds{std::chrono::seconds{found->second}}),
                error);
        }
        setAside_.insert(id); // until the next run, unless it can be written that this is done
        record(id, [&] { recordEnd(id, status); });
    }

    void recordEnd(TrackerNode id, std::int32_t status)
    {
        NodeFile::Change change{nodes};
        const ServerNode* known = nodes.find(id);
        if (!known)
            return;
        ServerNode node = *known;
        const bool isSent = node.task == ServerNode::send;
        if (!isSent && node.task != ServerNode::remove)
            countFetched();
        const bool waits = status == trackerNoConnection || (isSent && mayTakeLater(status));
        if (!waits)
            node.task = ServerNode::none;
        if (known->task == ServerNode::remove && isGood(status))
            node.version.clear(); // what is there later is another file
        node.status = status;
        ++node.transfers;
        change.put(node);
        change.commit();
        if (!waits)
            setAside_.erase(id);
        std::error_code error;
        if (isSent && isGood(status)) // the person may want to send it again
            fs::remove(nodes.copyOf(id), error);
    }

    void countFetched()
    {
        ++fetchedCount_;
        othersWait_ = fetchingEnd_ ? std::chrono::steady_clock::now() > *fetchingEnd_
                                   : fetchedCount_ >= mostFetchedByItself;
    }

    // With another status than `fetched`, the server may have more than these items.
    void finishListing(
        const ServerNode& folder, const std::vector<WebItem>& items, std::int32_t status)
    {
        // A folder is looked at again time and again, also while its files are coming.
        const bool areComing
            = fetchingEnd_ && !othersWait_ && !nodes.withTask(ServerNode::fetch).empty();
        record(folder.id, [&] { recordListing(folder, items, status); });
        if (!areComing)
            fetchingEnd_ = std::chrono::steady_clock::now() + longestFetching;
        othersWait_ = false;
    }

    void recordListing(ServerNode folder, const std::vector<WebItem>& items, std::int32_t status)
    {
        std::map<std::string, const WebItem*> present;
        for (const WebItem& item : items)
            if (!item.isFolder && !item.name.empty() && !isLeftBySystem(item.name)
                && item.size <= longestServerFile)
                present[net::makeItemAddress(folder.address, item.name)] = &item;

        NodeFile::Change change{nodes};
        folder.status = status;
        ++folder.transfers;
        change.put(folder);
        for (const TrackerNode id : std::set{nodes.childrenOf(folder.id)}) {
            ServerNode child = *nodes.find(id);
            const auto found = present.find(child.address);
            if (found == present.end()) {
                // One that came before it went is still an answer.
                if (isGood(status)
                    && (child.state != TrackerNodeState::unknown || child.status != fetched))
                    change.remove(id);
                continue;
            }
            notePutTime(id, *found->second);
            const std::string& version = found->second->version;
            const bool hasFailed = !isGood(child.status) && child.status != tooLarge;
            const bool isOther = child.version != version;
            if (child.task != ServerNode::none || (!isOther && !hasFailed)) {
                // It is as it was, or its turn comes.
            } else if (isOther || child.state != TrackerNodeState::deleted) {
                child.version = version;
                child.task = ServerNode::fetch;
                child.state = TrackerNodeState::unknown;
                child.status = trackerNoAnswerYet;
                change.put(child);
            } else if (mayTakeLater(child.status)) {
                child.task = ServerNode::remove;
                change.put(child);
            }
            present.erase(found);
        }
        for (const auto& [address, item] : present)
            notePutTime(change.add({.parent = folder.id,
                            .kind = TrackerNodeKind::remote,
                            .task = ServerNode::fetch,
                            .version = item->version,
                            .address = address}),
                *item);
        change.commit();
    }

    void notePutTime(TrackerNode id, const WebItem& item)
    {
        if (item.modified > 0)
            putTimes_[id] = item.modified;
    }

public:
    TrackerNodeInfo describe(const ServerNode& node) const
    {
        const bool waits
            = othersWait_ && node.task == ServerNode::fetch && node.status == trackerNoAnswerYet;
        return {.node = node.id,
            .kind = node.kind,
            .childCount = static_cast<std::int32_t>(nodes.childrenOf(node.id).size()),
            .status = waits ? comesNextTime : node.status};
    }

private:
    std::deque<TrackerNode> wanted_; // folders and files that somebody here wants to see
    std::set<TrackerNode> setAside_; // whose servers can't be reached
    std::map<std::string, std::chrono::milliseconds> patience_; // with each server, in this run
    TrackerNode unchanged_ = noTrackerNode; // it may be removed at once
    std::map<TrackerNode, std::int64_t> putTimes_; // of files, as far as folders were listed here
    std::optional<std::chrono::steady_clock::time_point> fetchingEnd_; // once a folder was listed
    int fetchedCount_ = 0;
    bool othersWait_ = false; // files that are still to be fetched
    std::optional<Turn> turn_;
    std::uint64_t toldCount_ = 0;
    std::shared_ptr<net::Transfer> running_;
};

Synchroniser& synchroniser()
{
    static auto& only = *new Synchroniser; // which transfers refer to until the process ends
    return only;
}

NodeFile& nodes()
{
    return synchroniser().nodes;
}

bool isServerNode(TrackerNode id)
{
    return id >= firstServerNode && id != noTrackerNode;
}

bool isServerGroup(std::string_view urn)
{
    return urn == WorkflowGroup::initiated || urn == WorkflowGroup::submit;
}

TrackerNode addServerNode(ServerNode node)
{
    TrackerNode id = noTrackerNode;
    catchError([&] {
        NodeFile::Change change{nodes()};
        const ServerNode* known = nodes().find(node.address);
        const TrackerNode found = known ? known->id : change.add(std::move(node));
        change.commit();
        id = found;
    });
    return id;
}

TrackerNode findGroup(const char* urn)
{
    return isServerGroup(urn) ? addServerNode({.address = urn}) : tracker::findGroup(urn);
}

TrackerNode addNode(TrackerNode parent, HostText address, std::uint32_t flags, TrackerNodeKind kind)
{
    if (isServerNode(parent))
        return nodes().find(parent) ? addServerNode(
                   {.parent = parent, .kind = kind, .flags = flags, .address = utf8Of(address)})
                                    : noTrackerNode;
    const tracker::Node* made = tracker::addNode(parent, utf8Of(address), flags, kind);
    return made ? made->id : noTrackerNode;
}

TrackerNode findNode(const char* address)
{
    nodes().refresh();
    if (const ServerNode* found = nodes().find(std::string{address}))
        return found->id;
    const tracker::Node* found = tracker::findNode(address);
    return found ? found->id : noTrackerNode;
}

bool getInfo(TrackerNode id, TrackerNodeInfo* info)
{
    nodes().refresh();
    const ServerNode* node = nodes().find(id);
    if (!node)
        return false;
    *info = synchroniser().describe(*node);
    const auto& children = nodes().childrenOf(id);
    if (!children.empty()) {
        info->children = static_cast<TrackerNode*>(
            support::allocMemory(children.size() * sizeof(TrackerNode)));
        std::ranges::copy(children, info->children);
    }
    return true;
}

char* getAddress(TrackerNode id)
{
    const ServerNode* node = nodes().find(id);
    return node ? copyForCaller(node->address) : nullptr;
}

bool isBelow(TrackerNode ancestor, TrackerNode id, std::int32_t)
{
    const ServerNode* node = nodes().find(id);
    while (node && node->parent != ancestor)
        node = nodes().find(node->parent);
    return node != nullptr;
}

void removeNode(TrackerNode, TrackerNode id)
{
    if (!nodes().find(id))
        return;
    NodeFile::Change change{nodes()};
    change.remove(id);
    change.commit();
}

void setState(TrackerNode id, TrackerNodeState state)
{
    const ServerNode* known = nodes().find(id);
    if (!known || known->state == state)
        return;
    // What is on its way here is not what the person has seen.
    if (state == TrackerNodeState::deleted && known->task == ServerNode::fetch)
        return;
    NodeFile::Change change{nodes()};
    ServerNode node = *known;
    node.state = state;
    if (state == TrackerNodeState::deleted)
        node.task = ServerNode::remove;
    change.put(node);
    change.commit();
    std::error_code error;
    if (state == TrackerNodeState::forgotten)
        fs::remove(nodes().copyOf(id), error);
}

// For each workflow in a group, what there is to say of the files in its folder.
HostCab listFeed(
    const char* groupUrn, const char* key, const std::function<bool(const ServerNode&)>& counts)
{
    nodes().refresh();
    CabCabinet entries{text::newCab()};
    const ServerNode* group = nodes().find(std::string{groupUrn});
    for (const TrackerNode workflow : nodes().childrenOf(group ? group->id : noTrackerNode)) {
        std::int32_t count = 0;
        for (const TrackerNode folder : nodes().childrenOf(workflow)) {
            count += counts(*nodes().find(folder));
            for (const TrackerNode file : nodes().childrenOf(folder))
                count += counts(*nodes().find(file));
        }
        CabCabinet entry{text::newCab()};
        const std::string& address = nodes().find(workflow)->address;
        text::putCabText(entry.get(), "URL", text::newTextFromString(address.c_str(), 2));
        text::putCabInt(entry.get(), key, count);
        text::putCabCab(entries.get(), nullptr, entry.release());
    }
    return entries.release();
}

HostCab getFeedEntries(const char* groupUrn)
{
    return listFeed(groupUrn, "NewChildren", [](const ServerNode& node) {
        return synchroniser().isInFolder(node) && node.state == TrackerNodeState::unknown
            && (node.status == fetched || node.task == ServerNode::fetch);
    });
}

HostCab getFeedErrors(const char* groupUrn)
{
    return listFeed(groupUrn, "Error",
        [](const ServerNode& node) { return node.status >= 400 && node.status < 600; });
}

}

void setServerEntries(TableBuilder<SOAPTable>& table)
{
    table.set(SOAP.findTrackerGroup, findGroup);
    table.set(SOAP.addTrackerNode, addNode);
    table.set(SOAP.findTrackerNode, findNode);
    table.set(SOAP.attachNodeToGroup, [](const char*, TrackerNode, std::uint32_t) {});
    table.set(SOAP.getFeedEntries, getFeedEntries);
    table.set(SOAP.getFeedErrors, getFeedErrors);
    table.set(SOAP.getTrackerNodeInfo, getInfo);
    table.set(SOAP.getTrackerNodeUri, getAddress);
    table.set(SOAP.isTrackerNodeDescendant, isBelow);
    table.set(SOAP.removeTrackerNode, removeNode);
    table.set(SOAP.restartTrackerUri, [](const char* address, std::int32_t) {
        if (const ServerNode* node = nodes().find(std::string{address}))
            synchroniser().ask(node->id);
    });
    table.set(
        SOAP.setTrackerNodeFlag, [](TrackerNode node, std::int32_t) { synchroniser().ask(node); });
    table.set(SOAP.setTrackerNodeState, setState);
    table.set(SOAP.registerCallback, [](TrackerCallback callback, void* clientData) {
        synchroniser().listeners.emplace_back(callback, clientData);
    });
    table.set(SOAP.unregisterCallback, [](TrackerCallback callback, void* clientData) {
        std::erase(synchroniser().listeners, std::pair{callback, clientData});
    });
}

void finishSynchronisation()
{
    using namespace std::chrono_literals;
    constexpr std::int32_t aSecond = 60; // in ticks
    constexpr auto longestWait = 2min; // for another program's turn
    constexpr int mostRounds = 8;
    static std::uint64_t followed = 0; // of what was told
    const auto goesOn
        = [] { return synchroniser().isBusy() || synchroniser().toldCount() != followed; };
    for (int round = 0; round < mostRounds && !ui::modalWindow() && goesOn(); ++round) {
        auto end = std::chrono::steady_clock::now() + longestWait;
        while (synchroniser().isBusy() && std::chrono::steady_clock::now() < end) {
            if (net::Transfer::anyExists()) {
                net::Transfer::sleepWhileAllWait();
                end = std::chrono::steady_clock::now() + longestWait;
            } else if (!synchroniser().hasTurn()) {
                std::this_thread::sleep_for(10ms);
            }
            view::runIdle(1); // half an hour later, the folders would be looked at again
        }
        // Whoever has heard of it does the rest when next idle, and may want more.
        followed = synchroniser().toldCount();
        for (int second = 0; second < 5; ++second)
            view::runIdle(aSecond);
    }
}

}
