// Where the writer's tokens go: into records, into record text in memory, or into the text of a property.
#pragma once

#include <string>
#include <string_view>
#include <utility>

#include "filters/framework/infobase/host.h"

namespace framework::infobase {

// What went wrong below the code that is being written. An error stays before any other result.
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

// Text waits until the next token, so that it goes on in long runs however it came.
class TokenSink {
 public:
  virtual ~TokenSink() = default;

  void WriteText(std::string_view text);
  void WriteToken(uint32_t token, uintptr_t a = 0, uintptr_t b = 0) {
    Flush();
    ProcessToken(token, a, b);
  }
  void Flush();
  bool HasPendingText() const { return !pendingText_.empty(); }

 private:
  virtual void ProcessToken(uint32_t token, uintptr_t a, uintptr_t b) = 0;

  std::string pendingText_;
};

// Hands the tokens of records to a procedure, until that says stop.
class RecordSink : public TokenSink {
 public:
  RecordSink(const Host& host, PendingResult& trouble, TXRPROC proc, void* context)
      : host_(host), pendingResult_(trouble), proc_(proc), context_(context) {}

  // The first record is there already, and needs no break.
  void BeginRecord(const tagTAVID* requestedId);
  bool IsOpen() const { return isOpen_; }
  // Nothing has come but ends of lines and paragraphs.
  bool IsEmpty() const { return isEmpty_ && !HasPendingText(); }
  bool IsInLine() const;
  // The procedure gets tokens again after it has said stop.
  void ResumeAfterStop() { isStopped_ = false; }

 private:
  void ProcessToken(uint32_t token, uintptr_t a, uintptr_t b) override;

  const Host& host_;
  PendingResult& pendingResult_;
  TXRPROC proc_;
  void* context_;
  bool isOpen_ = false, isEmpty_ = true, isStopped_ = false;
  uint32_t lastToken_ = TXR_RECORD_BREAK;
};

// Makes the record text of a popup, a header and their like.
class MemorySink : public TokenSink, private tagTAVWRITE {
 public:
  MemorySink(const Host& host, PendingResult& trouble);
  ~MemorySink() override;
  MemorySink(const MemorySink&) = delete;
  MemorySink& operator=(const MemorySink&) = delete;

  std::string TakeBytes();

 private:
  void ProcessToken(uint32_t token, uintptr_t a, uintptr_t b) override;

  const Host& host_;
  PendingResult& pendingResult_;
  tagTAVTXR* txr_ = nullptr;
  std::string bytes_;
};

// Keeps text, tabs and line ends, and refuses all else.
class PlainTextSink : public TokenSink {
 public:
  PlainTextSink(PendingResult& trouble, std::string start)
      : pendingResult_(trouble), text_(std::move(start)) {}

  std::string TakeText();

 private:
  void ProcessToken(uint32_t token, uintptr_t a, uintptr_t b) override;

  PendingResult& pendingResult_;
  std::string text_;
};

// What a token is called in messages.
const char* GetTokenName(const Host& host, uint32_t token);

}  // namespace framework::infobase
