#include "filters/html/text/buffered_text_writer.h"

namespace html {
namespace {

constexpr size_t kDeepestList = 40;
// The estimated width of a character, in twips. This is about the width in a fixed-width font, because
// columns that are too wide are better than columns that are too narrow.
constexpr size_t kCharacterWidth = 145;
constexpr int32_t kUnknownPictureWidth = 4320;

}  // namespace

void BufferedTextWriter::AddSpace() {
  if (lineHasContent_ && !pendingSpace_) pendingSpace_ = format_;
}

void BufferedTextWriter::Text(std::string_view text) {
  // Some HTML editors leave empty headings with a no-break space in the page. These are ignored.
  const bool isBlank = text.find_first_not_of('\xA0') == text.npos;
  if (text.empty() || (level_ && isBlank)) return;
  BeginContent();
  WidenLine(text.size() * kCharacterWidth);
  out_.SendText(text);
  previous_ = text.back();
}

void BufferedTextWriter::AddTab() {
  pendingSpace_.reset();
  BeginContent();
  previous_ = '\0';
  WidenLine(kListIndent);
  out_.Send(TF_TAB);
}

void BufferedTextWriter::EndLine() {
  pendingSpace_.reset();
  BeginParagraph();
  out_.Send(TF_END_LINE);
  lineHasContent_ = false;
  lineWidth_ = 0;
}

void BufferedTextWriter::Picture(const std::string& name, PictureSize ownSize, PictureSize requestedSize) {
  BeginContent();
  previous_ = '\0';
  const int32_t width = requestedSize.width ? requestedSize.width : ownSize.width;
  WidenLine(width ? width : kUnknownPictureWidth);
  auto placement = flt::NewRecord<tagTAVXPICTURE>();
  placement.width = requestedSize.width;
  placement.height = requestedSize.height;
  out_.Send(TF_BRIXA_OBJECT, name.c_str(), &placement);
}

void BufferedTextWriter::EndLineIfTextFollows() {
  BeginParagraph();
  BreakLine();
}

void BufferedTextWriter::BeginListItem(std::string bullet) {
  BreakParagraph();
  InterruptLink();
  if (listDepth_ > 0) paragraphFormat_.setFirstIndent(kBulletIndent);
  bullet_ = std::move(bullet);
  bulletFormat_ = format_;
  paragraph_ = Paragraph::kBullet;
}

void BufferedTextWriter::EndListItem() {
  if (paragraph_ == Paragraph::kBullet) ResetParagraph();
}

// Writes the bullet of a list item that doesn't begin with text. This is necessary before a heading, a table
// or a nested list, because these end the bullet's paragraph.
void BufferedTextWriter::WritePendingBullet() {
  if (paragraph_ == Paragraph::kBullet) BeginParagraph();
}

void BufferedTextWriter::WidenLine(size_t twips) {
  width_ = std::max(width_, lineWidth_ += twips);
}

int32_t BufferedTextWriter::TakeMaxLineWidth() {
  lineWidth_ = 0;
  return static_cast<int32_t>(std::min<size_t>(std::exchange(width_, 0), INT16_MAX));
}

void BufferedTextWriter::BeginNote(const FLTNOTE& note) {
  InterruptLink();
  BeginParagraph();
  out_.Send(TF_NOTE, &note);
}

void BufferedTextWriter::BeginContent() {
  BeginParagraph();
  if (pendingSpace_) {
    SendCharacterFormat(*pendingSpace_);
    WidenLine(kCharacterWidth);
    out_.SendText(" ");
    pendingSpace_.reset();
  }
  SendDestinations();
  SendCharacterFormat(format_);
  if (link_ && !isLinkSent_) SendLink();
  lineHasContent_ = true;
}

void BufferedTextWriter::BeginRecord() {
  const bool isNew = std::exchange(isRecordPending_, false);
  if (isNew || level_) out_.Send(isNew ? TF_RECORD_NEW : TF_APPLY_LEVEL, std::exchange(level_, nullptr));
  isRecordUsed_ = isDocumentUsed_ = true;
}

void BufferedTextWriter::BeginParagraph() {
  if (std::exchange(endsLine_, false)) out_.Send(TF_END_LINE);
  const Paragraph before = std::exchange(paragraph_, Paragraph::kContent);
  if (before == Paragraph::kContent) return;
  BeginRecord();
  EndPendingParagraph();
  if (style_) out_.Send(TF_PARA_STYLE, style_);
  flt::CFltPara format = persistentFormat_;
  if (listDepth_ > 0) format.setLeftIndent(listDepth_ * kListIndent);
  lineWidth_ = listDepth_ * kListIndent;
  const int32_t gap = std::exchange(gap_, 0);
  if (std::exchange(isAfterParagraph_, true) && gap) format.setSpaceBefore(gap);
  format.Merge(paragraphFormat_);
  if (format.mask) out_.Send(TF_PARAFORMAT, &format);
  if (before != Paragraph::kBullet) return;
  SendCharacterFormat(bulletFormat_);
  out_.SendText(bullet_);
  out_.Send(TF_TAB);
}

void BufferedTextWriter::EndPendingParagraph() {
  if (!std::exchange(endsParagraph_, false)) return;
  out_.Send(TF_END_PARA);
  status_.StatusUpdate();
}

void BufferedTextWriter::ResetParagraph() {
  paragraph_ = Paragraph::kEmpty;
  endsLine_ = lineHasContent_ = false;
  pendingSpace_.reset();
  paragraphFormat_.mask = 0;
  style_ = nullptr;
}

void BufferedTextWriter::BreakLine() {
  endsLine_ = true;
  lineHasContent_ = false;
  lineWidth_ = 0;
  pendingSpace_.reset();
}

void BufferedTextWriter::BreakParagraph() {
  WritePendingBullet();
  endsParagraph_ |= paragraph_ == Paragraph::kContent;
  ResetParagraph();
}

void BufferedTextWriter::BreakRecord(const char* level) {
  if (isInTable_ || (!level && (level_ || (link_ && !hasLevel_)))) return BreakParagraph();
  WritePendingBullet();
  InterruptLink();
  // There is always an empty line after a record that ends with a table, so no more space is added.
  if (paragraph_ == Paragraph::kAfterTable) isAfterParagraph_ = false;
  if (isRecordUsed_) {
    isRecordPending_ = true;
    sentFormat_.mask = 0;
  }
  isRecordUsed_ = endsParagraph_ = false;
  level_ = level;
  hasLevel_ = level != nullptr;
  ResetParagraph();
  status_.StatusUpdate();
}

void BufferedTextWriter::EndHeading() {
  level_ = nullptr;
  BreakRecord();
}

void BufferedTextWriter::EndDocument() {
  EndListItem();
  EndLink();
  level_ = nullptr;
  // Destinations after the last content belong to the record with this content. If the document has no
  // content, the destinations get a record of their own.
  if (!isDocumentUsed_ && !destinations_.empty()) BeginRecord();
  SendDestinations();
  isDocumentUsed_ = false;
  format_.mask = persistentFormat_.mask = 0;
  listDepth_ = 0;
  BreakRecord();
}

void BufferedTextWriter::SetListDepth(size_t depth) {
  listDepth_ = static_cast<int32_t>(std::min(depth, kDeepestList));
}

void BufferedTextWriter::SendCharacterFormat(const flt::CFltChar& format) {
  if (format == sentFormat_) return;
  sentFormat_ = format;
  out_.Send(TF_CHARFORMAT, &format);
}

void BufferedTextWriter::SendDestinations() {
  for (const std::string& name : destinations_) out_.Send(TF_JUMPDEST, name.c_str());
  destinations_.clear();
}

void BufferedTextWriter::BeginLink(Link link) {
  InterruptLink();
  link_ = std::move(link);
}

void BufferedTextWriter::EndLink() {
  InterruptLink();
  link_.reset();
}

// Ends the link in the output. If more content of the link follows, the link is begun again.
void BufferedTextWriter::InterruptLink() {
  if (std::exchange(isLinkSent_, false)) out_.Send(TF_END_LINK);
}

void BufferedTextWriter::SendLink() {
  const char* target = link_->target.c_str();
  if (link_->code == TF_JUMP_LINK) {
    const FLTJUMPLINK jump{.style = "Jump", .destination = target};
    out_.Send(TF_JUMP_LINK, &jump);
  } else if (link_->code == TF_PROGRAM_LINK) {
    const FLTPROGRAMLINK program{.style = "Program", .command = target};
    out_.Send(TF_PROGRAM_LINK, &program);
  } else {
    out_.Send(link_->code, target, link_->code == TF_WWW_URL_LINK ? "Web" : nullptr);
  }
  isLinkSent_ = true;
}

void BufferedTextWriter::BeginTable(const tagTAVTABLE* format, uint32_t flags) {
  WritePendingBullet();
  InterruptLink();
  endsParagraph_ |= paragraph_ != Paragraph::kEmpty;
  EndPendingParagraph();
  ResetParagraph();
  BeginRecord();
  out_.Send(TF_BEGIN_TABLE, format, flags);
}

// A link can't continue in the next cell, so it is interrupted here.
void BufferedTextWriter::LeaveCell() {
  InterruptLink();
  endsParagraph_ = isAfterParagraph_ = false;
  gap_ = 0;
  ResetParagraph();
}

void BufferedTextWriter::BeginRow() {
  LeaveCell();
  out_.Send(TF_BEGIN_ROW);
  status_.StatusUpdate();
}

void BufferedTextWriter::BeginCell(const tagTAVCELL& format, flt::CellAttributes attributes) {
  LeaveCell();
  out_.Send(TF_BEGIN_CELL, &format, attributes.Pack());
}

void BufferedTextWriter::EndTable(const tagTAVTABLE* format) {
  LeaveCell();
  out_.Send(TF_END_TABLE, format);
  paragraph_ = Paragraph::kAfterTable;
  isAfterParagraph_ = true;
}

void BufferedTextWriter::AddEmptyParagraph(const tagTAVPARA& format) {
  BreakParagraph();
  EndPendingParagraph();
  out_.Send(TF_PARAFORMAT, &format);
  paragraph_ = Paragraph::kContent;
}

}  // namespace html
