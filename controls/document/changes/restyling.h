// Changes that leave every paragraph and cell in its place.
#pragma once

#include <optional>

#include "controls/document/text/record.h"

namespace document {

// The characters from `from` up to `to`; with `cells` only those in these cells.
struct Extent {
  uint32_t from = 0;
  uint32_t to = 0xFFFFFFFF;
  std::optional<CellRange> cells;
};

// Gets a paragraph that the extent touches, and its offset in the record. It may give back the same one.
using ParagraphChange = std::function<ParagraphPtr(const ParagraphPtr& paragraph, uint32_t start)>;
using RunChange = std::function<void(const Paragraph& paragraph, Run& run)>;

Record TransformParagraphs(const Record& record, const Extent& extent, const ParagraphChange& change);
// Runs are split at both ends of the extent.
Record TransformRuns(const Record& record, const Extent& extent, const RunChange& change);
// In the place of the last of its kind before the character. An ID of none only takes that away.
Record ReplaceMark(const Record& record, uint32_t offset, Mark::Kind kind, const tagTAVID& id);

// Own members with those of a request laid over them. One that is asked to be as it is inherited goes.
template <class Format>
Format ApplyFormatRequest(const Format& own, const Format& request, const Format& inherited) {
  Format applied = Canonical(own, ~request.mask);
  Overlay(applied, request, Differences(request, inherited));
  return applied;
}

// What a setter changes, and so what undoing it brings back.
enum class ChangeScope { kRuns, kHeading, kMarks, kParagraphs, kTable, kLevel, kGroups };
// `before` has the same paragraphs and cells.
Record RestoreAttributes(const Record& record, const Record& before, const Extent& extent, ChangeScope scope);

}  // namespace document
