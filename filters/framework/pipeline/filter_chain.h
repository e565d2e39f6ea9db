// The filters that a session has loaded. A filter ends when its `Link` is destroyed.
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
  // The filter's key in the settings; empty if the filter isn't a registered tool.
  std::optional<uikit::Key> key;
  std::string optionString;
  flt::OptionReader options;
  Info info;
};

// Chain filters that process the codes on their way to a writer or another receiver. The filter that was
// loaded last gets the codes first.
class FilterChain {
 public:
  FilterChain() = default;
  ~FilterChain();

  void SetLastSink(const flt::CodeSink& end) { head_ = end; }
  // Loads the chain filters that the option string lists. If it lists none, loads those that are attached to
  // the tool with this key. `key` can be null. After a failure, which is logged, the chain is the same as
  // before.
  int32_t Load(tagFLTSESSION* session, const uikit::Key* key, std::string_view optionString);
  const flt::CodeSink& GetFirstSink() const { return head_; }
  bool IsEmpty() const { return filters_.empty(); }

 private:
  int32_t Add(tagFLTSESSION* session, const std::string& filterName, flt::OptionReader options);
  void TruncateTo(size_t filterCount);

  std::vector<std::unique_ptr<Link<tagFLTCHAININFO>>> filters_;
  flt::CodeSink head_;
};

}  // namespace framework

// A From filter (import filter) with its own chain filters.
struct tagFLTLINK {
  tagFLTSESSION* session = nullptr;
  framework::Link<tagFLTFROMINFO> reader;
  framework::FilterChain chain;
};
