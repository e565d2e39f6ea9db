// Finds and loads object handlers, the libraries that display objects such as pictures in an infobase.
#pragma once

#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "platform/dynamic_library_loading.h"
#include "uikit/base/key.h"
#include "uikit/base/obj.h"

namespace uikit {

// Returns the settings key that has a subkey for each class of objects.
Key ObjectHandlersKey();

// The loaded and started handler library for one class of objects. The destructor stops the handler, but
// doesn't unload the library.
class LoadedObjectHandler {
 public:
  struct Failure {
    // True if the library was loaded but Obj_Start failed. False if it isn't registered or can't be loaded.
    bool startFailed = false;
    std::string text;  // error message from the handler or the system
  };

  // Returns null if the handler can't be loaded or started. The class name may come from an infobase that
  // anyone could have written, so only libraries that are registered for a class are loaded.
  static std::unique_ptr<LoadedObjectHandler> Load(std::string_view className, Failure* failure = nullptr);
  ~LoadedObjectHandler();
  LoadedObjectHandler(const LoadedObjectHandler&) = delete;
  LoadedObjectHandler& operator=(const LoadedObjectHandler&) = delete;

  // Returns an exported function, as in Find<Obj_Load_Func>("Obj_Load"), or null if the handler doesn't
  // export it.
  template <typename Function>
  Function* Find(const char* name) const {
    return reinterpret_cast<Function*>(platform::FindModuleProcedure(module_, name));
  }
  // Returns the handler's last error message, or an empty string if there is none.
  std::string GetLastErrorText() const;

 private:
  explicit LoadedObjectHandler(void* module) : module_(module) {}

  void* module_;
  bool started_ = false;
};

}  // namespace uikit
