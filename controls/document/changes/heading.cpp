/*
 * Finds the characters that count as a record's heading and rewrites the heading marks on its
 * runs. Changes go through MarkAs, which rewrites a stretch only when a run in it differs, so a
 * record whose marks are already right keeps its text as it is. Both setters take the record by
 * value and return the changed one.
 */
#include "controls/document/changes/heading.h"

#include "controls/document/changes/restyling.h"

namespace document {
namespace {

bool HasHeading(const ParagraphPtr& paragraph) {
  return std::ranges::any_of(paragraph->runs, &Run::is_heading);
}

bool HasHeading(const Block& block) {
  if (!block.table) return HasHeading(block.paragraph);
  return std::ranges::any_of(block.table->Cells(), [](const Cell& cell) {
    return std::ranges::any_of(cell.paragraphs, [](const ParagraphPtr& own) { return HasHeading(own); });
  });
}

void MarkAs(bool is_heading, Record& record, uint32_t from, uint32_t to) {
  if (!record.ForEachRun(from, to, [&](const Place& place) { return place.run->is_heading == is_heading; }))
    record = WithRuns(record, {from, to}, [&](const Paragraph&, Run& run) { run.is_heading = is_heading; });
}

}  // namespace

HeadingText HeadingOf(const Record& record) {
  size_t block = 0;
  while (block < record.blocks.size() && !HasHeading(record.blocks[block])) ++block;
  const uint32_t end = record.Length() - 1;
  HeadingText heading;
  record.ForEachRun(record.blocks.StartOf(block), end, [&](const Place& place) {
    // Runs before the first marked one are skipped. The first unmarked run after it stops the
    // walk, so later stretches are ignored.
    if (!place.run->is_heading) return heading.to == 0;
    if (heading.to == 0) heading.from = place.offset;
    heading.to = std::min(place.RunEnd(), end);
    return true;
  });
  // A first paragraph of 6 characters, counting its end mark, gives 0 to 5.
  if (heading.to == 0 && !IsNone(record.level)) heading.to = record.Locate(0).ParagraphEnd() - 1;
  return heading;
}

Record WithHeading(Record record, HeadingText heading) {
  MarkAs(false, record, 0, heading.from);
  MarkAs(true, record, heading.from, heading.to);
  MarkAs(false, record, heading.to, record.Length());
  return record;
}

Record WithHeadingWhole(Record record, uint32_t from, uint32_t to) {
  if (from > 0 && record.Locate(from - 1).run->is_heading && record.Locate(to).run->is_heading)
    MarkAs(true, record, from, to);
  return record;
}

}  // namespace document
