#pragma once

#include <cstdint>
#include <string>
#include <string_view>

namespace pkg::zip {

// Additional data of an entry: fields with an id each.
enum ExtraFieldID : std::uint16_t {
    zip64Field = 0x0001, // numbers that need 64 bits
    packageField = 0x2705, // eight bytes for clients, behind a mark
};

// Takes the next whole field off the data; false when there is none.
bool nextExtraField(std::string_view& extra, std::uint16_t& id, std::string_view& data);
void appendExtraField(std::string& extra, std::uint16_t id, std::string_view data);

// The client's eight bytes, as the property store keeps them; empty when the field is another one.
std::string clientDataOf(std::uint16_t id, std::string_view data);
// Nothing when the store holds nothing.
std::string packageFieldFrom(std::string_view storedClientData);

}
