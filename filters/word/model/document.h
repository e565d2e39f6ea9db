// The parts of an open document that are the same for all versions of Word. Each reader has a derived class,
// which reads the file's header and its modifiers. A modifier is a stored change to a format, such as "bold"
// or "left indent 720". If a structure is damaged, the functions throw common::DamagedBytes.
#pragma once

#include <map>

#include "filters/kit/import_size_limit.h"
#include "filters/word/model/document_text.h"
#include "filters/word/model/imported_document_stream.h"
#include "filters/word/model/style_sheet.h"
#include "filters/word/model/word_formatting_conversion.h"
#include "platform/bitmap.h"
#include "platform/ole/storage.h"

namespace word {

// The texts of a document. The file stores them one after another in this order.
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

// The tables in the file, by their position in the header's list of tables.
enum TableNumber : uint32_t {
  kStyleSheet = 1,
  // For footnotes, comments and endnotes, the table with the next number contains the positions of the notes'
  // texts.
  kFootnoteReferences = 2,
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
  uint32_t separator = 0;  // position of the end mark if the field has no separator
  uint32_t end = 0;        // 0 if the field has no end mark
};

struct Paragraph {
  uint32_t end = 0;
  uint16_t istd = 0;
  const Style* style = nullptr;  // never null
  uint32_t heading = 0;          // heading depth, which usually comes from the style (see `FindHeadingStyle`)
  Pap pap;
  Chp chp;  // the paragraph's character format, which each run can change
};

// The type of a section break: the section begins on the same page (0), in the next column (1), or on a new
// page (2 to 4, of which the last two are for even and odd pages).
constexpr uint8_t kFirstSectionTypeOnNewPage = 2;

struct PictureFile {
  std::string bytes;
  const char* extension = nullptr;
  const char* handler = nullptr;
};

struct StoredPicture {
  // `kStoreEntry` isn't used in files. It stands for an entry in the picture store of the drawing layer.
  enum Kind : int16_t { kStoreEntry = -1, kTiff = 98, kBitmap = 99 };

  int16_t kind = 0;
  platform::DeviceBitmap device;  // format of a device-dependent bitmap
  std::string_view data;
};

class Document {
 public:
  Document(ImportedDocumentStream& out, Generation generation);
  virtual ~Document() = default;
  Document(const Document&) = delete;
  Document& operator=(const Document&) = delete;

  // Returns the paragraph that contains this position. If the paragraph defines a table row, `row` receives
  // the row's format; `row` may be null.
  Paragraph GetParagraphAt(uint32_t position, Tap* row = nullptr) const;
  Chp GetCharactersAt(uint32_t position, const Paragraph& paragraph, uint32_t* end = nullptr) const;
  // Returns the code page of the run's 8-bit characters if they must be converted to Windows-1252. Otherwise,
  // returns 0.
  uint32_t GetCodePage(const Chp& chp) const;
  // Returns the character set of the run's font if the text would show different characters in an ordinary
  // Western font; otherwise, returns 0. Character sets are numbered as in `flt::CFltChar`.
  uint8_t GetForeignCharacterSet(const Chp& chp) const;
  // Returns the first style with this heading depth, or null if there is none. All headings of that depth
  // share a level, which is named after this style.
  const Style* FindHeadingStyle(uint32_t headingDepth) const;
  bool IsHeadingStyle(const Style& style) const {
    return style.heading && FindHeadingStyle(style.heading) == &style;
  }
  // Reports whether exactly one paragraph of the main text has this style and contains text.
  bool IsStyleUsedOnce(std::string_view name) const;
  // Returns null if there is no such style, or if it is the default character style.
  const Style* FindCharacterStyle(uint16_t istd) const;

  Range GetSubdocumentRange(Subdocument part) const { return {starts_[part], starts_[part + 1]}; }
  // Returns the range of one text of a subdocument, such as a single footnote, without its last paragraph
  // mark.
  Range GetStoryRange(Subdocument part, const PositionTable& stories, size_t index) const;
  // Reports whether the range contains anything except paragraph marks and the anchors of drawings without
  // text.
  bool HasText(Range range) const;
  // Reports whether the range contains words or numbers, not only pictures.
  bool HasWords(Range range) const;
  // Reports whether a floating picture that isn't a watermark is anchored in this part of a header or footer.
  virtual bool HasLogo(Range /*range*/) const { return false; }
  // Reports whether this section begins on a new page.
  virtual bool StartsPage(size_t sectionIndex) const = 0;
  // Returns the texts of the text boxes that are anchored at this character.
  virtual std::vector<Range> GetTextBoxesAt(uint32_t position) const = 0;
  // `GetFieldAt` returns the field whose first mark is at this position. `GetFieldTypeAt` returns its type,
  // or std::nullopt if the file doesn't specify the type.
  Field GetFieldAt(uint32_t position) const;
  std::optional<uint8_t> GetFieldTypeAt(uint32_t position) const;

