// What the sources have begun in the output and not ended yet: notes, tables, links, and what the writer is
// to leave out. A source that fails leaves them open, and the documents behind it would land there, or
// nowhere.
#pragma once

#include <string>
#include <vector>

#include "filters/framework/pipeline/links.h"

namespace framework {

class OpenElements {
 public:
  explicit OpenElements(const FilterChain& next) : next_(next) {}
  OpenElements(const OpenElements&) = delete;

  flt::CodeSink GetSink() { return {Write, this}; }
  uint64_t GetBegunCount() const { return begunCount_; }
  // Ends what is still open of all that began after the first `count`. A writer that an error has stopped
  // goes on.
  void EndElementsAfter(uint64_t count);
  // Before each source: where a chain filter has let TF_RECORD_NEW stand for something else in the one
  // before, it stands for this again.
  void BeginSource(uintptr_t recordCode);
  // It has sent neither text nor objects. A file of definitions has no records either, and is not empty.
  bool IsSourceEmpty() const { return !hasContent_ && (hasRecords_ || !hasDefinitions_); }

 private:
  struct Element {
    uint64_t number;  // of all that began
    TFCODE end;
    std::string name;  // that the end repeats
    TFCODE begin;
  };

  static int32_t Write(void* context, TFCODE code, const void* data, uintptr_t number);
  void Note(const flt::Code& code, int32_t result);
  void BeginElement(TFCODE endCode, const flt::Code& beginCode = {});
  void EndElement(const flt::Code& code);

  const FilterChain& next_;
  std::vector<Element> elements_;  // the innermost last
  uint64_t begunCount_ = 0;
  bool hasSource_ = false, isRemapped_ = false;
  bool hasContent_ = false, hasRecords_ = false, hasDefinitions_ = false;  // the source
};

}  // namespace framework
