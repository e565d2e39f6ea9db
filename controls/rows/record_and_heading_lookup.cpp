/*
 * Wraps calls to the manager and returns their results as C++ values. `ReadRecord` and
 * `GetHeadingsAbove` send a callback through the C interface in a `Relay`: its address travels as
 * the user pointer, `Call` finds it again, and `Finish` throws what went wrong once the manager
 * has returned. `FindRecordIndex` and `GetLevelDepth` answer a failure with a value instead.
 */
#include "controls/rows/record_and_heading_lookup.h"

#include <exception>

#include "controls/errors/exceptions_and_error_codes.h"

namespace controls {
namespace {

// Catches the exceptions of a callback, and throws them again after the manager's function has returned. They
// must not pass through the manager, which has a C interface.
template <class... Arguments>
struct Relay {
  static int32_t Call(void* user, Arguments... arguments) {
    auto& relay = *static_cast<Relay*>(user);
    try {
      relay.callback(arguments...);
    } catch (...) {
      relay.failure = std::current_exception();
    }
    // This is 1 until a callback throws, and 0 from then on.
    return !relay.failure;
  }
  void Finish(int32_t code) const {
    // The callback's exception comes first; otherwise `Check` could replace it with a less exact
    // one.
    if (failure) std::rethrow_exception(failure);
    Check(code);
  }

  std::function<void(Arguments...)> callback;
  std::exception_ptr failure;
};

}  // namespace

tagTAVCOUNT GetPageCounts(tagTAVPAGE* page) {
  tagTAVCOUNT count;
  TAV_INIT(count);
  Check(Tav_GetCount(page, &count));
  return count;
}

std::string GetPageDescription(tagTAVPAGE* page) {
  // The first call asks for the length. A description of 5 characters gets 6 bytes, and `pop_back`
  // removes the terminating null again.
  std::string description(Tav_GetPageDescriptionA(page, nullptr, 0) + 1, '\0');
  Tav_GetPageDescriptionA(page, description.data(), static_cast<uint32_t>(description.size()));
  description.pop_back();
  return description;
}

void ReadRecord(tagTAVPAGE* page, uint32_t index, const TokenSink& sink) {
  Relay<uint32_t, uintptr_t, uintptr_t> relay{sink};
  relay.Finish(Tav_ReadPageRecordsA(page, index, 1, relay.Call, &relay));
}

std::optional<uint32_t> FindRecordIndex(tagTAVPAGE* page, const tagTAVID& record) {
  uint32_t index = 0;
  int32_t flag = 0;
  // If the flag is set, the index belongs to another record.
  if (Tav_FindRecordByID(page, &record, &index, &flag) != TAV_OK || flag != 0) return std::nullopt;
  return index;
}

uint32_t GetLevelDepth(tagTAVPAGE* page, const tagTAVID& level) {
  uint32_t depth = 0;
  return Tav_GetLevelDepth(Tav_GetBinderPageTav(page), &level, &depth) == TAV_OK && depth > 0 ? depth : 1;
}

std::vector<Heading> GetHeadingsAbove(tagTAVPAGE* page, const tagTAVID& record) {
  std::vector<Heading> headings;
  Relay<const tagTAVID*, const tagTAVID*, const char*, uint32_t> relay{
      [&](const tagTAVID* level, const tagTAVID* id, const char* text, uint32_t length) {
        headings.push_back({*level, *id, std::string(text, length)});
      }};
  relay.Finish(Tav_EnumParentsA(page, &record, relay.Call, &relay));
  return headings;
}

}  // namespace controls
