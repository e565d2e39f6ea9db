/*
 * Shows the table of contents as rows of headings and context words, and opens, closes and checks
 * its branches. The options determine the page description, and SkipEmptyLevels may then increase
 * the depth until the page has records. Open, Close and SetChecked change the page itself and mark
 * the rows as stale afterwards. For a row without a heading, Read depends on the row of a heading
 * above it to find the depth.
 */
#include "controls/rows/table_of_contents_rows.h"

#include <algorithm>
#include <utility>

#include "controls/errors/exceptions_and_error_codes.h"
#include "controls/errors/strings.enu.h"
#include "controls/rows/record_and_heading_lookup.h"

namespace controls {
namespace {

constexpr size_t kMaxLineLength = 512;
constexpr uint32_t kCurrentFormat = 1024;

}  // namespace

bool TableOfContentsRows::IsOfOlderFormat() const {
  return Page() && Tav_GetInfobaseVersion(Infobase()) < kCurrentFormat;
}

void TableOfContentsRows::OnBound() {
  if (IsOfOlderFormat()) options_.checkBoxes = false;
  SkipEmptyLevels();
}

// If a depth of 1 gives an empty page and there is a level below, a depth of 2 is tried, and so
// on. If the page is still empty at the lowest level, the original depth is restored.
void TableOfContentsRows::SkipEmptyLevels() {
  if (!Page() || !ShowsImmediately()) return;
  // If there are hits, an empty table of contents may only mean that none of the hits is below a heading. The
  // depth therefore stays the same.
  if (options_.onlyWithHits && GetPageCounts(Page()).hits > 0) return;
  const uint32_t wanted = options_.depth;
  const auto isEmpty = [&] { return GetPageCounts(Page()).view == 0; };
  const auto hasLevelBelow = [&] {
    tagTAVID level = {};
    return Tav_GetLevelByDepth(Infobase(), options_.depth + 1, &level) == 0 && !IsNone(level);
  };
  bool empty = isEmpty();
  while (empty && hasLevelBelow()) {
    ++options_.depth;
    UpdatePageDescription();
    empty = isEmpty();
  }
  if (options_.depth == wanted) return;
  if (empty) {
    options_.depth = wanted;
    UpdatePageDescription();
  } else {
    MarkStale();
  }
}

void TableOfContentsRows::SetOptions(const ContentsOptions& options) {
  // This test comes before any change, so a rejected call leaves the options as they were.
  if (options.checkBoxes && IsOfOlderFormat()) Fail(ZRCTRL_FAILED, msg::kTextIsReadOnly);
  ChangeSettings(&options_, options, Change::kRows);
  SkipEmptyLevels();
}

std::string TableOfContentsRows::Description() const {
  std::string text =
      common::FormatPrintf("[include:[%s,%u]", {options_.onlyWithHits ? "hittoc" : "toc", options_.depth});
  if (options_.arrows) text += "[branchinfo]";
  if (options_.hitCounts) text += "[hitcount]";
  if (options_.checkBoxes) text += "[toctag]";
  text += "[heading]]";
  if (options_.contextWords > 0) {
    text += common::FormatPrintf("[include:[hitrecords][kwik,%u][highlight]]", {options_.contextWords});
  }
  return text;
}

void TableOfContentsRows::Open(uint32_t record, bool allLevels) {
  if (!Page()) return;
  Check(Tav_AddChildren(Page(), record, allLevels));
  MarkStale();
}

void TableOfContentsRows::Close(uint32_t record) {
  if (!Page()) return;
  Check(Tav_RemoveChildren(Page(), record));
  MarkStale();
}

void TableOfContentsRows::ExpandToRecord(const tagTAVID& record) {
  if (!Page()) return;
  // The headings come from the top down, because opening one can bring the next one onto the page.
  // Each index is therefore looked up only after the branch above has been opened.
  for (const Heading& heading : GetHeadingsAbove(Page(), record)) {
    const std::optional<uint32_t> index = Page() ? FindRecordIndex(Page(), heading.record) : std::nullopt;
    if (index) Open(*index, false);
  }
}

void TableOfContentsRows::SetChecked(uint32_t record, bool isChecked) {
  if (!Page() || IsOfOlderFormat()) return;
  Check(Tav_TagChildren(Page(), record, isChecked));
  MarkStale();
}

// Returns the depth of the lowest heading that the page shows above a record, or 0 if there is none. Headings
// in collapsed branches don't count. If they contain hits, they are also on the page, but only the words
// around their hits are shown.
uint32_t TableOfContentsRows::FindVisibleHeadingDepth(const tagTAVID& record) {
  std::vector<Heading> above = GetHeadingsAbove(Page(), record);
  for (; !above.empty(); above.pop_back()) {
    // A record that is itself a heading must not ask for its own row while it is being read, or
    // Read and this function would call each other without end.
    const std::optional<uint32_t> index =
        above.back().record == record ? std::nullopt : FindRecordIndex(Page(), above.back().record);
    if (!index) continue;
    const ContentsOrHitLine line = GetRow(*index)->lines.front();
    if (!line.isContext) return line.depth;
  }
  return 0;
}

Row TableOfContentsRows::Read(uint32_t record) {
  Row row;
  tagTAVID level = {};
  const ContentsOrHitLine blank = {.isContext = true};
  ContentsOrHitLine line = blank;
  ReadRecord(Page(), record, [&](uint32_t token, uintptr_t a, uintptr_t b) {
    switch (token) {
      case TXR_RECORD_ID:
        row.id = GetTokenId(a);
        break;
      case TXR_LEVEL_ID:
        level = GetTokenId(a);
        break;
      case TXR_CUSTOM_HEADING:
        line.isContext = false;
        break;
      case TXR_SHORT_A:
        if (options_.arrows) line.branch = static_cast<int32_t>(a);
        break;
      case TXR_VALUE_B:
        if (options_.hitCounts) line.hitCount = static_cast<uint32_t>(a);
        break;
      case TXR_SHORT_B:
        line.checked = a ? CheckState::kYes : CheckState::kPartly;
        break;
      case TXR_MARK_A:
        // Context lines without text are dropped, but a heading is kept even if its text is empty.
        if (!line.isContext || !line.marked.text.empty()) row.lines.push_back(line);
        line = blank;
        break;
      default:
        line.marked.AddToken(token, a, b, kMaxLineLength);
    }
  });
  // The code below and FindVisibleHeadingDepth use the first line without testing whether there is
  // one.
  if (row.lines.empty()) row.lines.push_back(blank);
  // The heading moves to the front, where its depth is looked up, while the context lines keep
  // their order.
  std::ranges::stable_partition(row.lines, [](const ContentsOrHitLine& each) { return !each.isContext; });

  const uint32_t depth =
      row.lines.front().isContext ? FindVisibleHeadingDepth(row.id) : GetLevelDepth(Page(), level);
  // A heading of depth 2 keeps this depth, and its context lines get 3. If no heading is visible
  // above a row of context lines, they get 1.
  for (ContentsOrHitLine& each : row.lines) each.depth = depth + each.isContext;
  return row;
}

ContentsOrHitLine TableOfContentsRows::MakeTextLine(std::string text) const {
  ContentsOrHitLine line;
  line.marked.text = std::move(text);
  return line;
}

}  // namespace controls
