// Limits how many bytes an import processes. A small malicious file can refer to the same data thousands of
// times, so importing it could take hours.
#pragma once

#include <cstdint>

namespace flt {

class ImportSizeLimit {
 public:
  explicit ImportSizeLimit(uint64_t maxBytes) : maxBytes_(maxBytes) {}

  // Call this before processing the bytes. If it returns false, don't process them.
  bool Count(uint64_t bytes) {
    processedBytes_ += bytes;
    return !IsExceeded();
  }
  bool IsExceeded() const { return processedBytes_ > maxBytes_; }

 private:
  uint64_t maxBytes_, processedBytes_ = 0;
};

}  // namespace flt
