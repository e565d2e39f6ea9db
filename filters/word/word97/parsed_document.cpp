// The header of a Word 97 document consists of 32 bytes (identifier, flags at 10, start and end of the text
// at 24) and three arrays, each preceded by its length: 16-bit numbers, 32-bit numbers that include the
// lengths of the subdocuments, and the locations of the tables.
#include "filters/word/word97/parsed_document.h"

#include <algorithm>
#include <cerrno>
#include <utility>

#include "common/exception.h"
#include "filters/word/model/file_recognition.h"
#include "filters/word/word.enu.h"
#include "platform/code_page.h"

namespace word::modern {
namespace {

// Must cover all settings that the constructor reads. The last one is at 494 and ends at 496.
constexpr size_t kSettingsSize = 500;

// Takes 64-bit values because the difference of two 32-bit coordinates may not fit into 32 bits.
// Edges in the wrong order give 0, and large distances are cut to 32767.
int32_t LengthBetween(int64_t from, int64_t to) {
  return static_cast<int32_t>(std::clamp<int64_t>(to - from, 0, INT16_MAX));
}

}  // namespace

// The order of the steps matters. ReadHeader finds the table stream and the locations of the
// tables, which all later steps need, and sets isWide for the names of fonts and styles.
// ReadPieces must come before ReadRuns, which passes on the text.
ParsedDocument97::ParsedDocument97(ImportedDocumentStream& out) : Document(out, Generation::kNew) {
  OpenStorage();
  main_ = ReadRequiredStream(kMainStreamName);
  ReadHeader();
  // This stream may be missing. That is reported when GetPictureStream is called, so a document
  // that doesn't need it can still be read.
  data_ = ReadStream("Data");
  const std::string_view settings = SliceAvailable(table_, tableLocations_[kSettings].offset, kSettingsSize);
  if (settings.size() < kSettingsSize) out.Fail(TFERR_FILE, msg::kWord97CannotRead);
  const auto setting = [&](size_t offset) { return LittleEndianReader(settings).Skip(offset).ReadU16(); };
  enum : size_t {
    kFirstFootnote = 2,
    kTabWidth = 10,
    kFirstEndnote = 52,
    kFootnoteFormat = 492,
    kEndnoteFormat = 494
  };

  ReadPieces();
  characterRuns_ = ReadRuns(kCharacterPages, {1, PageLayout::kBytes});
  paragraphRuns_ = ReadRuns(kParagraphPages, {13, PageLayout::kWordsAfterZero});
  // The first numbers of footnotes and endnotes are stored above two other bits, which the shift
  // removes: a setting of 6 gives 1.
  ReadTables({.sectionSize = 12,
              .commentSize = 30,
              .bookmarkSize = 4,
              .footnotes = {uint32_t{setting(kFirstFootnote)} >> 2, setting(kFootnoteFormat)},
              .endnotes = {uint32_t{setting(kFirstEndnote)} >> 2, setting(kEndnoteFormat)},
              .readStrings = ReadStringsSinceWord97});
  ReadAnchors();
  ReadDrawings();
  ReadFonts();
  ReadStyles(setting(kTabWidth));
  hasEvenPages = setting(0) & 1;
}

// Succeeds if the file is a compound file in which the main stream isn't missing. Other errors of
// that stream are left to ReadRequiredStream. All other paths end in an error, with a message that
// depends on the cause.
void ParsedDocument97::OpenStorage() {
  const ole::Result result = storage.Construct(out.GetPath());
  if (ole::SourcePtr main; result == ole::kOk && storage.OpenStream(kMainStreamName, &main) != ole::kNotFound)
    return;
  // A result of kOk means here that the compound file has no main stream, so it is some other kind
  // of document.
  if (result == ole::kOk || result == ole::kNotCompound) out.Fail(TFERR_FILE, msg::kWord97NotValid);
  if (result == ole::kDamaged) throw common::DamagedBytes();
  // Use the operating system's error code to find out why the file can't be opened.
  const int error = ole::OpenFileSource(out.GetPath()) ? 0 : errno;
  // If the file can be opened this time, error is 0, none of these cases applies, and the general
  // message is used.
  if (error == ENOENT || error == ENOTDIR) out.Fail(TFERR_NOT_FOUND, msg::kWord97NotFound);
  if (error == EACCES) out.Fail(TFERR_FILE, msg::kWord97AccessDenied);
  if (error == EMFILE || error == ENFILE || error == ENOMEM) out.Fail(TFERR_MEMORY, msg::kWord97NoResources);
  out.Fail(TFERR_GENERAL, msg::kWord97CannotAccess);
}

// Any result other than kOk gives std::nullopt, so a stream that can't be opened looks the same as
// one that doesn't exist.
std::optional<std::string> ParsedDocument97::ReadStream(const char* name) const {
  ole::CStream stream;
  return stream.Construct(name, &storage) == ole::kOk ? stream.ReadAll() : std::nullopt;
}

std::string ParsedDocument97::ReadRequiredStream(const char* name) const {
  std::optional<std::string> bytes = ReadStream(name);
  if (!bytes) throw common::DamagedBytes();
  // Without the move, the whole stream would be copied, because *bytes isn't a local variable that
  // is moved on return.
  return std::move(*bytes);
}

// Checks the identifier, the fixed part and the encryption before it reads any lengths or
// locations, so that an encrypted file gets its own message. After the identifier, 2 + 8 leads to
// the flags at 10, and 12 + 20 to the first array at 32.
void ParsedDocument97::ReadHeader() {
  constexpr uint16_t kWideNames = 0x1000;
  LittleEndianReader in(main_);
  if (in.ReadU16() != kWord97Identifier) out.Fail(TFERR_FORMAT, msg::kWord97NotRecognized);
  const uint16_t flags = in.Skip(8).ReadU16();
  if (in.Skip(20).HasReadPastEnd()) out.Fail(TFERR_FILE, msg::kWord97CannotRead);
  if (flags & kEncrypted) out.Fail(TFERR_FORMAT, msg::kWord97Encrypted);
  isWide = flags & kWideNames;

  // LibreOffice and OpenOffice store the name of a developer where Word stores identifiers of programs.
  isFromLibreOffice = in.ReadBytes(2 * in.ReadU16()).starts_with("Caolan");
  // The two readers are initialized from left to right, which must match the order of the arrays
  // in the file. An element has 4 bytes in the first array and 8 in the second, an offset and a
  // size.
  LittleEndianReader lengths(in.ReadBytes(4 * in.ReadU16())), places(in.ReadBytes(8 * in.ReadU16()));
  if (in.HasReadPastEnd()) out.Fail(TFERR_FILE, msg::kWord97CannotRead);
  // The first three numbers aren't lengths of subdocuments.
  ReadLengths(lengths.Skip(12), kSubdocumentCount);
  // Braces guarantee that the offset is read before the size. Function arguments would have no
  // fixed order.
  for (TableLocation& place : tableLocations_) place = {places.ReadU32(), places.ReadU32()};
  // Must come before the check for a fast save, which looks into the piece table. The flag alone
  // doesn't reject a document; there must also be changes.
  tableStream_ = table_ = ReadRequiredStream(GetTableStreamName(flags));
  if ((flags & kFastSaved) && HasFastSavedChanges(GetAvailableTable(kPieces)))
    out.Fail(TFERR_FORMAT, msg::kWord97FastSaved);
}

// Builds the text from pieces, which say where a range of character positions is stored in the
// main stream and how many bytes a character has there.
void ParsedDocument97::ReadPieces() {
  enum : uint8_t { kModifiersOfFastSave = 1, kPieceTable = 2 };
  constexpr uint32_t kNarrow = 1 << 30;
  LittleEndianReader in(SliceAvailable(table_, tableLocations_[kPieces].offset));
  const uint8_t kind = in.ReadU8();
  // Modifiers before the piece table come from a fast save. They are rejected here even if the
  // flag in the header isn't set.
  if (kind == kModifiersOfFastSave) out.Fail(TFERR_FORMAT, msg::kWord97FastSaved);
  if (kind != kPieceTable) out.Fail(TFERR_FILE, msg::kWord97CannotParse);
  const PositionTable stored(in.ReadBytes(in.ReadU32()), 8);
  if (in.HasReadPastEnd()) throw common::DamagedBytes();

  std::vector<DocumentText::Piece> pieces;
  for (size_t i = 0; i < stored.Count(); ++i) {
    const uint32_t place = LittleEndianReader(stored.GetEntry(i)).Skip(2).ReadU32();
    // Bit 30 marks a piece with one byte per character, whose place is stored doubled. 0x40001000
    // means offset 0x800 and one byte per character, while 0x1000 means offset 0x1000 and two
    // bytes.
    pieces.push_back(place & kNarrow ? DocumentText::Piece{stored.GetRange(i), (place & (kNarrow - 1)) / 2, 1}
                                     : DocumentText::Piece{stored.GetRange(i), place, 2});
  }
  // Without pieces, the text is one block between the start and end in the header, at 24 and 28,
  // with one byte per character. Its character positions still begin at 0.
  if (pieces.empty()) {
    LittleEndianReader header(main_);
    const uint32_t start = header.Skip(24).ReadU32(), end = header.ReadU32();
    pieces.push_back({{0, end - start}, start, 1});
  }
  text = DocumentText(main_, std::move(pieces));
}

// The lower 22 bits of an entry are the number of a property page in the main stream. The
// positions in this table aren't used; the runs are built from the pages.
Runs ParsedDocument97::ReadRuns(uint32_t table, PageLayout layout) const {
  constexpr uint32_t kPageNumberBits = 0x3FFFFF;
  const PositionTable stored(Table(table), 4);
  std::vector<uint32_t> pages;
  for (size_t i = 0; i < stored.Count(); ++i)
    pages.push_back(LittleEndianReader(stored.GetEntry(i)).ReadU32() & kPageNumberBits);
  return {main_, pages, layout, text};
}

// Each font has an entry that begins with the size of the rest of the entry. The next byte contains the
// family in bits 4 to 6. The character set is at 4, and the name at 40.
void ParsedDocument97::ReadFonts() {
  out.BeginStage(out.GetMessageIds().fonts);
  out.SendStatus();
  LittleEndianReader in(GetAvailableTable(kFontTable));
  for (in.Skip(4); !in.GetRemainingBytes().empty() && fonts.size() < UINT16_MAX;) {
    // The entry gets its own reader, so that the next entry is found by the stored size, however
    // much of this one is used. Offsets include the size byte: the family is at 1, skipping 2
    // leads to 4, and skipping 35 more leads from 5 to 40.
    LittleEndianReader font(in.ReadBytes(in.ReadU8()));
    const uint8_t family = font.ReadU8() >> 4 & 7, charSet = font.Skip(2).ReadU8();
    fonts.push_back({DecodeName(font.Skip(35).GetRemainingBytes(), isWide), family, charSet});
  }
}

void ParsedDocument97::ReadStyles(uint16_t tabWidth) {
  const auto apply = [&](std::string_view paragraph, std::string_view characters, Style* style) {
    Pap& pap = style->pap;
    // The mask is emptied so that it shows afterwards what this style sets itself. The inherited
    // bits are added again at the end.
    const uint32_t inherited = std::exchange(pap.mask, 0);
    const uint16_t inheritedList = pap.ilfo;
    ApplyModifiers(paragraph, false, &pap, nullptr);
    // Indents that were set over the old list don't count against a new one. If a style changes
    // the list and sets no indents, the list's indents apply; if it keeps the list and sets an
    // indent, that indent is added to the inherited ones.
    if (pap.ilfo != inheritedList) pap.indentsOverList = 0;
    pap.indentsOverList |= pap.mask & Pap::kIndents;
    pap.mask |= inherited;
    // A heading style fixes the outline level, so heading 1 gets level 0 whatever its modifiers
    // say. For other paragraph styles it is the other way round: the properties decide whether the
    // style is a heading.
    if (style->heading) {
      style->pap.lvl = static_cast<uint8_t>(style->heading - 1);
    } else if (style->kind == Style::kParagraph) {
      style->heading = style->pap.GetHeadingDepth();
    }
    ApplyToCharacters(characters, &style->chp);
  };
  styles =
      ReadStyleSheet(Table(kStyleSheet), {.nameCodePage = isWide ? platform::kUtf16 : platform::kWindowsLatin,
                                          .hasEvenSlots = true,
                                          .tabWidth = tabWidth,
                                          .apply = apply});
}

void ParsedDocument97::OnMissingStyle(uint16_t istd) const {
  out.LogOnce(msg::kStyleNotFound, istd);
}

// Prepares the lookups by position and by shape. The identifier of a text box's shape is at 14 in
// its entry; if it occurs twice, the first text stays.
void ParsedDocument97::ReadAnchors() {
  mainShapes_ = PositionTable(GetAvailableTable(kMainShapes), 26);
  headerShapes_ = PositionTable(GetAvailableTable(kHeaderShapes), 26);
  for (const auto& [part, table] :
       {std::pair{kTextBoxes, kTextBoxStories}, {kHeaderTextBoxes, kHeaderTextBoxStories}}) {
    const PositionTable boxes(Table(table), 22);
    for (size_t i = 0; i < boxes.Count(); ++i)
      textBoxes_.emplace(LittleEndianReader(boxes.GetEntry(i)).Skip(14).ReadU32(),
                         GetStoryRange(part, boxes, i));
  }
}

// Takes a position in the whole document. Anchors are supported in the main text and in headers;
// elsewhere, the drawing is logged as damaged and no shapes are returned.
ParsedDocument97::AnchoredShapes ParsedDocument97::GetShapesAt(uint32_t anchor) const {
  const Range headerText = GetSubdocumentRange(kHeaders);
  const bool isInHeader = anchor >= headerText.begin && anchor < headerText.end;
  if (!isInHeader && anchor >= GetSubdocumentRange(kMainText).end) {
    out.LogOnce(msg::kDamagedDrawing, 0);
    return {};
  }
  const PositionTable& shapes = isInHeader ? headerShapes_ : mainShapes_;
  // Positions in the table for headers count from the start of the header text. If that starts at
  // 5000, the anchor 5003 is looked up as 3.
  const std::optional<size_t> found = shapes.Find(isInHeader ? anchor - headerText.begin : anchor);
  if (!found) return {};
  LittleEndianReader entry(shapes.GetEntry(*found));
  const uint32_t identifier = entry.ReadU32();
  const int32_t left = entry.ReadI32(), top = entry.ReadI32(), right = entry.ReadI32(),
                bottom = entry.ReadI32();
  // For an unknown drawing, a shape with just the identifier is returned, so that GetText can
  // still find its text box.
  const auto drawing = drawings_.find(identifier);
  return {drawing == drawings_.end() ? std::vector{Shape{identifier}} : drawing->second,
          LengthBetween(left, right), LengthBetween(top, bottom)};
}

// The result has one range for each shape, in the same order. Shapes without text give empty
// ranges.
std::vector<Range> ParsedDocument97::GetTextBoxesAt(uint32_t anchor) const {
  std::vector<Range> boxes;
  for (const Shape& shape : GetShapesAt(anchor).shapes) boxes.push_back(GetText(shape));
  return boxes;
}

bool ParsedDocument97::HasLogo(Range range) const {
  for (uint32_t position = range.begin; position < range.end; ++position) {
    // Looks up shapes just for characters that stand for a drawing. GetShapesAt would find nothing
    // useful for the others and could log a message.
    if (text[position] != kDrawing) continue;
    const AnchoredShapes anchored = GetShapesAt(position);
    if (std::ranges::any_of(anchored.shapes, [&](const Shape& shape) { return anchored.IsLogo(shape); }))
      return true;
  }
  return false;
}

Range ParsedDocument97::GetText(const Shape& shape) const {
  const auto box = textBoxes_.find(shape.identifier);
  return box == textBoxes_.end() ? Range() : box->second;
}

// The pointer refers to a member, so it is valid as long as the document. Callers must expect
// null.
const std::string* ParsedDocument97::GetPictureStream() const {
  if (!data_) out.Log(msg::kNoDataStream, {out.GetPath()});
  return data_ ? &*data_ : nullptr;
}

}  // namespace word::modern
