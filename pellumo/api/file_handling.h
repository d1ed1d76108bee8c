#pragma once

#include "pellumo/api/pelu_support.h"
#include "pellumo/api/pelu_view_user_interface.h"

// What the desktop knows of a file and does with it: entries of two tables, under their numbers.

// Both codes are 0 for a file that has none.
inline constexpr TableEntry<PeluSupportTable, 40,
    void(FileSystem fileSystem, Path path, std::uint32_t* type, std::uint32_t* creator)>
    PeluSupport_getFileTypeCreator;

// Hands the file to the program that is there for its kind.
inline constexpr TableEntry<PeluViewUserInterfaceTable, 219, void(FileSystem fileSystem, Path path)>
    PeluViewUserInterface_openFile;
