// This library is built three times. All copies contain the same class and export the same function, and each
// must only use its own.
#include <string>

#include "common/exception.h"

class CSystem {
 public:
  static CSystem& Get() {
    static CSystem system;
    return system;
  }
  virtual ~CSystem() = default;
  virtual int GetNumber() const { return TINY_SERVER; }

  inline static int calls = 0;
};

static thread_local std::string* lastText = nullptr;

extern "C" __attribute__((visibility("default"))) int Srv_Number() {
  ++CSystem::calls;
  return CSystem::Get().GetNumber();
}

// Calls the library's own exported function, and throws an exception that is defined in the common library.
extern "C" __attribute__((visibility("default"))) int Srv_NumberAndCalls() {
  delete lastText;
  lastText = new std::string(60, 'x');
  try {
    throw common::CException(Srv_Number() * 100 + CSystem::calls, *lastText);
  } catch (const common::CException& e) {
    delete lastText;
    lastText = nullptr;
    return e.GetCode();
  }
}
