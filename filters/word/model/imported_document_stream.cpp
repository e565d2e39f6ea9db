/*
 * Passes the text and codes of one imported file to the writer in their original order. Characters
 * collect in `text_` until a code, a full buffer or a call of `Flush` sends them as `TF_TEXT`.
 * Both paths meet in `ForwardCode`, which stops the traffic after the first error. `position_`
 * holds the current stage or paragraph and accompanies status updates and logged messages.
 */
#include "filters/word/model/imported_document_stream.h"

#include "filters/kit/file_overwrite_protection.h"
#include "filters/word/word.enu.h"
#include "platform/code_page.h"

namespace word {

// `position_` points into `path_`, so `path_` must be declared before it. The filter and the
// message IDs are kept by reference and must outlive this object.
ImportedDocumentStream::ImportedDocumentStream(const flt::CFromFilter& filter, const MessageIds& texts,
                                               const std::string& path)
    : filter_(filter), texts_(texts), path_(path), position_{.file = path_.c_str(), .percent = UINT32_MAX} {}

int32_t ImportedDocumentStream::ForwardCode(TFCODE code, const void* data, flt::CodeArgument number) {
  // Returned rather than thrown, so that the `close` step of `RunAndClose` can still send codes
  // after a failure without replacing the first error.
  if (isStopped_) return TFERR_REFUSED;
  const int32_t answer = filter_.SendCode(code, data, number);
  isStopped_ = answer < 0;
  return flt::Check(answer);
}

int32_t ImportedDocumentStream::Send(TFCODE code, const void* data, flt::CodeArgument number) {
  Flush();
  // This must follow `Flush`, which sets the character again. A change of character format doesn't
  // interrupt the line, so the context survives it.
  if (code != TF_CHARFORMAT) previousCharacter_ = '\0';
  return ForwardCode(code, data, number);
}

void ImportedDocumentStream::Write(std::string_view text) {
  for (const char character : text)
    if (static_cast<uint8_t>(character) >= ' ') Write(character);
}

std::string ImportedDocumentStream::ToInfobaseText(char32_t character) {
  constexpr char32_t kFirstSymbol = 0xF020, kLastSymbol = 0xF0FF;
  std::string form;
  // A combining accent is added to the letter before it.
  if (character >= 0x300 && character < 0x370 && !text_.empty()) {
    // Changes `text_` itself, so `form` stays empty. Once the letter has been flushed, an accent
    // takes the last branch instead, with `previousCharacter_` as its context.
    platform::AppendTransliterated(character, &text_);
  } else if (character <= 0xFF || (character >= kFirstSymbol && character <= kLastSymbol)) {
    // The cast keeps the low byte, so the symbol 0xF0B7 becomes 0xB7.
    form = static_cast<char>(character);
  } else if (!platform::AppendTransliterated(character, &form,
                                             text_.empty() ? previousCharacter_ : text_.back())) {
    form = '?';
    ++replacedCount_;
  }
  return form;
}

void ImportedDocumentStream::Flush() {
  if (text_.empty()) return;
  // Calling `Send` here would recurse, because it flushes first.
  ForwardCode(TF_TEXT, text_.data(), text_.size());
  previousCharacter_ = text_.back();
  text_.clear();
}

void ImportedDocumentStream::BeginStage(uint32_t statusTextId) {
  position_.kind = FLTPOS_TEXT;
  position_.text = filter_.GetString(statusTextId);
}

void ImportedDocumentStream::BeginText() {
  position_.kind = FLTPOS_TEMPLATE;
  position_.text = filter_.GetString(msg::kParagraphNumber);
  position_.item = 1;
}

void ImportedDocumentStream::SendStatus(uint32_t percent) {
  percent_ = percent;
  // As this goes through `Send`, a status update also sends pending text and ends the context for
  // accents.
  Send(TF_STATUS_UPDATE, &position_, percent);
}

void ImportedDocumentStream::FinishDocument() {
  position_.kind = FLTPOS_NONE;
  if (replacedCount_) Log(texts_.missingCharacters, {replacedCount_, path_});
  SendStatus(100);
}

bool ImportedDocumentStream::MayIncludeFile(const std::string& file) const {
  return flt::GetInputAndOutputFiles(filter_.Tool()).referencedFiles.MayIncludeFile(path_, file);
}

void ImportedDocumentStream::AddIncludedFile(const std::string& file) const {
  flt::GetInputAndOutputFiles(filter_.Tool()).referencedFiles.AddIncludedFile(path_, file);
}

void ImportedDocumentStream::Log(uint32_t messageId, flt::Inserts inserts) const {
  if (!isQuiet_) filter_.FltLogMessage(messageId, &position_, inserts);
}

void ImportedDocumentStream::LogOnce(uint32_t messageId, uint32_t number) {
  if (logged_.emplace(messageId, number).second) Log(messageId, {number});
}

void ImportedDocumentStream::Fail(int32_t result, uint32_t messageId, flt::Inserts inserts) const {
  // Bypasses `Log`, so the message appears even while others are suppressed.
  const tagFLTPOSINFO file{.kind = FLTPOS_TEMPLATE, .file = path_.c_str(), .text = "(%F)"};
  filter_.FltLogMessage(messageId, &file, inserts);
  flt::Fail(result);
}

}  // namespace word
