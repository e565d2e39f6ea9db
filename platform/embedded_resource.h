// Texts and data tables that are built into a library from human-readable files.
#pragma once

#include <cstddef>
#include <cstdint>

namespace platform {

// Each library with resources exports a function of this type under the name `kFindResource`. It returns the
// data table with this name, or the text with this number if `name` is null. It returns null if there is no
// such resource. The data is valid as long as the library is loaded.
using FindResourceProc = const uint8_t* (*)(const char* name, uint32_t number, size_t* size);
constexpr char kFindResource[] = "Module_FindResource";

// The product's libraries also export two strings: a description and the version.
constexpr char kModuleDescription[] = "Module_Description";
constexpr char kModuleVersion[] = "Module_Version";

}  // namespace platform
