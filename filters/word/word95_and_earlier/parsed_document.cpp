// The header of a Word 2.0, 6.0 or 95 document contains:
//
//   0x00    identifier
//   0x0A    flags
//   0x18    start and end of the text
//   0x34    lengths of the subdocuments
//   0x58    locations of the tables, followed by the numbers of the first property pages (for characters
//           and for paragraphs) and by the total numbers of these pages
//   0x192   since Word 6.0: locations of further tables
#include "filters/word/word95_and_earlier/parsed_document.h"

#include <algorithm>
#include <bit>

#include "common/exception.h"
#include "filters/word/model/file_recognition.h"
#include "filters/word/word.enu.h"
#include "platform/code_page.h"

namespace word::early {

ParsedDocument27::ParsedDocument27(ImportedDocumentStream& out) : Document(out, Generation::kOld) {
  ReadStream();
  ReadHeader();
  out.BeginStage(out.GetMessageIds().opening);
  out.SendStatus();

  enum : size_t { kFlags = 0, kFirstFootnote = 2, kTabWidth = 10, kFirstEndnote = 52, kNoteFormats = 54 };
  const auto setting = [&](size_t offset) -> uint32_t {
    return LittleEndianReader(GetAvailableTable(kSettings)).Skip(offset).ReadU16();
  };
  separatorCount_ = std::popcount(setting(kFlags) & (isWord2_ ? 0x700 : 0x3F00));
  const uint32_t formats = isWord2_ ? 0 : setting(kNoteFormats);

  characterRuns_ = ReadRuns(kCharacterPages, {1, PageLayout::kBytes});
  paragraphRuns_ = ReadRuns(kParagraphPages, {isWord2_ ? 1u : 7u, PageLayout::kWords});
  paragraphMarkSize_ = isWord2_ ? 2 : 1;
  ReadTables({.sectionSize = isWord2_ ? 6u : 12u,
              .commentSize = isWord2_ ? 6u : 20u,
              .bookmarkSize = isWord2_ ? 2u : 4u,
              .footnotes = {setting(kFirstFootnote) >> (isWord2_ ? 1 : 2), formats >> 2 & 15},
              .endnotes = {setting(kFirstEndnote) >> 2, formats >> 6 & 15},
              .readStrings = ReadStringsUpToWord95});
  ReadTextBoxes();
  ReadFonts();
  // The document information and the marks of the notes have been read as Windows-1252, but they use the code
  // page of the document's first font.
  if (const uint32_t page = GetCodePage({})) {
    const auto reread = [&](std::string& text) {
      text = platform::Transliterate(platform::Decode(text, page));
    };
    std::ranges::for_each(information, reread);
    std::ranges::for_each(notes, reread, &Note::mark);
  }
  const auto tabWidth = static_cast<uint16_t>(setting(kTabWidth));
  if (isWord2_)
    ReadWord2Styles(tabWidth);
  else
    ReadWord6Styles(tabWidth);
}

void ParsedDocument27::ReadStream() {
  const ole::Result opened = storage.Construct(out.GetPath());
  ole::CStream stream;
  if (opened == ole::kOk) stream.Construct(kMainStreamName, &storage);
  if (opened == ole::kNotCompound) stream.Construct(out.GetPath());
  std::optional<std::string> bytes = stream.ReadAll();
  if (!bytes) out.Fail(kRejected, msg::kWord27CannotOpen);
  tableStream_ = stream_ = std::move(*bytes);
}

void ParsedDocument27::ReadHeader() {
  constexpr size_t kWord2Tables = 35, kWord6Tables = 38, kLaterTablesAt = 0x192;
  LittleEndianReader in(stream_);
  const uint16_t identifier = in.ReadU16(), flags = in.Skip(8).ReadU16();
  if (identifier != kWord2Identifier && identifier != kWord6Identifier)
    out.Fail(kRejected, msg::kWord27NotRecognized);
  if (flags & kEncrypted) out.Fail(kRejected, msg::kWord27Encrypted);
  if (flags & kFastSaved) out.Fail(kRejected, msg::kWord27FastSaved);
  isWord2_ = identifier == kWord2Identifier;

  const uint32_t start = in.Skip(12).ReadU32(), end = in.ReadU32();
  text = DocumentText(stream_, {{{0, end - start}, start, 1}});
  ReadLengths(LittleEndianReader(in.Skip(20).ReadBytes(36)), isWord2_ ? kEndnotes : kSubdocumentCount);
  for (size_t i = 0; i < (isWord2_ ? kWord2Tables : kWord6Tables); ++i)
    tableLocations_[i] = {in.ReadU32(), isWord2_ ? in.ReadU16() : in.ReadU32()};
  if (!isWord2_) {
    in = LittleEndianReader(stream_).Skip(kLaterTablesAt);
    for (size_t i = kWord6Tables; i <= kHeaderTextBoxFields; ++i)
      tableLocations_[i] = {in.ReadU32(), in.ReadU32()};
  }
  if (in.HasReadPastEnd()) throw common::DamagedBytes();
}

// Returns the runs from all property pages. `table` is the number of the table that lists these pages. The
// list may be incomplete or empty. The remaining pages follow directly after the last listed page. If none is
// listed, the header contains the number of the first page.
Runs ParsedDocument27::ReadRuns(uint32_t table, PageLayout layout) const {
  LittleEndianReader header(stream_);
  header.Skip((isWord2_ ? 0x13E : 0x18A) + (table == kParagraphPages ? 2 : 0));
  const uint32_t first = header.ReadU16(), count = header.Skip(2).ReadU16();
  const PositionTable listed(Table(table), 2);
  std::vector<uint32_t> pages;
  for (size_t i = 0; i < listed.Count(); ++i)
    pages.push_back(LittleEndianReader(listed.GetEntry(i)).ReadU16());
  while (pages.size() < count) pages.push_back(pages.empty() ? first : pages.back() + 1);
  return {stream_, pages, layout, text};
}

// Each font has an entry that consists of the size of the rest of the entry, the family in bits 4 to 6, the
// weight (since Word 6.0), the character set, another byte (since Word 6.0), and the name.
void ParsedDocument27::ReadFonts() {
  out.BeginStage(out.GetMessageIds().fonts);
  out.SendStatus();
  const std::string_view table = GetAvailableTable(kFontTable);
  LittleEndianReader in(table.substr(0, LittleEndianReader(table).ReadU16()));
  for (in.Skip(2); !in.GetRemainingBytes().empty();) {
    LittleEndianReader font(in.ReadBytes(in.ReadU8()));
    const uint8_t family = font.ReadU8() >> 4 & 7, charSet = font.Skip(isWord2_ ? 0 : 2).ReadU8();
    fonts.push_back({DecodeName(font.Skip(isWord2_ ? 0 : 1).GetRemainingBytes(), false), family, charSet});
  }
}

// Returns the code page of the style names, which is that of the document's first font.
uint32_t ParsedDocument27::GetNameCodePage() const {
  const uint32_t foreign = fonts.empty() ? 0 : flt::FltForeignCodePage(fonts[0].charSet);
  const uint32_t page = foreign ? foreign : GetCodePage({});
  return page ? page : platform::kWindowsLatin;
}

// Each anchor specifies how many text boxes it has. The texts of all boxes are stored in the order of the
// anchors.
void ParsedDocument27::ReadTextBoxes() {
  constexpr struct {
    Subdocument anchored, boxes;
    TableNumber anchors, stories;
  } kParts[] = {{kMainText, kTextBoxes, kOldMainShapes, kTextBoxStories},
                {kHeaders, kHeaderTextBoxes, kOldHeaderShapes, kHeaderTextBoxStories}};
  for (const auto& part : kParts) {
    const PositionTable anchors(GetAvailableTable(part.anchors), 6),
        stories(GetAvailableTable(part.stories), 0);
    size_t next = 0;
    for (size_t i = 0; i < anchors.Count(); ++i) {
      std::vector<Range>& boxes =
          textBoxes_[GetSubdocumentRange(part.anchored).begin + anchors.GetPosition(i)];
      for (size_t count = LittleEndianReader(anchors.GetEntry(i)).Skip(4).ReadU16();
           count && next < stories.Count(); --count)
        boxes.push_back(GetStoryRange(part.boxes, stories, next++));
    }
  }
}

std::vector<Range> ParsedDocument27::GetTextBoxesAt(uint32_t position) const {
  const auto found = textBoxes_.find(position);
  return found == textBoxes_.end() ? std::vector<Range>() : found->second;
}

void ParsedDocument27::ReadWord6Styles(uint16_t tabWidth) {
  const auto apply = [&](std::string_view paragraph, std::string_view characters, Style* style) {
    Apply(paragraph, {.pap = &style->pap});
    Apply(characters, {.chp = &style->chp});
  };
  styles = ReadStyleSheet(Table(kStyleSheet),
                          {.nameCodePage = GetNameCodePage(), .tabWidth = tabWidth, .apply = apply});
  if (!styles.empty()) styles[0].name = kNormalLevel;
}

Section ParsedDocument27::ReadSection(size_t index) const {
  LittleEndianReader in(
      SliceAvailable(stream_, LittleEndianReader(sections.GetEntry(index)).Skip(2).ReadU32()));
  Section section;
  Apply(in.ReadBytes(isWord2_ ? in.ReadU8() : in.ReadU16()), {.section = &section});
  return section;
}

uint16_t ParsedDocument27::ReadStyleNumber(LittleEndianReader& stored) const {
  constexpr size_t kHeightSize = 6;
  if (!isWord2_) return stored.ReadU16();
  const uint16_t code = stored.ReadU8();
  stored.Skip(kHeightSize);
  return code;
}

void ParsedDocument27::ApplyToParagraph(std::string_view modifiers, Paragraph* paragraph, Tap* row) const {
  Apply(modifiers, {.pap = &paragraph->pap, .chp = &paragraph->chp, .row = row});
}

void ParsedDocument27::ApplyToCharacters(std::string_view modifiers, Chp* chp) const {
  if (isWord2_)
    ApplyWord2Chpx(modifiers, chp);
  else
    Apply(modifiers, {.chp = chp});
}

}  // namespace word::early
