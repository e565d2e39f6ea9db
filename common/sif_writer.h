// Turns record-content tokens into stored record text.
#pragma once

#include <vector>

#include "common/sif_iterator.h"
#include "common/txr.h"

namespace common {

struct SifCodeInfo;
class SifContentWriter;

enum class SifMode {
  kStored,  // drops what only marks text on its way to a reader
  kFull,
};

class CWriteSIF {
 public:
  // Bytes go to `target` in pieces of at most 512. With `records` one writer can carry several records;
  // without, a record break does nothing.
  CWriteSIF(tagTAVWRITE* target, tagTAVRECORDFUNC* records, SifMode mode);
  CWriteSIF(const CWriteSIF&) = delete;
  CWriteSIF& operator=(const CWriteSIF&) = delete;

  // Throws `kCanceled` when the target cancels: what it refused waits and is offered again with the next
  // token. Throws `kInvalidData`, with nothing written, for data that a record cannot hold (32767 bytes).
  void WriteTxr(uint32_t token, uintptr_t a = 0, uintptr_t b = 0);

  // Bytes that are record text already.
  void WriteBlock(Bytes sif);
  void WriteChar(uint8_t code) { WriteBlock({&code, 1}); }

  // Writes out what is pending. Text is whole only after this; a writer destroyed without it drops the rest.
  // Throws `kCanceled` when the target cancels now or had cancelled last.
  void Finish();

 private:
  // What one record has seen so far.
  struct Record {
    tagTAVCHARA format{};  // as the text says so far
    std::vector<uint8_t> blocks;
    uint32_t lastBlock = 0;
    bool headingBegun = false;
    bool headingEnded = false;
    bool inTable = false;
    bool linkOpen = false;
    bool styleOpen = false;
    bool textSinceParagraph = false;
    bool textSinceSentence = false;
  };

  void WriteToken(const SifCodeInfo& row, uintptr_t a, uintptr_t b);
  void RecordBreak();
  void Text(Bytes text);
  void WriteHeading(bool begin);
  void WriteSpan(const SifCodeInfo& row, bool begin, const STAVID* id);
  void WriteGroups(std::span<const STAVID> ids);
  void CharFormat(const tagTAVCHARA& format);
  void ParaFormat(const tagTAVPARA& format);
  void Link(const tagTAVLINKA* link, const STAVID* style);
  void Note(const tagTAVLINKA& note);
  void WriteWithBlock(uint8_t kind, SifContentWriter content, const tagTAVLINKA& link);
  void WriteCodeRecord(uint8_t code, uint8_t kind, Bytes content);
  void Flush();
  void Send(size_t minSize);

  tagTAVWRITE* target_;
  tagTAVRECORDFUNC* records_;
  SifMode mode_;
  std::vector<uint8_t> out_;
  size_t sent_ = 0;  // bytes of out_ that the target has taken
  bool canceled_ = false;
  std::vector<STAVID> fields_;
  std::vector<STAVID> highlighters_;
  Record record_;
};

}  // namespace common
