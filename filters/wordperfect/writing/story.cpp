/*
 * Turns a stream of text, tabs, breaks, styles, links and table codes into WordPerfect codes, one
 * paragraph at a time. Content collects in `held_`, while `changes_` notes the offsets where the
 * look changes, a tab stands or a line ends. WriteParagraph() replays both into the open table's
 * cell or else the output, and Reach() writes a code only where the wanted format differs from the
 * one in force. Styles are kept as pointers, so they must stay in place while the story uses them.
 * End() comes last, because it closes links and tables and writes what is still held.
 */
#include "filters/wordperfect/writing/story.h"

#include <utility>

#include "filters/kit/note_mark.h"

namespace wp {
namespace {

constexpr size_t kMostOpenStyles = 255;
// Nothing that is wanted equals these.
constexpr uint32_t kUnknownAlignment = UINT32_MAX;
constexpr int32_t kUnknownIndent = INT32_MIN;

flt::CFltChar WithoutAttributes(flt::CFltChar format) {
  format.bold = format.italic = format.underline = format.strikeout = format.outline = format.shadow = 0;
  format.offset = 0;
  return format;
}

}  // namespace

// `normal` refers to the owner's pointer, so a style that is set there later counts for the
// paragraphs written after that.
Story::Story(Encoder& encoder, const Style* const& normal)
    : encoder_(encoder),
      normal_(normal),
      charactersInForce_(WholeCharacters()),
      paragraphInForce_(WholeParagraph()) {
  charactersInForce_.fontSize = encoder.traits.initialFontSize;
}

// ---- What is wanted

Fields& Story::Run() {
  isMarkDue_ = false;
  if (heldMark_) WriteHeldMark();
  lastCharacter_ = 0;
  if (!std::exchange(isLookHeld_, true)) changes_.push_back({held_.Size(), std::nullopt, look_});
  hasContent_ = lineHasContent_ = true;
  return held_;
}

// `text` must not be empty, because its last character is read. A mark that is due is held
// together with its look: EndLink() drops it if nothing else came, while Run() writes it first if
// more content follows.
void Story::Text(std::string_view text) {
  if (encoder_.traits.version == Version::k5 && Characters().hidden) return;  // which can hide nothing
  if (isMarkDue_ &&
      (hasLink_ ? text == encoder_.traits.linkText : flt::IsNoteMark(text, IsRaised(), lastCharacter_))) {
    isMarkDue_ = false;
    heldMark_ = {std::string(text), look_};
    return;
  }
  Fields& out = Run();
  lastCharacter_ = text.back();
  encoder_.Text(out, text, look_.direct.mask & TAVCHAR_FONT ? look_.direct.charSet : 0);
}

flt::CFltChar Story::Characters() const {
  flt::CFltChar format;
  for (const Style* style : look_.styles) format.Merge(style->characters);
  format.Merge(look_.direct);
  return format;
}

bool Story::IsRaised() const {
  const flt::CFltChar format = Characters();
  return format.mask & TAVCHAR_OFFSET && format.offset < 0;
}

// Writes the mark in the look it arrived with. `heldMark_` is emptied first, because Text() calls
// Run(), which would come back here. `isLookHeld_` is cleared on both sides, so that the mark and
// the content after it each record their own look.
void Story::WriteHeldMark() {
  const auto [text, look] = *std::exchange(heldMark_, std::nullopt);
  const Look current = std::exchange(look_, look);
  isLookHeld_ = false;
  Text(text);
  look_ = current;
  isLookHeld_ = false;
}

void Story::Tab() {
  const bool isAfterText = lineHasContent_;
  const size_t offset = Run().Size();
  changes_.push_back({.offset = offset, .tab = ++lineTabs_, .isAfterText = isAfterText});
  // Only a tab behind text in the first line counts, as in "1.", tab, text. A line end among the
  // changes means that this is a later line.
  if (lineTabs_ == 1 && isAfterText)
    hasHangingText_ |=
        std::ranges::none_of(changes_, [](const Change& change) { return change.lineEnd.has_value(); });
}

// The offset is 0 for this entry only, and the next content records the real look again. Run()
// isn't called, so a mark that is due or held stays so and can still be dropped.
Fields& Story::RunOnBaseline() {
  changes_.push_back({held_.Size(), std::nullopt, look_});
  changes_.back().look.direct.setOffset(0);
  isLookHeld_ = false;
  hasContent_ = lineHasContent_ = true;
  return held_;
}

// A record without content gives an empty paragraph when the next record begins. The old paragraph
// must end before `level_` changes, since WriteParagraph() still uses it.
void Story::BeginRecord(const Style* level) {
  EndLink();
  if (std::exchange(hasRecord_, true) || hasContent_) EndParagraph();
  level_ = level;
  paragraphStyle_ = nullptr;
  paragraph_.mask = 0;
  look_ = {};
  isLookHeld_ = false;
}

void Story::EndParagraph() {
  WriteParagraph(Break::kParagraph);
}

void Story::EndLine(Break kind) {
  changes_.push_back({held_.Size(), kind == Break::kPage && table_ ? Break::kLine : kind});
  hasContent_ = true;
  isLookHeld_ = lineHasContent_ = false;
  lineTabs_ = 0;
}

void Story::SetCharacters(const tagTAVCHARA& format) {
  look_.direct = format;
  isLookHeld_ = false;
}

void Story::ApplyStyle(const Style& style) {
  if (style.IsOfParagraphs()) {
    if (outerFormats_.empty()) (style.kind == Style::kLevel ? level_ : paragraphStyle_) = &style;
    return;
  }
  // A style that is applied again moves to the end, so none is listed twice.
  EndStyle(style);
  if (look_.styles.size() < kMostOpenStyles) look_.styles.push_back(&style);
}

// Styles may end in any order: Show() closes those opened after this one and opens them again.
void Story::EndStyle(const Style& style) {
  std::erase(look_.styles, &style);
  isLookHeld_ = false;
}

void Story::BeginLink(std::string_view destination, const Style* style) {
  EndLink();
  encoder_.BeginLink(Run(), destination);
  // Set only now, because Run() clears `isMarkDue_`.
  hasLink_ = isMarkDue_ = true;
  linkStyle_ = style;
  if (style) ApplyStyle(*style);
}

void Story::EndLink() {
  isMarkDue_ = false;
  heldMark_.reset();
  if (!std::exchange(hasLink_, false)) return;
  if (linkStyle_) EndStyle(*linkStyle_);
  encoder_.EndLink(held_);
}

void Story::BeginInnerNote() {
  encoder_.Text(Run(), " ");
  outerFormats_.emplace_back(std::exchange(look_, {}), paragraph_);
  isLookHeld_ = false;
}

bool Story::EndInnerNote() {
  if (outerFormats_.empty()) return false;
  std::tie(look_, paragraph_) = std::move(outerFormats_.back());
  outerFormats_.pop_back();
  isLookHeld_ = false;
  encoder_.Text(Run(), " ");
  return true;
}

void Story::Insert(const Story& text) {
  if (hasContent_) {
    const auto format = std::pair(paragraphStyle_, paragraph_);
    EndParagraph();
    std::tie(paragraphStyle_, paragraph_) = format;
  }
  Fields& out = Target();
  // The inserted text began with the default paragraph format and wrote only differences from it,
  // so that format must hold in front of it.
  Reach(out, WholeParagraph());
  Reach(out, WholeCharacters());
  encoder_.EndLine(out.Append(text.output_), Break::kParagraph);
  // What the inserted text left in force holds from here on. With the old values, Reach() would
  // leave out codes that are needed.
  charactersInForce_ = text.charactersInForce_;
  paragraphInForce_ = text.paragraphInForce_;
  paragraphStyleInForce_ = text.paragraphStyleInForce_;
  hasBeenAligned_ |= text.hasBeenAligned_;
  wasStyled_ = text.wasStyled_;
}

void Story::End() {
  EndLink();
  if (table_) EndTable(nullptr);
  // Codes that show nothing only fill `held_`, and a tab or break only sets `hasContent_`, so both
  // are checked.
  if (hasContent_ || held_.Size() > 0) WriteParagraph(std::nullopt);
}

// ---- Paragraphs

void Story::WriteParagraph(std::optional<Break> end) {
  if (heldMark_) WriteHeldMark();
  Fields& out = Target();
  BeginLine(out, true);
  // Imitates the first indent with a tab: left 720 and first 360 lead to 1080.
  if (!encoder_.traits.hasIndents && hasContent_ && paragraphInForce_.firstIndent > 0)
    encoder_.Tab(out, {paragraphInForce_.leftIndent + paragraphInForce_.firstIndent});
  const std::string_view held = held_;
  size_t written = 0;
  // Offsets never decrease, because each is the size of `held_` when its entry was made. For "ab"
  // with a new look at 1, "a" is written, then the look, then "b" after the loop.
  for (const Change& change : changes_) {
    out.Append(held.substr(written, change.offset - written));
    written = change.offset;
    if (change.lineEnd) {
      FinishLine(out, change.lineEnd);
      BeginLine(out, false);
    } else if (change.tab) {
      WriteTab(out, change);
    } else {
      Show(out, change.look);
    }
  }
  out.Append(held.substr(written));
  FinishLine(out, end);

  held_.Clear();
  changes_.clear();
  hasContent_ = isLookHeld_ = lineHasContent_ = hasHangingText_ = false;
  lastCharacter_ = 0;
  lineTabs_ = 0;
  paragraphStyle_ = nullptr;
  paragraph_.mask = 0;
}

// Where a direct format goes back to the default, a reader must see the style's value changed. So the style's
// formats are reached first. The end of a style that replaces formats brings back what held before it, which
// some readers pass over: to all of them the defaults hold then.
void Story::BeginLine(Fields& out, bool isFirst) {
  const Style* const base = level_ ? level_ : normal_;
  flt::CFltPara wanted = WholeParagraph(base ? &base->paragraph : nullptr);
  paragraphCharacters_ = WholeCharacters(base ? &base->characters : nullptr);
  if (paragraphStyle_) {
    wanted.Merge(paragraphStyle_->paragraph);
    paragraphCharacters_.Merge(paragraphStyle_->characters);
  }
  const bool isReplaced = encoder_.traits.stylesReplaceFormats && (level_ || paragraphStyle_);
  // The exchange stands first so that it runs in each case. A line without styles after one with
  // them needs the defaults too.
  if (std::exchange(wasStyled_, isReplaced) || isReplaced) {
    Reach(out, WholeParagraph());
    Reach(out, WholeCharacters());
  }
  encoder_.BeginParagraphStyles(out, level_, paragraphStyle_);
  const Style* const style = paragraphStyle_ ? paragraphStyle_ : base;
  if (std::exchange(paragraphStyleInForce_, style) != style || isReplaced) {
    Reach(out, paragraphCharacters_);
    Reach(out, wanted);
  }
  if (paragraph_.mask) wanted.Merge(paragraph_);
  if (!isFirst) wanted.firstIndent = 0;
  hangsAt_.reset();
  // With left 720 and first -360, the first tab leads to 720. Where there are no indents, the
  // line's left indent becomes 360.
  if (wanted.firstIndent < 0 && hasHangingText_) {
    hangsAt_ = wanted.leftIndent;
    if (!encoder_.traits.hasIndents) wanted.leftIndent = std::max(wanted.leftIndent + wanted.firstIndent, 0);
  }
  Reach(out, wanted);
}

// Where text ends is not known here. But a stop in the middle or at the edge is seldom passed by what stands
// before it.
void Story::WriteTab(Fields& out, const Change& tab) {
  const flt::CFltPara& format = paragraphInForce_;
  const bool isFirst = tab.tab == 1;
  // The second tab is taken for the second stop, so "left", tab, "middle", tab, "right" fits stops
  // in the middle and at the edge.
  if (tab.tab <= std::min<size_t>(format.tabCount, TAVPARA_MAX_TABS) &&
      format.tabs[tab.tab - 1].position >= kTabInMiddle)
    return encoder_.Tab(out, format.tabs[tab.tab - 1]);
  if (isFirst && !tab.isAfterText)
    return encoder_.Tab(out, {NextStop(format, format.leftIndent + format.firstIndent)});
  if (!isFirst || !hangsAt_) return encoder_.Tab(out, {});
  encoder_.traits.hasIndents ? encoder_.Tab(out, {*hangsAt_}) : encoder_.Hang(out, *hangsAt_);
}

// Attributes are paired codes, and no pair reaches into the next line.
void Story::FinishLine(Fields& out, std::optional<Break> end) {
  EndStylesFrom(out, 0);
  if (AttributesOf(charactersInForce_) != 0) Reach(out, WithoutAttributes(charactersInForce_));
  encoder_.EndParagraphStyles(out, level_, paragraphStyle_, end);
  // Makes the next line write its left indent again, even if it is the same.
  if (!encoder_.traits.hasIndents && (paragraphInForce_.leftIndent || paragraphInForce_.rightIndent))
    paragraphInForce_.leftIndent = kUnknownIndent;
}

void Story::Show(Fields& out, const Look& look) {
  // The common start of both lists stays open. With A, B in force and A, C wanted, B ends and C
  // begins.
  const size_t kept = std::ranges::mismatch(stylesInForce_, look.styles).in1 - stylesInForce_.begin();
  EndStylesFrom(out, kept);
  flt::CFltChar wanted = paragraphCharacters_;
  for (const Style* style : look.styles) wanted.Merge(style->characters);
  for (size_t i = kept; i < look.styles.size(); ++i)
    encoder_.BeginStyle(out, *stylesInForce_.emplace_back(look.styles[i]));
  // The formats of new styles are reached before the direct ones, for the same reason as in
  // BeginLine().
  if (kept < look.styles.size()) Reach(out, wanted);
  if (look.direct.mask) wanted.Merge(look.direct);
  // WordPerfect makes scripts smaller by itself.
  if (wanted.offset != 0) wanted.fontSize = (wanted.fontSize * 100 + kScriptPercent - 1) / kScriptPercent;
  Reach(out, wanted);
}

void Story::EndStylesFrom(Fields& out, size_t first) {
  for (; stylesInForce_.size() > first; stylesInForce_.pop_back())
    encoder_.EndStyle(out, *stylesInForce_.back());
}

void Story::Reach(Fields& out, const flt::CFltChar& wanted) {
  if (const uint32_t which = Differences(charactersInForce_, wanted))
    encoder_.Characters(out, charactersInForce_, wanted, which);
  charactersInForce_ = wanted;
}

void Story::Reach(Fields& out, const flt::CFltPara& wanted) {
  const uint32_t which = Differences(paragraphInForce_, wanted);
  if (!which) return;
  encoder_.Paragraph(out, wanted, which, paragraphCharacters_.fontSize);
  paragraphInForce_ = wanted;
  hasBeenAligned_ |= wanted.alignment != kLeft;
}

// ---- Tables

int32_t Story::TakeTableCode(const flt::Code& code) {
  if (innerTables_ > 0 || (code.code == TF_BEGIN_TABLE && table_)) {
    TakeInnerTableCode(code.code);
    return 0;
  }
  if (code.code == TF_BEGIN_TABLE) {
    if (hasContent_) EndParagraph();
    table_.emplace(code.Data<tagTAVTABLE>());
    EndCell();
    return 0;
  }
  if (!table_) return TFERR_REFUSED;
  switch (code.code) {
    case TF_END_TABLE:
      EndTable(code.Data<tagTAVTABLE>());
      return 0;
    case TF_BEGIN_ROW:
      table_->isFramedByBegins = true;
      EndCell();
      table_->EndRow();
      return 0;
    case TF_ROWBRK:
    case TF_COLBRK:
      if (table_->isFramedByBegins) return TFERR_NOT_HANDLED;
      table_->OpenCell();
      EndCell();
      if (code.code == TF_ROWBRK) table_->EndRow();
      return 0;
    default:
      if (code.code == TF_BEGIN_CELL) EndCell();
      Cell& cell = table_->OpenCell();
      if (code.data) cell.format = *code.Data<tagTAVCELL>();
      if (code.number) cell.spans = flt::CellWord::Of(code.number);
      return 0;
  }
}

// A justification ends with its cell.
void Story::EndCell() {
  // Must come before the table's EndCell(), since the paragraph goes into the open cell. Content
  // without a cell opens one.
  if (table_->HasOpenCell() || hasContent_) WriteParagraph(std::nullopt);
  table_->EndCell();
  if (hasBeenAligned_) paragraphInForce_.alignment = kUnknownAlignment;
}

void Story::EndTable(const tagTAVTABLE* format) {
  EndCell();
  table_->SetFormat(format);
  Fields separator;
  encoder_.EndLine(separator, Break::kParagraph);
  // The grid points to the cells in `table_`, so the table is only discarded after writing.
  if (const Grid grid = table_->LayOut(separator); !grid.rows.empty()) encoder_.WriteTable(output_, grid);
  table_.reset();
}

// Turns the cells of a row into text between tabs. Row begin, cell "a", cell "b" and table end
// give "a", tab, "b" in one paragraph, because codes before the first content add nothing.
void Story::TakeInnerTableCode(TFCODE code) {
  if (code == TF_BEGIN_TABLE) ++innerTables_;
  if (code == TF_END_TABLE) --innerTables_;
  if (!hasContent_ || code == TF_CELLFORMAT) return;
  code == TF_BEGIN_CELL || code == TF_COLBRK ? Tab() : EndParagraph();
}

}  // namespace wp
