// Turns the stored text of one record back into record-content tokens.
#pragma once

#include "common/sif_iterator.h"
#include "common/txr.h"

namespace common {

class CReadSIF {
 public:
  // Sends every token of the record to `proc`, until it returns 0. Text comes as pointers into `text`.
  // Throws `kDamagedText` where the text ends inside a code; what stands before it has been sent.
  CReadSIF(TXRPROC proc, void* context, Bytes text);
  // The same for text that lies in several buffers.
  CReadSIF(TXRPROC proc, void* context, std::span<const Bytes> buffers);

  bool WasStopped() const { return stopped_; }  // `proc` returned 0

 private:
  bool stopped_ = false;
};

}  // namespace common
