// Converts text to tokens.
#pragma once

#include <concepts>
#include <optional>

#include "controls/document/text/formatted_record_text.h"
#include "controls/document/text/token_definitions.h"

namespace document {

// Passes tokens to a callback function, until this function returns 0.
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

// Writes a whole record in the order `TokenOrder::kStored`, without the token TXR_RECORD_BREAK at the end. If
// the heading text extends to the end of the record, there is no token that ends it.
void WriteStoredTokens(const Record& record, TokenSink& sink);

// Writes the characters [from, to) of a record in the order `TokenOrder::kRange`, without the token kTokenEnd
// at the end. If the range contains only a part of a table, the text in its cells is written as paragraphs.
// If `onlyCells` is given, cells outside its columns are written without their text: only the end of each
// cell is written.
void WriteTokenRange(const Record& record, uint32_t from, uint32_t to, TokenSink& sink,
                     const std::optional<CellRange>& onlyCells = std::nullopt);

}  // namespace document
