// For tests: loads a language module by its name and starts it, as other components do.
#pragma once

#include <gtest/gtest.h>

#include <string>

#include "language/language_module_interface.h"
#include "platform/dynamic_library_loading.h"
#include "platform/embedded_resource.h"

namespace language {

// Ties a language module to the lifetime of an object: the constructor loads it and calls NL_Init,
// and the destructor calls NL_Terminate while the code is still loaded, then unloads it. Pointers
// from Find are therefore valid only as long as the object. A failed load throws, but a failed
// NL_Init is just recorded, and the test goes on.
class TestLanguageModule {
 public:
  explicit TestLanguageModule(const std::string& name) : handle_(platform::LoadModule(name)) {
    if (!handle_) throw std::runtime_error(platform::GetModuleError());
    char error[512] = "";
    const int32_t result = Find<NL_Init_Func>("NL_Init")(error, sizeof(error), 0);
    EXPECT_EQ(result, NL_OK) << name << ": " << error;
  }
  ~TestLanguageModule() {
    Find<NL_Terminate_Func>("NL_Terminate")();
    platform::FreeModule(handle_);
  }
  // A copy would terminate and free the same module a second time.
  TestLanguageModule(const TestLanguageModule&) = delete;
  TestLanguageModule& operator=(const TestLanguageModule&) = delete;

  template <typename Function>
  Function* Find(const char* functionName) const {
    return reinterpret_cast<Function*>(platform::FindModuleProcedure(handle_, functionName));
  }
  std::string FindTable(const char* name) const { return FindResource(name, 0); }
  std::string FindText(uint32_t number) const { return FindResource(nullptr, number); }

 private:
  std::string FindResource(const char* name, uint32_t number) const {
    size_t size = 0;
    const auto find = reinterpret_cast<platform::FindResourceProc>(
        platform::FindModuleProcedure(handle_, platform::kFindResource));
    // Null becomes an empty string, which looks the same as a resource of size 0.
    const uint8_t* bytes = find(name, number, &size);
    return bytes ? std::string(reinterpret_cast<const char*>(bytes), size) : std::string();
  }

  void* handle_;
};

// Returns a function of a module, which can be called directly: NL(module, ParseText)(...).
#define NL(module, name) ((module).Find<NL_##name##_Func>("NL_" #name))

}  // namespace language
