#pragma once

#include "forms/engine/base/io/protocol.h"
#include "forms/engine/base/io/stream_file.h"
#include "forms/engine/base/testing.h"
#include "pellumo/support/support.h"
#include "pellumo/testing/host_test.h"

#include <fstream>
#include <iterator>

// Tests with files in a folder of their own.
class IoTest : public pellumo::HostTest {
protected:
    IoTest()
    {
        std::string pattern = std::filesystem::temp_directory_path() / "forms_io_XXXXXX";
        folder = mkdtemp(pattern.data());
    }
    ~IoTest() override { std::filesystem::remove_all(folder); }

    xqFileId file(const std::string& name) const { return xqFileId((folder / name).c_str()); }
    xqFileId newFile(const std::string& name, std::string_view content) const
    {
        std::ofstream(folder / name, std::ios::binary) << content;
        return file(name);
    }
    std::string contentOf(const std::string& name) const
    {
        std::ifstream stream(folder / name, std::ios::binary);
        return stream ? std::string(std::istreambuf_iterator<char>(stream), {}) : "(none)";
    }
    auto countFiles() const
    {
        return std::distance(std::filesystem::directory_iterator(folder), {});
    }

    std::filesystem::path folder;
};

// The viewer lets one file name another only for the console and for batches, and asks the person.
// From here on it is as if he allowed all, and no address is reached.
inline void allowLocalReferences()
{
    struct Allowing final : xqProtocol {
        std::uint32_t checkAccess(const xqString&, std::uint32_t, std::uint32_t) override
        {
            return true;
        }
    };
    RegisterProtocol(std::make_unique<Allowing>());
}

// Another routine behind a host call for as long as this lives.
template <class Table, int number, class Result, class... Parameters> class ReplacedEntry {
public:
    using Routine = Result (*)(Parameters...);

    ReplacedEntry(TableEntry<Table, number, Result(Parameters...)>, Routine routine)
        : before_(std::exchange(Table::routines[number], reinterpret_cast<TableRoutine>(routine)))
    {
    }
    ~ReplacedEntry() { Table::routines[number] = before_; }
    ReplacedEntry(const ReplacedEntry&) = delete;
    ReplacedEntry& operator=(const ReplacedEntry&) = delete;

private:
    TableRoutine before_;
};
