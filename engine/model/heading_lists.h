// Headings as readers browse them.
#pragma once

#include <memory>
#include <string>
#include <vector>

#include "engine/model/infobase.h"
#include "engine/model/name_list.h"

namespace engine {

// The headings of a level under a contents path, sorted, as long as nobody writes a record.
class HeadingLists final : public InfobasePart {
 public:
  struct Heading {
    std::string normalizedText, originalText;
  };
  using Texts = std::vector<Heading>;  // the same words once

  explicit HeadingLists(CInfobase& infobase) : infobase_(infobase) {}

  std::shared_ptr<const Texts> Get(const STAVID& level, std::string_view path);

  void ClearCache() { lists_.clear(); }
  void OnChange(Change) override { ClearCache(); }

 private:
  static constexpr size_t kMaxLists = 8;
  struct List {
    STAVID level;
    std::string path;
    std::shared_ptr<const Texts> texts;
  };

  CInfobase& infobase_;
  std::vector<List> lists_;
};

// What a list delivers of a heading.
enum class HeadingTextForm { kNormalized, kOriginal };

// These throw TAV_END_OF_DATA when there is nothing to deliver.
void IterateChildren(CInfobase& infobase, const STAVID& heading, HeadingTextForm textForm,
                     const ListRequest& request);
void IterateHeadings(CInfobase& infobase, const storage::Set& headings, HeadingTextForm textForm,
                     const ListRequest& request);
// In the order of their texts; the request's pattern does not count.
void IterateHeadings(CInfobase& infobase, const STAVID& level, std::string_view path,
                     HeadingTextForm textForm, const ListRequest& request);

}  // namespace engine
