#pragma once

// What the forms engine throws.
class xqException {
public:
    virtual ~xqException() = default;
};

// An error of the engine that can tell what went wrong.
class xqExFull : public xqException { };
