// The one walk behind every list of names, words, values and headings.
#pragma once

#include <algorithm>
#include <cstdint>
#include <functional>
#include <source_location>
#include <string>
#include <string_view>
#include <utility>

#include "engine/srv.h"
#include "engine/text/language_binding.h"

namespace engine {

// What the caller of Srv_Iterate asks for.
struct ListRequest {
  std::string_view start;           // empty: from the end where the direction begins
  std::string_view pattern;         // empty: everything
  uint32_t entriesBeforeStart = 0;  // how many entries that stand before the start are delivered as well
  bool forward = true;
  SrvNameProc proc = nullptr;
  void* user = nullptr;
};

// The entries of one list in their order. It stands on one of them, or off one of its ends, from where a step
// back leads onto it again.
class OrderedList {
 public:
  virtual ~OrderedList() = default;
  virtual bool MoveOneEntry(bool forward) = 0;  // false: there is no further entry
  virtual std::string GetText() const = 0;
};

// A list whose entries are known by their numbers, from 0.
class NumberedList final : public OrderedList {
 public:
  using GetEntryText = std::function<std::string(uint32_t number)>;
  NumberedList(uint32_t count, uint32_t start, GetEntryText getText)
      : count_(count), at_(start), getText_(std::move(getText)) {}

  bool MoveOneEntry(bool forward) override {
    at_ = std::clamp<int64_t>(at_ + (forward ? 1 : -1), -1, count_);
    return at_ >= 0 && at_ < count_;
  }
  std::string GetText() const override { return getText_(static_cast<uint32_t>(at_)); }

 private:
  int64_t count_, at_;
  GetEntryText getText_;
};

// Delivers entries until the caller has enough. `list` stands on the start entry: the one that the start text
// names, or with `isFromEnd` the first in the direction of the request.
void DeliverEntries(OrderedList& list, const ListRequest& request, bool isFromEnd);

// Starts at the first entry that has the most characters in common with the start text, whatever their
// capitals, or from the end when none has any.
void DeliverFromClosestMatch(const LanguageInfo& language, uint32_t count,
                             const NumberedList::GetEntryText& getText, const ListRequest& request);

// A list without an entry to deliver: TAV_END_OF_DATA, msg::kEndOfData.
[[noreturn]] void ThrowEndOfData(std::source_location where = std::source_location::current());

}  // namespace engine
