#include "filters/word/model/document_text.h"

#include <algorithm>

#include "common/exception.h"

namespace word {
namespace {

constexpr size_t kPageSize = 512;

uint32_t GetEnd(const DocumentText::Piece& piece) {
  return piece.range.end;
}

std::string_view ModifiersAt(std::string_view page, size_t place, PageLayout::Count unit) {
  if (!place) return {};
  LittleEndianReader in(SliceAvailable(page, place));
  size_t count = in.ReadU8();
  if (!count && unit == PageLayout::kWordsAfterZero) count = in.ReadU8();
  return in.GetRemainingBytes().substr(0, unit == PageLayout::kBytes ? count : 2 * count);
}

// Returns the runs from all property pages. The ends of the runs are offsets in the stream, in strictly
// ascending order. Gaps between runs become runs without modifiers.
std::vector<Runs::Run> ReadPages(std::string_view stream, const std::vector<uint32_t>& pages,
                                 PageLayout layout) {
  std::vector<Runs::Run> runs{{}};
  for (const uint32_t number : pages) {
    const std::string_view whole = Slice(stream, uint64_t{number} * kPageSize, kPageSize);
    const std::string_view page = whole.substr(0, kPageSize - 1);
    const size_t count = static_cast<uint8_t>(whole.back());
    LittleEndianReader offsets(Slice(page, 0, 4 * (count + 1)));
    const std::string_view entries = Slice(page, 4 * (count + 1), count * layout.entrySize);
    if (const uint32_t start = offsets.ReadU32(); count && start > runs.back().end) runs.push_back({start});
    for (size_t i = 0; i < count; ++i) {
      const size_t place = 2 * static_cast<uint8_t>(entries[i * layout.entrySize]);
      if (const uint32_t end = offsets.ReadU32(); end > runs.back().end)
        runs.push_back({end, ModifiersAt(page, place, layout.count)});
    }
  }
  if (runs.back().end < UINT32_MAX) runs.push_back({UINT32_MAX});
  return runs;
}

}  // namespace

DocumentText::DocumentText(std::string_view stream, std::vector<Piece> pieces)
    : stream_(stream), pieces_(std::move(pieces)) {
  uint32_t end = 0;
  uint64_t bytes = 0;
  for (const auto& [range, offset, width] : pieces_) {
    if (range.begin != end || range.end < end) throw common::DamagedBytes();
    bytes += Slice(stream, offset, uint64_t{range.end - range.begin} * width).size();
    end = range.end;
  }
  // Reject pieces that share bytes, because they could turn a small file into a text of any length.
  if (bytes > stream.size()) throw common::DamagedBytes();
}

void DocumentText::SelectPieceAt(uint32_t position) const {
  const auto piece = std::ranges::upper_bound(pieces_, position, {}, GetEnd);
  if (piece == pieces_.end()) throw common::DamagedBytes();
  last_ = *piece;
}

Runs::Runs(std::string_view stream, const std::vector<uint32_t>& pages, PageLayout layout,
           const DocumentText& text) {
  const std::vector<Run> stored = ReadPages(stream, pages, layout);
  for (const auto& [range, offset, width] : text.Pieces()) {
    if (range.IsEmpty()) continue;
    auto run = std::ranges::upper_bound(stored, offset, {}, &Run::end);
    for (uint32_t reached = range.begin; reached < range.end && run != stored.end(); ++run) {
      const uint64_t characters = (uint64_t{run->end} - offset + width - 1) / width;
      const auto end = static_cast<uint32_t>(std::min<uint64_t>(range.begin + characters, range.end));
      if (end == reached) continue;
      runs_.push_back({end, run->modifiers});
      reached = end;
    }
  }
}

void Runs::MergeEqualRuns() {
  const auto areEqual = [](const Run& a, const Run& b) { return a.modifiers == b.modifiers; };
  runs_.erase(runs_.begin(), std::unique(runs_.rbegin(), runs_.rend(), areEqual).base());
}

bool Runs::MergeIntoParagraphs(const DocumentText& text, const PositionTable& sections) {
  const std::vector<DocumentText::Piece>& pieces = text.Pieces();
  const auto endsParagraph = [&](uint32_t end) {
    const char16_t mark = text[end - 1];
    if (mark != kPageBreak && mark != kColumnBreak)
      return mark == kParagraphMark || mark == kCellMark || mark == kLineFeed;
    // LibreOffice ends some paragraphs with a page or column break instead of a paragraph mark. Therefore, a
    // break at the end of a run ends the paragraph. The exception is a run that only ends at the break
    // because a piece of the text ends at the same position.
    return sections.Find(end) || !std::ranges::binary_search(pieces, end, {}, GetEnd);
  };
  const size_t joined =
      std::erase_if(runs_, [&](const Run& run) { return run.end < text.Size() && !endsParagraph(run.end); });
  return joined <= runs_.size() + pieces.size();
}

Runs::Run Runs::GetRunAt(uint32_t position) const {
  const auto run = std::ranges::upper_bound(runs_, position, {}, &Run::end);
  return run == runs_.end() ? Run{UINT32_MAX} : *run;
}

}  // namespace word
