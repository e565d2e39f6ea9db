// Passes tokens to a callback function, until this function returns 0.
#pragma once

#include <concepts>

#include "common/txr.h"

namespace document {

class TokenSink {
 public:
  TokenSink(TXRPROC proc, void* user) : proc_(proc), user_(user) {}
  // `receiver` gets each token with its two parameters, and returns whether to continue. It must outlive the
  // sink.
  template <std::invocable<uint32_t, uintptr_t, uintptr_t> Take>
  explicit TokenSink(Take& receiver)
      : proc_([](void* user, uint32_t token, uintptr_t a, uintptr_t b) -> int {
          return (*static_cast<Take*>(user))(token, a, b);
        }),
        user_(&receiver) {}

  void Send(uint32_t token, uintptr_t a = 0, uintptr_t b = 0) {
    if (!refused_) refused_ = proc_(user_, token, a, b) == 0;
  }
  bool IsRefused() const { return refused_; }

 private:
  TXRPROC proc_;
  void* user_;
  bool refused_ = false;
};

}  // namespace document
