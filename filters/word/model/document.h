// What both readers know of a file once it is open. Each derives its own kind, which knows the file's header
// and its modifiers. Whatever meets a broken structure throws common::DamagedBytes.
#pragma once

#include <map>

#include "filters/word/model/conversion.h"
#include "filters/word/model/output.h"
#include "filters/word/model/styles.h"
#include "filters/word/model/text.h"
#include "platform/bitmap.h"
#include "platform/ole/storage.h"

namespace word {

// The texts of a document, which follow each other in this order.
enum Subdocument : uint32_t {
  kMainText,
  kFootnotes,
  kHeaders,
  kComments,
  kEndnotes,
  kTextBoxes,
  kHeaderTextBoxes,
  kSubdocumentCount
};

// The tables, by their places in the file's header.
enum TableNumber : uint32_t {
  kStyleSheet = 1,
  kFootnoteReferences = 2,  // the table of the notes' texts follows that of their references
  kCommentReferences = 4,
  kSections = 6,
  kHeaderStories = 11,
  kCharacterPages = 12,
  kParagraphPages = 13,
  kFontTable = 15,
  kMainFields = 16,
  kHeaderFields = 17,
  kFootnoteFields = 18,
  kCommentFields = 19,
  kBookmarkNames = 21,
  kBookmarkStarts = 22,
  kSettings = 31,
  kInformation = 32,
  kPieces = 33,
  kOldMainShapes = 38,
  kOldHeaderShapes = 39,
  kMainShapes = 40,
  kHeaderShapes = 41,
  kEndnoteReferences = 46,
  kEndnoteFields = 48,
  kDrawings = 50,
  kTextBoxStories = 56,
  kTextBoxFields = 57,
  kHeaderTextBoxStories = 58,
  kHeaderTextBoxFields = 59,
  kLists = 73,
  kListOverrides = 74,
  kTableCount
};

struct Note {
  uint32_t reference = 0;
  Range text;
  std::string mark;
};

struct Bookmark {
  uint32_t position = 0;
  std::string name;
};

struct Field {
  uint32_t begin = 0;
  uint32_t separator = 0;  // the end, when it has none
  uint32_t end = 0;        // 0 when it is never ended
};

struct Paragraph {
  uint32_t end = 0;
  uint16_t istd = 0;
  const Style* style = nullptr;  // never null
  uint32_t heading = 0;          // its depth as a heading, mostly its style's; `FindLevel` has the level
  Pap pap;
  Chp chp;  // what its runs start from
};

struct PictureFile {
  std::string bytes;
  const char* extension = nullptr;
  const char* handler = nullptr;
};

struct StoredPicture {
  enum Kind : int16_t { kTiff = 98, kBitmap = 99 };

  int16_t kind = 0;
  platform::DeviceBitmap device;  // when it is one
  std::string_view data;
};

class Document {
 public:
  Document(Output& out, Generation generation) : out(out), generation(generation) {}
  virtual ~Document() = default;
  Document(const Document&) = delete;
  Document& operator=(const Document&) = delete;

  // `row` may be null.
  Paragraph GetParagraphAt(uint32_t position, Tap* row = nullptr) const;
  Chp GetCharactersAt(uint32_t position, const Paragraph& paragraph, uint32_t* end = nullptr) const;
  // Of a run's 8-bit characters, when it is not Windows-1252 and its letters have nearest forms there.
  uint32_t GetCodePage(const Chp& chp) const;
  // The character set, as formats count it, of a font without which they would be others; 0 for any other.
  uint8_t GetForeignCharacterSet(const Chp& chp) const;
  // Headings of one depth share a level, which is called after their first style. Null when there is none.
  const Style* FindLevel(uint32_t heading) const;
  bool IsLevel(const Style& style) const { return style.heading && FindLevel(style.heading) == &style; }
  // Null when there is no such style, or it is the default one.
  const Style* FindCharacterStyle(uint16_t istd) const;

  Range GetRange(Subdocument part) const { return {starts_[part], starts_[part + 1]}; }
  // A story of a subdocument's table, without its last paragraph mark.
  Range GetStoryRange(Subdocument part, const PositionTable& stories, size_t index) const;
  // Whether it holds more than paragraph marks and empty anchors.
  bool HasText(Range range) const;
  // Those that are anchored at a character.
  virtual std::vector<Range> GetTextBoxesAt(uint32_t position) const = 0;
  // The field whose first mark stands there, and its type, which the file may leave unsaid.
  Field GetFieldAt(uint32_t position) const;
  std::optional<uint8_t> GetFieldTypeAt(uint32_t position) const;

