/*
 * Splits each text into runs of characters and codes, and turns them into the codes and text that
 * the receiver gets. `ReadBody` calls the derived class's `ReadStory`, which leads through
 * `ReadText` to the loop in `ReadCodes`. From there, `ProcessCharacters` and `ProcessCode` of the
 * derived class can call the sending functions here, some of which read further texts in the same
 * way. `story_` holds the state of the current text. `ReadNestedText` replaces it for a nested
 * text and puts it back afterwards. The formats in it are compared with those last sent, so each
 * change to what is sent must also update the sent copy.
 */
#include "filters/wordperfect/reading/document_reader.h"

#include <utility>

#include "filters/wordperfect/wordperfect.enu.h"

namespace wp {
namespace {

constexpr size_t kMaxDepth = 16;
// Codes can refer to the same text repeatedly, and each reading counts again. A file of 10,000
// bytes may cause 1,000,000 bytes of work.
constexpr uint64_t kMaxWorkFactor = 100;  // limit for the bytes to process, as a multiple of the file's size
constexpr char kRedlineField[] = "_Redline_";
constexpr uint32_t kRed = 0x0000FF;
constexpr tagTAVBORDER kFrameLine{.space = 60, .width = 20};

}  // namespace

// `MakeStory` uses `version_` and `fontSize_`, so both must stay declared before `story_`.
DocumentReader::DocumentReader(const flt::CFromFilter& filter, ByteRange file, Version version,
                               int32_t fontSize)
    : filter_(filter),
      file_(file),
      out_(filter),
      pictures_(filter, out_),
      version_(version),
      fontSize_(fontSize),
      story_(MakeStory(Kind::kBody)),
      workLimit_(kMaxWorkFactor * file.Size()) {}

// ---- Texts

int32_t DocumentReader::ReadBody(size_t startOffset) {
  const ByteRange body = file_.SliceAvailable(startOffset);
  if (startOffset < Prefix::kSize || startOffset > file_.Size()) {
    ReportDamage(body);
    isBodyCut_ = true;
  } else {
    ReadStory(body);
  }
  CloseStory();
  out_.ReportProgress(100);
  if (replacedCount_) filter_.FltLogMessage(msg::kReplacedCharacters, {replacedCount_});
  if (skippedEquations_) filter_.FltLogMessage(msg::kLostEquations, {skippedEquations_});
  // Exceeding the work limit ends `ReadCodes` without damage, so `isBodyCut_` alone wouldn't show
  // that text is missing.
  return isBodyCut_ || workLimit_.IsExceeded() ? TFERR_FILE : 0;
}

void DocumentReader::ReadText(ByteRange text) {
  if (!CountProcessedBytes(text)) return;
  // The depth is checked before it is increased, so up to 17 texts can be nested.
  if (depth_ > kMaxDepth) return ReportDamage(text);
  const uint32_t disabled = out_.DisabledCount();
  ++depth_;
  // Codes in the text can disable the output. If the text ends before they enable it again, the
  // loop below does so, back to the count from before the text. Otherwise the surrounding text
  // would be lost as well.
  const bool isWhole = ReadCodes(text);
  if (--depth_ == 0 && story_.kind == Kind::kBody) isBodyCut_ = !isWhole;
  while (out_.DisabledCount() > disabled) out_.Enable();
}

bool DocumentReader::ReadCodes(ByteRange rest) {
  // Only the outermost level of the body reports progress, because nested texts can lie anywhere
  // in the file. For a file of 1,000 bytes, a step is 11 bytes, so after offset 25 the next report
  // is due at 33.
  size_t nextReport = depth_ == 1 && story_.kind == Kind::kBody ? 0 : SIZE_MAX;
  while (!workLimit_.IsExceeded()) {
    rest = rest.SliceFrom(ProcessCharacters(rest.Bytes()));
    if (rest.Size() == 0) break;
    ByteRange code;
    // Without a valid size, the start of the next code is unknown, so the rest of the text is
    // given up. Damage inside a code of known size, below, costs only this code.
    if (!ReadOrReportDamage(rest, [&] { code = rest.Slice(0, GetCodeSize(rest)); })) return false;
    rest = rest.SliceFrom(code.Size());
    ReadOrReportDamage(code, [&] { ProcessCode(code, rest); });
    if (const size_t offset = GetOffset(rest); offset >= nextReport) {
      ReportProgress(offset);
      nextReport = (offset / GetProgressStep() + 1) * GetProgressStep();
    }
  }
  return true;
}

DocumentReader::Story DocumentReader::MakeStory(Kind kind) const {
  Story story{.kind = kind, .attributes = MakeAttributes()};
  story.paragraph.setDefault();
  return story;
}

// Processes a text that has its own state. `story` is the state at the start of the text. Returns the state
// at the end of the text.
DocumentReader::Story DocumentReader::ReadNestedText(Story story, ByteRange text) {
  const Story outer = std::exchange(story_, story);
  ReadStory(text);
  // Only now is it known which paragraph is the last one. `CloseStory` then finds the format
  // changed and sends it with the bottom line.
  if (story_.kind == Kind::kBox) story_.frame.setBorderBottom(kFrameLine);
  CloseStory();
  return std::exchange(story_, outer);
}

// Ends whatever is still open, while `story_` is still that of the text that opened it. The link
// and the marked change are ended before the table that may contain them.
void DocumentReader::CloseStory() {
  EndLink();
  SwitchRedline(false);
  EndTable();
  SendChangedParagraphFormat();
  out_.Flush();
}

DocumentReader::Style DocumentReader::ReadStyle(ByteRange codes) {
  out_.SetSilent(true);
  const Story story = ReadNestedText(MakeStory(Kind::kStyle), codes);
  out_.SetSilent(false);
  Style style{story.attributes.GetFormat(), story.paragraph};
  // Values that apply to a single paragraph are otherwise kept apart, but they belong to the style
  // too.
  style.paragraph.Merge(story.thisParagraph);
  return style;
}

// Headers and footers in a table, which occur in letterheads, are sent after the table, because no receiver
// accepts them inside.
void DocumentReader::SendPageText(const PageText& page) {
  if (story_.kind != Kind::kBody || !out_.IsEnabled()) return;
  if (story_.isInTable) return story_.afterTable.push_back(page);
  // If the beginning is rejected, the end must not be sent either.
  if (out_.SendCode(page.begin) != 0) return;
  ReadNestedText(MakeStory(Kind::kHeader), page.text);
  out_.SendCode(page.end);
}

void DocumentReader::SendComment(ByteRange text) {
  if (out_.SendCode(TF_NOTE) != 0) return;
  ReadNestedText(MakeStory(Kind::kNote), text);
  out_.SendCode(TF_END_NOTE);
}

// If the receiver rejects the popup link, the note's text becomes part of the surrounding text.
void DocumentReader::SendNote(ByteRange text) {
  if (!out_.IsEnabled()) return;
  const FLTPOPUPLINK popup;
  BeginLink(TF_POPUP_LINK, &popup);
  Story note = MakeStory(Kind::kNote);
  // With a popup link, the note is separate and may contain tables of its own. If the link was
  // rejected, the note becomes part of the surrounding text, and a table in it would be nested in
  // the table around it.
  note.isInOuterTable = !story_.hasLink && (story_.isInTable || story_.isInOuterTable);
  ReadNestedText(note, text);
  out_.SendCode(TF_START_LINK_TEXT);
  // The mark's format belongs to the outer story, which is current again here. `EndNoteMark` must
  // follow to undo it.
  story_.attributes.SetIsNoteMark(true);
  SendCharacterFormat();
}

void DocumentReader::EndNoteMark() {
  story_.attributes.SetIsNoteMark(false);
  SendCharacterFormat();
  EndLink();
}

void DocumentReader::SendTextBox(ByteRange text) {
  if (!out_.IsEnabled()) return;
  SendChangedParagraphFormat();
  const bool hadRedline = story_.hasRedline;
  // `BreakParagraph` would begin the marked change again right after the break, and so inside the
  // box. It is therefore ended here and resumed only after the box.
  SwitchRedline(false);
  BreakParagraph(TF_RECORD_NEW);

  Story box = MakeStory(Kind::kBox);
  box.isInOuterTable = story_.isInTable || story_.isInOuterTable;
  box.frame.setBorderLeft(kFrameLine);
  box.frame.setBorderTop(kFrameLine);
  box.frame.setBorderRight(kFrameLine);
  // Both formats are sent directly, because `story_` is still the outer text. The box's story
  // records them as sent, so that later comparisons are correct.
  out_.SendCode(TF_PARAFORMAT, &(box.sentParagraph = box.frame));
  out_.SendCode(TF_CHARFORMAT, &box.sentCharacters);
  ReadNestedText(box, text);

  BreakParagraph(TF_RECORD_NEW);
  // The receiver still has the box's formats, so the outer ones are sent without a comparison.
  SendParagraphFormat();
  SendCharacterFormat();
  SwitchRedline(hadRedline);
}

// ---- Limits and errors

void DocumentReader::ReportDamage(ByteRange range) const {
  filter_.FltLogMessage(msg::kDamagedPacket, {static_cast<uint32_t>(GetOffset(range))});
}

bool DocumentReader::CountProcessedBytes(ByteRange bytes) {
  if (workLimit_.IsExceeded()) return false;
  // The additional byte makes empty texts count too, so they can't be read without limit. The
  // damage is logged only when the limit is first exceeded, as later calls return above.
  const bool isAllowed = workLimit_.Count(bytes.Size() + 1);
  if (!isAllowed) ReportDamage(bytes);
  return isAllowed;
}

std::string DocumentReader::Map(Character character) {
  if (std::string text = MapExtended(character, version_, out_.GetLastCharacter()); !text.empty())
    return text;
  // Characters in disabled output don't reach the document, so they aren't counted as replaced.
  replacedCount_ += out_.IsEnabled();
  return "?";
}

void DocumentReader::SendCharacter(Character character) {
  if (!out_.IsEnabled()) return;
  const char32_t letter = FindLetter(character, version_);
  // The current character set is passed along as a hint for the search. If no set has the letter,
  // the text returns to set 0, where `Map` finds an equivalent.
  const auto foreign = letter ? flt::FltFindForeignCharacter(letter, CurrentCharacterSet()) : std::nullopt;
  UseCharacterSet(foreign ? foreign->characterSet : 0);
  out_.Text(foreign ? std::string{foreign->byte} : Map(character));
}

void DocumentReader::SendText(std::string_view text) {
  constexpr auto kIsAscii = [](uint8_t byte) { return byte < 0x80; };
  // ASCII is the same in these character sets, so it needs no change of font. A byte such as 0xE9
  // would be a different letter in a Cyrillic font.
  if (CurrentCharacterSet() != 0 && !std::ranges::all_of(text, kIsAscii)) UseCharacterSet(0);
  out_.Text(text);
}

uint8_t DocumentReader::CurrentCharacterSet() const {
  return story_.sentCharacters.mask & TAVCHAR_FONT ? story_.sentCharacters.charSet : 0;
}

void DocumentReader::UseCharacterSet(uint8_t set) {
  if (set == CurrentCharacterSet() || !out_.IsEnabled()) return;
  flt::CFltChar format = CurrentCharacterFormat();
  const bool hasFace = format.mask & TAVCHAR_FONT;
  // The set is changed only in the format that is sent, not in the attributes. Set 0 thus simply
  // restores the current format. A set needs a font name, so a default is used if no font has been
  // set.
  if (set) format.setFont(hasFace ? std::string(format.fontName) : "Times New Roman", format.fontFamily, set);
  out_.SendCode(TF_CHARFORMAT, &(story_.sentCharacters = format));
}

// ---- Formats

void DocumentReader::SetInitialFontSize(int32_t twentieths) {
  fontSize_ = twentieths;
  // This also drops all attributes that the current text has set so far. Nothing is sent.
  story_.attributes = MakeAttributes();
}

void DocumentReader::SwitchAttribute(uint8_t attribute, bool on) {
  if (attribute == kRedline) return SwitchRedline(on);
  // The number comes from the file and becomes an index, so it is checked before the conversion.
  if (attribute >= kAttributeCount) return;
  story_.attributes.Switch(static_cast<Attribute>(attribute), on);
  SendCharacterFormat();
}

void DocumentReader::SwitchRedline(bool on) {
  if (on == story_.hasRedline || !out_.IsEnabled()) return;
  if (!isRedlineDefined_) {
    flt::CFltChar red;
    red.setFgColorRaw(kRed);
    const tagFLTCHARDEF definition{.mode = FLTDEF_KEEP, .charFormat = &red};
    // The definition is sent once, when it is first needed. If it is refused, `hasRedline` stays
    // false, so no end of a field is sent, and the next attempt tries again.
    isRedlineDefined_ = out_.SendCode(TF_DEFINE_FIELD, kRedlineField, &definition) != TFERR_REFUSED;
    if (!isRedlineDefined_) return;  // headers can't contain this definition, so the text isn't marked
  }
  out_.SendCode(on ? TF_FIELD : TF_END_FIELD, kRedlineField);
  story_.hasRedline = on;
}

flt::CFltChar DocumentReader::CurrentCharacterFormat() const {
  flt::CFltChar format = story_.attributes.GetFormat();
  if (story_.cellCharacters.mask) format.Merge(story_.cellCharacters);
  return format;
}

flt::CFltPara DocumentReader::CurrentParagraphFormat() const {
  flt::CFltPara format = story_.paragraph;
  // The order matters, because a later layer replaces the values of an earlier one.
  for (const flt::CFltPara* layer : {&story_.cellParagraph, &story_.frame, &story_.thisParagraph})
    if (layer->mask) format.Merge(*layer);
  return format;
}

void DocumentReader::SendCharacterFormat() {
  if (out_.IsEnabled()) out_.SendCode(TF_CHARFORMAT, &(story_.sentCharacters = CurrentCharacterFormat()));
}

void DocumentReader::SendParagraphFormat() {
  if (out_.IsEnabled()) out_.SendCode(TF_PARAFORMAT, &(story_.sentParagraph = CurrentParagraphFormat()));
}

void DocumentReader::SendChangedCharacterFormat() {
  if (CurrentCharacterFormat() != story_.sentCharacters) SendCharacterFormat();
}

void DocumentReader::SendChangedParagraphFormat() {
  if (CurrentParagraphFormat() != story_.sentParagraph) SendParagraphFormat();
}

void DocumentReader::SendTab(const tagTAVTAB& tabStop) {
  std::vector<tagTAVTAB>& stops = story_.stops;
  // The list has a fixed maximum, so its last stop gives way. Stops are added only in ascending
  // order: after 720 and 1440, another tab to 720 adds nothing.
  if (stops.size() == TAVPARA_MAX_TABS) stops.pop_back();
  if (tabStop.position > (stops.empty() ? 0 : stops.back().position)) stops.push_back(tabStop);
  // Once a stop at the center or right edge has occurred, this stays true until the paragraph
  // ends, so later stops are sent as well.
  if (story_.hasOwnStops |= tabStop.position >= kTabInMiddle) {
    story_.thisParagraph.setTabs(stops);
    SendParagraphFormat();
  }
  out_.SendCode(TF_TAB);
}

// Ends the paragraph. Marked changes (redline) are sent as a field. A field can't extend beyond its record,
// so it is ended before the break and begun again after it. In a header, a new record would only be a new
// line of the same paragraph, so a new paragraph is sent instead.
void DocumentReader::BreakParagraph(TFCODE code) {
  if (!out_.IsEnabled()) return;
  if (story_.kind == Kind::kHeader) code = TF_END_PARA;
  const bool hadRedline = story_.hasRedline;
  SwitchRedline(false);
  out_.SendCode(code);
  SwitchRedline(hadRedline);
  // Only the first paragraph of a frame has the top line.
  story_.frame.mask &= ~TAVPARA_TOPBORDER;
  ResetParagraph();
}

void DocumentReader::ResetParagraph() {
  // Clearing the sent mask as well makes the next comparison start from a paragraph without
  // formats, as the receiver does after a break.
  story_.thisParagraph.mask = story_.sentParagraph.mask = 0;
  story_.stops.clear();
  story_.hasOwnStops = false;
}

// ---- Links and tables

void DocumentReader::BeginLink(TFCODE code, const void* data) {
  if (!out_.IsEnabled()) return;
  // Links can't be nested, so an open one ends first. `hasLink` is set only if the receiver
  // accepts the new one, which keeps beginnings and ends in pairs.
  EndLink();
  story_.hasLink = out_.SendCode(code, data) == 0;
}

void DocumentReader::EndLink() {
  if (out_.IsEnabled() && std::exchange(story_.hasLink, false)) out_.SendCode(TF_END_LINK);
}

bool DocumentReader::BeginTable(const tagTAVTABLE* format, size_t columnCount) {
  if (!out_.IsEnabled() || story_.isInTable || story_.isInOuterTable) return false;
  SendChangedParagraphFormat();
  // The code takes the column count less one, so 5 columns are sent as 4, and a count of 0 is
  // treated as 1.
  out_.SendCode(TF_BEGIN_TABLE, format, std::clamp<size_t>(columnCount, 1, TAVTABLE_MAX_COLUMNS) - 1);
  story_.beforeTable = story_.paragraph;
  ResetParagraph();
  return story_.isInTable = true;
}

void DocumentReader::ResetCellFormat() {
  const flt::CFltPara& before = story_.beforeTable;
  story_.paragraph.setAlign(before.alignment);
  // `setAlign` also marks the alignment as set. If it wasn't set before the table, the mark is
  // removed again.
  if (!(before.mask & TAVPARA_ALIGNMENT)) story_.paragraph.mask &= ~TAVPARA_ALIGNMENT;
  ResetParagraph();
}

void DocumentReader::EndTable() {
  if (!out_.IsEnabled() || !story_.isInTable) return;
  SendChangedParagraphFormat();
  out_.SendCode(TF_END_TABLE);
  // This must precede the loop below. Otherwise `SendPageText` would only put the headers and
  // footers back into the list.
  story_.isInTable = false;
  story_.cellCharacters.mask = story_.cellParagraph.mask = 0;
  ResetCellFormat();
  SendChangedCharacterFormat();
  for (const PageText& page : std::exchange(story_.afterTable, {})) SendPageText(page);
}

}  // namespace wp
