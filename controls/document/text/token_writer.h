// From text to tokens.
#pragma once

#include <concepts>
#include <optional>

#include "controls/document/text/record.h"
#include "controls/document/text/tokens.h"

namespace document {

// Where tokens go. Once the procedure has refused one it hears no more.
class TokenSink {
 public:
  TokenSink(TXRPROC proc, void* user) : proc_(proc), user_(user) {}
  // `take` gets the token and its two words, and answers whether to go on. It must outlive the sink.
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

// A whole record in the stored order, without a break behind it. A heading that reaches the end stays open.
void WriteStored(const Record& record, TokenSink& sink);

// The characters from `from` up to `to` in the order of a range, without kTokenEnd. A table that the range
// holds only in part goes as paragraphs; of its cells outside the columns of `only` just the end is sent.
void WriteRange(const Record& record, uint32_t from, uint32_t to, TokenSink& sink,
                const std::optional<CellRange>& onlyCells = std::nullopt);

}  // namespace document
