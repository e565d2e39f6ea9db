// Puts the body, a note or a header together: items into paragraphs, and those into cells, rows and tables.
#pragma once

#include <functional>
#include <optional>

#include "filters/rtf/reading/content.h"

namespace rtf::reading {

class Story {
 public:
  // `take` gets each block as soon as it is complete.
  explicit Story(std::function<void(Block&&)> take) : onBlock_(std::move(take)) {}

  // The state is the paragraph's when that gets no mark.
  void Add(Item item, const ParagraphState& state);
  bool HasContent() const { return paragraph_.hasContent; }
  // Takes the content of the open paragraph back when it is white space alone.
  void RemoveBlankContent();

  // These take the state at the mark.
  void EndParagraph(const ParagraphState& state);
  void EndCell(const ParagraphState& state);
  // Ends a paragraph that has content but no mark.
  void EndUnmarkedParagraph();
  void EndRow();
  void Finish();

  // It holds for every row that ends from now on.
  RowDefinition& CurrentRowDefinition() { return definition_; }
  void SetHasNestedTable() { table_.hadNestedTable = true; }

 private:
  void StoreParagraph();
  void SendParagraph(Paragraph&& paragraph);
  void SendLastParagraph();
  void EndTable();

  std::function<void(Block&&)> onBlock_;
  std::optional<Paragraph> last_;  // until it is known what follows
  Paragraph paragraph_;
  std::vector<Paragraph> cell_;
  std::vector<std::vector<Paragraph>> row_;
  RowDefinition definition_;
  Table table_;
};

}  // namespace rtf::reading
