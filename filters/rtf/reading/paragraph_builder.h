// Combines the content of the body, a note or a header: text and objects become paragraphs, and these become
// cells, rows and tables.
#pragma once

#include <functional>
#include <optional>

#include "filters/rtf/reading/parsed_paragraphs_and_tables.h"

namespace rtf::reading {

class ParagraphBuilder {
 public:
  // `take` receives each paragraph or table as soon as it is complete.
  explicit ParagraphBuilder(std::function<void(Block&&)> take) : onBlock_(std::move(take)) {}

  // `format` is the format of the paragraph, unless a paragraph mark with a different format follows.
  void Add(Item item, const ParagraphState& format);
  bool HasContent() const { return paragraph_.hasContent; }
  // Adds a combining accent to the last letter. If Windows-1252 doesn't contain this combination, the accent
  // is left out.
  void AddAccent(char32_t accent);
  // Marks the content of the current paragraph as the number or bullet of a list item. Removes it if it
  // consists only of white space.
  void EndListNumber();
  // Removes the text that follows a page number, such as " of ". Returns false if there is no page number
  // shortly before the current position. If a word for pages or a closing parenthesis follows, as in "2 of 7
  // pages" and "2 (7)", it is also removed at the end of the paragraph.
  bool RemoveTextAfterPageNumber();
  // Removes the text directly before the current position if it is a note mark, and returns it.
  std::optional<Item> TakeNoteMark();

  // `format` is the format at the mark that ends the paragraph or cell.
  void EndParagraph(const ParagraphState& format);
  void EndCell(ParagraphState format);
  // Ends the current paragraph if it has content, even though there is no paragraph mark.
  void EndUnmarkedParagraph();
  // Adds a page break to the current paragraph, and ends the paragraph. If the paragraph has no content yet,
  // the break becomes a separate block before the paragraph, so that the break belongs to the previous
  // record.
  void BreakPage(bool isInTable);
  void EndRow();
  void FinishStory();

  // Returns the definition that applies to all rows that end from now on.
  RowDefinition& CurrentRowDefinition() { return definition_; }
  void MarkNestedTable() { table_.hadNestedTable = true; }

 private:
  void StoreParagraph();
  void SendParagraph(Paragraph&& paragraph);
  void SendLastParagraph();
  void EndTable();

  std::function<void(Block&&)> onBlock_;
  // The previous paragraph. It is kept until the next one is known, because their borders and spacing may
  // depend on each other.
  std::optional<Paragraph> last_;
  Paragraph paragraph_;
  std::vector<Paragraph> cell_;
  std::vector<std::vector<Paragraph>> row_;
  RowDefinition definition_;
  Table table_;
  // The index of the item that follows a total number of pages, which was removed.
  std::optional<size_t> pageCountAt_;
  std::string textBeforePageCount_;  // the text that was removed together with this number
};

}  // namespace rtf::reading
