#pragma once

// A style inside a text, such as a link, as drivers are told of it.
class xqGfxStyle {
public:
    virtual ~xqGfxStyle() = default;
};
