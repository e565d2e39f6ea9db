#include "controls/rows/checked_branches.h"

#include <algorithm>

#include "controls/errors/errors.h"
#include "controls/rows/contents_rows.h"
#include "controls/rows/manager_calls.h"

namespace controls {
namespace {

constexpr char kAllHeadings[] = "[include:[toc,65535][toctag]]";
constexpr char kCheckedRecords[] = "[include:[toctagged]]";

class OwnPage {
 public:
  OwnPage(tagTAVBINDER* binder, const char* description) { Check(Tav_AddPageA(binder, description, &page_)); }
  ~OwnPage() { Tav_RemovePage(page_); }
  OwnPage(const OwnPage&) = delete;
  OwnPage& operator=(const OwnPage&) = delete;

  operator tagTAVPAGE*() const { return page_; }

 private:
  tagTAVPAGE* page_ = nullptr;
};

struct CheckWalk {
  // Visits the headings from `index` to `end` that are directly below the same heading, whose own state is
  // `inherited`. Only the branches of partly checked headings need to be visited, because in all others every
  // record has the same state.
  void Siblings(uint32_t index, uint32_t end, bool inherited) {
    while (index < end) {
      tagTAVID id = {};
      CheckState branch = CheckState::kNo;
      ReadRecord(headings, index, [&](uint32_t token, uintptr_t a, uintptr_t) {
        if (token == TXR_RECORD_ID) id = GetTokenId(a);
        if (token == TXR_SHORT_B) branch = a ? CheckState::kYes : CheckState::kPartly;
      });
      uint32_t first = 0, count = 0;
      Check(Tav_GetPagePartitionRange(headings, &id, &first, &count));
      const uint32_t next = std::max(first + count, index + 1);

      const bool own =
          branch == CheckState::kYes || (branch == CheckState::kPartly && FindRecordIndex(checked, id));
      if (own != inherited) changes.push_back({id, own});
      if (branch == CheckState::kPartly) Siblings(index + 1, next, own);
      index = next;
    }
  }

  OwnPage headings, checked;
  std::vector<tagTOCCHECK> changes;
};

}  // namespace

std::vector<tagTOCCHECK> ReadChecks(tagTAVBINDER* binder) {
  CheckWalk walk{{binder, kAllHeadings}, {binder, kCheckedRecords}};
  if (GetPageCounts(walk.checked).view == 0) return {};
  // Text before the first heading doesn't belong to any branch. If this text is checked, the user has checked
  // the whole infobase.
  tagTAVID first = {};
  Check(Tav_GetRecordID(walk.checked, 0, &first));
  const bool all = GetHeadingsAbove(walk.checked, first).empty();
  if (all) walk.changes.push_back({{}, true});
  walk.Siblings(0, GetPageCounts(walk.headings).view, all);
  return std::move(walk.changes);
}

void ApplyChecks(tagTAVBINDER* binder, std::span<const tagTOCCHECK> changes) {
  const OwnPage headings(binder, kAllHeadings);
  Check(Tav_TagChildren(headings, ContentsRows::kAllBranches, false));
  for (const tagTOCCHECK& change : changes) {
    const std::optional<uint32_t> index =
        IsNone(change.heading) ? ContentsRows::kAllBranches : FindRecordIndex(headings, change.heading);
    if (index) Check(Tav_TagChildren(headings, *index, change.checked != 0));
  }
}

bool HasChecks(tagTAVBINDER* binder) {
  return GetPageCounts(OwnPage(binder, kCheckedRecords)).view > 0;
}

}  // namespace controls
