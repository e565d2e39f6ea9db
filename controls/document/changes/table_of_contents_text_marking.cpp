/*
 * Converts between the heading flags of single runs and one continuous range of heading text.
 * GetHeadingText reduces the flags to a range, and WithHeading writes a range back by clearing the
 * flag before it, setting it inside and clearing it after it.
 */
#include "controls/document/changes/table_of_contents_text_marking.h"

#include "controls/document/changes/text_attribute_changes.h"

namespace document {
namespace {

bool HasHeading(const ParagraphPtr& paragraph) {
  return std::ranges::any_of(paragraph->runs, &Run::isHeading);
}

bool HasHeading(const Block& block) {
  if (!block.table) return HasHeading(block.paragraph);
  return std::ranges::any_of(block.table->Cells(), [](const Cell& cell) {
    return std::ranges::any_of(cell.paragraphs,
                               [](const ParagraphPtr& paragraph) { return HasHeading(paragraph); });
  });
}

void SetHeadingFlag(bool isHeading, Record& record, uint32_t from, uint32_t to) {
  // Looks for a run with the other value first, so that a range that is already right isn't
  // rebuilt.
  if (!record.ForEachRun(from, to,
                         [&](const TextLocation& location) { return location.run->isHeading == isHeading; }))
    record =
        TransformRuns(record, {from, to}, [&](const Paragraph&, Run& run) { run.isHeading = isHeading; });
}

}  // namespace

HeadingText GetHeadingText(const Record& record) {
  size_t block = 0;
  while (block < record.blocks.size() && !HasHeading(record.blocks[block])) ++block;
  const uint32_t end = record.Length() - 1;
  HeadingText heading;
  record.ForEachRun(record.blocks.GetStart(block), end, [&](const TextLocation& location) {
    // While `to` is 0, no marked run has been found and the search goes on. After that, the first
    // unmarked run stops it: marked runs [3, 5) and [5, 8) before an unmarked one give {3, 8}.
    if (!location.run->isHeading) return heading.to == 0;
    if (heading.to == 0) heading.from = location.offset;
    heading.to = std::min(location.RunEnd(), end);
    return true;
  });
  if (heading.to == 0 && !IsNone(record.level)) heading.to = record.Locate(0).ParagraphEnd() - 1;
  return heading;
}

Record WithHeading(Record record, HeadingText heading) {
  SetHeadingFlag(false, record, 0, heading.from);
  SetHeadingFlag(true, record, heading.from, heading.to);
  SetHeadingFlag(false, record, heading.to, record.Length());
  return record;
}

Record ExtendHeadingOver(Record record, uint32_t from, uint32_t to) {
  // Both neighbors must be marked, so text added at an edge of the heading keeps its own flags.
  if (from > 0 && record.Locate(from - 1).run->isHeading && record.Locate(to).run->isHeading)
    SetHeadingFlag(true, record, from, to);
  return record;
}

}  // namespace document
