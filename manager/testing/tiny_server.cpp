// A library whose class and exported name also exist in two others. Each must see only its own.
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

// Goes through the library's own entry point, and through an exception of the common library.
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