  virtual void ApplyToCharacters(std::string_view modifiers, Chp* chp) const = 0;
  virtual Border ReadBorder(Cursor& in) const = 0;
  // The stream in which pictures lie; null, after a message, when there is none.
  virtual const std::string* GetPictureStream() const = 0;
  // None, after a message, when it can't be read.
  virtual std::optional<PictureFile> ReadPicture(const StoredPicture& stored) const;
  // The words of one that is drawn text.
  virtual std::u16string GetLettering(const StoredPicture& /*stored*/) const { return {}; }
  // The text that a form's field shows, by its data at `location`; none when these don't say.
  virtual std::optional<std::u32string> ReadFormResult(uint32_t /*location*/) const { return std::nullopt; }

  Output& out;
  const Generation generation;
  bool isWide = false;     // the characters of its names and numbers
  bool hasFormats = true;  // false when they do not fit the text, which is then read without them
  ole::CStorage storage;
  Text text;
  std::vector<Font> fonts;
  std::vector<Style> styles;
  std::vector<std::string> information;
  PositionTable sections, headers;
  std::vector<Note> notes;  // these two ascend
  std::vector<Bookmark> bookmarks;

 protected:
  struct TableLocation {
    uint32_t offset = 0, size = 0;
  };
  struct NoteNumbers {
    uint32_t first = 1, format = 0;
  };
  struct Layout {
    size_t sectionSize, commentSize, bookmarkSize;  // of their entries
    NoteNumbers footnotes, endnotes;
    std::vector<std::u32string> (*readStrings)(std::string_view);
  };

  // Takes the number of the paragraph's style off the front of what its page holds.
  virtual uint16_t ReadStyleNumber(Cursor& stored) const { return stored.ReadU16(); }
  virtual void ApplyToParagraph(std::string_view modifiers, Paragraph* paragraph, Tap* row) const = 0;
  virtual void OnMissingStyle(uint16_t /*istd*/) const {}

  // The lengths of the subdocuments as the header lists them, with that of the macros as the fourth.
  void ReadLengths(Cursor in, size_t count);
  std::string_view Table(uint32_t number) const;
  // For what the text can do without.
  std::string_view GetAvailableTable(uint32_t number) const;
  void ReadTables(const Layout& layout);
  // What the run does not give itself comes from this style.
  void ApplyCharacterStyle(uint16_t istd, Chp* chp) const;
  // The operand that defines a row's cells: their count, their edges, and for each its flags and borders.
  void DefineCells(std::string_view operand, size_t maxCells, size_t flagsSize, Tap* row) const;
  void DefineRowBorders(std::string_view operand, Tap* row) const;
  void DefineShadings(std::string_view operand, Tap* row) const;

  std::string_view tableStream_;
  std::array<TableLocation, kTableCount> tableLocations_;
  Runs paragraphRuns_, characterRuns_;
  uint32_t paragraphMarkSize_ = 1;

 private:
  void ReadNotes(Subdocument part, uint32_t references, NoteNumbers numbers);
  void ReadComments(size_t entrySize);
  void MatchFieldMarks() const;

  const Style noStyle_;
  std::array<uint32_t, kSubdocumentCount + 1> starts_{};
  std::array<PositionTable, kSubdocumentCount> fieldTables_;
  mutable std::vector<Field> fields_;  // when the first is asked for
};

// None unless they are such a picture.
std::optional<PictureFile> ParseMetafile(std::string bytes);
std::optional<PictureFile> ParseBitmap(std::string_view bytes, const platform::DeviceBitmap& device = {});

constexpr char kMainStreamName[] = "WordDocument";
// Among the flags at byte 10 of every header.
enum FileFlag : uint16_t { kFastSaved = 0x4, kEncrypted = 0x100, kSecondTable = 0x200 };
// The stream in which Word 97 has all tables.
constexpr const char* GetTableStreamName(uint16_t flags) {
  return flags & kSecondTable ? "1Table" : "0Table";
}

}  // namespace word
