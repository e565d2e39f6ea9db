// The one walk behind every list of names, words, values and headings.
#pragma once

#include <cstdint>
#include <source_location>
#include <string>
#include <string_view>

#include "engine/srv.h"

namespace engine {

// What the caller of Srv_Iterate asks for.
struct ListRequest {
  std::string_view start;    // empty: from the end where the direction begins
  std::string_view pattern;  // empty: everything
  uint32_t before = 0;       // how many entries that stand before the start are delivered as well
  bool forward = true;
  SrvNameProc proc = nullptr;
  void* user = nullptr;
};

// The entries of one list in their order. It stands on one of them, or off one of its ends, from where a step
// back leads onto it again.
class OrderedList {
 public:
  virtual ~OrderedList() = default;
  virtual bool Step(bool forward) = 0;  // false: there is no further entry
  virtual std::string GetText() const = 0;
};

// Delivers entries until the caller has enough. `list` stands on the start entry: the one that the start text
// names, or with `isFromEnd` the first in the direction of the request.
void Deliver(OrderedList& list, const ListRequest& request, bool isFromEnd);

// A list without an entry to deliver: code 2, message 1007.
[[noreturn]] void ThrowEndOfData(std::source_location where = std::source_location::current());

}  // namespace engine
