// Loads libraries at run time.
#pragma once

#include <string>

namespace platform {

// Loads a library. `name` is the library's name in settings and infobases, such as "TAVSRV4.DLL". It can be
// in any case, and end with ".dll", ".so" or neither. Searches the folder of the library or program that
// contains the address `nearAddress` (null: the calling code), and then the system's library folders if
// `searchSystem` is true. A name with a folder is only loaded from that folder. Returns null after an error;
// see `GetModuleError`. If the environment variable BRIXA_TRACE is set, prints the reason.
void* LoadModule(const std::string& name, const void* nearAddress = nullptr, bool searchSystem = true);
void FreeModule(void* module);
void* FindModuleProcedure(void* module, const char* name);  // null if it doesn't exist

// Returns whether this file is a library that exports `name` itself. Any file can be checked, because it is
// read but not loaded.
bool FileExports(const std::string& path, const std::string& name);

// Returns the reason why `LoadModule` last failed on this thread, or an empty string if the library doesn't
// exist.
const std::string& GetModuleError();

// Returns the path of the library or program that contains this address (null: the calling code).
std::string GetModulePathAt(const void* address = nullptr);
std::string GetModulePath(void* module);
std::string GetProgramPath();

// Converts a name from the settings to a file name: "TavSrv4.dll" becomes "tavsrv4.so".
std::string MakeModuleFileName(const std::string& name);

}  // namespace platform
