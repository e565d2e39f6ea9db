// Filters that are loaded. Each is ended with its link.
#pragma once

#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "filters/kit/filter.h"

namespace framework {

template <typename Info>
struct Link {
  Link() = default;
  Link(const Link&) = delete;
  Link& operator=(const Link&) = delete;
  ~Link() {
    if (info.end) info.end(info.instance);
  }

  std::string name;
  std::optional<uikit::Key> key;  // none for a filter that is no registered tool
  std::string optionString;
  flt::OptionReader options;
  Info info;
};

// Chain filters in front of something. The one that is loaded last gets the codes first.
class FilterChain {
 public:
  FilterChain() = default;
  ~FilterChain();

  void SetEnd(const flt::CodeSink& end) { head_ = end; }
  // Those of the option string, else those of the key, which may be null. The failure is logged, and leaves
  // the chain as it was.
  int32_t Load(tagFLTSESSION* session, const uikit::Key* key, std::string_view optionString);
  const flt::CodeSink& Head() const { return head_; }
  bool IsEmpty() const { return filters_.empty(); }

 private:
  int32_t Add(tagFLTSESSION* session, const std::string& name, flt::OptionReader options);
  void TruncateTo(size_t count);

  std::vector<std::unique_ptr<Link<tagFLTCHAININFO>>> filters_;
  flt::CodeSink head_;
};

}  // namespace framework

// A From filter with its own chain filters.
struct tagFLTLINK {
  tagFLTSESSION* session = nullptr;
  framework::Link<tagFLTFROMINFO> reader;
  framework::FilterChain chain;
};
