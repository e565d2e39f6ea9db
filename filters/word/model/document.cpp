/*
 * Turns the raw tables and format runs of an open Word file into paragraphs, character formats,
 * notes, bookmarks, fields and pictures. A derived class must first supply the text, both run
 * lists, the table locations and the subdocument lengths, because ReadTables checks and merges
 * them before it builds the other lists. Later queries work by position in the whole text: a
 * paragraph is resolved from its style and its own modifiers, and the characters in it start from
 * that result. Stories and field tables store positions relative to their subdocument, so they are
 * converted with the boundaries that ReadLengths has summed up.
 */
#include "filters/word/model/document.h"

#include <algorithm>
#include <filesystem>
#include <utility>

#include "common/exception.h"
#include "filters/kit/number_formatting.h"
#include "filters/kit/style_and_object_name_generator.h"
#include "platform/code_page.h"
#include "platform/metafile_header.h"

namespace word {
namespace {

// The limit is 1 GiB plus 200 times the file size, so a file of 5 MB may unpack 1 GiB plus 1000
// MB. If the size can't be determined, only the fixed part applies, because file_size then returns
// a huge value.
uint64_t GetMaxObjectBytes(const std::string& documentPath) {
  constexpr uint64_t kAlwaysAllowed = 1 << 30, kMaxRatio = 200;
  std::error_code error;
  const uint64_t size = std::filesystem::file_size(documentPath, error);
  return kAlwaysAllowed + (error ? 0 : kMaxRatio * size);
}

}  // namespace

Document::Document(ImportedDocumentStream& out, Generation generation)
    : out(out), generation(generation), objectLimit(GetMaxObjectBytes(out.GetPath())) {}

Paragraph Document::GetParagraphAt(uint32_t position, Tap* row) const {
  const auto [end, stored] = paragraphRuns_.GetRunAt(position);
  LittleEndianReader in(stored);
  Paragraph paragraph{.end = end, .istd = ReadStyleNumber(in)};
  const auto exists = [&](uint16_t istd) {
    return istd < styles.size() && styles[istd].kind == Style::kParagraph;
  };
  // The exchange passes the missing number to the callback and continues with style 0. If style 0
  // isn't a paragraph style either, `noStyle_` takes its place, so the style pointer is never
  // null.
  if (paragraph.istd && !exists(paragraph.istd)) OnMissingStyle(std::exchange(paragraph.istd, 0));
  paragraph.style = exists(paragraph.istd) ? &styles[paragraph.istd] : &noStyle_;

  paragraph.heading = paragraph.style->heading;
  paragraph.pap = paragraph.style->pap;
  // The values of the style stay, but the masks are cleared so that the style's own settings don't
  // count as set by this paragraph. The table flags are cleared too, so they can't come from the
  // style.
  paragraph.pap.mask = 0;
  paragraph.pap.isInTable = paragraph.pap.isRowEnd = false;
  paragraph.chp = paragraph.style->chp;
  paragraph.chp.mask = 0;
  paragraph.chp.run = {};
  ApplyToParagraph(in.GetRemainingBytes(), &paragraph, row);
  if (!FindHeadingStyle(paragraph.heading)) paragraph.heading = 0;
  // This must follow the modifiers, which can set either flag. A row end counts only inside a
  // table.
  paragraph.pap.isRowEnd &= paragraph.pap.isInTable;
  return paragraph;
}

// Starts with the paragraph's character format and applies the run's modifiers to it. Equal runs
// are merged without regard to paragraphs, so `end` can lie after the end of the paragraph, and
// callers must limit it themselves.
Chp Document::GetCharactersAt(uint32_t position, const Paragraph& paragraph, uint32_t* end) const {
  const Runs::Run run = characterRuns_.GetRunAt(position);
  if (end) *end = run.end;
  Chp chp = paragraph.chp;
  ApplyToCharacters(run.modifiers, &chp);
  return chp;
}

// Only Turkish, Baltic and Central European text is converted to Windows-1252. Text in other scripts keeps
// its bytes and gets a font with the matching character set.
uint32_t Document::GetCodePage(const Chp& chp) const {
  constexpr std::pair<uint8_t, uint32_t> kLatin[] = {{162, 1254}, {186, 1257}, {238, 1250}};
  if (generation == Generation::kNew || chp.ftc >= fonts.size()) return 0;
  for (const auto& [charSet, codePage] : kLatin)
    if (fonts[chp.ftc].charSet == charSet) return codePage;
  return 0;
}

uint8_t Document::GetForeignCharacterSet(const Chp& chp) const {
  const uint8_t set = chp.ftc < fonts.size() ? fonts[chp.ftc].charSet : 0;
  if (set == Font::kSymbols) return flt::kSymbolCharacterSet;
  return generation == Generation::kOld && flt::FltForeignCodePage(set) ? set : 0;
}

const Style* Document::FindHeadingStyle(uint32_t headingDepth) const {
  const auto isIt = [&](const Style& style) {
    return style.kind == Style::kParagraph && style.heading == headingDepth;
  };
  const auto found = std::ranges::find_if(styles, isIt);
  // Depth 0 means no heading, but the search would also match ordinary styles with that value, so
  // it is excluded here. The pointer refers to an element of `styles` and becomes invalid if that
  // vector is reallocated.
  return headingDepth && found != styles.end() ? &*found : nullptr;
}

const Style* Document::FindCharacterStyle(uint16_t istd) const {
  const bool exists = istd < styles.size() && styles[istd].kind == Style::kCharacter;
  return exists && istd != kDefaultCharacterStyle ? &styles[istd] : nullptr;
}

// Copies only the formats that the style sets and the run doesn't. If the style's mask is 0b011
// and the run's is 0b001, only 0b010 is copied. The number is recorded even if no such style is
// found.
void Document::ApplyCharacterStyle(uint16_t istd, Chp* chp) const {
  chp->run.istd = istd;
  if (const Style* style = FindCharacterStyle(istd))
    chp->CopyValues(style->chp, style->chp.mask & ~chp->mask);
}

void Document::DefineCells(std::string_view operand, size_t maxCells, size_t flagsSize, Tap* row) const {
  LittleEndianReader in(operand);
  const size_t stored = in.ReadU8(), count = std::min(stored, maxCells);
  // A row of n cells has n + 1 edges. With 5 stored cells and a maximum of 3, this reads 4 edges,
  // and the skip below passes over the other 2, so that the cell entries are read from the right
  // place.
  row->edges.resize(count + 1);
  for (int32_t& edge : row->edges) edge = in.ReadI16();
  in.Skip(2 * (stored - count));
  row->cells.resize(count);
  for (Cell& cell : row->cells) {
    // Consumes the whole flags field, whatever its size, but uses only its first 16 bits.
    cell.flags = LittleEndianReader(in.ReadBytes(flagsSize)).ReadU16();
    for (Border& border : cell.borders) border = ReadBorder(in);
  }
}

void Document::DefineRowBorders(std::string_view operand, Tap* row) const {
  LittleEndianReader in(operand);
  for (Border& border : row->borders) border = ReadBorder(in);
  row->mask |= Tap::kBorders;
}

void Document::DefineShadings(std::string_view operand, Tap* row) const {
  row->shadings.clear();
  for (LittleEndianReader in(operand); in.GetRemainingBytes().size() >= 2;) {
    const uint16_t shd = in.ReadU16();
    // A zero still adds an entry, so that the following shadings keep their index.
    row->shadings.push_back(shd ? std::optional(ConvertShade(shd)) : std::nullopt);
  }
}

void Document::ReadLengths(LittleEndianReader in, size_t count) {
  for (size_t part = 0; part < kSubdocumentCount; ++part) {
    if (part == kComments) in.Skip(4);
    // Each start is the sum of the lengths before it: lengths of 100, 20 and 0 give the starts 0,
    // 100, 120 and 120. Subdocuments from `count` on become empty. The sum has 64 bits so that it
    // can't wrap around before the check.
    const uint64_t end = uint64_t{starts_[part]} + (part < count ? in.ReadU32() : 0);
    if (end > INT32_MAX) throw common::DamagedBytes();
    starts_[part + 1] = static_cast<uint32_t>(end);
  }
}

bool Document::IsStyleUsedOnce(std::string_view name) const {
  const Range range = GetSubdocumentRange(kMainText);
  int count = 0;
  // Stops at the second match, since the result is then already certain.
  for (uint32_t position = range.begin, end; position < range.end && count < 2; position = end) {
    const Paragraph paragraph = GetParagraphAt(position);
    end = std::max(paragraph.end, position + 1);
    if (platform::EqualNoCase(paragraph.style->name, name) && HasText({position, std::min(end, range.end)}))
      ++count;
  }
  return count == 1;
}

Range Document::GetStoryRange(Subdocument part, const PositionTable& stories, size_t index) const {
  const Range story = stories.GetRange(index), whole = GetSubdocumentRange(part);
  const uint32_t length = whole.end - whole.begin;
  // A story that begins outside its subdocument, or is too short for a paragraph mark, gives an
  // empty range. Otherwise, with a subdocument at 100 to 150 and a mark of one character, the
  // story 10 to 30 becomes 110 to 129.
  if (story.begin >= length || story.end - story.begin < paragraphMarkSize_) return {};
  return {whole.begin + story.begin, whole.begin + std::min(story.end - paragraphMarkSize_, length)};
}

bool Document::HasText(Range range) const {
  for (uint32_t position = range.begin; position < range.end; ++position) {
    const char16_t character = text[position];
    if (character == kParagraphMark || character == kLineFeed) continue;
    if (character != kDrawing ||
        std::ranges::any_of(GetTextBoxesAt(position), [&](Range box) { return HasText(box); }))
      return true;
  }
  return false;
}

bool Document::HasWords(Range range) const {
  for (uint32_t position = range.begin; position < range.end; ++position) {
    const char16_t character = text[position];
    if (character == kFieldBegin) {
      // Skips the field's instructions, so only its result counts. A field without matching marks
      // has separator 0, and without the maximum the loop would jump back and never end.
      position = std::max(position, GetFieldAt(position).separator);
    } else if (character > ' ' || character == kPageNumber ||
               (character == kDrawing &&
                std::ranges::any_of(GetTextBoxesAt(position), [&](Range box) { return HasWords(box); }))) {
      return true;
    }
  }
  return false;
}

// Unlike GetAvailableTable, this requires the table to be completely in the stream.
std::string_view Document::Table(uint32_t tableNumber) const {
  return Slice(tableStream_, tableLocations_[tableNumber].offset, tableLocations_[tableNumber].size);
}

std::string_view Document::GetAvailableTable(uint32_t tableNumber) const {
  return SliceAvailable(tableStream_, tableLocations_[tableNumber].offset, tableLocations_[tableNumber].size);
}

void Document::ReadTables(const Layout& layout) {
  // In the order of Subdocument, which differs from the order of the table numbers: footnotes come
  // before headers here.
  constexpr TableNumber kFieldTables[kSubdocumentCount] = {
      kMainFields,    kFootnoteFields, kHeaderFields,       kCommentFields,
      kEndnoteFields, kTextBoxFields,  kHeaderTextBoxFields};
  if (text.Size() < GetSubdocumentRange(kMainText).end) throw common::DamagedBytes();
  // The sections must be read before the paragraphs are merged, because a section end decides
  // whether a break ends a paragraph.
  sections = PositionTable(Table(kSections), layout.sectionSize);
  characterRuns_.MergeEqualRuns();
  // Fails if more runs were joined than the remaining runs and the pieces together: with 10 runs
  // left and 2 pieces, 12 joined runs are accepted and 13 are not. The character runs are then
  // dropped as well.
  if (!paragraphRuns_.MergeIntoParagraphs(text, sections)) {
    out.Log(out.GetMessageIds().lostFormats, {out.GetPath()});
    paragraphRuns_ = characterRuns_ = {};
    hasFormats = false;
  }
  headers = PositionTable(Table(kHeaderStories), 0);
  for (uint32_t part = 0; part < kSubdocumentCount; ++part)
    fieldTables_[part] = PositionTable(Table(kFieldTables[part]), 2);

  ReadNotes(kFootnotes, kFootnoteReferences, layout.footnotes);
  ReadNotes(kEndnotes, kEndnoteReferences, layout.endnotes);
  ReadComments(layout.commentSize);
  // Merges footnotes, endnotes and comments into text order. Notes with the same position stay in
  // the order in which they were read.
  std::ranges::stable_sort(notes, {}, &Note::reference);

  for (const std::u32string& text : layout.readStrings(GetAvailableTable(kInformation)))
    information.push_back(platform::Transliterate(text));
  const std::vector<std::u32string> names = layout.readStrings(GetAvailableTable(kBookmarkNames));
  const PositionTable starts(GetAvailableTable(kBookmarkStarts), layout.bookmarkSize);
  // Names and positions belong together by index, so an empty name is skipped without shifting the
  // others.
  for (size_t i = 0; i < std::min(starts.Count(), names.size()); ++i)
    if (!names[i].empty()) bookmarks.push_back({starts.GetPosition(i), flt::MakeValidName(names[i])});
}

void Document::ReadNotes(Subdocument part, uint32_t table, NoteNumbers numbers) {
  const PositionTable references(Table(table), 2), stories(Table(table + 1), 0);
  auto number = static_cast<int32_t>(numbers.first);
  for (size_t i = 0; i < std::min(references.Count(), stories.Count()); ++i) {
    const bool hasOwnMark = LittleEndianReader(references.GetEntry(i)).ReadU16() == 0;
    // Only notes without their own mark advance the number. If the second of three notes has its
    // own mark, the others get the first and second number.
    notes.push_back({references.GetPosition(i), GetStoryRange(part, stories, i),
                     hasOwnMark ? "" : flt::CreateLinkNumber(number++, numbers.format)});
  }
}

void Document::ReadComments(size_t entrySize) {
  const PositionTable references(Table(kCommentReferences), entrySize),
      stories(Table(kCommentReferences + 1), 0);
  for (size_t i = 0; i < std::min(references.Count(), stories.Count()); ++i) {
    LittleEndianReader entry(references.GetEntry(i));
    notes.push_back({references.GetPosition(i), GetStoryRange(kComments, stories, i),
                     DecodeName(ReadString(entry, isWide), isWide) + std::to_string(i + 1)});
  }
}

void Document::MatchFieldMarks() const {
  // Contains the indices of the fields that are still open, innermost last. Indices stay valid
  // when `fields_` grows, which pointers wouldn't.
  std::vector<size_t> open;
  for (uint32_t position = 0, size = text.Size(); position < size; ++position) {
    const char16_t mark = text[position];
    if (mark == kFieldBegin) {
      open.push_back(fields_.size());
      fields_.push_back({position});
    } else if ((mark == kFieldSeparator || mark == kFieldEnd) && !open.empty()) {
      Field& field = fields_[open.back()];
      // The first separator counts. An end mark fills in for a missing one: marks at 5, 9 and 14
      // give {5, 9, 14}, and without the separator {5, 14, 14}.
      if (!field.separator) field.separator = position;
      if (mark == kFieldSeparator) continue;
      field.end = position;
      open.pop_back();
    }
  }
}

Field Document::GetFieldAt(uint32_t position) const {
  if (fields_.empty()) MatchFieldMarks();
  // The binary search works because fields are appended in the order of their begin marks, even
  // when nested.
  const auto field = std::ranges::lower_bound(fields_, position, {}, &Field::begin);
  return field != fields_.end() && field->begin == position ? *field : Field{position};
}

std::optional<uint8_t> Document::GetFieldTypeAt(uint32_t position) const {
  // Finds the last subdocument that starts at or before the position, which passes over empty
  // ones: with starts 0, 100, 100 and 150, position 100 belongs to the third. A position after the
  // last subdocument yields kSubdocumentCount.
  const size_t part = std::ranges::upper_bound(starts_, position) - starts_.begin() - 1;
  if (part >= kSubdocumentCount) return std::nullopt;
  const std::optional<size_t> index = fieldTables_[part].Find(position - starts_[part]);
  return index ? std::optional<uint8_t>(fieldTables_[part].GetEntry(*index)[1]) : std::nullopt;
}

std::optional<PictureFile> Document::ReadPicture(const StoredPicture& stored) const {
  const auto& [kind, device, data] = stored;
  std::optional<PictureFile> picture;
  if (kind != StoredPicture::kTiff) {
    // Any kind other than kTiff and kBitmap is tried as a metafile.
    picture = kind == StoredPicture::kBitmap ? ParseBitmap(data, device) : ParseMetafile(std::string(data));
  } else if (data.starts_with("II") || data.starts_with("MM")) {
    picture = {std::string(data), "tif", "Picture"};
  }
  if (!picture) out.Log(out.GetMessageIds().unreadableObject);
  return picture;
}

std::optional<PictureFile> ParseMetafile(std::string bytes) {
  const bool isEnhanced = platform::IsEnhancedMetafile(bytes);
  if (!isEnhanced && !platform::IsWindowsMetafile(bytes)) return std::nullopt;
  return PictureFile{std::move(bytes), isEnhanced ? "emf" : "wmf", "Metafile"};
}

std::optional<PictureFile> ParseBitmap(std::string_view bytes, const platform::DeviceBitmap& device) {
  // Tries three forms in turn: a complete bitmap file, data that describes its own format, and
  // finally raw data in the format given by `device`.
  std::optional<std::string> file =
      bytes.starts_with("BM") ? std::string(bytes) : platform::MakeBitmapFile(bytes);
  if (!file) file = platform::MakeBitmapFile(device, bytes);
  if (!file) return std::nullopt;
  return PictureFile{std::move(*file), "bmp", "Bitmap"};
}

}  // namespace word
