// For tests: an extension that calls functions in the test. Its picture with the ID 1 is a strip that
// consists of a red and a blue picture.
#pragma once

#include <gtest/gtest.h>

#include <functional>
#include <map>
#include <vector>

#include "platform/dynamic_library_loading.h"
#include "reader/shell/model/main_window_settings.h"
#include "uikit/base/key.h"
#include "uikit/extension/kx.h"

namespace reader::test {

constexpr char kTestExtension[] = "TestExtension.dll";

// The notifications that the extension has received, and the functions that handle them.
inline struct TestExtension {
  KxMsgProc reader = nullptr;
  std::vector<int32_t> codes;
  std::map<int32_t, std::function<intptr_t(uintptr_t first, uintptr_t second)>> handlers;
} testExtension;

inline intptr_t TestExtensionEntry(uintptr_t instance, int32_t code, uintptr_t first, uintptr_t second) {
  if (code == KX_START) {
    *reinterpret_cast<uintptr_t*>(first) = 77;
    testExtension.reader = reinterpret_cast<KxMsgProc>(second);
  }
  EXPECT_EQ(instance, code == KX_START ? 0 : 77);
  if (code != KX_EVENT || second != KX_EVENT_IDLE) testExtension.codes.push_back(code);
  return testExtension.handlers.contains(code) ? testExtension.handlers[code](first, second) : 0;
}

// Call this before the reader starts.
inline void InstallTestExtension() {
  testExtension = {};
  *static_cast<KxEntryProc*>(
      platform::FindModuleProcedure(platform::LoadModule(kTestExtension), "testEntry")) = TestExtensionEntry;
  uikit::Key(uikit::KeyRoot::kUser, shell::kReaderKey).GetSubkey("Extensions\\2").Write("", kTestExtension);
}

}  // namespace reader::test
