// Saves and restores which headings in the table of contents are expanded and which are checked. The page is
// never changed while it is being read: the functions first collect the headings, and then change the page.
#include <bit>
#include <cstdlib>
#include <set>
#include <span>

#include "controls/navigation/contents_window.h"
#include "controls/rows/record_and_heading_lookup.h"
#include "controls/rows/table_of_contents_check_boxes.h"

namespace controls {
namespace {

constexpr uint32_t kAllLevels = 65535;

// Appends an ID to a list that must be released with `free`. The capacity of the list is its length, rounded
// up to a power of two.
void Append(tagTAVID** list, uint32_t* count, const tagTAVID& id) {
  if (*count == 0 || std::has_single_bit(*count)) {
    void* grown = realloc(*list, std::max<size_t>(size_t{*count} * 2, 1) * sizeof id);
    if (!grown) throw std::bad_alloc();
    *list = static_cast<tagTAVID*>(grown);
  }
  (*list)[(*count)++] = id;
}

// Processes one token (a TXR_ constant with its data) that is returned when the page is read, and collects
// the properties of the current heading in `info.reading`. Calls `handleHeading` when the text of a heading
// begins, because all its properties are known by then. Returns false to stop reading if `handleHeading` has
// failed.
template <class Take>
int ProcessToken(void* context, uint32_t token, uintptr_t a, Take handleHeading) {
  tagTocInfo& info = *static_cast<tagTocInfo*>(context);
  auto& reading = info.reading;
  if (token == TXR_RECORD_ID) {
    reading.record = GetTokenId(a);
    reading.branch = CONTENTS_COLLAPSED;  // default if the page doesn't report the state of the branch
    reading.checked = reading.partly = false;
  }
  if (token == TXR_LEVEL_ID) reading.depth = GetLevelDepth(info.page, GetTokenId(a));
  if (token == TXR_SHORT_A) reading.branch = static_cast<int32_t>(a);
  if (token == TXR_SHORT_B) (a ? reading.checked : reading.partly) = true;
  if (token != TXR_CUSTOM_HEADING || !a) return true;
  reading.failed = Guarded([&] { handleHeading(info); }) != ZRCTRL_OK;
  reading.previous = reading.record;
  reading.previousDepth = reading.depth;
  return !reading.failed;
}

void AppendFound(tagTocInfo& info) {
  Append(&info.found, &info.foundCount, info.reading.record);
}

void ReadPage(tagTocInfo* info, TXRPROC proc) {
  info->reading = {};
  const uint32_t count = GetPageCounts(info->page).view;
  if (count > 0) Check(Tav_ReadPageRecordsA(info->page, 0, count, proc, info));
  CheckLibraryCode(info->reading.failed ? ZRCTRL_FAILED : ZRCTRL_OK);
}

// Reads the page with `proc`, one of the TXRPROC functions below, and returns the headings that `proc`
// collects. The lists in `info` don't change, because a separate tagTocInfo is used.
std::vector<tagTAVID> Collect(const tagTocInfo* info, TXRPROC proc) {
  tagTocInfo collected = {.page = info->page};
  const int32_t code = Guarded([&] { ReadPage(&collected, proc); });
  const std::unique_ptr<tagTAVID, void (*)(void*)> list(
      collected.found ? collected.found : collected.expanded, free);
  CheckLibraryCode(code);
  return {list.get(), list.get() + collected.foundCount + collected.expandedCount};
}

// Calls `work` with the contents window of `info`, and updates the window afterward. Returns 1 if everything
// succeeded.
template <class Work>
int32_t ChangeTree(tagTocInfo* info, Work work) {
  return ZRCTRL_OK == CallControl<ContentsWindow>(info->contents, [&](ContentsWindow& window) {
           if (!info->page || info->page != window.GetBinderPage()) return int32_t{ZRCTRL_NO_DATA};
           const int32_t code = Guarded([&] { work(window); });
           window.Refresh();
           return code;
         });
}

template <class Change>
void ForEachShown(const tagTocInfo* info, std::span<const tagTAVID> headings, Change change) {
  for (size_t i = headings.size(); i-- > 0;) {
    if (const std::optional<uint32_t> index = FindRecordIndex(info->page, headings[i])) change(*index);
  }
}

void StoreChanges(tagTocInfo* info, const std::vector<tagTOCCHECK>& changes) {
  const size_t before = info->checkedCount * sizeof(tagTAVID);
  void* grown = realloc(info->checked, before + (changes.size() + 1) * sizeof(tagTOCCHECK));
  if (!grown) throw std::bad_alloc();
  info->checked = static_cast<tagTAVID*>(grown);
  auto* kept = reinterpret_cast<tagTOCCHECK*>(info->checked + info->checkedCount);
  std::ranges::copy(changes, kept);
  info->changes = kept;
  info->changeCount = static_cast<uint32_t>(changes.size());
}

}  // namespace
}  // namespace controls

using namespace controls;

int TxrProcStoreAllExpandedNodes(void* context, uint32_t token, uintptr_t a, uintptr_t) {
  return ProcessToken(context, token, a, [](tagTocInfo& info) {
    // A heading is expanded if the next one has a deeper level.
    if (info.reading.previousDepth == 0 || info.reading.depth <= info.reading.previousDepth) return;
    Append(&info.expanded, &info.expandedCount, info.reading.previous);
  });
}

