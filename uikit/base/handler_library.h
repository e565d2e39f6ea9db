// The object handlers that are registered, and loading one of them.
#pragma once

#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "platform/module.h"
#include "uikit/base/key.h"
#include "uikit/base/obj.h"

namespace uikit {

// The key that has a subkey for each class of objects.
Key ObjectHandlersKey();

// The library of one class, started. It is stopped with this object, and stays mapped.
class HandlerLibrary {
 public:
  struct Failure {
    bool startFailed = false;  // it is there and did not start; else it is not registered or can't be loaded
    std::string text;          // the handler's or the system's
  };

  // Null when that fails. The class may come from an infobase: only the name of a registered one loads
  // anything.
  static std::unique_ptr<HandlerLibrary> Load(std::string_view className, Failure* failure = nullptr);
  ~HandlerLibrary();
  HandlerLibrary(const HandlerLibrary&) = delete;
  HandlerLibrary& operator=(const HandlerLibrary&) = delete;

  // Null when the handler does not export it: Find<Obj_Load_Func>("Obj_Load").
  template <typename Function>
  Function* Find(const char* name) const {
    return reinterpret_cast<Function*>(platform::FindModuleProcedure(module_, name));
  }
  // The text of the handler's last failure; empty when it gives none.
  std::string ErrorText() const;

 private:
  explicit HandlerLibrary(void* module) : module_(module) {}

  void* module_;
  bool started_ = false;
};

}  // namespace uikit
