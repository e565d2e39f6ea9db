/*
 * Follows the codes of the text one by one with a stack of texts, whose bottom item is the text of
 * the records. ProcessCode offers a code first to ProcessText, which counts characters, then to
 * ProcessNesting, which pushes and pops texts, and handles the rest itself. Paragraph and link
 * state lives in the stack items, so it resumes when a nested text ends, while the size of the
 * record is shared. FinishCheck must follow the last code, because a record is otherwise checked
 * only when the next one begins.
 */
#include "validate/document_scan/structure_checker.h"

#include "platform/code_page.h"
#include "validate/validate.enu.h"

namespace validate {
namespace {

// maximum number of characters in version 3.1
constexpr uint64_t kMaxPopupLength = 3900, kMaxResourceLength = 4000;

bool IsAttribute(TFCODE code) {
  switch (code) {
    case TF_JUMPDEST:
    case TF_BOOKMARK:
    case TF_COMMENT:
    case TF_INCLUDE_DEF:
    case TF_INCLUDE_TMF:
    case TF_INCLUDE_FILE:
    case TF_FIELD:
    case TF_PEN:
    case TF_GROUP:
      return true;
    default:
      return false;
  }
}

}  // namespace

bool StructureChecker::ExcludesCode(TFCODE code) const {
  const uint32_t classes = flt::GetCodeInfo(code).classes;
  // Only the innermost text matters: in a popup inside a header, the popup rules apply. The
  // default case covers popups, notes, named popups and captures.
  switch (texts_.back().kind) {
    case Kind::kRecords:
      return classes & TFEXCLUDE_TOP;
    case Kind::kPageLayout:
      return classes & TFEXCLUDE_HEADER;
    case Kind::kInformation:
      return classes & TFEXCLUDE_INFORMATION;
    default:
      return classes & TFEXCLUDE_POPUP;
  }
}

tagFLTPOSINFO StructureChecker::GetPosition() const {
  constexpr uint32_t kAsTheCodeSays = UINT32_MAX;
  return {.kind = FLTPOS_RECORD, .record = data_.GetTfCodeCount(kTotalRecords), .percent = kAsTheCodeSays};
}

void StructureChecker::ProcessCode(const flt::Code& code) {
  if (ProcessText(code) || ProcessNesting(code.code)) return;
  NestingItem& text = texts_.back();
  if (code.code == TF_RECORD_NEW) {
    // A record code within a nested text ends the paragraph there, but neither starts nor counts a
    // record.
    if (IsNested())
      CloseParagraph();
    else
      BeginRecord();
  } else if (code.code == TF_PARA_STYLE) {
    // If several documents share heading levels, a heading can get the same style twice.
    if (text.paraStyles == 0 || !platform::EqualNoCase(text.paraStyle, code.Name())) ++text.paraStyles;
    // Only the last name is kept, so "Normal", "normal" counts as one style, but "Normal",
    // "Quote", "Normal" as three.
    text.paraStyle = code.Name();
  } else if (code.code == TF_BEGIN_TABLE) {
    if (text.paragraphHasText) messages_.FltLogMessage(msg::kTableNeedsParagraph);
  } else if (code.code == TF_END_LINK) {
    // CountCharacters clears the flag, so an object or a tab is enough to serve as link text.
    if (text.awaitsLinkText && data_.reportLevel >= FLTLOG_WARNING)
      messages_.FltLogMessage(msg::kLinkWithoutText);
    text.awaitsLinkText = false;
  } else if (IsAttribute(code.code)) {
    // A record that holds nothing but a bookmark, for example, is therefore not counted as empty.
    recordHasAttributes_ |= !text.isOutsideRecords;
  } else if (flt::FindDefaultLinkStyle(code.code)) {
    text.awaitsLinkText = true;
  }
}

bool StructureChecker::ProcessText(const flt::Code& code) {
  switch (code.code) {
    case TF_TEXT: {
      const size_t length = code.Text().size();
      // Text before the first record code opens a record too, so that CloseRecord checks it.
      recordIsOpen_ |= !texts_.back().isOutsideRecords;
      data_.IncTfCodeCount(kCharacters, static_cast<uint32_t>(length));
      CountCharacters(length);
      return true;
    }
    case TF_TABS:
      data_.IncTfCodeCount(TF_TAB, static_cast<uint32_t>(code.number));
      CountCharacters(code.number);
      return true;
    case TF_END_LINE:
    case TF_TAB:
    case TF_HARD_SPACE:
    case TF_GENERATE:
    case TF_BRIXA_OBJECT:
    case TF_OLE_OBJECT:
    case TF_31_OBJECT:
    case TF_CLASS_OBJECT:
      CountCharacters(1);
      return true;
    case TF_END_PARA:
    case TF_BEGIN_CELL:
    case TF_COLBRK:
      // The code itself counts as a character, so a record with a single blank paragraph has size
      // 1 and is not empty.
      CountCharacters(1);
      [[fallthrough]];
    case TF_PAGE_BREAK:
    case TF_ROWBRK:
    case TF_END_TABLE:
      CloseParagraph();
      return true;
    default:
      return false;
  }
}

// Returns true for an end code even if it doesn't match the innermost text. Such a code leaves the
// stack as it is.
bool StructureChecker::ProcessNesting(TFCODE code) {
  switch (code) {
    case TF_POPUP_LINK:
      NestAttr(Kind::kPopup);
      return true;
    case TF_START_LINK_TEXT:
      // Close the popup first, since the link text belongs to the text around it.
      if (ClosePopup(Kind::kPopup)) texts_.back().awaitsLinkText = true;
      return true;
    case TF_NOTE:
      // Count the note before nesting, so that it belongs to the paragraph that contains it and
      // not to its own text.
      ++texts_.back().notes;
      NestAttr(Kind::kNote);
      return true;
    case TF_END_NOTE:
      ClosePopup(Kind::kNote);
      return true;
    case TF_DEFINE_NAMED_POPUP:
    case TF_RESERVED_D1:
      NestAttr(code == TF_RESERVED_D1 ? Kind::kCapture : Kind::kNamedPopup);
      return true;
    case TF_END_NAMED_POPUP:
    case TF_RESERVED_D2:
      UnNestAttr(code == TF_RESERVED_D2 ? Kind::kCapture : Kind::kNamedPopup);
      return true;
    case TF_HEADER:
    case TF_FOOTER:
      NestAttr(Kind::kPageLayout);
      return true;
    case TF_ABSTRACT:
    case TF_AUTHOR:
    case TF_DEFAULT_QUERY:
    case TF_REMARK:
    case TF_SUBJECT:
      NestAttr(Kind::kInformation);
      return true;
    case TF_END_HEADER:
    case TF_END_FOOTER:
    case TF_END_RESOURCE:
      CloseResource();
      return true;
    default:
      return false;
  }
}

void StructureChecker::CountCharacters(uint64_t characterCount) {
  if (characterCount == 0) return;
  NestingItem& text = texts_.back();
  position_ += characterCount;
  // `position_` covers all texts, `recordSize_` only those in records: 50 characters in a record
  // and 20 in a header add 70 and 50.
  if (!text.isOutsideRecords) recordSize_ += characterCount;
  text.paragraphHasText = true;
  text.awaitsLinkText = false;
}

void StructureChecker::BeginRecord() {
  // The old record must be closed before the count goes up, because messages take the record
  // number from this count.
  CloseRecord();
  data_.IncTfCodeCount(kTotalRecords);
  recordIsOpen_ = true;
  texts_.back().awaitsLinkText = false;
}

void StructureChecker::CloseRecord() {
  if (recordIsOpen_) {
    if (recordSize_ == 0 && !recordHasAttributes_ && data_.reportLevel >= FLTLOG_WARNING)
      data_.IncTfCodeCount(kEmptyRecords);
    if (maxRecordSize_ && recordSize_ > maxRecordSize_)
      LogForRecord(msg::kRecordTooLong, {recordSize_, maxRecordSize_});
  }
  recordSize_ = 0;
  recordHasAttributes_ = false;
  CloseParagraph();
}

void StructureChecker::CloseParagraph() {
  NestingItem& text = texts_.back();
  if (recordIsOpen_ || text.isOutsideRecords) {
    if (text.paraStyles > 1) LogForRecord(msg::kSeveralParagraphStyles, {text.paraStyles});
    if (text.notes > 1) LogForRecord(msg::kSeveralNotes, {text.notes});
  }
  // Reset the counters even if nothing was logged, or they would carry over into the next
  // paragraph.
  text.paraStyles = text.notes = 0;
  text.paragraphHasText = false;
}

void StructureChecker::NestAttr(Kind kind) {
  const bool isInText = kind == Kind::kPopup || kind == Kind::kNote;
  // Popups and notes lie outside the records only if the text around them does; the other kinds
  // always do. `position_` is stored as the start from which UnNestAttr computes the size.
  texts_.push_back({kind, !isInText || texts_.back().isOutsideRecords, position_});
}

std::optional<uint64_t> StructureChecker::UnNestAttr(Kind kind) {
  // Callers never pass kRecords, so the bottom item is never popped and `texts_.back()` stays
  // valid.
  if (texts_.back().kind != kind) return std::nullopt;
  // The nested text must still be on top here, so that its own counters are checked. The size
  // below includes inner texts: a popup from position 100 to 160 has 60 characters, even if 30 of
  // them are in a note.
  CloseParagraph();
  const uint64_t size = position_ - texts_.back().start;
  texts_.pop_back();
  return size;
}

bool StructureChecker::ClosePopup(Kind kind) {
  const std::optional<uint64_t> size = UnNestAttr(kind);
  // If no text was closed, `size` is empty. It then equals no number and is less than any number,
  // so neither message below appears.
  if (size == 0u) messages_.FltLogMessage(msg::kEmptyNote);
  // The top is now the surrounding text. An inner popup isn't measured by itself, as its
  // characters count towards the outer one. A size of 3900 passes, and 3901 is logged.
  const bool isOutermost = texts_.back().kind != Kind::kPopup && texts_.back().kind != Kind::kNote;
  if (data_.rules31 && isOutermost && size > kMaxPopupLength)
    messages_.FltLogMessage(msg::kPopupTooLong, {*size, kMaxPopupLength});
  return size.has_value();
}

void StructureChecker::CloseResource() {
  // The end code doesn't decide which kind is open, so try both. If neither matches, `size` stays
  // empty and nothing happens.
  std::optional<uint64_t> size = UnNestAttr(Kind::kPageLayout);
  if (!size) size = UnNestAttr(Kind::kInformation);
  if (data_.rules31 && size > kMaxResourceLength) messages_.FltLogMessage(msg::kResourceTooLong, {*size});
}

// Logs a message with the position of the current record. The reader has already continued, so its own
// position would be misleading.
void StructureChecker::LogForRecord(uint32_t messageId, flt::Inserts inserts) const {
  tagFLTPOSINFO position = GetPosition();
  if (const Documents::Document* document = documents_.Find(position.record)) {
    position.file = document->path.c_str();
    // The count runs on through all documents, but the message needs the number within the file:
    // record 43 with 40 records before it becomes 3.
    position.record -= document->recordsBefore;
  }
  messages_.FltLogMessage(messageId, GetRecord() ? &position : nullptr, inserts);
}

}  // namespace validate