  virtual void ApplyToCharacters(std::string_view modifiers, Chp* chp) const = 0;
  virtual Border ReadBorder(LittleEndianReader& in) const = 0;
  // Returns the stream that contains the pictures. If there is none, logs a message and returns null.
  virtual const std::string* GetPictureStream() const = 0;
  // Returns std::nullopt if the picture can't be read. Also logs a message, unless the picture is only a link
  // to a file, or a placeholder for an anchored drawing.
  virtual std::optional<PictureFile> ReadPicture(const StoredPicture& stored) const;
  // Returns the text of a picture that consists of decorative text (WordArt); otherwise, an empty string.
  virtual std::u16string GetWordArtText(const StoredPicture& /*stored*/) const { return {}; }
  // Returns the text that a form field displays. The parameter is the offset of the field's data in the
  // picture stream. Returns std::nullopt if the data doesn't specify a text.
  virtual std::optional<std::u32string> ReadFormFieldText(uint32_t /*location*/) const {
    return std::nullopt;
  }

  ImportedDocumentStream& out;
  const Generation generation;
  bool isWide = false;  // whether names and numbering texts consist of 16-bit characters
  bool isFromLibreOffice = false;
  // False if the stored formats don't match the text, which is then imported without them.
  bool hasFormats = true;
  ole::CStorage storage;
  DocumentText text;
  std::vector<Font> fonts;
  std::vector<Style> styles;
  std::vector<std::string> information;
  PositionTable sections, headers;
  std::vector<Note> notes;                   // sorted by the position of their references
  std::vector<Bookmark> bookmarks;           // sorted by position
  mutable flt::ImportSizeLimit objectLimit;  // limits the total unpacked size of all pictures and objects

 protected:
  struct TableLocation {
    uint32_t offset = 0, size = 0;
  };
  struct NoteNumbers {
    uint32_t first = 1, format = 0;
  };
  struct Layout {
    // Sizes of the entries in the tables of sections, comments and bookmarks.
    size_t sectionSize, commentSize, bookmarkSize;
    NoteNumbers footnotes, endnotes;
    std::vector<std::u32string> (*readStrings)(std::string_view);
  };

  // Reads the number of the paragraph's style, and moves `stored` to the modifiers that follow.
  virtual uint16_t ReadStyleNumber(LittleEndianReader& stored) const { return stored.ReadU16(); }
  virtual void ApplyToParagraph(std::string_view modifiers, Paragraph* paragraph, Tap* row) const = 0;
  virtual void OnMissingStyle(uint16_t /*istd*/) const {}

  // Reads the lengths of the first `count` subdocuments from the header. The fourth length in the header is
  // that of the macros, which is skipped.
  void ReadLengths(LittleEndianReader in, size_t count);
  std::string_view Table(uint32_t tableNumber) const;
  // Returns as much of the table as the file contains. Use this function for tables that aren't essential for
  // importing the text.
  std::string_view GetAvailableTable(uint32_t tableNumber) const;
  void ReadTables(const Layout& layout);
  // Applies a character style to a run. Formats that the run sets itself take precedence.
  void ApplyCharacterStyle(uint16_t istd, Chp* chp) const;
  // Reads the operand that defines the cells of a row: the number of cells, their edges, and the flags and
  // borders of each cell.
  void DefineCells(std::string_view operand, size_t maxCells, size_t flagsSize, Tap* row) const;
  void DefineRowBorders(std::string_view operand, Tap* row) const;
  void DefineShadings(std::string_view operand, Tap* row) const;

  std::string_view tableStream_;
  std::array<TableLocation, kTableCount> tableLocations_;
  Runs paragraphRuns_, characterRuns_;
  uint32_t paragraphMarkSize_ = 1;

 private:
  void ReadNotes(Subdocument part, uint32_t referenceTable, NoteNumbers numbers);
  void ReadComments(size_t entrySize);
  void MatchFieldMarks() const;

  const Style noStyle_;
  std::array<uint32_t, kSubdocumentCount + 1> starts_{};
  std::array<PositionTable, kSubdocumentCount> fieldTables_;
  mutable std::vector<Field> fields_;  // filled when the first field is requested
};

// These functions return std::nullopt if the bytes aren't a metafile or a bitmap, respectively.
std::optional<PictureFile> ParseMetafile(std::string bytes);
std::optional<PictureFile> ParseBitmap(std::string_view bytes, const platform::DeviceBitmap& device = {});

constexpr char kMainStreamName[] = "WordDocument";
// Flags in the 16-bit number at byte 10 of the header, in all versions.
enum FileFlag : uint16_t { kFastSaved = 0x4, kEncrypted = 0x100, kSecondTable = 0x200 };
// Returns the name of the stream with the internal tables (fonts, styles and so on) of a document of Word 97
// or later.
constexpr const char* GetTableStreamName(uint16_t flags) {
  return flags & kSecondTable ? "1Table" : "0Table";
}

}  // namespace word
