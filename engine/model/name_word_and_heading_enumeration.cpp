/*
 * Walks a list from a start entry to its end, or until the caller's function returns 0, and marks
 * the start and both ends with flags. DeliverFromClosestMatch picks the start entry by comparing
 * beginnings and hands a numbered list to DeliverEntries, which works only with steps and texts.
 */
#include "engine/model/name_word_and_heading_enumeration.h"

#include "common/exception.h"
#include "language/enu/strings.h"

namespace engine {

void ThrowEndOfData(std::source_location where) {
  common::CException::Throw(TAV_END_OF_DATA, msg::kEndOfData, {}, where);
}

void DeliverEntries(OrderedList& list, const ListRequest& request, bool isFromEnd) {
  const uint32_t startOfList = request.forward ? SRV_NAME_FIRST : SRV_NAME_LAST;
  const uint32_t endOfList = request.forward ? SRV_NAME_LAST : SRV_NAME_FIRST;

  uint32_t entriesBefore = 0;  // entries to deliver before the start entry
  bool isAtEdge = isFromEnd;
  if (!isFromEnd) {
    // Goes one step further back than asked, to learn whether the list begins there. For one entry
    // before, two steps back and one forward leave a count of 1. A failed step isn't counted, and
    // the step forward then returns to the first entry.
    while (!isAtEdge && entriesBefore <= request.entriesBeforeStart) {
      if (list.MoveOneEntry(!request.forward))
        ++entriesBefore;
      else
        isAtEdge = true;
    }
    list.MoveOneEntry(request.forward);
    if (!isAtEdge) --entriesBefore;
  }

  uint32_t flags = isAtEdge ? startOfList : 0;
  for (bool hasMore = true; hasMore; flags = 0) {
    const std::string text = list.GetText();
    // Moves on before delivering, because only a failed step shows that this entry is the last.
    hasMore = list.MoveOneEntry(request.forward);
    if (!hasMore) flags |= endOfList;
    if (entriesBefore == 0) flags |= SRV_NAME_AT_START;
    if (request.proc(request.user, flags, text.c_str()) == 0) return;
    --entriesBefore;  // wraps around after the start entry, so that only this entry gets SRV_NAME_AT_START
  }
}

void DeliverFromClosestMatch(const LanguageInfo& language, uint32_t entryCount,
                             const NumberedList::GetEntryText& getText, const ListRequest& request) {
  // An empty list must stop here, or entryCount - 1 would wrap around.
  if (entryCount == 0) ThrowEndOfData();
  const auto isSame = [&language](char a, char b) {
    return language.NL_ToLower(static_cast<uint8_t>(a)) == language.NL_ToLower(static_cast<uint8_t>(b));
  };
  const std::string_view start = request.start;
  uint32_t bestEntry = request.forward ? 0 : entryCount - 1;
  size_t longest = 0;
  for (uint32_t i = 0; i < entryCount && longest < start.size(); ++i) {
    const std::string text = getText(i);
    const auto end = std::mismatch(start.begin(), start.end(), text.begin(), text.end(), isSame).first;
    const auto common = static_cast<size_t>(end - start.begin());
    // Equal lengths keep the earlier entry.
    if (common <= longest) continue;
    longest = common;
    bestEntry = i;
  }
  NumberedList list(entryCount, bestEntry, getText);
  DeliverEntries(list, request, longest == 0);
}

}  // namespace engine
