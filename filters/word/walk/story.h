// The walk over one story of a document: its main text, a note, a header or a text box. All the state of a
// walk lies in its `Story`, so that one inside another can't disturb it. Each reader derives its own kind,
// with its rules for breaks, tables, sections and fields.
#pragma once

#include <memory>
#include <utility>

#include "filters/kit/field_instruction.h"
#include "filters/word/walk/early_numbering.h"
#include "filters/word/walk/objects.h"
#include "filters/word/walk/options.h"
#include "filters/word/walk/table.h"

namespace word {

constexpr char kInsertedField[] = "RevisionAdd", kDeletedField[] = "RevisionDelete";
constexpr uint32_t kPercentBeforeText = 10;
// The stories of a section: headers of even and odd pages, their footers, and the two of its first page.
constexpr bool kIsFooter[] = {false, false, true, true, false, true};

// What the stories of one file share.
struct Import {
  Import(const Document& document, const Options& options)
      : document(document), out(document.out), options(options), objects(document), numbers(document) {}

  const Document& document;
  Output& out;
  const Options& options;
  Objects objects;
  EarlyNumbering numbers;
  // Styles and fields that the writer lacks; it would complain at each use.
  std::set<std::pair<TFCODE, std::string>> unknownNames;
  std::set<uint32_t> sentStories;  // by their starts: a damaged file may refer to one again and again
};

// Where a story's codes go.
struct StoryContext {
  uint32_t depth = 0;  // 0 is the main text
  bool isInNote = false, isInHeader = false;
  bool isInTable = false;  // of the story around it; its own tables then become paragraphs
  std::string noteMark;
};

enum class FieldAction {
  kShowResult,
  kDrop,
  kUnsupported,
  kPage,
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
// For the types on which the readers agree; the others show their results.
FieldAction GetCommonFieldAction(uint8_t type);

class Story {
 public:
  Story(Import& import, Range range, StoryContext place);
  virtual ~Story() = default;

  // Whatever it begins is ended, also when it fails.
  void SendStory();
  // A header or footer, unless it is empty or the writer refuses it. True when it has been sent.
  bool SendHeader(size_t index, bool isFooter, uint32_t mode);

 protected:
  virtual std::unique_ptr<Story> MakeStory(Range range, StoryContext context) const = 0;
  virtual void EnterSection(size_t /*index*/) {}
  // Sends the table's beginning.
  virtual std::unique_ptr<Table> BeginTable(Row first) = 0;
  virtual void EndLastRow() = 0;
  virtual void WriteNumber() { WriteEarlyNumber(paragraph_.pap.nLvlAnm); }
  // False leaves the mark to the rules that the readers share.
  virtual bool ProcessMark(char16_t mark) = 0;
  virtual uint8_t GuessFieldType(const Field& /*field*/) { return 0; }
  virtual FieldAction GetFieldAction(uint8_t type) const = 0;
  [[noreturn]] virtual void FailOpenField(std::optional<uint8_t> type) const = 0;

  // The character so far ahead; 0 behind the story, and for one that is deleted and not shown.
  char16_t Peek(uint32_t distance) const;
  bool StartsSection(uint32_t position) const { return document_.sections.Find(position).has_value(); }
  // Whether the empty paragraph that follows stays in this record.
  bool KeepsNextParagraph() const;
  void EndParagraph();
  void EndRecord();
  // Ends the paragraph without a code, unless something was anchored in its text.
  void CloseParagraph();
  // Nothing before this position is shown; only the marks of tables act.
  void HoldBackDropCap();
  void HideUpTo(uint32_t position) { hiddenEnd_ = std::max(hiddenEnd_, position); }
  // The texts and pictures that are anchored at a character.
  virtual void SendAnchored(uint32_t position);
  void SendInOwnParagraphs(Range range);
  // In paragraphs of its own, so that its words join none around it.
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
    isBeforeHeading ? EndRecord() : EndParagraph();
  }

  void SendParagraphFormat();
  // Whether the paragraph that holds a position stands next to the current one.
  bool IsNeighbour(uint32_t position) const;
  // The first: whether it does, and has the same style. The second: whether both stand in one box.
  bool IsLikeNeighbour(uint32_t position) const;
  bool SharesBox(uint32_t position) const;
  void SendCharacterFormat(const Chp& chp, const Font* font = nullptr);
  // In the font of the run, or another that has the letters.
  void Write(std::u16string_view text);
  void WriteNumberText(std::u16string_view text, const Chp& format);
  void WriteEarlyNumber(uint8_t level);
  flt::FieldInstruction ReadInstruction(const Field& field) const;

  Import& import_;
  const Document& document_;
  const Text& text_;
  Output& out_;
  const Range range_;
  const StoryContext context_;
  uint32_t position_;
  Paragraph paragraph_;
  Chp run_;
  bool hasText_ = false;          // the paragraph, so far
  bool hasCountedField_ = false;  // an AUTONUM of the paragraph

 private:
  void SendContent();
  void Finish();
  void Load();
  void LoadTable();
  bool IsShown() const;
  void OpenParagraph();
  // False when the writer does not take it.
  bool Apply(TFCODE code, const std::string& name);
  void ShowRun();
  void ShowCharacterStyle(const Style* style);
  void ShowRevision(const char* field, bool isMarked, bool* isOpen);
  void CloseSpans();
  void SendStatus();
  void SendBookmarks(uint32_t upTo);
  void SendNotes();
  void SendNote(const Note& note);
  void SendParagraphAnchors();
  // Null when it lies too deep or has been told.
  std::unique_ptr<Story> MakeNestedStory(Range range, StoryContext context) const;

  void WritePlainText();
  void WriteCharacter(char16_t character);
  void WriteLetter(char32_t code);
  void ProcessCommonMark(char16_t mark);
  void ProcessCellMark();
  void ProcessAnchor();
  void PlacePicture(const Chp& object, const Chp& character);

  void BeginField();
  void WriteField(FieldAction action, const Field& field);
  void BeginLink(TFCODE code, const void* data, uint32_t end);
  void BeginJump(const std::string& destination, const Field& field);
  void EndLink();
  void WriteHyperlink(const Field& field);
  void WriteButton(const Field& field);
  void WriteSymbolField(const Field& field);
  void WriteEmbedded(const Field& field);
  void WriteLinkedPicture(const Field& field);
  // False when the file does not say what it shows.
  bool WriteForm(const Field& field);

  uint32_t paragraphBegin_ = 0, runEnd_ = 0, hiddenEnd_ = 0;
  size_t nextSection_ = 0, nextBookmark_, nextNote_;
  std::unique_ptr<Table> table_;
  uint32_t looseEnd_ = 0;  // of paragraphs that are marked as a table's, but have no row
  bool isRecordEmpty_;
  bool isParagraphOpen_ = false;  // its style and format have been sent
  uint8_t foreignSet_ = 0;        // of the font that the last letters needed instead of the run's
  std::u16string dropCap_;        // of the next paragraph
  // Those in the paragraph's text. What they hold stands behind it, so that no word is cut in two.
  std::vector<uint32_t> anchors_;
  std::optional<TFCODE> pendingBreak_;  // while that is told, before what comes next
  bool isNumbered_ = false;             // once, though a page break may open it twice
  bool isRunShown_ = false;
  // What the writer has not taken as a style goes out as formatting.
  bool isStyleDirect_ = false, isCharacterStyleDirect_ = false;
  const Style* characterStyle_ = nullptr;
  bool isInsertionOpen_ = false, isDeletionOpen_ = false;
  std::optional<uint32_t> linkEnd_;  // of the open link
  std::string noteMark_;
};

}  // namespace word
