// Finds the marks in records, including their notes, popups and bookmarks. A mark is a unique word that
// identifies a piece of text that a simulated user has typed.
#pragma once

#include <algorithm>

#include "controls/document/text/formatted_record_text.h"
#include "journal_checker.h"

namespace long_run {

struct TextMark {
  document::Position position;
  std::string name;
  enum class Kind { kNote, kPopup, kBookmark, kText } kind = Kind::kText;

  bool IsText() const { return kind == Kind::kText; }
  bool operator==(const TextMark&) const = default;
};

inline std::vector<TextMark> FindTextMarks(const document::Fragment& records, tagTAV* infobase) {
  std::vector<TextMark> marks;
  for (uint32_t index = 0; index < records.size(); ++index) {
    const auto first = static_cast<ptrdiff_t>(marks.size());
    document::LinkPtr link;  // the last link found; it can continue in the next paragraph
    records[index].ForEachParagraph(0, records[index].Length(), [&](const document::TextLocation& place) {
      const document::Paragraph& paragraph = *place.paragraph;
      using enum TextMark::Kind;
      const auto add = [&](uint32_t offset, std::string_view text, TextMark::Kind kind) {
        for (const auto& [start, name] : FindMarks(text)) {
          const uint32_t at = kind == kText ? start : offset;
          marks.push_back({{index, place.paragraphStart + at}, name, kind});
        }
      };
      if (paragraph.note) add(0, paragraph.note->content, kNote);
      for (size_t run = 0; run < paragraph.runs.size(); ++run) {
        const document::LinkPtr& next = paragraph.runs[run].link;
        if (next && !IsSameLink(next, link)) add(paragraph.RunStart(run), next->content, kPopup);
        link = next;
      }
      for (const document::Mark& mark : paragraph.marks) {
        char name[TAV_NAME_SIZE];
        if (mark.kind == document::Mark::Kind::kBookmark &&
            Tav_GetBookmarkNameA(infobase, &mark.id, name) == TAV_OK)
          add(mark.offset, name, kBookmark);
      }
      add(0, paragraph.text, kText);
      return true;
    });
    std::stable_sort(marks.begin() + first, marks.end(),
                     [](const TextMark& a, const TextMark& b) { return a.position < b.position; });
  }
  return marks;
}

}  // namespace long_run
