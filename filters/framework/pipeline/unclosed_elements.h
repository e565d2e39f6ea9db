// Keeps track of what a source has begun in the output but not ended yet: notes, tables, links, and passages
// that the writer should skip. If the source fails, these elements are still open. They must be ended, or the
// following documents would end up inside them or be skipped as well.
#pragma once

#include <string>
#include <vector>

#include "filters/framework/pipeline/filter_chain.h"

namespace framework {

class UnclosedElements {
 public:
  explicit UnclosedElements(const FilterChain& next) : next_(next) {}
  UnclosedElements(const UnclosedElements&) = delete;

  flt::CodeSink GetSink() { return {Write, this}; }
  uint64_t GetBegunCount() const { return begunCount_; }
  // Ends the elements that are still open, except for the first `keptCount` elements that the session has
  // begun. To end only the elements of one source, pass the result that `GetBegunCount` returned before this
  // source was read. If an error has stopped the writer, the writer accepts codes again afterward.
  void EndElementsAfter(uint64_t keptCount);
  // Call this before each source is read. The previous source or a chain filter may have replaced
  // TF_RECORD_NEW with another code. This function ends the replacement, or replaces TF_RECORD_NEW with
  // `recordCode` if it isn't 0.
  void BeginSource(uintptr_t recordCode);
  // Reports whether the current source has sent neither text nor objects. Files that contain only
  // definitions, such as style sheets, aren't reported as empty.
  bool IsSourceEmpty() const { return !hasContent_ && (hasRecords_ || !hasDefinitions_); }

 private:
  struct Element {
    uint64_t number;  // position among all elements that have begun in this session, counted from 1
    TFCODE end;
    std::string name;  // the name that the end code must contain
    TFCODE begin;
  };

  static int32_t Write(void* context, TFCODE code, const void* data, uintptr_t number);
  void Note(const flt::Code& code, int32_t result);
  void BeginElement(TFCODE endCode, const flt::Code& beginCode = {});
  void EndElement(const flt::Code& code);

  const FilterChain& next_;
  std::vector<Element> elements_;  // all open elements; the innermost one is last
  uint64_t begunCount_ = 0;
  bool hasSource_ = false, isRemapped_ = false;
  // What the current source has sent so far.
  bool hasContent_ = false, hasRecords_ = false, hasDefinitions_ = false;
};

}  // namespace framework
