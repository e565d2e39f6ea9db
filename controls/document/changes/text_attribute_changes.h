// Functions that change formats and other attributes of a record, but not its characters, paragraphs and
// cells.
#pragma once

#include <optional>

#include "controls/document/text/formatted_record_text.h"

namespace document {

// The characters [from, to) of a record. If `cells` is set, only the characters in these table cells.
struct Extent {
  uint32_t from = 0;
  uint32_t to = 0xFFFFFFFF;
  std::optional<CellRange> cells;
};

// Called for each paragraph that overlaps the extent. Returns the new paragraph, or the same pointer if
// nothing changes. `start` is the offset of the paragraph in the record.
using ParagraphChange = std::function<ParagraphPtr(const ParagraphPtr& paragraph, uint32_t start)>;
using RunChange = std::function<void(const Paragraph& paragraph, Run& run)>;

Record TransformParagraphs(const Record& record, const Extent& extent, const ParagraphChange& change);
// Calls `change` for each run in the extent. Runs that are only partly in the extent are split.
Record TransformRuns(const Record& record, const Extent& extent, const RunChange& change);
// Replaces the last mark of this kind directly before the character at `offset`. If there is none, adds the
// new mark. If `id` is empty, only removes the old one.
Record ReplaceMark(const Record& record, uint32_t offset, Mark::Kind markKind, const tagTAVID& id);

// Returns the format overrides of a piece of text after the user has changed some formats. `localFormat`
// contains the previous overrides, `request` the changed formats, and `inherited` the formats that apply
// without overrides. If a changed format equals the inherited one, its override is removed.
template <class Format>
Format ApplyFormatRequest(const Format& localFormat, const Format& request, const Format& inherited) {
  Format applied = MakeCanonical(localFormat, ~request.mask);
  OverlayFormat(applied, request, GetDifferingMembers(request, inherited));
  return applied;
}

// What a command changes, and therefore what undoing the command restores.
enum class ChangeScope { kRuns, kHeading, kMarks, kParagraphs, kTable, kLevel, kGroups };
// Restores the attributes within the extent and scope from `originalRecord`, which must have the same
// paragraphs and cells.
Record RestoreAttributes(const Record& record, const Record& originalRecord, const Extent& extent,
                         ChangeScope scope);

}  // namespace document
