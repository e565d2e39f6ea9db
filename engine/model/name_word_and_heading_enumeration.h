// Passes the entries of a list to the client. All lists of names, words, values and headings use this code.
#pragma once

#include <algorithm>
#include <cstdint>
#include <functional>
#include <source_location>
#include <string>
#include <string_view>
#include <utility>

#include "engine/engine_interface.h"
#include "engine/text/language_specific_parsing_and_sorting.h"

namespace engine {

// The parameters that a client has passed to Srv_Iterate.
struct ListRequest {
  // The text at which the list starts. If this is empty, the list starts at its beginning, or at its end if
  // `forward` is false.
  std::string_view start;
  std::string_view pattern;         // if this is empty, all entries match
  uint32_t entriesBeforeStart = 0;  // number of entries before `start` that are listed, too
  bool forward = true;
  SrvNameProc proc = nullptr;
  void* user = nullptr;
};

// An ordered list with a current entry. It is also possible to step past the last entry, or before the first
// one. The next step in the opposite direction then returns to that entry.
class OrderedList {
 public:
  virtual ~OrderedList() = default;
  virtual bool MoveOneEntry(bool isForward) = 0;  // returns false if there is no further entry
  virtual std::string GetText() const = 0;
};

// A list whose entries are identified by numbers, starting with 0.
class NumberedList final : public OrderedList {
 public:
  using GetEntryText = std::function<std::string(uint32_t number)>;
  NumberedList(uint32_t count, uint32_t firstEntry, GetEntryText getText)
      : count_(count), at_(firstEntry), getText_(std::move(getText)) {}

  bool MoveOneEntry(bool forward) override {
    at_ = std::clamp<int64_t>(at_ + (forward ? 1 : -1), -1, count_);
    return at_ >= 0 && at_ < count_;
  }
  std::string GetText() const override { return getText_(static_cast<uint32_t>(at_)); }

 private:
  int64_t count_, at_;
  GetEntryText getText_;
};

// Passes entries to the client until the client's callback returns 0. Starts at the current entry of `list`,
// but first passes the requested number of entries before it. If `isFromEnd` is true, there are none, because
// the current entry is the first one in the list or, if `request.forward` is false, the last one.
void DeliverEntries(OrderedList& list, const ListRequest& request, bool isFromEnd);

// Passes entries to the client, starting with the one that has the longest common beginning with the start
// text, ignoring case. If there are several such entries, starts with the first one. If no entry begins with
// the same character, starts at the beginning of the list, or at its end if `request.forward` is false.
void DeliverFromClosestMatch(const LanguageInfo& language, uint32_t entryCount,
                             const NumberedList::GetEntryText& getText, const ListRequest& request);

// Throws TAV_END_OF_DATA with msg::kEndOfData, because the list contains no entry for the client.
[[noreturn]] void ThrowEndOfData(std::source_location where = std::source_location::current());

}  // namespace engine
