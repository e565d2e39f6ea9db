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
    std::string words, written;
  };
  using Texts = std::vector<Heading>;  // the same words once

  explicit HeadingLists(CInfobase& infobase) : infobase_(infobase) {}

  std::shared_ptr<const Texts> Get(const STAVID& level, std::string_view path);

  void Forget() { lists_.clear(); }
  void Changed(Change) override { Forget(); }

 private:
  static constexpr size_t kMost = 8;
  struct List {
    STAVID level;
    std::string path;
    std::shared_ptr<const Texts> texts;
  };

  CInfobase& infobase_;
  std::vector<List> lists_;
};

// What a list delivers of a heading.
enum class HeadingText { kWords, kWritten };

// These throw TAV_END_OF_DATA when there is nothing to deliver.
void IterateChildren(CInfobase& infobase, const STAVID& heading, HeadingText shown,
                     const ListRequest& request);
void IterateHeadings(CInfobase& infobase, const storage::Set& headings, HeadingText shown,
                     const ListRequest& request);
// In the order of their texts; the request's pattern does not count.
void IterateHeadings(CInfobase& infobase, const STAVID& level, std::string_view path, HeadingText shown,
                     const ListRequest& request);

}  // namespace engine