int TxrProcStoreAllCheckedNodes(void* context, uint32_t token, uintptr_t a, uintptr_t) {
  return ProcessToken(context, token, a, [](tagTocInfo& info) {
    if (info.reading.checked) Append(&info.checked, &info.checkedCount, info.reading.record);
  });
}

int TxrProcExpandAllCheckedNodes(void* context, uint32_t token, uintptr_t a, uintptr_t) {
  return ProcessToken(context, token, a, [](tagTocInfo& info) {
    if (info.reading.partly && info.reading.branch == CONTENTS_COLLAPSED) AppendFound(info);
  });
}

int TxrProcStoreCurrentNodes(void* context, uint32_t token, uintptr_t a, uintptr_t) {
  return ProcessToken(context, token, a, AppendFound);
}

int StoreAllTopLevelRecords(void* context, uint32_t token, uintptr_t a, uintptr_t) {
  return ProcessToken(context, token, a, [](tagTocInfo& info) {
    if (info.reading.depth == 1) AppendFound(info);
  });
}

int32_t Contents_StoreAllExpandedNodes(tagTocInfo* info) {
  info->expandedCount = 0;
  return Guarded([&] { ReadPage(info, TxrProcStoreAllExpandedNodes); }) == ZRCTRL_OK;
}

int32_t Contents_StoreAllCheckedNodes(tagTocInfo* info) {
  info->checkedCount = info->changeCount = 0;
  info->changes = nullptr;
  return Guarded([&] { ReadPage(info, TxrProcStoreAllCheckedNodes); }) == ZRCTRL_OK;
}

int32_t Contents_ExpandAllCheckedNodes(tagTocInfo* info) {
  return ChangeTree(info, [&](ContentsWindow& window) {
    for (uint32_t before = 0, now; (now = GetPageCounts(info->page).view) != before; before = now) {
      ForEachShown(info, Collect(info, TxrProcExpandAllCheckedNodes),
                   [&](uint32_t index) { window.Tree().Open(index, false); });
    }
  });
}

int32_t Contents_TagCurrentBranches(tagTocInfo* info, int32_t tag) {
  info->tag = tag;
  ChangeTree(info, [&](ContentsWindow& window) {
    ForEachShown(info, Collect(info, TxrProcStoreCurrentNodes),
                 [&](uint32_t index) { window.Tree().SetChecked(index, tag); });
  });
  return 0;
}

int32_t Contents_TagFromTocInfo(tagTocInfo* info) {
  return ChangeTree(info, [&](ContentsWindow& window) {
    window.SetHeadingDepth(kAllLevels);
    ForEachShown(info, {info->checked, info->checkedCount},
                 [&](uint32_t index) { window.Tree().SetChecked(index, true); });
  });
}

int32_t Contents_ExpandFromTocInfo(tagTocInfo* info) {
  return ChangeTree(info, [&](ContentsWindow& window) {
    const std::span wanted(info->expanded, info->expandedCount);
    const std::set<tagTAVID> wantedSet(wanted.begin(), wanted.end());
    const std::vector<tagTAVID> open = Collect(info, TxrProcStoreAllExpandedNodes);
    const std::set<tagTAVID> openSet(open.begin(), open.end());
    // Expanding a heading adds the headings below it to the page, and collapsing it removes them. Both loops
    // therefore run from top to bottom, so that a heading is processed before those below it.
    for (const tagTAVID& heading : open) {
      if (wantedSet.contains(heading)) continue;
      if (const auto index = FindRecordIndex(info->page, heading)) window.Tree().Close(*index);
    }
    for (const tagTAVID& heading : wanted) {
      if (openSet.contains(heading)) continue;
      if (const auto index = FindRecordIndex(info->page, heading)) window.Tree().Open(*index, false);
    }
  });
}

int32_t Contents_SaveCheckBoxes(tagTocInfo* info) {
  return Guarded([&] { StoreChanges(info, ReadChecks(Tav_GetPageBinder(info->page))); }) == ZRCTRL_OK;
}

int32_t Contents_RestoreCheckBoxes(tagTocInfo* info) {
  return ChangeTree(info, [&](ContentsWindow&) {
    ApplyChecks(Tav_GetPageBinder(info->page), {info->changes, info->changeCount});
  });
}

int32_t Contents_SaveToc(tagTocInfo* info) {
  info->currentRecord = Contents_GetCurrentRecord(info->contents);
  info->headingDepth = Contents_GetHeadingDepth(info->contents);
  return Contents_StoreAllExpandedNodes(info) && Contents_ExpandAllCheckedNodes(info) &&
         Contents_StoreAllCheckedNodes(info) && Contents_SaveCheckBoxes(info);
}

int32_t Contents_RestoreToc(tagTocInfo* info) {
  const int32_t restored = ChangeTree(info, [&](ContentsWindow& window) {
    Check(Tav_ChangePageA(info->page, info->description));
    window.Tree().SetKnownDepth(info->headingDepth);
    ApplyChecks(Tav_GetPageBinder(info->page), {info->changes, info->changeCount});
  });
  if (!restored || !Contents_ExpandFromTocInfo(info)) return false;
  Contents_SetCurrentRecord(info->contents, info->currentRecord);
  return true;
}
