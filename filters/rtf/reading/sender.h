// Turns the blocks of a story into codes. Formats go out as what differs from the styles, and no character
// style or link is left open at the end of a paragraph.
#pragma once

#include <optional>

#include "filters/rtf/reading/formatter.h"
#include "filters/rtf/reading/levels.h"

namespace rtf::reading {

// What the stories of one document share.
struct Receiver {
  // Tabs and line ends become their codes.
  void SendText(std::string_view text) const;

  const flt::CFromFilter& out;
  const Tokenizer& tokens;
  const Formatter& formatter;
  bool acceptsFragments = true;
};

// For a note or a header.
class Sender {
 public:
  explicit Sender(Receiver& receiver) : receiver_(receiver), out_(receiver.out) {}

  void SendBlocks(const Blocks& blocks);

 protected:
  // False for what is no paragraph of its own: destinations and fragments behind the last mark.
  static bool IsShown(const Block& block);
  void SendBlock(const Block& block);

  Receiver& receiver_;
  const flt::CFromFilter& out_;
  bool followsTable_ = false;  // text there begins a paragraph by itself

 private:
  void SendTable(const Table& table);
  void SendParagraph(const Paragraph& paragraph);
  void SendParagraphFormat(const Paragraph& paragraph);
  void SendItem(const Item& item);
  void SendNote(const Item& item);
  void SetLink(const std::shared_ptr<const Link>& link);
  void SetStyle(Style* style);
  void SetAttributes(const TextAttributes& attributes);

  const Style* paragraphStyle_ = nullptr;
  const Style* style_ = nullptr;
  std::shared_ptr<const Link> link_;
  bool isLinkOpen_ = false;
  // None where receivers differ on whether the last one still holds.
  std::optional<flt::CFltChar> characters_ = flt::CFltChar();
};

// For the body, whose paragraphs are records. The first record has begun.
class RecordSender : Sender {
 public:
  RecordSender(Receiver& receiver, Levels& levels, bool avoidsEmptyRecords)
      : Sender(receiver), levels_(levels), avoidsEmptyRecords_(avoidsEmptyRecords) {}

  void SendRecordBlock(const Block& block);

 private:
  enum class Last { kNothing, kText, kHeading, kTable };
  Last BeginParagraph(const Paragraph& paragraph);

  Levels& levels_;
  const bool avoidsEmptyRecords_;
  Last last_ = Last::kNothing;
};

// The words alone, on one line.
std::string PlainText(const Blocks& blocks);

}  // namespace rtf::reading
