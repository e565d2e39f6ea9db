// Converts one story of a document to codes, the pieces in which filters exchange documents. A story is the
// main text, a note, a header or a text box. All state is in the `TextConverterBase` object, so that a story
// inside another one can't interfere with it. There are two readers, one for Word 2.0 to 95 and one for Word
// 97 and later. Each has a derived class with its rules for breaks, tables, sections and fields.
#pragma once

#include <memory>
#include <utility>

#include "filters/kit/word_processor_field_parser.h"
#include "filters/word/conversion/embedded_object_importer.h"
#include "filters/word/conversion/legacy_paragraph_numbering.h"
#include "filters/word/conversion/options.h"
#include "filters/word/conversion/table_converter_base.h"

namespace word {

constexpr char kInsertedField[] = "RevisionAdd", kDeletedField[] = "RevisionDelete";
constexpr uint32_t kPercentBeforeText = 10;
// Whether each of the six stories of a section is a footer. Their order is: headers of even and odd pages,
// footers of even and odd pages, header and footer of the first page.
constexpr bool kIsFooter[] = {false, false, true, true, false, true};

// Data that all stories of a file share.
struct Import {
  Import(const Document& document, const Options& options)
      : document(document), out(document.out), options(options), objects(document), numbers(document) {}

  const Document& document;
  ImportedDocumentStream& out;
  const Options& options;
  EmbeddedObjectImporter objects;
  LegacyParagraphNumbering numbers;
  // Styles and fields that the writer doesn't have. They aren't sent again, because the writer would log an
  // error each time.
  std::set<std::pair<TFCODE, std::string>> unknownNames;
  // The start positions of all nested stories that have been sent, because a damaged file may refer to the
  // same story repeatedly.
  std::set<uint32_t> sentStories;
};

// Describes where in the document a story is.
struct StoryContext {
  uint32_t depth = 0;  // 0 for the main text; 1 more for each nested story
  bool isInNote = false, isInHeader = false;
  // Whether the surrounding story is in a table. If so, tables in this story become paragraphs.
  bool isInTable = false;
  bool isInTextBox = false;
  std::string noteMark;
};

enum class FieldAction {
  kShowResult,
  kDrop,
  kUnsupported,
  kPage,
  kTextFromPage,
  kReference,
  kButton,
  kHyperlink,
  kOutlineNumber,
  kLegalNumber,
  kPlainNumber,
  kSymbol,
  kSymbolAndResult,
  kEmbed,
  kLinkedPicture,
  kForm,
};
// Returns the action for field types that both readers process in the same way. For all types that aren't
// listed, the result of the field is shown.
FieldAction GetCommonFieldAction(uint8_t type);

class TextConverterBase {
 public:
  TextConverterBase(Import& import, Range range, StoryContext context);
  virtual ~TextConverterBase() = default;

  // Sends the whole story. Everything that it opens, such as a table or a link, is closed even if an
  // exception is thrown.
  void SendStoryToWriter();
  // Sends a header or footer. Returns false if it is empty or the writer rejects it.
  bool SendHeader(size_t index, bool isFooter, uint32_t mode);

 protected:
  enum class HeaderContent { kNothing, kPicture, kText };
  HeaderContent GetHeaderContent(size_t index) const;
  virtual std::unique_ptr<TextConverterBase> MakeStory(Range range, StoryContext context) const = 0;
  virtual void EnterSection(size_t /*index*/) {}
  // Sends the code that begins the table, and returns the table.
  virtual std::unique_ptr<TableConverterBase> BeginTable(Row first) = 0;
  virtual void EndLastRow() = 0;
  virtual void WriteNumber() { WriteEarlyNumber(paragraph_.pap.nLvlAnm); }
  // Processes a mark if this reader has its own rule for it. Otherwise, returns false, and
  // `ProcessVersionIndependentMark` processes the mark.
  virtual bool ProcessVersionSpecificMark(char16_t mark) = 0;
  virtual uint8_t GuessFieldType(const Field& /*field*/) { return 0; }
  virtual FieldAction GetFieldAction(uint8_t type) const = 0;
  [[noreturn]] virtual void FailUnclosedField(std::optional<uint8_t> type) const = 0;

  // Returns the character at this distance from the current position. Returns 0 after the end of the story.
  // If tracked changes aren't imported, also returns 0 for a deleted mark.
  char16_t PeekCharacter(uint32_t distance) const;
  bool IsInTable() const { return table_ != nullptr; }
  bool StartsSection(uint32_t position) const { return document_.sections.Find(position).has_value(); }
  // Reports whether the page break or section break at this position begins a new page.
  bool EndsPage(uint32_t breakPosition) const {
    const std::optional<size_t> section = document_.sections.Find(breakPosition + 1);
    return !section || document_.StartsPage(*section);
  }
  // Reports whether a paragraph that begins at this position is completely deleted, although the file doesn't
  // mark its end as deleted. Always returns false if tracked changes are imported.
  bool HasOnlyDeletedText(uint32_t begin, const Paragraph& paragraph) const;
  // Reports whether the next paragraph is empty and becomes part of the current record.
  bool KeepsNextParagraph() const;
  void EndParagraph();
  void EndRecord();
  // Closes the paragraph without sending a code for its end. Then sends any text boxes and pictures that are
  // anchored in its text. Each of them is preceded by a code that ends the paragraph before it.
  void CloseParagraph();
  void DeferDropCap();
  // Hides the text before this position. Only the marks that end table cells and rows are still processed.
  void HideTextBefore(uint32_t position) { hiddenEnd_ = std::max(hiddenEnd_, position); }
  // Sends the text boxes and pictures that are anchored at this character.
  virtual void SendAnchoredObjects(uint32_t position);
  void SendInOwnParagraphs(Range range);
  // Calls `work`, and puts everything that it sends into separate paragraphs. Otherwise, its first and last
  // words would merge with the surrounding text.
  template <typename Work>
  void RunInOwnParagraphs(Work&& work) {
    if (pendingBreak_) {
      out_.Send(std::exchange(*pendingBreak_, TF_END_PARA));
      return work();
    }
    if (isParagraphOpen_) EndParagraph();
    CloseSpans();
    work();
    const bool isBeforeHeading = std::exchange(isRecordEmpty_, false) && paragraph_.heading;
    if (isBeforeHeading)
      EndRecord();
    else
      EndParagraph();
  }

