// Converts the stored text of a record to tokens (common/txr.h).
#pragma once

#include "common/record_text_iterator.h"
#include "common/txr.h"

namespace common {

class CReadSIF {
 public:
  // Passes all tokens in the record to `proc` until it returns 0. Tokens with text point into `text`. If the
  // text ends in the middle of a code, sends everything before this code and then throws `kDamagedText`.
  CReadSIF(TXRPROC proc, void* context, Bytes text);
  // Like the constructor above, but for text that is split into several buffers.
  CReadSIF(TXRPROC proc, void* context, std::span<const Bytes> buffers);

  bool WasStopped() const { return stopped_; }  // `proc` returned 0

 private:
  bool stopped_ = false;
};

}  // namespace common
