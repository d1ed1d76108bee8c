#pragma once

#include <memory>

class xqTextPosnImpl;

// A place in a text of the engine, which stays at its characters when the text changes. One that
// was never set is in no text.
class xqTextPosn {
public:
    explicit operator bool() const { return position_ != nullptr; }

private:
    std::shared_ptr<xqTextPosnImpl> position_;
};
