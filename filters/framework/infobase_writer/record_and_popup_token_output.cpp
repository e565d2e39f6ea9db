/*
 * Passes text and tokens on to a record procedure, to a text that the manager encodes in memory,
 * or to a plain string. WriteText only gathers text. The next token, a call of Flush or a full
 * buffer sends it to the ProcessToken of the derived class, so text and tokens keep their order.
 * ProcessToken returns nothing, so failures go into the PendingResult that the sinks share with
 * their creator.
 */
#include "filters/framework/infobase_writer/record_and_popup_token_output.h"

#include "filters/framework/infobase/strings.enu.h"

namespace framework::infobase {
namespace {

constexpr size_t kMaxPendingText = 32767;

bool EndsLine(uint32_t token) {
  return token == TXR_NEW_LINE || token == TXR_END_PARA;
}

}  // namespace

const char* GetTokenName(const FilterErrorLogger& host, uint32_t token) {
  switch (token) {
    case TXR_LINK:
      return host.Text(msg::kLink);
    case TXR_NOTE:
      return host.Text(msg::kNote);
    case TXR_PICTURE:
      return host.Text(msg::kObject);
    default:
      return host.Text(msg::kRecord);
  }
}

void TokenSink::WriteText(std::string_view text) {
  if (pendingText_.size() + text.size() > kMaxPendingText) Flush();
  // Text of 32767 bytes or more bypasses the buffer, which is empty at this point, so the order is
  // kept. Shorter text waits: with 30000 bytes pending, 3000 more first flush the 30000 and then
  // become the new pending text.
  if (text.size() >= kMaxPendingText) return ProcessToken(TXR_TEXT, ToInteger(text.data()), text.size());
  pendingText_ += text;
}

void TokenSink::Flush() {
  if (pendingText_.empty()) return;
  ProcessToken(TXR_TEXT, ToInteger(pendingText_.data()), pendingText_.size());
  pendingText_.clear();
}

void RecordSink::BeginRecord(const tagTAVID* requestedId) {
  if (isOpen_) WriteToken(TXR_RECORD_BREAK, ToInteger(requestedId));
  if (requestedId) WriteToken(TXR_RECORD_ID, ToInteger(requestedId));
  // Set the flags last, because WriteToken first flushes the text of the previous record, and that
  // clears isEmpty_.
  isOpen_ = isEmpty_ = true;
}

bool RecordSink::IsInLine() const {
  return HasPendingText() || (!isEmpty_ && !EndsLine(lastToken_));
}

void RecordSink::ProcessToken(uint32_t token, uintptr_t firstArgument, uintptr_t secondArgument) {
  if (token >= TXR_TEXT && !EndsLine(token)) isEmpty_ = false;
  lastToken_ = token;
  // After a stop, the procedure isn't called again, but the two fields above still follow the
  // tokens for IsEmpty and IsInLine.
  if (isStopped_ || proc_(context_, token, firstArgument, secondArgument) != 0) return;
  isStopped_ = true;
  pendingResult_.Note(TFERR_RECORD_STOPPED);
  host_.Log(msg::kImportStopped);
}

MemorySink::MemorySink(const FilterErrorLogger& host, PendingResult& pendingResult)
    : host_(host), pendingResult_(pendingResult) {
  write = [](tagTAVWRITE* sink, const void* bytes, uint32_t count) noexcept {
    // An exception that left this noexcept callback would terminate the program, so a lack of
    // memory is stored and reported to the manager as 0.
    try {
      static_cast<MemorySink*>(sink)->bytes_.append(static_cast<const char*>(bytes), count);
      return 1;
    } catch (const std::bad_alloc&) {
      static_cast<MemorySink*>(sink)->pendingResult_.Note(TFERR_MEMORY);
      return 0;
    }
  };
  if (const int32_t result = Tav_BeginWriteTxr(this, &txr_))
    pendingResult_.Note(host_.LogFailure(result, msg::kCannotWriteText, host_.Text(msg::kPopup)));
}

MemorySink::~MemorySink() {
  Tav_EndWriteTxr(txr_);
}

std::string MemorySink::TakeBytes() {
  Flush();
  // End the text before the bytes are moved, so that they include anything written while it ends.
  // As txr_ is then null, ProcessToken ignores later tokens and the destructor doesn't pass the
  // same handle again.
  if (const int32_t result = Tav_EndWriteTxr(std::exchange(txr_, nullptr)))
    pendingResult_.Note(host_.LogFailure(result, msg::kManagerError));
  return std::move(bytes_);
}

void MemorySink::ProcessToken(uint32_t token, uintptr_t firstArgument, uintptr_t secondArgument) {
  if (const int32_t result = txr_ ? Tav_WriteTxr(txr_, token, firstArgument, secondArgument) : TAV_OK)
    pendingResult_.Note(host_.LogFailure(result, msg::kCannotWriteText, GetTokenName(host_, token)));
}

std::string PlainTextSink::TakeText() {
  Flush();
  return std::move(text_);
}

void PlainTextSink::ProcessToken(uint32_t token, uintptr_t firstArgument, uintptr_t secondArgument) {
  if (token == TXR_TEXT) {
    text_.append(ToPointer<char>(firstArgument), secondArgument);
  } else if (token == TXR_TAB) {
    // The first argument is a count: 3 appends three tabs.
    text_.append(firstArgument, '\t');
  } else if (EndsLine(token)) {
    text_ += "\r\n";
  } else {
    pendingResult_.Note(TFERR_REFUSED);
  }
}

}  // namespace framework::infobase
