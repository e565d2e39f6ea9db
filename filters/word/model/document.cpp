#include "filters/word/model/document.h"

#include <algorithm>
#include <utility>

#include "common/exception.h"
#include "filters/kit/names.h"
#include "filters/kit/number_text.h"
#include "platform/code_page.h"
#include "platform/metafile_header.h"

namespace word {

Paragraph Document::ParagraphAt(uint32_t position, Tap* row) const {
  const auto [end, stored] = paragraphRuns_.At(position);
  Cursor in(stored);
  Paragraph paragraph{.end = end, .istd = TakeStyle(in)};
  const auto exists = [&](uint16_t istd) {
    return istd < styles.size() && styles[istd].kind == Style::kParagraph;
  };
  if (paragraph.istd && !exists(paragraph.istd)) OnMissingStyle(std::exchange(paragraph.istd, 0));
  paragraph.style = exists(paragraph.istd) ? &styles[paragraph.istd] : &noStyle_;

  paragraph.heading = paragraph.style->heading;
  paragraph.pap = paragraph.style->pap;
  paragraph.pap.mask = 0;
  paragraph.pap.isInTable = paragraph.pap.isRowEnd = false;
  paragraph.chp = paragraph.style->chp;
  paragraph.chp.mask = 0;
  paragraph.chp.run = {};
  ApplyToParagraph(in.Rest(), &paragraph, row);
  if (!FindLevel(paragraph.heading)) paragraph.heading = 0;
  paragraph.pap.isRowEnd &= paragraph.pap.isInTable;
  return paragraph;
}

Chp Document::CharactersAt(uint32_t position, const Paragraph& paragraph, uint32_t* end) const {
  const Runs::Run run = characterRuns_.At(position);
  if (end) *end = run.end;
  Chp chp = paragraph.chp;
  ApplyToCharacters(run.modifiers, &chp);
  return chp;
}

// Turkish, Baltic and Central European. Other scripts stay as they are stored, in fonts of their own sets.
uint32_t Document::CodePageOf(const Chp& chp) const {
  constexpr std::pair<uint8_t, uint32_t> kLatin[] = {{162, 1254}, {186, 1257}, {238, 1250}};
  if (generation == Generation::kNew || chp.ftc >= fonts.size()) return 0;
  for (const auto& [charSet, codePage] : kLatin)
    if (fonts[chp.ftc].charSet == charSet) return codePage;
  return 0;
}

uint8_t Document::ForeignSetOf(const Chp& chp) const {
  const uint8_t set = chp.ftc < fonts.size() ? fonts[chp.ftc].charSet : 0;
  if (set == Font::kSymbols) return flt::kSymbolCharacterSet;
  return generation == Generation::kOld && flt::FltForeignCodePage(set) ? set : 0;
}

const Style* Document::FindLevel(uint32_t heading) const {
  const auto isIt = [&](const Style& style) {
    return style.kind == Style::kParagraph && style.heading == heading;
  };
  const auto found = std::ranges::find_if(styles, isIt);
  return heading && found != styles.end() ? &*found : nullptr;
}

const Style* Document::FindCharacterStyle(uint16_t istd) const {
  const bool exists = istd < styles.size() && styles[istd].kind == Style::kCharacter;
  return exists && istd != kDefaultCharacterStyle ? &styles[istd] : nullptr;
}

void Document::ChooseCharacterStyle(uint16_t istd, Chp* chp) const {
  chp->run.istd = istd;
  if (const Style* style = FindCharacterStyle(istd)) chp->Take(style->chp, style->chp.mask & ~chp->mask);
}

void Document::DefineCells(std::string_view operand, size_t most, size_t flagsSize, Tap* row) const {
  Cursor in(operand);
  const size_t stored = in.U8(), count = std::min(stored, most);
  row->edges.resize(count + 1);
  for (int32_t& edge : row->edges) edge = in.I16();
  in.Skip(2 * (stored - count));
  row->cells.resize(count);
  for (Cell& cell : row->cells) {
    cell.flags = Cursor(in.Take(flagsSize)).U16();
    for (Border& border : cell.borders) border = TakeBorder(in);
  }
}

void Document::DefineRowBorders(std::string_view operand, Tap* row) const {
  Cursor in(operand);
  for (Border& border : row->borders) border = TakeBorder(in);
  row->mask |= Tap::kBorders;
}

void Document::DefineShadings(std::string_view operand, Tap* row) const {
  row->shadings.clear();
  for (Cursor in(operand); in.Rest().size() >= 2;) {
    const uint16_t shd = in.U16();
    row->shadings.push_back(shd ? std::optional(ConvertShade(shd, generation)) : std::nullopt);
  }
}

void Document::ReadLengths(Cursor in, size_t count) {
  for (size_t part = 0; part < kSubdocumentCount; ++part) {
    if (part == kComments) in.Skip(4);
    const uint64_t end = uint64_t{starts_[part]} + (part < count ? in.U32() : 0);
    if (end > INT32_MAX) throw common::DamagedBytes();
    starts_[part + 1] = static_cast<uint32_t>(end);
  }
}

Range Document::StoryOf(Subdocument part, const PositionTable& stories, size_t index) const {
  const Range story = stories.RangeAt(index), whole = RangeOf(part);
  const uint32_t length = whole.end - whole.begin;
  if (story.begin >= length || story.end - story.begin < paragraphMarkSize_) return {};
  return {whole.begin + story.begin, whole.begin + std::min(story.end - paragraphMarkSize_, length)};
}

bool Document::HasText(Range range) const {
  for (uint32_t position = range.begin; position < range.end; ++position) {
    const char16_t character = text[position];
    if (character == kParagraphMark || character == kLineFeed) continue;
    if (character != kDrawing ||
        std::ranges::any_of(TextBoxesAt(position), [&](Range box) { return HasText(box); }))
      return true;
  }
  return false;
}

std::string_view Document::Table(uint32_t number) const {
  return Slice(tableStream_, places_[number].offset, places_[number].size);
}

std::string_view Document::TableOrLess(uint32_t number) const {
  return SliceOrLess(tableStream_, places_[number].offset, places_[number].size);
}

void Document::ReadTables(const Layout& layout) {
  constexpr TableNumber kFieldTables[kSubdocumentCount] = {
      kMainFields,    kFootnoteFields, kHeaderFields,       kCommentFields,
      kEndnoteFields, kTextBoxFields,  kHeaderTextBoxFields};
  if (text.Size() < RangeOf(kMainText).end) throw common::DamagedBytes();
  sections = PositionTable(Table(kSections), layout.sectionSize);
  characterRuns_.JoinEqual();
  if (!paragraphRuns_.JoinToParagraphs(text, sections)) {
    out.Log(out.GetTexts().lostFormats, {out.GetPath()});
    paragraphRuns_ = characterRuns_ = {};
    hasFormats = false;
  }
  headers = PositionTable(Table(kHeaderStories), 0);
  for (uint32_t part = 0; part < kSubdocumentCount; ++part)
    fieldTables_[part] = PositionTable(Table(kFieldTables[part]), 2);

  ReadNotes(kFootnotes, kFootnoteReferences, layout.footnotes);
  ReadNotes(kEndnotes, kEndnoteReferences, layout.endnotes);
  ReadComments(layout.commentSize);
  std::ranges::stable_sort(notes, {}, &Note::reference);

  for (const std::u32string& text : layout.readStrings(TableOrLess(kInformation)))
    information.push_back(platform::ToNearest(text));
  const std::vector<std::u32string> names = layout.readStrings(TableOrLess(kBookmarkNames));
  const PositionTable starts(TableOrLess(kBookmarkStarts), layout.bookmarkSize);
  for (size_t i = 0; i < std::min(starts.Count(), names.size()); ++i)
    if (!names[i].empty()) bookmarks.push_back({starts.Position(i), flt::MakeName(names[i])});
}

void Document::ReadNotes(Subdocument part, uint32_t table, NoteNumbers numbers) {
  const PositionTable references(Table(table), 2), stories(Table(table + 1), 0);
  auto number = static_cast<int32_t>(numbers.first);
  for (size_t i = 0; i < std::min(references.Count(), stories.Count()); ++i) {
    const bool hasOwnMark = Cursor(references.Entry(i)).U16() == 0;
    notes.push_back({references.Position(i), StoryOf(part, stories, i),
                     hasOwnMark ? "" : flt::CreateLinkNumber(number++, numbers.format)});
  }
}

void Document::ReadComments(size_t entrySize) {
  const PositionTable references(Table(kCommentReferences), entrySize),
      stories(Table(kCommentReferences + 1), 0);
  for (size_t i = 0; i < std::min(references.Count(), stories.Count()); ++i) {
    Cursor entry(references.Entry(i));
    notes.push_back({references.Position(i), StoryOf(kComments, stories, i),
                     DecodeName(TakeString(entry, isWide), isWide) + std::to_string(i + 1)});
  }
}

void Document::MatchFieldMarks() const {
  std::vector<size_t> open;
  for (uint32_t position = 0, size = text.Size(); position < size; ++position) {
    const char16_t mark = text[position];
    if (mark == kFieldBegin) {
      open.push_back(fields_.size());
      fields_.push_back({position});
    } else if ((mark == kFieldSeparator || mark == kFieldEnd) && !open.empty()) {
      Field& field = fields_[open.back()];
      if (!field.separator) field.separator = position;
      if (mark == kFieldSeparator) continue;
      field.end = position;
      open.pop_back();
    }
  }
}

Field Document::FieldAt(uint32_t position) const {
  if (fields_.empty()) MatchFieldMarks();
  const auto field = std::ranges::lower_bound(fields_, position, {}, &Field::begin);
  return field != fields_.end() && field->begin == position ? *field : Field{position};
}

std::optional<uint8_t> Document::FieldTypeAt(uint32_t position) const {
  const size_t part = std::ranges::upper_bound(starts_, position) - starts_.begin() - 1;
  if (part >= kSubdocumentCount) return std::nullopt;
  const std::optional<size_t> index = fieldTables_[part].Find(position - starts_[part]);
  return index ? std::optional<uint8_t>(fieldTables_[part].Entry(*index)[1]) : std::nullopt;
}

std::optional<PictureFile> Document::ReadPicture(const StoredPicture& stored) const {
  const auto& [kind, device, data] = stored;
  std::optional<PictureFile> picture;
  if (kind != StoredPicture::kTiff) {
    picture = kind == StoredPicture::kBitmap ? AsBitmap(data, device) : AsMetafile(std::string(data));
  } else if (data.starts_with("II") || data.starts_with("MM")) {
    picture = {std::string(data), "tif", "Picture"};
  }
  if (!picture) out.Log(out.GetTexts().unreadableObject);
  return picture;
}

std::optional<PictureFile> AsMetafile(std::string bytes) {
  const bool isEnhanced = platform::IsEnhancedMetafile(bytes);
  if (!isEnhanced && !platform::IsWindowsMetafile(bytes)) return std::nullopt;
  return PictureFile{std::move(bytes), isEnhanced ? "emf" : "wmf", "Metafile"};
}

std::optional<PictureFile> AsBitmap(std::string_view bytes, const platform::DeviceBitmap& device) {
  std::optional<std::string> file =
      bytes.starts_with("BM") ? std::string(bytes) : platform::BitmapToFile(bytes);
  if (!file) file = platform::BitmapToFile(device, bytes);
  if (!file) return std::nullopt;
  return PictureFile{std::move(*file), "bmp", "Bitmap"};
}

}  // namespace word
