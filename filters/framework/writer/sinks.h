// Where the writer's tokens go: into records, into record text in memory, or into the text of a property.
#pragma once

#include <string>
#include <string_view>
#include <utility>

#include "filters/framework/infobase/host.h"

namespace framework::infobase {

// What went wrong below the code that is being written. An error stays before any other result.
class Trouble {
 public:
  void Note(int32_t result) {
    if (result_ >= 0 && result != 0) result_ = result;
  }
  bool IsError() const { return result_ < 0; }
  int32_t Take() { return std::exchange(result_, 0); }

 private:
  int32_t result_ = 0;
};

// Text waits until the next token, so that it goes on in long runs however it came.
class Sink {
 public:
  virtual ~Sink() = default;

  void WriteText(std::string_view text);
  void WriteToken(uint32_t token, uintptr_t a = 0, uintptr_t b = 0) {
    Flush();
    Take(token, a, b);
  }
  void Flush();
  bool HasPendingText() const { return !pending_.empty(); }

 private:
  virtual void Take(uint32_t token, uintptr_t a, uintptr_t b) = 0;

  std::string pending_;
};

// Hands the tokens of records to a procedure, until that says stop.
class RecordSink : public Sink {
 public:
  RecordSink(const Host& host, Trouble& trouble, TXRPROC proc, void* context)
      : host_(host), trouble_(trouble), proc_(proc), context_(context) {}

  // The first record is there already, and needs no break.
  void BeginRecord(const tagTAVID* wanted);
  bool IsOpen() const { return isOpen_; }
  // Nothing has come but ends of lines and paragraphs.
  bool IsEmpty() const { return isEmpty_ && !HasPendingText(); }
  bool IsInLine() const;
  // The procedure gets tokens again after it has said stop.
  void Resume() { isStopped_ = false; }

 private:
  void Take(uint32_t token, uintptr_t a, uintptr_t b) override;

  const Host& host_;
  Trouble& trouble_;
  TXRPROC proc_;
  void* context_;
  bool isOpen_ = false, isEmpty_ = true, isStopped_ = false;
  uint32_t lastToken_ = TXR_RECORD_BREAK;
};

// Makes the record text of a popup, a header and their like.
class MemorySink : public Sink, private tagTAVWRITE {
 public:
  MemorySink(const Host& host, Trouble& trouble);
  ~MemorySink() override;
  MemorySink(const MemorySink&) = delete;
  MemorySink& operator=(const MemorySink&) = delete;

  std::string Finish();

 private:
  void Take(uint32_t token, uintptr_t a, uintptr_t b) override;

  const Host& host_;
  Trouble& trouble_;
  tagTAVTXR* txr_ = nullptr;
  std::string bytes_;
};

// Keeps text, tabs and line ends, and refuses all else.
class PlainTextSink : public Sink {
 public:
  PlainTextSink(Trouble& trouble, std::string start) : trouble_(trouble), text_(std::move(start)) {}

  std::string Finish();

 private:
  void Take(uint32_t token, uintptr_t a, uintptr_t b) override;

  Trouble& trouble_;
  std::string text_;
};

// What a token is called in messages.
const char* NameToken(const Host& host, uint32_t token);

}  // namespace framework::infobase
