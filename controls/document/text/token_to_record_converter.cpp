/*
 * Turns a stream of tokens into records made of paragraphs, runs, marks and tables. AddToken
 * offers a token to six handlers in turn: attribute tokens change pending state, and Append stamps
 * this state on the characters that follow. Text gathers in `paragraph_`, which EndParagraph moves
 * to the last cell of the open table or to the record, and EndRecord moves the record to the
 * fragment. Lengths, covered places and copied bytes are counted for one record at a time. Once a
 * token has caused a fault, later tokens are rejected and no fragment comes out.
 */
#include "controls/document/text/token_to_record_converter.h"

#include <algorithm>
#include <span>
#include <utility>

namespace document {
namespace {

// The maximum number of characters in a record. This is half of the range of 32-bit offsets, so that the sum
// of two offsets can't overflow.
constexpr uint64_t kMaxLength = 0x7FFFFFFF;
// Limits the memory that a record can use for copies of attributes. Without this limit, a small amount of
// stored text could use up all memory, because a few bytes are enough to require another copy of a long list
// of fields, or of the long text of a link.
constexpr uint64_t kMaxCopiedBytes = 256 << 20;

template <class T>
const T& At(uintptr_t word) {
  return *reinterpret_cast<const T*>(word);
}

// A null word yields an empty id, which is how a token clears a style or the highlighter.
tagTAVID IdAt(uintptr_t word) {
  return word ? At<tagTAVID>(word) : tagTAVID{};
}

// The view doesn't own its bytes, which belong to the sender of the token. That's why HandleMark
// copies them into a string.
std::string_view BytesAt(uintptr_t bytes, uintptr_t count) {
  return bytes ? std::string_view(reinterpret_cast<const char*>(bytes), count) : std::string_view();
}

}  // namespace

int TokenToRecordConverter::OnToken(void* builder, uint32_t token, uintptr_t a, uintptr_t b) {
  return static_cast<TokenToRecordConverter*>(builder)->AddToken(token, a, b);
}

// Each of the Handle functions processes certain tokens, and ignores all others.
bool TokenToRecordConverter::AddToken(uint32_t token, uintptr_t a, uintptr_t b) noexcept {
  if (fault_ != Fault::kNone) return false;
  // A hit that ends directly after a link or note, before any other token, is in the popup text of this link
  // or note.
  Link* const before = std::exchange(newLink_, nullptr);
  // `before` is still alive here, because `run_` or `paragraph_` has owned the link since the
  // previous token. TXR_LINK followed at once by TXR_SPAN_A with 0 sets `hasHit`; with a TXR_TEXT
  // in between, it doesn't.
  if (before && token == TXR_SPAN_A && !a) before->hasHit = true;
  try {
    HandleText(token, a, b);
    HandleCharAttribute(token, a, b);
    HandleMark(token, a, b);
    HandleParagraphToken(token, a);
    HandleTableToken(token, a);
    HandleRecordToken(token, a, b);
  } catch (const std::exception&) {
    // The handlers may have stopped halfway, but the fault keeps the partial state from being
    // used.
    fault_ = Fault::kNoMemory;
  }
  return fault_ == Fault::kNone;
}

std::optional<Fragment> TokenToRecordConverter::FinishFragment() {
  // The break always adds a record. If the stream already ended with TXR_RECORD_BREAK, the
  // fragment gets one more record, which contains just an end mark.
  if (!AddToken(TXR_RECORD_BREAK)) return std::nullopt;
  return std::move(fragment_);
}

void TokenToRecordConverter::HandleText(uint32_t token, uintptr_t a, uintptr_t b) {
  switch (token) {
    case TXR_TEXT:
      return AppendText(BytesAt(a, b));
    case TXR_TAB:
      return Append({&kTab, 1});
    case TXR_NEW_LINE:
      return Append({&kLineBreak, 1});
    case TXR_HARD_SPACE:
      return Append({&kHardSpace, 1});
    case TXR_PICTURE:
      // The object belongs to this one character, so it's removed from `run_` again before other
      // text can carry it.
      run_.object = std::make_shared<const Object>(
          Object{IdAt(a), b ? At<tagTAVXPICTURE>(b) : EmptyFormat<tagTAVXPICTURE>()});
      Append({&kObject, 1});
      run_.object = nullptr;
      return;
    case TXR_GENERATE:
      run_.generated = static_cast<uint8_t>(a);
      return Append({&kGenerated, 1});
  }
}

void TokenToRecordConverter::HandleCharAttribute(uint32_t token, uintptr_t a, uintptr_t b) {
  switch (token) {
    case TXR_SPAN_A:
      run_.isHit = a != 0;
      return;
    case TXR_CUSTOM_HEADING:
      run_.isHeading = a != 0;
      return;
    case TXR_CHARFORMAT:
      // In this order, each run states all its attributes afresh, so everything is reset,
      // including hit, heading and link. The old attributes are saved first, because EndField
      // needs them. In the stored order, only the local format changes.
      if (order_ == TokenOrder::kRange) {
        attributesBeforeRun_ = run_.attributes;
        run_ = {};
        attributes_ = {};
        fieldStarts_.clear();
      }
      attributes_.local = MakeCanonical(At<tagTAVCHARA>(a));
      break;
    case TXR_CHAR_STYLE:
      attributes_.style = IdAt(a);
      break;
    case TXR_FIELD:
      // The current list is charged even if the token changes nothing, such as the end of a field
      // that isn't open. This also bounds the total time of the linear searches in long lists.
      CountCopiedBytes(attributes_.fields.size() * sizeof(tagTAVID));
      a ? BeginField(IdAt(b)) : EndField(IdAt(b));
      break;
    case TXR_HIGHLIGHTER:
      attributes_.highlighter = IdAt(a ? b : 0);
      break;
    case TXR_LINK:
      run_.link = MakeLink(a);
      attributes_.linkStyle = IdAt(a ? b : 0);
      break;
    default:
      return;
  }
  attributesChanged_ = true;
}

void TokenToRecordConverter::BeginField(const tagTAVID& field) {
  if (std::ranges::count(attributes_.fields, field) > 0) return;
  attributes_.fields.push_back(field);
  // `length_` counts from the start of the record, but the number of marks only from the start of
  // the paragraph. EndField can still use both: the end mark of a paragraph increases `length_`,
  // so the lengths can be equal only within the same paragraph.
  fieldStarts_.push_back({length_, paragraph_.marks.size()});
}

void TokenToRecordConverter::EndField(const tagTAVID& field) {
  std::vector<tagTAVID>& fields = attributes_.fields;
  const auto open = std::ranges::find(fields, field);
  if (open == fields.end()) return;
  const auto start = fieldStarts_.begin() + (open - fields.begin());
  std::vector<Mark>& marks = paragraph_.marks;
  const std::vector<tagTAVID>& before = attributesBeforeRun_->fields;
  const bool continues = std::ranges::find(before, field) != before.end();
  // A field without characters would leave no trace in the runs, so it becomes a mark. A field
  // that was already in the previous run isn't empty; it just ended there.
  if (start->length == length_ && !continues) {
    CountCopiedBytes((marks.size() - start->markCount) * sizeof(Mark));
    // The mark goes before those added since the field began: if there were two marks then and
    // three now, it's inserted at index 2. It stores the enclosing fields too: ending B in [A, B,
    // C] stores [A, B].
    marks.insert(marks.begin() + static_cast<ptrdiff_t>(start->markCount),
                 {paragraph_.Length(), Mark::Kind::kEmptyField, field, {}, {fields.begin(), open + 1}});
  }
  // Both lists must lose the same index, because `fieldStarts_` is matched to the fields by
  // position.
  fieldStarts_.erase(start);
  fields.erase(open);
}

void TokenToRecordConverter::HandleMark(uint32_t token, uintptr_t a, uintptr_t b) {
  const auto add = [this](Mark::Kind kind, tagTAVID id = {}, std::string_view data = {}) {
    paragraph_.marks.push_back({paragraph_.Length(), kind, id, std::string(data)});
  };
  switch (token) {
    case TXR_JUMPDEST:
    case TXR_BOOKMARK:
      // The writer recognizes destinations and bookmarks by their id, so one without an id is
      // dropped.
      if (IsNone(IdAt(a))) return;
      return add(token == TXR_JUMPDEST ? Mark::Kind::kDestination : Mark::Kind::kBookmark, IdAt(a));
    case TXR_COMMENT:
      return add(Mark::Kind::kComment, {}, BytesAt(a, b));
    case TXR_SCRIPT:
      return add(Mark::Kind::kScript, {}, BytesAt(a, b));
    case TXR_PARA_PROXIMITY:
      return add(Mark::Kind::kParagraphProximity);
    case TXR_SENT_PROXIMITY:
      return add(Mark::Kind::kSentenceProximity);
  }
}

void TokenToRecordConverter::HandleParagraphToken(uint32_t token, uintptr_t a) {
  switch (token) {
    case TXR_END_PARA:
    case kTokenParagraphInCell:
    case kTokenLooseCell:
      return EndParagraph();
    case TXR_PARA_STYLE:
      // Attributes are replaced as a pair that keeps the other half, so style and format can
      // arrive in either order.
      paragraph_.attributes = InternedValue(ParaAttributes{paragraph_.attributes->local, IdAt(a)});
      return;
    case TXR_PARAFORMAT:
      paragraph_.attributes =
          InternedValue(ParaAttributes{MakeCanonical(At<tagTAVPARA>(a)), paragraph_.attributes->style});
      return;
    case TXR_NOTE:
      paragraph_.note = MakeLink(a);
      return;
  }
}

void TokenToRecordConverter::HandleTableToken(uint32_t token, uintptr_t a) {
  if (!table_) {
    if (token == TXR_COLBRK || token == TXR_ROWBRK) EndParagraph();
    if (token != TXR_BEGIN_TABLE) return;
    // Without this, text before the table would end up in its first cell.
    if (!paragraph_.text.empty()) EndParagraph();
    table_.emplace();
    return;
  }
  UnplacedCell& last = table_->cells.back();
  switch (token) {
    case TXR_BEGIN_TABLE:
      fault_ = Fault::kTableInTable;
      return;
    case TXR_TABLEFORMAT:
      return OverlayFormat(table_->format, At<tagTAVTABLE>(a));
    case TXR_CELL:
      // For example, 0x01020002 means 2 columns, 3 rows and a header column. The casts keep one
      // byte of each shifted value.
      last.cell.columns = 1 + static_cast<uint8_t>(a >> kCellColumnsShift);
      last.cell.rows = 1 + static_cast<uint8_t>(a >> kCellRowsShift);
      last.cell.isHeaderColumn = a & kCellHeaderColumn;
      last.cell.isHeaderRow = a & kCellHeaderRow;
      return;
    case TXR_CELLFORMAT:
      last.cell.local = MakeCanonical(At<tagTAVCELL>(a));
      return;
    case TXR_COLBRK:
    case TXR_ROWBRK:
      EndParagraph();
      last.endsRow = token == TXR_ROWBRK;
      // There's always an unfinished last cell, which TXR_END_TABLE closes. A table of 2 by 2
      // cells thus needs TXR_COLBRK, TXR_ROWBRK, TXR_COLBRK and TXR_END_TABLE. Adding a cell can
      // move the others in memory, so `last` must not be used after this.
      table_->cells.emplace_back();
      return;
    case TXR_END_TABLE:
      return EndTable();
  }
}

void TokenToRecordConverter::HandleRecordToken(uint32_t token, uintptr_t a, uintptr_t b) {
  switch (token) {
    case TXR_RECORD_BREAK:
      return EndRecord();
    case TXR_RECORD_ID:
      record_.id = IdAt(a);
      return;
    case TXR_VALUE_A:
      record_.version = static_cast<uint32_t>(a);
      return;
    case TXR_LEVEL_ID:
      record_.level = IdAt(a);
      return;
    case TXR_GROUP:
      // Duplicates are dropped across all group tokens of a record, and the first occurrence
      // determines the order: A, B, A becomes A, B.
      for (const tagTAVID& group : std::span(reinterpret_cast<const tagTAVID*>(a), a ? b : 0))
        if (groups_.insert(group).second) record_.groups.push_back(group);
      return;
    case TXR_PAGE_BREAK:
      record_.hasPageBreak = true;
      return;
    case TXR_FLAG_B:
      record_.isTagged = true;
      return;
    case TXR_FLAG_C:
      record_.isReconciled = true;
      return;
  }
}

LinkPtr TokenToRecordConverter::MakeLink(uintptr_t linkRecord) {
  if (!linkRecord) return nullptr;
  auto link = std::make_shared<Link>(Link::FromApiStruct(At<tagTAVLINKA>(linkRecord)));
  newLink_ = link.get();
  CountCopiedBytes(link->content.size());
  return link;
}

void TokenToRecordConverter::CountCopiedBytes(uint64_t bytes) {
  // This only records the fault. The current token is still processed to its end, and then
  // AddToken returns false.
  if ((copiedBytes_ += bytes) > kMaxCopiedBytes) fault_ = Fault::kTooLong;
}

void TokenToRecordConverter::Append(std::string_view characters) {
  if ((length_ += characters.size()) > kMaxLength) fault_ = Fault::kTooLong;
  // Must happen before the characters are appended, since they take their attributes from `run_`.
  if (std::exchange(attributesChanged_, false)) {
    CountCopiedBytes(attributes_.fields.size() * sizeof(tagTAVID));
    run_.attributes = InternedValue(attributes_);
  }
  paragraph_.Append(characters, run_);
}

void TokenToRecordConverter::AppendText(std::string_view text) {
  uint8_t lowest = ' ';
  // The cast keeps bytes from 0x80 up from counting as negative, and so as lower than a space.
  for (const char c : text) lowest = std::min(lowest, static_cast<uint8_t>(c));
  if (lowest == ' ') {
    // Reserves one more byte, because usually the end mark of the paragraph comes next.
    if (paragraph_.text.empty()) paragraph_.text.reserve(text.size() + 1);
    return Append(text);
  }
  std::string cleaned(text);
  // Replacing instead of removing keeps the length unchanged.
  std::ranges::replace_if(cleaned, IsControl, ' ');
  Append(cleaned);
}

// The end mark is a character with the current attributes. Format, note and marks start anew with
// the next paragraph, but character attributes and open fields continue.
void TokenToRecordConverter::EndParagraph() {
  Append({&kEndMark, 1});
  auto paragraph = std::make_shared<const Paragraph>(std::exchange(paragraph_, {}));
  if (table_) return table_->cells.back().cell.paragraphs.Append(std::move(paragraph));
  record_.blocks.Append({std::move(paragraph)});
}

void TokenToRecordConverter::EndTable() {
  // Must run while `table_` is still set, so that the paragraph goes to the last cell.
  EndParagraph();
  // All tables of a record share one limit, so each gets only what the earlier ones left over.
  TablePtr table = ArrangeTable(table_->format, std::move(table_->cells), kMaxCoveredPlaces - coveredPlaces_);
  table_.reset();
  if (!table) {
    fault_ = Fault::kTableTooLarge;
    return;
  }
  coveredPlaces_ += table->CoveredPlaceCount();
  record_.blocks.Append({.table = std::move(table)});
}

void TokenToRecordConverter::EndRecord() {
  if (table_) EndTable();
  // Runs even directly after a table, so a record always ends with a paragraph outside tables.
  EndParagraph();
  fragment_.push_back(std::exchange(record_, {}));
  length_ = coveredPlaces_ = copiedBytes_ = 0;
  groups_.clear();
  // `run_` and `attributes_` must be reset together, because Append assumes that they match while
  // `attributesChanged_` is false.
  run_ = {};
  attributes_ = {};
  attributesBeforeRun_ = {};
  fieldStarts_.clear();
}

}  // namespace document
