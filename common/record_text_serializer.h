// Converts tokens (common/txr.h) to the stored text of a record.
#pragma once

#include <vector>

#include "common/record_text_iterator.h"
#include "common/txr.h"

namespace common {

struct SifCodeInfo;
class SifContentWriter;

enum class SifMode {
  kStored,  // ignores tokens that are never stored, such as marks around hits
  kFull,    // writes all tokens
};

class CWriteSIF {
 public:
  // The text is passed to `target` in pieces of at most 512 bytes. If `records` is given, the writer can
  // write several records, one after another. Otherwise, record breaks are ignored.
  CWriteSIF(tagTAVWRITE* target, tagTAVRECORDFUNC* records, SifMode mode);
  CWriteSIF(const CWriteSIF&) = delete;
  CWriteSIF& operator=(const CWriteSIF&) = delete;

  // Throws `kCanceled` if `target` cancels. The rejected bytes are kept, and offered again with the next
  // token. Throws `kInvalidData` and writes nothing if the data of this token can't be stored, for example
  // because it has more than 32,767 bytes.
  void WriteTxr(uint32_t token, uintptr_t a = 0, uintptr_t b = 0);

  // Writes bytes that are already in the stored form.
  void WriteBlock(Bytes sif);
  void WriteChar(uint8_t code) { WriteBlock({&code, 1}); }

  // Writes everything that is still pending. Call this at the end, because the destructor doesn't write the
  // rest. Throws `kCanceled` if `target` cancels now, or if it canceled the previous write.
  void Finish();

 private:
  // The state of the current record.
  struct Record {
    tagTAVCHARA format{};  // the character format at this point in the text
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

  void WriteToken(const SifCodeInfo& codeInfo, uintptr_t a, uintptr_t b);
  void RecordBreak();
  void Text(Bytes text);
  void WriteHeading(bool begin);
  void WriteSpan(const SifCodeInfo& codeInfo, bool begin, const STAVID* id);
  void WriteGroups(std::span<const STAVID> ids);
  void CharFormat(const tagTAVCHARA& format);
  void ParaFormat(const tagTAVPARA& format);
  void Link(const tagTAVLINKA* link, const STAVID* style);
  void Note(const tagTAVLINKA& note);
  void WriteWithBlock(uint8_t kind, SifContentWriter content, const tagTAVLINKA& link);
  void WriteCodeRecord(uint8_t code, uint8_t kind, Bytes content);
  void Flush();
  void SendToTarget(size_t minSize);

  tagTAVWRITE* target_;
  tagTAVRECORDFUNC* records_;
  SifMode mode_;
  std::vector<uint8_t> out_;
  size_t sent_ = 0;  // the number of bytes in `out_` that `target` has accepted
  bool canceled_ = false;
  std::vector<STAVID> fields_;
  std::vector<STAVID> highlighters_;
  Record record_;
};

}  // namespace common
