// The destinations to which the writer sends tokens, which are the elements of stored text. There are
// different destinations for records, for the text of a popup or header in memory, and for plain text in a
// property.
#pragma once

#include <string>
#include <string_view>
#include <utility>

#include "filters/framework/infobase/filter_error_logger.h"

namespace framework::infobase {

// Stores the results of functions that can't return them directly. When the current code has been written,
// the writer returns the stored result for it. An error (a negative result) isn't replaced by later results.
class PendingResult {
 public:
  void Note(int32_t result) {
    if (result_ >= 0 && result != 0) result_ = result;
  }
  bool IsError() const { return result_ < 0; }
  int32_t TakeResult() { return std::exchange(result_, 0); }

 private:
  int32_t result_ = 0;
};

// The base class of all destinations. Text is collected until another token follows, so that many short
// pieces are written as a single token.
class TokenSink {
 public:
  virtual ~TokenSink() = default;

  void WriteText(std::string_view text);
  void WriteToken(uint32_t token, uintptr_t firstArgument = 0, uintptr_t secondArgument = 0) {
    Flush();
    ProcessToken(token, firstArgument, secondArgument);
  }
  void Flush();
  bool HasPendingText() const { return !pendingText_.empty(); }

 private:
  virtual void ProcessToken(uint32_t token, uintptr_t firstArgument, uintptr_t secondArgument) = 0;

  std::string pendingText_;
};

// Passes the tokens for the records to a procedure, until the return value of the procedure tells the writer
// to stop.
class RecordSink : public TokenSink {
 public:
  RecordSink(const FilterErrorLogger& host, PendingResult& pendingResult, TXRPROC proc, void* context)
      : host_(host), pendingResult_(pendingResult), proc_(proc), context_(context) {}

  // Begins a new record. For the first record, no TXR_RECORD_BREAK is written, because the procedure expects
  // that this record is already open.
  void BeginRecord(const tagTAVID* requestedId);
  bool IsOpen() const { return isOpen_; }
  // Reports whether the record contains nothing but line and paragraph ends.
  bool IsEmpty() const { return isEmpty_ && !HasPendingText(); }
  bool IsInLine() const;
  // Continues to pass tokens to the procedure after it has stopped the writer.
  void ResumeAfterStop() { isStopped_ = false; }

 private:
  void ProcessToken(uint32_t token, uintptr_t firstArgument, uintptr_t secondArgument) override;

  const FilterErrorLogger& host_;
  PendingResult& pendingResult_;
  TXRPROC proc_;
  void* context_;
  bool isOpen_ = false, isEmpty_ = true, isStopped_ = false;
  uint32_t lastToken_ = TXR_RECORD_BREAK;
};

// Stores the tokens of a separate text, such as a popup or page header, in memory.
class MemorySink : public TokenSink, private tagTAVWRITE {
 public:
  MemorySink(const FilterErrorLogger& host, PendingResult& pendingResult);
  ~MemorySink() override;
  MemorySink(const MemorySink&) = delete;
  MemorySink& operator=(const MemorySink&) = delete;

  std::string TakeBytes();

 private:
  void ProcessToken(uint32_t token, uintptr_t firstArgument, uintptr_t secondArgument) override;

  const FilterErrorLogger& host_;
  PendingResult& pendingResult_;
  tagTAVTXR* txr_ = nullptr;
  std::string bytes_;
};

// Collects plain text for a property. Keeps tabs and line ends, and rejects all other tokens.
class PlainTextSink : public TokenSink {
 public:
  PlainTextSink(PendingResult& pendingResult, std::string start)
      : pendingResult_(pendingResult), text_(std::move(start)) {}

  std::string TakeText();

 private:
  void ProcessToken(uint32_t token, uintptr_t firstArgument, uintptr_t secondArgument) override;

  PendingResult& pendingResult_;
  std::string text_;
};

// Returns the name of a token to show in messages.
const char* GetTokenName(const FilterErrorLogger& host, uint32_t token);

}  // namespace framework::infobase
