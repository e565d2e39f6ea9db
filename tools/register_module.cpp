// Usage: register_module FILE...
//
// Loads each module and calls its registration function, if it has one. This function adds the module to the
// settings, through which the programs find their modules. The build and the installation both run this tool.
#include <cstdint>
#include <iostream>

#include "platform/dynamic_library_loading.h"

int main(int argc, char** argv) {
  for (int i = 1; i < argc; ++i) {
    void* module = platform::LoadModule(argv[i]);
    if (!module) {
      std::cerr << argv[i] << " could not be loaded: " << platform::GetModuleError() << '\n';
      return 1;
    }
    auto* registers =
        reinterpret_cast<int32_t (*)()>(platform::FindModuleProcedure(module, "DllRegisterServer"));
    if (registers && registers() != 0) {
      std::cerr << argv[i] << " could not be registered in the settings\n";
      return 1;
    }
  }
}
