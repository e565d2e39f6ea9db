// Texts and data tables that are built into a library from readable files.
#pragma once

#include <cstddef>
#include <cstdint>

namespace platform {

// Every library with resources exports this one function under the name below. With a name it looks up a
// data table, without one the numbered text. Null when there is none; the bytes live as long as the library.
using FindResourceProc = const uint8_t* (*)(const char* name, uint32_t number, size_t* size);
constexpr char kFindResource[] = "Module_FindResource";

// The modules of the product also export two texts: what they are, and their version.
constexpr char kModuleDescription[] = "Module_Description";
constexpr char kModuleVersion[] = "Module_Version";

}  // namespace platform
