// Expands compressed text in chunks, so that neither the compressed nor the expanded text has to be in memory
// all at once.
#pragma once

#include <cstdint>
#include <optional>
#include <utility>
#include <vector>

#include "common/byte_reader_and_writer.h"

namespace storage {

// `Unpack` and `Finish` return the next part of the expanded text. The returned bytes are valid until either
// function is called again. Call `Finish` after the last chunk: it throws DamagedBytes if the end of the text
// is missing.
class ChunkedTextDecompressor {
 public:
  common::Bytes Unpack(common::Bytes chunk);
  common::Bytes Finish();

 private:
  common::Bytes Expand(bool isLastChunk);

  // `stored_` contains compressed bytes that haven't been expanded yet. `text_` contains the last part of the
  // expanded text, which copies can refer to.
  std::vector<uint8_t> stored_, text_;
  std::optional<std::pair<uint8_t, uint8_t>> header_;
  size_t bit_ = 0;  // position of the next token in `stored_`, in bits
  bool hasEnded_ = false;
};

}  // namespace storage
