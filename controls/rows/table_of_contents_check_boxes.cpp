#include "controls/rows/table_of_contents_check_boxes.h"

#include <algorithm>

#include "controls/errors/exceptions_and_error_codes.h"
#include "controls/rows/record_and_heading_lookup.h"
#include "controls/rows/table_of_contents_rows.h"

namespace controls {
namespace {

constexpr char kAllHeadings[] = "[include:[toc,65535][toctag]]";
constexpr char kCheckedRecords[] = "[include:[toctagged]]";

class TemporaryPage {
 public:
  TemporaryPage(tagTAVBINDER* binder, const char* description) {
    Check(Tav_AddPageA(binder, description, &page_));
  }
  ~TemporaryPage() { Tav_RemovePage(page_); }
  TemporaryPage(const TemporaryPage&) = delete;
  TemporaryPage& operator=(const TemporaryPage&) = delete;

  operator tagTAVPAGE*() const { return page_; }

 private:
  tagTAVPAGE* page_ = nullptr;
};

struct CheckReader {
  // Visits the highest headings in the range from `index` to `end`, and stores those whose check box differs
  // from `inherited`, the state of the heading above them. If the branch of a visited heading is partly
  // checked, continues with the headings below it. In all other branches, the headings have the same state as
  // the visited one.
  void VisitSiblings(uint32_t index, uint32_t end, bool inherited) {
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

      const bool isChecked =
          branch == CheckState::kYes || (branch == CheckState::kPartly && FindRecordIndex(checked, id));
      if (isChecked != inherited) changes.push_back({id, isChecked});
      if (branch == CheckState::kPartly) VisitSiblings(index + 1, next, isChecked);
      index = next;
    }
  }

  TemporaryPage headings, checked;
  std::vector<tagTOCCHECK> changes;
};

}  // namespace

std::vector<tagTOCCHECK> ReadChecks(tagTAVBINDER* binder) {
  CheckReader reader{{binder, kAllHeadings}, {binder, kCheckedRecords}};
  if (GetPageCounts(reader.checked).view == 0) return {};
  // Text before the first heading doesn't belong to any branch. If this text is checked, the user has checked
  // the whole infobase.
  tagTAVID first = {};
  Check(Tav_GetRecordID(reader.checked, 0, &first));
  const bool all = GetHeadingsAbove(reader.checked, first).empty();
  if (all) reader.changes.push_back({{}, true});
  reader.VisitSiblings(0, GetPageCounts(reader.headings).view, all);
  return std::move(reader.changes);
}

void ApplyChecks(tagTAVBINDER* binder, std::span<const tagTOCCHECK> changes) {
  const TemporaryPage headings(binder, kAllHeadings);
  Check(Tav_TagChildren(headings, TableOfContentsRows::kAllBranches, false));
  for (const tagTOCCHECK& change : changes) {
    const std::optional<uint32_t> index = IsNone(change.heading) ? TableOfContentsRows::kAllBranches
                                                                 : FindRecordIndex(headings, change.heading);
    if (index) Check(Tav_TagChildren(headings, *index, change.checked != 0));
  }
}

bool HasChecks(tagTAVBINDER* binder) {
  return GetPageCounts(TemporaryPage(binder, kCheckedRecords)).view > 0;
}

}  // namespace controls
