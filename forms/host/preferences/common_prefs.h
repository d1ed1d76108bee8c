#pragma once

#include "forms/util/values/cagg.h"

// The settings that all plug-ins share. They are read at the first use.
class CommonPrefs {
public:
    CommonPrefs() = default;
    ~CommonPrefs(); // writes them when they changed
    CommonPrefs(const CommonPrefs&) = delete;
    CommonPrefs& operator=(const CommonPrefs&) = delete;

    // How misspelled words are marked.
    bool getSpellUnderline();
    ColorSpec getSpellColor();

    // Their values by section and key, to be changed.
    CAgg& edit();
    void save();

private:
    void load();

    CAgg values_;
    bool loaded_ = false;
    bool changed_ = false;
};
