// Sends the paragraphs and tables of a document to the receiver, which is the next filter. Only the
// differences from the styles are sent as formats. Character styles and links always end at the end of the
// paragraph.
#pragma once

#include <optional>

#include "filters/rtf/reading/formatting_parser.h"
#include "filters/rtf/reading/outline_level_converter.h"

namespace rtf::reading {

// The filter that receives the codes, and data that the body, notes and headers of a document share.
struct Receiver {
  // Sends text. Tabs and line ends are sent as codes.
  void SendText(std::string_view text) const;

  const flt::CFromFilter& out;
  const Tokenizer& tokens;
  const FormattingParser& formatter;
  bool acceptsFragments = true;
};

// Sends a note or a header.
class ParagraphAndTableImporter {
 public:
  explicit ParagraphAndTableImporter(Receiver& receiver) : receiver_(receiver), out_(receiver.out) {}

  void SendBlocks(const Blocks& blocks);

 protected:
  static bool IsBlockVisible(const Block& block);
  void SendBlock(const Block& block);

  Receiver& receiver_;
  const flt::CFromFilter& out_;
  const Style* levelStyle_ = nullptr;  // the heading style that is the level of the current record
  // Whether the current record has a level with another name and format than the heading's paragraph style.
  bool hasOtherLevel_ = false;
  bool followsTable_ = false;  // Text after a table begins a new paragraph automatically.

 private:
  void SendTable(const Table& table);
  void SendParagraph(const Paragraph& paragraph);
  void SendParagraphFormat(const Paragraph& paragraph);
  void SendItem(const Item& item);
  void SendNote(const Item& item);
  void SetLink(const std::shared_ptr<const Link>& link);
  void SetStyle(Style* style);
  // Returns whether the formats of the style must be sent as direct formats.
  bool IsDirect(const Style& style) const;
  void SetAttributes(const TextAttributes& attributes);

  const Style* paragraphStyle_ = nullptr;
  const Style* style_ = nullptr;
  std::shared_ptr<const Link> link_;
  bool isLinkOpen_ = false;
  // The last character format that was sent. Nullopt after the end of a formatted paragraph: only some
  // receivers keep the format for the next paragraph, so it must be sent again.
  std::optional<flt::CFltChar> characters_ = flt::CFltChar();
};

// Sends the body, whose paragraphs become records. The first record must already have begun.
class RecordSender : ParagraphAndTableImporter {
 public:
  RecordSender(Receiver& receiver, OutlineLevelConverter& levels, bool avoidsEmptyRecords)
      : ParagraphAndTableImporter(receiver), levels_(levels), avoidsEmptyRecords_(avoidsEmptyRecords) {}

  void SendRecordBlock(const Block& block);

 private:
  enum class Last { kNothing, kText, kHeading, kTable };
  // Sends the page break that precedes this block. Returns false if there is none, or if the block already
  // begins a page.
  bool SendPageBreakBefore(const Block& block);
  Last BeginParagraph(const Paragraph& paragraph, bool startsPage);
  void BeginRecord();

  OutlineLevelConverter& levels_;
  const bool avoidsEmptyRecords_;
  Last last_ = Last::kNothing;
  bool hasPageBreak_ = false;           // whether the current record has a page break
  bool isBlankLineAfterTable_ = false;  // whether the last paragraph is empty and follows a table
  uint64_t lastPageBreak_ = 0;          // the last `ParagraphState::pageBreak` that has been processed
};

// Returns the text without formats, on a single line.
std::string PlainText(const Blocks& blocks);

}  // namespace rtf::reading
