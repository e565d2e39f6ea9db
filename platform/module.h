// Libraries that are loaded while the program runs.
#pragma once

#include <string>

namespace platform {

// Loads a library by the name that settings and infobases use, such as "TAVSRV4.DLL": any case, any
// extension or none. It is looked for beside the library or program that holds the address `beside`
// (null: the code that calls), then on the system's normal path when `search` is set. A name with a
// directory is loaded from there alone. Null when that fails; see `ModuleError`.
void* LoadModule(const std::string& name, const void* nearAddress = nullptr, bool searchSystem = true);
void FreeModule(void* module);
void* FindModuleProcedure(void* module, const char* name);  // null when missing

// Whether the library in this file exports a name itself. It is not loaded, and may be any file.
bool FileExports(const std::string& path, const std::string& name);

// Why LoadModule failed last on this thread; empty when there simply is no such library.
const std::string& GetModuleError();

// The file of the library or program that holds this address (null: the calling code).
std::string GetModulePathAt(const void* address = nullptr);
// The file of a loaded module.
std::string GetModulePath(void* module);
// The file of the running program.
std::string GetProgramPath();

// "TavSrv4.dll" becomes "tavsrv4.so".
std::string MakeModuleFileName(const std::string& name);

}  // namespace platform
