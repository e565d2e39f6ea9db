// The plug-ins, the binding and the manager export functions with the same names and contain classes with the
// same names. They must not interfere with each other in a single process.
#include <gtest/gtest.h>

#include "platform/dynamic_library_loading.h"

namespace {

using NumberProc = int (*)();

TEST(ModuleIsolation, KeepsLibrariesWithSameNamesApart) {
  for (int round = 1; round <= 3; ++round) {
    void* modules[3];
    NumberProc number[3], numberAndCalls[3];
    for (int i = 0; i < 3; ++i) {
      modules[i] = platform::LoadModule("TinyServer" + std::to_string(i + 1) + ".DLL");
      ASSERT_TRUE(modules[i]) << platform::GetModuleError();
      number[i] = reinterpret_cast<NumberProc>(platform::FindModuleProcedure(modules[i], "Srv_Number"));
      numberAndCalls[i] =
          reinterpret_cast<NumberProc>(platform::FindModuleProcedure(modules[i], "Srv_NumberAndCalls"));
    }
    for (int i = 0; i < 3; ++i) {
      for (int calls = 0; calls < i; ++calls) EXPECT_EQ(number[i](), i + 1);
    }
    // The static variables have their initial values after each load. This shows that the library was really
    // unloaded.
    for (int i = 0; i < 3; ++i) EXPECT_EQ(numberAndCalls[i](), (i + 1) * 100 + i + 1);
    for (int i : {1, 0, 2}) platform::FreeModule(modules[i]);
  }
}

}  // namespace