  void SendParagraphFormat();
  // Reports whether the paragraph at this position is directly before or after the current one.
  bool IsNeighbor(uint32_t position) const;
  // `IsNeighborWithSameStyle` reports whether the paragraph at this position is a neighbor with the same
  // style. `SharesBox` reports whether Word draws a common border around this paragraph and the current one.
  bool IsNeighborWithSameStyle(uint32_t position) const;
  bool SharesBox(uint32_t position) const;
  void SendCharacterFormat(const Chp& chp, const Font* font = nullptr);
  // Writes the text in the font of the current run. Characters that this font doesn't have are written in
  // another font.
  void Write(std::u16string_view text);
  void WriteNumberText(std::u16string_view text, const Chp& format);
  void WriteEarlyNumber(uint8_t level);
  flt::FieldInstruction ReadInstruction(const Field& field) const;

  Import& import_;
  const Document& document_;
  const DocumentText& text_;
  ImportedDocumentStream& out_;
  const Range range_;
  const StoryContext context_;
  uint32_t position_;
  Paragraph paragraph_;
  Chp run_;
  bool hasText_ = false;          // whether the paragraph has had any text so far
  bool hasCountedField_ = false;  // whether the paragraph has had an AUTONUM field

 private:
  void SendContent();
  void FinishStory();
  void Load();
  void TryBeginTable();
  bool IsTextVisible() const;
  void OpenParagraph();
  // Applies a style or field. Returns false if the writer rejects it.
  bool Apply(TFCODE code, const std::string& name);
  void SendRunFormat();
  void SendCharacterStyle(const Style* style);
  void SendRevisionField(const char* field, bool isMarked, bool* isOpen);
  void CloseSpans();
  void SendStatus();
  void SendBookmarks(uint32_t endPosition);
  void SendNotes();
  void SendNote(const Note& note);
  void SendObjectsAnchoredInParagraph();
  // Returns null if the story is nested too deeply or has already been sent.
  std::unique_ptr<TextConverterBase> MakeNestedStory(Range range, StoryContext context) const;

  void WritePlainText();
  void WriteCharacter(char16_t character);
  void WriteLetter(char32_t code);
  void ProcessVersionIndependentMark(char16_t mark);
  void ProcessCellMark();
  void ProcessObjectAnchor();
  void PlacePicture(const Chp& object, const Chp& character);

  void BeginField();
  void WriteField(FieldAction action, const Field& field);
  // Returns the end of the total number of pages if it shortly follows this page number, as in "2 of 7",
  // "2 of 7 pages" or "2 (7)". Otherwise, returns the end of the page number itself.
  uint32_t FindPageCountEnd(const Field& pageNumber) const;
  void BeginLink(TFCODE code, const void* data, uint32_t endPosition);
  void BeginJump(const std::string& destination, const Field& field);
  void EndLink();
  void WriteHyperlink(const Field& field);
  void WriteButtonField(const Field& field);
  void WriteSymbolField(const Field& field);
  void WriteEmbeddedObject(const Field& field);
  void WriteLinkedPicture(const Field& field);
  // Returns false if the file doesn't specify what the form field displays.
  bool WriteFormField(const Field& field);

  uint32_t paragraphBegin_ = 0, runEnd_ = 0, hiddenEnd_ = 0;
  size_t nextSection_ = 0, nextBookmark_, nextNote_;
  std::unique_ptr<TableConverterBase> table_;
  // Some paragraphs are marked as part of a table but don't form a row, so they are imported as ordinary
  // text. This is the position after the last such paragraph so far.
  uint32_t looseEnd_ = 0;
  bool isRecordEmpty_;
  bool isParagraphOpen_ = false;  // whether the paragraph's style and format have been sent
  // The character set of the font that has temporarily replaced the run's font, because the run's font
  // doesn't contain the last characters; 0 if the run's own font is in use.
  uint8_t foreignSet_ = 0;
  std::u16string dropCap_;  // large first letter for the next paragraph
  // Positions in the paragraph at which text boxes or pictures are anchored. These are sent after the
  // paragraph, so that they don't split a word.
  std::vector<uint32_t> anchors_;
  // The code that ends the paragraph before the next anchored text box or picture. Only set while such text
  // boxes and pictures are being sent.
  std::optional<TFCODE> pendingBreak_;
  // Whether the paragraph's number has been written. A page break can open a paragraph twice, but the number
  // must appear only once.
  bool isNumbered_ = false;
  bool isRunShown_ = false;
  // Set if the paragraph or character style hasn't been applied, for example because the writer has rejected
  // it. The formats of the style are then sent as direct formatting.
  bool isStyleDirect_ = false, isCharacterStyleDirect_ = false;
  bool hasOtherLevel_ = false;  // whether the paragraph has the level of another style than its own
  uint32_t setFormats_ = 0;     // mask of the paragraph formats that have been sent for the open paragraph
  const Style* characterStyle_ = nullptr;
  bool isInsertionOpen_ = false, isDeletionOpen_ = false;
  std::optional<uint32_t> linkEnd_;  // where the open link ends; empty if no link is open
  std::string noteMark_;
};

}  // namespace word
