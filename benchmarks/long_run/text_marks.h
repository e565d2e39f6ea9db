// The marks in a text of records, also those in its notes, popups and bookmarks.
#pragma once

#include <algorithm>

#include "controls/document/text/record.h"
#include "plain_list.h"

namespace long_run {

struct TextMark {
  document::Position place;
  std::string name;
  bool isText = true;  // else it hangs on the text at its place
  bool isBookmark = false;

  bool operator==(const TextMark&) const = default;
};

inline std::vector<TextMark> MarksOf(const document::Fragment& records, tagTAV* infobase) {
  std::vector<TextMark> marks;
  for (uint32_t index = 0; index < records.size(); ++index) {
    const auto first = static_cast<ptrdiff_t>(marks.size());
    records[index].ForEachParagraph(0, records[index].Length(), [&](const document::Place& place) {
      const document::Paragraph& paragraph = *place.paragraph;
      const auto add = [&](uint32_t offset, std::string_view text, bool isText) {
        for (const auto& [start, name] : FindMarks(text))
          marks.push_back({{index, place.paragraph_start + offset + (isText ? start : 0)}, name, isText});
      };
      if (paragraph.note) add(0, paragraph.note->content, false);
      document::LinkPtr link;
      for (size_t run = 0; run < paragraph.runs.size(); ++run) {
        const document::LinkPtr& next = paragraph.runs[run].link;
        if (next && !SameLink(next, link)) add(paragraph.RunStart(run), next->content, false);
        link = next;
      }
      for (const document::Mark& mark : paragraph.marks) {
        char name[TAV_NAME_SIZE];
        if (mark.kind == document::Mark::Kind::kBookmark &&
            Tav_GetBookmarkNameA(infobase, &mark.id, name) == TAV_OK)
          add(mark.offset, name, false), marks.back().isBookmark = true;
      }
      add(0, paragraph.text, true);
      return true;
    });
    std::stable_sort(marks.begin() + first, marks.end(),
                     [](const TextMark& a, const TextMark& b) { return a.place < b.place; });
  }
  return marks;
}

}  // namespace long_run
